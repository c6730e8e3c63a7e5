// What hidden keys and the support panel ask for, in every account.

import { log } from "@client/core/errors/log";
import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { stateReport } from "@client/sync/state-upload";
import { encode } from "@model/data";

declare module "@client/core/state/state" {
  interface State {
    readonly dev?: DeveloperState;
  }
}

export interface DeveloperState {
  /** How often the console was asked for within a few seconds. */
  readonly "console-requests"?: number;
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Shows in the browser's console what a report would hold. */
    readonly inspect?: ":state" | ":breadcrumbs" | { readonly label: string; readonly value: unknown };
    readonly "download-state"?: true;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":dev/reset-console-count": null;
  }
}

effect("inspect", (what, system) => {
  if (what === ":breadcrumbs")
    log.info("editor.developer", "Last events", system[":editor.system/!breadcrumbs"].events());
  else if (what === ":state") log.info("editor.developer", "State", stateReport(system));
  else log.info("editor.developer", what.label, what.value);
});

effect("download-state", (_, system) => {
  const title = `state-${new Date(system.platform.now()).toISOString().slice(0, 19).replaceAll(":", "-")}`;
  const body = encode(stateReport(system));
  system.dispatch(event(":scripts/save-body", { title, ext: "json", format: ":json", body }));
});

handle(":dev/inspect", () => ({ inspect: ":state" }));
handle(":dev/inspect-breadcrumbs", () => ({ inspect: ":breadcrumbs" }));
handle(":dev/download-state", () => ({ "download-state": true }));

const REQUESTS = 5;
const FORGOTTEN_AFTER = 10_000;
const countPath = [":dev", ":console-requests"] as const;

// Nobody gets there by one wrong key.
handle(":dev/open-console", ({ state }, payload) => {
  const count = state.dev?.["console-requests"] ?? 0;
  if (!payload?.["force?"] && count < REQUESTS) {
    return {
      "apply-ops": [setAt(countPath, count + 1)],
      dispatch: [{ event: event(":dev/reset-console-count"), "delay-ms": FORGOTTEN_AFTER }],
    };
  }
  if (state["env-info"]?.["desktop?"]) return { "host/events": [[":console"]] };
  const message = "A page can't open the browser's console. Press F12, or Option+Command+J on a Mac.";
  return { dispatch: [event(":notifications/show", { kind: ":info", message })] };
});

handle(":dev/reset-console-count", () => ({ "apply-ops": [setAt(countPath, 0)] }));

const isAdmin = (state: State): boolean => Boolean(state["current-account"]?.["admin?"]);

// A page that is closed keeps its unsent edits.
handle(":dev/reload-app", ({ state }, payload) => {
  if (!payload?.["force?"] && !isAdmin(state)) return;
  return state["env-info"]?.["desktop?"]
    ? { "host/events": [[":refresh"]] }
    : { reload: { "same-page?": true } };
});

// A forced logout clears all but the unsent work, which waits for the writer's next login.
handle(":dev/reset-session", ({ state }) =>
  isAdmin(state)
    ? {
        dispatch: [
          event(":logout", { "force?": true }),
          { event: event(":login/hello", {}), "delay-ms": 500 },
        ],
      }
    : undefined,
);
