// A text without markup, or with the little that people type anyway. Its lines are paragraphs, unless they were broken
// at a margin.
import { markdownToParagraphs, type ReadParagraph } from "../markdown-reader";
import { partsScenes, type ReadFile } from "./read-file";
import { withSpokenDashes } from "./spoken-dashes";
import { SIGNS_OF_ITEM, withoutWrapping } from "./wrapped-lines";

/** A number that doesn't count on is a part of the text. */
function withLooseNumbers(lines: readonly string[]): readonly string[] {
  /** The last one of each list that goes on: a list may stand in another's item. */
  const last: number[] = [];
  return lines.map((line) => {
    const [start, number] = /^\s*(\d+)(?=[.)]\s)/.exec(line) ?? [];
    if (start === undefined) {
      if (/^\S/.test(line) && !SIGNS_OF_ITEM.test(line)) last.length = 0;
      return line;
    }
    const place = Number(number) === 1 ? last.length : last.lastIndexOf(Number(number) - 1);
    if (place >= 0) last.splice(place, last.length, Number(number));
    return place >= 0 ? line : `${start}\\${line.slice(start.length)}`;
  });
}

/** An item lies in the one above it that is less set in, whether by two blanks, by four or by a tab. */
function withListLevels(lines: readonly string[]): readonly string[] {
  const places: number[] = [];
  return lines.map((line) => {
    const [blanks, item] = [/^\s*/.exec(line)![0], line.trimStart()];
    if (!/^(?:[-*]|\d+[.)])\s/.test(item)) {
      if (item && !blanks) places.length = 0;
      return line;
    }
    const place = blanks.replaceAll("\t", "    ").length;
    while (places.length > 0 && places.at(-1)! >= place) places.pop();
    places.push(place);
    return "    ".repeat(places.length - 1) + item;
  });
}

/** Also of what is pasted. */
export function plainParagraphs(text: string): readonly ReadParagraph[] {
  // Between scenes such signs are no heading, no item of a list and no marks.
  const lines = withoutWrapping(text.split(/\r?\n/)).map((line) =>
    partsScenes(line.trim()) ? `\\${line.trim()}` : line,
  );
  const blocks = withListLevels(withLooseNumbers(withSpokenDashes(lines)))
    .join("\n")
    // Begins a page with the next line.
    .replace(/^(===\n)\s*\n/gm, "$1")
    .split(/\n(?:[^\S\n]*\n)+/)
    // Empty lines around the text part nothing.
    .filter((block) => block.trim());
  return blocks.flatMap((block) =>
    markdownToParagraphs(block, ":general").map((each, index): ReadParagraph => {
      if (each.kind !== ":general") return each;
      if (partsScenes(each.content?.t ?? "")) return { ...each, format: { align: ":center" } };
      // Lines stand close where others are parted by an empty one.
      return index > 0 && blocks.length > 1 ? { ...each, format: { ...each.format, top: 0 } } : each;
    }),
  );
}

export function readPlainText(text: string): ReadFile {
  const paragraphs = plainParagraphs(text).map(
    (each, index): ReadParagraph =>
      index === 0 && each.kind === ":heading-1" ? { ...each, kind: ":title" } : each,
  );
  return { paragraphs };
}
