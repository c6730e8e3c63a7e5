import { type Dict, getIn, type Id, type Keyword, lookup, type ValueSet } from "@model/data";
import type { StoredFormat } from "./document-format";
import type { ElementFormat } from "./element-kinds";
import type { ParagraphId, RichText } from "./rich-text";

/** The state path of a vector of paragraph ids, such as `[":document", ":paragraph-order"]`. */
export type OrderPath = readonly (string | number)[];

export const mainOrder = [":document", ":paragraph-order"] as const satisfies OrderPath;

/** The order path of what a note or stash item holds, or of a paragraph's alternates. */
export const childOrder = (containerId: ParagraphId, field: Keyword = ":paragraph-order"): OrderPath => [
  ":document",
  ":paragraphs",
  containerId,
  field,
];

/** A page or scene number as it was locked or typed. */
export type NumberRecord = {
  /** The number part; null or missing for what stands before the first locked number. */
  readonly base?: number | null;
  /** Letter levels, outermost first: k from 0 is the (k+1)-th capital letter, −n a run of n small "a". */
  readonly sub?: readonly number[];
  readonly prefix?: string | null;
  readonly "min-digits"?: number | null;
  readonly "letters-first?"?: boolean;
  /** Shown one higher, as page numbers are in headers. */
  readonly "inc-base?"?: boolean;
  /** How many numbers are missing after this one. */
  readonly missing?: number;
  readonly "invalid?"?: boolean;
  readonly input?: string;
  readonly "locked?"?: boolean;
};

/**
 * A line of a script, a note, a stash item, a beat: everything that the document's one map of paragraphs holds.
 * Features declare the fields that they own by merging into this interface.
 */
export interface Paragraph {
  readonly id: ParagraphId;
  readonly kind: Keyword;
  readonly content?: RichText;
  readonly character?: RichText;
  readonly "right-content"?: RichText;
  readonly "right-character"?: RichText;
  readonly title?: RichText;
  /** Laid over the format of the paragraph's kind. */
  readonly format?: ElementFormat;
  readonly "paragraph-order"?: readonly ParagraphId[];
  readonly alts?: readonly ParagraphId[];
  readonly "alt?"?: boolean;
  readonly "indent-level"?: number;
  readonly "checked?"?: boolean;
  /** Only where a version is shown that the analysis doesn't cover; never stored. */
  readonly "list-order"?: number | undefined;
  readonly "image-id"?: string;
  readonly "dims-px"?: readonly [width: number, height: number];
  readonly "dims-printed"?: PrintedSize;
  readonly "scene-number"?: NumberRecord;
  /** Takes part in scene numbering although it is no scene heading. */
  readonly "scene-number?"?: boolean;
  readonly "temp-scene-number"?: NumberRecord;
  readonly "locked-page"?: NumberRecord;
  readonly "lock-split-from"?: ParagraphId;
  /** The beat of the board that this paragraph of the script heads. */
  readonly "beat-id"?: ParagraphId | null;
  readonly "auto-added?"?: boolean;
  readonly "del-after?"?: boolean;
  readonly "edited?"?: boolean;
  readonly "un-marked?"?: boolean;
  readonly "stash-title"?: string;
  /** What was put into the item; a writer who was in one of them may have brought that back. */
  readonly "stashed-ids"?: readonly ParagraphId[];
  readonly "stashed-at"?: Date;
  readonly "stashed-by"?: string;
  readonly "beat-ids"?: ValueSet<ParagraphId>;
  readonly "after-id"?: ParagraphId | null;
  readonly "placeholder-id"?: ParagraphId;
  readonly "note-id"?: ParagraphId | null;
  readonly "card-id"?: ParagraphId | null;
  readonly "category-id"?: string | null;
  readonly "note-type"?: Keyword;
  readonly source?: {
    readonly "content-id"?: ParagraphId | null;
    readonly "source-type"?: Keyword;
    readonly "processing?"?: boolean;
    readonly "failed?"?: boolean;
  };
  readonly "source-id"?: ParagraphId | null;
  readonly "source-content-id"?: ParagraphId | null;
  readonly "source-paragraph-ids"?: readonly ParagraphId[];
  readonly refs?: Dict<ParagraphId, boolean>;
  readonly "zotero-item"?: unknown;
  readonly metadata?: unknown;
  readonly "prompt-key"?: unknown;
  readonly pages?: unknown;
  readonly info?: unknown;
  readonly color?: Keyword | string;
  readonly "script-name"?: string;
  readonly "int-id"?: number | string;
  readonly "final-draft-id"?: string;
}

export type PrintedSize = {
  readonly px?: readonly [width: number, height: number];
  readonly lines?: number;
  readonly characters?: number;
};

/** The lists of the board; each of them but the acts is an order of paragraphs. */
export interface Outline {
  readonly beats?: readonly ParagraphId[];
  readonly plots?: readonly ParagraphId[];
  readonly characters?: readonly ParagraphId[];
  readonly locations?: readonly ParagraphId[];
  readonly storylines?: readonly ParagraphId[];
  readonly acts?: readonly (readonly ParagraphId[])[];
}

export interface Production {
  /** How often the pages were locked; 0 or missing while they are free. */
  readonly "page-lock-level"?: number;
}

/** A draft of a script or document. Features declare the keys that they own by merging into this interface. */
export interface Document {
  readonly paragraphs: Dict<ParagraphId, Paragraph>;
  readonly "paragraph-order": readonly ParagraphId[];
  readonly notes?: readonly ParagraphId[];
  readonly stash?: readonly ParagraphId[];
  readonly footnotes?: readonly ParagraphId[];
  readonly cards?: ValueSet<ParagraphId>;
  readonly outline?: Outline;
  readonly production?: Production;
  /** Only what this document changes; `effectiveFormat` gives the whole. */
  readonly format?: StoredFormat;
  readonly "custom-elements"?: Dict<Keyword, ElementFormat>;
}

export type DraftId = Id<"draft">;

/** Whatever holds a document as the state does. */
export type HoldsDocument = { readonly document?: Document | null };

export const paragraphById = (
  state: HoldsDocument,
  id: ParagraphId | null | undefined,
): Paragraph | undefined =>
  id === null || id === undefined ? undefined : lookup(state.document?.paragraphs, id);

const noIds: readonly ParagraphId[] = [];

/** The ids at an order path, the main order without one; an order that is not there is empty. */
export function orderIds(state: HoldsDocument, path?: OrderPath | null): readonly ParagraphId[] {
  if (!path || path === mainOrder) return state.document?.["paragraph-order"] ?? noIds;
  const ids = getIn(state, path);
  return Array.isArray(ids) ? ids : noIds;
}

/** The paragraphs of an order, or of the given ids, in that order. Ids without a paragraph are left out. */
export function orderParagraphs(
  state: HoldsDocument,
  path?: OrderPath | null,
  ids: readonly ParagraphId[] = orderIds(state, path),
): Paragraph[] {
  const paragraphs = state.document?.paragraphs;
  const found: Paragraph[] = [];
  for (const id of ids) {
    const paragraph = lookup(paragraphs, id);
    if (paragraph) found.push(paragraph);
  }
  return found;
}
