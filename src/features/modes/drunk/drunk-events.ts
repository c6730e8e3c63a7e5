import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { onTopic } from "@client/core/routes/topics";
import { isUiToggled } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { toText } from "@client/editing/scrolling/to-text";
import { isAiEnabled } from "@features/ai/enabled";

type DrunkMode = {
  /** The last strokes, oldest first. */
  readonly typed?: readonly string[];
  readonly "stroke-id"?: string;
  readonly "idle?"?: boolean;
  /** A key was blocked just now. */
  readonly "nop?"?: boolean;
  readonly "nop-id"?: string | null;
  readonly "nop-reason"?: ":deleted" | ":moved" | null;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly modes?: { readonly drunk?: DrunkMode | null };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":drunk-mode": () => DrunkMode | null | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":drunk-mode/idle": { readonly "stroke-id": string };
    ":drunk-mode/de-intercept": null;
    ":drunk-mode/clear-reason": { readonly "nop-id": string };
    ":drunk-mode/rights-changed": null;
  }
}

const path = [":edit", ":modes", ":drunk"] as const;
const flagPath = [":edit", ":ui", ":toggles", ":drunk-mode"] as const;
const SHOWN_STROKES = 9;
const live = ":ai.edits.mode/live";

query(":drunk-mode", () => path);

// It hides the text, which nobody expects of another draft.
onTopic(":drafts", { exit: () => ({ "reset-ops": [{ p: flagPath.slice(0, -1), unset: ":drunk-mode" }] }) });

const isOn = (state: State): boolean => isUiToggled(state, ":drunk-mode");
const modeOf = (state: State): DrunkMode => state.edit?.modes?.drunk ?? {};

const changed = (state: State, changes: DrunkMode): Effects =>
  isOn(state) ? { "apply-ops": [setAt(path, { ...modeOf(state), ...changes })] } : {};

handle(":drunk-mode/start", ({ state }) => {
  if (isOn(state) || state.edit?.["readonly?"]) return;
  return {
    "apply-ops": [setAt(path, { "idle?": true }), setAt(flagPath, true)],
    "dispatch-after": eventList(
      event(":target-mode/quick"),
      event(":notes/select", { id: null }),
      isAiEnabled(state) && event(":ai.edits/start", { "prompt-ids": [":typos"], mode: live }),
      // Behind another view no key would reach the text.
      toText(state, { "keep-scroll?": true }),
      event(":focus/last-paragraph"),
    ),
  };
});

// The flag goes off here: stopping the sprint would otherwise come back and make a second copy.
handle(":drunk-mode/exit", ({ state, text }, how) => {
  if (!isOn(state)) return;
  const description = text("drunk-mode/sober-edits", "Sober edits");
  return {
    "apply-ops": [setAt(path, null), setAt(flagPath, false)],
    "dispatch-after": eventList(
      isAiEnabled(state) &&
        event(":ai.edits/start-fork", { mode: live, description, "open-merge?": how?.["open-merge?"] }),
      event(":target-mode/stop"),
    ),
  };
});

afterChangesOf([[":edit", ":readonly?"]], event(":drunk-mode/rights-changed"));

handle(":drunk-mode/rights-changed", ({ state }) =>
  isOn(state) && state.edit?.["readonly?"] ? { dispatch: [event(":drunk-mode/exit", {})] } : undefined,
);

handle(":drunk-mode/stroke", ({ state, newId }, { i: stroke }) => {
  const id = { "stroke-id": newId() };
  const typed = [...(modeOf(state).typed ?? []), stroke].slice(-SHOWN_STROKES);
  return {
    ...changed(state, { ...id, typed, "idle?": false }),
    dispatch: [{ event: event(":drunk-mode/idle", id), "delay-ms": 800 }],
  };
});

handle(":drunk-mode/idle", ({ state }, { "stroke-id": id }) =>
  modeOf(state)["stroke-id"] === id ? changed(state, { "idle?": true }) : undefined,
);

handle(":drunk-mode/intercepted", ({ state, newId }, blocked) => {
  const id = { "nop-id": newId() };
  const reason = blocked?.reason ?? null;
  return {
    ...changed(state, { ...id, "idle?": true, "nop?": true, "nop-reason": reason }),
    dispatch: [
      { event: event(":drunk-mode/de-intercept"), "delay-ms": 64 },
      ...(reason ? [{ event: event(":drunk-mode/clear-reason", id), "delay-ms": 1600 }] : []),
    ],
  };
});

handle(":drunk-mode/de-intercept", ({ state }) => changed(state, { "nop?": false }));

handle(":drunk-mode/clear-reason", ({ state }, { "nop-id": id }) =>
  modeOf(state)["nop-id"] === id ? changed(state, { "nop-reason": null, "nop-id": null }) : undefined,
);
