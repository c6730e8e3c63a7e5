import type { Keyword } from "../data";
import type { NewFields } from "../document/new-paragraph";
import type { OrderPath } from "../document/paragraph";
import type { Field, ParagraphId, RichText } from "../document/rich-text";
import type { OperationParams } from "../operations/types";

/** Where a caret goes: a number of characters, or the end of the field. */
export type CaretOffset = number | ":end";

declare module "../core/events" {
  interface Events {
    ":focus/set": {
      readonly "paragraph-id"?: ParagraphId;
      readonly "order-path"?: OrderPath;
      readonly "main-order?"?: boolean;
      readonly field?: Field;
      readonly offset?: CaretOffset;
      readonly length?: number;
      readonly anchor?: number;
      readonly head?: number;
      readonly "scroll?"?: boolean;
      readonly "scroll-mode"?: ":conservatively" | ":top-half";
      readonly "shift?"?: boolean;
    };
    /** Inserts a paragraph of the kind that follows this one's. */
    ":insert-next-after": {
      readonly "after-paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly field?: Field;
      readonly "page-break?"?: boolean;
      /** The name that a completion has just put into a cue. */
      readonly "completed-cue"?: string;
    };
    ":insert-kind-after": {
      readonly "after-paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly kind: Keyword;
      readonly overrides?: NewFields;
      readonly "page-break?"?: boolean;
      readonly "focus-offset"?: CaretOffset;
      readonly field?: Field;
      readonly "shift-enter?"?: boolean;
      readonly "after-dialogue?"?: boolean;
      readonly "keep-locked-pages?"?: boolean;
      readonly "no-scroll?"?: boolean;
    };
    /** Pushes the paragraph down: an empty one of its kind comes above it. */
    ":insert-same-before": {
      readonly "before-paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly field?: Field;
    };
    ":split-paragraph-at": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly offset: number;
      readonly field?: Field;
      /** Fields of the new paragraph, which gets the text after the offset. */
      readonly overrides?: NewFields;
    };
    ":set-fields": OperationParams[":set-fields"];
    /** Joins the paragraph with the one before or after it. */
    ":paragraphs/join": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly direction: ":up" | ":down";
    };
    ":paragraphs/set-kind": {
      readonly "paragraph-id": ParagraphId;
      readonly kind: Keyword;
      readonly "focus-offset"?: CaretOffset;
      readonly field?: Field;
      readonly "clear?"?: boolean;
      readonly "typed-text"?: string;
      readonly "force-clear?"?: boolean;
      readonly "tabbed?"?: boolean;
    };
    ":paragraphs/delete": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly direction: ":up" | ":down";
      readonly field?: Field;
      readonly "remove-beat?"?: boolean;
    };
    ":paragraphs/page-break": { readonly "paragraph-id": ParagraphId };
    /** Puts a parenthetical into a speech at the caret; selected text goes between its brackets. */
    ":paragraph/tabbed-dialogue": {
      readonly "after-paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly offset: number;
      readonly length: number;
    };
    ":alts/create": {
      readonly "paragraph-id": ParagraphId;
      readonly content?: RichText;
      readonly "focus-pos"?: { readonly offset?: CaretOffset; readonly length?: number };
      readonly "focus-alt?"?: boolean;
      readonly "first?"?: boolean;
      readonly pattern?: unknown;
      readonly "pattern-data"?: unknown;
    };
    ":autocompleter/reset": { readonly "paragraph-id": ParagraphId; readonly "dismiss?"?: boolean };
    /** Highlights the next suggestion, or the one before with -1. */
    ":autocompleter/move": { readonly "paragraph-id": ParagraphId; readonly by: 1 | -1 };
    ":dual/create": {
      readonly "paragraph-id"?: ParagraphId;
      readonly "order-path"?: OrderPath;
      readonly "from-menu?"?: boolean;
    };
    ":dual/break": { readonly "paragraph-id"?: ParagraphId; readonly "order-path": OrderPath };
    ":dual/maybe-remove": { readonly "paragraph-id": ParagraphId; readonly "order-path": OrderPath };
    ":element-mode/activate": { readonly "paragraph-id": ParagraphId; readonly "tfm?"?: boolean };
  }
}
