import type { Dict, Id, Keyword } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { Effects } from "../loop/effects";
import type { AppEvent, HandlerContext } from "../loop/events";
import { mergeEffects } from "../loop/merge-effects";
import type { State } from "../state/state";

type SnapshotId = Id<"snapshot">;

/**
 * Every kind of screen with the elements that follow it in its topic. Ids are texts, since they come back from
 * the browser's address as such. Folders that bring a further screen add it by declaration merging.
 */
interface Topics {
  /** The first element names a view of the desk, as a keyword from code and as a text from the address. */
  ":desk": [view?: string | null, id?: string | null];
  ":desk/project-folder": [projectId: Id<"project">, folderId: Id<"folder">];
  /** An address may carry more after the id; it stays in the topic. */
  ":drafts": [draftId: DraftId, rest?: string];
  ":merge": [draftId: DraftId];
  ":snapshots": [snapshotId: SnapshotId, draftId: DraftId];
  ":snapshots/compare": [snapshotId: SnapshotId, draftId: DraftId, otherId: SnapshotId];
  ":snapshots/compare-current": [snapshotId: SnapshotId, draftId: DraftId];
  ":revisions": [revisionId: Id<"revision">, draftId: DraftId];
  ":revisions/hub": [draftId: DraftId];
  ":reviews": [reviewId: Id<"review">, draftId: DraftId];
  ":reviews-pre": [id: string];
  ":welcome": [step?: string | null];
  ":login": [];
  ":signup": [source?: string | null];
  ":password-reset": [];
  ":session/oauth": [];
  ":oauth-idp/authorize": [params: Dict<string, string>];
  ":collaborate": [token: string];
  ":invites": [id: string];
  ":quick-create": [text: string];
  ":admin/compare": [];
}

export type TopicKind = keyof Topics;
export type TopicOf<Kind extends TopicKind> = readonly [kind: Kind, ...elements: Topics[Kind]];

/** The client's route: `[":drafts", draftId]`, `[":desk", ":projects"]`. */
export type Topic = { readonly [Kind in TopicKind]: TopicOf<Kind> }[TopicKind];

export const topic = <Kind extends TopicKind>(kind: Kind, ...elements: Topics[Kind]): TopicOf<Kind> => [
  kind,
  ...elements,
];

/**
 * A topic from an address, a store or another process. Its kind may be one that this build doesn't know;
 * entering it leads to the desk.
 */
export const receivedTopic = (kind: Keyword, ...elements: readonly unknown[]): Topic =>
  [kind, ...elements] as unknown as Topic;

/** Asks for another screen; only the topic is needed. */
export type Transition = {
  readonly topic: Topic;
  /** The window's first one: nothing is left, and the browser's address is replaced. */
  readonly "init?"?: boolean;
  /** Enter also when the topic is the current one. */
  readonly "force?"?: boolean;
  /** What is open here is over: should another window of the desktop host show the topic, this one goes to the desk. */
  readonly "leaves?"?: boolean;
  /** The desktop host has chosen this window for the topic. */
  readonly "app-ok?"?: boolean;
  readonly "new-window?"?: boolean;
  /** What follows the address in a new window. */
  readonly "url-query"?: string;
  /** Go to the previous topic instead when that is a desk. */
  readonly "back?"?: boolean;
  /** Enter without reading the offline cache first. */
  readonly "no-cache?"?: boolean;
  readonly then?: AppEvent;
  readonly dispatch?: readonly AppEvent[];
  readonly "pointer-position"?: readonly [x: number, y: number];
};

declare module "../loop/events" {
  interface Events {
    ":transition": Transition;
    /** The new topic is in the state and its effects have run. */
    ":transition/done": null;
  }
}

// biome-ignore lint/suspicious/noConfusingVoidType: a method without effects simply returns
type Result = Effects | undefined | void;

export type TopicContext = Pick<HandlerContext, "now" | "newId">;

/** What the client does when a screen is entered or left, and when the connection comes or goes on it. */
type TopicMethods<Kind extends TopicKind = never> = {
  /** The old topic is still in the state, changed by the `reset-ops` of its exit; `[":edit", ":transition"]` holds the flags. */
  readonly transition: (state: State, entered: TopicOf<Kind>) => Result;
  readonly exit: (state: State, entered: Topic, context: TopicContext) => Result;
  readonly "on-connect": (state: State) => Result;
  readonly "on-disconnect": (state: State, context: TopicContext) => Result;
};

type TopicMethod = keyof TopicMethods;

const methods = new Map<string, readonly Partial<TopicMethods>[]>();

/** Registers methods of a topic kind. Every feature adds what it has to do there; the owner of the kind comes first. */
export function onTopic<Kind extends TopicKind>(kind: Kind, added: Partial<TopicMethods<Kind>>): void {
  methods.set(kind, [...(methods.get(kind) ?? []), added]);
}

/** What all owners do together; nothing when there is none. */
export function topicMethod<Name extends TopicMethod>(
  kind: Keyword | undefined,
  name: Name,
): ((...args: Parameters<TopicMethods[Name]>) => Effects) | undefined {
  const owners = (methods.get(kind ?? "") ?? []).flatMap((each) => each[name] ?? []);
  if (owners.length === 0) return undefined;
  // Safe: they are all methods of this name.
  const each = owners as readonly ((...args: Parameters<TopicMethods[Name]>) => Result)[];
  return (...args) => mergeEffects(...each.map((method) => method(...args)));
}

/** A consent screen is entered for one request only, never as the last topic of a window. */
export const isOauthConsentTopic = (value: Topic | undefined): boolean =>
  value?.[0] === ":oauth-idp/authorize";

/** The address path under which a topic can be shared. */
export function topicUrlPath(value: Topic): string {
  const [kind, a, b, c] = value as readonly [Keyword, ...unknown[]];
  switch (kind) {
    case ":drafts":
      return `/drafts/${a}`;
    case ":merge":
      return `/merge/${a}`;
    case ":reviews":
      return `/drafts/${b}/reviews/${a}`;
    case ":reviews-pre":
      return `/reviews/${a}`;
    case ":revisions":
      return `/drafts/${b}/revisions/${a}`;
    case ":revisions/hub":
      return `/drafts/${a}/revisions`;
    case ":snapshots":
      return `/drafts/${b}/snapshots/${a}`;
    case ":snapshots/compare":
      return `/drafts/${b}/snapshots/${a}/compare/${c}`;
    case ":snapshots/compare-current":
      return `/snapshots/${b}/compare_current/${a}`;
    default:
      throw new Error(`No matching clause: ${kind}`);
  }
}
