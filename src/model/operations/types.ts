import type { Dict, Keyword, Path } from "@model/data";
import type { Document, OrderPath, Paragraph } from "@model/document/paragraph";
import type { Field, Marks, ParagraphId, RichText } from "@model/document/rich-text";
import type { OrderStep } from "./applying/order-steps";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** The marks that the kind's format implied have become marks of the text. */
    readonly "formatted?"?: boolean | null;
    /** In a comparison only: the whole paragraph is new. A text names the colour of its revision. */
    readonly ins?: boolean | string;
  }
}

export type TextInsert = { readonly p: number; readonly i: string; readonly m?: Marks };
export type TextDelete = { readonly p: number; readonly d: string; readonly m?: Marks };
/** `was` holds what the named marks were before, for undo. */
export type MarkChange = { readonly p: number; readonly l: number; readonly m: Marks; readonly was?: Marks };
export type TextEdit = TextInsert | TextDelete | MarkChange;

/** Each edit applies to the text that the one before it produced. */
export type TextChange = readonly TextEdit[];

/** What was deleted before and after a place, one after the other: of each pair one is empty. */
export type Erased = readonly (readonly [before: string, after: string])[];

/** A stretch of text that a dual dialogue and a paragraph of its speeches both hold. */
export type DualText = {
  readonly "paragraph-id": ParagraphId;
  readonly p: number;
  readonly l: number;
  readonly "dual-id": ParagraphId;
  readonly "dual-field": Keyword;
  readonly "dual-p": number;
};

type TextPlace = {
  readonly "paragraph-id": ParagraphId;
  /** The paragraph whose alternate it is in. */
  readonly "parent-id"?: ParagraphId | undefined;
  readonly field?: Field | undefined;
  readonly p: number;
  /** The line goes on behind the text, which is parted from that or comes back to it. */
  readonly "goes-on?"?: boolean | undefined;
};

/** One change of one place in the state. */
export type PathOperation = { readonly p: Path } & (
  | { readonly set: unknown }
  | { readonly unset: unknown }
  | { readonly after: unknown; readonly "insert-v": readonly unknown[] }
  | { readonly "append-v": readonly unknown[] }
  | { readonly "remove-v": unknown }
  | { readonly "change-text": TextChange }
  /** Several insertions and removals, or several text changes, in their order (`joinSteps`). */
  | { readonly "order-steps": readonly OrderStep[] }
  | { readonly "text-steps": readonly TextChange[] }
  | { readonly add: unknown }
  | { readonly rem: unknown }
  | { readonly push: unknown }
  | { readonly pop: true }
);

/** A removed paragraph as it was, and what had been done to it, up to splits, by a writer who didn't know yet. */
export type Origin = { readonly paragraph: Paragraph; readonly steps: readonly DocumentOperation[] };

/** Where a writer who didn't know of the removal yet had taken paragraphs that were cut from removed ones. */
export type Moved = {
  readonly ids: readonly ParagraphId[];
  readonly path: OrderPath;
  readonly after: ParagraphId | null;
};

/** An operation on a paragraph that somebody has removed meanwhile. It counts again when that comes back. */
export type Waiting = {
  readonly operation: DocumentOperation;
  readonly paragraph: Paragraph;
};

/** Where the ids of inserted or removed paragraphs stand: an order path, or a container's own order. */
type InOrder = {
  readonly path?: OrderPath;
  readonly "paragraph-id"?: ParagraphId;
  readonly field?: Field;
  readonly "after-paragraph-id"?: ParagraphId | null;
  /** Removed paragraphs that stood below that one and above this place. When they come back, they stand there again. */
  readonly "gone-above"?: readonly ParagraphId[];
  /** Removed paragraphs that stood below what comes back here. */
  readonly "gone-below"?: readonly ParagraphId[];
  /** The line gets the words in front of the one below, and stays next to that. */
  readonly "goes-on?"?: boolean;
  readonly "only-refs?"?: boolean;
  /** In the order of all these texts. The insertion and the removal that exchange the paragraphs both name them. */
  readonly "dual-texts"?: readonly DualText[];
};

/** Keys that operations of every kind may carry. */
type Common = {
  readonly "remote?"?: boolean;
  /** Undoes or redoes. What two bring back at once has the words of both. */
  readonly "undo?"?: boolean;
  /** Leads back to an earlier version of the paragraph, whoever has changed it since. */
  readonly "reverts?"?: boolean;
  readonly "skip-changemarks?"?: boolean;
  readonly "squashed?"?: boolean;
  readonly "table-read-op?"?: boolean;
  /** It brings text that its sender didn't write, such as a template's. */
  readonly "imported?"?: boolean;
  /** It is done wherever it applies. A paragraph that a co-writer removes meanwhile doesn't stay for it. */
  readonly "everywhere?"?: boolean;
  /** Takes back a removal because something else needs what was removed. No writer asked for it. */
  readonly "revived?"?: boolean;
  /** Only while it is worked out what has become of it: it was for somebody's sake already when it was sent. */
  readonly "sent?"?: boolean;
  /** The kind of damage that the operation repairs. */
  readonly "auto-fix"?: Keyword;
};

export type OperationParams = {
  readonly ":start-with": { readonly document: Document };
  readonly ":no-op": {
    /** What is left of bringing back a paragraph that was revived already: a removal that crosses it is spent. */
    readonly "restored-id"?: ParagraphId;
    /** What is left of an exchange whose old paragraphs have been removed. Brought back, they are exchanged. */
    readonly exchange?: OperationParams[":exchange"];
    readonly waiting?: Waiting;
    /** Between these two text went in a copy that has been merged. */
    readonly "first-id"?: ParagraphId;
    readonly "second-id"?: ParagraphId;
  };
  readonly ":insert-paragraphs-after": InOrder & {
    readonly paragraphs: readonly Paragraph[];
    /** A step of undo of its own, also in the middle of typing. */
    readonly "paste?"?: boolean;
    /** The paragraphs were cut elsewhere, and bring their beats along. */
    readonly "cut?"?: boolean;
  };
  readonly ":remove-paragraphs-after": InOrder & {
    readonly paragraphs: readonly Paragraph[];
    readonly "nil-pid-fix?"?: boolean;
    /** For the writer who learns of the removal late: how some of the paragraphs came to be as they are. */
    readonly origins?: readonly Origin[];
    readonly moved?: readonly Moved[];
  };
  readonly ":paragraphs/move": {
    readonly "paragraph-ids": readonly ParagraphId[];
    readonly "from-path"?: OrderPath;
    readonly "to-path"?: OrderPath;
    readonly "from-id"?: ParagraphId | null;
    readonly "to-id"?: ParagraphId | null;
    /** Text that was pasted belongs to the line above it, and goes along when others move that with its chapter. */
    readonly "follows?"?: boolean;
    /** Puts paragraphs where another operation needs them, and so never gives way to a third one. */
    readonly "restoring?"?: boolean;
    /** The container that the paragraphs come from has been removed, so they can't go back. */
    readonly "homeless?"?: boolean;
    /** Both containers have been removed, so it does nothing until the one that the paragraphs go to comes back. */
    readonly "absent?"?: boolean;
  };
  /** Keys are keywords or paths inside the paragraph; without a paragraph they belong to the document. */
  readonly ":set-fields": {
    readonly "paragraph-id"?: ParagraphId | null;
    readonly to?: Dict<Field, unknown>;
    readonly from?: Dict<Field, unknown>;
    readonly unset?: readonly Field[];
    /** Its plain texts are typed letter by letter: where two do that at the same moment, both changes stand. */
    readonly "typed?"?: boolean;
    /** One half of a handing over: the very same value comes from there, or goes there. */
    readonly "other-id"?: ParagraphId;
    readonly "returning?"?: boolean;
    readonly "restoring?"?: boolean;
  };
  /**
   * Two settings that take the value of a field from one paragraph to another, which has none. Only while operations are
   * transformed are the two one.
   */
  readonly ":hand-over": {
    readonly field: Field;
    readonly value: unknown;
    readonly from: ParagraphId;
    readonly to: ParagraphId;
    /** Takes another one back because a paragraph has gone. */
    readonly "returning?"?: boolean;
    /** Takes such a one back because somebody has removed that paragraph with the value. It never gives way. */
    readonly "restoring?"?: boolean;
  };
  readonly ":change-content": {
    readonly "paragraph-id": ParagraphId;
    /** The paragraph whose alternate it changes. */
    readonly "parent-id"?: ParagraphId;
    readonly field?: Field;
    readonly change: TextChange;
    /** At which end of the deleted text a co-writer had their caret. When it comes back, they are there again. */
    readonly "writer-at"?: ":start" | ":end" | undefined;
    /** The paragraphs that co-writers' merges took the change out of. When one comes back, the change returns to it. */
    readonly "merged-from"?: readonly ParagraphId[];
    /** One half of a transfer: the very same text comes from there, or goes there. */
    readonly "other-id"?: ParagraphId;
    readonly "other-p"?: number;
    /** Only where it has another name than the field of this half. */
    readonly "other-field"?: Field | undefined;
    readonly "goes-on?"?: boolean;
    readonly "returning?"?: boolean;
    readonly "restoring?"?: boolean;
  };
  /**
   * An insertion and the deletion after it that take a text from one paragraph to another. Only while operations are
   * transformed are the two one.
   */
  readonly ":transfer": {
    readonly text: RichText;
    readonly from: TextPlace;
    readonly to: TextPlace;
    /** Takes another one back because a paragraph has gone, or can't be taken back itself for that reason. */
    readonly "returning?"?: boolean;
    /** Takes such a one back because the other paragraph has gone, too, and never gives way to a third one. */
    readonly "restoring?"?: boolean;
  };
  /**
   * An insertion and the removal after it that put a dual dialogue in the place of its speeches, or the other way
   * round. Only while operations are transformed are the two one.
   */
  readonly ":exchange": {
    readonly path: OrderPath;
    readonly "after-paragraph-id": ParagraphId | null;
    readonly old: readonly Paragraph[];
    readonly fresh: readonly Paragraph[];
    /** Another operation needs what it brings, so it never gives way to a third one. */
    readonly "restoring?"?: boolean;
    /** The old paragraphs have been removed, so it does nothing. */
    readonly "absent?"?: boolean;
  };
  readonly ":split": {
    readonly "paragraph-id": ParagraphId;
    readonly paragraph: Paragraph;
    readonly deletion: TextChange;
    /** Cuts at the seam of a merge. What others type there ends the first part, unless it came from the second. */
    readonly "keeps-seam?"?: boolean;
    /** What was deleted around the cut since. Whoever undoes that has each part back where it was. */
    readonly erased?: Erased;
    /** Empties a paragraph that goes next, so it cuts before another split at the same place. */
    readonly "leaves-nothing?"?: boolean;
    readonly "order-path"?: OrderPath;
  };
  readonly ":merge": {
    readonly "base-id": ParagraphId;
    readonly paragraph: Paragraph;
    readonly insertion?: TextChange;
    readonly "order-path"?: OrderPath;
  };
  readonly ":cards/add": { readonly paragraph: Paragraph };
  readonly ":cards/remove": { readonly paragraph: Paragraph };
};

export type OperationKind = keyof OperationParams;

/** The unit in which a document changes, is undone, stored and sent. */
export type DocumentOperation = {
  readonly [Kind in OperationKind]: readonly [kind: Kind, params: OperationParams[Kind] & Common];
}[OperationKind];
