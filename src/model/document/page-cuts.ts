// Locking the pages cuts the paragraphs that run over a break. Where no pages are, such as in a file, each is whole.
import { splitWords } from "./lines/wrap-lines";
import type { Paragraph } from "./paragraph";
import { emptyRichText, joinAllRichTexts, type ParagraphId } from "./rich-text";

type Parts = readonly [Paragraph, ...Paragraph[]];

/** Each paragraph with what has been cut off it, as long as that follows. Later cuts may have parted it further. */
export function partsOfParagraphs(paragraphs: readonly Paragraph[]): readonly Parts[] {
  const all: [Paragraph, ...Paragraph[]][] = [];
  let ids = new Set<ParagraphId | undefined>();
  for (const paragraph of paragraphs) {
    const parts = all.at(-1);
    if (parts?.[0].kind === paragraph.kind && ids.has(paragraph["lock-split-from"])) parts.push(paragraph);
    else {
      all.push([paragraph]);
      ids = new Set();
    }
    ids.add(paragraph.id);
  }
  return all;
}

/** What belongs between the two parts: the space at which they were cut may have been deleted since. */
export function gapOfCut(first = emptyRichText, second = emptyRichText): "" | " " {
  const isParted =
    /\s$/.test(first.t) ||
    splitWords(first.t + second.t).length === splitWords(first.t).length + splitWords(second.t).length;
  return isParted ? "" : " ";
}

function joined([first, ...rest]: Parts): Paragraph {
  if (rest.length === 0) return first;
  const content = rest.reduce(
    (text, part) => joinAllRichTexts(gapOfCut(text, part.content), [text, part.content]),
    first.content ?? emptyRichText,
  );
  return { ...first, content };
}

export const withoutPageCuts = (paragraphs: readonly Paragraph[]): readonly Paragraph[] =>
  paragraphs.some((each) => each["lock-split-from"]) ? partsOfParagraphs(paragraphs).map(joined) : paragraphs;
