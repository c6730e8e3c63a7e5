import { handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { OrderPath } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** Closes the suggestions. */
    ":spellcheck/hide": null;
    /** Checks the open draft anew; with an order, such as a note's, that one as well. */
    ":spellcheck/init": { readonly "order-path"?: OrderPath };
    /** Asks for the corrections of a misspelled word, which then show beside it. */
    ":spellcheck/suggest": {
      readonly "paragraph-id": ParagraphId;
      readonly field: Field;
      readonly selection: { readonly offset: number; readonly length: number };
      /** Where the word is, in pixels of the window. */
      readonly "selection-pos": {
        readonly top: number;
        readonly bottom: number;
        readonly left: number;
        readonly right: number;
      };
      readonly word: string;
      readonly "order-path"?: OrderPath;
    };
  }
}

// Every move of the caret asks for it. Were it late like the rest of the spelling, keys would wait for it.
handle(":spellcheck/hide", ({ state }) =>
  state.edit?.spellcheck?.popover
    ? { "apply-ops": [setAt([":edit", ":spellcheck", ":popover"], null)] }
    : undefined,
);
