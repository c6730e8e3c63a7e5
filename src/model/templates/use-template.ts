// The one way from a template to a document, for an import as for a new script.

import {
  type Dict,
  dict,
  dictById,
  entries,
  getIn,
  has,
  type Keyword,
  keywordOf,
  lookup,
  merge,
  newId,
  removeIn,
  setIn,
} from "@model/data";
import { followingPage, type StoredFormat } from "@model/document/document-format";
import type { ElementFormat } from "@model/document/element-kinds";
import type { NoteCategory } from "@model/document/note-categories";
import {
  childOrder,
  type Document,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { PlaceholderData } from "@model/document/placeholders";
import {
  type IdReplacements,
  replaceMarkReferences,
  replaceParagraphReferences,
} from "@model/document/replace-references";
import { emptyRichText, type Field, type ParagraphId } from "@model/document/rich-text";
import type { InlinedParagraph, StructureTemplate, TemplateFormat } from "@model/document/structure-template";
import { outlineFromTemplate, renderParagraphPlaceholders } from "@model/operations/making/apply-template";
import type { DocumentOperation } from "@model/operations/types";
import { NOTE_KIND, structureItems } from "./template";

type Operations = readonly DocumentOperation[];

export type TemplateUse = {
  readonly app: string | undefined;
  /** A placeholder without a text, or with an empty one, stays as it is written. */
  readonly data?: PlaceholderData | null | undefined;
  /** The note that takes in what the template's root note holds. */
  readonly noteId?: ParagraphId | undefined;
};

export type UsedTemplate = {
  readonly operations: Operations;
  readonly categories: Dict<string, NoteCategory>;
  readonly hasNotes: boolean;
  readonly rootNoteId: ParagraphId | undefined;
};

const notesOrder: OrderPath = [":document", ":notes"];
const footnotesOrder: OrderPath = [":document", ":footnotes"];

function append(document: Document, path: OrderPath, paragraphs: readonly Paragraph[]): Operations {
  if (paragraphs.length === 0) return [];
  const last = orderIds({ document }, path).at(-1) ?? null;
  return [[":insert-paragraphs-after", { path, "after-paragraph-id": last, paragraphs }]];
}

const setDocumentField = (key: Keyword, from: unknown, to: unknown): DocumentOperation => [
  ":set-fields",
  { from: dict<Field, unknown>([[[key], from ?? null]]), to: dict<Field, unknown>([[[key], to]]) },
];

/** The template's text may be of kinds that its writer made. The document's own ones of that name stay. */
function missingElementOps(document: Document, structure: StructureTemplate): Operations {
  const own = document["custom-elements"];
  const used = new Set(structureItems(structure).map(({ kind }) => kind));
  const missing = [...entries(structure.format?.["custom-elements"])].filter(
    ([kind]) => used.has(kind) && !has(own, kind),
  );
  return missing.length > 0 ? [setDocumentField(":custom-elements", own, merge(own, dict(missing)))] : [];
}

/** The operations that add a structure to a document, everything under new ids. */
export function templateOperations(
  document: Document,
  structure: StructureTemplate,
  { app, data: given, noteId: wantedId }: TemplateUse,
): UsedTemplate {
  const {
    notes = [],
    footnotes = [],
    "main-order": lines = [],
    "note-categories": categories = [],
  } = structure;
  const data = dict([...entries(given)].filter(([, text]) => text !== ""));
  const rootId = structure["note-id"];
  const target = paragraphById({ document }, wantedId);
  const replacements: IdReplacements = dict(
    [...structureItems(structure), ...categories].map(
      ({ id }) => [id, { id: target && id === rootId ? target.id : newId() }] as const,
    ),
  );
  const idOf = (old: ParagraphId): ParagraphId => lookup(replacements, old)!.id;

  function copy({ paragraphs: children, ...item }: InlinedParagraph, kind: Keyword): Paragraph {
    const fields: Paragraph = {
      ...item,
      kind: item.kind ?? kind,
      ...(children && { "paragraph-order": [] }),
    };
    const linked = replaceParagraphReferences(fields, replacements, { "allow-missing-refs?": true });
    const copied = { ...replaceMarkReferences(linked, replacements), id: idOf(item.id) };
    return renderParagraphPlaceholders(data, copied).paragraph;
  }

  const contentOps = ({ id, paragraphs: children = [] }: InlinedParagraph): Operations => [
    ...append(
      document,
      childOrder(idOf(id)),
      children.map((child) =>
        copy(child.kind === ":reference" ? child : { content: emptyRichText, ...child }, ":general"),
      ),
    ),
    ...children.flatMap(contentOps),
  ];

  const copiedNotes = notes.map((note) => copy({ title: emptyRichText, paragraphs: [], ...note }, NOTE_KIND));
  const beats = structure.beats?.map((beat) =>
    replaceMarkReferences({ ...beat, kind: ":outline/beat" }, replacements),
  );
  const operations = [
    ...(outlineFromTemplate({ document }, beats, {
      replacements,
      app,
      "mustache-data": data,
      "skip-script-paragraphs?": lines.length > 0,
    }) ?? []),
    ...append(
      document,
      notesOrder,
      copiedNotes.filter(({ id }) => id !== target?.id),
    ),
    ...titleOps(
      target,
      copiedNotes.find(({ id }) => id === target?.id),
    ),
    ...notes.flatMap(contentOps),
    ...missingElementOps(document, structure),
    ...append(
      document,
      footnotesOrder,
      footnotes.map((footnote) => copy(footnote, ":footnote")),
    ),
    ...footnotes.flatMap(contentOps),
    ...append(
      document,
      mainOrder,
      lines.map((line) => copy(line, ":general")),
    ),
  ];
  return {
    operations,
    categories: dictById(categories.map((category) => ({ ...category, id: idOf(category.id) }))),
    hasNotes: notes.length > 0,
    rootNoteId: rootId && lookup(replacements, rootId)?.id,
  };
}

/** A note that has no title yet takes the template's. */
function titleOps(note: Paragraph | undefined, root: Paragraph | undefined): Operations {
  const title = root?.title?.t;
  if (!note || note.title?.t || !title) return [];
  return [[":change-content", { "paragraph-id": note.id, field: ":title", change: [{ p: 0, i: title }] }]];
}

type DocumentSettings = {
  readonly format: StoredFormat;
  readonly "custom-elements": Dict<Keyword, ElementFormat>;
};

/** What of a template's format belongs into a document; its writer's keys and way of viewing don't. */
export function documentSettings(template: TemplateFormat): DocumentSettings {
  const { "user-settings": _keys, "short-breaks?": _view, "custom-elements": custom, ...format } = template;
  const { elements, page, "default-element": base } = format;
  return {
    // Only formats that were filled in name a base for further kinds.
    format: base && elements ? { ...format, elements: followingPage(elements, page) } : format,
    "custom-elements": custom ?? dict(),
  };
}

/** Key by key, so that what each window sets for itself stays out of it. */
function replaceFormat(before: StoredFormat, after: StoredFormat): DocumentOperation {
  const { "short-breaks?": _view, ...replaced } = before;
  const names = Object.keys({ ...replaced, ...after }).map(keywordOf);
  const fieldsOf = (format: StoredFormat) =>
    dict<Field, unknown>(names.map((name) => [[":format", name], getIn(format, [name]) ?? null]));
  return [":set-fields", { from: fieldsOf(before), to: fieldsOf(after) }];
}

const numberSettings = [
  [":elements", ":scene", ":numbers-format"],
  [":elements", ":scene", ":numbers"],
] as const;
const writtenSettings = [
  ...numberSettings,
  [":elements", ":scene", ":times-of-day"],
  [":elements", ":character", ":auto-contd?"],
  [":citations"],
] as const;

/** What decides about words and numbers in the text, not about its look, stays as its writers have it. */
function keepWritten(document: Document, format: StoredFormat): StoredFormat {
  const isNumbered = orderParagraphs({ document }).some(
    (each) => each["scene-number"] ?? each["locked-page"],
  );
  return writtenSettings.reduce<StoredFormat>((kept, path) => {
    const own = getIn(document.format, path) ?? undefined;
    if (own !== undefined) return setIn(kept, path, own);
    // Numbers without a style of their own have the usual one.
    return isNumbered && numberSettings.some((each) => each === path) ? removeIn(kept, path) : kept;
  }, format);
}

/** Replaces the format. Of two custom elements with one key the template's holds. */
export function formatOperations(document: Document, template: TemplateFormat): Operations {
  const { format, "custom-elements": elements } = documentSettings(template);
  const own = document["custom-elements"];
  return [
    replaceFormat(document.format ?? {}, keepWritten(document, format)),
    setDocumentField(":custom-elements", own, merge(own, elements)),
  ];
}
