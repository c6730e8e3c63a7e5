// What a writer says about a script (its title, its title page) is kept on this device until the service has it:
// the line may be gone, or the page may close right after the last word.

import { type HttpFailure, isUnanswered } from "@client/core/channels/backend-request";
import type { System } from "@client/core/loop/components";
import { type Effects, effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { dropWaiting } from "@client/core/records/mutate";
import { action } from "@client/core/records/mutations";
import type { ScriptId } from "@client/core/records/script-records";
import { RETRY_AFTER } from "@client/core/records/unsent-actions";
import { isChannelConnected } from "@client/core/state/accessors";
import { unsentScriptPrefix } from "@client/core/storage/local-storage";
import { listenOnPage } from "@client/core/window/page-listeners";
import { type Dict, dict, equal, lookup, type Path, setIn } from "@model/data";

export type TextFields = {
  readonly [Field in "title" | "subtitle" | "written-by" | "genre" | "logline"]?: string;
};

/** A value of the script's record by its path there. */
export type Change = readonly [path: Path, value: unknown];
type ChangedScript = { readonly "script-id": ScriptId; readonly changes: readonly Change[] };
const sendUnsent = event(":scripts/send-unsent");

type Kept = ChangedScript & { readonly "account-id": string };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":scripts/update": (change: {
      readonly "script-id": ScriptId;
      readonly fields?: TextFields;
      readonly "info-changes"?: Dict<Path, unknown>;
    }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":scripts/change": ChangedScript & { readonly then?: AppEvent };
    /** `unseen?`: the script's record has come meanwhile, perhaps without the change. */
    ":scripts/change-saved": Kept & { readonly "unseen?": boolean; readonly then?: AppEvent | undefined };
    /** Without an answer the change waits for the next connection. */
    ":scripts/change-unsaved": Kept & { readonly answer?: HttpFailure };
    ":scripts/change-lost": null;
    ":scripts/send-unsent": null;
    ":scripts/unsent-found": { readonly scripts: readonly ChangedScript[] };
    /** The page is closing: what waits behind an earlier change goes now, and stays stored for the next page. */
    ":scripts/send-at-once": { readonly scripts: readonly ChangedScript[] };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "script-changes/keep"?: Kept;
    readonly "script-changes/drop"?: Kept;
    /** Tells the writer when the device couldn't keep the changes either. */
    readonly "script-changes/check"?: Kept;
    readonly "script-changes/find"?: string;
  }
}

const leadsTo = (path: Path, start: Path): boolean => equal(path.slice(0, start.length), start);

/** The newest value of each place. No place lies inside another one, so the order of sending doesn't matter. */
function withChange(kept: readonly Change[], [path, value]: Change): readonly Change[] {
  const around = kept.find(([at]) => at.length < path.length && leadsTo(path, at));
  if (!around) return [...kept.filter(([at]) => !leadsTo(at, path)), [path, value]];
  const [at, whole] = around;
  return kept.map((each) => (each === around ? [at, setIn(whole, path.slice(at.length), value)] : each));
}

const prefixOf = (accountId: string) => `${unsentScriptPrefix}${accountId}/`;
const keyOf = (kept: Kept) => prefixOf(kept["account-id"]) + kept["script-id"];

function read(system: System, key: string): readonly Change[] {
  // Safe: only this file writes these keys.
  return (system[":editor.system/storage"].read(key) as readonly Change[] | null) ?? [];
}

function write(system: System, key: string, changes: readonly Change[]): void {
  system[":editor.system/storage"][changes.length > 0 ? "write" : "clear"](key, changes);
}

effect("script-changes/keep", (kept, system) => {
  const key = keyOf(kept);
  try {
    write(system, key, kept.changes.reduce(withChange, read(system, key)));
  } catch {
    // The store is full. Should the service not take the change either, the writer hears of it.
  }
});

effect("script-changes/drop", (kept, system) => {
  const key = keyOf(kept);
  const isOlder = (change: Change) => !kept.changes.some((sent) => equal(sent, change));
  write(system, key, read(system, key).filter(isOlder));
});

effect("script-changes/check", (kept, system) => {
  if (read(system, keyOf(kept)).length === 0) system.dispatch(event(":scripts/change-lost"));
});

function unsentScripts(system: System, accountId: string): readonly ChangedScript[] {
  const prefix = prefixOf(accountId);
  const keys = system[":editor.system/storage"].keys().filter((key) => key.startsWith(prefix));
  return keys.map((key) => ({
    "script-id": key.slice(prefix.length) as ScriptId,
    changes: read(system, key),
  }));
}

effect("script-changes/find", (accountId, system) => {
  const scripts = unsentScripts(system, accountId);
  if (scripts.length > 0) system.dispatch(event(":scripts/unsent-found", { scripts }));
});

function updateOf({ "script-id": id, changes }: ChangedScript) {
  const info = changes.filter(([[root]]) => root === ":info").map(([path, value]) => [path.slice(1), value]);
  const fields = changes.filter(([[root]]) => root !== ":info");
  return action(":scripts/update", {
    "script-id": id,
    ...(fields.length > 0 && {
      // Safe: the paths outside the info are those of text fields.
      fields: Object.fromEntries(
        fields.map(([path, value]) => [String(path[0]).slice(1), value]),
      ) as TextFields,
    }),
    ...(info.length > 0 && { "info-changes": dict(info as [Path, unknown][]) }),
  });
}

handle(":scripts/change", ({ state }, { then, ...change }): Effects => {
  const id = change["script-id"];
  const kept = { ...change, "account-id": state["current-account"]?.id ?? "" };
  const isKnown = Boolean(lookup(state.scripts, id)?.id);
  return {
    "apply-ops": isKnown ? change.changes.map(([path, set]) => ({ p: [":scripts", id, ...path], set })) : [],
    "script-changes/keep": kept,
    mutate: [
      {
        action: updateOf(change),
        queue: [":scripts", id],
        then: event(":scripts/change-saved", { ...kept, "unseen?": !isKnown, then }),
        "on-error": event(":scripts/change-unsaved", kept),
      },
    ],
  };
});

handle(":scripts/change-saved", (_, { "unseen?": isUnseen, then, ...kept }) => ({
  "script-changes/drop": kept,
  dispatch: [...(isUnseen ? [event(":backend/script-updated", kept)] : []), ...(then ? [then] : [])],
}));

handle(":scripts/change-unsaved", ({ state }, { answer, ...kept }) =>
  isUnanswered(answer)
    ? {
        "script-changes/check": kept,
        // The line to the service may outlive a request, and then no connection follows.
        dispatch: isChannelConnected(state) ? [{ event: sendUnsent, "delay-ms": RETRY_AFTER }] : [],
      }
    : {
        "script-changes/drop": kept,
        // What is shown goes back to what is stored.
        dispatch: [event(":scripts/change-lost"), event(":backend/script-updated", kept)],
      },
);

handle(":scripts/change-lost", ({ text }) => ({
  dispatch: [
    event(":notifications/show", {
      "notification-id": ":scripts/change-lost",
      kind: ":error",
      message: text("desk/change-failed", "The change could not be saved. Please try again."),
    }),
  ],
}));

afterChangesOf([[":env-info", ":channel", ":connected?"]], sendUnsent);
listenOnPage((system) => {
  system[":dispatcher"].dispatchLater(sendUnsent);
  system.platform.window.addEventListener("pagehide", () => {
    const id = system[":app-state"].value["current-account"]?.id;
    const scripts = id ? unsentScripts(system, id) : [];
    if (scripts.length > 0) system.dispatch(event(":scripts/send-at-once", { scripts }));
  });
});

handle(":scripts/send-unsent", ({ state }) =>
  isChannelConnected(state) ? { "script-changes/find": state["current-account"]?.id } : undefined,
);

handle(":scripts/send-at-once", ({ state }, { scripts }) => ({
  // The page may live on for a moment, in which older texts would follow the newest one and replace it.
  "apply-ops": scripts.flatMap(({ "script-id": id }) =>
    dropWaiting(state, [":scripts", id], ":scripts/change-saved"),
  ),
  mutate: scripts.map((script) => ({ action: updateOf(script) })),
}));

handle(":scripts/unsent-found", (_, { scripts }) => ({
  dispatch: scripts.map((script) => event(":scripts/change", script)),
}));
