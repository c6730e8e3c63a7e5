import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Of a cue or a dual dialogue. */
    readonly "dialogue-number"?: NumberRecord | number | null;
    /** Of the heading that stands for an omitted scene, with the stash item that holds the scene. */
    readonly "omitted?"?: boolean;
    readonly "placeholder-for-stash"?: ParagraphId;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":scenes/change-dialog-number": { readonly "paragraph-id": ParagraphId; readonly value: string };
    ":scenes/add-number": { readonly "paragraph-id": ParagraphId };
    ":scenes/remove-number": { readonly "paragraph-id": ParagraphId };
    ":scenes/omit": { readonly "paragraph-id": ParagraphId; readonly "order-path": OrderPath };
    ":scenes/un-omit": { readonly "stash-id": ParagraphId };
    ":scenes/toggle-scene-numbers": null;
  }
}
