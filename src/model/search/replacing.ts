import { equal } from "@model/data";
import { withHiddenMarks } from "@model/diff/hidden-marks";
import { bookkeepingMarks } from "@model/diff/summary";
import { inCapitals } from "@model/document/letter-case";
import { type Marks, type RichText, richTextSlices } from "@model/document/rich-text";
import type { ScriptLanguage } from "@model/document/script-words";
import { capitalised, titleCase } from "@model/document/text-patterns";
import { exchangeOf, insertionOf } from "@model/operations/text/text-change";
import type { TextChange } from "@model/operations/types";

/** They tell how the old text came to be, which says nothing of the new. */
const historyMarks: ReadonlySet<string> = new Set<keyof Marks>([
  "ins",
  "ins-revision-id",
  "del",
  "forcemark",
  "mov",
  "un-changemark",
  "hidden",
  "marked",
  "pasted-by",
  "prompt-id",
  "by",
]);

/** The marks that lie over every letter of the stretch. */
function coveringMarks({ ms = [] }: RichText, start: number, end: number): Marks | undefined {
  const over = ms.filter((range) => range.start < end && range.end > start);
  const covered = over.reduce(
    (sum, range) => sum + Math.min(end, range.end) - Math.max(start, range.start),
    0,
  );
  if (covered < end - start) return undefined;
  const shared = Object.entries(over[0]?.marks ?? {}).filter(
    ([key, value]) =>
      !historyMarks.has(key) && over.every(({ marks }) => equal(marks[key as keyof Marks], value)),
  );
  return shared.length > 0 ? Object.fromEntries(shared) : undefined;
}

/** Tags, comments and the like, which a writer doesn't see go. */
const isHiddenMark = (key: string): boolean => bookkeepingMarks.has(key) && !historyMarks.has(key);

/**
 * Puts a text in the place of a stretch, with the marks that covered all of it. Words that both have stay tagged and
 * commented on.
 */
export function replacementChange(value: RichText, start: number, end: number, text: string): TextChange {
  const marks = coveringMarks(value, start, end);
  const plain = marks ? { t: text, ms: [{ start: 0, end: text.length, marks }] } : { t: text };
  const [found] = richTextSlices(value, [[start, end]]) as [RichText];
  const isMarked = found.ms?.some((range) => Object.keys(range.marks).some(isHiddenMark));
  const wording = isMarked ? withHiddenMarks({ t: found.t }, plain, found, isHiddenMark) : plain;
  return exchangeOf(value, start, end, text === "" ? [] : insertionOf(wording, start));
}

const isInCapitals = (text: string): boolean => text === text.toUpperCase() && text !== text.toLowerCase();

/** "McKay", "FBI" and "the Hague" have capitals of their own, which stay as they were typed. */
function capitalisedUnlessName(text: string): string {
  const words = text.replace(/\S+/g, (word) => (/^\p{Lu}/u.test(word) ? word : word.toLowerCase()));
  return words.replace(/^./u, (first) => first.toUpperCase());
}

/**
 * A single capital is both capitalized and upper case: one replacement takes it for the latter, many for the former. Who
 * types names as in a cue, "MARY" for "ZOË", means "Mary" for "Zoë".
 */
export function inCaseOf(
  found: string,
  sought: string,
  replacement: string,
  isOneOfMany: boolean,
  language?: ScriptLanguage,
): string {
  if (found.toLowerCase() === found.toUpperCase()) return replacement;
  const isUpper = found === found.toUpperCase();
  const areNames = isInCapitals(sought) && isInCapitals(replacement);
  const isName = areNames && !isUpper && found === titleCase(found);
  const isCapitalized = found !== found.toLowerCase() && (isName || found === capitalised(found));
  if (isCapitalized && (isOneOfMany || !isUpper))
    return areNames ? titleCase(replacement, language) : capitalisedUnlessName(replacement);
  return isUpper ? inCapitals(replacement, language === "tr" ? language : undefined) : replacement;
}

/** One stretch that holds all that differs between two texts: `end` counts in the first, `shift` leads to the second. */
type ChangedStretch = { readonly start: number; readonly end: number; readonly shift: number };

export function changedStretch(before: string, after: string): ChangedStretch {
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start] === after[start]) start++;
  let kept = 0;
  while (kept < most - start && before.at(-1 - kept) === after.at(-1 - kept)) kept++;
  return { start, end: before.length - kept, shift: after.length - before.length };
}

/** Where the letters from `start` to `end` begin afterwards; nothing when the change went into them. */
export function startAfter(changed: ChangedStretch, start: number, end: number): number | undefined {
  if (end <= changed.start) return start;
  return start >= changed.end ? start + changed.shift : undefined;
}
