import "@client/editing/client";
import "@client/richtext/mounted-editors";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { testSystem } from "@client/core/test-system";
import { dict, dictById, lookup, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { exactOperations } from "@model/operations/making/exact-operations";
import { flagged } from "@model/operations/making/flagged";
import { stashParagraphsOps } from "@model/operations/making/stash";
import type { DocumentOperation } from "@model/operations/types";
import { inverseOf } from "@model/operations/undoing/inverse";
import { bringBack, movingTo } from "@model/operations/undoing/undo";
import { createTaggingOps } from "@model/production/tagging-ops";
import { expect, test } from "vitest";
import { remoteOpEvents } from "./remote-events";
import "@client/selection/client";
import "./undo";

type Operations = readonly DocumentOperation[];

/** A draft of three lines, in which a writer adds "It rains." to the first one, and then writes a line below it. */
function written() {
  const lines = ["The boat waits.", "The lamp", "Gulls cry."].map((t) =>
    newParagraph(":action", { content: { t } }),
  ) as [Paragraph, Paragraph, Paragraph];
  const document = { paragraphs: dictById(lines), "paragraph-order": lines.map(({ id }) => id) };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  const type = (id: string, p: number, i: string) =>
    window.dispatch(event(":change-content", { "paragraph-id": id, change: [{ p, i }] }));
  const receive = (operations: Operations) => {
    const ops = exactOperations(window.state, operations);
    applyToState(window.system, noteRemoteOps(window.state, ops));
    for (const each of remoteOpEvents(ops)) window.dispatch(each);
    return ops;
  };
  const [first, lamp] = lines;
  type(first.id, 15, " It rains.");
  const added = newParagraph(":action");
  const steps = {
    "a new line": () => {
      window.dispatch(
        event(":insert-paragraphs-after", {
          path: mainOrder,
          "after-paragraph-id": first.id,
          paragraphs: [added],
        }),
      );
      type(added.id, 0, "He hides the knife");
      return added.id;
    },
    "words in a line": () => {
      type(lamp.id, 8, " goes out");
      return lamp.id;
    },
  };
  const text = () =>
    orderParagraphs(window.state)
      .map(({ content }) => content?.t)
      .join("|");
  return { window, receive, steps, text, last: lines[2].id };
}
type Draft = ReturnType<typeof written>;
type Deed = (draft: Draft, id: string) => unknown;

const above = ({ window }: Draft, id: string) => {
  const ids = orderIds(window.state);
  return ids[ids.indexOf(id) - 1] ?? null;
};
const sets =
  (field: Field, value: unknown): Deed =>
  ({ receive }, id) =>
    receive([[":set-fields", { "paragraph-id": id, to: dict([[field, value]]) }]]);
const removes = (draft: Draft, id: string) =>
  draft.receive([
    [
      ":remove-paragraphs-after",
      {
        path: mainOrder,
        "after-paragraph-id": above(draft, id),
        paragraphs: [paragraphById(draft.window.state, id)!],
      },
    ],
  ]);
const pastes = (draft: Draft, [removal]: Operations) => {
  const returning = bringBack(draft.window.state, removal as never, [])!;
  draft.receive([...returning.operations, ...movingTo(returning, mainOrder, draft.last)]);
};

const deeds: Record<string, Deed> = {
  "tags a word": ({ receive, window }, id) => {
    const text = paragraphById(window.state, id)!.content!.t.slice(0, 3);
    receive(
      createTaggingOps("tagging", "props" as never, {
        "paragraph-id": id,
        field: ":content",
        offset: 0,
        length: 3,
        text,
      }),
    );
  },
  "changes its kind": sets(":kind", ":shot"),
  "breaks the page before it": sets([":format", ":page-break"] as never, true),
  "moves it": (draft, id) =>
    draft.receive([
      [
        ":paragraphs/move",
        {
          "paragraph-ids": [id],
          "from-path": mainOrder,
          "from-id": above(draft, id),
          "to-path": mainOrder,
          "to-id": draft.last,
        },
      ],
    ]),
  "cuts and pastes it": (draft, id) => pastes(draft, removes(draft, id)),
  "stashes it": ({ receive, window }, id) => {
    const [, ...ops] = stashParagraphsOps(
      window.state,
      { "beat-ids": setOf() },
      { "move-ids": [id], now: new Date(0) },
    );
    receive(ops as Operations);
  },
  "saves an alternate": ({ receive }, id) => {
    const alternate = newParagraph(":action", { content: { t: "Or not" }, "alt?": true, "parent-id": id });
    receive([
      [
        ":insert-paragraphs-after",
        { path: childOrder(id, ":alts"), "after-paragraph-id": null, paragraphs: [alternate] },
      ],
    ]);
  },
  "writes in it": ({ receive }, id) =>
    receive([[":change-content", { "paragraph-id": id, change: [{ p: 2, i: "XY" }] }]]),
  "deletes it": removes,
  "deletes its words": ({ receive, window }, id) =>
    receive([
      [
        ":change-content",
        { "paragraph-id": id, change: [{ p: 0, d: paragraphById(window.state, id)!.content!.t }] },
      ],
    ]),
};

/** What the page shows after one undo of a new line, and of words in an older one. */
test.each([
  ["tags a word", "||The lamp|Gulls cry.", "|The lamp|Gulls cry."],
  ["changes its kind", "||The lamp|Gulls cry.", "|The lamp|Gulls cry."],
  ["breaks the page before it", "||The lamp|Gulls cry.", "|The lamp|Gulls cry."],
  ["moves it", "|The lamp|Gulls cry.", "|Gulls cry.|The lamp"],
  ["cuts and pastes it", "|The lamp|Gulls cry.", "|Gulls cry.|The lamp"],
  ["stashes it", "|The lamp|Gulls cry.", "|Gulls cry."],
  ["saves an alternate", "||The lamp|Gulls cry.", "|The lamp|Gulls cry."],
  ["writes in it", "|XY|The lamp|Gulls cry.", "|ThXYe lamp|Gulls cry."],
  ["deletes its words", "|The lamp|Gulls cry.", "told"],
  ["deletes it", "told", "told"],
])("a co-writer %s: one undo takes nothing but the newest step, and redo brings it back", (deed, ...left) => {
  for (const [k, step] of (["a new line", "words in a line"] as const).entries()) {
    const draft = written();
    const { window, steps, text } = draft;
    deeds[deed]!(draft, steps[step]());
    const before = text();
    window.dispatch(event(":undo"));
    const isTold = window.events().some(([each]) => each === ":notifications/show");
    expect(isTold ? "told" : text().replace("The boat waits. It rains.", "")).toBe(left[k]);
    window.dispatch(event(isTold ? ":undo" : ":redo"));
    expect(text()).toBe(isTold ? before.replace(" It rains.", "") : before);
  }
});

test("an undo while a co-writer has cut the line waits with its step until that is pasted", () => {
  const draft = written();
  const { window, steps, text } = draft;
  const cut = removes(draft, steps["words in a line"]());
  window.dispatch(event(":undo"));
  pastes(draft, cut);
  expect(text()).toBe("The boat waits. It rains.|Gulls cry.|The lamp goes out");
  window.dispatch(event(":undo"));
  expect(text()).toBe("The boat waits. It rains.|Gulls cry.|The lamp");
});

test("undo leaves words in the stash while a co-writer has deleted the line that they were taken from", () => {
  const draft = written();
  const { window, text, last } = draft;
  const stashed = () =>
    (window.state.document?.stash ?? []).flatMap((id) =>
      orderParagraphs(window.state, childOrder(id)).map(({ content }) => content?.t),
    );
  const words = { "paragraph-id": last, "order-path": mainOrder, anchor: 0, head: "Gulls".length };
  window.dispatch(event(":focus/set", words));
  window.dispatch(event(":stash/micro-selection"));
  const deleted = removes(draft, last);
  window.dispatch(event(":undo"));
  expect([text(), stashed()]).toEqual(["The boat waits. It rains.|The lamp", ["Gulls"]]);
  draft.receive(flagged(inverseOf(deleted), "undo?"));
  window.dispatch(event(":undo"));
  expect([text(), stashed()]).toEqual(["The boat waits. It rains.|The lamp|Gulls cry.", []]);
});

test("a sentence on a new line is one step, also when a co-writer tags a word of it meanwhile", () => {
  const draft = written();
  const { window, steps, text } = draft;
  const id = steps["a new line"]();
  deeds["tags a word"]!(draft, id);
  window.dispatch(event(":change-content", { "paragraph-id": id, change: [{ p: 18, i: " here" }] }));
  window.dispatch(event(":undo"));
  expect(text()).toBe("The boat waits. It rains.||The lamp|Gulls cry.");
});

test("steps of which nothing is left are gone through at once, and the writer is told once", () => {
  const draft = written();
  const { window, steps, text } = draft;
  const id = steps["words in a line"]();
  window.dispatch(event(":clipboard/end-step"));
  window.dispatch(event(":change-content", { "paragraph-id": id, change: [{ p: 0, i: "Look: " }] }));
  deeds["deletes its words"]!(draft, id);
  for (const left of ["The boat waits. It rains.||Gulls cry.", "The boat waits.||Gulls cry."]) {
    window.dispatch(event(":undo"));
    expect(text()).toBe(left);
  }
  expect(window.events().filter(([each]) => each === ":notifications/show")).toHaveLength(1);
});

test.each([
  ["two lines scrolls to none", 2, 0],
  ["one line scrolls there", 1, 1],
])("undoing what was set in %s, and the caret stays where one writes", (_, count, shown) => {
  const { window, last } = written();
  const lines = orderIds(window.state).slice(0, count) as ParagraphId[];
  const [from, to] = [lines[0]!, lines.at(-1)!];
  const all = { "order-path": mainOrder, "anchor-id": from, "focus-id": to };
  window.dispatch(event(":selection/select-paragraphs", all));
  window.dispatch(event(":selection/set-kind", { kind: ":shot" }));
  window.dispatch(event(":selection/clear"));
  const caret = { "paragraph-id": last, "order-path": mainOrder, offset: 3 };
  window.dispatch(event(":focus/set", caret));
  window.dispatch(event(":undo"));
  expect(window.state.edit?.selection?.["focus-id"]).toBe(last);
  const scrolls = window.events().flatMap(([id, payload]) => (id === ":focus/scroll-to" ? [payload] : []));
  expect(scrolls).toMatchObject(lines.slice(0, shown).map((id) => ({ "paragraph-id": id, "behind?": true })));
});

test.each([
  ["has translated a line", true],
  ["has written nothing", false],
])("a new translation in which a co-writer %s stays when its maker undoes it: %s", (_, stays) => {
  const { window, receive, text, last } = written();
  const field: Field = [":translations", "fr"];
  const to = dict<Field, unknown>([[field, { id: "fr", label: "French" }]]);
  window.dispatch(event(":set-fields", { to }));
  if (stays)
    receive([[":change-content", { "paragraph-id": last, field, change: [{ p: 0, i: "Les mouettes" }] }]]);
  window.dispatch(event(":undo"));
  expect(lookup(window.state.document?.translations, "fr") !== undefined).toBe(stays);
  window.dispatch(event(":undo"));
  expect(text()).toBe("The boat waits.|The lamp|Gulls cry.");
});
