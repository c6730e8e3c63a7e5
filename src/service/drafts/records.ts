import type { Dict } from "@model/data";
import type { ExcerptConfig } from "@model/merge/excerpt";
import type { Snapshot } from "@model/snapshots/snapshots";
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
  /** Who wrote most of a merged copy, and the changes of the main draft that it became: after one, up to another. */
  readonly "merged-words"?: {
    readonly writer: string;
    /** Whose the other paragraphs are. */
    readonly others?: Dict<string, string>;
    readonly after: number;
    readonly last: number;
  };
  /** A copy's first snapshot, which is the base of its merge. */
  readonly "fork-snapshot-id"?: string;
  readonly "archived?"?: boolean;
  readonly "published?"?: boolean;
  readonly "tracking-base-id"?: string | null;
  readonly "hidden-collab-ids"?: readonly string[];
  readonly info: { readonly "excerpt-config"?: ExcerptConfig; readonly [key: string]: unknown };
};

export type { Snapshot };

declare module "@service/storage/store" {
  interface Records {
    ":drafts": Draft;
    ":snapshots": Snapshot;
  }
}

recordKind(
  ":drafts",
  ["script-id", "fork-key"],
  ["script-id", "created-by", "published?", "hidden-collab-ids"],
);
recordKind(":snapshots", ["draft-id"]);
