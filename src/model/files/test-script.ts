/*
 * Builds paragraphs and documents for tests from plain text, and turns paragraphs back into short
 * strings that are easy to compare.
 */
import { dictById, type Keyword } from "@model/data";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import type { Document, Paragraph } from "@model/document/paragraph";
import { markSegments, type RichText } from "@model/document/rich-text";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";

/**
 * The fields come last, so a `content` among them would replace the text.
 */
export const line = (kind: Keyword, text: string | RichText, fields: NewFields = {}): Paragraph =>
  newParagraph(kind, { content: typeof text === "string" ? { t: text } : text, ...fields });

/**
 * The order is that of the list, unless `more` brings its own; it may replace either field.
 */
export const documentOf = (paragraphs: readonly Paragraph[], more: Partial<Document> = {}): Document => ({
  paragraphs: dictById(paragraphs),
  "paragraph-order": paragraphs.map(({ id }) => id),
  ...more,
});

const withMarks = (value: RichText): string =>
  markSegments((text, marks) => {
    // Sorted, so that the order of the keys can't change the result.
    const names = Object.keys(marks).sort().join("+");
    return names ? `${names}<${text}>` : text;
  }, value).join("");

/** Each paragraph on one line: "scene 12A: INT. HALL", "action: She b<runs>." */
export const shown = (paragraphs: readonly Paragraph[]): string[] =>
  paragraphs.map((each) => {
    // Facts that are missing, and an indent of 0, drop out below.
    const facts = [
      each.kind.slice(1),
      each["scene-number"] && formatSceneNumber(each["scene-number"], null),
      each.format?.align?.slice(1),
      each.format?.["page-break?"] && "break",
      each["indent-level"],
      each["checked?"] && "checked",
    ];
    // The right-hand pair is for dual speeches; missing texts leave no bar.
    const texts = [each.character, each.content, each["right-character"], each["right-content"]];
    return `${facts.filter(Boolean).join(" ")}: ${texts.flatMap((value) => (value ? withMarks(value) : [])).join(" | ")}`;
  });
