// What an account can be notified of. Window and service read the same table.

export type Category = ":comments" | ":collab" | ":draft" | ":scripts";

/** A text's key and its English form. */
type Label = readonly [key: string, english: string];

export const notificationCategories: readonly { readonly id: Category; readonly label: Label }[] = [
  { id: ":comments", label: ["comments", "Comments"] },
  { id: ":collab", label: ["notifications/collaboration", "Collaboration"] },
  { id: ":draft", label: ["draft", "Draft"] },
  { id: ":scripts", label: ["scripts", "Scripts"] },
];

type KindEntry = {
  readonly category: Category;
  /** What a click on it leads to; `:account-id` leads nowhere. */
  readonly target: ":comment-id" | ":draft-id" | ":desk" | ":account-id";
  readonly icon: "comment" | "invitation" | "collaborator" | "draft";
  readonly "setting-label": string;
};

const ofComments = { category: ":comments", target: ":comment-id", icon: "comment" } as const;
const ofDraft = { category: ":draft", target: ":draft-id", icon: "draft" } as const;
const ofCollaborator = { category: ":collab", icon: "collaborator" } as const;
const toDesk = { target: ":desk", icon: "invitation" } as const;

/** In the order of the settings. */
export const notificationKindIndex = {
  "comment-new": { ...ofComments, "setting-label": "New comment" },
  "comment-mention": { ...ofComments, "setting-label": "Mentions" },
  "comment-reaction": { ...ofComments, "setting-label": "Comment Reactions (Emojis)" },
  "invitation-received": { ...toDesk, category: ":collab", "setting-label": "New Invitation" },
  "collab-joined": { ...ofCollaborator, target: ":draft-id", "setting-label": "New Collaborator" },
  "collab-revoked": { ...ofCollaborator, target: ":account-id", "setting-label": "Access revoked" },
  "draft-published": { ...ofDraft, "setting-label": "Draft shown to collaborators" },
  "draft-status-changed": { ...ofDraft, "setting-label": "Draft status changed" },
  "draft-beat-assigned": { ...ofDraft, "setting-label": "Beat assigned" },
  "script-unarchived": { ...toDesk, category: ":scripts", "setting-label": "Script unarchived" },
} as const satisfies Record<string, KindEntry>;

export type NotificationKind = keyof typeof notificationKindIndex;

/** A newer service may send kinds that this build can't show. */
const isKnownKind = (kind: string): kind is NotificationKind => Object.hasOwn(notificationKindIndex, kind);

const notificationKinds = Object.keys(notificationKindIndex).filter(isKnownKind);

export const kindsOf = (category: Category): readonly NotificationKind[] =>
  notificationKinds.filter((kind) => notificationKindIndex[kind].category === category);

export type NotificationPlace = {
  readonly "draft-id"?: string;
  readonly "script-id"?: string;
  readonly "project-id"?: string;
};

/** The service fills in all that the sentence needs, since the receiver often may not fetch it. */
export type NotificationInfo = {
  /** The comment that this one answers. */
  readonly "reply-to"?: string;
  readonly emoji?: string;
  /** Not all who have the script got the branch copy. */
  readonly "for-chosen?"?: boolean;
  readonly "invitation-id"?: string;
  readonly "status-id"?: string | null;
  readonly "status-label"?: string;
  /** Of a change that isn't told as a new step; may be blank. */
  readonly "status-message"?: string;
  /** The script is newly assigned to the receiver. */
  readonly "assigned?"?: boolean;
  readonly "beat-id"?: string;
  readonly "beat-title"?: string;
  /** It leads to this review, and not to the draft. */
  readonly "review-id"?: string;
  /** A project's name where there is no script. */
  readonly "script-title"?: string;
  /** Only a branch copy has one, which may be blank. */
  readonly "draft-description"?: string;
  readonly "performer-name"?: string;
  readonly "performer-image-id"?: string;
  /** The beginning of the comment as it is now. */
  readonly "comment-content"?: string;
};

export type NotificationAction = NotificationPlace & {
  readonly kind: NotificationKind;
  readonly "inserted-at": Date;
  readonly "performer-id": string;
  readonly "comment-id"?: string;
  readonly info: NotificationInfo;
};

export type Notification = {
  readonly id: string;
  readonly action: NotificationAction;
  readonly "seen-at"?: Date | null;
  readonly "archived-at"?: Date | null;
  readonly "bookmarked-at"?: Date | null;
};

export const newestFirst = (a: Notification, b: Notification): number =>
  b.action["inserted-at"].getTime() - a.action["inserted-at"].getTime();

/** What the list shows: the bookmarked ones, the latest bookmark first, then the others. */
export const listedNotifications = (all: Iterable<Notification>): readonly Notification[] =>
  [...all]
    .filter((each) => !each["archived-at"] && isKnownKind(each.action.kind))
    .sort((a, b) => Number(b["bookmarked-at"] ?? 0) - Number(a["bookmarked-at"] ?? 0) || newestFirst(a, b));
