import { expect, test, vi } from "vitest";
import "../clipboard/copy";
import "../clipboard/paste";
import { type AppEvent, event } from "../core/events";
import type { State } from "../core/state";
import { testSystem } from "../core/test-system";
import { dict, dictById, lookup } from "../data";
import {
  childOrder,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
} from "../document/paragraph";
import type { Field, ParagraphId } from "../document/rich-text";
import "../editing/focus-events";
import "../editing/operation-events";
import { applyDocumentOperations } from "../operations/document-operations";
import { inverseOf } from "../operations/inverse";
import "./delete-selection";
import "./select-events";

vi.useFakeTimers();

const id = (index: number) => `p${index}` as ParagraphId;

/** "|" parts paragraphs, each of them "kind:text"; the selection runs from "[" to "]", which may come first. */
function editor(script: string, fields: readonly Partial<Paragraph>[] = []) {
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
  const state: State = { document, topic: [":drafts", "draft"], "env-info": { app: "kestranepro" } };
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
  ["the stash takes everything", "scene:[One|dialogue:two]", stash, "action:^"],
  ["the stash takes the only paragraph", "scene:[One]", stash, "action:^"],
  ["the stash takes a word", "scene:One [two] three", stash, "scene:One ^ three"],
])("over a selection: %s", (_, before, action, after) => {
  const { run, undone, paragraphs } = editor(before);
  expect(run(action)).toBe(after);
  expect(undone()).toEqual(paragraphs);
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

test("nothing is deleted when a co-writer has removed an end of the selection", () => {
  const { run, paragraphs } = editor("action:a[b|action:c|action:d]e");
  const gone = { paragraphs: paragraphs.slice(0, 1), path: mainOrder, "remote?": true };
  expect(run(event(":remove-paragraphs-after", gone), remove)).toBe("action:c|action:de");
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
