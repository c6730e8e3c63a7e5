import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** Makes one of a character's pictures the main one. */
    ":cards/set-character-pic": { readonly "paragraph-id": ParagraphId; readonly "image-id": string };
    ":cards/remove-character-pic": { readonly "card-id": ParagraphId; readonly "image-id": string };
  }
}
