import type { DraftId } from "@model/document/paragraph";

declare module "@client/core/loop/events" {
  interface Events {
    /** Backs the open draft up when its paragraphs changed since the last backup. */
    ":backup/create-maybe": null;
    ":backup/recover-last": { readonly "draft-id": DraftId };
  }
}
