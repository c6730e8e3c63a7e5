import type { Keyword } from "../data";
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
    /** Works out the lists of notes anew. */
    ":notes/apply-filters": null;
    /** Opens what a paragraph link leads to. */
    ":notes/open-note-or-card-note": { readonly "card-or-note-id": ParagraphId };
  }
}
