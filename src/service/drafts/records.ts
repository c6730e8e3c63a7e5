import { recordKind } from "@service/storage/store";

/** A draft without its document, which is rebuilt from the log of its changes. */
export type Draft = {
  readonly id: string;
  readonly "script-id": string;
  /** Set on the main draft, missing on a branch copy. */
  readonly master?: boolean;
  readonly description?: string;
  /** The change of the main draft that a branch copy starts from. */
  readonly "forked-from"?: number;
  /** Tells a copy that was made of an outbox when the same outbox comes again. */
  readonly "fork-key"?: string;
  readonly "created-by": string;
  readonly "inserted-at": Date;
  readonly "merged-at"?: Date;
  readonly "archived?"?: boolean;
  readonly "published?"?: boolean;
  readonly "tracking-base-id"?: string | null;
  readonly "hidden-collab-ids"?: readonly string[];
  readonly info: Readonly<Record<string, unknown>>;
};

/** A state of a draft that was kept on purpose; its document is the one at its change. */
export type Snapshot = {
  readonly id: string;
  readonly "draft-id": string;
  readonly "change-id": number;
  readonly "prev-id"?: string | null;
  readonly description?: string;
  readonly "revision-color"?: string;
  readonly "taken-at": Date;
  readonly "created-by": string;
  readonly info: Readonly<Record<string, unknown>>;
};

declare module "@service/storage/store" {
  interface Records {
    ":drafts": Draft;
    ":snapshots": Snapshot;
  }
}

recordKind(":drafts", ["script-id", "fork-key"]);
recordKind(":snapshots", ["draft-id"]);
