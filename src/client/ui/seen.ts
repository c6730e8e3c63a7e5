import { type AppEvent, event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { getIn, setOf, ValueSet } from "@model/data";

declare module "@client/core/loop/events" {
  interface Events {
    /** Prompts, bubbles and banners that one has seen don't come again, on no device. */
    ":ui/mark-seen": { readonly item: unknown };
    ":ui/unmark-seen": { readonly item: unknown };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":ui/seen?": (item: unknown) => boolean;
    ":ui/seen-for-good": () => unknown;
    ":ui/dismissed-for-now": () => unknown;
  }
}

const seenPath = [":current-account", ":settings", ":dismissed"] as const;
const dismissedPath = [":desk/state", ":dismissed"] as const;

const members = (items: unknown): ValueSet<unknown> =>
  items instanceof ValueSet ? items : setOf(Array.isArray(items) ? items : []);

export const isSeen = (state: State, item: unknown): boolean =>
  [seenPath, dismissedPath].some((path) => members(getIn(state, path)).has(item));

query(":ui/seen-for-good", () => seenPath);
query(":ui/dismissed-for-now", () => dismissedPath);
query(":ui/seen?", (item) => ({
  inputs: [[":ui/seen-for-good"], [":ui/dismissed-for-now"]],
  derive: (...sets: unknown[]) => sets.some((set) => members(set).has(item)),
}));

const store = (items: ValueSet<unknown>): AppEvent => event(":settings/set", { p: [":dismissed"], v: items });

handle(":ui/mark-seen", ({ state }, { item }) => ({
  dispatch: [store(members(getIn(state, seenPath)).add(item))],
}));
handle(":ui/unmark-seen", ({ state }, { item }) => ({
  dispatch: [store(members(getIn(state, seenPath)).delete(item))],
}));
