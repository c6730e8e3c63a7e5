// Text of a note becomes a note, a beat or a part of the script.
import type { Keyword } from "@model/data";
import { dict } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { normaliseRichText, type ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import {
  type HoldsOutline,
  hasBlockColumns,
  insertOp,
  newBeatOps,
  type Operations,
} from "@model/outline/beat-ops";
import { isBeat } from "@model/outline/cards";
import { beatOrder, idBefore, linkedParagraph, subBeatIds } from "@model/outline/outline";
import { bodyOf, emptyLine, newNoteOps, removeDeepOps } from "./note-ops";
import { citedQuote, quotationText } from "./quotations";

const LONGEST_TITLE = 35;

const deeperHeadings: ReadonlyMap<Keyword | undefined, Keyword> = new Map([
  [":heading-1", ":heading-2"],
  [":heading-2", ":heading-3"],
]);

/** A beat for the note: one level under the parent beat, or without one after the last beat. */
export function beatForNoteOps(
  state: HoldsOutline,
  parentId: ParagraphId | null | undefined,
  fields: Pick<Paragraph, "title" | "note-id" | "refs">,
  columnName = "New column",
): Operations {
  const heading = isBeat(paragraphById(state, parentId)) ? linkedParagraph(state, parentId) : undefined;
  const previous =
    parentId && heading ? (subBeatIds(state, parentId).at(-1) ?? parentId) : beatOrder(state).at(-1);
  const kind = heading ? (deeperHeadings.get(heading.kind) ?? ":heading-4") : ":heading-1";
  const startsColumn = hasBlockColumns(state) && !heading;
  return newBeatOps(state, {
    fields: { ...fields, ...(startsColumn && { "act-name": columnName }) },
    "previous-beat-id": previous,
    "connect?": true,
    "scene-kind": hasBlockColumns(state) ? kind : null,
  }).ops;
}

/** Whole paragraphs, or a stretch of the only one. */
export type NoteSelection = {
  readonly "note-id": ParagraphId;
  readonly "paragraph-ids": readonly ParagraphId[];
  readonly range?: readonly [start: number, end: number];
};

/** The words that will name the new note. */
export function selectedWords(state: HoldsOutline, selection: NoteSelection): string {
  const text = paragraphById(state, selection["paragraph-ids"][0])?.content?.t ?? "";
  return selection.range ? text.slice(...selection.range) : text;
}

const capitalised = (text: string): string =>
  text === text.toLowerCase() ? text.replace(/\p{L}/u, (letter) => letter.toUpperCase()) : text;

/** As many whole words as a title holds. */
function firstWords(text: string): string {
  if (text.length <= LONGEST_TITLE) return text;
  const start = [...text].slice(0, LONGEST_TITLE).join("");
  return `${start.replace(/(?<!\s)\s+\S*$/, "")}…`;
}

type Turning = {
  readonly typedTitle?: string;
  /** Gives the note's title from that of its new beat. */
  readonly titleForBeat?: (title: string) => string;
  readonly keepsOrigin?: boolean;
  readonly columnName?: string;
};

function moveOps(
  state: HoldsOutline,
  from: ParagraphId,
  to: ParagraphId,
  ids: readonly ParagraphId[],
): Operations {
  if (ids.length === 0) return [];
  const [fromPath, toPath] = [childOrder(from), childOrder(to)];
  const fromId = idBefore(orderIds(state, fromPath), ids[0]);
  return [
    [
      ":paragraphs/move",
      { "paragraph-ids": ids, "from-path": fromPath, "to-path": toPath, "from-id": fromId, "to-id": null },
    ],
  ];
}

/** Leaves a link where the selection was, and moves the paragraphs that belong to the new note. */
function textOps(
  state: HoldsOutline,
  { "note-id": noteId, "paragraph-ids": ids, range }: NoteSelection,
  newId: ParagraphId,
  /** Where the first paragraph isn't the title itself. */
  title: string | undefined,
): Operations {
  const marks = { "paragraph-link": newId };
  if (title) {
    const content = normaliseRichText(title, [{ start: 0, end: title.length, marks }]);
    const link = newParagraph(":general", { content });
    return [insertOp(childOrder(noteId), ids.at(-1), [link]), ...moveOps(state, noteId, newId, ids)];
  }
  const [start, end] = range ?? [0, paragraphById(state, ids[0])?.content?.t.length ?? 0];
  return [
    [":change-content", { "paragraph-id": ids[0]!, change: [{ p: start, l: end - start, m: marks }] }],
    ...moveOps(state, noteId, newId, ids.slice(1)),
  ];
}

/** Needs words in the selection, or a typed title. */
export function turnIntoNoteOps(state: HoldsOutline, selection: NoteSelection, turning: Turning) {
  const { typedTitle = "", titleForBeat, keepsOrigin } = turning;
  const { "note-id": sourceId, "paragraph-ids": ids } = selection;
  const words = selectedWords(state, selection);
  const isLong = words.trim().length > LONGEST_TITLE;
  const title = typedTitle || capitalised(firstWords(words.trim()));
  const movesAll = Boolean(typedTitle) || (isLong && ids.length > 1);
  const { note, ops } = newNoteOps({
    title: { t: titleForBeat?.(title) ?? title },
    origin: keepsOrigin ? { "note-id": sourceId, "paragraph-id": ids[0]! } : undefined,
  });
  const beatOps = titleForBeat
    ? beatForNoteOps(
        applyDocumentOperations(state, ops),
        paragraphById(state, sourceId)?.["card-id"],
        { title: { t: title }, "note-id": note.id, refs: dict([[sourceId, true]]) },
        turning.columnName,
      )
    : [];
  return {
    note,
    subject: typedTitle || !isLong ? title : words,
    ops: [...ops, ...beatOps, ...textOps(state, selection, note.id, movesAll ? title : undefined)],
  };
}

function unlinkOps({ id, content }: Paragraph): DocumentOperation[] {
  const change = (content?.ms ?? [])
    .filter(({ marks }) => marks["paragraph-link"])
    .map(({ start, end }) => ({ p: start, l: end - start, m: { "paragraph-link": null } }));
  return change.length > 0 ? [[":change-content", { "paragraph-id": id, change }]] : [];
}

/** The note stays, with one empty paragraph. Quotations are cited, as the text of a document cites. */
export function moveToScriptOps(
  state: HoldsOutline,
  noteId: ParagraphId,
  headingId: ParagraphId,
  worksOf: (citation: Paragraph) => readonly Paragraph[],
): Operations {
  const [path, line] = [childOrder(noteId), emptyLine()];
  const quoting = bodyOf(state, noteId)
    .filter(({ kind }) => kind === ":citation")
    .flatMap((citation) => {
      const { quote, ops } = citedQuote(quotationText(state, citation.id), worksOf(citation));
      return [...ops, insertOp(path, citation.id, [quote]), ...removeDeepOps(state, path, [citation.id])];
    });
  const body = bodyOf(applyDocumentOperations(state, quoting), noteId);
  if (body.length === 0) return [];
  const move = { "from-path": path, "to-path": mainOrder, "from-id": line.id, "to-id": headingId };
  return [
    ...quoting,
    insertOp(path, null, [line]),
    [":paragraphs/move", { ...move, "paragraph-ids": body.map(({ id }) => id) }],
    ...body.flatMap(unlinkOps),
  ];
}
