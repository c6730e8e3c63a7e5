import { event } from "@client/core/loop/events";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/editing/client";
import "@client/editing/modes/page-mask";
import "@client/shell/bars/nav-bar-events";
import "@client/shell/frame-events";
import "@client/ui/client";
import "@features/commands/go-to";
import "@features/comments/thread/open-events";
import "@features/formats/check/check-events";
import "@features/merge/flow/reviewing";
import "@features/merge/flow/showing";
import "@features/notes/research/mode-events";
import "@features/outline/board-switch";
import { revealEffects } from "@features/search/reveal";
import { dict, dictById, getIn, setIn, setOf } from "@model/data";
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
  "focused section": setIn(state, [":edit", ":page/mask"], {
    "active?": true,
    "nav-item-id": "top",
    active: setOf(["top"]),
    hidden: setOf(["here"]),
  }),
};

const tab = [":edit", ":ui", ":settings", ":mobile/editor-tab"];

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

// A section that is focused has its own headings in the contents.
const cases = Object.entries(views).flatMap(([view, shown]) =>
  Object.entries(ways)
    .filter(([way]) => view !== "focused section" || way !== "a heading in the contents")
    .map(([way, events]) => ({ view, shown, way, events })),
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

test.each([
  ["the text", undefined, ways["the number of a scene"]],
  ["a note", "n", ways["the number of a scene"]],
  ["a note", "n", ways["a search hit"]],
  [
    "the board",
    ":board",
    [event(":focus/scroll-to", { "account-id": "ben", "main?": true, "focus?": true })],
  ],
])("a merge that shows %s (%s) is led to the line in its sheet", (_, subdoc, events) => {
  const { document } = state;
  const merge = {
    versions: { base: document, main: document, branch: document },
    preview: { "active?": true },
    "subdoc-id": subdoc,
  };
  const shown = setIn(subdoc === ":board" ? views.board : state, [":topic"], [":merge", "d"]);
  const window = testSystem({ state: setIn(shown, [":edit", ":merge"], merge) });
  for (const each of events) window.dispatch(each);
  expect(window.effect("scroll-to-index")).toMatchObject({ index: 1 });
  const { "focus-id": id, blurred } = window.state.edit?.selection ?? {};
  expect([editorView(window.state), id ?? blurred?.["paragraph-id"]]).toEqual([":script", "here"]);
});

test.each([[event(":settings/show-popover", {})], [event(":format-check/enable")]])(
  "in half a window under the notes, what %j shows beside the text is seen",
  (asked) => {
    const narrow = setIn(state, [":env-info", ":window", ":narrow?"], true);
    const window = testSystem({ state: setIn(narrow, tab, ":notes") });
    window.dispatch(asked);
    expect(getIn(window.state, tab)).toBe(":document");
  },
);
