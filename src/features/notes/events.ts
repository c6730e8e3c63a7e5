import type { Keyword } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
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
    /** The citation that is being dragged; none when the drag ends. */
    ":citations/drag": { readonly "paragraph-id": ParagraphId | null };
    ":citations/drop": { readonly "paragraph-id": ParagraphId; readonly offset?: number };
    /** Opens what a paragraph link leads to. */
    ":notes/open-note-or-card-note": { readonly "card-or-note-id": ParagraphId };
  }
}
