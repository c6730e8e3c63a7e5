import { event } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { focusPosition } from "@client/editing/focus/focus-ops";
import "@client/sync/undo";
import "@client/ui/interface-state";
import { dict } from "@model/data";
import { beatsPath } from "@model/outline/cards";
import { boardBeats } from "@model/outline/outline";
import { id, outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "../arc/arc-events";
import "../board-switch";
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

function onArc() {
  const ui = { toggles: dict([[":outline/board?", true]]), settings: dict([[":board-layout", ":arc"]]) };
  const state = { ...outline("One: A | Two: C"), topic: [":drafts", "d"], edit: { ui } };
  return testSystem({ state: state as unknown as State });
}

test("what is typed after a beat was added in the arc is its name, and after an undo goes on in the one before", () => {
  const system = onArc();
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

test("who writes in the arc goes on there when an undo changes another card, whose text opens on the board", () => {
  const system = onArc();
  const place = { "paragraph-id": id("A"), offset: 0 };
  system.dispatch(event(":outline.arc/edit-beat", { "beat-id": id("C") }));
  for (const field of [":title", ":content"] as const)
    system.dispatch(event(":undo/focus", { ...place, field }));
  expect(system.state.edit?.selection?.["focus-id"]).toBe("C");
  const caret = { field: ":content", offset: 0 } as const;
  system.dispatch(event(":outline/open-card", { "card-id": id("A"), caret }));
  expect(system.state.edit?.selection?.["focus-id"]).toBe("A");
  expect(uiSetting(system.state, ":board-layout")).toBe(":columns");
});

test("a phone has no arc, also where a wide window has left it open: an undo there leads to a card's text", () => {
  const { state } = onArc();
  const system = testSystem({ state: { ...state, "env-info": { window: { "narrow?": true } } } as State });
  const place = { "paragraph-id": id("A"), offset: 0 };
  system.dispatch(event(":focus/set", { ...place, "order-path": beatsPath, field: ":title" }));
  system.dispatch(event(":undo/focus", { ...place, field: ":content" }));
  expect(focusPosition(system.state, id("A"))?.field).toBe(":content");
});
