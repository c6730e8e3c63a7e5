import type { Topic } from "../core/topics";
import type { DraftId } from "../document/paragraph";

declare module "../core/events" {
  interface Events {
    /** Stores the open draft with its unsent edits in the browser database. */
    ":db.wip/init": { readonly topic: Topic; readonly context?: string };
    /** Drops the stored work of a draft that can't be loaded any more. */
    ":drafts/clean-wip": { readonly "draft-id": DraftId };
    /** Backs the open draft up when its paragraphs changed since the last backup. */
    ":backup/create-maybe": null;
  }
}
