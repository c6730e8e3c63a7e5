// The text about a work is put together as a string, with a sign where slanted words begin and where they end.
import { type MarkRange, normaliseRichText, type RichText } from "../rich-text";

/** No text holds it. */
const SLANT = "\uffff";

export const joined = (separator: string, ...parts: readonly (string | false | undefined)[]): string =>
  parts.filter(Boolean).join(separator);

/** What is slanted already stands upright in it. */
export const slanted = (text: string): string => text && SLANT + text + SLANT;

export const quoted = (text: string): string =>
  text && `“${text.replace(/"([^"]*)"|“([^“”]*)”/g, "‘$1$2’")}”`;

/** Ends a sentence, unless the text has done so. The stop stands within quotes. */
export const closed = (text: string): string =>
  text === "" || /[.?!][”’\uffff]*$/.test(text) ? text : text.replace(/(?:’?”)?$/, ".$&");

/** Works mark some words of their titles as a web page does, such as the names of species. */
export const withoutTags = (text: string): string =>
  text
    .replace(/<i>(.*?)<\/i>/gi, (_, words: string) => slanted(words))
    .replace(/<\/?(?:i|b|su[bp]|sc|span)\b[^<>]*>/gi, "");

/** What a title is sorted by. */
export const titleKey = (title: string): string => title.replaceAll(SLANT, "").replace(/^(?:the|an?) /i, "");

/** The same for one work from several libraries, which are at odds about capitals and stops. */
export const workKey = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, " ")
    .trim();

export function withSlantedMarks(text: string): RichText {
  const ranges: MarkRange[] = [];
  let end = 0;
  for (const [index, { length }] of text.split(SLANT).entries()) {
    if (index % 2 === 1) ranges.push({ start: end, end: end + length, marks: { i: true } });
    end += length;
  }
  return normaliseRichText(text.replaceAll(SLANT, ""), ranges);
}

/** A work's title as people read it. */
export const shownTitle = (title: string): RichText => withSlantedMarks(withoutTags(title));
