// A dual dialogue is made by inserting it and removing the paragraphs whose words it holds, and broken up the other
// way round. Both operations name the texts that the two have in common. What is done to one of them by somebody who
// doesn't know yet is done to its copy as well, and so stays when the paragraph goes.
import { entries, equal, type Keyword, lookup } from "@model/data";
import { childOrder, type Paragraph } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { emptyRichText, type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { opOrderPath } from "../document-operations";
import { inverse } from "../inverse";
import { isDelete, isInsert, replacementOf } from "../text/text-change";
import type { TransformOptions } from "../text/transform-text";
import type { DocumentOperation, DualText, TextChange, TextDelete, TextEdit, TextInsert } from "../types";
import type { ArrangingOperation, TransformedPair } from "./arrange-paragraphs";
import {
  type FieldsOperation,
  type Insertion,
  isKind,
  type Merge,
  type Of,
  type Split,
  type TextOperation,
} from "./pair-basics";
import { withChanges } from "./removal-pairs";

type Spot = { readonly id: ParagraphId; readonly field: Keyword; p: number };
/** The same text in two places. */
type Stretch = {
  readonly from: Spot;
  readonly to: Spot;
  l: number;
  readonly isJoined: boolean;
  readonly tailOf?: ParagraphId | undefined;
};

const isIn = (spot: Spot, { id, field }: Spot): boolean => spot.id === id && spot.field === field;

/** Changes a text and notes what that does to its copies. */
class CopiedText {
  /** In the order of both texts. */
  private readonly stretches: Stretch[];
  private readonly isDual: boolean;
  private readonly changes = new Map<string, [Spot, TextEdit[]]>();

  constructor(
    texts: readonly DualText[],
    private readonly id: ParagraphId,
    private readonly field: Keyword,
    private readonly mergedFrom: readonly ParagraphId[] = [],
    /** Of several paragraphs that hold copies, those that are on their way now. */
    private readonly isHere: (id: ParagraphId) => boolean = () => true,
    private readonly takesAll = false,
  ) {
    this.isDual = texts.some((text) => text["dual-id"] === id);
    this.stretches = texts.map((text) => {
      const part = { id: text["paragraph-id"], field: ":content", p: text.p } as const;
      const dual = { id: text["dual-id"], field: text["dual-field"], p: text["dual-p"] };
      const [from, to] = this.isDual ? [dual, part] : [part, dual];
      return { from, to, l: text.l, isJoined: Boolean(text["joined?"]), tailOf: text["tail-of"] };
    });
  }

  get texts(): readonly DualText[] {
    return this.stretches.map(({ from, to, l, isJoined, tailOf }) => {
      const [part, dual] = this.isDual ? [to, from] : [from, to];
      return {
        "paragraph-id": part.id,
        p: part.p,
        l,
        "dual-id": dual.id,
        "dual-field": dual.field,
        "dual-p": dual.p,
        ...(isJoined && { "joined?": true }),
        ...(tailOf && { "tail-of": tailOf }),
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
    if (!this.isHere(to.id)) return;
    const key = `${to.id} ${to.field}`;
    this.changes.set(key, [to, [...(this.changes.get(key)?.[1] ?? []), edit]]);
  }

  /** The copy has grown, and what follows in it has moved. */
  private grow(stretch: Stretch, by: number): void {
    stretch.l += by;
    for (const later of this.stretches.slice(this.stretches.indexOf(stretch) + 1))
      if (isIn(later.to, stretch.to)) later.to.p += by;
  }

  /** Whether all that was typed is in the copies too. */
  change(edit: TextEdit): boolean {
    if (isInsert(edit)) return this.insert(edit);
    if (isDelete(edit)) this.erase(edit);
    else
      for (const stretch of this.own) {
        const [start, end] = shared(stretch, edit.p, edit.l);
        if (start < end) this.note(stretch, { ...edit, p: inCopy(stretch, start), l: end - start });
      }
    return true;
  }

  /** Only a dual dialogue has lines. */
  private inCopyText(letters: string): string {
    return this.isDual ? letters.replace(/[\r\n]/g, " ") : letters;
  }

  private insert(edit: TextInsert): boolean {
    if (this.own.length === 0 && this.isDual && this.takesAll) {
      // A speech that its dual dialogue has got since ends the last paragraph.
      const from = { id: this.id, field: this.field, p: edit.p };
      const { to, l } = this.stretches.at(-1)!;
      this.stretches.push({ from, to: { ...to, p: to.p + l }, l: 0, isJoined: false });
    }
    const { own } = this;
    const nearest = own.findLast(({ from }) => from.p <= edit.p) ?? own[0];
    if (!nearest) return false;
    const { from, l, isJoined, tailOf } = nearest;
    const isInside =
      edit.p >= from.p + (tailOf && !this.mergedFrom.includes(tailOf) ? 1 : 0) &&
      edit.p < from.p + l + (isJoined ? 0 : 1);
    // Beyond its own text a paragraph has what was joined to it, which stays when that is taken back.
    if (isInside || this.isDual) {
      const stretch = isInside ? nearest : this.gapBeside(nearest, edit.p);
      const i = this.inCopyText(edit.i);
      this.note(stretch, { ...edit, i, p: inCopy(stretch, edit.p) });
      this.grow(stretch, i.length);
    }
    const isBefore = !isInside && edit.p <= from.p;
    for (const later of own.slice(own.indexOf(nearest) + (isBefore ? 0 : 1))) later.from.p += edit.i.length;
    return (isInside || this.isDual) && this.isHere(nearest.to.id);
  }

  /** What is typed where the copy has nothing, such as into an indent, comes to the nearer end of a stretch. */
  private gapBeside(stretch: Stretch, p: number): Stretch {
    const isBehind = p > stretch.from.p;
    const to = { ...stretch.to, p: stretch.to.p + (isBehind ? stretch.l : 0) };
    const gap = { from: { ...stretch.from, p }, to, l: 0, isJoined: false };
    this.stretches.splice(this.stretches.indexOf(stretch) + (isBehind ? 1 : 0), 0, gap);
    return gap;
  }

  private erase(edit: TextDelete): void {
    const [start, end] = [edit.p, edit.p + edit.d.length];
    for (const stretch of this.own.toReversed()) {
      const [first, last] = shared(stretch, start, edit.d.length);
      if (first < last) {
        const d = this.inCopyText(edit.d.slice(first - start, last - start));
        this.note(stretch, { ...edit, p: inCopy(stretch, first), d });
        this.grow(stretch, first - last);
      }
      const { from } = stretch;
      if (from.p > start) from.p -= Math.min(from.p, end) - start;
    }
  }

  /** The text from here on belongs to another paragraph now. */
  cut(at: number, tailId: ParagraphId): void {
    const hasLines =
      !this.isDual &&
      this.own.some(({ from, to, l }) => this.isHere(to.id) && at >= from.p && at <= from.p + l);
    if (hasLines) this.change({ p: at, i: "\n" });
    const end = at + (hasLines ? 1 : 0);
    for (const stretch of this.own) {
      const { from, to, l, isJoined, tailOf } = stretch;
      const kept = Math.max(0, Math.min(l, at - from.p));
      const start = Math.max(end, from.p);
      const tail = {
        from: { ...from, id: tailId, p: start - end },
        to: { ...to, p: inCopy(stretch, start) },
      };
      const parts = [
        ...(from.p <= at ? [{ from, to, l: kept, isJoined: isJoined && at > from.p + l, tailOf }] : []),
        ...(from.p + l >= end
          ? [{ ...tail, l: from.p + l - start, isJoined, tailOf: at < from.p ? tailOf : undefined }]
          : []),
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
  /** The same writing, which says of all that was typed whether it is in the copies too. */
  readonly marked: readonly DocumentOperation[];
};

function changed(
  texts: readonly DualText[],
  writing: TextOperation | FieldsOperation,
  isHere?: (id: ParagraphId) => boolean,
  takesAll?: boolean,
): Changed {
  const id = writing[1]["paragraph-id"];
  const copied: TextOperation[] = [];
  const parts: { readonly isCopied: boolean; readonly change: TextEdit[] }[] = [];
  let current = texts;
  for (const [field, change] of id ? changesOf(writing) : []) {
    const origins = isKind(writing, ":change-content") ? writing[1]["merged-from"] : undefined;
    const text = new CopiedText(current, id!, field, origins, isHere, takesAll);
    for (const edit of change) {
      const isCopied = text.change(edit);
      if (parts.at(-1)?.isCopied === isCopied) parts.at(-1)!.change.push(edit);
      else parts.push({ isCopied, change: [edit] });
    }
    current = text.texts;
    copied.push(...text.operations);
  }
  const marked = isKind(writing, ":change-content")
    ? parts.map(
        ({ isCopied, change }): DocumentOperation => [
          writing[0],
          { ...writing[1], change, ...(isCopied && { "copied?": true }) },
        ],
      )
    : [[writing[0], { ...writing[1], "copied?": parts.every(({ isCopied }) => isCopied) }] as const];
  return { texts: current, copied, marked };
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
  options: TransformOptions | undefined,
): TransformedPair | undefined {
  if (!isKind(writing, ":change-content") && !isKind(writing, ":set-fields")) return undefined;
  if (!isKind(other, ":insert-paragraphs-after") && !isKind(other, ":remove-paragraphs-after"))
    return undefined;
  const texts = other[1]["dual-texts"];
  const id = writing[1]["paragraph-id"];
  if (!texts || !id) return undefined;
  const isMoved = (each: ParagraphId) => other[1].paragraphs.some((paragraph) => paragraph.id === each);
  if (isKind(other, ":remove-paragraphs-after")) {
    if (!writing[1]["copied?"] || !isMoved(id)) return undefined;
    return [[], [withTexts(withChanges(other, id, writing), changed(texts, writing).texts)]];
  }
  const isInto = (side: "dual-id" | "paragraph-id") => texts.some((text) => isMoved(text[side]));
  const isFrom = (side: "dual-id" | "paragraph-id") => texts.some((text) => text[side] === id);
  if (!(isInto("dual-id") ? isFrom("paragraph-id") : isFrom("dual-id"))) return undefined;
  const { copied, texts: after, marked } = changed(texts, writing, isMoved, !options?.["undoes?"]);
  if (copied.length === 0) return [[writing], [withTexts(other, after)]];
  return [[...marked, ...copied], [withTexts(inserting(other, copied), after)]];
}

/** A speech that is cut has a line break in the dual dialogue. */
export function splitAndDualTexts(
  [, split]: Split,
  at: number,
  other: ArrangingOperation,
): readonly [breaks: readonly TextOperation[], other: ArrangingOperation] {
  const texts = isKind(other, ":paragraphs/move") ? undefined : other[1]["dual-texts"];
  if (!texts || isKind(other, ":paragraphs/move")) return [[], other];
  // The dual dialogue has the line break unless it is the one that goes.
  const isInserted = isKind(other, ":insert-paragraphs-after");
  const isHere = (id: ParagraphId) => other[1].paragraphs.some((each) => each.id === id) === isInserted;
  const text = new CopiedText(texts, split["paragraph-id"], ":content", [], isHere);
  text.cut(at, split.paragraph.id);
  const operation = withTexts(other, text.texts);
  return isKind(operation, ":insert-paragraphs-after")
    ? [text.operations, inserting(operation, text.operations)]
    : [[], operation];
}

/** Joined to another one, a speech begins in the middle of that. Without a place it had no words. */
export function mergeAndDualTexts(
  [, merge]: Merge,
  at: number | undefined,
  other: ArrangingOperation,
): ArrangingOperation {
  const texts = isKind(other, ":insert-paragraphs-after") ? other[1]["dual-texts"] : undefined;
  if (!isKind(other, ":insert-paragraphs-after") || !texts) return other;
  const { "base-id": base, paragraph } = merge;
  const part = texts.filter((text) => text["paragraph-id"] === paragraph.id);
  const last = texts.findLast((text) => text["paragraph-id"] === base);
  if (at === undefined)
    return withTexts(
      other,
      texts.filter((text) => !part.includes(text)),
    );
  const joined = texts.map((text) => {
    if (part.includes(text)) {
      const isTail = text.p === 0 && !last;
      return { ...text, "paragraph-id": base, p: text.p + at, ...(isTail && { "tail-of": paragraph.id }) };
    }
    return text === last && part.length === 0 ? { ...text, "joined?": true } : text;
  });
  return withTexts(other, joined);
}

type Exchange = Insertion | Of<":remove-paragraphs-after">;

const isExchange = (operation: DocumentOperation): operation is Exchange =>
  (isKind(operation, ":insert-paragraphs-after") || isKind(operation, ":remove-paragraphs-after")) &&
  operation[1]["dual-texts"] !== undefined;

/** All paragraphs that have words in common by the exchange. */
const exchangedIds = ([, params]: Exchange): readonly ParagraphId[] =>
  (params["dual-texts"] ?? []).flatMap((text) => [text["paragraph-id"], text["dual-id"]]);

/** Whether the removal takes what holds the words of the exchange's own paragraphs. */
function takesCopies(removal: Of<":remove-paragraphs-after">, exchange: Exchange): boolean {
  const own = new Set(exchange[1].paragraphs.map(({ id }) => id));
  const copies = new Set(exchangedIds(exchange).filter((id) => !own.has(id)));
  return !removal[1]["only-refs?"] && removal[1].paragraphs.some(({ id }) => copies.has(id));
}

/** Two who do the same do it once. */
const isSame = ([, one]: Exchange, [, other]: Exchange): boolean =>
  equal(one["dual-texts"], other["dual-texts"]) &&
  equal(
    one.paragraphs.map(({ id }) => id),
    other.paragraphs.map(({ id }) => id),
  );

/** Whether the exchange can't stand beside the other operation. Taking it back costs no words. */
function givesWay(exchange: DocumentOperation, other: DocumentOperation, isLater: boolean): boolean {
  if (!isExchange(exchange)) return false;
  if (isKind(other, ":remove-paragraphs-after")) {
    if (!takesCopies(other, exchange)) return false;
    if (isKind(exchange, ":insert-paragraphs-after")) return !isExchange(other) && !exchange[1]["revoked?"];
    // Half an exchange and half of its reverse: together they would take the words from both places.
    return (
      isExchange(other) &&
      (isLater ? !exchange[1]["revoked?"] || Boolean(other[1]["revoked?"]) : Boolean(other[1]["revoked?"]))
    );
  }
  if (isKind(exchange, ":remove-paragraphs-after") || !isLater) return false;
  if (!isExchange(other) || isSame(exchange, other)) return false;
  const ids = exchangedIds(exchange);
  return exchangedIds(other).some((id) => ids.includes(id));
}

const revoked = (exchange: DocumentOperation): DocumentOperation => {
  const [kind, params] = inverse(exchange);
  // Safe: every kind may carry the flag.
  return [kind, { ...params, "revoked?": true }] as DocumentOperation;
};

/**
 * Of two who exchange the same speech, the later one's exchange is taken back, and so is one of which somebody deletes
 * a paragraph. First what was put in goes, then what was taken out returns, and late words follow to it.
 */
export function exchangeAndOther(a: DocumentOperation, b: DocumentOperation): TransformedPair | undefined {
  if (givesWay(b, a, true)) return [[revoked(b), a], []];
  return givesWay(a, b, false) ? [[], [revoked(a), b]] : undefined;
}

/** Where the words of a paragraph of the exchange are. An alternate belongs to what is spoken rather than to a cue. */
function heirOf(id: ParagraphId, texts: readonly DualText[] = []): ParagraphId | undefined {
  const own = texts.filter((text) => text["paragraph-id"] === id || text["dual-id"] === id);
  const text = own.find((each) => each["dual-field"] === ":content") ?? own[0];
  return text?.["dual-id"] === id ? text["paragraph-id"] : text?.["dual-id"];
}

/** A new alternate, or one that somebody writes in, goes to the paragraph that holds its parent's words now. */
export function alternatesAndExchange(
  writing: DocumentOperation,
  removal: DocumentOperation,
): TransformedPair | undefined {
  if (!isKind(removal, ":remove-paragraphs-after") || !isExchange(removal)) return undefined;
  const isAdded = isKind(writing, ":insert-paragraphs-after") && !writing[1]["only-refs?"];
  const id = isKind(writing, ":change-content") && writing[1]["paragraph-id"];
  const path = isAdded ? opOrderPath(writing[1]) : undefined;
  const parent = removal[1].paragraphs.find((each) =>
    path ? path.length === 4 && path[2] === each.id : id && each.alts?.includes(id),
  );
  const heir = parent && heirOf(parent.id, removal[1]["dual-texts"]);
  if (!heir) return undefined;
  // The old ones are still there when an exchange is taken back.
  if (isAdded && writing[1]["copied?"]) return [[], [inverse(writing), removal]];
  const place = { path: childOrder(heir, ":alts"), "after-paragraph-id": null };
  const ids = isAdded ? writing[1].paragraphs.map((each) => each.id) : id ? [id] : [];
  // Safe: of a reference only the id counts.
  const paragraphs = ids.map((each) => ({ id: each }) as Paragraph);
  const keeping: Insertion = [":insert-paragraphs-after", { ...place, paragraphs, "only-refs?": true }];
  return isAdded
    ? [[[writing[0], { ...writing[1], ...place }]], [keeping, withChanges(removal, parent.id, writing)]]
    : [
        [keeping, writing],
        [keeping, removal],
      ];
}
