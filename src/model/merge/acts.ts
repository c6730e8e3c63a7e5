// Where acts and sequences begin after a merge. Only the name on their first card tells that, so it is worked out anew, from
// the act into which each card was put.
import { equal, indexOfId, lookup, putAll } from "@model/data";
import { handedFields } from "@model/diff/handed-names";
import { beatLinksOf } from "@model/document/beat-links";
import { reachOf, SCENE_REACH } from "@model/document/element-kinds";
import type { Document, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { startsAct } from "@model/outline/cards";
import type { BranchChanges, Versions } from "./changes";
import { type MergeAction, takesPlace } from "./decisions";

type NameField = (typeof handedFields)[number];
type Act = { readonly first: ParagraphId; readonly name: unknown; readonly cards: ParagraphId[] };

/** Cards before the first name are in none, and a sequence ends with its act. */
function actsIn(document: Document, field: NameField): readonly Act[] {
  const acts: Act[] = [];
  let open: Act | undefined;
  for (const id of beatLinksOf(document).links.keys()) {
    const card = lookup(document.paragraphs, id);
    if (startsAct(card)) open = undefined;
    const name = card?.[field] ?? null;
    if (name !== null) {
      open = { first: id, name, cards: [] };
      acts.push(open);
    }
    open?.cards.push(id);
  }
  return acts;
}

/** How an act is known again, the surest sign first. */
const signs: readonly ((now: Act, before: Act) => boolean)[] = [
  (now, before) => now.first === before.first && equal(now.name, before.name),
  (now, before) => equal(now.name, before.name),
  (now, before) => now.first === before.first,
  (now, before) => before.cards.includes(now.first),
];

/** The acts of a version by a key that they have in all three, and that key by each of their cards. */
function knownActs(document: Document, before: readonly Act[], field: NameField) {
  const acts = actsIn(document, field);
  const keys = new Map<Act, string>();
  const left = new Set(before);
  for (const isSame of signs)
    for (const act of acts) {
      const old = keys.has(act) ? undefined : [...left].find((each) => isSame(act, each));
      if (!old) continue;
      keys.set(act, old.first);
      left.delete(old);
    }
  const keyOf = (act: Act) => keys.get(act) ?? `new ${act.first}`;
  return {
    names: new Map(acts.map((act) => [keyOf(act), act.name])),
    /** The first cards of those that the base doesn't have. */
    begun: new Map(acts.flatMap((act) => (keys.has(act) ? [] : [[keyOf(act), act.first] as const]))),
    byCard: new Map(acts.flatMap((act) => act.cards.map((card) => [card, keyOf(act)] as const))),
  };
}

/** Neighbouring cards of one act, and how many of them are where they were. */
type Run = { readonly act: string; readonly first: ParagraphId; stayed: number };

export function withActs(
  merged: Document,
  { base, main, branch, "partial?": isPartial }: Versions,
  changes: BranchChanges,
  actions: ReadonlyMap<ParagraphId, MergeAction>,
): Document {
  const { links } = beatLinksOf(merged);
  const [inMain, inBranch] = [beatLinksOf(main).links, beatLinksOf(branch).links];
  const isMoved = (id: ParagraphId) => changes.kinds.get(id) === ":move";
  const stayed = [...changes.kinds.keys()].filter((id) => {
    const isScene = reachOf(lookup(base.paragraphs, id)?.kind) >= SCENE_REACH;
    return isScene && isMoved(id) && !takesPlace(changes, actions, id);
  });
  const isBefore = ({ "paragraph-order": order }: Document, id: ParagraphId, other: ParagraphId) =>
    indexOfId(order, id) < indexOfId(order, other);
  /** Of two scenes that changed places, either may count as the one that moved. */
  const wasPassed = (heading: ParagraphId) =>
    stayed.some((id) => isBefore(base, id, heading) !== isBefore(branch, id, heading));

  const isTaken = (heading: ParagraphId) =>
    isMoved(heading) ? takesPlace(changes, actions, heading) : !wasPassed(heading);

  /** What each card of the outline has there after the merge. */
  function namesFor(field: NameField): (card: ParagraphId) => unknown {
    const before = actsIn(base, field);
    const [old, theirs, own] = [
      knownActs(base, before, field),
      knownActs(main, before, field),
      knownActs(branch, before, field),
    ];
    function actOf(card: ParagraphId, heading: ParagraphId): string | undefined {
      const [was, ofMain, ofBranch] = [old, theirs, own].map(({ byCard }) => byCard.get(card));
      if (!inMain.has(card)) return ofBranch;
      if (!inBranch.has(card) || ofBranch === was) return ofMain;
      // A new act is there if it is where it began.
      const first = own.begun.get(ofBranch ?? "");
      if (first && !(links.has(first) && isTaken(inBranch.get(first)!))) return ofMain;
      return isTaken(heading) && (isMoved(heading) || ofMain === was || isPartial) ? ofBranch : ofMain;
    }
    const runs: Run[] = [];
    let last: string | undefined;
    for (const [card, heading] of links) {
      const act = actOf(card, heading);
      if (act && act !== last) runs.push({ act, first: card, stayed: 0 });
      last = act;
      const isOld = act && [old, theirs].every(({ byCard }) => byCard.get(card) === act);
      if (isOld && !(isMoved(heading) && isTaken(heading))) runs.at(-1)!.stayed++;
    }
    // An act of which only a part has moved stays with the rest.
    const begins = new Map<string, Run>();
    for (const run of runs) if (run.stayed > (begins.get(run.act)?.stayed ?? -1)) begins.set(run.act, run);
    const names = new Map<ParagraphId, unknown>();
    for (const { act, first } of begins.values()) {
      const [was, ofMain, ofBranch] = [old, theirs, own].map((each) => each.names.get(act));
      const isOfMain = ofMain !== undefined && !equal(ofMain, was);
      names.set(first, isOfMain ? ofMain : (ofBranch ?? ofMain));
    }
    // In the inbox it keeps what it has taken there.
    return (card) =>
      links.has(card)
        ? names.get(card)
        : lookup((inMain.has(card) ? branch : main).paragraphs, card)?.[field];
  }

  const names = handedFields.map((field) => [field, namesFor(field)] as const);
  const changed = (merged.outline?.beats ?? []).flatMap((id): (readonly [ParagraphId, Paragraph])[] => {
    const card = lookup(merged.paragraphs, id);
    const differing = names
      .map(([field, nameOf]) => [field, nameOf(id) ?? null] as const)
      .filter(([field, name]) => !equal(card?.[field] ?? null, name));
    return card && differing.length > 0 ? [[id, { ...card, ...Object.fromEntries(differing) }]] : [];
  });
  return changed.length > 0 ? { ...merged, paragraphs: putAll(merged.paragraphs, changed) } : merged;
}
