import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { followEdits } from "@client/core/loop/guards";
import { onTopic } from "@client/core/routes/topics";
import { isUiToggled, openDraftId } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import { carryOver } from "@client/core/state/carried-state";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { keepOverReload } from "@client/core/window/over-reload";
import { equal } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { wordsIn } from "@model/journal/word-count";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";

/** Times are milliseconds since 1970. */
export type Sprint = {
  readonly "running?"?: boolean;
  /** The panel. */
  readonly "open?"?: boolean;
  /** A pause takes it away and going on brings a new one, so that the timers from before do nothing. */
  readonly "sprint-id"?: string | null;
  /** Also the end of the last pause. */
  readonly "started-at"?: number | null;
  /** Still to be written. */
  readonly words?: number | null;
  readonly "set-words"?: number | null;
  /** The document's count at the start; unknown while a long draft opens. */
  readonly "start-words"?: number | null;
  /** What co-writers have added since. */
  readonly "others-words"?: number;
  /** What was left at `started-at`, or at the pause. */
  readonly seconds?: number | null;
  readonly "set-seconds"?: number | null;
  readonly "paused-at"?: number | null;
  readonly "break-until"?: number | null;
  readonly "break-offer?"?: boolean | null;
  /** The pointer is over the page, which brings the counter out. */
  readonly "counter?"?: boolean;
};

type Timed = { readonly "sprint-id": string };
type LeftSprint = { readonly sprint: Sprint; readonly "draft-id": DraftId };
type Goal = { readonly words?: number | null; readonly seconds?: number | null };

declare module "@client/core/state/state" {
  interface EditState {
    readonly "target-mode"?: Sprint;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":target-mode": () => Sprint | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** With `set?` the time becomes the account's usual one. */
    ":target-mode/start": Goal & { readonly "set?"?: boolean };
    /** Ends focus mode too. */
    ":target-mode/stop": null;
    ":target-mode/check": Timed;
    ":target-mode/toggle-panel": { readonly "open?"?: boolean };
    ":target-mode/pause": null;
    /** Goes on with the rest, or starts a goal that was reached anew. */
    ":target-mode/resume": null;
    ":target-mode/take-break": { readonly seconds: number };
    ":target-mode/toggle-nag": null;
    /** It ran in this tab until the page was loaded anew. */
    ":target-mode/found": LeftSprint;
    /** Reminds a writer who has stopped typing. */
    ":target-mode/?prompt": Timed;
  }
}

const CHECK_MS = 3000;
const NAG_MS = 120_000;
const QUICK_SECONDS = 25 * 60;

export const noNagSetting = [":target-mode", ":no-nag?"] as const;
/** Offers goals and breaks of a few seconds. */
export const shortValuesFlag = ":target-mode/short-values?";

query(":target-mode", () => [":edit", ":target-mode"]);

const sprintOf = (state: State): Sprint => state.edit?.["target-mode"] ?? {};

const changed = (state: State, changes: Sprint): Effects => ({
  "apply-ops": [setAt([":edit", ":target-mode"], { ...sprintOf(state), ...changes })],
});

carryOver("target-mode");

// It counts the words of one draft.
onTopic(":drafts", {
  exit: ({ topic }, next) => ({
    "reset-ops": equal(next, topic) ? [] : [{ p: [":edit"], unset: ":target-mode" }],
  }),
});

const later = (milliseconds: number, delayed: AppEvent) => ({ event: delayed, "delay-ms": milliseconds });
const isCurrent = (state: State, timed: Timed): boolean =>
  sprintOf(state)["sprint-id"] === timed["sprint-id"];

function wordCount({ edit }: State): number | null {
  const analysis = edit?.analysis;
  return analysis?.["total-lines"] === undefined ? null : (analysis["word-count"] ?? 0);
}

export function secondsLeft(sprint: Sprint, now: number): number {
  const passed = sprint["paused-at"] ? 0 : Math.max(0, now - (sprint["started-at"] ?? now)) / 1000;
  return Math.max(0, (sprint.seconds ?? 0) - passed);
}

/** Timers stand still while a computer sleeps, so a long one would come late. */
const nextCheck = (timed: Timed, seconds?: number | null) =>
  later(Math.min(CHECK_MS, 1000 * (seconds || CHECK_MS)), event(":target-mode/check", timed));

/** Runs from now on, with timers for the goal as it stands after the changes. */
function run({ state, now, newId }: HandlerContext, changes: Sprint, ...also: readonly AppEvent[]): Effects {
  const timed = { "sprint-id": newId() };
  const { words, seconds } = { ...sprintOf(state), ...changes };
  const fresh = { "started-at": now, "paused-at": null, "break-until": null, "break-offer?": null };
  return {
    ...changed(state, { ...changes, ...timed, ...fresh, "running?": true, "open?": false }),
    dispatch: [
      ...(words || seconds ? [nextCheck(timed, seconds)] : []),
      ...(state["env-info"]?.["desktop?"] ? [later(NAG_MS, event(":target-mode/?prompt", timed))] : []),
      ...also,
    ],
  };
}

handle(":target-mode/start", (context, goal) => {
  const { state } = context;
  const words = goal?.words ?? null;
  const seconds = words ? null : (goal?.seconds ?? sprintOf(state)["set-seconds"] ?? null);
  const start = { words, "set-words": words, "start-words": words && wordCount(state), "others-words": 0 };
  const keep = event(":settings/set", { p: [":target-mode", ":default-seconds"], v: seconds });
  return {
    ...run(
      context,
      { ...start, seconds, "set-seconds": seconds },
      ...(goal?.["set?"] && seconds ? [keep] : []),
    ),
    metrics: [[`target-mode-started--${words ? "words" : "seconds"}`]],
  };
});

handle(":target-mode/found", (context, { sprint, "draft-id": draftId }) => {
  const { state, now } = context;
  if (openDraftId(state) !== draftId || sprintOf(state)["running?"]) return;
  if (sprint["paused-at"]) return changed(state, { ...sprint, "open?": false });
  const seconds = sprint.seconds && secondsLeft(sprint, now);
  return seconds === 0 ? undefined : run(context, { ...sprint, seconds });
});

keepOverReload(
  "kept-sprint",
  (state): LeftSprint | undefined => {
    const [sprint, draftId] = [sprintOf(state), openDraftId(state)];
    return sprint["running?"] && draftId ? { sprint, "draft-id": draftId } : undefined;
  },
  (left) => event(":target-mode/found", left),
);

handle(":target-mode/quick", () => ({ dispatch: [event(":target-mode/start", { seconds: QUICK_SECONDS })] }));

handle(":target-mode/stop", ({ state }) => {
  const idle = {
    "running?": false,
    words: 0,
    seconds: 0,
    "set-seconds": sprintOf(state)["set-seconds"] ?? null,
  };
  return {
    "apply-ops": [setAt([":edit", ":target-mode"], idle)],
    dispatch: [
      event(":focus-mode/toggle", { "turn-off?": true }),
      ...(isUiToggled(state, ":drunk-mode") ? [event(":drunk-mode/exit", {})] : []),
    ],
  };
});

followEdits(({ state }, operations) => {
  const { document } = state;
  const sprint = sprintOf(state);
  const { "set-words": goal, "start-words": start, "others-words": others = 0 } = sprint;
  const theirs = operations.filter(([, params]) => params["remote?"]);
  if (!document || !goal || typeof start !== "number" || !sprint["running?"] || theirs.length === 0) return;
  const added = wordsIn(applyDocumentOperations({ document }, theirs).document) - wordsIn(document);
  return added === 0 ? undefined : changed(state, { "others-words": others + added });
});

const reached = (now: number): Sprint => ({ "sprint-id": null, "paused-at": now, "break-offer?": true });

handle(":target-mode/check", ({ state, now }, timed) => {
  if (!isCurrent(state, timed)) return;
  const sprint = sprintOf(state);
  if (!sprint["set-words"]) {
    const seconds = secondsLeft(sprint, now);
    return seconds > 0
      ? { dispatch: [nextCheck(timed, seconds)] }
      : changed(state, { seconds: 0, ...reached(now) });
  }
  const again = { dispatch: [nextCheck(timed)] };
  const count = wordCount(state);
  if (count === null) return again;
  const start = sprint["start-words"] ?? count;
  const written = count - start - (sprint["others-words"] ?? 0);
  const words = (sprint["set-words"] ?? 0) - written;
  if (words <= 0) return changed(state, { words: 0, ...reached(now) });
  return { ...changed(state, { words, "start-words": start }), ...again };
});

handle(":target-mode/pause", ({ state, now }) => {
  const sprint = sprintOf(state);
  if (!sprint["running?"] || sprint["paused-at"] || sprint["set-words"]) return;
  return changed(state, {
    seconds: secondsLeft(sprint, now),
    "paused-at": now,
    "sprint-id": null,
    "open?": false,
  });
});

handle(":target-mode/resume", (context) => {
  const sprint = sprintOf(context.state);
  if (!sprint["paused-at"]) return;
  if (sprint.seconds) return run(context, {});
  return { dispatch: [event(":target-mode/start", { words: sprint["set-words"] })] };
});

handle(":target-mode/take-break", ({ state, now }, { seconds }) =>
  changed(state, { "paused-at": now, "break-until": now + 1000 * seconds, "break-offer?": null }),
);

handle(":target-mode/toggle-panel", ({ state }, asked) =>
  changed(state, { "open?": asked?.["open?"] ?? !sprintOf(state)["open?"] }),
);

const showCounter = (state: State, isShown: boolean): Effects | undefined =>
  sprintOf(state)["running?"] ? changed(state, { "counter?": isShown }) : undefined;

handle(":target-mode/toggle-counter", ({ state }, { "show?": isShown }) => showCounter(state, isShown));
handle(":target-mode/hide-counter", ({ state }) => showCounter(state, false));

handle(":target-mode/toggle-nag", () => ({ dispatch: [event(":settings/toggle", { path: noNagSetting })] }));

handle(":target-mode/?prompt", ({ state, now, text }, timed) => {
  if (!isCurrent(state, timed)) return;
  const quiet = now - (state.edit?.["last-typed-at"] ?? 0);
  const again = event(":target-mode/?prompt", timed);
  if (quiet < NAG_MS) return { dispatch: [later(NAG_MS - quiet, again)] };
  const nag = event(":notifications/flash", { message: text("keep-writing", "Keep writing...") });
  return { dispatch: [...(accountSetting(state, noNagSetting) ? [] : [nag]), later(NAG_MS, again)] };
});
