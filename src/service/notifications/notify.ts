import type { Service } from "@service/start";

export type NotificationKind =
  | "comment-mention"
  | "comment-new"
  | "comment-reaction"
  | "invitation-received"
  | "collab-joined"
  | "collab-revoked"
  | "draft-published"
  | "draft-status-changed"
  | "draft-beat-assigned"
  | "script-unarchived";

/** Something that has happened. The nearest of draft, script and project is enough to say where. */
export type Cause = {
  readonly kind: NotificationKind;
  readonly "performer-id": string;
  readonly "draft-id"?: string;
  readonly "script-id"?: string;
  readonly "project-id"?: string;
  readonly "comment-id"?: string;
  readonly info?: {
    /** The comment that this one answers. */
    readonly "reply-to"?: string;
    readonly emoji?: string;
    readonly "invitation-id"?: string;
    readonly "status-id"?: string | null;
    readonly "status-label"?: string;
    readonly "beat-id"?: string;
    readonly "beat-title"?: string;
  };
};

/**
 * Call it in the transaction of the cause, with all accounts that it concerns. Leaving out the performer and
 * following each receiver's settings is done here. Nothing is stored or sent yet.
 */
export function notify(_service: Service, _cause: Cause, _accountIds: Iterable<string>): void {}
