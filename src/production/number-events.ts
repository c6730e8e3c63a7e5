import type { ParagraphId } from "../document/rich-text";

declare module "../document/paragraph" {
  interface Paragraph {
    /** Of a cue or a dual dialogue. */
    readonly "dialogue-number"?: NumberRecord | number | null;
  }
}

declare module "../core/events" {
  interface Events {
    ":scenes/change-dialog-number": { readonly "paragraph-id": ParagraphId; readonly value: string };
    ":scenes/toggle-scene-numbers": null;
  }
}
