// Code that comes while the client runs: the features behind a visitor's sign-in screens, and their late parts.

import { equal } from "@model/data";
import type { System } from "../loop/components";
import { runnerOf } from "../loop/effects";
import { onErrand } from "../loop/event-loop";
import { type AppEvent, handlerOf } from "../loop/events";
import { isQuestion, setAwaitsLateCode } from "../loop/late-code";
import { registerIndexes } from "../loop/path-watchers";
import { type Transition, topicMethod } from "../routes/topics";
import { signedInAccount } from "../state/account";
import { applyToState } from "../state/app-state";
import { setAt } from "../state/set-at";
import type { State } from "../state/state";
import { query } from "../views/queries";
import { holdKeys, MOST_MS, mustWait } from "../window/held-keys";
import { hearKeys } from "../window/key-order";
import { installPageListeners } from "../window/page-listeners";
import { isModifier } from "../window/waiting-keys";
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

function isUnknown([id, payload]: AppEvent): boolean {
  if (!handlerOf(id)) return true;
  // Safe: the payload that this event is declared with.
  return id === ":transition" && !topicMethod((payload as Transition).topic?.[0], "transition");
}

/** Keeps the events that must wait; the returned function starts what has come and gives them back in order. */
function keepEvents(system: System, mustWait: (next: AppEvent) => boolean): () => readonly AppEvent[] {
  const kept: AppEvent[] = [];
  system[":dispatcher"].divert((next) => {
    const waits = mustWait(next);
    if (waits) kept.push(next);
    return waits;
  });
  return () => {
    startAdded(system);
    registerIndexes(system);
    installPageListeners(system);
    system[":dispatcher"].divert(undefined);
    return kept;
  };
}

function handOn(system: System, events: readonly AppEvent[]): void {
  for (const each of events) system.dispatch(each);
}

/**
 * Keeps the events that need the features, and all from the moment of a login. The returned function takes
 * the features in; it calls `beforeEvents` when they have started and nothing has been handed on yet.
 */
export function awaitFeatures(system: System): (beforeEvents: () => void) => void {
  applyToState(system, [setAt(flag, true)]);
  const isSignedIn = () => Boolean(signedInAccount(system[":app-state"].value));
  const release = keepEvents(system, (next) => isSignedIn() || isUnknown(next));
  return (beforeEvents) => {
    const kept = release();
    beforeEvents();
    applyToState(system, [setAt(flag, false)]);
    handOn(system, kept);
  };
}

/** A click or a shortcut has asked for it, so it may open a field. */
function isByWriter({ event: cause }: Window): boolean {
  if (!(cause instanceof KeyboardEvent)) return cause?.type === "click";
  const { type, target, key, ctrlKey, metaKey, altKey } = cause;
  // Not what the target is by now: an Enter may have taken its field from the page.
  const isInText = target instanceof Element && target.closest("[contenteditable=true]") !== null;
  return type === "keydown" && (ctrlKey || metaKey || altKey || (key.length === 1 && !isInText));
}

/** Keeps the events that have no handler yet; the returned function takes the late code in. */
export function awaitLateCode(system: System): () => void {
  const { window } = system.platform;
  let releaseKeys: (() => void) | undefined;
  const asked = new Map<AppEvent, { readonly at: number; readonly from: State }>();
  const closed = new Set<AppEvent>();
  let wentOnAt = 0;
  const goOn = (pressed: Event) => {
    const isWaiting = pressed instanceof KeyboardEvent && (isModifier(pressed) || mustWait(pressed));
    if (pressed.isTrusted && !isWaiting) wentOnAt = pressed.timeStamp;
  };
  window.addEventListener("pointerdown", goOn, { capture: true });
  const hearNoMore = hearKeys("late-features", goOn);
  const release = keepEvents(system, (next) => {
    const waits = isUnknown(next);
    if (waits && isByWriter(window)) {
      const at = window.event?.timeStamp ?? 0;
      // What comes with a step to another screen is meant for that one.
      queueMicrotask(() => asked.set(next, { at, from: system[":app-state"].value }));
      releaseKeys = holdKeys(window, isQuestion(next[0]) ? () => closed.add(next) : undefined, MOST_MS);
    }
    return waits;
  });
  setAwaitsLateCode(true);
  return () => {
    const kept = release().filter((each) => !closed.has(each));
    // They may have been derived from a query that had no answer yet.
    system[":derived-queries"].children.clear();
    setAwaitsLateCode(false);
    window.removeEventListener("pointerdown", goOn, { capture: true });
    hearNoMore();
    for (const each of kept) {
      const { at, from } = asked.get(each) ?? {};
      const come = () => {
        if (!from || equal(from.topic, system[":app-state"].value.topic)) system.dispatch(each);
        // Nothing that was meant for a draft is for another one, and nobody is taken away from there.
        else if (!from.document) system.dispatch(onErrand(each, { asked: from }));
      };
      // Safe: this effect takes a function.
      if (at !== undefined && at < wentOnAt) runnerOf("behind-typing")?.(come as never, system);
      else come();
    }
    releaseKeys?.();
  };
}
