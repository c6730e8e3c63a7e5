import { type Dict, dict, lookup, type Path, put, setOf, type ValueSet } from "@model/data";
import { applyToState } from "../state/app-state";
import { setAt } from "../state/set-at";
import { type Components, component } from "./components";
import type { AppEvent } from "./events";

type Watchers = Dict<Path, ValueSet<AppEvent>>;

declare module "./components" {
  interface Components {
    readonly ":path-watchers": Watchers;
  }
}

declare module "../state/state" {
  interface EnvInfo {
    /** The events that follow a change of each place. */
    readonly "path-watchers"?: Watchers;
  }
}

const registered: (readonly [event: AppEvent, paths: readonly Path[]])[] = [];

/** Lets an event, such as the rebuilding of an index, follow every change at, above or below the paths. */
export const afterChangesOf = (paths: readonly Path[], follows: AppEvent): void =>
  void registered.push([follows, paths]);

/** Puts all that is registered by now into the state. */
export function registerIndexes(parts: Pick<Components, ":app-state" | ":path-cursors">): Watchers {
  let watchers: Watchers = dict();
  for (const [follows, paths] of registered)
    for (const path of paths)
      watchers = put(watchers, path, (lookup(watchers, path) ?? setOf<AppEvent>()).add(follows));
  applyToState(parts, [setAt([":env-info", ":path-watchers"], watchers)]);
  return watchers;
}

component(":path-watchers", { uses: [":app-state", ":path-cursors"], start: registerIndexes });
