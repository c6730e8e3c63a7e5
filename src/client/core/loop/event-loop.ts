import { equal, getIn, isTruthy, type Keyword, print } from "@model/data";
import { log } from "../errors/log";
import type { Topic, Transition } from "../routes/topics";
import { isTextThere } from "../state/accessors";
import { applyToState } from "../state/app-state";
import { setAt } from "../state/set-at";
import { component, type Dispatcher, type Errand, kept, type System } from "./components";
import { type Effects, runnerOf } from "./effects";
import { type AppEvent, event, type HandlerContext, handlerOf } from "./events";
import { guardEffects } from "./guards";
import { isRecorded, keptForm, recordedForm } from "./recorded-events";

/** Of each event that follows from the answer to a request. */
const errands = new WeakMap<AppEvent, Errand>();

/** The event as one that follows from an answer. A copy, since an event may be used again. */
export function onErrand(answer: AppEvent, errand: Errand | undefined): AppEvent {
  if (!errand) return answer;
  // Safe: the copy of an event is one.
  const copy = [...answer] as unknown as AppEvent;
  errands.set(copy, errand);
  return copy;
}

/** For an effect that answers later: dispatches what follows from it. */
export function answering(system: System): (answer: AppEvent) => void {
  const errand = system[":dispatcher"].errand ?? { asked: system[":app-state"].value };
  return (answer) => system.dispatch(onErrand(answer, errand));
}

/** Nobody is taken away from where they have gone meanwhile. */
function offeredIfLate(current: AppEvent, screen: Topic | undefined, now: Topic | undefined): AppEvent {
  if (!screen || current[0] !== ":transition" || equal(screen, now)) return current;
  // Safe: the payload that this event is declared with.
  const transition = current[1] as Transition;
  const goesOn = transition["force?"] || transition["init?"] || equal(transition.topic, now);
  return goesOn ? current : event(":transition/offer", transition);
}

/**
 * What an answer writes belongs into the draft in which it was asked for. Another one lacks the paragraph for it, so the
 * handler is asked what it would do there. That changes nothing, since handlers only return effects.
 */
function writesElsewhere(effects: Effects, { state, ...context }: HandlerContext): boolean {
  const { topic, document, edit, outbox } = context.asked;
  if (topic?.[0] !== ":drafts" || isTextThere(state, topic)) return false;
  if (effects["document-ops"]?.length) return true;
  if (!document) return false;
  try {
    // With the records as they are now: the answer may have brought some.
    const there = callHandler({ ...context, state: { ...state, topic, document, edit, outbox } });
    return Boolean(there["document-ops"]?.length);
  } catch {
    return false; // What fails there writes nothing, and here it has worked.
  }
}

type AfterEvent = (system: System) => void;
const afterEvents: AfterEvent[] = [];

/** Registers work that follows every event from a queue, such as sending the writer's edits. */
export function afterEachEvent(work: AfterEvent): void {
  afterEvents.push(work);
}

const afterAll: AfterEvent[] = [];

/** Registers work for the moment when no event waits any more. */
export function afterAllEvents(work: AfterEvent): void {
  afterAll.push(work);
}

/** Takes events from both queues and carries each out to its end, one at a time, in the task that queued it. */
export class EventLoop implements Dispatcher {
  private isOpen = false;
  private isRunning = false;
  /** From the first crash until the queues are empty; a second one then is the first one's consequence. */
  private isCrashing = false;
  private holdsServerEvents = false;
  private isDiverted: ((event: AppEvent) => boolean) | undefined;
  private leaving: Event | undefined;
  errand: Errand | undefined;

  constructor(
    private readonly system: System,
    private readonly findRunner = runnerOf,
  ) {
    system[":main-events"].onPut = this.drain;
    system[":server-events"].onPut = this.drain;
  }

  readonly dispatch = (queued: AppEvent): void =>
    this.system[":main-events"].put(onErrand(queued, this.errand));

  readonly dispatchLater = (queued: AppEvent): void => queueMicrotask(() => this.dispatch(queued));

  open(): void {
    this.isOpen = true;
    this.drain();
  }

  holdServerEvents(isHeld: boolean): void {
    this.holdsServerEvents = isHeld;
    this.drain();
  }

  divert(takes: ((event: AppEvent) => boolean) | undefined): void {
    this.isDiverted = takes;
  }

  /**
   * Once everybody has heard of this "pagehide", events wait until the page is shown again. Safari goes on running the
   * code of a page that has gone, for which `window` is the next page by then.
   */
  leaveWith(leaving: Event | undefined): void {
    this.leaving = leaving;
    this.drain();
  }

  private readonly drain = (): void => {
    const isGone = this.leaving?.eventPhase === 0;
    if (!this.isOpen || this.isRunning || isGone) return;
    this.isRunning = true;
    try {
      for (let next = this.take(); next; next = this.take()) {
        this.run(next);
        this.runAfterEvent();
      }
    } finally {
      this.isRunning = false;
      this.isCrashing = false;
    }
  };

  private take(): AppEvent | undefined {
    const main = this.system[":main-events"];
    const next = main.take() ?? (this.holdsServerEvents ? undefined : this.system[":server-events"].take());
    if (next) return next;
    for (const work of afterAll) {
      try {
        work(this.system);
      } catch (error) {
        // Whoever has dispatched an event, such as the queue for the disk, has nothing to do with it.
        this.system[":editor.system/error-tracker"].report(error, { context: "after-all-events" });
      }
    }
    return main.take();
  }

  private run(queued: AppEvent): void {
    if (this.isDiverted?.(queued)) return;
    const { system, errand: outer } = this;
    this.errand = errands.get(queued) ?? outer;
    const current = offeredIfLate(queued, this.errand?.asked.topic, system[":app-state"].value.topic);
    // Nobody waits for an offer.
    if (current !== queued) this.errand = undefined;
    if (isRecorded(current)) system[":editor.system/!breadcrumbs"].add(current);
    try {
      const context = this.contextOf(current);
      let effects = callHandler(context);
      const first = effects["dispatch-first"];
      if (first) for (const nested of first) this.run(nested);
      const guarded = first?.length ? { ...context, state: system[":app-state"].value } : context;
      if (this.errand && writesElsewhere(effects, guarded))
        effects = { dispatch: [event(":transition/answer", { topic: guarded.asked.topic!, then: current })] };
      effects = guardEffects(guarded, effects);
      this.runEffects(effects);
      // Whoever was taken along goes on waiting there.
      if (this.errand && current[0] === ":transition") this.errand.asked = system[":app-state"].value;
    } catch (error) {
      // Wherever the writer is now, they learn of it.
      this.errand = undefined;
      this.reportCrash(error, current);
    } finally {
      this.errand = outer;
    }
  }

  private contextOf(current: AppEvent): HandlerContext {
    const { system, errand } = this;
    const state = system[":app-state"].value;
    return {
      state,
      asked: errand?.asked ?? state,
      event: current,
      now: system.platform.now(),
      newId: system.platform.newId,
      text: system[":editor.system/translation"].text,
    };
  }

  private runEffects(effects: Effects): void {
    const { "document-ops": documentOps, "apply-ops": applyOps, "dispatch-after": after } = effects;
    if (documentOps) this.runEffect("document-ops", documentOps);
    if (applyOps) this.runEffect("apply-ops", applyOps);
    for (const key in effects) {
      if (!runByLoop.has(key)) this.runEffect(key, effects[key as keyof Effects]);
    }
    if (after) for (const nested of after) this.run(nested);
    this.runEffect("open-url", effects["open-url"]);
  }

  private runEffect(key: string, value: unknown): void {
    if (!isTruthy(value)) return;
    const runner = this.findRunner(key);
    if (runner) runner(value as never, this.system);
    else log.warn("editor.state.effects", "Unhandled effect", key);
  }

  private runAfterEvent(): void {
    for (const work of afterEvents) {
      try {
        work(this.system);
      } catch (error) {
        this.handleUnsendable(error);
      }
    }
  }

  private reportCrash(error: unknown, failed: AppEvent): void {
    const shown = recordedForm(keptForm(failed));
    const isRemote = failed[0] === ":bulk-apply-remote-ops" || Boolean(getIn(failed[1], [":remote?"]));
    const crashId = isRemote ? "event-crash--remote" : "event-crash";
    const message = messageOf(error);
    const { topic, outbox } = this.crashState();
    this.system[":editor.system/error-tracker"].report(error, {
      "app-state": { topic, outbox, "event-name": print(failed[0]) },
      event: print(shown),
    });
    // The crash screen or the way back to the desk failed itself: another round would never end.
    if (this.isCrashing) return;
    this.isCrashing = true;
    this.dispatch(
      event(":crashed", {
        "remote?": isRemote,
        "error-message": message || crashId,
        "crash-details": {
          "crash-id": crashId,
          "error-name": nameOfError(error),
          "error-message": message,
          event: shown,
        },
      }),
    );
  }

  /** The unsent edits can't be sent: they are put aside, so that the next event doesn't fail on them again. */
  private handleUnsendable(error: unknown): void {
    const message = "flush-buffer--crash";
    const { topic, outbox } = this.crashState();
    this.system[":editor.system/error-tracker"].report(error, {
      "app-state": { topic, outbox, "flush-crash?": true },
      "error-msg": message,
    });
    if (!this.isCrashing) {
      this.isCrashing = true;
      this.run(event(":crashed", { "error-message": message, "clean-wip?": true }));
    }
    const unsent = getIn(this.system[":app-state"].value, [":outbox"]);
    applyToState(this.system, [setAt([":outbox"], {}), setAt([":crashed-outbox"], unsent ?? null)]);
  }

  private crashState() {
    const state = this.system[":app-state"].value;
    return {
      topic: print(recordedForm(getIn(state, [":topic"]) as AppEvent)),
      outbox: print(state.outbox),
    };
  }
}

/** Effects that have their own place in the order; the others run as the handler's map lists them. */
const runByLoop: ReadonlySet<string> = new Set([
  "document-ops",
  "dispatch-first",
  "apply-ops",
  "dispatch-after",
  "open-url",
]);

function callHandler(context: HandlerContext): Effects {
  const [id, payload] = context.event;
  const handler = handlerOf(id as Keyword);
  if (!handler) {
    log.warn("editor.events.core", "Unhandled event", recordedForm(keptForm(context.event)));
    return {};
  }
  // Safe: an event carries the payload that its declaration asks for, see `event`.
  return handler(context, payload as never) ?? {};
}

/** Reading an error may fail as well, since anything can be thrown. */
function messageOf(error: unknown): string {
  try {
    return String((error as Error).message ?? "");
  } catch {
    return "message-crashed";
  }
}

function nameOfError(error: unknown): string | null {
  try {
    return String((error as Error).name);
  } catch {
    return null;
  }
}

component(":dispatcher", {
  uses: [
    ":main-events",
    ":server-events",
    ":app-state",
    ":path-cursors",
    ":editor.system/!breadcrumbs",
    ":editor.system/error-tracker",
    ":editor.system/storage",
    ":editor.system/translation",
  ],
  // What the effect runners need, in the builds that have it.
  after: [":analyzer", ":broadcast-channel", ":channel", ":editor.system/persist-buffer", ":session-id"],
  start(parts, { window }) {
    const loop = new EventLoop(parts as System);
    window.addEventListener("pagehide", (leaving) => loop.leaveWith(leaving), { capture: true });
    window.addEventListener("pageshow", () => loop.leaveWith(undefined), { capture: true });
    return loop;
  },
  resume: kept,
});
