import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/open": { readonly "comment-id": string };
    ":comments/add": { readonly "from-selection?"?: boolean };
    /** An idea is about the whole document. */
    ":comments/start-thread": { readonly "idea?"?: boolean };
    /** About the selection, else the focused paragraph. */
    ":comments/start-focused": { readonly "paragraph-id"?: ParagraphId };
  }
}
