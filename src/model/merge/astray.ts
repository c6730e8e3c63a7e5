// Where each side has joined or cut neighbouring lines in its own way, their wordings overlap, or leave a gap. What both
// sides have once is there once, whatever was decided.
import { lookup } from "@model/data";
import { textGroups } from "@model/diff/hunks";
import type { Document, Paragraph } from "@model/document/paragraph";
import { type ParagraphId, type RichText, splitRichText } from "@model/document/rich-text";
import type { Versions } from "./changes";
import type { MergeAction } from "./decisions";
import { wordsOf } from "./main-seams";
import type { Arrangement } from "./merge-orders";
import { type Order, placesIn } from "./places";

type Orders = Iterable<Arrangement["orders"][number]>;
type Texts = (id: ParagraphId) => string;

/** Of what a container that is gone has left behind, nothing stands. */
const linesIn = (orders: Orders, isThere: (id: ParagraphId) => boolean): ReadonlySet<ParagraphId> =>
  new Set([...orders].flatMap(({ path, ids }) => (path[3] === ":alts" ? [] : ids.filter(isThere))));

function textsIn(document: Document): Texts {
  const { orders, homes } = placesIn(document);
  const lines = linesIn(orders.values(), (id) => homes.has(id));
  return (id) => (lines.has(id) ? (lookup(document.paragraphs, id)?.content?.t ?? "") : "");
}

function countedWords(texts: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const word of texts.flatMap(wordsOf)) counts.set(word, (counts.get(word) ?? 0) + 1);
  return counts;
}

/** By each paragraph, the line that has most of its words. */
function likestLines(ids: Order, lines: Order, textOf: Texts): ReadonlyMap<ParagraphId, ParagraphId> {
  if (ids.length === 0 || lines.length === 0) return new Map();
  const known = lines.map((id) => new Set(wordsOf(textOf(id))));
  return new Map(
    ids.map((id) => {
      const words = wordsOf(textOf(id));
      const shared = known.map((there) => words.filter((word) => there.has(word)).length);
      return [id, lines[shared.indexOf(Math.max(...shared))]!];
    }),
  );
}

/** Without these words at its beginning or end. */
function without(text: RichText, words: string): RichText | undefined {
  const { t } = text;
  if (t.trimEnd().endsWith(words))
    return splitRichText(text, t.slice(0, t.lastIndexOf(words)).trimEnd().length)[0];
  const rest = t.trimStart();
  if (!rest.startsWith(words)) return undefined;
  return splitRichText(text, t.length - rest.slice(words.length).trimStart().length)[1];
}

/**
 * Takes overlapping words out of the lines. What is left to the order: lines that are `lost`, and those that are there
 * `twice`. `heirs` tells which line has the words of one that only the main draft had, and gets its alternates.
 */
export function settleSeams(
  paragraphs: Map<ParagraphId, Paragraph>,
  { base, main, branch, "main-hints": ofMain, "branch-hints": ofBranch }: Versions,
  { orders, standing: there }: Arrangement,
  actions: ReadonlyMap<ParagraphId, MergeAction>,
): { readonly lost: Order; readonly twice: Order; readonly heirs: ReadonlyMap<ParagraphId, ParagraphId> } {
  const [lost, twice]: [ParagraphId[], ParagraphId[]] = [[], []];
  const heirs = new Map<ParagraphId, ParagraphId>();
  const pairs = [...(ofMain?.pairs ?? []), ...(ofBranch?.pairs ?? [])];
  const groups = new Set(textGroups(pairs, () => true).values());
  if (groups.size === 0) return { lost, twice, heirs };
  const before = [base, main, branch].map(textsIn);
  const standing = linesIn(orders, (id) => there.has(id));
  const textOf: Texts = (id) => paragraphs.get(id)?.content?.t ?? "";
  // Options hold what isn't chosen, and a dual dialogue whole speeches. Both have rules of their own.
  const isDual = (id: ParagraphId) =>
    [base, main, branch].some((version) => lookup(version.paragraphs, id)?.kind === ":dual");
  // For all that the base or the copy knows, too, the documents tell where it goes.
  const isOnlyInMain = (id: ParagraphId) => !lookup(base.paragraphs, id) && !lookup(branch.paragraphs, id);
  const hasOwnAlternates = (id: ParagraphId) => {
    const alternates = lookup(main.paragraphs, id)?.alts ?? [];
    return alternates.length > 0 && [id, ...alternates].every(isOnlyInMain);
  };
  for (const group of groups) {
    if (group.some((id) => isDual(id) || actions.get(id) === ":alt")) continue;
    const lines = new Set(group.filter((id) => standing.has(id)));
    const now = countedWords([...lines].map(textOf));
    const [old, theirs, own] = before.map((read) => countedWords(group.map(read)));
    /** How often a word may be there: what one side has added or removed counts, also where the other has done so. */
    const expected = (word: string) => {
      const [a = 0, b = 0] = [theirs!.get(word), own!.get(word)];
      return [a, b, a + b - (old!.get(word) ?? 0)];
    };
    /** Whether these words may come (1) or go (-1), so that none is there too often or too seldom. */
    const fits = (text: string, sign: 1 | -1) => {
      const words = [...countedWords([text])];
      return (
        words.length > 0 &&
        words.every(([word, count]) => {
          const after = (now.get(word) ?? 0) + sign * count;
          return sign > 0 ? after <= Math.min(...expected(word)) : after >= Math.max(...expected(word));
        })
      );
    };
    const count = (text: string, sign: 1 | -1) => {
      for (const word of wordsOf(text)) now.set(word, (now.get(word) ?? 0) + sign);
    };
    for (const id of group) {
      const text = textOf(id);
      const isThere = lines.has(id);
      if (!fits(text, isThere ? -1 : 1)) continue;
      count(text, isThere ? -1 : 1);
      (isThere ? twice : lost).push(id);
      if (isThere) lines.delete(id);
      else lines.add(id);
    }
    const orphaned = group.filter((id) => standing.has(id) && !lines.has(id) && hasOwnAlternates(id));
    for (const [id, heir] of likestLines(orphaned, [...lines], textOf)) heirs.set(id, heir);
    for (const id of group) {
      const words = before[0]!(id).trim();
      if (!words) continue;
      for (const other of lines) {
        const line = paragraphs.get(other)!;
        const content = other !== id && line.content && without(line.content, words);
        // Counting words takes long, and few lines come so far.
        if (!content || !fits(words, -1)) continue;
        count(words, -1);
        paragraphs.set(other, { ...line, content });
      }
    }
  }
  return { lost, twice, heirs };
}
