// Word numbers headings by itself: "2.1 Filters", "Chapter 3". Here the numbers are a part of their words, since other
// lines name them, and some headings are nothing else.
import type { ListLooks } from "./word-archive";
import type { WordNode } from "./word-nodes";

const ROMAN = [
  ["M", 1000],
  ["CM", 900],
  ["D", 500],
  ["CD", 400],
  ["C", 100],
  ["XC", 90],
  ["L", 50],
  ["XL", 40],
  ["X", 10],
  ["IX", 9],
  ["V", 5],
  ["IV", 4],
  ["I", 1],
] as const;

function roman(number: number): string {
  const [sign, value] = ROMAN.find(([, least]) => least <= number) ?? [];
  return sign ? sign + roman(number - value) : "";
}

/** After "z" come "aa" and "bb". */
const letters = (number: number): string =>
  String.fromCharCode(65 + ((number - 1) % 26)).repeat(Math.ceil(number / 26));

const formats = new Map<string, (number: number) => string>([
  ["upperRoman", roman],
  ["lowerRoman", (number) => roman(number).toLowerCase()],
  ["upperLetter", letters],
  ["lowerLetter", (number) => letters(number).toLowerCase()],
  ["decimalZero", (number) => String(number).padStart(2, "0")],
]);

/** Beyond it nobody counts, and a file may say anything. */
const MOST = 3000;

/** What Word writes before the headings that it numbers. */
export function headingNumbers(
  nodes: readonly WordNode[],
  isHeading: (node: WordNode) => boolean,
  looks: ListLooks,
): ReadonlyMap<WordNode, string> {
  const counters = new Map<string, number[]>();
  const begun = new Set<string>();
  return new Map(
    nodes.flatMap((node): (readonly [WordNode, string])[] => {
      const [look, , own] = node.indent?.end?.split(" ") ?? [];
      const levels = looks.get(look);
      const level = Number(node.numbering?.level);
      if (!look || !levels?.[level]) return [];
      const isNew = own !== undefined && !begun.has(own);
      if (own) begun.add(own);
      const counts = (isNew ? undefined : counters.get(look)) ?? [];
      const firstOf = (at: number) => levels[at]?.first ?? 1;
      const count = (counts[level] ?? firstOf(level) - 1) + 1;
      const above = Array.from({ length: level }, (_, at) => counts[at] ?? firstOf(at));
      counters.set(look, [...above, count]);
      if (!isHeading(node)) return [];
      const text = levels[level].text.replace(/%(\d)/g, (_, digit: string) => {
        const at = Number(digit) - 1;
        const number = Math.min(MOST, [...above, count][at] ?? firstOf(at));
        return formats.get(levels[at]?.format ?? "")?.(number) ?? String(number);
      });
      return /[\p{L}\p{N}]/u.test(text) ? [[node, text.trim()]] : [];
    }),
  );
}
