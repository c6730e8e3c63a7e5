import { type Dict, dict, has, type Keyword, setOf, type ValueSet } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";

/* The marks of a diff document: a copy that is only ever shown, never stored or sent. */
declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Changed its place within the compared order. */
    readonly mov?: boolean;
    /** The compared order, into which the paragraph came from another container. */
    readonly "mov-in"?: OrderPath;
    /** The compared order, which the paragraph left for another container. */
    readonly "mov-out"?: OrderPath;
  }
  interface Document {
    readonly "revision-color"?: string | null;
  }
}

export type Ids = ValueSet<ParagraphId>;

export type ChangeKind = ":change" | ":insert" | ":remove" | ":move";

/** Text went from one of the two to the other, by a split, a merge or a dual dialogue. */
export type TextPair = readonly [first: ParagraphId, second: ParagraphId];

/** What operations did to paragraphs. No id is both inserted and removed. */
export type ParagraphChanges = {
  readonly inserted: Ids;
  readonly removed: Ids;
  /** Also those that were removed and came back. */
  readonly moved: Ids;
  /** The content was edited. Both halves of a split count, and the new one isn't "inserted". */
  readonly edited: Ids;
  /** Edited rich-text fields other than the content. */
  readonly "edited-fields": Dict<ParagraphId, ValueSet<Field>>;
  /** The keys that `:set-fields` wrote or took away. */
  readonly "set-keys": Dict<ParagraphId, ValueSet<Field>>;
  readonly pairs: readonly TextPair[];
};

export type ChangeSummary = ParagraphChanges & { readonly "changed-containers": ValueSet<OrderPath> };

export type Revision = {
  readonly "revision-color"?: string | null;
  readonly "revision-id"?: string;
  readonly "taken-at"?: Date;
};

export type RevisionsInfo = {
  /** Colours, the oldest first. */
  readonly "revision-order": readonly string[];
  readonly "revision-ids": readonly string[];
  /** By colour, and by revision id. */
  readonly revisions: Dict<string, Revision>;
};

/** The newest change of a paragraph. Its kind over the whole range is what `hunkKind` says. */
export type Touch = {
  readonly "change-id"?: number;
  readonly kind: ChangeKind;
  readonly "revision-color"?: string | null;
  readonly "revision-id"?: string;
};

/** What happened between two versions. Here `edited` also holds the ids of `edited-fields`. */
export type DiffInfo = ChangeSummary & {
  readonly touched: Dict<ParagraphId, Touch>;
  readonly "revisions-info": RevisionsInfo;
  /** For a reset: the content differs in breakdown tags alone. */
  readonly "tagging-edited"?: Ids;
};

type HiddenAt = readonly (readonly [offset: number, ...unknown[]])[];

type HiddenMarks = Dict<ParagraphId, { readonly ins?: HiddenAt; readonly del?: HiddenAt }>;

export type DisplayOptions = {
  /** Leaves out deleted text, and deleted paragraphs other than scene headings. */
  readonly "hide-del?"?: boolean;
  /** With `hide-del?`: the scene headings too. */
  readonly "hide-omitted?"?: boolean;
  readonly "unmark-ins?"?: boolean;
  readonly "hidden-marks"?: HiddenMarks | null;
  /** Of insertions whose snapshot has none. */
  readonly "revision-color"?: string | null;
};

export type DiffOptions = Partial<DiffInfo> & DisplayOptions & { readonly "order-path"?: OrderPath };

export const emptySummary: ChangeSummary = {
  inserted: setOf(),
  removed: setOf(),
  moved: setOf(),
  edited: setOf(),
  "edited-fields": dict(),
  "set-keys": dict(),
  pairs: [],
  "changed-containers": setOf(),
};

export const emptyDiffInfo: DiffInfo = {
  ...emptySummary,
  touched: dict(),
  "revisions-info": { "revision-order": [], "revision-ids": [], revisions: dict() },
};

/** The one kind under which a paragraph's change is shown and decided on. */
export function hunkKind(changes: Partial<ParagraphChanges>, id: ParagraphId): ChangeKind | undefined {
  if (changes.inserted?.has(id)) return ":insert";
  if (changes.removed?.has(id)) return ":remove";
  if (changes.moved?.has(id)) return ":move";
  return changes.edited?.has(id) || has(changes["edited-fields"], id) ? ":change" : undefined;
}

/** What was decided on changes in a merge, by paragraph and kind. */
export type HunkDecisions = Dict<readonly [ParagraphId, Keyword], { readonly action?: Keyword | null }>;
