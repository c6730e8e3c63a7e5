// Keys and menus for lines of text leave everything else as it is.
import { type AppEvent, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, type Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import "@client/editing/format-events";
import "@client/editing/focus/focus-events";
import "@client/editing/paragraphs/alternates";
import "@client/editing/paragraphs/dual-events";
import "@client/editing/paragraphs/insert-events";
import "@client/editing/paragraphs/kind-events";
import "@client/selection/mark-events";
import "./key-events";
import { eventsOf } from "./command-entry";
import { matchShortcut } from "./match-shortcut";

/** What the keys run with a caret in the first of two paragraphs, or with both selected, and whether that changes them. */
function press(kind: Keyword, edit: object, selects = false) {
  const [first, second] = [1, 2].map(() => newParagraph(kind, { content: { t: "Some words" } })) as [
    ReturnType<typeof newParagraph>,
    ReturnType<typeof newParagraph>,
  ];
  const ids = [first.id, second.id];
  const document = {
    paragraphs: dict([first, second].map((each) => [each.id, each])),
    "paragraph-order": ids,
  };
  const selection = {
    "focus-id": first.id,
    focused: dict([[first.id, { field: ":content", offset: 4, length: 0 }]]),
    ...(selects && {
      "macro?": true,
      "anchor-id": first.id,
      "head-id": second.id,
      "order-path": [":document", ":paragraph-order"],
      selected: dict(ids.map((id) => [id, true])),
    }),
  };
  const state = {
    topic: [":drafts", "d1"],
    "env-info": { platform: ":win", app: "kestranepro" },
    document,
    edit: { selection, ...edit },
  } as unknown as State;
  const changes = (events: readonly AppEvent[]) => {
    const system = testSystem({ state });
    for (const each of events) system.dispatch(each);
    return system.state.document !== document;
  };
  const system = testSystem({ state });
  system.dispatch(event(":keyboard/compile-shortcut-table"));
  const pressed = (key: string, more: object) => {
    const descriptor = { key, "ctrl?": true, "mod?": true, ...more } as never;
    const entry = matchShortcut(system.state, descriptor, { "in-text?": true });
    return entry ? eventsOf(system.state, entry) : [];
  };
  // The menu of the desktop application sends the events by itself.
  const sent = [
    event(":paragraphs/set-kind-num", { "use-focus?": true, "kind-num": 1 }),
    event(":paragraphs/set-kind-num", { "use-focus?": true, "kind-num": 4 }),
    event(":selection/center-paragraph"),
    event(":alts/create", { "paragraph-id": first.id }),
  ];
  return {
    keys: [
      pressed("1", {}),
      pressed("4", {}),
      pressed("e", { "shift?": true }),
      pressed("a", { "alt?": true }),
    ].map(changes),
    events: sent.map((each) => changes([each])),
    bold: changes([event(":focus/format", { format: [":b"] })]),
    dual: [pressed("u", { "alt?": true }), [event(":dual/create", {})]].map(changes),
  };
}

const none = [false, false, false, false];
const all = [true, true, true, true];

test.each<Keyword>([
  ":document/note",
  ":footnote",
  ":reference",
  ":stash-item",
  ":outline/beat",
  ":production/tagging",
  ":production/shot",
  ":schedule/banner",
])("%s", (kind) => {
  expect(press(kind, {})).toMatchObject({ keys: none, events: none });
});

test.each<[Keyword, object]>([
  [":action", {}],
  [":e1234567", {}],
  [":source/page", {}],
  [":research/answer", {}],
])("a line of %s", (kind) => {
  expect(press(kind, {})).toMatchObject({ keys: all, events: all });
});

test("in the breakdown no line changes, and several don't either", () => {
  const breakdown = { "breakdown-mode": { "open?": true } };
  const unchanged = { keys: none, events: none, bold: false, dual: [false, false] };
  expect(press(":character", breakdown)).toEqual(unchanged);
  expect(press(":character", breakdown, true)).toEqual(unchanged);
  expect(press(":character", {}, true)).toMatchObject({ bold: true, dual: [true, true] });
});
