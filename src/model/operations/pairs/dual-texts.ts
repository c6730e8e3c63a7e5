// A dual dialogue is made by inserting it and removing the paragraphs whose words it holds, and broken up the other
// way round. Both operations name the texts that the two have in common. What is done to one of them by somebody who
// doesn't know yet is done to its copy as well, and so stays when the paragraph goes.
import { entries, type Keyword, lookup } from "@model/data";
import { fieldPath, fieldValue } from "@model/document/paragraph-text";
import { emptyRichText, type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { deletionOf, isDelete, isInsert, replacementOf } from "../text/text-change";
import type { DocumentOperation, DualText, TextChange, TextDelete, TextEdit, TextInsert } from "../types";
import { type ArrangingOperation, type TransformedPair, transformArrangements } from "./arrange-paragraphs";
import {
  type FieldsOperation,
  type Insertion,
  isKind,
  type Merge,
  type Of,
  type Split,
  type TextOperation,
  wasMerged,
} from "./pair-basics";
import { withChanges } from "./removal-pairs";

type Spot = { readonly id: ParagraphId; readonly field: Keyword; p: number };
/** The same text in two places. */
type Stretch = { readonly from: Spot; readonly to: Spot; l: number };

const isIn = (spot: Spot, { id, field }: Spot): boolean => spot.id === id && spot.field === field;

/** Changes a text and notes what that does to its copies. */
class CopiedText {
  /** In the order of both texts. */
  private readonly stretches: Stretch[];
  private readonly isDual: boolean;
  private readonly changes = new Map<string, [Spot, TextEdit[]]>();

  /** All that was typed is in the copies too. */
  isWhole = true;

  constructor(
    texts: readonly DualText[],
    private readonly id: ParagraphId,
    private readonly field: Keyword,
    private readonly isMerged = false,
  ) {
    this.isDual = texts.some((text) => text["dual-id"] === id);
    this.stretches = texts.map((text) => {
      const part = { id: text["paragraph-id"], field: ":content", p: text.p } as const;
      const dual = { id: text["dual-id"], field: text["dual-field"], p: text["dual-p"] };
      return this.isDual ? { from: dual, to: part, l: text.l } : { from: part, to: dual, l: text.l };
    });
  }

  get texts(): readonly DualText[] {
    return this.stretches.map(({ from, to, l }) => {
      const [part, dual] = this.isDual ? [to, from] : [from, to];
      return {
        "paragraph-id": part.id,
        p: part.p,
        l,
        "dual-id": dual.id,
        "dual-field": dual.field,
        "dual-p": dual.p,
      };
    });
  }

  get operations(): readonly TextOperation[] {
    return Array.from(this.changes.values(), ([{ id, field }, change]) => [
      ":change-content",
      { "paragraph-id": id, field, change },
    ]);
  }

  private get own(): readonly Stretch[] {
    return this.stretches.filter(({ from }) => from.id === this.id && from.field === this.field);
  }

  private note({ to }: Stretch, edit: TextEdit): void {
    const key = `${to.id} ${to.field}`;
    this.changes.set(key, [to, [...(this.changes.get(key)?.[1] ?? []), edit]]);
  }

  /** The copy has grown, and what follows in it has moved. */
  private grow(stretch: Stretch, by: number): void {
    stretch.l += by;
    for (const later of this.stretches.slice(this.stretches.indexOf(stretch) + 1))
      if (isIn(later.to, stretch.to)) later.to.p += by;
  }

  change(edit: TextEdit): void {
    if (isInsert(edit)) this.insert(edit);
    else if (isDelete(edit)) this.erase(edit);
    else
      for (const stretch of this.own) {
        const [start, end] = shared(stretch, edit.p, edit.l);
        if (start < end) this.note(stretch, { ...edit, p: inCopy(stretch, start), l: end - start });
      }
  }

  private insert(edit: TextInsert): void {
    const { own } = this;
    const nearest = own.findLast(({ from }) => from.p <= edit.p) ?? own[0];
    if (!nearest) {
      this.isWhole = false;
      return;
    }
    const { from, l } = nearest;
    const isInside = edit.p >= from.p && edit.p < from.p + l + (this.isMerged ? 0 : 1);
    // Beyond its own text a paragraph has what was joined to it, which stays when that is taken back.
    if (isInside || this.isDual) {
      const stretch = isInside ? nearest : this.gapBeside(nearest, edit.p);
      // Only a dual dialogue has lines.
      const i = this.isDual ? edit.i.replace(/[\r\n]/g, " ") : edit.i;
      this.note(stretch, { ...edit, i, p: inCopy(stretch, edit.p) });
      this.grow(stretch, i.length);
    } else this.isWhole = false;
    for (const later of own.slice(own.indexOf(nearest) + 1)) later.from.p += edit.i.length;
  }

  /** What is typed where the copy has nothing, such as into an indent, comes to the nearer end of a stretch. */
  private gapBeside(stretch: Stretch, p: number): Stretch {
    const isBehind = p > stretch.from.p;
    const to = { ...stretch.to, p: stretch.to.p + (isBehind ? stretch.l : 0) };
    const gap = { from: { ...stretch.from, p }, to, l: 0 };
    this.stretches.splice(this.stretches.indexOf(stretch) + (isBehind ? 1 : 0), 0, gap);
    return gap;
  }

  private erase(edit: TextDelete): void {
    const [start, end] = [edit.p, edit.p + edit.d.length];
    for (const stretch of this.own.toReversed()) {
      const [first, last] = shared(stretch, start, edit.d.length);
      if (first < last) {
        const d = edit.d.slice(first - start, last - start);
        this.note(stretch, { ...edit, p: inCopy(stretch, first), d });
        this.grow(stretch, first - last);
      }
      const { from } = stretch;
      if (from.p > start) from.p -= Math.min(from.p, end) - start;
    }
  }

  /** The text from here on belongs to another paragraph now. */
  cut(at: number, tailId: ParagraphId): void {
    const hasLines = !this.isDual && this.own.some(({ from, l }) => at >= from.p && at <= from.p + l);
    if (hasLines) this.change({ p: at, i: "\n" });
    const end = at + (hasLines ? 1 : 0);
    for (const stretch of this.own) {
      const { from, to, l } = stretch;
      const kept = Math.max(0, Math.min(l, at - from.p));
      const start = Math.max(end, from.p);
      const tail = {
        from: { ...from, id: tailId, p: start - end },
        to: { ...to, p: inCopy(stretch, start) },
      };
      const parts = [
        ...(from.p <= at ? [{ from, to, l: kept }] : []),
        ...(from.p + l >= end ? [{ ...tail, l: from.p + l - start }] : []),
      ];
      this.stretches.splice(this.stretches.indexOf(stretch), 1, ...parts);
    }
  }
}

const shared = (
  { from, l }: Stretch,
  start: number,
  length: number,
): readonly [start: number, end: number] => [Math.max(start, from.p), Math.min(start + length, from.p + l)];

const inCopy = ({ from, to }: Stretch, p: number): number => to.p + p - from.p;

const keyOf = (field: Field | undefined): Keyword =>
  // Safe: a text is a field of its paragraph.
  fieldPath(field)[0] as Keyword;

/** The changes of texts that an operation makes, by field. */
function changesOf(operation: TextOperation | FieldsOperation): readonly (readonly [Keyword, TextChange])[] {
  if (isKind(operation, ":change-content")) return [[keyOf(operation[1].field), operation[1].change]];
  const { to, from } = operation[1];
  return Array.from(entries(to)).flatMap(([field, wanted]) => {
    const old = lookup(from, field) ?? emptyRichText;
    return isRichText(wanted) && isRichText(old) ? [[keyOf(field), replacementOf(old, wanted)] as const] : [];
  });
}

type Changed = {
  readonly texts: readonly DualText[];
  readonly copied: readonly TextOperation[];
  readonly isWhole: boolean;
};

function changed(texts: readonly DualText[], writing: TextOperation | FieldsOperation): Changed {
  const id = writing[1]["paragraph-id"];
  const copied: TextOperation[] = [];
  let [current, isWhole] = [texts, true];
  for (const [field, change] of id ? changesOf(writing) : []) {
    const isMerged = isKind(writing, ":change-content") && wasMerged(writing);
    const text = new CopiedText(current, id!, field, isMerged);
    for (const edit of change) text.change(edit);
    current = text.texts;
    copied.push(...text.operations);
    isWhole &&= text.isWhole;
  }
  return { texts: current, copied, isWhole };
}

const withTexts = <Operation extends Insertion | Of<":remove-paragraphs-after">>(
  [kind, params]: Operation,
  texts: readonly DualText[],
): Operation =>
  // Safe: nothing else changes.
  [kind, { ...params, "dual-texts": texts }] as unknown as Operation;

const inserting = (insertion: Insertion, copied: readonly TextOperation[]): Insertion =>
  copied.reduce((current, change) => withChanges(current, change[1]["paragraph-id"], change), insertion);

/** Both as they follow each other; nothing when the operation has no text in common with the paragraph. */
export function writingAndDualTexts(
  writing: DocumentOperation,
  other: DocumentOperation,
): TransformedPair | undefined {
  if (!isKind(writing, ":change-content") && !isKind(writing, ":set-fields")) return undefined;
  if (!isKind(other, ":insert-paragraphs-after") && !isKind(other, ":remove-paragraphs-after"))
    return undefined;
  const texts = other[1]["dual-texts"];
  const id = writing[1]["paragraph-id"];
  if (!texts || !id) return undefined;
  const { copied, texts: after, isWhole } = changed(texts, writing);
  if (isKind(other, ":remove-paragraphs-after")) {
    if (!writing[1]["copied?"] || !other[1].paragraphs.some((paragraph) => paragraph.id === id))
      return undefined;
    return [[], [withTexts(withChanges(other, id, writing), after)]];
  }
  if (copied.length === 0) return undefined;
  // Safe: every kind may carry the flag.
  const marked = [writing[0], { ...writing[1], "copied?": isWhole }] as DocumentOperation;
  return [[marked, ...copied], [withTexts(inserting(other, copied), after)]];
}

/** A speech that is cut has a line break in the dual dialogue. */
export function splitAndDualTexts(
  [, split]: Split,
  at: number,
  other: ArrangingOperation,
): readonly [breaks: readonly TextOperation[], other: ArrangingOperation] {
  const texts = isKind(other, ":paragraphs/move") ? undefined : other[1]["dual-texts"];
  if (!texts || isKind(other, ":paragraphs/move")) return [[], other];
  const text = new CopiedText(texts, split["paragraph-id"], ":content");
  text.cut(at, split.paragraph.id);
  const operation = withTexts(other, text.texts);
  return isKind(operation, ":insert-paragraphs-after")
    ? [text.operations, inserting(operation, text.operations)]
    : [[], operation];
}

/** Joined to another one, a speech begins in the middle of that. */
export function mergeAndDualTexts(
  [, merge]: Merge,
  at: number,
  other: ArrangingOperation,
): ArrangingOperation {
  if (!isKind(other, ":insert-paragraphs-after") || !other[1]["dual-texts"]) return other;
  const { "base-id": base, paragraph } = merge;
  const joined = other[1]["dual-texts"].map((text) =>
    text["paragraph-id"] === paragraph.id ? { ...text, "paragraph-id": base, p: text.p + at } : text,
  );
  return withTexts(other, joined);
}

/** The insertion without the words that the removal knows to be elsewhere, and what takes them out of it. */
function withoutGone(insertion: Insertion, removal: Of<":remove-paragraphs-after">) {
  const gone = new Set(removal[1]["dual-texts"] ? removal[1].paragraphs.map(({ id }) => id) : []);
  const erasures: TextOperation[] = [];
  let left = insertion;
  for (const text of (insertion[1]["dual-texts"] ?? []).toReversed()) {
    const part = { id: text["paragraph-id"], field: ":content", p: text.p } as const;
    const dual = { id: text["dual-id"], field: text["dual-field"], p: text["dual-p"] };
    const spot = gone.has(part.id) ? dual : gone.has(dual.id) ? part : undefined;
    const paragraph = left[1].paragraphs.find(({ id }) => id === spot?.id);
    if (!spot || !paragraph || text.l === 0) continue;
    const change = deletionOf(fieldValue(paragraph, spot.field), spot.p, spot.p + text.l);
    const erasure: TextOperation = [
      ":change-content",
      { "paragraph-id": spot.id, field: spot.field, change },
    ];
    erasures.push(erasure);
    const { texts } = changed(left[1]["dual-texts"]!, erasure);
    left = withTexts(withChanges(left, spot.id, erasure), texts);
  }
  return { left, erasures };
}

/** Two exchange the same speech. Whoever comes later leaves out the words that have gone elsewhere already. */
export function exchangedTwice(a: DocumentOperation, b: DocumentOperation): TransformedPair | undefined {
  if (!isKind(a, ":remove-paragraphs-after") || !isKind(b, ":insert-paragraphs-after")) return undefined;
  const { left, erasures } = withoutGone(b, a);
  if (erasures.length === 0) return undefined;
  const [afterB, afterA] = transformArrangements(a, left);
  return [[...afterB, ...erasures], afterA];
}
