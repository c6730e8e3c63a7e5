// A diff follows words only within their paragraph. When an operation takes them out of it, the comment gets
// fresh copies of the paragraphs where they are then.

import { dictById, has, type Keyword, lookup } from "@model/data";
import type { Document, Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { applyDocumentOperation } from "@model/operations/applying/document-operations";
import { applyTextChange, isInsert, isMarkChange } from "@model/operations/text/text-change";
import type { DocumentOperation, DualText, TextChange, TextEdit } from "@model/operations/types";
import { carryStretch } from "./carry";
import type { CommentedField, HighlightCopy, Stretch } from "./records";
import {
  commentedStretch,
  commentedTexts,
  highlightCopy,
  isCommentedField,
  isCopyOf,
  originsOf,
} from "./records";

export type AnchorCopy = HighlightCopy & {
  /** What was deleted with the commented words in it. Where that is inserted again, they are back. */
  readonly taken?: RichText;
};

type Copies = readonly AnchorCopy[];

type Spot = {
  readonly id: ParagraphId;
  readonly field: CommentedField;
  readonly t: string;
  readonly p: number;
};

/** What an operation does to the texts of paragraphs, as far as commented words can move by it. */
export type TextMove =
  | {
      readonly kind: "split";
      readonly id: ParagraphId;
      readonly newId: ParagraphId;
      readonly head: string;
      readonly tail: string;
    }
  | {
      readonly kind: "merge";
      readonly id: ParagraphId;
      readonly mergedId: ParagraphId;
      readonly head: string;
      readonly tail: string;
    }
  | {
      /** A dual dialogue takes the place of its speeches, or they that of the dialogue. */
      readonly kind: "exchange";
      readonly pieces: readonly { readonly from: Spot; readonly to: Spot; readonly l: number }[];
    }
  | {
      readonly kind: "take" | "insert";
      readonly id: ParagraphId;
      readonly field: CommentedField;
      /** Of the paragraph, while it holds the stretch. */
      readonly text: string;
      readonly stretch: Stretch;
      /** It came or went as a whole, and wasn't typed letter by letter. */
      readonly isAtOnce: boolean;
    };

/** A shorter text could be typed anywhere by chance: it is back only in its own paragraph or where it comes at once. */
const TELLING_LENGTH = 12;

const textOf = (document: Document, id: ParagraphId, field?: CommentedField): string =>
  fieldValue(lookup(document.paragraphs, id), field).t;

/** The edits in rows of deletions and of insertions: one cut is several edits where its marks change. */
function rowsOf(change: TextChange): readonly TextChange[] {
  const rows: TextEdit[][] = [];
  for (const edit of change.filter((each) => !isMarkChange(each))) {
    const row = rows.at(-1);
    if (row && isInsert(row[0]!) === isInsert(edit)) row.push(edit);
    else rows.push([edit]);
  }
  return rows;
}

function movesOfChange(
  document: Document,
  id: ParagraphId,
  field: CommentedField,
  change: TextChange,
  isAtOnce: boolean,
): readonly TextMove[] {
  let before = textOf(document, id, field);
  const steps = rowsOf(change).map((row) => {
    const after = applyTextChange({ t: before }, row).t;
    const kind = after.length > before.length ? "insert" : "take";
    const [shorter, text] = kind === "insert" ? [before, after] : [after, before];
    // Read from the texts, since an undo lists its edits backwards.
    const start = row.reduce((least, { p }) => Math.min(least, p), text.length);
    const end = start + text.length - shorter.length;
    const isOnePlace = text.slice(0, start) + text.slice(end) === shorter;
    before = after;
    return { kind, start, end, text, isOnePlace } as const;
  });
  // What is written over leaves its comment to the words in its place.
  const isReplaced = (at: number) => {
    const [taken, earlier, later] = [steps[at]!, steps[at - 1], steps[at + 1]];
    if (taken.kind === "insert") return false;
    return later?.start === taken.start || earlier?.end === taken.start || earlier?.start === taken.end;
  };
  return steps.flatMap(({ kind, start, end, text, isOnePlace }, at): readonly TextMove[] =>
    isOnePlace && end - start >= 2 && !isReplaced(at)
      ? [{ kind, id, field, text, stretch: [start, end], isAtOnce }]
      : [],
  );
}

/** Of all the texts of paragraphs that come or go, but for those that are exchanged. */
const wholeMoves = (
  kind: "take" | "insert",
  paragraphs: readonly Paragraph[],
  isAtOnce: boolean,
  exchanged: readonly DualText[] = [],
): readonly TextMove[] =>
  paragraphs
    .filter(({ id }) => !exchanged.some((text) => text["paragraph-id"] === id || text["dual-id"] === id))
    .flatMap((paragraph) =>
      commentedTexts(paragraph).map(
        ({ field, value: { t } }): TextMove => ({
          kind,
          id: paragraph.id,
          field,
          text: t,
          stretch: [0, t.length],
          isAtOnce,
        }),
      ),
    );

function exchangeOf(before: Document, fresh: readonly Paragraph[], texts: readonly DualText[]): TextMove {
  const added = dictById(fresh);
  const spot = (id: ParagraphId, field: Keyword, p: number): Spot => {
    const paragraph = lookup(added, id) ?? lookup(before.paragraphs, id);
    return { id, field: isCommentedField(field) ? field : ":content", t: fieldValue(paragraph, field).t, p };
  };
  const pieces = texts.map((text) => {
    const part = spot(text["paragraph-id"], ":content", text.p);
    const dual = spot(text["dual-id"], text["dual-field"], text["dual-p"]);
    return { l: text.l, ...(has(added, dual.id) ? { from: part, to: dual } : { from: dual, to: part }) };
  });
  return { kind: "exchange", pieces };
}

function movesOf(before: Document, [kind, params]: DocumentOperation): readonly TextMove[] {
  const isAtOnce = !params["squashed?"];
  switch (kind) {
    case ":split": {
      const id = params["paragraph-id"];
      const head = applyTextChange({ t: textOf(before, id) }, params.deletion).t;
      return [
        { kind: "split", id, newId: params.paragraph.id, head, tail: params.paragraph.content?.t ?? "" },
      ];
    }
    case ":merge": {
      const [id, mergedId] = [params["base-id"], params.paragraph.id];
      return [{ kind: "merge", id, mergedId, head: textOf(before, id), tail: textOf(before, mergedId) }];
    }
    case ":change-content": {
      const id = params["paragraph-id"];
      const field = params.field ?? ":content";
      const isThere = has(before.paragraphs, id) && isCommentedField(field);
      return isThere ? movesOfChange(before, id, field, params.change, isAtOnce) : [];
    }
    case ":remove-paragraphs-after":
      return params["only-refs?"]
        ? []
        : wholeMoves(
            "take",
            params.paragraphs.flatMap(({ id }) => lookup(before.paragraphs, id) ?? []),
            isAtOnce,
            params["dual-texts"],
          );
    case ":insert-paragraphs-after": {
      const { paragraphs, "dual-texts": texts = [] } = params;
      if (params["only-refs?"]) return [];
      const exchange = texts.length > 0 ? [exchangeOf(before, paragraphs, texts)] : [];
      return [...exchange, ...wholeMoves("insert", paragraphs, isAtOnce, texts)];
    }
    default:
      return [];
  }
}

function freshCopy(
  id: ParagraphId,
  text: string,
  stretch: Stretch,
  origins: readonly ParagraphId[],
  field?: CommentedField,
): AnchorCopy {
  const copy = highlightCopy(id, text, stretch, field);
  return origins.length === 1 && origins[0] === id ? copy : { ...copy, "origin-ids": origins };
}

/** Several copies of the text become one that covers what they covered. */
function united(copies: Copies, id: ParagraphId, text: string, field?: CommentedField): Copies {
  const here = copies.filter((copy) => isCopyOf(copy, id, field) && !copy.taken);
  const stretches =
    here.length < 2 ? [] : here.map((copy) => carryStretch(copy, text)).filter((each) => !!each);
  if (stretches.length === 0) return copies;
  const start = Math.min(...stretches.map(([from]) => from));
  const end = Math.max(...stretches.map(([, to]) => to));
  const one = freshCopy(id, text, [start, end], [...new Set(here.flatMap(originsOf))], field);
  return copies.flatMap((copy) => (copy === here[0] ? [one] : here.includes(copy) ? [] : [copy]));
}

const stillIn = (
  copy: AnchorCopy,
  id: ParagraphId,
  text: string,
  field?: CommentedField,
): Stretch | undefined => (isCopyOf(copy, id, field) && !copy.taken ? carryStretch(copy, text) : undefined);

function placeIn(inserted: string, taken: string, canBeShort: boolean): number {
  // Typing right after a paste may reach the service in one edit with it.
  if (taken.length >= TELLING_LENGTH) return inserted.indexOf(taken);
  return canBeShort && inserted === taken ? 0 : -1;
}

/** What takes the place of one copy; nothing when it stays. */
function renewed(copy: AnchorCopy, move: TextMove): Copies | undefined {
  const fresh = (
    id: ParagraphId,
    text: string,
    start: number,
    end: number,
    field?: CommentedField,
  ): Copies => (start < end ? [freshCopy(id, text, [start, end], originsOf(copy), field)] : []);
  switch (move.kind) {
    case "split": {
      // The break keeps the last word before it and the first one behind it apart.
      const { head, tail } = move;
      const found = stillIn(copy, move.id, `${head}\n${tail}`);
      const second = head.length + 1;
      return (
        found && [
          ...fresh(move.id, head, found[0], Math.min(found[1], head.length)),
          ...fresh(move.newId, tail, Math.max(0, found[0] - second), found[1] - second),
        ]
      );
    }
    case "merge": {
      const found = stillIn(copy, move.id, move.head) ?? stillIn(copy, move.mergedId, move.tail);
      const shift = copy.id === move.id ? 0 : move.head.length;
      return found && fresh(move.id, move.head + move.tail, found[0] + shift, found[1] + shift);
    }
    case "exchange": {
      const moved = move.pieces.flatMap(({ from, to, l }) => {
        const found = stillIn(copy, from.id, from.t, from.field);
        if (!found) return [];
        const [start, end] = [Math.max(found[0], from.p), Math.min(found[1], from.p + l)];
        return fresh(to.id, to.t, start - from.p + to.p, end - from.p + to.p, to.field);
      });
      return moved.length > 0 ? moved : undefined;
    }
    case "take": {
      const [start, end] = move.stretch;
      const found = stillIn(copy, move.id, move.text, move.field);
      if (!found || found[0] < start || found[1] > end) return undefined;
      const { content } = highlightCopy(move.id, move.text.slice(start, end), [
        found[0] - start,
        found[1] - start,
      ]);
      return [{ ...copy, taken: content }];
    }
    case "insert": {
      if (!copy.taken) return undefined;
      const canBeShort = move.id === copy.id || move.isAtOnce;
      const at = placeIn(move.text.slice(...move.stretch), copy.taken.t, canBeShort);
      if (at < 0) return undefined;
      const [start, end] = commentedStretch({ id: copy.id, content: copy.taken });
      const first = move.stretch[0] + at;
      return fresh(move.id, move.text, first + start, first + end, move.field);
    }
  }
}

/** The copies of one comment after the move; the same list when they stay as they are. */
export function copiesAfter(copies: Copies, move: TextMove): Copies {
  const replacements = copies.map((copy) => renewed(copy, move));
  if (replacements.every((each) => each === undefined)) return copies;
  const all = copies.flatMap((copy, index) => replacements[index] ?? [copy]);
  if (move.kind === "merge") return united(all, move.id, move.head + move.tail);
  if (move.kind === "exchange")
    return move.pieces.reduce<Copies>((kept, { to }) => united(kept, to.id, to.t, to.field), all);
  return move.kind === "insert" ? united(all, move.id, move.text, move.field) : all;
}

/** All moves of the operations, which are applied to the document one after the other. */
export function movesOfAll(before: Document, operations: readonly DocumentOperation[]): readonly TextMove[] {
  let document = before;
  return operations.flatMap((operation, index) => {
    const moves = movesOf(document, operation);
    if (index < operations.length - 1) document = applyDocumentOperation({ document }, operation).document;
    return moves;
  });
}

/**
 * The copies and the document after the operations. Some of these its writer may have done before they commented, while
 * the service was behind: from where the texts stand as they were copied, the copies hold as they are.
 */
export function* renewInSteps(
  copies: Copies,
  before: Document,
  operations: readonly DocumentOperation[],
): Generator<undefined, { readonly copies: Copies; readonly document: Document }> {
  const isAsCopied = (document: Document) =>
    copies.every((copy) => !copy.taken && textOf(document, copy.id, copy.field) === copy.content.t);
  let now = { copies, document: before };
  for (const operation of operations) {
    const { document } = applyDocumentOperation({ document: now.document }, operation);
    const isReached = !isAsCopied(now.document) && isAsCopied(document);
    const moved = isReached ? copies : movesOf(now.document, operation).reduce(copiesAfter, now.copies);
    now = { copies: moved, document };
    yield;
  }
  return now;
}
