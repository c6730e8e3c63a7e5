// What is typed at one place changes again before the service has answered for the last change.
import type { Action, MutationId } from "./mutations";

type Merging = {
  /** One action that does what both do, the later one last. */
  readonly merge: (earlier: Action, later: Action) => Action;
  /** What is left of an action once another is done; nothing when that did it all. */
  readonly without: (kept: Action, done: Action) => Action | null;
};

const merging = new Map<string, Merging>();

/** For an action that changes several values at one place, each of which may wait. Others replace each other. */
export const mergeUnsent = (id: MutationId, rules: Merging): void => void merging.set(id, rules);

export const isMerging = ([id]: Action): boolean => merging.has(id);

export const mergedAction = (earlier: Action, later: Action): Action =>
  merging.get(later[0])?.merge(earlier, later) ?? later;

export function withoutDone(kept: Action, done: Action): Action | null {
  const without = merging.get(kept[0])?.without;
  return without ? without(kept, done) : kept;
}
