import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/sync/undo";
import { dict } from "@model/data";
import { boardBeats } from "@model/outline/outline";
import { id, outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "../arc/arc-events";
import "../cards/card-events";
import "./beat-events";

test.each(["kestranepro", "plumetta"])(
  "whoever writes in a section that they remove goes on above it, and in it again after an undo: %s",
  (app) => {
    const state = { ...outline("One: A B | Two: C D", app), topic: [":drafts", "d"], edit: {} };
    const system = testSystem({ state: state as unknown as State });
    const focused = () => system.state.edit?.selection?.["focus-id"];
    system.dispatch(event(":focus/set", { "paragraph-id": id("C2"), offset: 1 }));
    system.dispatch(event(":outline.beats/remove", { "beat-id": id("C") }));
    expect(focused()).toBe("B2");
    system.dispatch(event(":undo"));
    expect(focused()).toBe("C2");
  },
);

test("what is typed after a beat was added in the arc is its name, and after an undo goes on in the one before", () => {
  const ui = { toggles: dict([[":outline/board?", true]]), settings: dict([[":board-layout", ":arc"]]) };
  const state = { ...outline("One: A | Two: C"), topic: [":drafts", "d"], edit: { ui } };
  const system = testSystem({ state: state as unknown as State });
  const edited = () => {
    const { outline: shown, selection } = system.state.edit ?? {};
    return [shown?.arc?.["edited-beat"], selection?.["focus-id"]];
  };
  system.dispatch(event(":outline.arc/edit-beat", { "beat-id": id("C") }));
  system.dispatch(event(":outline/add-beat", { "beat-id": id("A") }));
  const added = boardBeats(system.state)[1]?.id;
  expect(edited()).toEqual([added, added]);
  system.dispatch(event(":undo"));
  expect(edited()).toEqual(["C", "C"]);
});
