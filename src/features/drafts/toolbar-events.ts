import type { DraftId } from "@model/document/paragraph";

declare module "@client/core/loop/events" {
  interface Events {
    /** The name is the value `:drafts/name` of a prompt. */
    ":drafts/rename": { readonly "draft-id": DraftId };
    ":drafts/toggle-archived": { readonly "draft-id": DraftId };
    /** Does nothing to a copy that somebody has just brought back. */
    ":drafts/unarchive": { readonly "draft-id": DraftId };
    ":drafts/private-copy": { readonly "draft-id": DraftId; readonly "force?"?: boolean };
    ":merge/revert-selected-changes": null;
    /** Opens the merge of a copy once the open draft has sent every word. */
    ":merge/preflight": { readonly "draft-id": DraftId };
  }
}
