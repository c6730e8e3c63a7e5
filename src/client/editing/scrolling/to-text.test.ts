import { event } from "@client/core/loop/events";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/editing/client";
import "@client/shell/bars/nav-bar-events";
import "@client/ui/client";
import "@features/commands/go-to";
import "@features/comments/thread/open-events";
import "@features/merge/flow/reviewing";
import "@features/notes/research/mode-events";
import "@features/outline/board-switch";
import { revealEffects } from "@features/search/reveal";
import { dict, dictById, setIn } from "@model/data";
import { emptyAnalysis } from "@model/document/analysis/merge-analysis";
import { mainOrder } from "@model/document/paragraph";
import { expect, test } from "vitest";

const state = {
  topic: [":drafts", "d"],
  document: {
    paragraphs: dictById([
      { id: "top", kind: ":scene", content: { t: "INT. HALL" } },
      { id: "here", kind: ":scene", content: { t: "EXT. PIER" } },
    ]),
    "paragraph-order": ["top", "here"],
  },
  comments: dict([["c", { id: "c", "paragraph-id": "here", info: {} }]]),
  edit: {
    draft: { id: "d" },
    loading: ":done",
    analysis: { ...emptyAnalysis, "outline-order": ["top", "here"] },
    "comments-index": { "loaded?": true, comments: dict([["c", { "present-paragraph-ids": ["here"] }]]) },
    "collab-state": { "remote-selections": { accounts: dict([["ben", { "paragraph-id": "here" }]]) } },
  },
} as unknown as State;

const toggled = [":edit", ":ui", ":toggles", ":outline/board?"];
const layout = [":edit", ":ui", ":board-layout"];
const views = {
  board: setIn(state, toggled, true),
  treatment: setIn(setIn(state, toggled, true), layout, ":treatment"),
  "story arc": setIn(setIn(state, toggled, true), layout, ":arc"),
  research: setIn(state, [":edit", ":research-mode", ":open?"], true),
};

const hit = { hit: { id: "here" }, row: { parent: { "container-type": ":main-doc" } } } as never;
const ways = {
  "a heading in the contents": [
    event(":outline/jump-to-beat-in-script", { "paragraph-id": "here" as never }),
  ],
  "the number of a scene": [event(":focus/go-to", { number: 2, "scene?": true })],
  "a comment": [event(":comments/open", { "comment-id": "c", "scroll?": true })],
  "a co-writer's face": [event(":focus/scroll-to", { "account-id": "ben", "order-path": mainOrder })],
  "a search hit": revealEffects(state, hit).dispatch as never,
};

const cases = Object.entries(views).flatMap(([view, shown]) =>
  Object.entries(ways).map(([way, events]) => ({ view, shown, way, events })),
);

test.each(cases)(
  "$way leads from the $view to the line, and the next word goes there",
  ({ shown, events }) => {
    const window = testSystem({ state: shown });
    for (const each of events) window.dispatch(each);
    const { "focus-id": id, blurred } = window.state.edit?.selection ?? {};
    expect([editorView(window.state), id ?? blurred?.["paragraph-id"]]).toEqual([":script", "here"]);
  },
);

test("in a merge the number of a scene leads to it in the sheet", () => {
  const merge = setIn(state, [":topic"], [":merge", "d"]);
  const window = testSystem({ state: setIn(merge, [":edit", ":merge", ":preview", ":active?"], true) });
  window.dispatch(event(":focus/go-to", { number: 2, "scene?": true }));
  expect(window.effect("scroll-to-index")).toMatchObject({ index: 1 });
  expect(window.state.edit?.selection?.["focus-id"]).toBe("here");
});
