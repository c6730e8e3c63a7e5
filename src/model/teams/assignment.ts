// What a student gets of a teacher's draft. Everything is chosen by name, so whatever else a document holds,
// now or later, stays with the teacher.
import { dict, dictById, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type Document,
  type HoldsDocument,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { allRichTextKeys } from "@model/document/paragraph-parts";
import { replaceParagraphReferences } from "@model/document/replace-references";
import {
  emptyRichText,
  isUnmarked,
  type MarkKey,
  type Marks,
  normaliseRichText,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import { boardBeats, linkedParagraph } from "@model/outline/outline";

export type HandedOut = {
  readonly "main-order?"?: boolean;
  readonly "beat-content?"?: boolean;
  readonly "notes?"?: boolean;
};

const TEXT_FIELDS = [...allRichTextKeys, "prefix", "locator", "suffix"] as const;

const OTHER_FIELDS = [
  ...([
    "format",
    "formatted?",
    "scene-number",
    "indent-level",
    "checked?",
    "image-id",
    "dims-px",
    "dims-printed",
    "paragraph-order",
  ] as const),
  ...([
    "beat-id",
    "key-beat?",
    "act-name",
    "sequence",
    "role",
    "color",
    "note-id",
    "card-id",
    "word-target",
  ] as const),
  ...([
    "note-type",
    "category-id",
    "pinned?",
    "source",
    "source-type",
    "source-id",
    "source-content-id",
  ] as const),
  ...(["source-paragraph-ids", "zotero-item", "metadata", "pages", "refs"] as const),
  ...(["reference/kind", "reference-id", "reference-ids", "locator-kind", "page"] as const),
] satisfies readonly (keyof Paragraph)[];

const KEPT_MARKS: readonly MarkKey[] = [
  "b",
  "i",
  "u",
  "s",
  "upper-case",
  "color",
  "highlight",
  "text-color",
  "link",
  "citation",
];

function keptMarks(marks: Marks, ids: ReadonlySet<ParagraphId>): Marks {
  const { footnote, "paragraph-link": link, "container-ref": reference } = marks;
  return {
    ...Object.fromEntries(KEPT_MARKS.flatMap((key) => (marks[key] ? [[key, marks[key]]] : []))),
    ...(footnote && ids.has(footnote) && { footnote }),
    ...(link && ids.has(link) && { "paragraph-link": link }),
    ...(reference?.["paragraph-id"] && ids.has(reference["paragraph-id"]) && { "container-ref": reference }),
  };
}

function keptText({ t, ms = [] }: RichText, ids: ReadonlySet<ParagraphId>): RichText {
  const ranges = ms.map((range) => ({ ...range, marks: keptMarks(range.marks, ids) }));
  return normaliseRichText(
    t,
    ranges.filter(({ marks }) => !isUnmarked(marks)),
  );
}

function keptFields(paragraph: Paragraph, ids: ReadonlySet<ParagraphId>): Paragraph {
  const texts = TEXT_FIELDS.flatMap((name) =>
    paragraph[name] ? [[name, keptText(paragraph[name], ids)]] : [],
  );
  const others = OTHER_FIELDS.flatMap((name) =>
    paragraph[name] === undefined ? [] : [[name, paragraph[name]]],
  );
  return { ...Object.fromEntries([...texts, ...others]), id: paragraph.id, kind: paragraph.kind };
}

/** The paragraphs with all that they hold. */
function withChildren(state: HoldsDocument, paragraphs: readonly Paragraph[]): Paragraph[] {
  const all = new Set(paragraphs);
  for (const { id } of all) for (const child of orderParagraphs(state, childOrder(id))) all.add(child);
  return [...all];
}

function footnotesOf(state: HoldsDocument, paragraphs: readonly Paragraph[]): Paragraph[] {
  const ranges = paragraphs.flatMap((paragraph) => TEXT_FIELDS.flatMap((name) => paragraph[name]?.ms ?? []));
  const ids = new Set(ranges.map(({ marks }) => marks.footnote));
  return (state.document?.footnotes ?? []).flatMap((id) => (ids.has(id) && paragraphById(state, id)) || []);
}

const idsOf = (paragraphs: readonly Paragraph[]) => paragraphs.map(({ id }) => id);

/** `blank` is a new script's document; it stands in where the assignment has no line to write in. */
export function assignmentDocument(document: Document, handedOut: HandedOut, blank: Document): Document {
  const state = { document };
  const beats = boardBeats(state).map((beat) =>
    handedOut["beat-content?"] ? beat : { ...beat, content: emptyRichText },
  );
  const headings = beats.map(({ id }) =>
    newParagraph(linkedParagraph(state, id)?.kind ?? ":scene", { "beat-id": id }),
  );
  const given = handedOut["main-order?"] ? orderParagraphs(state) : headings;
  const lines = given.length > 0 ? given : orderParagraphs({ document: blank });
  const notes = handedOut["notes?"] ? orderParagraphs(state, [":document", ":notes"]) : [];
  const written = [...lines, ...beats, ...withChildren(state, notes)];
  const footnotes = footnotesOf(state, written);
  const all = [...written, ...withChildren(state, footnotes)];

  const ids = new Set(idsOf(all));
  // Safe: a note's category is replaced like a paragraph's id, here by itself.
  const categories = notes.flatMap((note) => (note["category-id"] as ParagraphId | undefined) ?? []);
  const known = dict([...ids, ...categories].map((id) => [id, { id }] as const));
  const kept = all.map((paragraph) =>
    replaceParagraphReferences(keptFields(paragraph, ids), known, { "allow-missing-refs?": true }),
  );
  return {
    ...blank,
    paragraphs: dictById(kept),
    "paragraph-order": idsOf(lines),
    notes: idsOf(notes),
    footnotes: idsOf(footnotes),
    outline: { ...blank.outline, beats: idsOf(beats) },
    cards: setOf(idsOf(beats).filter((id) => document.cards?.has(id))),
    format: document.format,
    "custom-elements": document["custom-elements"] ?? dict(),
  };
}
