// The main draft may have split a paragraph (locking pages does that too) or joined the next one to it. Where the
// branch's wording takes its place, the words that went across the seam would stand twice, or nowhere.
import { indexOfId, lookup, remembered } from "@model/data";
import { emptySummary, type TextPair } from "@model/diff/diff-info";
import { textGroups } from "@model/diff/hunks";
import { type Document, orderParagraphs } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isDialoguePart } from "@model/document/screenplay/dual-dialogue";
import type { BranchChanges, Versions } from "./changes";
import { type MergeAction, takesBranch } from "./decisions";
import { homeOf, type Order, placesIn } from "./places";

const textOf = (document: Document, id: ParagraphId): string =>
  lookup(document.paragraphs, id)?.content?.t.trim() ?? "";

/** The runs right before and right after a paragraph of both versions that the other one lacks. */
function runsOnlyIn(own: Document, other: Document, id: ParagraphId): readonly [before: Order, after: Order] {
  const { homes } = placesIn(other);
  const order = homeOf(placesIn(own), id)?.ids ?? [];
  const at = indexOfId(order, id);
  if (at < 0 || !homes.has(id)) return [[], []];
  let [start, end] = [at, at + 1];
  while (start > 0 && !homes.has(order[start - 1]!)) start--;
  while (end < order.length && !homes.has(order[end]!)) end++;
  return [order.slice(start, at), order.slice(at + 1, end)];
}

/** The words of `part` stand in the paragraph in `whole`, and not in `cut`. */
export const wentAcross = (part: string, id: ParagraphId, whole: Document, cut: Document): boolean =>
  part !== "" && textOf(whole, id).includes(part) && !textOf(cut, id).includes(part);

export const wordsOf = (text: string): readonly string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
const withoutSpaces = (text: string): string => text.replace(/\s/g, "");

const groupsIn = remembered((pairs: readonly TextPair[]) => textGroups(pairs, () => true));

/**
 * Whether a paragraph that only `own` has, of the base and the main draft, is a half of one that both have. The log tells
 * of splits and joins, but a half may have been written anew since. Of the clipboard only the words tell: they fill the
 * gap, or are too many for chance.
 */
function isHalf(versions: Versions, half: ParagraphId, id: ParagraphId, own: Document, other: Document) {
  const [part, rest, whole] = [textOf(own, half), textOf(own, id), textOf(other, id)];
  const [words, known] = [wordsOf(part), wordsOf(whole)];
  if (words.length === 0) return false;
  const isPair = groupsIn((versions["main-hints"] ?? emptySummary).pairs)
    .get(id)
    ?.includes(half);
  if (isPair && words.filter((word) => known.includes(word)).length >= words.length / 2) return true;
  const fillsGap = [rest + part, part + rest].some((text) => withoutSpaces(text) === withoutSpaces(whole));
  return fillsGap || (words.length > 2 && wentAcross(part, id, other, own));
}

// Both are asked for one paragraph many times in a row.

/** What the main draft split off the paragraph. */
export const splitOff = remembered((versions: Versions, id: ParagraphId): Order => {
  const { base, main, branch } = versions;
  return runsOnlyIn(main, base, id)[1].filter((half) => {
    const isBare = !lookup(main.paragraphs, half)?.alts?.length && !placesIn(branch).homes.has(half);
    return isBare && isHalf(versions, half, id, main, base);
  });
});

/** The same with the parentheticals that it put between them. */
function restOfSpeech(versions: Versions, id: ParagraphId): Order {
  const halves = splitOff(versions, id);
  const [, run] = runsOnlyIn(versions.main, versions.base, id);
  const rest = run.slice(0, run.findLastIndex((each) => halves.includes(each)) + 1);
  const isSpeech = orderParagraphs({ document: versions.main }, null, rest).every(isDialoguePart);
  return isSpeech ? rest : halves;
}

/** What the main draft joined to the paragraph, maybe after it had stood above that. */
export const joinedOn = remembered((versions: Versions, id: ParagraphId): Order => {
  const { base, main, branch } = versions;
  const gone = runsOnlyIn(base, main, id).flat();
  return gone.filter((half) => placesIn(branch).homes.has(half) && isHalf(versions, half, id, base, main));
});

export type MainSeams = {
  /** Each with the paragraph that it was split off. */
  readonly doubled: ReadonlyMap<ParagraphId, ParagraphId>;
  /** Those of them in which the main draft wrote something of its own. */
  readonly reworded: ReadonlySet<ParagraphId>;
  readonly missing: Order;
};

export function mainSeams(
  versions: Versions,
  { conflicts, contested, edited, kinds, groups }: BranchChanges,
  actions: ReadonlyMap<ParagraphId, MergeAction>,
): MainSeams {
  const { base, main } = versions;
  const taken = [...conflicts].filter((id) => takesBranch(actions.get(id)));
  // Where both have cut a line, its rest would stand twice.
  const isCut = (id: ParagraphId) => groups.get(id)?.some((each) => kinds.get(each) === ":insert");
  const cut = [...edited].filter((id) => !conflicts.has(id) && isCut(id) && takesBranch(actions.get(id)));
  const replaced = [...taken.filter((id) => !contested.has(id)), ...cut];
  const doubled = new Map(replaced.flatMap((id) => restOfSpeech(versions, id).map((half) => [half, id])));
  const isOld = ([half, id]: readonly [ParagraphId, ParagraphId]) =>
    wentAcross(textOf(main, half), id, base, main);
  return {
    doubled,
    reworded: new Set([...doubled].filter((each) => !isOld(each)).map(([half]) => half)),
    missing: taken.flatMap((id) => joinedOn(versions, id)),
  };
}
