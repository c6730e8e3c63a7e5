// Where one script stands: the change-status modal, a card dropped on the board, and the history.

import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import {
  changeScriptOps,
  editedScriptId,
  findScript,
  type ScriptId,
} from "@client/core/records/script-records";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, equal, type Keyword, lookup } from "@model/data";
import type { PlainDate } from "@model/document/dates";
import { type CurrentStatus, findStatus, type StatusChange } from "@model/statuses/statuses";
import { statusesOfScript } from "./queries";

type Of = { readonly "script-id": ScriptId };
type Values = CurrentStatus & { readonly message?: string };
type Changed = Values & { readonly "assigned-from"?: readonly string[] };
type Told = Of & { readonly "current-status": CurrentStatus | null };
type History = { readonly changes?: readonly StatusChange[]; readonly "remote/error"?: boolean };

export type EditedStatus = Of & {
  readonly values: Values;
  /** The values that the dialog began with. Only what differs from them is sent. */
  readonly shown: CurrentStatus;
  readonly "assign-picker-open?"?: boolean;
};

declare module "@client/core/state/state" {
  interface State {
    readonly "scripts/status-history"?: Dict<ScriptId, History>;
  }
  interface EditState {
    readonly "script-status"?: EditedStatus | null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    /** The service adds and takes off only the people that differ from those of the beginning. */
    ":scripts/set-status": (status: Of & Changed) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Without an id it is for the open script. */
    ":script-status/open": Partial<Of>;
    ":script-status/close": null;
    ":script-status/toggle-assign-picker": null;
    ":script-status/toggle-assignee": { readonly "user-id": string };
    ":script-status/set-deadline": { readonly date?: PlainDate | null };
    ":script-status/set-value":
      | { readonly key: ":step"; readonly value: Keyword | null }
      | { readonly key: ":message"; readonly value: string };
    /** With a script it changes only that one's step; else it confirms the modal. */
    ":scripts/set-status": Partial<Of> & { readonly "status-id"?: Keyword | null };
    ":scripts/status-changed": Partial<Told> & { readonly "close?"?: boolean };
    /** Has the status as it was before. */
    ":scripts/set-status-failed": Told & { readonly "mutation/error"?: string | null };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":scripts/edited-status": () => EditedStatus | null | undefined;
    /** The newest change first. */
    ":scripts/status-history": (id: ScriptId) => History | undefined;
  }
}

const editedPath = [":edit", ":script-status"] as const;

pathQueries({ ":scripts/edited-status": editedPath });

query(":scripts/status-history", (id) => ({
  remote: question(":scripts/status-history", id),
  path: [":scripts/status-history", id],
  "max-age": minutes(1),
}));

const close = event(":script-status/close");

handle(":script-status/open", ({ state }, payload) => {
  const id = payload?.["script-id"] ?? editedScriptId(state);
  const script = id && findScript(state, id);
  if (!id || !script) return;
  const current = script["current-status"];
  const statuses = statusesOfScript(state["desk/state"]?.statuses?.projects, script);
  const step = findStatus(statuses, ":script", current?.step)?.status ?? null;
  const shown = { ...current, step };
  const edited: EditedStatus = { "script-id": id, values: shown, shown };
  return {
    "apply-ops": [setAt(editedPath, edited)],
    dispatch: [event(":main-modal/open", { component: ":change-script-status", "shadow-event": close })],
  };
});

handle(":script-status/close", () => ({
  "apply-ops": [setAt(editedPath, null)],
  "dispatch-first": [event(":main-modal/close", { component: ":change-script-status" })],
}));

function changeValues(state: State, changes: Values): Effects | undefined {
  const edited = state.edit?.["script-status"];
  if (!edited) return undefined;
  return { "apply-ops": [setAt([...editedPath, ":values"], { ...edited.values, ...changes })] };
}

handle(":script-status/toggle-assign-picker", ({ state }) => {
  const edited = state.edit?.["script-status"];
  if (!edited) return;
  return {
    "apply-ops": [setAt([...editedPath, ":assign-picker-open?"], !edited["assign-picker-open?"])],
  };
});

handle(":script-status/toggle-assignee", ({ state }, { "user-id": id }) => {
  const before = state.edit?.["script-status"]?.values.assigned ?? [];
  return changeValues(state, {
    assigned: before.includes(id) ? before.filter((other) => other !== id) : [...before, id],
  });
});

handle(":script-status/set-deadline", ({ state }, payload) => {
  const date = payload?.date;
  return changeValues(state, {
    deadline: date ? { year: date.year, month: date.month, day: date.day } : null,
  });
});

handle(":script-status/set-value", ({ state }, change) =>
  changeValues(state, change.key === ":step" ? { step: change.value } : { message: change.value }),
);

/** Others may have changed the status since: what the writer left alone stays theirs, also each of the people. */
function changedValues({ values, shown }: EditedStatus): Changed {
  const { assigned = [], deadline = null, step = null, message } = values;
  const from = shown.assigned ?? [];
  return {
    ...(step !== (shown.step ?? null) && { step }),
    ...(!equal(deadline, shown.deadline ?? null) && { deadline }),
    ...(!equal(assigned, from) && { assigned, "assigned-from": from }),
    ...(message !== undefined && { message }),
  };
}

const savesOf = (id: ScriptId) => [":scripts", id, ":current-status"] as const;

/** The card moves at once; deadline and assignees stay. */
function moveCard(state: State, id: ScriptId, step: Keyword | null): Effects | undefined {
  const before = findScript(state, id)?.["current-status"] ?? null;
  if ((before?.step ?? null) === step) return undefined;
  const moved = { ...before, step };
  return {
    "apply-ops": changeScriptOps(state, id, { "current-status": moved }),
    mutate: [
      {
        action: action(":scripts/set-status", { "script-id": id, step }),
        key: savesOf(id),
        queue: savesOf(id),
        then: event(":scripts/status-changed", {}),
        "on-error": event(":scripts/set-status-failed", { "script-id": id, "current-status": before }),
      },
    ],
  };
}

const FAILED = ["status/set-failed", "The status could not be changed."] as const;

handle(":scripts/set-status", ({ state, text }, payload) => {
  if (payload?.["script-id"]) return moveCard(state, payload["script-id"], payload["status-id"] ?? null);
  const edited = state.edit?.["script-status"];
  if (!edited || lookup(state["mutation-queues"], savesOf(edited["script-id"]))) return undefined;
  return {
    mutate: [
      {
        action: action(":scripts/set-status", {
          "script-id": edited["script-id"],
          ...changedValues(edited),
        }),
        queue: savesOf(edited["script-id"]),
        then: event(":scripts/status-changed", { "close?": true }),
        "closes-dialog?": true,
        "error-notice": { "default-message": text(...FAILED) },
      },
    ],
  };
});

handle(":scripts/status-changed", ({ state }, told) => {
  const id = told?.["script-id"];
  if (!id) return;
  // The card has been moved on since; the answer to that will follow.
  const isBehind = lookup(state["mutation-queues"], savesOf(id)) !== undefined;
  const hasHistory = lookup(state["scripts/status-history"], id) !== undefined;
  return {
    "apply-ops": isBehind ? [] : changeScriptOps(state, id, { "current-status": told["current-status"] }),
    subscribe: hasHistory && [{ route: question(":scripts/status-history", id), "force?": true }],
    // The dialog may be open for another script since.
    dispatch: told["close?"] && state.edit?.["script-status"]?.["script-id"] === id ? [close] : [],
  };
});

handle(":scripts/set-status-failed", ({ state, text }, { "script-id": id, ...failure }) => {
  const now = findScript(state, id)?.["current-status"];
  const current = { ...now, step: failure["current-status"]?.step ?? null };
  return {
    "apply-ops": changeScriptOps(state, id, { "current-status": current }),
    dispatch: [errorNotice(failure["mutation/error"] ?? text(...FAILED))],
  };
});
