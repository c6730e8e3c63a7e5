/*
 * Plays sequences of events against a small outline and checks where the focus ends up when a beat
 * is begun, left or undone. Each run starts from a state built by start, dispatches its events in
 * order and then reads the selection. caretAfter wraps these steps for the tests that need to look
 * at nothing in between.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { accountSetting } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { lookup } from "@model/data";
import { beatOrder } from "@model/outline/outline";
import { id, outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "@client/sync/undo";
import "../../../features";
import "../late";
import "@client/editing/paragraphs/history-panel";

const inbox = event(":outline.beats/append-inbox");
const connected = event(":outline.beats/add-connected", { "paragraph-id": "C2" });
const alternate = event(":alts/create", { "paragraph-id": "C2", "focus-alt?": true });
const undo = event(":undo");

function start() {
  // The top of the view, where the caret goes when there is neither an earlier place nor a
  // paragraph that the beat belongs to.
  const edit = { "page/window": { "top-paragraph-id": "A2" } };
  const state = { ...outline("One: A | Two: C", "plumetta"), topic: [":drafts", "d"], edit };
  return testSystem({ state: state as unknown as State });
}

function caretAfter(...events: readonly AppEvent[]) {
  const window = start();
  for (const each of events) window.dispatch(each);
  // The offset is kept apart from the focus, under the id of the focused paragraph. Without a
  // focus the answer is undefined, not a pair.
  const { "focus-id": id, focused } = window.state.edit?.selection ?? {};
  return id ? [id, lookup(focused, id)?.offset] : undefined;
}

test.each([
  ["the making of a beat is undone", [connected, undo]],
  ["that of a beat without text is undone", [inbox, undo]],
  [
    "Escape has closed a beat and a key leads back",
    [connected, event(":ui/escape"), event(":focus/restore")],
  ],
  ["the alternates close", [alternate, event(":history/close")]],
  ["the alternates make way for an earlier wording", [alternate, event(":history/open", {})]],
])("whoever wrote beside the page goes on in the text where they were when %s", (_, events) => {
  // The caret is first put into C2 at offset 1, so that each sequence has a place to come back to.
  expect(caretAfter(event(":focus/set", { "paragraph-id": "C2", offset: 1 }), ...events)).toEqual(["C2", 1]);
});

test("whoever wrote in a beat goes on there when the making of the next one is undone", () => {
  const window = start();
  window.dispatch(inbox);
  const first = window.state.edit?.selection?.["focus-id"];
  // The second beat takes the focus, and undoing it has to give the focus back to the first, whose
  // id was kept before.
  for (const each of [inbox, undo]) window.dispatch(each);
  expect(window.state.edit?.selection?.["focus-id"]).toBe(first);
});

test("a beat that is added outside the section that the page shows is named in the contents", () => {
  const { edit, ...state } = start().state;
  const mask = { "active?": true, active: new Set(["A1", "A2"]), hidden: new Set(["C1", "C2"]) };
  const window = testSystem({
    state: { ...state, edit: { ...edit, "page/mask": mask } } as unknown as State,
  });
  window.dispatch(event(":outline/add-beat", { "beat-id": "C", "force-connect?": true }));
  // A and C are the first two beats, so the new one after C has index 2.
  expect(window.state.edit?.selection?.["focus-id"]).toBe(beatOrder(window.state)[2]);
});

test("who came from nowhere goes on where the beat begins, or else at the top of the view", () => {
  // Only the id is compared here, not the offset. The connected beat was made at C2; the inbox
  // beat has no such paragraph, which leaves A2, the top of the view.
  expect(caretAfter(connected, undo)?.[0]).toBe("C2");
  expect(caretAfter(connected, event(":ui/escape"), event(":focus/restore"))?.[0]).toBe("C2");
  expect(caretAfter(inbox, undo)?.[0]).toBe("A2");
});

test("a beat that is begun while the contents hide beats shows them, and who hides them again waits for no row", () => {
  const path = [":sidebar-nav", ":hide-beats?"];
  const settings = { "sidebar-nav": { "hide-beats?": true } };
  const state = { ...start().state, "current-account": { settings } };
  const window = testSystem({ state: state as unknown as State });
  window.dispatch(connected);
  expect(accountSetting(window.state, path)).toBe(false);
  const waits = () => window.effects.filter(([key]) => key === "focus-field").length;
  // Beginning the beat may already have asked for a field, so only the effects added from here on
  // count.
  const before = waits();
  window.dispatch(event(":settings/set", { p: path, v: true }));
  window.dispatch(event(":outline/card-left", { "card-id": window.state.edit!.selection!["focus-id"]! }));
  expect(waits()).toBe(before);
});

test("in a copy that hides the outline nobody leaves the text for a beat", () => {
  const { edit, ...state } = start().state;
  const draft = { info: { "excerpt-config": { "outline?": false } } };
  const window = testSystem({ state: { ...state, edit: { ...edit, draft } } as unknown as State });
  // Gives both attempts below a place in the text that they could move the focus away from.
  window.dispatch(event(":focus/set", { "paragraph-id": "C1", offset: 1 }));
  window.dispatch(event(":outline.beats/add-connected", {}));
  window.dispatch(event(":beats/marker-click", { "beat-id": id("A") }));
  expect(window.state.edit?.selection?.["focus-id"]).toBe("C1");
});
