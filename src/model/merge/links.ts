// What joins a card to its line, its note and its act goes with whatever it leads to.
import { entries, equal, indexOfId, keys, lookup } from "@model/data";
import { handedFields, handedFrom } from "@model/diff/handed-names";
import { beatLinksOf } from "@model/document/beat-links";
import { reachOf, SCENE_REACH } from "@model/document/element-kinds";
import type { Document, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { BranchChanges, Versions } from "./changes";
import { type MergeAction, takesBranch, takesPlace } from "./decisions";

type Paragraphs = Map<ParagraphId, Paragraph>;

const links = ["beat-id", "note-id", "card-id"] as const;

/** Cards that both drafts have made of the same lines. Of those of the branch, on which nobody has written, none is missed. */
export function doubledCards({ main, branch }: Versions): readonly ParagraphId[] {
  return [...beatLinksOf(branch).links].flatMap(([id, line]) => {
    const theirs = lookup(main.paragraphs, line)?.["beat-id"];
    const isDoubled = theirs && lookup(main.paragraphs, theirs)?.id && !lookup(branch.paragraphs, theirs)?.id;
    const card = isDoubled && lookup(branch.paragraphs, id);
    if (!card || lookup(main.paragraphs, id)) return [];
    const { id: _, kind: __, title, content, "act-name": ___, ...more } = card;
    const name = lookup(branch.paragraphs, line)?.content?.t ?? "";
    const isNamed = title?.t && title.t.toLowerCase() !== name.toLowerCase();
    return isNamed || content?.t || Object.values(more).some((value) => value !== null) ? [] : [id];
  });
}

/** The branch can't take away a link to what only the main draft has, or what it was to remove and stays. */
export function keepLinks(
  paragraphs: Paragraphs,
  { main, branch }: Versions,
  standing: ReadonlySet<ParagraphId>,
): void {
  for (const [id, paragraph] of paragraphs) {
    const theirs = lookup(main.paragraphs, id);
    for (const field of theirs === paragraph ? [] : links) {
      const target = theirs?.[field];
      if (target && standing.has(target) && !lookup(branch.paragraphs, target)?.id)
        paragraphs.set(id, { ...paragraphs.get(id)!, [field]: target });
    }
  }
}

/**
 * When the first card of an act or sequence leaves, the next one gets the name. Where that is discarded, it gets none. Of
 * two scenes that changed places, either may count as the one that moved.
 */
export function keepNames(
  paragraphs: Paragraphs,
  { base, main, branch }: Versions,
  changes: BranchChanges,
  actions: ReadonlyMap<ParagraphId, MergeAction>,
): void {
  const { kinds } = changes;
  const hasLeft = (id: ParagraphId) => kinds.get(id) === ":move" || kinds.get(id) === ":remove";
  const isTaken = (id: ParagraphId) =>
    kinds.get(id) === ":move" ? takesPlace(changes, actions, id) : takesBranch(actions.get(id));
  const stayed = new Set([...kinds.keys()].filter((id) => hasLeft(id) && !isTaken(id)));
  const passing = [...stayed].filter(
    (id) => kinds.get(id) === ":move" && reachOf(lookup(base.paragraphs, id)?.kind) >= SCENE_REACH,
  );
  const { links } = beatLinksOf(base);
  const isBefore = ({ "paragraph-order": order }: Document, id: ParagraphId, other: ParagraphId) =>
    indexOfId(order, id) < indexOfId(order, other);
  function hasStayed(card: ParagraphId): boolean {
    const heading = links.get(card) ?? card;
    return hasLeft(card) || hasLeft(heading)
      ? stayed.has(card) || stayed.has(heading)
      : passing.some((id) => isBefore(base, id, heading) !== isBefore(branch, id, heading));
  }
  const drafts = [
    [branch, main],
    [main, branch],
  ] as const;
  for (const field of handedFields) {
    const nameIn = (document: Document, card: ParagraphId) =>
      lookup(document.paragraphs, card)?.[field] ?? null;
    const put = (card: ParagraphId, name: unknown) => {
      const paragraph = paragraphs.get(card);
      if (paragraph) paragraphs.set(card, { ...paragraph, [field]: name });
    };
    const named = [...keys(base.paragraphs)].filter((id) => nameIn(base, id));
    for (const id of named) {
      const cards = handedFrom(base, branch, id, field);
      const isDiscarded = cards.some(hasStayed);
      if (isDiscarded) for (const card of cards) put(card, nameIn(main, card));
      // Whoever gets the name gets the new one, if the other draft has renamed the act.
      for (const [own, other] of isDiscarded ? [] : drafts) {
        const [, ...heirs] = handedFrom(base, own, id, field);
        const name = nameIn(other, id);
        if (heirs.length === 0 || !name || named.some((each) => equal(nameIn(base, each), name))) continue;
        // The card may have got the name of another act already.
        if (equal(paragraphs.get(id)?.[field] ?? null, name)) put(id, nameIn(own, id));
        const isRenamed = (heir: ParagraphId) => own === main && !equal(nameIn(main, heir), nameIn(base, id));
        for (const heir of heirs) if (!isRenamed(heir)) put(heir, name);
      }
    }
    // An act that began where a discarded move had led begins there no more.
    for (const [id, card] of entries(branch.paragraphs))
      if (card[field] && !nameIn(base, id) && hasStayed(id)) put(id, nameIn(main, id));
    // What the main draft has called an act since stays when the copy has removed its first card.
    const cards = [...beatLinksOf(main).links.keys()];
    for (const [k, id] of cards.entries()) {
      const name = nameIn(main, id);
      if (!name || paragraphs.has(id) || equal(name, nameIn(base, id))) continue;
      const heir = cards.slice(k + 1).find((each) => nameIn(main, each) || paragraphs.has(each));
      if (heir && !nameIn(main, heir)) put(heir, name);
    }
  }
}
