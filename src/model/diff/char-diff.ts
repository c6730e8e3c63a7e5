import DiffMatchPatch from "diff-match-patch";

/** -1: only in the first text, 0: in both, 1: only in the second. */
export type DiffRun = readonly [op: -1 | 0 | 1, text: string];

const differ = new DiffMatchPatch();
// Seconds. Two unrelated long texts would take a whole one; in a hurry the diff is coarser, never wrong.
differ.Diff_Timeout = 0.05;

const TWO_UNITS = /[\uD800-\uDBFF][\uDC00-\uDFFF]/g;
const PRIVATE_UNITS = /[\uE000-\uF8FF]/g;
const [FIRST_PRIVATE, LAST_PRIVATE] = [0xe000, 0xf8ff];

function cleanedDiff(a: string, b: string): readonly DiffRun[] {
  const runs = differ.diff_main(a, b, false);
  differ.diff_cleanupEfficiency(runs);
  differ.diff_cleanupSemantic(runs);
  // Safe: the library knows no other codes.
  return runs.map((run) => [run[0], run[1]] as DiffRun).filter(([, text]) => text !== "");
}

/** An unused single unit for each character of two; undefined when there aren't enough. */
function standIns(text: string): ReadonlyMap<string, string> | undefined {
  const taken = new Set(text.match(PRIVATE_UNITS));
  const units = new Map<string, string>();
  let code = FIRST_PRIVATE;
  for (const character of new Set(text.match(TWO_UNITS))) {
    while (taken.has(String.fromCharCode(code))) code++;
    if (code > LAST_PRIVATE) return undefined;
    units.set(character, String.fromCharCode(code++));
  }
  return units;
}

/** The runs that turn one text into the other, without cutting a character; null when a text is missing. */
export function charDiff(a: string, b: string): readonly DiffRun[];
export function charDiff(
  a: string | null | undefined,
  b: string | null | undefined,
): readonly DiffRun[] | null;
export function charDiff(a: string | null | undefined, b: string | null | undefined) {
  if (typeof a !== "string" || typeof b !== "string") return null;
  const units = standIns(`${a} ${b}`);
  if (units?.size === 0) return cleanedDiff(a, b);
  if (!units) return a === b ? cleanedDiff(a, b) : [...cleanedDiff(a, ""), ...cleanedDiff("", b)];
  const characters = new Map(Array.from(units, ([character, unit]) => [unit, character]));
  const narrow = (text: string) => text.replace(TWO_UNITS, (character) => units.get(character)!);
  const widen = (text: string) => text.replace(PRIVATE_UNITS, (unit) => characters.get(unit) ?? unit);
  return cleanedDiff(narrow(a), narrow(b)).map(([op, text]): DiffRun => [op, widen(text)]);
}
