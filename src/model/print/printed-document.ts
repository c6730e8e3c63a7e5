import { dictById, entries, putAll } from "@model/data";
import { speltParagraphs } from "@model/document/letter-case";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import {
  type Marks,
  mergeMarkRanges,
  normaliseRichText,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import type { ExportRequest } from "@model/files/export-form";
import { asQuote } from "@model/files/finished-text";
import { inTranslation } from "@model/modes/translations";
import { withShownNames } from "@model/outline/namesakes";

const textFields = ["content", "character", "right-content", "right-character"] as const;

function withTexts(paragraph: Paragraph, change: (value: RichText) => RichText): Paragraph {
  const changed = textFields.flatMap((field) => {
    const value = paragraph[field];
    return value?.ms ? [[field, change(value)] as const] : [];
  });
  return changed.length === 0 ? paragraph : { ...paragraph, ...Object.fromEntries(changed) };
}

export const withParagraphs = (document: Document, paragraphs: readonly Paragraph[]): Document => ({
  ...document,
  paragraphs: putAll(document.paragraphs, entries(dictById(paragraphs))),
  "paragraph-order": paragraphs.map(({ id }) => id),
});

/** Without a heading, too, a scene may have alternates, or stand for one that is omitted. */
const holdsWords = ({ kind, content, alts, "placeholder-for-stash": omitted }: Paragraph): boolean =>
  Boolean(kind !== ":scene" || content?.t || alts?.length || omitted);

/**
 * Scenes without a word at the end of a script would be blank pages, and numbers beside nothing. They are planned, or
 * "FADE OUT." has begun one.
 */
export function withoutEmptyEnd(
  paragraphs: readonly Paragraph[],
  isKept: (scene: Paragraph) => boolean = () => false,
): readonly Paragraph[] {
  const last = paragraphs.findLastIndex((each) => holdsWords(each) || isKept(each));
  return paragraphs.slice(0, Math.max(1, last + 1));
}

/** The paragraphs that the settings ask for as the main order, in the language that they ask for. */
export function printedDocument(
  given: Document,
  settings: ExportRequest,
  commentedIds: ReadonlySet<ParagraphId | undefined> = new Set(),
): Document {
  const state = inTranslation({ document: given }, settings["translation-id"]);
  const selected = new Set(settings["export-area"] === "selection" ? settings["selection-ids"] : []);
  // What was deleted there has its sign beside the blank line, and a comment its number.
  const isMarked = (scene: Paragraph) =>
    Boolean(scene["edited?"] || scene["del-after?"] || commentedIds.has(scene.id));
  const all = withoutEmptyEnd(
    withShownNames(state, speltParagraphs(state, orderParagraphs(state))),
    isMarked,
  );
  const chosen = selected.size > 0 ? all.filter(({ id }) => selected.has(id)) : all;
  const alternatesOf = ({ alts = [] }: Paragraph) =>
    orderParagraphs(state, null, alts ?? []).map((alternate) => ({ ...alternate, "alt?": true }));
  const paragraphs = settings["include-alts?"]
    ? chosen.flatMap((each) => [each, ...alternatesOf(each)])
    : chosen;
  return withParagraphs(
    state.document,
    paragraphs.map((each) => asQuote(state, each)),
  );
}

const styleMarks: readonly (keyof Marks)[] = [
  "b",
  "u",
  "i",
  "s",
  "upper-case",
  "highlight",
  "text-color",
  "link",
  "footnote",
];

const keepStyleMarks = ({ t, ms }: RichText): RichText =>
  normaliseRichText(t, mergeMarkRanges(ms, { "keep-ms": styleMarks }));

/** As a reader sees it, without a sign of who changed what. */
export const withoutChangeMarks = (document: Document): Document =>
  withParagraphs(
    document,
    orderParagraphs({ document }).map((paragraph) => {
      const { ins: _ins, del: _del, mov: _mov, ...rest } = withTexts(paragraph, keepStyleMarks);
      return rest;
    }),
  );
