import { isKeyword, isRecord, isUuid, ValueSet } from "@model/data";
import type { StoredFormat } from "@model/document/document-format";
import type { ElementFormat } from "@model/document/element-kinds";
import type { Document, NumberRecord, Outline, Paragraph } from "@model/document/paragraph";
import { isValidMarkRange, type MarkRange } from "@model/document/rich-text";
import { isText } from "@service/requests/request-checks";
import { between, dictOf, isNothing, isPlain, listOf, recordOf, type Shape } from "@service/requests/shapes";

// Whatever gets into a document is drawn and paged by everybody who opens it, so a text where a number belongs
// would lock them all out. Only what could do that is looked at.

const isIds = listOf(isUuid);
const isIdSet: Shape = (value) => value instanceof ValueSet && [...value].every(isUuid);

export const isMarks = recordOf(
  {
    link: (value) => value === false || isText(value),
    "container-ref": (value) =>
      value === false || recordOf({ "order-path": listOf(isPlain) }, isPlain)(value),
  },
  isPlain,
);

const isRichText: Shape = (value) => {
  if (!isRecord(value) || typeof value["t"] !== "string") return false;
  const { t, ms } = value;
  if (ms === undefined) return true;
  const isRange = (range: MarkRange, k: number, all: readonly MarkRange[]) =>
    isRecord(range) &&
    isValidMarkRange(range, t.length) &&
    range.start >= (all[k - 1]?.end ?? 0) &&
    isMarks(range.marks);
  return Array.isArray(ms) && ms.every(isRange);
};

const isCount = between(0, 1000);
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

const isNumbering = recordOf<NumberRecord>(
  { sub: listOf(between(-1000, 10_000)), "min-digits": isCount, missing: between(0, 100_000) },
  isPlain,
);

const isPixels: Shape = (value) => listOf(between(0, 1_000_000))(value) && (value as unknown[]).length === 2;

const hasParagraphFields = recordOf<Paragraph>({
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
  "paragraph-order": isIds,
  alts: isIds,
  "source-paragraph-ids": isIds,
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
  "act-name": isText,
  sequence: isText,
  color: isPlain,
});

/** A late edit of a removed paragraph leaves a remnant without an id, which stands in no order. */
export const isSoundParagraph: Shape = (value) =>
  isRecord(value) &&
  hasParagraphFields(value) &&
  value["content"] !== null &&
  (isNothing(value["id"]) || !isNothing(value["kind"]));

/** What a document holds beside its paragraphs and their orders. */
export const hasSoundSettings = recordOf<Document>({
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
  outline: recordOf<Outline>({
    beats: isIds,
    plots: isIds,
    characters: isIds,
    locations: isIds,
    storylines: isIds,
    acts: listOf(isIds),
  }),
  production: recordOf({ "page-lock-level": isCount }),
});
