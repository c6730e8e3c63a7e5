import { expect, test, vi } from "vitest";
import "@client/clipboard/copy";
import "@client/clipboard/paste";
import { type AppEvent, event } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { testSystem } from "@client/core/test-system";
import { dict, dictById, lookup, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
} from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import "@client/editing/focus/focus-events";
import "@client/editing/paragraphs/dual-events";
import "@client/editing/paragraphs/insert-events";
import "@client/editing/paragraphs/operation-events";
import { remoteOpEvents } from "@client/sync/remote-events";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { swapTextsOps } from "@model/operations/making/transfer-ops";
import type { DocumentOperation } from "@model/operations/types";
import { inverseOf } from "@model/operations/undoing/inverse";
import "@client/sync/undo";
import "@client/ui/interface-state";
import "./delete-selection";
import "./mark-events";
import "./select-events";
import "./stash-item-events";

vi.useFakeTimers();

const id = (index: number) => `p${index}` as ParagraphId;

/** "|" parts paragraphs, each of them "kind:text"; the selection runs from "[" to "]", which may come first. */
function editor(script: string, fields: readonly Partial<Paragraph>[] = [], edit?: State["edit"]) {
  const lines = script.split("|").map((line) => /^([\w-]+):(.*)$/.exec(line)!);
  const paragraphs = lines.map(
    ([, kind, text], index): Paragraph => ({
      id: id(index),
      kind: `:${kind}`,
      content: { t: text!.replace(/[[\]]/g, "") },
      ...fields[index],
    }),
  );
  const document = { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map((each) => each.id) };
  const state: State = { document, edit, topic: [":drafts", "draft"], "env-info": { app: "kestranepro" } };
  const system = testSystem({ state });
  const placeOf = (sign: string, other: string) => {
    const index = lines.findIndex(([line]) => line.includes(sign));
    return [
      id(index),
      { "order-path": mainOrder, offset: lines[index]![2]!.replace(other, "").indexOf(sign) },
    ] as const;
  };
  const [[anchorId, anchor], [headId, head]] = [placeOf("[", "]"), placeOf("]", "[")];
  const run = (...events: readonly AppEvent[]) => {
    for (const each of events) system.dispatch(each);
    return show();
  };
  const show = (path: OrderPath = mainOrder) =>
    orderParagraphs(system.state, path)
      .map(({ id: each, kind, content: { t } = { t: "" } }) => {
        const offset = lookup(system.state.edit?.selection?.focused, each)?.offset;
        const at = offset === ":end" ? t.length : offset;
        return `${kind.slice(1)}:${at === undefined ? t : `${t.slice(0, at)}^${t.slice(at)}`}`;
      })
      .join("|");
  run(
    event(":selection/start", { ...anchor, "anchor-id": anchorId }),
    event(":selection/extend", { ...head, "focus-id": headId }),
    event(":selection/end"),
  );
  const undone = () => {
    const step = system.state.edit?.history?.undos?.at(-1)?.change ?? [];
    return orderParagraphs(applyDocumentOperations(system.state, inverseOf(step)));
  };
  return { system, paragraphs, run, show, undone };
}

const remove = event(":selection/delete", { direction: ":up" });
const type = (typed: string) => event(":selection/delete", { typed });
const paste = (text: string) => event(":paste", { text, "document-paste?": true });
const stash = event(":stash/selection");
/** As the key does where all words of one line are selected. */
const cutLine = (index: number, t: string) =>
  event(":clipboard/copy-paragraphs", {
    paragraphs: [{ id: id(index), kind: ":shot", content: { t } }],
    "cut?": true,
    "full-paragraph-id": id(index),
  });

test.each([
  ["halves join", "scene:One [two|action:mid|action:three ]four", remove, "scene:One ^four"],
  ["also when selected upwards", "scene:One ]two|action:three [four", type("x"), "scene:One x^four"],
  [
    "what is left of the last keeps its kind",
    "shot:a|scene:[One|action:three ]four",
    remove,
    "shot:a|action:^four",
  ],
  [
    "what is left of the first takes the text",
    "scene:One [two|action:three]|shot:a",
    type("x"),
    "scene:One x^|shot:a",
  ],
  ["only the break", "scene:One[|action:]two", remove, "scene:One^two"],
  ["whole paragraphs become one", "scene:[One|action:two|shot:]a", type("x"), "scene:x^|shot:a"],
  ["whole ones leave the caret above", "shot:a|scene:[One|action:two]|shot:b", remove, "shot:a^|shot:b"],
  ["everything leaves a line", "scene:[One|dialogue:two]", remove, "action:^"],
  ["Enter keeps the halves apart", "scene:One [two|action:three ]four", type(""), "scene:One |action:^four"],
  ["two speeches go as a whole", "action:One [two|dual:thr]ee|shot:a", remove, "action:One ^|shot:a"],
  ["a pasted line", "action:a[b|action:c]d", paste("x\n"), "action:ax^d"],
  [
    "pasted paragraphs",
    "action:a[b|action:c]d",
    paste("ANN\nHi"),
    "action:a|character:ANN|dialogue:Hi^|action:d",
  ],
  ["the caret passes a picture", "image:|shot:[a|shot:b]|shot:c", remove, "image:|shot:^c"],
  ["a picture alone is no place to type", "image:|shot:[a|shot:b]", remove, "image:|action:^"],
  ["the stash takes everything", "scene:[One|dialogue:two]", stash, "action:^"],
  ["the stash takes the only paragraph", "scene:[One]", stash, "action:^"],
  ["the stash takes a word", "scene:One [two] three", stash, "scene:One ^ three"],
  ["a line cut above a picture", "shot:a|shot:[b]|image:|shot:c", cutLine(1, "b"), "shot:a^|image:|shot:c"],
  ["a line stashed below a picture", "shot:a|image:|shot:[b]|shot:c", stash, "shot:a^|image:|shot:c"],
])("over a selection: %s", (_, before, action, after) => {
  const { run, undone, paragraphs } = editor(before);
  expect(run(action)).toBe(after);
  expect(undone()).toEqual(paragraphs);
});

const all = event(":selection/all");
const joined = (index: number, direction: ":up" | ":down") =>
  event(":paragraphs/join", { "paragraph-id": id(index), "order-path": mainOrder, direction });

test.each([
  ["all is deleted", [all, remove], "shot:a|action:^|shot:d"],
  ["all is typed over", [all, type("x")], "shot:a|shot:x^|shot:d"],
  ["the last line is cut", [cutLine(2, "c")], "shot:a|shot:b^|shot:d"],
  [
    "the selection grows",
    [event(":selection/step", { direction: ":down" }), remove],
    "shot:a|shot:b^|shot:d",
  ],
  [
    "it is joined to what is above",
    [event(":selection/clear"), joined(1, ":up")],
    "shot:a|shot:b|shot:c^|shot:d",
  ],
  [
    "it is joined to what is below",
    [event(":selection/clear"), joined(2, ":down")],
    "shot:a|shot:b|shot:c^|shot:d",
  ],
])("while the page shows one section the others stay as they are when %s", (_, events, after) => {
  const mask = {
    "active?": true,
    "beginning?": true,
    "end?": true,
    "nav-item-id": id(1),
    active: setOf([id(1), id(2)]),
    hidden: setOf([id(0), id(3)]),
  };
  const { run } = editor("shot:a|shot:b|shot:[c]|shot:d", [], { "page/mask": mask });
  expect(run(...events)).toBe(after);
});

test("a beat stays with the text that follows, and locked pages stay apart", () => {
  const withBeat = editor("action:a[b|scene:c|action:d]e", [{}, { "beat-id": id(9) }]);
  withBeat.run(remove);
  expect(orderParagraphs(withBeat.system.state).map((each) => each["beat-id"])).toEqual([id(9)]);

  const locked = editor("action:a[b|action:c]d", [
    { "locked-page": { base: 1 } },
    { "locked-page": { base: 2 } },
  ]);
  const to = dict<Field, unknown>([[":production", { "page-lock-level": 1 }]]);
  expect(locked.run(event(":set-fields", { to }), remove)).toBe("action:a^|action:d");
});

const split = (index: number, p: number, d: string): DocumentOperation => [
  ":split",
  {
    "paragraph-id": id(index),
    deletion: [{ p, d }],
    paragraph: { id: id(9), kind: ":shot", content: { t: d } },
  },
];
const join = (index: number, p: number, i: string): DocumentOperation => [
  ":merge",
  {
    "base-id": id(index - 1),
    insertion: [{ p, i }],
    paragraph: { id: id(index), kind: ":shot", content: { t: i } },
  },
];
const removal = (...indexes: readonly number[]): DocumentOperation => [
  ":remove-paragraphs-after",
  {
    paragraphs: indexes.map((index) => ({ id: id(index), kind: ":shot" })),
    "after-paragraph-id": id(indexes[0]! - 1),
  },
];
const move = (index: number, after: number): DocumentOperation => [
  ":paragraphs/move",
  { "paragraph-ids": [id(index)], "from-id": id(index - 1), "to-id": id(after) },
];
const insert = (index: number, p: number): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id(index), change: [{ p, i: "+" }] },
];
const added: DocumentOperation = [
  ":insert-paragraphs-after",
  { "after-paragraph-id": id(2), paragraphs: [{ id: id(9), kind: ":shot", content: { t: "new" } }] },
];

// Capitals are selected, and only they may go.
test.each([
  ["types at both ends", [insert(1, 2), insert(3, 2)], "top|ab+x^+jk|end"],
  ["adds a paragraph inside", [added], "top|abx^jk|end"],
  ["splits before the start", [split(1, 1, "bCD")], "top|a|bx^jk|end"],
  ["splits after the start", [split(1, 3, "D")], "top|abx^jk|end"],
  ["splits before the end", [split(3, 1, "Ijk")], "top|abx^jk|end"],
  ["splits after the end", [split(3, 3, "k")], "top|abx^j|k|end"],
  ["joins the first to the one above", [join(1, 3, "abCD")], "topabx^jk|end"],
  ["joins the last to the one above", [join(3, 2, "HIjk")], "top|abx^jk|end"],
  ["removes the first", [removal(1)], "top|x^jk|end"],
  ["removes the last", [removal(3)], "top|abx^|end"],
  ["moves the middle away", [move(2, 4)], "top|abx^jk|end|EF"],
  ["moves the first away", [move(1, 4)], "top|x^jk|end|abCD"],
])("typing over a selection after a co-writer %s", (_, operations, after) => {
  for (const text of ["ab[CD|shot:EF|shot:HI]jk", "ab]CD|shot:EF|shot:HI[jk"])
    for (const events of [
      remoteOpEvents(operations),
      [event(":bulk-apply-remote-ops", { ops: operations })],
    ]) {
      const { run } = editor(`shot:top|shot:${text}|shot:end`);
      expect(run(...events, type("x")).replaceAll("shot:", "")).toBe(after);
    }
});

test("in Hebrew lines an arrow to the left selects on", () => {
  const { run } = editor("dialogue:\u05d0[|dialogue:\u05d1]\u05d2\u05d3");
  const further = event(":selection/shift-move", { direction: ":left" });
  expect(run(further, remove)).toBe("dialogue:\u05d0^\u05d3");
});

test.each([
  [":left", "dialogue:\u05d0\u05d1|dialogue:\u05d2\u05d3^"],
  [":right", "dialogue:^\u05d0\u05d1|dialogue:\u05d2\u05d3"],
  // As Home does.
  [":up", "dialogue:^\u05d0\u05d1|dialogue:\u05d2\u05d3"],
] as const)("over selected Hebrew lines %s leads to their end on that side", (direction, expected) => {
  const { run } = editor("dialogue:[\u05d0\u05d1|dialogue:\u05d2\u05d3]");
  expect(run(event(":selection/clear-shift", { direction }))).toBe(expected);
});

test("after undo several lines are still selected for the next style", () => {
  const { run, system } = editor("action:[ab|action:cd|action:ef]");
  const toggle = (mark: ":bold?" | ":italic?") => event(":selection/toggle-mark", { mark });
  run(toggle(":bold?"), event(":undo"), toggle(":italic?"));
  const marks = orderParagraphs(system.state).map(({ content }) => content?.ms?.map((each) => each.marks));
  expect(marks).toEqual(Array(3).fill([{ i: true }]));
});

test("a selection takes in nothing that a co-writer joins to it, and ends when all of it is removed", () => {
  const whole = editor("shot:top|shot:[AB|shot:CD]|shot:end");
  const paragraphs = { "anchor-id": id(1), "focus-id": id(2), "order-path": mainOrder };
  whole.run(event(":selection/select-paragraphs", paragraphs), ...remoteOpEvents([join(3, 2, "end")]));
  expect(whole.run(remove)).toBe("shot:top|shot:^end");

  const { run } = editor("shot:top|shot:a[B|shot:C]d|shot:end");
  const goOn = event(":focus/write-on");
  expect(run(...remoteOpEvents([removal(1, 2)]), remove, goOn)).toBe("shot:top|shot:^|shot:end");
});

test("a selection of whole lines holds what a co-writer types at their ends, but not in an empty one that it only reaches", () => {
  const { run } = editor("shot:top|shot:[AB|shot:CD]|shot:end");
  expect(run(...remoteOpEvents([insert(1, 0), insert(2, 2)]), type("x"))).toBe("shot:top|shot:x^|shot:end");
  const next = editor("shot:top|shot:[AB|shot:]|shot:end");
  expect(next.run(...remoteOpEvents([insert(2, 0)]), type("x"))).toBe("shot:top|shot:x^|shot:+|shot:end");
  const above = editor("shot:top|shot:[|shot:]AB|shot:end");
  expect(above.run(...remoteOpEvents([insert(1, 0)]), remove)).toBe("shot:top|shot:^AB|shot:end");
});

test("a line that was selected as a whole goes as a whole, also when a co-writer types in it", () => {
  for (const p of [0, 1, 2]) {
    const { run } = editor("shot:top|shot:[AB|shot:]end");
    const line = { "anchor-id": id(1), "focus-id": id(1), "order-path": mainOrder };
    run(event(":selection/select-paragraphs", line), ...remoteOpEvents([insert(1, p)]));
    expect(run(remove)).toBe("shot:top^|shot:end");
  }
});

test("a selection stays on the page when a co-writer puts an alternate in the place of its first or last line", () => {
  for (const index of [1, 3]) {
    const { run, system } = editor("shot:top|shot:[AB|shot:CD|shot:EF]|shot:end");
    const line = orderParagraphs(system.state)[index]!;
    const alternate: Paragraph = { id: id(9), kind: ":shot", "parent-id": line.id, content: { t: "new" } };
    const beside = childOrder(line.id, ":alts");
    const adding: DocumentOperation = [":insert-paragraphs-after", { path: beside, paragraphs: [alternate] }];
    run(...remoteOpEvents([adding, ...swapTextsOps(":content", line, alternate)]));
    expect(run(remove)).toBe("shot:top^|shot:end");
  }
});

test.each<readonly [DocumentOperation, string]>([
  [insert(0, 0), "action:+ab!^f"],
  [split(0, 1, "bc"), "action:a|shot:b!^f"],
])("a drag begins where the pointer went down, although a co-writer edits there (%#)", (edit, expected) => {
  const { run } = editor("action:ab[]c|action:def");
  const place = { "order-path": mainOrder, offset: 2 };
  run(event(":selection/start", { ...place, "anchor-id": id(0) }), ...remoteOpEvents([edit]));
  run(event(":selection/extend", { ...place, "focus-id": id(1) }), event(":selection/end"));
  expect(run(type("!"))).toBe(expected);
});

test("a kind is given to all that is selected, and the ends follow its brackets", () => {
  const { run } = editor("shot:top[|parens:(one)|dual:two|parens:(three)]|shot:end");
  expect(run(event(":selection/set-kind", { kind: ":dialogue" }))).toBe(
    "shot:top|dialogue:one|dual:two|dialogue:three|shot:end",
  );
  expect(run(type("x"))).toBe("shot:top|dialogue:x^|shot:end");
});

test("Tab indents the selected items of lists only", () => {
  const { run, system } = editor("shot:top[|list:one|list:two|shot:three]|list:end");
  run(event(":selection/indent", { by: 1 }));
  const levels = () => orderParagraphs(system.state).map((each) => each["indent-level"] ?? 0);
  expect(levels()).toEqual([0, 1, 1, 0, 0]);
  run(event(":selection/indent", { by: -1 }));
  expect(levels()).toEqual([0, 0, 0, 0, 0]);
  // A phone has a button for it, and mostly no selection.
  run(event(":selection/clear"), event(":focus/set", { "paragraph-id": id(4), "order-path": mainOrder }));
  run(event(":selection/indent", { by: 1 }));
  expect(levels()).toEqual([0, 0, 0, 0, 1]);
});

test("the key of a kind gives it to all that is selected", () => {
  const { run } = editor("shot:top[|action:one|action:two]|shot:end");
  expect(run(event(":paragraphs/set-kind-num", { "use-focus?": true, "kind-num": 6 }))).toBe(
    "shot:top|shot:one|shot:two|shot:end",
  );
});

test("a beat that was cut is linked once when it is pasted over a selection", () => {
  const { run, system } = editor("scene:[One|action:two]|shot:a|shot:b|shot:c", [{ "beat-id": id(9) }]);
  run(event(":clipboard/copy-paragraphs", { "cut?": true }));
  run(
    event(":selection/select-paragraphs", { "anchor-id": id(3), "focus-id": id(4), "order-path": mainOrder }),
  );
  expect(run(paste(system.state.edit!.clipboard!.text!))).toBe("shot:a|scene:One|action:two^");
  expect(orderParagraphs(system.state).map((each) => each["beat-id"] ?? null)).toEqual([null, id(9), null]);
});

test("deleting a line's end joins the translations, too", () => {
  const french = (t: string) => ({ translations: dict([["fr", { t }]]) });
  const { run, system, undone } = editor("action:One[|action:]two", [french("Un"), french("deux")]);
  const shown = (paragraphs: readonly Paragraph[]) =>
    paragraphs.map(({ translations }) => lookup(translations, "fr")?.t);
  run(remove);
  expect(shown(orderParagraphs(system.state))).toEqual(["Undeux"]);
  expect(shown(undone())).toEqual(["Un", "deux"]);
});

test("what a co-writer does to lines that were cut goes along when they are pasted, once", () => {
  const { run, show, system } = editor("shot:a|scene:[One|action:two|action:three]|shot:b");
  run(event(":clipboard/copy-paragraphs", { "cut?": true }));
  expect(show()).toMatch(/^shot:a\^?\|shot:b$/);
  const { text, paragraphs } = system.state.edit!.clipboard!;
  // A letter that was on its way when the lines went has brought its line back, and typing goes on there.
  const back: readonly DocumentOperation[] = [
    [
      ":insert-paragraphs-after",
      { path: mainOrder, "after-paragraph-id": id(0), paragraphs: [paragraphs![1]!], "revived?": true },
    ],
    [":change-content", { "paragraph-id": id(2), change: [{ p: 3, i: " more" }] }],
  ];
  applyToState(system.system, noteRemoteOps(system.state, back));
  run(...remoteOpEvents(back));
  const place = { "paragraph-id": id(4), "order-path": mainOrder, selection: { offset: 1, length: 0 } };
  const paste = event(":paste", { text: text!, ...place });
  const plain = () => show().replace("^", "");
  run(paste);
  expect(plain()).toBe("shot:a|shot:b|scene:One|action:two more|action:three");
  run(event(":undo"));
  expect(plain()).toBe("shot:a|action:two more|shot:b");
  run(event(":undo"));
  expect(plain()).toBe("shot:a|scene:One|action:two more|action:three|shot:b");
});

test.each([
  ["while it is being cut", true],
  ["once it is pasted", false],
])("a line pasted from a note into the script takes along who writes in it %s", (_, isRevived) => {
  const { run, system } = editor("action:a[]");
  const line = { id: id(5), kind: ":general", content: { t: "old" } } as const;
  const [order, notes] = [childOrder(id(6)), [":document", ":notes"] as const];
  const receive = (...operations: readonly DocumentOperation[]) => {
    applyToState(system.system, noteRemoteOps(system.state, operations));
    run(...remoteOpEvents(operations));
  };
  const typing: DocumentOperation = [
    ":change-content",
    { "paragraph-id": line.id, change: [{ p: 3, i: " more" }] },
  ];
  const note = { id: id(6), kind: ":document/note", "paragraph-order": [] } as const;
  receive([":insert-paragraphs-after", { path: notes, paragraphs: [note] }]);
  receive([":insert-paragraphs-after", { path: order, paragraphs: [line] }]);
  const selected = { "anchor-id": line.id, "focus-id": line.id, "order-path": order };
  run(event(":selection/select-paragraphs", selected), event(":clipboard/copy-paragraphs", { "cut?": true }));
  if (isRevived)
    receive([":insert-paragraphs-after", { path: order, paragraphs: [line], "revived?": true }], typing);
  const place = { "paragraph-id": id(0), "order-path": mainOrder, selection: { offset: 1, length: 0 } };
  run(event(":paste", { text: system.state.edit!.clipboard!.text!, ...place }));
  if (!isRevived) receive(typing);
  expect(orderParagraphs(system.state).map(({ content }) => content?.t)).toEqual(["a", "old more"]);
  expect(orderIds(system.state, order)).not.toContain(line.id);
  run(event(":undo"), event(":undo"));
  expect(orderParagraphs(system.state, order)).toEqual([{ ...line, content: { t: "old more" } }]);
  expect(orderIds(system.state)).toEqual([id(0)]);
});

test("a dual dialogue stays when a line is pasted that was cut from between its speeches", () => {
  const { run, system } = editor("character:A|dialogue:one|action:[cut]|character:B|dialogue:two|shot:end");
  const line = { "anchor-id": id(2), "focus-id": id(2), "order-path": mainOrder };
  run(event(":selection/select-paragraphs", line), event(":clipboard/copy-paragraphs", { "cut?": true }));
  run(event(":dual/create", { "paragraph-id": id(0) }));
  const place = { "paragraph-id": id(5), "order-path": mainOrder, selection: { offset: 3, length: 0 } };
  const { text } = system.state.edit!.clipboard!;
  expect(run(event(":paste", { text: text!, ...place }))).toBe("dual:one|shot:end|action:cut^");
});

test.each([
  ["Cannot paste into dual", mainOrder],
  ["Cannot paste paragraphs into alts", childOrder(id(0), ":alts")],
  ["Cannot paste paragraphs into footnotes", [":document", ":footnotes"] as const],
])("%s", (message, path) => {
  const { run, system } = editor("dual:[]a");
  const before = system.state.document;
  run(event(":paste", { text: "a\n\nb", "paragraph-id": id(0), "order-path": path }));
  expect(system.state.document).toBe(before);
  expect(JSON.stringify(system.events())).toContain(message);
});

test("a stash item returns to its place, unless that is gone", () => {
  const { run, show, system } = editor("shot:a|scene:[One|action:two|shot:]b");
  expect(run(stash)).toBe("shot:a|shot:^b");
  const item = () => orderIds(system.state, [":document", ":stash"])[0]!;
  expect(show(childOrder(item()))).toBe("scene:One|action:two");
  expect(run(event(":stash/return-to-script", { "stash-id": item() }))).toBe(
    "shot:a|scene:One|action:two|shot:^b",
  );
  expect(item()).toBeUndefined();

  const one = (index: number) =>
    event(":selection/one", { "paragraph-id": id(index), "order-path": mainOrder });
  run(one(1), stash, one(0), remove);
  expect(run(event(":stash/return-to-script", { "stash-id": item() }))).toBe("action:^two|shot:b");
  expect(system.state.edit?.stash?.["returnable?"]).toBe(false);
});

test.each([
  [0, "shot:one|shot:^two"],
  [1, "shot:one^|shot:two"],
])("line %i of a note returns from the stash to its note", (index, whole) => {
  const { run, show, system } = editor("shot:[]a");
  const lines = ["one", "two"].map((t) => newParagraph(":shot", { content: { t } }));
  const note = newParagraph(":document/note", { "paragraph-order": [] });
  const path = childOrder(note.id);
  const insert = (to: OrderPath, paragraphs: readonly Paragraph[]) =>
    event(":insert-paragraphs-after", { path: to, "after-paragraph-id": null, paragraphs });
  run(insert([":document", ":notes"], [note]), insert(path, lines));
  run(event(":selection/one", { "paragraph-id": lines[index]!.id, "order-path": path }), stash);
  const item = orderIds(system.state, [":document", ":stash"])[0]!;
  expect(orderIds(system.state, path)).toHaveLength(1);
  run(event(":stash/return-to-script", { "stash-id": item }));
  expect(show(path)).toBe(whole);
});

test("a scene is stashed under the role of a beat that has no title", () => {
  const beat = { kind: ":outline/beat", role: "Midpoint" } as const;
  const { run, system } = editor("shot:a|scene:[One]|shot:b", [beat, { "beat-id": id(0) }]);
  run(stash);
  expect(orderParagraphs(system.state, [":document", ":stash"])).toMatchObject([
    { "stash-title": "Midpoint" },
  ]);
});

test("undoing what was typed in a stash item that has been closed since opens it", () => {
  const { run, show, system } = editor("shot:a|scene:[One|action:two|shot:]b");
  run(stash);
  const item = orderIds(system.state, [":document", ":stash"])[0]!;
  const typed = event(":change-content", { "paragraph-id": id(1), change: [{ p: 0, i: "X" }] });
  run(event(":stash/edit", { id: item }), typed, event(":stash/edit", { "close?": true }), event(":undo"));
  expect(system.state.edit?.stash?.["edited-id"]).toBe(item);
  expect(show(childOrder(item))).toBe("scene:^One|action:two");
  expect(system.state.edit?.selection?.["order-path"]).toEqual(childOrder(item));
  // The item itself goes now.
  expect(run(event(":undo"))).toContain("^");
});

test("a stash item takes the title that the writer is asked for; a bare break makes no item", () => {
  const { run, system } = editor("shot:a[b|shot:c]d");
  run(event(":selection/delete", { "stash?": true, "ask-title?": true }));
  const { then } = system.events().find(([name]) => name === ":ui.prompt/open")![1] as { then: AppEvent };
  expect(run(event(":ui/set-value", { setting: ":stash-title", value: " Cuts " }), then)).toBe("shot:a^d");
  expect(orderParagraphs(system.state, [":document", ":stash"])).toMatchObject([{ "stash-title": "Cuts" }]);

  const bare = editor("shot:a[|shot:]b");
  bare.run(stash);
  expect(bare.system.state.document?.stash).toBeUndefined();
});

test("the ends decide whether a style comes or goes; one that the kind implies can be taken away", () => {
  const bold = { content: { t: "cd", ms: [{ start: 0, end: 2, marks: { b: true as const } }] } };
  const { run, system } = editor("action:a[b|action:x|action:c]d", [{}, { format: { "bold?": true } }, bold]);
  const toggled = () => {
    run(event(":selection/toggle-mark", { mark: ":bold?" }));
    return orderParagraphs(system.state).map(({ content }) =>
      content?.ms?.map(({ start, end }) => [start, end]),
    );
  };
  expect(toggled()).toEqual([[[1, 2]], [[0, 1]], [[0, 2]]]);
  expect(toggled()).toEqual([undefined, undefined, [[1, 2]]]);
  expect(orderParagraphs(system.state)[1]?.["formatted?"]).toBe(true);
});
