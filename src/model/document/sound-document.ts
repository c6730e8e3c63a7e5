// Whatever gets into a document is drawn and paged by everybody who opens it, so a text where a number belongs
// would lock them all out. Only what could do that is looked at. A subject adds the shapes of its fields by the
// default export of `model/<subject>/shapes.ts`.
import { getIn, isKeyword, isRecord, isUuid, type Keyword, nameOf } from "@model/data";
import {
  between,
  dictOf,
  isIdSet,
  isIds,
  isNothing,
  isPlain,
  isText,
  listOf,
  recordOf,
  type Shape,
} from "@model/data/shapes";
import type { StoredFormat } from "./document-format";
import type { ElementFormat } from "./element-kinds";
import {
  type DocumentShapes,
  type FieldShapes,
  isCount,
  isNumbering,
  isPixels,
  isRichText,
} from "./field-shapes";
import { childOrderFields, documentOrders } from "./orders";
import type { Document, Outline } from "./paragraph";

const subjects = Object.values(
  import.meta.glob<DocumentShapes>(["../*/shapes.ts", "!../data/*"], { import: "default", eager: true }),
);

const isCharacters = between(-1000, 1000);
const isFactor = between(0.1, 100);

const isElementFormat = recordOf<ElementFormat>({
  label: isText,
  top: isCount,
  bottom: isCount,
  indent: isCharacters,
  "indent-first": isCharacters,
  "max-chars": between(1, 1000),
  align: isPlain,
  "line-height": isFactor,
  "size-factor": isFactor,
  "outline-level": isCount,
  "padding-top": isCount,
  "padding-bottom": isCount,
  border: recordOf({}, recordOf({}, isPlain)),
  "text-color": isText,
  "numbers-format": isText,
  numbers: recordOf({ prefix: isText, "min-digits": isCount }),
  "times-of-day": listOf(isText),
});

const ownFields: FieldShapes = {
  ...Object.fromEntries(childOrderFields.map((field) => [nameOf(field), isIds])),
  id: isUuid,
  kind: isKeyword,
  content: isRichText,
  character: isRichText,
  "right-content": isRichText,
  "right-character": isRichText,
  title: isRichText,
  locator: isRichText,
  prefix: isRichText,
  suffix: isRichText,
  translations: dictOf((text) => isNothing(text) || isRichText(text)),
  format: isElementFormat,
  "source-paragraph-ids": isIds,
  "speech-ids": listOf(isIds),
  "speech-codes": dictOf(Number.isInteger),
  "beat-ids": isIdSet,
  "indent-level": between(0, 100),
  "image-id": isText,
  "source-url": isText,
  "dims-px": isPixels,
  "dims-printed": recordOf({ px: isPixels, lines: isCount, characters: isCount }),
  "scene-number": isNumbering,
  "temp-scene-number": isNumbering,
  "locked-page": isNumbering,
  "dialogue-number": (value) => isPlain(value) || isNumbering(value),
  "stash-title": isText,
  "stashed-ids": isIds,
  "act-name": isText,
  color: isPlain,
};

/** One shape for each field, which asks all that the tables ask of it. */
function together(tables: readonly (FieldShapes | undefined)[]): FieldShapes {
  const joined: Record<string, Shape> = {};
  for (const [field, shape] of tables.flatMap((table) => Object.entries(table ?? {}))) {
    const earlier = joined[field];
    joined[field] = earlier ? (value) => earlier(value) && shape(value) : shape;
  }
  return joined;
}

const anyKindFields = together([ownFields, ...subjects.map(({ paragraph }) => paragraph)]);
const fitsAnyKind = recordOf(anyKindFields);
const fitsRemnant = recordOf(ownFields);

// Safe: the keys of `kinds` are keywords by their type.
const shapedKinds = subjects.flatMap(({ kinds = {} }) => Object.keys(kinds) as Keyword[]);
const fitsKind = new Map<unknown, Shape>(
  shapedKinds.map((kind) => [
    kind,
    recordOf({ ...anyKindFields, ...together(subjects.map(({ kinds }) => kinds?.[kind])) }),
  ]),
);

/** A late edit of a removed paragraph leaves a remnant without id and kind, which stands in no order. */
export function isSoundParagraph(value: unknown): boolean {
  if (!isRecord(value) || value["content"] === null) return false;
  if (isNothing(value["kind"])) return isNothing(value["id"]) && fitsRemnant(value);
  return (fitsKind.get(value["kind"]) ?? fitsAnyKind)(value);
}

const hasOwnSettings = recordOf<Document>({
  format: recordOf<StoredFormat>({
    page: recordOf({
      lines: between(5, 1000),
      "max-chars": between(1, 1000),
      "margin-left": isCharacters,
      align: isPlain,
    }),
    "default-element": isElementFormat,
    elements: dictOf((format) => isNothing(format) || isElementFormat(format)),
    template: isText,
    citations: recordOf({ style: isText }),
  }),
  "custom-elements": dictOf(isElementFormat),
  outline: recordOf<Outline>({ acts: listOf(isIds) }),
  production: recordOf({ "page-lock-level": isCount }),
});

const hasSubjectSettings = recordOf(together(subjects.map(({ document }) => document)));

const hasSoundOrders = (document: unknown): boolean =>
  documentOrders.every((path) => {
    const ids = getIn({ document }, path);
    return isNothing(ids) || Array.isArray(ids);
  });

/** What a document holds beside its paragraphs. */
export const hasSoundSettings: Shape = (document) =>
  hasOwnSettings(document) && hasSubjectSettings(document) && hasSoundOrders(document);

export const isServiceField = (field: Keyword): boolean =>
  subjects.some(({ serviceFields }) => serviceFields?.includes(field));
