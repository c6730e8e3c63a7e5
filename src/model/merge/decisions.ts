import { type Dict, lookup } from "@model/data";
import type { ChangeKind } from "@model/diff/diff-info";
import type { ParagraphId } from "@model/document/rich-text";
import type { BranchChanges } from "./changes";

/**
 * `:keep` takes the branch's change and `:drop` discards it. With `:alt` the branch's text becomes an alternate,
 * with `:alt-master` the main draft's does.
 */
export const mergeActions = [":keep", ":drop", ":alt", ":alt-master"] as const;
export type MergeAction = (typeof mergeActions)[number];

export type DecisionKey = readonly [ParagraphId, ChangeKind];
export type Decision = { readonly action?: MergeAction | null; readonly "change-id"?: number | null };
export type Decisions = Dict<DecisionKey, Decision>;

/** For all that nobody has decided. */
export type Strategy = { readonly conflicts: MergeAction; readonly changes: ":accept" | ":drop" };

export function strategyOf(changes: Strategy["changes"], keepsAlternates: boolean): Strategy {
  if (changes === ":drop") return { changes, conflicts: keepsAlternates ? ":alt" : ":drop" };
  return { changes, conflicts: keepsAlternates ? ":alt-master" : ":keep" };
}

export const takesBranch = (action: MergeAction | undefined): boolean =>
  action === ":keep" || action === ":alt-master";

/** Whether the branch's words are there after the merge, be it as an alternate. */
export const keepsWording = (action: MergeAction | undefined): boolean =>
  takesBranch(action) || action === ":alt";

/**
 * Whether a paragraph goes where the branch has put it. When it was reworded as well and went with others, as a line
 * does with its scene, the decision about it is one about its words.
 */
export function takesPlace(
  { kinds, edited, passages }: Pick<BranchChanges, "kinds" | "edited" | "passages">,
  actions: ReadonlyMap<ParagraphId, MergeAction>,
  id: ParagraphId,
): boolean {
  const passage = edited.has(id) ? (passages.get(id) ?? []) : [];
  const leader = passage.find((each) => !edited.has(each)) ?? passage[0] ?? id;
  return kinds.get(id) === ":move" && takesBranch(actions.get(leader));
}

/**
 * Whether a paragraph can be decided apart from the rest of its hunk. Text that went from one to another can't, nor can
 * what moved as one, but for the words that were changed in it.
 */
export const isSeparable = (
  { kinds, edited, groups }: Pick<BranchChanges, "kinds" | "edited" | "groups">,
  id: ParagraphId,
): boolean => !groups.has(id) && (kinds.get(id) !== ":move" || edited.has(id));

export function decidedAction(
  { kinds }: Pick<BranchChanges, "kinds">,
  decisions: Decisions | undefined,
  id: ParagraphId,
): MergeAction | undefined {
  const kind = kinds.get(id);
  return (kind && lookup(decisions, [id, kind])?.action) ?? undefined;
}

/** The one action for each changed paragraph. */
export function settledActions(
  changes: BranchChanges,
  decisions: Decisions,
  strategy: Strategy,
): ReadonlyMap<ParagraphId, MergeAction> {
  const actions = new Map<ParagraphId, MergeAction>();

  function fallback(id: ParagraphId): MergeAction {
    if (changes.conflicts.has(id)) return strategy.conflicts;
    const leader = changes.leaders.get(id);
    const isTaken = strategy.changes === ":accept" || changes.containers.has(id);
    const follows = leader ? takesBranch(settle(leader)) : isTaken;
    return follows ? ":keep" : ":drop";
  }

  /** A wording that can't become an alternate stays in the text. */
  function withPlace(action: MergeAction, id: ParagraphId, group: readonly ParagraphId[]): MergeAction {
    const isRemoved = changes.kinds.get(id) === ":remove";
    if (action === ":alt-master" && isRemoved && changes.contested.has(id)) return ":drop";
    const returns = (each: ParagraphId) =>
      changes.contested.has(each) && changes.kinds.get(each) !== ":remove";
    return action === ":alt" && group.some(returns) ? ":alt-master" : action;
  }

  function settle(id: ParagraphId): MergeAction {
    if (actions.has(id)) return actions.get(id)!;
    const group = changes.groups.get(id) ?? [id];
    // Paragraphs may point to each other.
    for (const member of group) actions.set(member, ":keep");
    const decided = group.map((member) => decidedAction(changes, decisions, member));
    const hasConflict = group.some((member) => changes.conflicts.has(member));
    const own = group.map((member, k) => {
      const action =
        decided[k] ?? decided.find(Boolean) ?? (hasConflict ? strategy.conflicts : fallback(member));
      return withPlace(action, member, group);
    });
    // Taking one half of a split or a join would lose or double the text that went between them.
    const isWhole = own.every(takesBranch);
    for (const [k, member] of group.entries()) {
      const stands = (isWhole || own[k] === ":alt") && !changes.spared.has(member);
      // Main's wording then stays in the text, and the branch's beside it.
      const other = own[k] === ":alt-master" && !changes.spared.has(member) ? ":alt" : ":drop";
      actions.set(member, stands ? own[k]! : other);
    }
    return actions.get(id)!;
  }

  for (const id of changes.kinds.keys()) settle(id);
  return actions;
}

/** What the main draft has deleted and nobody has decided on, where the strategy brings it back in the branch's wording. */
export const returningIds = (
  changes: BranchChanges,
  decisions: Decisions,
  strategy: Strategy,
): readonly ParagraphId[] => {
  const actions = settledActions(changes, decisions, strategy);
  return [...changes.contested].filter(
    (id) =>
      changes.kinds.get(id) !== ":remove" &&
      !decidedAction(changes, decisions, id) &&
      takesBranch(actions.get(id)),
  );
};
