import { type Dict, dict, dictById, keys, lookup, newId, values } from "@model/data";
import { effectiveFormat, type StoredFormat } from "@model/document/document-format";
import { newParagraph } from "@model/document/new-paragraph";
import type { NoteCategory } from "@model/document/note-categories";
import { childOrder, type Document, orderParagraphs, paragraphById } from "@model/document/paragraph";
import {
  copyDocumentWithIds,
  type StructureTemplate,
  templateFromDocument,
} from "@model/document/structure-template";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { expect, test } from "vitest";
import { formatOperations, type TemplateUse, templateOperations } from "./use-template";

const empty: Document = { paragraphs: dict(), "paragraph-order": [], notes: [], outline: { beats: [] } };

function use(document: Document, structure: StructureTemplate, options: Partial<TemplateUse> = {}) {
  const used = templateOperations(document, structure, { app: "kestranepro", ...options });
  return { ...used, document: applyDocumentOperations({ document }, used.operations).document };
}

const holding = (format: StoredFormat) => ({
  document: { ...empty, format },
  "env-info": { app: "kestranepro" },
});
const edit = { draft: { "script-id": "script" } };

const line = (t: string, paragraphs?: StructureTemplate["notes"]) => ({
  id: newId(),
  content: { t },
  paragraphs,
});
const textsIn = (document: Document, id?: string) =>
  orderParagraphs({ document }, id ? childOrder(id) : undefined).map(({ content }) => content?.t);

const root = {
  id: newId(),
  title: { t: "Cast" },
  "category-id": "c",
  paragraphs: [line("a", [line("b", [line("c")])])],
};
const notes: StructureTemplate = {
  notes: [root],
  "note-id": root.id,
  "note-categories": [{ id: "c", name: "People" }],
};

test("a second import shares no id with the first, at any depth", () => {
  const first = use(empty, notes);
  const second = use(first.document, notes);
  expect([...values(second.document.paragraphs)]).toHaveLength(8);
  const note = paragraphById(second, second.rootNoteId);
  expect([...keys(second.categories)]).toEqual([note?.["category-id"]]);
  expect([...keys(first.categories)]).not.toEqual([...keys(second.categories)]);
});

test("a note that takes in a template keeps its title and what it holds", () => {
  const own = { id: newId(), title: { t: "Mine" }, paragraphs: [line("first")] };
  const { document, rootNoteId } = use(empty, { notes: [own], "note-id": own.id });
  const filled = use(document, notes, { noteId: rootNoteId });
  expect(filled.document.notes).toEqual([rootNoteId]);
  expect(paragraphById(filled, rootNoteId)?.title?.t).toBe("Mine");
  expect(textsIn(filled.document, rootNoteId)).toEqual(["first", "a"]);
});

test("placeholders are filled as plain text, and one without a text stays", () => {
  const t = "{{ name }}, {{ constructor }}, {{ __proto__ }}, {{ left }}";
  const data = dict(Object.entries({ name: "Tom & Ann", left: "" }).concat([["__proto__", "x"]]));
  const { document } = use(empty, { "main-order": [newParagraph(":action", { content: { t } })] }, { data });
  expect(textsIn(document)).toEqual(["Tom & Ann, {{ constructor }}, x, {{ left }}"]);
});

test("beats get scenes of their own only when the template has no text", () => {
  const beat = { id: newId(), role: "Midpoint" };
  const scene = newParagraph(":scene", { content: { t: "INT. BOAT" }, "beat-id": beat.id });
  expect(textsIn(use(empty, { beats: [beat] }).document)).toEqual([""]);
  const { document } = use(empty, { beats: [beat], "main-order": [scene] });
  expect(orderParagraphs({ document }).map((each) => each["beat-id"])).toEqual(document.outline?.beats);
});

test.each([true, false])(
  "a reference follows its note, or leaves its words (with notes: %s)",
  (withNotes) => {
    const note = newParagraph(":document/note", { title: { t: "Tide" }, "paragraph-order": [] });
    const marks = { "container-ref": { "paragraph-id": note.id }, comment: "thread", b: true } as const;
    const action = newParagraph(":action", { content: { t: "See", ms: [{ start: 0, end: 3, marks }] } });
    const source = { paragraphs: dictById([note, action]), "paragraph-order": [action.id], notes: [note.id] };
    const structure = copyDocumentWithIds(
      { document: source },
      { "include-main-order?": true, "include-notes?": withNotes },
    );
    const { document } = use(empty, structure);
    const kept = { b: true, ...(withNotes && { "container-ref": { "paragraph-id": document.notes?.[0] } }) };
    expect(orderParagraphs({ document })[0]?.content).toEqual({
      t: "See",
      ms: [{ start: 0, end: 3, marks: kept }],
    });
  },
);

test("a text keeps its footnotes and citations in a template, and no marker that leads nowhere", () => {
  const metadata = { csljson: { title: "Ebb" } };
  const reference = newParagraph(":reference", { metadata, locator: { t: "5" } });
  const citation = newParagraph(":footnote", { "paragraph-order": [reference.id] });
  const written = { start: 0, end: 3, marks: { by: newId(), ins: true } } as const;
  const note = newParagraph(":footnote", { content: { t: "Ask {{ name }}.", ms: [written] } });
  const line = newParagraph(":general", {
    content: {
      t: "Fog***.",
      ms: [citation.id, newId(), note.id].map((footnote, k) => ({
        start: 3 + k,
        end: 4 + k,
        marks: { footnote },
      })),
    },
  });
  const source = {
    paragraphs: dictById([line, reference, citation, note]),
    "paragraph-order": [line.id],
    footnotes: [note.id, citation.id],
  };
  const structure = copyDocumentWithIds({ document: source }, { "include-main-order?": true });
  expect(structure["mustache-data"]).toEqual(dict([["name", ""]]));
  expect(structure.footnotes?.flatMap(({ content }) => content?.ms ?? [])).toEqual([]);
  const data = dict([["name", "Ann"]]);
  const { document } = use(use(empty, structure).document, structure, { data, app: "plumetta" });
  expect(new Set(document.footnotes).size).toBe(4);
  const last = orderParagraphs({ document }).at(-1)!;
  expect(documentToMarkdown({ document }, [last])).toBe(
    "Fog (*Ebb*, n.d., p. 5)[^1].\n\n[^1]: Ask Ann.\n\n# References\n\n*Ebb*. (n.d.).\n",
  );
});

test("a template takes over the text, and nothing that belongs to its script alone", () => {
  const line = newParagraph(":action", {
    content: { t: "Fog." },
    alts: [newId()],
    "session-alts": [newId()],
    "ai-edit-sessions": dict([["s", null]]),
  });
  const omitted = newParagraph(":scene", { content: { t: "OMITTED" }, "placeholder-for-stash": newId() });
  const source = {
    paragraphs: dictById([line, omitted]),
    "paragraph-order": [line.id, omitted.id],
  };
  const { "main-order": lines } = copyDocumentWithIds({ document: source }, { "include-main-order?": true });
  expect(lines?.map(({ id: _, ...fields }) => fields)).toEqual([{ kind: ":action", content: { t: "Fog." } }]);
});

test("lists in notes stay nested in a template, and blocks keep their word targets", () => {
  const look = { "indent-level": 1, format: { align: ":center" } } as const;
  const item = newParagraph(":list", { content: { t: "Ebb" }, ...look });
  const note = newParagraph(":document/note", { "paragraph-order": [item.id] });
  const target = { "word-target": { num: 500, unit: ":words" } } as const;
  const beat = newParagraph(":outline/beat", target);
  const heading = newParagraph(":heading-1", { "beat-id": beat.id });
  const source = {
    paragraphs: dictById([item, note, beat, heading]),
    "paragraph-order": [heading.id],
    notes: [note.id],
    outline: { beats: [beat.id] },
  };
  const all = { "include-outline?": true, "include-notes?": true };
  const { document } = use(empty, copyDocumentWithIds({ document: source }, all));
  expect(orderParagraphs({ document }, childOrder(document.notes![0]!))).toMatchObject([look]);
  expect(paragraphById({ document }, document.outline?.beats?.[0])).toMatchObject(target);
});

test("a source can still be cited in a template, with its pages", () => {
  const metadata = { csljson: { title: "Ebb" } };
  const page = newParagraph(":source/page", { content: { t: "It ebbs." }, page: 3 });
  const content = { "note-type": ":source-content", metadata, "paragraph-order": [page.id] } as const;
  const source = newParagraph(":document/note", content);
  const given = { ...empty, paragraphs: dictById([page, source]), notes: [source.id] };
  const { document } = use(empty, copyDocumentWithIds({ document: given }, { "include-notes?": true }));
  const [copy] = orderParagraphs({ document }, [":document", ":notes"]);
  expect(copy).toMatchObject({ metadata });
  expect(orderParagraphs({ document }, childOrder(copy!.id))).toMatchObject([{ page: 3 }]);
});

test("a template is made of what is left after a category of notes was deleted", () => {
  const categories = dict([
    ["gone", null],
    ["kept", { id: "kept", name: "Doubts" }],
  ]) as unknown as Dict<string, NoteCategory>;
  const structure = copyDocumentWithIds({ document: empty }, { "script-info": { notes: { categories } } });
  expect(structure["note-categories"]?.map(({ name }) => name)).toEqual(["Doubts"]);
});

test.each([
  ["as it is saved", (stored: StoredFormat) => templateFromDocument({ ...holding(stored), edit })!.format],
  ["saved with all its values filled in", (stored: StoredFormat) => effectiveFormat(holding(stored))],
])("after a format template the text still follows the page: %s", (_, templateOf) => {
  const template = templateOf({ page: { lines: 50 }, elements: dict([[":dialogue", { "max-chars": 30 }]]) });
  const { document } = applyDocumentOperations({ document: empty }, formatOperations(empty, template));
  const narrowed = { ...document.format, page: { ...document.format?.page, "max-chars": 50 } };
  const { page, elements } = effectiveFormat(holding(narrowed));
  expect(page.lines).toBe(50);
  expect(([":action", ":dialogue"] as const).map((kind) => lookup(elements, kind)?.["max-chars"])).toEqual([
    50, 30,
  ]);
});

test("a format template changes the look, and no numbers, times of day or citations that the text has", () => {
  const scene = newParagraph(":scene", { "scene-number": { base: 6, sub: [0] } });
  const template: StoredFormat = {
    page: { lines: 50 },
    citations: { style: "apa" },
    elements: dict([
      [":scene", { top: 3, "numbers-format": ":pre-sub", "times-of-day": ["DUSK"] }],
      [":character", { "auto-contd?": true }],
    ]),
  };
  const applied = (document: Document) =>
    applyDocumentOperations({ document }, formatOperations(document, template)).document.format;
  expect(applied(empty)).toEqual(template);
  const own: StoredFormat = {
    citations: { style: "mla" },
    elements: dict([
      [":scene", { top: 1, "times-of-day": ["NOON"] }],
      [":character", { "auto-contd?": false }],
    ]),
  };
  const written = { ...empty, paragraphs: dictById([scene]), "paragraph-order": [scene.id], format: own };
  expect(applied(written)).toEqual({
    page: { lines: 50 },
    citations: { style: "mla" },
    elements: dict([
      [":scene", { top: 3, "times-of-day": ["NOON"] }],
      [":character", { "auto-contd?": false }],
    ]),
  });
});
