import type { Keyword } from "../data";
import type { OrderPath } from "../document/paragraph";
import type { ParagraphId } from "../document/rich-text";

declare module "../core/events" {
  interface Events {
    /** Opens a note, or the footnotes; no id closes what is open. */
    ":notes/select": {
      readonly id?: ParagraphId | ":footnote" | null;
      readonly focus?: Keyword;
      readonly "focus-paragraph-id"?: ParagraphId;
      readonly "from-right?"?: boolean;
      readonly "no-history?"?: boolean;
      readonly "right-side?"?: boolean;
      readonly "research?"?: boolean;
    };
    ":notes/drop-file": {
      readonly file: File;
      readonly "mime-type": string;
      readonly "order-path"?: OrderPath | undefined;
      readonly "paragraph-id"?: ParagraphId | undefined;
      readonly "at-end?"?: boolean;
    };
    /** The pointer drags the edge of the view beside the page. */
    ":notes/resizing": { readonly x: number };
    ":notes/resize-stop": null;
    /** Works out the lists of notes anew. */
    ":notes/apply-filters": null;
    /** The room for notes has changed, and with it their lines. */
    ":notes/run-analysis": null;
    /** Opens an item of the stash; again for the same one, or without one, it closes. */
    ":stash/edit": {
      readonly id?: ParagraphId | null;
      readonly "open?"?: boolean;
      readonly "close?"?: boolean;
    };
    /** Stashes what is selected in the field that has the caret. */
    ":stash/micro-selection": null;
    /** Puts an item's paragraphs into an order. */
    ":stash/return": {
      readonly "stash-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly "after-paragraph-id": ParagraphId | null;
    };
    /** Puts them back where they came from. */
    ":stash/return-to-script": { readonly "stash-id": ParagraphId };
    /** Takes the title from the prompt, and gives the caret back. */
    ":stash/set-title": {
      readonly "stash-id": ParagraphId;
      readonly "cursor-id"?: ParagraphId;
      readonly "focus-offset"?: number | ":end";
    };
    /** Removes an item with all that it holds. */
    ":stash/delete": { readonly id: ParagraphId };
    /** The citation that is being dragged; none when the drag ends. */
    ":citations/drag": { readonly "paragraph-id": ParagraphId | null };
    ":citations/drop": { readonly "paragraph-id": ParagraphId; readonly offset?: number };
    /** Opens what a paragraph link leads to. */
    ":notes/open-note-or-card-note": { readonly "card-or-note-id": ParagraphId };
  }
}
