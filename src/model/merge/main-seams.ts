// The main draft may have split a paragraph (locking pages does that too) or joined the next one to it. Where the
// branch's wording takes its place, the words that went across the seam would stand twice, or nowhere.
import { indexOfId, lookup, remembered } from "@model/data";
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

const wordsOf = (text: string): readonly string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

function withoutWords(words: readonly string[], taken: readonly string[]): readonly string[] {
  const left = new Map<string, number>();
  for (const word of taken) left.set(word, (left.get(word) ?? 0) + 1);
  return words.filter((word) => {
    const count = left.get(word) ?? 0;
    left.set(word, count - 1);
    return count <= 0;
  });
}

/** The same, where the text was reworded since: at least half of its words went across. */
function mostlyWentAcross(part: string, id: ParagraphId, whole: Document, cut: Document): boolean {
  const words = wordsOf(part);
  const went = withoutWords(wordsOf(textOf(whole, id)), wordsOf(textOf(cut, id)));
  return words.length > 0 && withoutWords(words, went).length <= words.length / 2;
}

// Both are asked for one paragraph many times in a row.

/** What the main draft split off the paragraph. */
export const splitOff = remembered(
  ({ base, main, branch }: Versions, id: ParagraphId): Order =>
    runsOnlyIn(main, base, id)[1].filter((half) => {
      const part = textOf(main, half);
      const isBare = !lookup(main.paragraphs, half)?.alts?.length && !placesIn(branch).homes.has(half);
      return isBare && (wentAcross(part, id, base, main) || mostlyWentAcross(part, id, base, main));
    }),
);

/** The same with the parentheticals that it put between them. */
function restOfSpeech(versions: Versions, id: ParagraphId): Order {
  const halves = splitOff(versions, id);
  const [, run] = runsOnlyIn(versions.main, versions.base, id);
  const rest = run.slice(0, run.findLastIndex((each) => halves.includes(each)) + 1);
  const isSpeech = orderParagraphs({ document: versions.main }, null, rest).every(isDialoguePart);
  return isSpeech ? rest : halves;
}

/** What the main draft joined to the paragraph, maybe after it had stood above that. */
export const joinedOn = remembered(
  ({ base, main, branch }: Versions, id: ParagraphId): Order =>
    runsOnlyIn(base, main, id)
      .flat()
      .filter((half) => {
        const part = textOf(base, half);
        const wasJoined = wentAcross(part, id, main, base) || mostlyWentAcross(part, id, main, base);
        return wasJoined && placesIn(branch).homes.has(half);
      }),
);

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
