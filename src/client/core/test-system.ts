import { breadcrumbRing } from "./errors/breadcrumbs";
import type { System } from "./loop/components";
import { runnerOf } from "./loop/effects";
import { EventLoop } from "./loop/event-loop";
import { eventQueue } from "./loop/event-queue";
import type { AppEvent } from "./loop/events";
import "./state/app-state";
import "./loop/dispatch-effects";
import type { Platform } from "./start/platform";
import type { State } from "./state/state";
import type { Question } from "./views/queries";
import { PathReferences, PathTree, type Reference } from "./views/references";
import { Subscriptions } from "./views/subscriptions";
import { openTranslation } from "./views/translation";

type Recorded = readonly [key: string, value: unknown];

type TestOptions = {
  readonly state?: State;
  /** Effects that really run, beside those that change the state and queue events. */
  readonly run?: readonly string[];
  /** Components and other objects of the page that the test brings. */
  readonly given?: Partial<System>;
  readonly now?: () => number;
  /** Takes failures of handlers; without it they reach whoever dispatched the event. */
  readonly onError?: (error: unknown, data?: unknown) => void;
};

const alwaysRun = ["apply-ops", "reset-ops", "document-ops", "dispatch"];

/**
 * The real event loop around a state, for tests of handlers and queries: import the feature, dispatch its events,
 * look at the state and at what it asked for. Timers are the global ones, so fake timers work.
 */
export function testSystem(options: TestOptions = {}) {
  const effects: Recorded[] = [];
  const run = new Set([...alwaysRun, ...(options.run ?? [])]);
  const breadcrumbs = breadcrumbRing(Number.POSITIVE_INFINITY);
  let ids = 0;
  const window = {
    setTimeout: (then: () => void, milliseconds?: number) => setTimeout(then, milliseconds),
  } as unknown as Platform["window"];
  const platform: Platform = {
    window,
    now: options.now ?? (() => Date.now()),
    newId: () => `00000000-0000-4000-8000-${String(++ids).padStart(12, "0")}`,
  };
  const system = {
    platform,
    ":main-events": eventQueue(),
    ":server-events": eventQueue(),
    ":app-state": { value: options.state ?? {} },
    ":path-cursors": new PathReferences(),
    ":derived-queries": new PathTree<Reference>(),
    ":editor.system/!breadcrumbs": breadcrumbs,
    ":editor.system/translation": openTranslation((text) => text),
    ":editor.system/error-tracker": {
      report(error: unknown, data?: unknown) {
        if (!options.onError) throw error;
        options.onError(error, data);
      },
      identify() {},
    },
    ...options.given,
    // Safe: handlers and the effects that run here use no other component, or the test gives it.
  } as unknown as System;
  const loop = new EventLoop(system, (key) =>
    run.has(key) ? runnerOf(key) : (value: unknown) => void effects.push([key, value]),
  );
  Object.assign(system, { ":dispatcher": loop, dispatch: loop.dispatch });
  loop.open();
  const subscriptions = new Subscriptions(system, platform);
  return {
    system,
    dispatch: (event: AppEvent) => loop.dispatch(event),
    get state(): State {
      return system[":app-state"].value;
    },
    /** The effects that were asked for and not run, in their order. */
    effects,
    /** The value that an effect was last asked for with. */
    effect: (key: string): unknown => effects.findLast(([asked]) => asked === key)?.[1],
    /** The events that ran, except for the frequent ones of the interface. */
    events: () => breadcrumbs.events(),
    /** The current answer of a query; build it with `question`. */
    ask: (question: Question): unknown => subscriptions.subscribe(question, { "no-fetch?": true }).get(),
    subscribe: (question: Question): Reference => subscriptions.subscribe(question),
  };
}
