// Text whose lines were broken at a margin, as PDF viewers copy it and old programs save it.
import type { RichText } from "@model/document/rich-text";
import { firstWord, indentOf, withNextLine, wordsInLines } from "./joined-lines";
import { partsScenes } from "./read-file";

/** A list's item, a quotation or a heading. */
export const SIGNS_OF_ITEM = /^\s*(?:[-*+•>#]|\d+[.)])\s+/;
/** The further lines of an item are set in as far as these. */
const wordsStart = (line: string): number => SIGNS_OF_ITEM.exec(line)?.[0].length ?? indentOf(line);
/** In the middle of a sentence it is a dash. */
const DASH = /^\s*-\s+\p{Ll}/u;
const ENDS = /[.?!:;…][\p{Pe}\p{Pi}\p{Pf}"'\s]*$/u;
/** Letters, mails and verse are often narrower. */
const LEAST_WIDTH = 50;

/**
 * The paragraphs as single lines. Verse, dialogue and lists stay as they are: there lines end with a sentence or begin
 * with a capital, and nowhere is a sentence torn.
 */
export function withoutWrapping(lines: readonly string[], leastWidth = LEAST_WIDTH): readonly string[] {
  const typed = lines.map((line) => line.trimEnd());
  const pairs = typed.flatMap((line, index) => {
    const above = typed[index - 1];
    return above && line ? [[above, line] as const] : [];
  });
  const torn = pairs.filter(([above, line]) => !ENDS.test(above) && /^\s*\p{Ll}/u.test(line));
  const lengths = torn.map(([above]) => above.length).sort((a, b) => a - b);
  // A web address or a footnote in smaller type may go beyond the margin.
  const width = lengths[Math.floor(0.8 * (lengths.length - 1))] ?? 0;
  // Notes without capitals and full stops only look torn: their lines end anywhere.
  const full = torn.filter(
    ([above, line]) => above.length + firstWord(line.trim()).length + 1 >= 0.86 * width,
  );
  const isWrapped =
    width >= leastWidth &&
    torn.length * 3 >= pairs.length &&
    full.length * 3 >= torn.length * 2 &&
    typed.some((line) => /[.?!]/.test(line));
  if (!isWrapped) return typed;
  const words = wordsInLines(typed);
  // In pieces: whoever looks at the end of a text that has just grown copies all of it.
  const whole: string[][] = [];
  for (const [index, line] of typed.entries()) {
    const above = typed[index - 1];
    const startsSentence = ENDS.test(above ?? "") && /^\P{L}*\p{Lu}/u.test(line);
    const hadRoom =
      (above ?? "").length + firstWord(line.trim()).length + 1 < (startsSentence ? 0.95 : 0.86) * width;
    const isItem =
      SIGNS_OF_ITEM.test(line) &&
      (!DASH.test(line) ||
        ENDS.test(above ?? "") ||
        [whole.at(-1)?.[0], typed[index + 1]].some((near = "") => SIGNS_OF_ITEM.test(near)));
    const isOwn = isItem || partsScenes(line.trim());
    const goesOn = above && line && !hadRoom && indentOf(line) <= wordsStart(above) && !isOwn;
    if (!goesOn) {
      whole.push([line]);
      continue;
    }
    const [pieces, next] = [whole.at(-1)!, line.trim()];
    const joined = withNextLine(pieces.pop()!, next, words);
    pieces.push(joined.slice(0, joined.length - next.length), next);
  }
  return whole.map((pieces) => pieces.join(""));
}

/** What dialogue is at least wide, and action, in a script. */
const LEAST_WIDTHS = { ":action": LEAST_WIDTH, ":dialogue": 25 } as const;

type Line = { readonly kind: string; readonly content?: RichText | null };

/** The same for a script: action and speeches are broken at margins of their own. */
export function withoutRows<Read extends Line>(paragraphs: readonly Read[]): readonly Read[] {
  // Who writes marks as signs writes no broken lines.
  if (paragraphs.some(({ content }) => content?.ms?.length)) return paragraphs;
  const texts = new Map<Read, string | undefined>();
  for (const [kind, width] of Object.entries(LEAST_WIDTHS)) {
    const isRow = (each?: Read) => each?.kind === kind && Boolean(each.content?.t.trim());
    const runs: Read[][] = [];
    for (const [index, each] of paragraphs.entries()) {
      if (!isRow(each)) continue;
      if (!isRow(paragraphs[index - 1])) runs.push([]);
      runs.at(-1)!.push(each);
      texts.set(each, undefined);
    }
    // An empty line parts those that don't follow each other.
    const lines = runs.flatMap((run) => ["", ...run.map(({ content }) => content!.t)]);
    let [run, place] = [-1, 0];
    for (const line of withoutWrapping(lines, width))
      if (line === "") [run, place] = [run + 1, 0];
      else texts.set(runs[run]![place++]!, line);
  }
  return paragraphs.flatMap((each) => {
    const t = texts.get(each);
    if (!texts.has(each) || t === each.content?.t) return [each];
    return t === undefined ? [] : [{ ...each, content: { t } }];
  });
}
