import type { Point, SelectionUnit, TextPlace, Vertical } from "@client/editing/state";
import type { Direction } from "@client/richtext/editor/caret-moves";
import type { Alternates } from "@model/alternates/alternates";
import type { Keyword } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";

type Pointed = { readonly "order-path": OrderPath; readonly field?: Field; readonly offset: number };

declare module "@client/core/loop/events" {
  interface Events {
    /** A press on the text. The caret goes there, unless the field's own editor has taken the press. */
    ":selection/start": Pointed & {
      readonly "anchor-id": ParagraphId;
      readonly unit?: SelectionUnit;
      readonly "in-editor?"?: boolean;
    };
    /** A press that selects from the caret, or from the anchor of the selection, up to here. */
    ":selection/click": Pointed & { readonly "focus-id": ParagraphId };
    /** The pressed pointer has moved here. */
    ":selection/extend": Pointed & { readonly "focus-id": ParagraphId };
    ":selection/end": null;
    /** A selection over several paragraphs stands: menus, counts and co-writers learn of it. */
    ":selection/settled": null;
    /** Tells co-writers anew where this writer is: somebody has come, or the line is back. */
    ":selection/show-co-writers": null;
    /** Edits have brought its ends to these places, and may have changed what stands between them. */
    ":selection/follow": { readonly anchor: TextPlace; readonly head: TextPlace };
    /** Ends a selection over several paragraphs. */
    ":selection/clear": null;
    /** The same, with the caret at its start or its end. */
    ":selection/clear-shift": { readonly direction: Direction };
    /** Shift with an arrow key has led out of a field; the offset is that of its selection's moving end. */
    ":selection/shift-start": {
      readonly "anchor-id": ParagraphId;
      readonly direction: Direction;
      readonly offset: number;
      readonly pos: Point;
    };
    /**
     * By a character or a line. With `full?` by a paragraph; with `alt?` or `mod?` by a word or a paragraph; with
     * `edge?` no further than this paragraph.
     */
    ":selection/shift-move": {
      readonly direction: Direction;
      readonly "edge?"?: boolean;
      readonly "full?"?: boolean;
      readonly "alt?"?: boolean;
      readonly "mod?"?: boolean;
    };
    ":selection/jump-to-edge": {
      readonly "top?"?: boolean;
      readonly "shift?"?: boolean;
      readonly "paragraph-id"?: ParagraphId;
      readonly "order-path"?: OrderPath;
    };
    ":selection/all": null;
    /** Selects whole paragraphs, with the moving end one further. */
    ":selection/step": { readonly direction: Vertical };
    /** From now on a tap selects up to there, or no longer. */
    ":selection/toggle-click-selects": null;
    ":selection/one": { readonly "paragraph-id": ParagraphId; readonly "order-path": OrderPath };
    /** Selects whole paragraphs, from one up to another. */
    ":selection/select-paragraphs": {
      readonly "anchor-id": ParagraphId;
      readonly "focus-id": ParagraphId;
      readonly "order-path": OrderPath;
    };
    /** Removes, replaces or stashes a selection over several paragraphs. An empty `typed` is the Enter key. */
    ":selection/delete": {
      readonly direction?: Vertical;
      readonly typed?: string;
      /** Of the paragraph from which the typed text was copied. */
      readonly kind?: Keyword;
      readonly replacement?: readonly Paragraph[];
      /** Of the replacement. */
      readonly alternates?: Alternates | undefined;
      readonly "stash?"?: boolean;
      readonly "ask-title?"?: boolean;
    };
    /** The mark is named by its format flag, such as `:bold?`. */
    ":selection/toggle-mark": {
      readonly field?: Field;
      readonly mark?: Keyword;
      readonly highlight?: string;
      readonly "text-color"?: string | null;
      /** These paragraphs as a whole, in place of the selection. */
      readonly "paragraph-ids"?: readonly ParagraphId[];
    };
    ":selection/set-kind": { readonly kind: Keyword; readonly "from-menu?"?: boolean };
    /** The selected items of lists go deeper or come back. */
    ":selection/indent": { readonly by: 1 | -1 };
    ":selection/mark-revised": {
      readonly "paragraph-id"?: ParagraphId;
      readonly offset?: number;
      readonly length?: number;
    };
    ":selection/hide-marks": null;
    ":selection/hide-all-marks": null;
    ":stash/selection": null;
    /** Without paragraphs it takes the selected ones. */
    ":clipboard/copy-paragraphs": {
      readonly paragraphs?: readonly Paragraph[];
      readonly "cut?"?: boolean;
      /** No clipboard event has filled the system's clipboard: a button asks. */
      readonly "system-clipboard?"?: boolean;
      /** All of this one paragraph's text is selected, and a cut takes the paragraph with it. */
      readonly "full-paragraph-id"?: ParagraphId;
    };
  }
}
