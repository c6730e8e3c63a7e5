import { dict, getIn, isUuid, nameOf, newId } from "@model/data";
import { type NewFields, newParagraph, newParagraphOfKind } from "@model/document/new-paragraph";
import { childIds, childOrderFields } from "@model/document/orders";
import {
  childOrder,
  type HoldsDocument,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import { insertOp, type Operations } from "@model/outline/beat-ops";
import { setFieldOps } from "@model/outline/cards";
import { idBefore } from "@model/outline/outline";
import type { FirstDraftInfo } from "./types";

export const notesPath = [":document", ":notes"] as const satisfies OrderPath;

export function noteById(state: HoldsDocument, id: ParagraphId | null | undefined): Paragraph | undefined {
  const note = paragraphById(state, id);
  return note?.kind === ":document/note" ? note : undefined;
}

export const isSourceContent = (note: Paragraph | undefined): boolean =>
  note?.["note-type"] === ":source-content";

export const bodyOf = (state: HoldsDocument, noteId: ParagraphId): Paragraph[] =>
  orderParagraphs(state, childOrder(noteId));

/** The first note with this title, whatever its capitals. */
export const noteTitled = (state: HoldsDocument, title: string): Paragraph | undefined =>
  orderParagraphs(state, notesPath).find(
    (note) => note.title?.t.trim().toLowerCase() === title && !isSourceContent(note),
  );

/** Safe: the service lets a note's info hold no other form of it. */
export const firstDraftInfo = (note: Paragraph | undefined): FirstDraftInfo =>
  (getIn(note?.info, [":draft-info"]) as FirstDraftInfo | null | undefined) ?? {};

/** A note holds prose, also in a screenplay. */
export const emptyLine = (): Paragraph => newParagraph(":general");

/** A note at the front of the list. Without a body it gets an empty paragraph. */
export function newNoteOps(
  { "force-id": id = newId(), ...fields }: NewFields,
  body: readonly Paragraph[] = [emptyLine()],
): { readonly note: Paragraph; readonly ops: Operations } {
  const given = Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
  const note = {
    ...newParagraphOfKind(":document/note", { title: { t: "" }, ...given, "paragraph-order": [] }),
    id,
  };
  const filling = body.length > 0 ? [insertOp(childOrder(id), null, body)] : [];
  return { note, ops: [insertOp(notesPath, null, [note]), ...filling] };
}

/** Removes paragraphs that stand together, and first all that they hold. */
export function removeDeepOps(
  state: HoldsDocument,
  path: OrderPath,
  ids: readonly ParagraphId[],
): Operations {
  const paragraphs = orderParagraphs(state, null, ids);
  if (paragraphs.length === 0) return [];
  const heldFields = (paragraph: Paragraph) =>
    childOrderFields.filter((field) => childIds(paragraph, field)?.length);
  const inner = paragraphs.flatMap((paragraph) =>
    heldFields(paragraph).flatMap((field) =>
      removeDeepOps(state, childOrder(paragraph.id, field), childIds(paragraph, field) ?? []),
    ),
  );
  const emptied = paragraphs.map((paragraph) => ({
    ...paragraph,
    ...Object.fromEntries(heldFields(paragraph).map((field) => [nameOf(field), []])),
  }));
  const after = idBefore(orderIds(state, path), paragraphs[0]!.id);
  return [...inner, [":remove-paragraphs-after", { path, "after-paragraph-id": after, paragraphs: emptied }]];
}

/** Removes paragraphs wherever they stand in the order. From the last, so that each names a place that is there. */
export const removeEachOps = (
  state: HoldsDocument,
  path: OrderPath,
  ids: readonly ParagraphId[],
): Operations => {
  const gone = new Set(ids);
  return orderIds(state, path)
    .filter((id) => gone.has(id))
    .toReversed()
    .flatMap((id) => removeDeepOps(state, path, [id]));
};

/** Takes those out of a note's body that still say the same. */
export function removeUnchangedOps(
  state: HoldsDocument,
  noteId: ParagraphId,
  paragraphs: readonly Pick<Paragraph, "id" | "content">[],
): Operations {
  const unchanged = paragraphs.filter(
    ({ id, content }) => content?.t && paragraphById(state, id)?.content?.t === content.t,
  );
  const ids = unchanged.map(({ id }) => id);
  return removeEachOps(state, childOrder(noteId), ids);
}

const README = [":settings", ":notes", ":readme-id"] as const;

export function readmeId({ document }: HoldsDocument): ParagraphId | undefined {
  const id = getIn(document, README);
  return isUuid(id) ? id : undefined;
}

export const setReadmeOp = (state: HoldsDocument, id: ParagraphId | null): DocumentOperation => [
  ":set-fields",
  {
    from: dict<Field, unknown>([[README, readmeId(state) ?? null]]),
    to: dict<Field, unknown>([[README, id]]),
  },
];

/** A source takes its content along. */
export function removeNoteOps(state: HoldsDocument, id: ParagraphId): Operations {
  const note = noteById(state, id);
  if (!note) return [];
  const contents = orderParagraphs(state, notesPath).filter(
    (other) => isSourceContent(other) && other["source-id"] === id,
  );
  const card = paragraphById(state, note["card-id"]);
  return [
    ...removeEachOps(state, notesPath, [id, ...contents.map((content) => content.id)]),
    // Two writers may have made a note for one card at once.
    ...(card?.["note-id"] === id ? setFieldOps(card, ":note-id", null) : []),
    ...(readmeId(state) === id ? [setReadmeOp(state, null)] : []),
  ];
}

/** Paragraphs that are new to the document, and the operations that fill them once they stand in it. */
export type Block = { readonly paragraphs: readonly Paragraph[]; readonly filling?: Operations };

/** Copies under new ids, with all that they hold. */
export function copyBlock(state: HoldsDocument, originals: readonly Paragraph[]): Block {
  const filling: DocumentOperation[] = [];
  const paragraphs = originals.map(({ alts: _, "beat-id": __, ...original }): Paragraph => {
    const id = newId();
    const held = orderParagraphs(state, null, original["paragraph-order"] ?? []);
    if (held.length === 0) return { ...original, id };
    filling.push(...insertBlockOps(childOrder(id), null, copyBlock(state, held)));
    return { ...original, id, "paragraph-order": [] };
  });
  return { paragraphs, filling };
}

export const insertBlockOps = (path: OrderPath, after: ParagraphId | null, block: Block): Operations =>
  block.paragraphs.length > 0 ? [insertOp(path, after, block.paragraphs), ...(block.filling ?? [])] : [];

export const isEmptyLine = (paragraph: Paragraph | undefined): boolean =>
  paragraph?.kind === ":general" && !paragraph.content?.t;

/** At the end of a note, which always ends in an empty paragraph afterwards: there the writer goes on. */
export function appendOps(state: HoldsDocument, noteId: ParagraphId, block: Block): Operations {
  if (block.paragraphs.length === 0) return [];
  const path = childOrder(noteId);
  const ids = orderIds(state, path);
  return isEmptyLine(paragraphById(state, ids.at(-1)))
    ? insertBlockOps(path, ids.at(-2) ?? null, block)
    : insertBlockOps(path, ids.at(-1) ?? null, { ...block, paragraphs: [...block.paragraphs, emptyLine()] });
}
