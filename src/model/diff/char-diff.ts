// What differs between two plain texts. A merge decides by it, so every machine must find the same: the work is
// limited by the number of differences, never by the clock.

import type { TextChange } from "@model/operations/types";

/** -1: only in the first text, 0: in both, 1: only in the second. */
export type DiffRun = readonly [op: -1 | 0 | 1, text: string];

/** Letters or words. */
type Items = readonly string[];

/** What one text has in place of what the other has, and what both have behind it. */
type Change = { readonly gone: Items; readonly come: Items; readonly same: Items };

/** With more of them letter by letter, texts are compared by words; with more in words, one replaces the other. */
const MOST_DIFFERENCES = 500;

/** A letter as readers see it: with its accents, an emoji with all that it is joined of, a flag of two signs. */
const LETTER = /\p{RI}{2}|\P{M}(?:[\p{M}\p{EMod}\u{E0020}-\u{E007F}]|\u200D\P{M})*|\p{M}+/gsu;
/** Of texts in which each unit is such a letter. */
const PLAIN = /^[\n -\u02FF\u2010-\u2027]*$/;
const WORD = /\s+|[\p{L}\p{M}\p{N}]+|[^\s\p{L}\p{M}\p{N}]+/gu;

const lettersOf = (text: string): Items => (PLAIN.test(text) ? text.split("") : (text.match(LETTER) ?? []));
const wordsOf = (letters: Items): Items => letters.join("").match(WORD) ?? [];

/** The fewest changes from one list to the other, by Myers' greedy search; nothing when there are too many. */
function changesBetween(a: Items, b: Items): readonly Change[] | undefined {
  // How far along `a` one gets with `d` changes, `i` of which take an item from it, is `ends[d][i]`.
  const ends: Int32Array[] = [];
  const isInsertion = (last: Int32Array, i: number) =>
    i === 0 || (i < last.length && last[i - 1]! < last[i]!);
  const startAt = (last: Int32Array | undefined, i: number) =>
    !last ? 0 : isInsertion(last, i) ? last[i]! : last[i - 1]! + 1;

  const wayTo = (changed: number, index: number, end: number): readonly Change[] => {
    const changes: Change[] = [];
    for (let [d, i, to] = [changed, index, end]; d >= 0; d--) {
      const last = ends[d - 1];
      const start = startAt(last, i);
      const same = a.slice(start, to);
      if (last && isInsertion(last, i)) {
        changes.push({ gone: [], come: [b[start - 2 * i + d - 1]!], same });
        to = start;
      } else {
        changes.push({ gone: last ? [a[start - 1]!] : [], come: [], same });
        [i, to] = [i - 1, start - 1];
      }
    }
    return changes.reverse();
  };

  for (let d = 0; d <= MOST_DIFFERENCES; d++) {
    const last = ends[d - 1];
    const reached = new Int32Array(d + 1);
    for (let i = 0; i <= d; i++) {
      const ahead = 2 * i - d;
      let end = startAt(last, i);
      while (end < a.length && end - ahead < b.length && a[end] === b[end - ahead]) end++;
      reached[i] = end;
      if (end >= a.length && end - ahead >= b.length) return wayTo(d, i, end);
    }
    ends.push(reached);
  }
  return undefined;
}

function changesOf(a: Items, b: Items): readonly Change[] {
  const shorter = Math.min(a.length, b.length);
  let [head, tail] = [0, 0];
  while (head < shorter && a[head] === b[head]) head++;
  while (head + tail < shorter && a.at(-1 - tail) === b.at(-1 - tail)) tail++;
  const [gone, come] = [a.slice(head, a.length - tail), b.slice(head, b.length - tail)];
  const inner = changesBetween(gone, come) ?? changesBetween(wordsOf(gone), wordsOf(come));
  return [
    { gone: [], come: [], same: a.slice(0, head) },
    ...(inner ?? [{ gone, come, same: [] }]),
    { gone: [], come: [], same: a.slice(a.length - tail) },
  ];
}

const isInWord = (letter: string | undefined) => letter !== undefined && /^[\p{L}\p{N}]/u.test(letter);

/** What two words have in common by chance: of "walked" and "swam" hardly anybody sees the "wa". */
function isScrap({ gone, come, same }: Change, next: Change): boolean {
  const [before, after] = [
    [gone.at(-1), come.at(-1)],
    [next.gone[0], next.come[0]],
  ];
  return same.length <= 3 && same.every(isInWord) && before.some(isInWord) && after.some(isInWord);
}

const sizeOf = ({ gone, come }: Change) => Math.max(gone.length, come.length);

/** More than this never stands in both texts by chance, however much has changed around it. */
const MOST_BY_CHANCE = 40;

/** Whether hardly anything stands between two changes, which then read better as one. */
function readAsOne(last: Change, change: Change): boolean {
  const [less, more] = [sizeOf(last), sizeOf(change)].sort((a, b) => a - b);
  return last.same.length <= Math.min(isScrap(last, change) ? more! : less!, MOST_BY_CHANCE);
}

function joined(changes: readonly Change[], areOne = readAsOne): readonly Change[] {
  const kept: Change[] = [];
  for (let change of changes) {
    for (let last = kept.at(-1); last && areOne(last, change); last = kept.at(-1)) {
      const { gone, come, same } = last;
      change = {
        ...change,
        gone: [...gone, ...same, ...change.gone],
        come: [...come, ...same, ...change.come],
      };
      kept.pop();
    }
    kept.push(change);
  }
  return kept;
}

const isDigit = (letter: string | undefined) => letter !== undefined && /^\p{Nd}/u.test(letter);

/** How well a change begins or ends between two items: best behind a sentence, worst within a word. */
function clarity(before = "\n", after = "\n"): number {
  if (before === "\n" || after === "\n") return 4;
  if (/\s$/.test(before)) return 2;
  const isWord = /[\p{L}\p{M}\p{N}]$/u.test(before);
  if (/^\s/.test(after)) return isWord ? 2 : 3;
  return isWord && /^[\p{L}\p{N}]/u.test(after) ? 0 : 1;
}

/** "a ⟨wide ⟩word", not "a w⟨ide w⟩ord": the place of what has come or gone is often open. */
function placed(
  before: Items,
  edit: Items,
  after: Items,
): readonly [before: Items, edit: Items, after: Items] {
  const row = [...before, ...edit, ...after];
  const { length } = edit;
  let start = before.length;
  while (start > 0 && row[start - 1] === row[start - 1 + length]) start--;
  let [best, most] = [start, -1];
  for (; start + length <= row.length; start++) {
    const end = start + length;
    const found = clarity(row[start - 1], row[start]) + clarity(row[end - 1], row[end]);
    if (found >= most) [best, most] = [start, found];
    if (row[start] !== row[end]) break;
  }
  return [row.slice(0, best), row.slice(best, best + length), row.slice(best + length)];
}

/** "[looked|glanced]", not "[look|glanc]ed": a number, or a word of which little stays, changes as a whole. */
function withWholeWords(before: Items, { gone, come, same }: Change): readonly [before: Items, Change] {
  const start = before.findLastIndex((letter) => !isInWord(letter)) + 1;
  const end = [...same, " "].findIndex((letter) => !isInWord(letter));
  const [first, last] = [
    [gone[0], come[0]],
    [gone.at(-1), come.at(-1)],
  ];
  const left = first.some(isInWord) ? before.slice(start) : [];
  const right = last.some(isInWord) ? same.slice(0, end) : [];
  // What has only come or gone at one end of a word shows best by itself.
  const isReplaced = gone.length > 0 && come.length > 0;
  if (!isReplaced && (left.length === 0 || right.length === 0)) return [before, { gone, come, same }];
  const isLittle = left.length + right.length < 2 * Math.max(gone.length, come.length);
  const takesLeft = isLittle || (isDigit(left.at(-1)) && first.some(isDigit));
  const takesRight = isLittle || (isDigit(right[0]) && last.some(isDigit));
  const [head, tail] = [takesLeft ? left : [], takesRight ? right : []];
  return [
    before.slice(0, before.length - head.length),
    { gone: [...head, ...gone, ...tail], come: [...head, ...come, ...tail], same: same.slice(tail.length) },
  ];
}

/** The changes at their best places. */
function placedChanges(changes: readonly Change[], areWordsWhole: boolean): readonly Change[] {
  const found: Change[] = [{ gone: [], come: [], same: [] }];
  for (let { gone, come, same } of changes) {
    const last = found.pop()!;
    let before = last.same;
    if (gone.length === 0 && come.length > 0) [before, come, same] = placed(before, come, same);
    else if (come.length === 0 && gone.length > 0) [before, gone, same] = placed(before, gone, same);
    const change = { gone, come, same };
    const [kept, whole] = areWordsWhole ? withWholeWords(before, change) : [before, change];
    found.push({ ...last, same: kept }, whole);
  }
  return found;
}

const runsOf = (changes: readonly Change[]): readonly DiffRun[] =>
  changes
    .flatMap(
      ({ gone, come, same }) =>
        [
          [-1, gone],
          [1, come],
          [0, same],
        ] as const,
    )
    .flatMap(([op, items]): DiffRun[] => (items.length > 0 ? [[op, items.join("")]] : []));

type Diff = {
  (a: string, b: string): readonly DiffRun[];
  (a: string | null | undefined, b: string | null | undefined): readonly DiffRun[] | null;
};

const diffBy = (runs: (changes: readonly Change[]) => readonly Change[]): Diff =>
  // Safe: only a missing text has no runs.
  ((a, b) =>
    typeof a === "string" && typeof b === "string"
      ? runsOf(runs(joined(changesOf(lettersOf(a), lettersOf(b)))))
      : null) as Diff;

/** The runs that turn one text into the other, without cutting a letter; null when a text is missing. */
export const charDiff = diffBy((changes) => placedChanges(changes, false));

/** The fewest letters that have come and gone, for what others change between them. */
export const letterDiff = (a: string, b: string): readonly DiffRun[] =>
  runsOf(joined(changesOf(lettersOf(a), lettersOf(b)), ({ same }) => same.length === 0));

/** What comes before what goes: a co-writer who is typing behind a replaced stretch stays behind it. */
export const insertionsFirst = (runs: readonly DiffRun[]): readonly DiffRun[] =>
  runs.map((run, k) => {
    const [before, after] = [runs[k - 1], runs[k + 1]];
    if (run[0] === -1 && after?.[0] === 1) return after;
    return run[0] === 1 && before?.[0] === -1 ? before : run;
  });

/** The inserts and deletes, without marks, that the runs stand for. */
export function changeOfRuns(runs: readonly DiffRun[]): TextChange {
  let end = 0;
  return insertionsFirst(runs).flatMap(([op, text]): TextChange => {
    const p = end;
    if (op !== -1) end += text.length;
    if (op === 0) return [];
    return [op === 1 ? { p, i: text } : { p, d: text }];
  });
}

/** The same for readers, who see better which words have changed. */
export const shownDiff = diffBy((changes) => {
  // What is joined in the first round may cut other words.
  const inWords = (each: readonly Change[]) => joined(placedChanges(each, true));
  return inWords(inWords(changes));
});
