// A visitor's sign-in screens run before the other features have come. Nothing else does.

import type { System } from "../loop/components";
import { type AppEvent, handlerOf } from "../loop/events";
import { watchPaths } from "../loop/path-watchers";
import { whenHandled } from "../loop/when-handled";
import { type Transition, topicMethod } from "../routes/topics";
import { applyToState } from "../state/app-state";
import type { State } from "../state/state";
import { query } from "../views/queries";
import { installPageListeners } from "../window/page-listeners";
import { startAdded } from "./start-system";

declare module "../state/state" {
  interface EnvInfo {
    readonly "awaits-features?"?: boolean;
  }
}

declare module "../views/queries" {
  interface Queries {
    ":system/awaits-features?": () => boolean | undefined;
  }
}

const flag = [":env-info", ":awaits-features?"] as const;

query(":system/awaits-features?", () => flag);

function needsFeatures([id, payload]: AppEvent, state: State): boolean {
  if (state["current-account"] || !handlerOf(id)) return true;
  // Safe: the payload that this event is declared with.
  return id === ":transition" && !topicMethod((payload as Transition).topic?.[0], "transition");
}

/** Keeps the events that need the features; the returned function starts what they brought and hands these on. */
export function awaitFeatures(system: System): () => void {
  const kept: AppEvent[] = [];
  applyToState(system, [{ p: flag, set: true }]);
  system[":dispatcher"].divert((next) => {
    const mustWait = needsFeatures(next, system[":app-state"].value);
    if (mustWait) kept.push(next);
    return mustWait;
  });
  return () => {
    startAdded(system);
    watchPaths(system);
    installPageListeners(system);
    system[":dispatcher"].divert(undefined);
    applyToState(system, [{ p: flag, set: false }]);
    for (const each of whenHandled(...kept)) system.dispatch(each);
  };
}
