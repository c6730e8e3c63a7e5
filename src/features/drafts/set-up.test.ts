import { event } from "@client/core/loop/events";
import type { Topic } from "@client/core/routes/topics";
import { uiSetting } from "@client/core/state/accessors";
import { type EditorView, editorView } from "@client/core/state/editor-view";
import type { EditState, State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import "@client/shell/bars/nav-bar-events";
import "@client/ui/interface-state";
import "@features/notes/research/mode-events";
import "@features/outline/board-switch";
import "./set-up";

test.each<[address: string | undefined, chosen: EditorView | undefined, shown: EditorView, edit?: EditState]>(
  [
    ["board", undefined, ":board"],
    ["outline", undefined, ":treatment"],
    ["develop", undefined, ":research"],
    ["board", ":treatment", ":treatment"],
    ["outline", ":script", ":script"],
    ["develop", ":board", ":board"],
    [undefined, ":research", ":research"],
    ["board", ":script", ":board", { "bible?": true }],
  ],
)(
  "a draft at the view %s, where %s is chosen before it has loaded, opens at %s",
  (view, chosen, shown, edit) => {
    const topic = [":drafts", "d"] as unknown as Topic;
    const window = testSystem({
      state: {
        topic,
        "url-target": { view },
        edit: { loading: ":cache", draft: { id: "d" }, ...edit },
      } as State,
    });
    window.dispatch(event(":drafts/first-view"));
    if (chosen) window.dispatch(event(":nav-bar/set-view", { view: chosen }));
    window.dispatch(event(":drafts/initial-view"));
    expect(editorView(window.state)).toBe(shown);
  },
);

test.each<[who: string, last: string, next: readonly string[]]>([
  ["whoever left off there on in the main draft", "copy", [":drafts", "main"]],
  ["a link to what it was", "main", [":snapshots/compare-current", "fork", "copy"]],
])("a merged copy says that it is, and leads %s", (_, last, next) => {
  const topic = [":drafts", "copy"] as unknown as Topic;
  const script = { id: "s", info: {}, "master-id": "main", "draft-ids": ["main", "copy"] };
  const copy = { id: "copy", "script-id": "s", "merged-at": new Date(), "fork-snapshot-id": "fork" };
  const window = testSystem({
    state: {
      topic,
      "current-account": { settings: { "last-draft-id": last } },
      scripts: dict([["s", script]]),
      edit: { loading: ":document", draft: copy },
    } as unknown as State,
  });
  window.dispatch(event(":drafts/loaded", { topic }));
  const [, how] = window.events().find(([id]) => id === ":transition")!;
  expect(how).toMatchObject({ topic: next, dispatch: [[":notifications/show", { kind: ":info" }]] });
});

const withoutScript = {
  draft: { id: "d", info: { "excerpt-config": { "script?": false } } },
} as unknown as EditState;

test.each<[parts: string, edit: EditState, tab: string]>([
  ["its script", {}, ":document"],
  ["the beats alone", withoutScript, ":contents"],
  ["the beats of a season", { "bible?": true }, ":contents"],
  ["the same, after a look at a snapshot,", { "bible?": true, "soft-reload?": true }, ":contents"],
])("on a phone a draft with %s opens where it has something to read", (_, edit, tab) => {
  const state = {
    topic: [":drafts", "d"] as unknown as Topic,
    "env-info": { window: { "narrow?": true } },
    "url-target": {},
    edit: { loading: ":cache", draft: { id: "d" }, ...edit },
  } as State;
  const window = testSystem({ state });
  window.dispatch(event(":drafts/first-view"));
  window.dispatch(event(":drafts/initial-view"));
  expect(uiSetting(window.state, ":mobile/editor-tab")).toBe(tab);
});

test("whoever has the beats of a season in front of them finds them in half a window, too", () => {
  const state = {
    topic: [":drafts", "d"] as unknown as Topic,
    "env-info": { window: { "narrow?": true } },
    edit: { "bible?": true, ui: { toggles: dict([[":outline/board?", true]]) } },
  } as unknown as State;
  const window = testSystem({ state });
  window.dispatch(event(":drafts/fit-window"));
  expect(uiSetting(window.state, ":mobile/editor-tab")).toBe(":contents");
});

test.each<[parts: string, edit: EditState, tab: string, shown: EditorView]>([
  ["its beats alone", withoutScript, ":contents", ":board"],
  ["its beats alone, where a note was read", withoutScript, ":notes", ":board"],
  ["the beats of a season", { "bible?": true }, ":contents", ":board"],
  ["a season, at its title page", { "bible?": true }, ":document", ":script"],
  ["its script", {}, ":contents", ":script"],
])("half a window that becomes a whole one goes on with what a draft has: %s", (_, edit, tab, shown) => {
  const state = {
    topic: [":drafts", "d"] as unknown as Topic,
    "env-info": { window: { "narrow?": false } },
    edit: { draft: { id: "d" }, ...edit, ui: { settings: dict([[":mobile/editor-tab", tab]]) } },
  } as unknown as State;
  const window = testSystem({ state });
  window.dispatch(event(":drafts/fit-window"));
  expect(editorView(window.state)).toBe(shown);
});
