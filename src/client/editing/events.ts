import type { Keyword } from "@model/data";
import type { NewFields } from "@model/document/new-paragraph";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { Field, Marks, ParagraphId, RichText } from "@model/document/rich-text";
import type { ReadParagraph } from "@model/files/markdown-reader";
import type { OperationParams } from "@model/operations/types";
import type { CaretOffset, TextFormatRequest, Vertical } from "./state";

export type { CaretOffset };

/** Operations are events of their own: fields, co-writers and undo bring them. */
type OperationEvent<Kind extends keyof OperationParams> = OperationParams[Kind] & {
  readonly "remote?"?: boolean;
  readonly "undo?"?: boolean;
};

/** The marks that are switched on and off. */
export type StyleMark = ":b" | ":i" | ":u" | ":s" | ":upper-case";

declare module "@client/core/loop/events" {
  interface Events {
    ":start-with": OperationEvent<":start-with">;
    /** The field's editor has the change already, unless a co-writer or undo brings it. */
    ":change-content": OperationEvent<":change-content"> & { readonly "order-path"?: OrderPath };
    ":split": OperationEvent<":split">;
    ":merge": OperationEvent<":merge">;
    ":insert-paragraphs-after": OperationEvent<":insert-paragraphs-after"> & {
      readonly "focus-offset"?: CaretOffset;
      readonly "keep-locked-pages?"?: boolean;
      /** The caret stays where it is. */
      readonly "dismissed?"?: boolean;
      readonly "no-scroll?"?: boolean;
    };
    ":remove-paragraphs-after": OperationEvent<":remove-paragraphs-after">;
    ":paragraphs/move": OperationEvent<":paragraphs/move">;
    ":set-fields": OperationEvent<":set-fields">;
    ":cards/add": OperationEvent<":cards/add">;
    ":cards/remove": OperationEvent<":cards/remove">;

    ":focus/selection-changed": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path"?: OrderPath;
      readonly field?: Field;
      readonly offset: number;
      readonly length?: number;
      /** Selected from its end: Shift and an arrow move its start. */
      readonly "backwards?"?: boolean;
      /** Of the text in which the offset was counted. */
      readonly "text-length"?: number;
      /** Others have written on behind it before it could be told. */
      readonly "overtaken?"?: boolean;
      readonly formats?: Marks;
      readonly "doc-kind"?: Keyword;
      readonly text?: string;
    };
    /** The caret moved inside its field, without a selection. */
    ":focus/move-internal": { readonly "paragraph-id": ParagraphId; readonly offset: number };
    /** Into the paragraph above or below: to its near end when `offset` names one, else in the caret's column. */
    ":focus/move-to-adjacent": {
      readonly direction: Vertical;
      readonly "paragraph-id"?: ParagraphId;
      readonly "order-path"?: OrderPath;
      readonly field?: Field;
      readonly offset?: ":start" | ":end";
      readonly pos?: readonly [x: number, y: number];
    };
    ":focus/click": {
      readonly "paragraph-id": ParagraphId;
      readonly offset: number;
      readonly marks?: Marks;
      /** The platform's command key was down. */
      readonly "mod?"?: boolean;
      readonly "order-path"?: OrderPath;
    };
    /** For keys that end a line: it ends behind what others have written on there. */
    ":focus/catch-up": null;
    /** Lets the contents follow the caret. */
    ":focus/mark-place": null;
    /** Brings the text with the caret to a narrow window. */
    ":focus/show-tab": null;
    /** Another one was chosen, and a caret that nobody sees would take the next words. */
    ":focus/leave-tab": null;
    /** Takes the keyboard from the page and remembers the caret for `:focus/restore`. */
    ":focus/blur": { readonly "scrolled?"?: boolean };
    ":focus/restore": {
      readonly "scroll?"?: boolean;
      /** What was selected is selected again. */
      readonly "selected?"?: boolean;
    };
    /** Brings back what a co-writer has taken away with the caret, or begins a line in its place. */
    ":focus/write-on": null;
    /** Gives a writer whose paragraph is gone a caret near its old place; nothing when they have one. */
    ":focus/regain": { readonly "order-path": OrderPath; readonly index: number };
    ":focus/highlight": { readonly "paragraph-id": ParagraphId };
    ":focus/reset-x-anchor": null;
    ":focus/first-paragraph": null;
    ":focus/last-paragraph": null;
    ":focus/collapse-to-end": null;
    /** One of the five changes, for the selection or the place that is named. A null colour takes the colour away. */
    ":focus/format": {
      readonly format?: readonly StyleMark[];
      readonly kind?: Keyword;
      readonly link?: string;
      readonly highlight?: string;
      readonly "text-color"?: string | null;
      readonly "paragraph-id"?: ParagraphId;
      readonly field?: Field;
      readonly offset?: CaretOffset;
      readonly length?: number;
    };
    ":selection/center-paragraph": null;
    ":text-format-menu/show": TextFormatRequest;
    ":text-format-menu/close": { readonly "restore-focus?"?: boolean };
    ":format-menu/toggle": { readonly "paragraph-id": ParagraphId };
    ":format-menu/close": null;
    ":focus/unset": null;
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
      /** A paragraph of that kind that stands there already will do. */
      readonly "writes-on?"?: boolean;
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
    /** Joins the paragraph with the one before or after it. */
    ":paragraphs/join": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly direction: ":up" | ":down";
    };
    ":paragraphs/toggle-action-character": { readonly "paragraph-id": ParagraphId };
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
      /** The next line takes the place of this one, and with that its card. */
      readonly "taken?"?: boolean;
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
      /** An earlier state of the paragraph, whose other texts are taken, too. */
      readonly version?: Paragraph;
      readonly "focus-pos"?: { readonly offset?: CaretOffset; readonly length?: number };
      readonly "focus-alt?"?: boolean;
      readonly "first?"?: boolean;
      readonly pattern?: unknown;
      readonly "pattern-data"?: unknown;
    };
    ":alts/set-tab": { readonly "paragraph-id": ParagraphId; readonly "session-id"?: string | null };
    /** Asks for a picture to put after the focused paragraph. */
    ":images/add": null;
    ":image/prep-upload": {
      readonly "image-file"?: File | null;
      readonly "mime-type"?: string;
      readonly "order-path": OrderPath;
      readonly "paragraph-id": ParagraphId;
      readonly "replace?"?: boolean;
    };
    ":image/remove": { readonly "paragraph-id": ParagraphId; readonly "order-path": OrderPath };
    ":paste/upload-remote-images": {
      /** Goes on with the paste; it gets the paragraphs as `paragraphs` when their pictures are stored. */
      readonly "paste-params": AppEvent;
      readonly paragraphs: readonly ReadParagraph[];
    };
    /** Offers what can complete the paragraph's text. */
    ":autocompleter/show": { readonly "paragraph-id": ParagraphId };
    ":autocompleter/refresh": null;
    ":autocompleter/choose": { readonly "paragraph-id": ParagraphId; readonly index: number };
    ":autocompleter/reset": { readonly "paragraph-id": ParagraphId; readonly "dismiss?"?: boolean };
    /** Highlights the next suggestion, or the one before with -1. */
    ":autocompleter/move": { readonly "paragraph-id": ParagraphId; readonly by: 1 | -1 };
    /** Takes the name in a cue out of the completions, or puts it back. */
    ":characters/toggle-autocomplete": { readonly "paragraph-id": ParagraphId };
    ":dual/create": {
      readonly "paragraph-id"?: ParagraphId;
      readonly "order-path"?: OrderPath;
      readonly "from-menu?"?: boolean;
    };
    ":dual/break": { readonly "paragraph-id"?: ParagraphId; readonly "order-path"?: OrderPath };
    ":dual/maybe-remove": { readonly "paragraph-id": ParagraphId; readonly "order-path": OrderPath };
    ":element-mode/activate": { readonly "paragraph-id": ParagraphId; readonly "tfm?"?: boolean };
    ":element-mode/toggle": {
      readonly "paragraph-id"?: ParagraphId;
      readonly "tfm?"?: boolean;
      readonly "close?"?: boolean;
    };
    ":element-mode/key": {
      readonly key?: string | number;
      readonly kind?: Keyword;
      readonly "order-path"?: OrderPath;
      readonly "exit?"?: boolean;
    };
    ":element-mode/choose": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly kind: Keyword;
    };
    ":element-mode/move": {
      readonly key: string;
      readonly current: Keyword;
      readonly elements: readonly { readonly kind: Keyword }[];
    };
    /** Gives a paragraph the kind with this shortcut number, or this one if it may stand there. */
    ":paragraphs/set-kind-num": {
      readonly "paragraph-id"?: ParagraphId;
      readonly "use-focus?"?: boolean;
    } & ({ readonly "kind-num": number } | { readonly kind: Keyword });
    /** The typed sign ends a transition; the next scene follows. */
    ":change-to-transition": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly offset: number;
      readonly sign: ":" | ".";
    };
    /** Gives paragraphs these classes for a moment. */
    ":paragraphs/flash-class": {
      readonly class: readonly string[];
      readonly "paragraph-ids": readonly ParagraphId[];
      readonly "delay-ms": number;
    };
    ":doc-menu/apply-template-prompt": null;
    ":doc-menu/open-panel": { readonly kind?: Keyword; readonly "close?"?: boolean };
    ":document/update-doc-infos": null;
  }
}
