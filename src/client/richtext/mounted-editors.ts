import { effect } from "@client/core/loop/effects";
import { afterAllEvents } from "@client/core/loop/event-loop";
import { handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { FieldEditor } from "./editor/field-editor";

declare module "@client/core/loop/events" {
  interface Events {
    /** A composition of an input method has opened or ended. */
    ":richtext/composing": boolean;
    /** The next edit is undone together with the one before it. */
    ":undo/join-next": null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "server-events"?: ":hold" | ":release";
  }
}

handle(":richtext/composing", ({ state }, isOpen) => ({
  "apply-ops": [
    setAt(
      [":edit", ":history", ":composing-after"],
      isOpen ? (state.edit?.history?.undos?.length ?? 0) : null,
    ),
  ],
  "server-events": isOpen ? ":hold" : ":release",
}));
handle(":undo/join-next", () => ({
  "apply-ops": [setAt([":edit", ":history", ":joins-next?"], true)],
}));
effect("server-events", (what, system) => system[":dispatcher"].holdServerEvents(what === ":hold"));

export const mountedEditors = new Set<FieldEditor>();

export function editorOf(element: unknown): FieldEditor | undefined {
  for (const editor of mountedEditors) if (editor.view.dom === element) return editor;
  return undefined;
}

// No edit of a field waits in a queue now, so whatever differs from the state is the editor's to catch up on.
afterAllEvents((system) => {
  for (const editor of mountedEditors) editor.follow(system[":app-state"].value);
});
