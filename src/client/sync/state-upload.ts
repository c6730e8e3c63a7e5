import type { HttpFailure } from "@client/core/channels/backend-request";
import type { System } from "@client/core/loop/components";
import { effect, runnerOf } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { recordedForm, reportableState } from "@client/core/loop/recorded-events";
import { setAt } from "@client/core/state/set-at";
import type { Notice } from "@client/ui/overlays/notice-events";
import { encode, getIn, removeIn } from "@model/data";

declare module "@client/core/state/state" {
  interface EditState {
    readonly "report-status"?: ":running" | ":done" | ":error" | ":refused";
    readonly dev?: { readonly "upload-primed"?: boolean };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Sends the state with its unsent edits and the last events to the service, without anything secret. */
    readonly "upload-state"?: {
      readonly details?: object;
      readonly then?: AppEvent;
      readonly "on-error"?: AppEvent;
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":dev/upload-state-done": object;
    ":dev/upload-state-error": { readonly reply?: HttpFailure };
    /** Sends the client's state to the service, for the people who look after it. */
    ":dev/upload-state": { readonly "force?"?: boolean; readonly path?: string };
  }
}

/** Views put their own things into the state; a part that can't be written must not keep the rest back. */
function writable(value: unknown, depth: number): unknown {
  try {
    encode(value);
    return value;
  } catch {
    if (depth === 0 || typeof value !== "object" || value === null) return null;
    if (Array.isArray(value)) return value.map((item) => writable(item, depth - 1));
    return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, writable(item, depth - 1)]));
  }
}

/** The state and the last events, without anything secret, in a form that can be written. */
export function stateReport(system: System, details?: object): unknown {
  const state = reportableState(removeIn(system[":app-state"].value, [":edit", ":base-document"]));
  const breadcrumbs = system[":editor.system/!breadcrumbs"].events().map(recordedForm);
  return writable({ ...state, ...details, breadcrumbs }, 2);
}

effect("upload-state", ({ details, ...answers }, system) => {
  const params = stateReport(system, details);
  runnerOf("http")?.({ method: ":post", uri: "/debug/state", params, ...answers } as never, system);
});

const status = (set: ":running" | ":done" | ":error" | ":refused") => [
  setAt([":edit", ":report-status"], set),
];

/** Each takes the place of the one before. */
const tell = (notice: Notice) =>
  event(":notifications/show", { "notification-id": "state-upload", ...notice });

handle(":dev/upload-state", ({ state, text }, request) => {
  const { "force?": isForced, path } = request ?? {};
  const primed = [":edit", ":dev", ":upload-primed"] as const;
  if (!isForced && !getIn(state, primed))
    return { "apply-ops": [setAt(primed, true)], "error-tracker": { "error-msg": "crumbs" } };
  return {
    "apply-ops": status(":running"),
    dispatch: [tell({ kind: ":info", message: text("report/sending", "Sending report...") })],
    "upload-state": {
      details: { path },
      then: event(":dev/upload-state-done"),
      "on-error": event(":dev/upload-state-error", {}),
    },
  };
});

handle(":dev/upload-state-done", ({ text }) => ({
  "apply-ops": status(":done"),
  dispatch: [tell({ kind: ":info", message: text("report/sent", "Report sent."), "contact-support?": true })],
}));

handle(":dev/upload-state-error", ({ text }, { reply }) => ({
  "apply-ops": status(reply?.status ? ":refused" : ":error"),
  dispatch: [
    tell({
      kind: ":error",
      message: text("report/failed", "Error sending report."),
      "report?": true,
      "contact-support?": true,
    }),
  ],
}));
