import { type AppEvent, event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { KeyDescriptor } from "@client/core/window/pressed-key";
import { matchShortcutsWith } from "@client/richtext/keys/key-listeners";
import { eventsOf } from "./command-entry";
import { allEntries } from "./command-groups";
import { matchShortcut } from "./match-shortcut";
import { compileShortcutTable } from "./shortcut-table";

/** What a matched entry does. */
type MatchedCommand = { readonly events: readonly AppEvent[]; readonly "hold-count"?: number };

declare module "@client/core/loop/events" {
  interface Events {
    /** Builds the table in which pressed keys are looked up. */
    ":keyboard/compile-shortcut-table": null;
    ":keyboard/run-command": KeyDescriptor & { readonly command: MatchedCommand };
    /** Opens or closes the list of shortcuts. */
    ":keyboard/toggle": null;
    /** Control, Meta or Shift was released. */
    ":keyboard/keyup": KeyDescriptor;
    /** The time that a key has to stay down is over. */
    ":keyboard/held": { readonly "hold-id": string; readonly events: readonly AppEvent[] };
  }
}

declare module "@client/core/state/state" {
  interface State {
    readonly "held-key"?: { readonly key: string; readonly "hold-id": string } | null;
  }
}

handle(":keyboard/compile-shortcut-table", ({ state }) => ({
  "apply-ops": [
    setAt([":env-info", ":shortcuts-table"], compileShortcutTable(allEntries, state["env-info"]?.platform)),
  ],
}));

matchShortcutsWith((system, pressed, place) => {
  const state = system[":app-state"].value;
  const entry = matchShortcut(state, pressed, place);
  return entry && { events: eventsOf(state, entry), "hold-count": entry["hold-count"] };
});

const endHold = { "apply-ops": [setAt([":held-key"], null)] };

handle(":keyboard/run-command", ({ newId }, { key, command: { events, "hold-count": delay } }) => {
  if (!delay) return { dispatch: events };
  const id = newId();
  return {
    "apply-ops": [setAt([":held-key"], { key, "hold-id": id })],
    dispatch: [{ event: event(":keyboard/held", { "hold-id": id, events }), "delay-ms": delay }],
  };
});

handle(":keyboard/held", ({ state }, { "hold-id": id, events }) =>
  state["held-key"]?.["hold-id"] === id ? { ...endHold, dispatch: events } : undefined,
);

handle(":keyboard/keyup", ({ state }, { key }) => (state["held-key"]?.key === key ? endHold : undefined));
