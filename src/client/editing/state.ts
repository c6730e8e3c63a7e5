import type { Dict, Keyword, ValueSet } from "@model/data";
import type { ContainerKind, DocInfo } from "@model/document/containers";
import type { Autocompleter } from "@model/document/keys/autocompleter";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { Field, Marks, ParagraphId } from "@model/document/rich-text";
import type { Origin } from "@model/operations/types";

/** Where a caret goes: a number of characters, or the end of the field. */
export type CaretOffset = number | ":end";

export type Vertical = ":up" | ":down";
export type Point = { readonly x: number; readonly y: number };

/** In pixels of the window. */
export type ScreenRect = {
  readonly top: number;
  readonly bottom: number;
  readonly left: number;
  readonly right: number;
};

/** What is selected in the field that has the caret; anchor and head, where both are there, say it with its direction. */
export type FocusPosition = {
  /** The content when none is named. */
  readonly field?: Field;
  readonly offset?: CaretOffset;
  readonly length?: number;
  readonly anchor?: number;
  readonly head?: number;
};

/** A place in a paragraph; also each end of a selection over several. */
export type CaretRecord = {
  readonly "paragraph-id": ParagraphId;
  readonly offset: number;
  /** The wrapped line, counted from 1, and the place in it. */
  readonly line: number;
  readonly char: number;
  /** The way in which the selection grows; of its anchor, the opposite. */
  readonly direction?: Vertical;
  /** In pixels from the paragraph's text box. */
  readonly pos?: Point;
  readonly "beginning-of-line"?: number | null;
  readonly "at-end?"?: boolean;
};

export type TextPlace = { readonly "paragraph-id": ParagraphId; readonly offset: number };

/** What a double and a triple click select, and by what a drag that follows them grows. */
export type SelectionUnit = ":word" | ":paragraph";

/** What the press selected with which a drag began. */
export type Drag = {
  readonly "paragraph-id": ParagraphId;
  readonly field?: Field;
  readonly start: number;
  readonly end: number;
  readonly unit?: SelectionUnit;
};

/** A co-writer has taken the caret's paragraph away. Whoever has typed in it brings it back with the next key. */
export type CaretGap = {
  readonly path: OrderPath;
  readonly after: ParagraphId | null;
  /** The removed paragraphs between the two; the last one had the caret. */
  readonly gone?: readonly ParagraphId[] | undefined;
  /** As it was when it went. */
  readonly line: Paragraph;
  /** It is a part of this paragraph, which its writer had cut when it was removed. */
  readonly origin?: Origin | undefined;
  /** Its writer has only had the caret there: what they type now is something new, in a line of its own. */
  readonly "begins-line?"?: boolean | undefined;
  /** It wasn't removed but moved into this order, such as that of a stash item. */
  readonly "moved-to"?: OrderPath | undefined;
  /** What held it has gone, too: its note, or the line of which it is an alternate. */
  readonly within?: CaretGap | undefined;
  /** It wasn't deleted but joined to the one before, whose text it is from this offset on. */
  readonly joined?: number | undefined;
};

/** Where the caret was when it left its text. */
export type CaretLeft = {
  readonly "paragraph-id": ParagraphId;
  readonly pos?: FocusPosition;
  /** The writer hasn't left the text: the next key comes back to it. */
  readonly "scrolled?"?: boolean;
  readonly gap?: CaretGap | undefined;
};

export interface Selection {
  readonly "focus-id"?: ParagraphId | null;
  readonly "order-path"?: OrderPath | null;
  /** Holds the focused paragraph only, so that a view can ask about its own. */
  readonly focused?: Dict<ParagraphId, FocusPosition>;
  /** The selection reaches over several paragraphs. */
  readonly "macro?"?: boolean;
  readonly "anchor-id"?: ParagraphId | null;
  readonly "head-id"?: ParagraphId | null;
  /** True for a whole paragraph, a place for an end that lies in the text. */
  readonly selected?: Dict<ParagraphId, CaretRecord | boolean>;
  readonly caret?: CaretRecord | null;
  readonly "anchor-xy"?: Point | null;
  /** The column to which the caret returns while it travels up and down. */
  readonly "x-anchor"?: number | null;
  readonly "last-offset"?: number;
  /** The paragraph with the caret, once its writer has typed there. */
  readonly "typed-in"?: ParagraphId | null;
  /** The caret was at the end of its text, and stands there to its writer, though others have written on behind it. */
  readonly "overtaken?"?: boolean | null;
  /** Set while the page has no keyboard. */
  readonly blurred?: CaretLeft | null;
  /** Its place on the page while the caret is in a text beside it, such as a note. */
  readonly "on-page"?: CaretLeft | null;
  readonly "ended?"?: boolean;
  /** The pointer is dragging. */
  readonly "selecting?"?: boolean;
  readonly drag?: Drag | null;
  /** The fixed end of a selection over several paragraphs; `caret` is the moving one. */
  readonly "selected-anchor"?: CaretRecord | null;
  /** A press extends the selection, for screens without a Shift key. */
  readonly "click-selects?"?: boolean | null;
  readonly "highlighted-pids"?: readonly ParagraphId[] | null;
  /** Of the selection that the text-format menu was shown for. */
  readonly offset?: number;
  readonly length?: number;
}

/** What a field or a selection over several paragraphs tells the text-format menu. */
export type TextFormatRequest = {
  readonly "paragraph-id": ParagraphId;
  readonly field?: Field;
  readonly offset?: number;
  readonly length?: number;
  readonly formats?: Marks;
  readonly "selection-pos"?: ScreenRect | null;
  readonly "caret-pos"?: Point | null;
  /** All of the paragraph is selected. */
  readonly "full?"?: boolean;
  /** The selection was made downwards. */
  readonly "down?"?: boolean;
  readonly link?: string | null;
  readonly "paragraph-link"?: ParagraphId | null;
  readonly footnote?: ParagraphId | null;
  readonly "order-path"?: OrderPath;
  readonly "macro?"?: boolean;
  readonly focus?: ContainerKind;
  readonly side?: Keyword;
};

/** The selection as menus, clipboard and format commands need it. */
export interface TextFormatState extends Partial<Omit<TextFormatRequest, "paragraph-id" | "side">> {
  readonly "paragraph-id"?: ParagraphId | null;
  /** The bubble over the selection is asked for. */
  readonly "open?"?: boolean;
  readonly text?: string;
  readonly "upper-case-selection?"?: boolean;
  readonly "container-id"?: ParagraphId | null;
  readonly stash?: boolean;
  readonly document?: boolean;
  readonly note?: boolean;
  readonly "research-note"?: boolean;
  readonly "changed?"?: boolean;
  readonly "ins-only?"?: boolean;
  readonly "marks-selected?"?: boolean;
  readonly "all-marks-selected?"?: boolean;
  /** Cut to the selection. */
  readonly "selected-paragraphs"?: readonly Paragraph[] | null;
  /** Whole, with the selection highlighted: what a new comment is about. */
  readonly "highlight-paragraphs"?: readonly Paragraph[] | null;
}

/** Choosing a paragraph's kind by keyboard. */
type ElementMode = {
  readonly "active?"?: boolean;
  /** The kinds are offered in the toolbar instead of beside the paragraph. */
  readonly "tfm?"?: boolean;
  readonly "paragraph-id"?: ParagraphId;
  readonly offset?: CaretOffset;
  readonly "focused-kind"?: Keyword | null;
};

declare module "@client/core/state/state" {
  interface State {
    readonly "doc-infos"?: Dict<OrderPath, DocInfo>;
  }
  interface EditState {
    readonly selection?: Selection;
    readonly tfm?: TextFormatState;
    readonly "text-selected"?: Dict<ParagraphId, boolean>;
    readonly "tools-hover?"?: boolean;
    readonly "expand-hover?"?: boolean;
    readonly "element-mode"?: ElementMode;
    readonly autocompleter?: Dict<ParagraphId, Autocompleter>;
    readonly "format-menu/paragraph"?: {
      readonly "paragraph-id"?: ParagraphId | null;
      readonly "open?"?: Dict<ParagraphId, boolean>;
    };
    readonly stash?: {
      readonly "edited-id"?: ParagraphId | null;
      readonly "editing?"?: boolean;
      /** The paragraph after which the edited item stood is still in the script. */
      readonly "returnable?"?: boolean;
    };
    readonly moved?: ValueSet<ParagraphId>;
    /** In milliseconds since 1970. */
    readonly "last-typed-at"?: number;
  }
}
