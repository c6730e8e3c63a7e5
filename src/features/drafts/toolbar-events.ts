import type { DraftId } from "@model/document/paragraph";

declare module "@client/core/loop/events" {
  interface Events {
    /** The name is the value `:drafts/name` of a prompt. */
    ":drafts/rename": { readonly "draft-id": DraftId };
    ":drafts/toggle-archived": { readonly "draft-id": DraftId };
    ":drafts/private-copy": { readonly "draft-id": DraftId };
    ":merge/preflight": null;
  }
}
