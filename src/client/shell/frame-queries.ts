import type { Topic } from "@client/core/routes/topics";
import type { AccountId } from "@client/core/state/account";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { Standby } from "@client/sync/health";
import type { BackendMessage } from "@client/sync/service-messages";
import type { EditedDraft } from "@features/drafts/queries";
import type { Dict } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { Role } from "@model/sharing/roles";
import type { Snapshot } from "@model/snapshots/snapshots";

/** What lists of drafts know of one. */
export type DraftInfo = EditedDraft & {
  readonly description?: string | null;
  readonly "published?"?: boolean;
  readonly "last-edited-at"?: Date | null;
  /** The account's role as the service last told it. */
  readonly role?: Role | null;
  /** Grants of those who can't see a private copy. */
  readonly "hidden-collab-ids"?: readonly string[];
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":drafts/bible?": () => boolean | undefined;
    ":drafts/schedule?": () => boolean | undefined;
    /** Edits that fit nowhere are becoming a copy of the draft. */
    ":drafts/forking?": () => boolean | undefined;
    ":draft-infos/all": () => Dict<DraftId, DraftInfo> | undefined;
    /** Those that have been fetched. */
    ":snapshots/by-id": (draftId: DraftId | undefined) => Dict<string, Snapshot> | undefined;
    ":current-draft/collab-accounts": () => readonly AccountId[] | undefined;
    ":research-mode/open?": () => boolean | undefined;
    ":standby": () => Standby | null | undefined;
    ":backend-message": () => BackendMessage | null | undefined;
    ":report-status": () => ":running" | ":done" | ":error" | ":refused" | undefined;
  }
}

pathQueries({
  ":drafts/bible?": [":edit", ":bible?"],
  ":drafts/schedule?": [":edit", ":schedule?"],
  ":drafts/forking?": [":edit", ":forking?"],
  ":draft-infos/all": [":draft-infos"],
  ":snapshots/by-id": (draftId) => [":snapshots", ":drafts", draftId ?? "", ":by-id"],
  ":current-draft/collab-accounts": [":edit", ":collabs", ":accounts"],
  ":research-mode/open?": [":edit", ":research-mode", ":open?"],
  ":standby": [":edit", ":standby"],
  ":backend-message": [":edit", ":backend-message"],
  ":report-status": [":edit", ":report-status"],
});

/** The topic shows an earlier state of a draft. */
export const isSnapshotTopic = (topic: Topic | undefined): boolean =>
  topic?.[0] === ":revisions" || Boolean(topic?.[0].startsWith(":snapshots"));
