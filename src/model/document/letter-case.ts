import { mapValues, remembered, setOf, type ValueSet } from "@model/data";
import { type CaseLanguage, caseLanguageIn, isOfferedWord } from "./case-language";
import {
  type DocumentFormat,
  effectiveFormat,
  type HoldsFormat,
  paragraphFormat,
  upperCaseKinds,
} from "./document-format";
import type { Document, Paragraph } from "./paragraph";
import { emptyRichText, markSegments, type RichText } from "./rich-text";
import { withPlainApostrophes } from "./text-patterns";

/** What names in small letters are compared by: they have one "i" for the two of Turkish, one apostrophe, hyphen and space. */
export const lowerNameKey = (lower: string): string =>
  withPlainApostrophes(
    lower
      .replace(/i\u0307|ı/g, "i")
      .replace(/[^\S ]/g, " ")
      .replace(/[\u2010\u2011]/g, "-"),
  );

/** What names are compared by, the same in every language: "İLKER", "ilker" and "ILKER" are one. */
export const nameKey = (name: string): string => lowerNameKey(name.toLowerCase());

/** Each name once, in its last spelling. */
export const distinctNames = (names: Iterable<string>): readonly string[] => [
  ...new Map(Array.from(names, (name) => [nameKey(name), name])).values(),
];

/** Names as they were stored, by which they are compared. */
export const nameKeys = remembered((names: ValueSet<string>) => setOf(Array.from(names, nameKey)));

/** The text with letters of which plain capitals and small letters are right in its language. It is as long as before. */
export const spelt = (text: string, language: CaseLanguage): string =>
  language
    ? text.replace(/(?<!\p{L})(?:\p{L}+['’])?\p{L}*i\p{L}*/giu, (word) =>
        isOfferedWord(word) ? word : word.replaceAll("I", "ı").replaceAll("i", "İ"),
      )
    : text;

/** A text in capitals. */
export const inCapitals = (text: string, language: CaseLanguage): string =>
  spelt(text, language).toUpperCase();

/** The text of a paragraph in capitals, in a draft of this language. */
export const capitalsOf = (
  paragraph: Pick<Paragraph, "kind" | "content"> | null | undefined,
  language: CaseLanguage,
): string => (paragraph ? inCapitals(paragraph.content?.t ?? "", caseLanguageIn(paragraph, language)) : "");

const speltOut = remembered((paragraph: Paragraph, format: DocumentFormat): Paragraph => {
  const [shown, fields] =
    paragraph.kind === ":dual"
      ? [{ kind: ":character" as const }, ["character", "right-character"] as const]
      : [paragraph, ["content"] as const];
  // Other kinds that are shown in capitals keep their letters in files and names.
  const isUpper =
    !paragraph["formatted?"] &&
    upperCaseKinds.has(shown.kind) &&
    paragraphFormat(format, shown)["upper-case?"];
  const changed = fields.flatMap((field) => {
    const value = paragraph[field];
    const texts = markSegments(
      (text, marks) => (isUpper || marks["upper-case"] ? spelt(text, format.language) : text),
      value ?? emptyRichText,
    );
    return value && texts.join("") !== value.t ? [[field, { ...value, t: texts.join("") }]] : [];
  });
  return changed.length > 0 ? { ...paragraph, ...Object.fromEntries(changed) } : paragraph;
});

/** A paragraph with such letters in all that is shown in capitals. */
export const speltParagraph = (paragraph: Paragraph, format: DocumentFormat): Paragraph =>
  caseLanguageIn(paragraph, format.language) ? speltOut(paragraph, format) : paragraph;

/** For whoever makes plain capitals of the texts: files, reports and lists. */
export function speltParagraphs(state: HoldsFormat, paragraphs: readonly Paragraph[]): readonly Paragraph[] {
  const format = effectiveFormat(state);
  return format.language ? paragraphs.map((paragraph) => speltParagraph(paragraph, format)) : paragraphs;
}

export function speltDocument(document: Document): Document {
  const format = effectiveFormat({ document });
  if (!format.language) return document;
  return { ...document, paragraphs: mapValues(document.paragraphs, (each) => speltParagraph(each, format)) };
}

type Named = { readonly content?: RichText | null };

/** The form in which names of tags, elements and resources are compared. */
export function normaliseTagName(name: string): string;
export function normaliseTagName(name: string | null | undefined): string | undefined;
export function normaliseTagName(name: string | null | undefined): string | undefined {
  return name === null || name === undefined ? undefined : nameKey(name.trim());
}

export function findTagByName<T extends Named>(
  tags: readonly T[],
  name: string | null | undefined,
): T | undefined {
  const wanted = normaliseTagName(name);
  return wanted ? tags.find((tag) => normaliseTagName(tag.content?.t) === wanted) : undefined;
}

export const tagIdAndName = <TagId>(
  tag: Named & { readonly "tag-id": TagId },
): readonly [id: TagId, name: string | undefined] => [tag["tag-id"], normaliseTagName(tag.content?.t)];
