import type { ParagraphId } from "../document/rich-text";

declare module "../core/events" {
  interface Events {
    /** Makes one of a character's pictures the main one. */
    ":cards/set-character-pic": { readonly "paragraph-id": ParagraphId; readonly "image-id": string };
    ":cards/remove-character-pic": { readonly "card-id": ParagraphId; readonly "image-id": string };
  }
}
