import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    ":alts/switch-into-document": { readonly "paragraph-id": ParagraphId; readonly "alt-id": ParagraphId };
    /** The same with the focused paragraph's next alternate. */
    ":alts/switch-next": null;
    ":alts/add-ai-edit-session": { readonly "paragraph-id": ParagraphId; readonly "force?"?: boolean };
  }
}
