/*
 * Sends events through simulated windows of given widths and checks which sidebar pins, open views
 * and prompts come out. Tabs and a chat mode with empty contents are registered once at load,
 * while `windowOf` builds a fresh state for each window. The imports without names are there for
 * their side effects, such as handlers for the dispatched events. Pins are compared as a pair, the
 * left sidebar first.
 */
import { expect, test } from "vitest";
import "@features/account/settings";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById, getIn, type Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import "@client/editing/modes/focus-mode";
import "@client/selection/stash-item-events";
import "@client/ui/client";
import "@features/notes/opening";
import { isPinned, sidebarOf } from "../layout/layout-state";
import "../layout/layout-metrics";
import "@client/ui/overlays/main-modal-events";
import { placeSidebarMode, placeSidebarTab } from "./panels";
import "./sidebar-events";

const view = () => null;
for (const tab of [":nav", ":story-elements", ":stash", ":status", ":skills", ":changes"] as const)
  placeSidebarTab(tab, { useFace: () => ({ label: tab }), view });
placeSidebarMode(":chat", {
  title: () => "Chat",
  view,
  // Leaves its argument in the state instead of closing anything, so that the last test can read
  // with which options the mode was ended.
  close: (how) => event(":ui/set-value", { setting: ":chat-closed", value: how }),
});

const note = newParagraph(":document/note");

function windowOf(width: number) {
  const state = {
    "current-account": { id: "ada" },
    "env-info": { window: { dimensions: [width, 900] } },
    topic: [":drafts", "d"],
    document: { paragraphs: dictById([note]), notes: [note.id] },
  };
  const window = testSystem({ state: state as unknown as State });
  const pins = () => [isPinned(window.state, "sidebar"), isPinned(window.state, "sidebar-right")];
  return { window, pins, right: () => window.state.edit?.["sidebar-right"] };
}

test.each([
  ["a script", {}, ":story-elements :stash :status"],
  ["a document", { "env-info": { app: "plumetta" } }, ":stash :status :skills"],
  ["a bible", { edit: { "bible?": true } }, ":story-elements :status"],
  ["a snapshot", { topic: [":snapshots", "s", "d"] }, ":story-elements :stash :status :changes"],
  ["a schedule, whose tabs nobody has brought", { edit: { "schedule?": true } }, ""],
])("the right tabs of %s", (_, state, tabs) => {
  // An empty list joins to "", while missing tabs would give undefined and fail. The schedule row
  // therefore demands a list that is there but has no entries.
  expect(sidebarOf(state as unknown as State, "sidebar-right").tabs?.join(" ")).toBe(tabs);
});

test("a small window holds one pinned sidebar, and says so once", () => {
  const { window, pins } = windowOf(1024);
  // Reads true while the prompt is open and false after it was closed. Where no prompt ever came
  // up the path holds nothing, which is why other tests expect undefined.
  const isAsking = () => getIn(window.state, [":desk/state", ":main-modal", ":open?"]);
  window.dispatch(event(":sidebar-right/toggle-pin"));
  expect([...pins(), isAsking()]).toEqual([false, true, true]);
  window.dispatch(event(":ui.prompt/close"));
  window.dispatch(event(":sidebar/toggle-pin"));
  expect([...pins(), isAsking()]).toEqual([true, false, false]);
});

test("a sidebar that opens along with a row never asks, since somebody may be typing there", () => {
  const { window, pins } = windowOf(1024);
  window.dispatch(event(":sidebar-right/open", { tab: ":stash", "pin?": true }));
  expect(pins()).toEqual([false, true]);
  expect(getIn(window.state, [":desk/state", ":main-modal", ":open?"])).toBeUndefined();
});

test("a tour that has a sidebar pinned in a small window isn't interrupted", () => {
  const { window, pins } = windowOf(1000);
  // The toggle below brings up the prompt at 1024 pixels in the first of these tests. Here this
  // event goes ahead of it, and the pin comes without one.
  window.dispatch(event(":sidebar-right/-unpin", { tab: ":stash" }));
  window.dispatch(event(":sidebar-right/toggle-pin"));
  expect(pins()).toEqual([false, true]);
  expect(getIn(window.state, [":desk/state", ":main-modal", ":open?"])).toBeUndefined();
});

test("a wide window holds both, also after it was small for a while", () => {
  const { window, pins } = windowOf(1400);
  window.dispatch(event(":sidebar-right/toggle-pin"));
  expect(pins()).toEqual([true, true]);
  window.dispatch(event(":window/resized", { dimensions: [1024, 900] }));
  expect(pins()).toEqual([true, false]);
  window.dispatch(event(":sidebar-right/open", { mode: ":chat" }));
  window.dispatch(event(":ui.prompt/close"));
  expect(pins()).toEqual([false, true]);
  window.dispatch(event(":window/resized", { dimensions: [1400, 900] }));
  expect(pins()).toEqual([true, true]);
  // Giving way to a narrow window isn't stored as a choice. The left sidebar lost its pin on the
  // way and still has no setting, and the right one is stored as pinned although the first resize
  // took its pin.
  const stored = (side: Keyword) => getIn(window.state, [":current-account", ":settings", side]);
  expect([stored(":sidebar"), stored(":sidebar-right")]).toEqual([undefined, { "unpinned?": false }]);
});

test("in a window that gets small the contents give way to a mode", () => {
  const { window, pins } = windowOf(1400);
  window.dispatch(event(":sidebar-right/open", { mode: ":chat" }));
  expect(pins()).toEqual([true, true]);
  // In the test above, with no mode open, the right sidebar loses its pin when the window shrinks.
  // With `:chat` open it is the left one that yields.
  window.dispatch(event(":window/resized", { dimensions: [1200, 900] }));
  expect(pins()).toEqual([false, true]);
});

// A row gives the width, the side pinned first, the side pinned second, the expected pins and
// whether the stash stays. At 1900 both pins and the stash fit, at 1300 the later pin displaces
// the earlier one, and at 900 a single pin already closes the stash.
test.each([
  [1900, "sidebar-right", "sidebar", [true, true], true],
  [1300, "sidebar-right", "sidebar", [true, false], true],
  [1300, "sidebar", "sidebar-right", [false, true], true],
  [900, undefined, "sidebar", [true, false], false],
  [900, undefined, "sidebar-right", [false, true], false],
] as const)(
  "at %i px beside %s, pinning %s leaves no stash item open out of sight",
  (width, first, second, pinned, stays) => {
    const { window, pins } = windowOf(width);
    // The left sidebar starts out pinned, so this clears it and the toggles below begin with no
    // pin at all.
    window.dispatch(event(":sidebar/toggle-pin", { "close?": true }));
    window.dispatch(event(":aux-view/set-mode", { mode: ":stash" }));
    for (const side of [first, second]) if (side) window.dispatch(event(`:${side}/toggle-pin`));
    const aux = window.state.edit?.["aux-view"];
    // A closed view gives false for both values, whatever `show?` says. One that is open but not
    // shown gives true and false, which matches no row.
    expect([pins(), aux?.["open?"], aux?.["open?"] && aux["show?"]]).toEqual([pinned, stays, stays]);
  },
);

test.each([
  ["a note", ":notes", []],
  ["a stash item in front of a note", ":stash", [event(":aux-view/set-mode", { mode: ":stash" })]],
] as const)(
  "%s that was opened in a narrow window stands beside the script in a wide one",
  (_, mode, then) => {
    const { window } = windowOf(1400);
    window.dispatch(event(":window/resized", { dimensions: [700, 900] }));
    for (const opened of [event(":notes/select", { id: note.id }), ...then]) window.dispatch(opened);
    window.dispatch(event(":window/resized", { dimensions: [1400, 900] }));
    expect(window.state.edit?.["aux-view"]).toMatchObject({ mode, "open?": true, "show?": true });
  },
);

test("a note that nobody has opened stays away when a narrow window turns wide", () => {
  const { window } = windowOf(700);
  window.dispatch(event(":window/resized", { dimensions: [700, 900] }));
  // Writes the selection directly instead of sending `:notes/select`, so that a note is selected
  // without having been opened.
  window.dispatch(event(":ui/set-value", { setting: ":notes/selected", value: note.id }));
  window.dispatch(event(":window/resized", { dimensions: [1400, 900] }));
  expect(window.state.edit?.["aux-view"]?.["open?"]).toBeFalsy();
});

test("focus mode leaves the pins alone, and the pin of a pinned sidebar ends it", () => {
  const { window, pins } = windowOf(1400);
  window.dispatch(event(":focus-mode/toggle"));
  expect(pins()).toEqual([true, false]);
  // Outside focus mode this would unpin the left sidebar. Here the toggle is spent on ending the
  // mode, so the pin stays.
  window.dispatch(event(":sidebar/toggle-pin"));
  expect([...pins(), getIn(window.state, [":edit", ":view", ":focus-mode?"])]).toEqual([true, false, false]);
});

test("the shown tab once more closes the right sidebar, which opens on it again", () => {
  const { window, right } = windowOf(1400);
  window.dispatch(event(":sidebar-right/set-tab", { tab: ":status" }));
  window.dispatch(event(":sidebar-right/set-tab", { tab: ":status" }));
  expect(right()?.["open?"]).toBe(false);
  window.dispatch(event(":sidebar-right/open"));
  expect(right()).toMatchObject({ "open?": true, tab: ":status" });
});

test("a mode pins the sidebar, and the next one ends it without giving the sidebar up", () => {
  const { window, pins, right } = windowOf(1400);
  window.dispatch(event(":sidebar-right/open", { mode: ":chat" }));
  window.dispatch(event(":sidebar-right/open", { mode: ":table-read" }));
  expect([...pins(), right()?.mode]).toEqual([true, true, ":table-read"]);
  // This is what the stub's `close` was handed when `:table-read` replaced `:chat`: the mode ends
  // but its sidebar stays, hence the two pins above.
  expect(getIn(window.state, [":edit", ":ui", ":settings", ":chat-closed"])).toEqual({
    "close?": true,
    "keep-sidebar?": true,
  });
});
