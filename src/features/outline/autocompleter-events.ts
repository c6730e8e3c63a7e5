import type { ScreenRect } from "@client/editing/state";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** Offers elements of the board, and notes, to link at a place of a card's text, or to filter the board by. */
    ":cards/open-autocompleter":
      | {
          readonly "paragraph-id": ParagraphId;
          readonly offset: number;
          readonly "focus-offset": number;
          readonly "include-notes?"?: boolean;
          readonly "notes-ref?"?: boolean;
          readonly "caret-rect": ScreenRect;
          readonly y: number;
        }
      | { readonly "filter?": true };
    ":cards/close-autocompleter": null;
  }
}
