import type { Keyword } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

declare module "@client/core/loop/events" {
  interface Events {
    ":snapshots/prepare-adding": { readonly intent?: ":create" | ":editing" | ":working-copy" };
    ":snapshots/back-to-draft": { readonly "new-window?"?: boolean };
    /** To the next newer snapshot, or the next older one. */
    ":snapshots/step-version": { readonly "previous?"?: boolean };
    ":snapshots/next-hunk": { readonly "prev?"?: boolean };
    ":snapshots/set-changes-menu-option": { readonly option: Keyword; readonly value: Keyword | null };
    ":snapshots/apply-changes-menu": null;
    ":snapshots/step-change": { readonly "previous?"?: boolean; readonly "wrap-snapshot?"?: boolean };
    ":snapshots/step-snapshot": { readonly "next?"?: boolean };
    ":snapshots/enable-revert-mode": null;
    ":revert-mode/?revert-all!": null;
    ":revert-mode/revert-active": { readonly "force?"?: boolean };
    ":drafts/start-tracking": null;
    /** Runs the events as soon as changes are marked. */
    ":revisions/when-tracking": { readonly events: readonly AppEvent[] };
    /** Without a snapshot, changes are no longer marked. */
    ":drafts/set-tracking-base": { readonly "draft-id": DraftId; readonly "snapshot-id"?: string };
    /** Takes the caret to the next revised section. */
    ":drafts/step-hunk": { readonly "prev?"?: boolean };
  }
}
