import { changedKeys } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { State } from "../state/state";
import type { System } from "./components";
import { afterAllEvents } from "./event-loop";
import type { AppEvent } from "./events";

type Follower = (before: State, now: State) => readonly (AppEvent | false | null | undefined)[];

/**
 * Whenever no event waits any more, compares the state with the one of the last time, and dispatches what follows
 * from that. It sees every edit, whoever made it and by whatever way, before the page is drawn. It runs after
 * each key, so it must be quick, and must come to rest.
 */
export function followState(follow: Follower): void {
  const seen = new WeakMap<System, State>();
  afterAllEvents((system) => {
    const now = system[":app-state"].value;
    const before = seen.get(system);
    seen.set(system, now);
    if (!before || before === now) return;
    for (const each of follow(before, now)) if (each) system.dispatch(each);
  });
}

/** Those that came, went or differ. */
export const changedParagraphIds = (before: State, now: State): readonly ParagraphId[] =>
  changedKeys(before.document?.paragraphs, now.document?.paragraphs);
