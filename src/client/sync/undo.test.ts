import "@client/editing/client";
import "@client/richtext/mounted-editors";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import type { EditorView } from "@client/core/state/editor-view";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { testSystem } from "@client/core/test-system";
import { focusPosition } from "@client/editing/focus/focus-ops";
import { dict, dictById, getIn, type Keyword, lookup, setIn } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  mainOrder,
  type OrderPath,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { Field, Marks } from "@model/document/rich-text";
import { breakDualDialogue, makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exchangeDualOps } from "@model/operations/making/dual-ops";
import { exactOperations } from "@model/operations/making/exact-operations";
import type { DocumentOperation, TextEdit } from "@model/operations/types";
import { bringBack, movingTo } from "@model/operations/undoing/undo";
import { beatsPath } from "@model/outline/cards";
import { expect, test } from "vitest";
import { remoteOpEvents } from "./remote-events";
import "@client/core/window/workplace";
import "@client/editing/paragraphs/history-panel";
import "@features/modes/translation/allowed-edits";
import "./undo";

test.each([
  [":columns", true, false],
  [":treatment", true, false],
  [":arc", true, false],
  [":columns", false, true],
])("an undo with the layout %s, open: %s, gives a text the caret: %s", (layout, isOpen, takesCaret) => {
  const text = newParagraph(":action");
  const ui = { toggles: dict([[":outline/board?", isOpen]]), settings: dict([[":board-layout", layout]]) };
  const document = { paragraphs: dictById([text]), "paragraph-order": [text.id] };
  const window = testSystem({
    state: { topic: [":drafts", "d"], document, edit: { ui } } as unknown as State,
  });
  window.dispatch(event(":undo/focus", { "paragraph-id": text.id }));
  expect(window.state.edit?.selection?.["focus-id"] === text.id).toBe(takesCaret);
});

test.each([
  [":title", true],
  [undefined, false],
] as const)("on the board, undoing a card's field %s gives it the caret: %s", (field, takesCaret) => {
  const card = newParagraph(":outline/beat");
  const document = { paragraphs: dictById([card]), "paragraph-order": [], outline: { beats: [card.id] } };
  const ui = { toggles: dict([[":outline/board?", true]]) };
  const edit = { ui, selection: { "order-path": beatsPath } };
  const window = testSystem({ state: { topic: [":drafts", "d"], document, edit } as unknown as State });
  window.dispatch(event(":undo/focus", { "paragraph-id": card.id, ...(field && { field }) }));
  expect(window.state.edit?.selection?.["focus-id"] === card.id).toBe(takesCaret);
});

test("undoing what was typed in a heading leads back there, and its block has the same name again", () => {
  // A co-writer has removed the block while it was typed, and brought it back with the letters that had come by then.
  const block = newParagraph(":outline/beat", { title: { t: "CharRalie" } });
  const heading = newParagraph(":heading-1", { content: { t: "CharRainlie" }, "beat-id": block.id });
  const last = newParagraph(":general");
  const document = {
    paragraphs: dictById([block, heading, last]),
    "paragraph-order": [heading.id, last.id],
    outline: { beats: [block.id] },
  };
  const change: readonly DocumentOperation[] = [
    [
      ":change-content",
      { "paragraph-id": block.id, field: ":title", change: [{ p: 6, i: "in" }], "everywhere?": true },
    ],
    [":change-content", { "paragraph-id": heading.id, change: [{ p: 4, i: "Rain" }] }],
  ];
  const typed = applyDocumentOperations({ document }, [change[0]!]).document;
  const window = testSystem({
    state: {
      topic: [":drafts", "d"],
      "env-info": { app: "plumetta" },
      document: typed,
      edit: { history: { undos: [{ change }] } },
    } as unknown as State,
  });
  const seen = () => {
    const { document: now, edit } = window.state;
    const names = [lookup(now?.paragraphs, block.id)?.title, lookup(now?.paragraphs, heading.id)?.content];
    return [...names.map((name) => name?.t), edit?.selection?.["focus-id"]];
  };
  window.dispatch(event(":focus/set", { "paragraph-id": last.id, offset: 0 }));
  window.dispatch(event(":undo"));
  expect(seen()).toEqual(["Charlie", "Charlie", heading.id]);
  window.dispatch(event(":redo"));
  expect(seen()).toEqual(["CharRainlie", "CharRainlie", heading.id]);
});

test("whoever undoes a new note is back at the word of the card in which they wrote", () => {
  const card = newParagraph(":outline/beat", { title: { t: "Storm" } });
  const note = newParagraph(":document/note", { title: { t: "" }, "paragraph-order": [] });
  const notes: OrderPath = [":document", ":notes"];
  const document = { paragraphs: dictById([card]), "paragraph-order": [], outline: { beats: [card.id] } };
  const edit = { ui: { toggles: dict([[":outline/board?", true]]) } };
  const window = testSystem({ state: { topic: [":drafts", "d"], document, edit } as unknown as State });
  const write = (id: string, path: OrderPath, offset: number) =>
    window.dispatch(event(":focus/set", { "paragraph-id": id, "order-path": path, field: ":title", offset }));
  write(card.id, [":document", ":outline", ":beats"], 2);
  window.dispatch(
    event(":insert-paragraphs-after", { path: notes, "after-paragraph-id": null, paragraphs: [note] }),
  );
  write(note.id, notes, 0);
  window.dispatch(event(":undo"));
  const { "focus-id": id, focused } = window.state.edit?.selection ?? {};
  expect([id, lookup(focused, card.id)?.offset]).toEqual([card.id, 2]);
});

test.each([
  [":alts", "an alternate that names its line", true],
  [":history", "an alternate that names its line", false],
  [undefined, "an alternate that names its line", false],
  [undefined, "words in an alternate", true],
  [":alts", "an alternate that names a line that a co-writer has joined to that", true],
])("with the panel %s, the undo of %s gives it the caret: %s", (tab, what, takesCaret) => {
  const text = newParagraph(":action");
  const line = what.includes("joined") ? newParagraph(":action").id : text.id;
  const alternate = newParagraph(":action", { "alt?": true, "parent-id": line });
  const place = {
    "paragraph-id": alternate.id,
    "order-path": childOrder(text.id, ":alts"),
    ...(what.startsWith("words") && { offset: 0 }),
  };
  const document = {
    paragraphs: dictById([{ ...text, alts: [alternate.id] }, alternate]),
    "paragraph-order": [text.id],
  };
  const edit = { "history/paragraph": tab && { "paragraph-id": text.id, tab } };
  const window = testSystem({ state: { topic: [":drafts", "d"], document, edit } as unknown as State });
  window.dispatch(event(":undo/focus", place));
  expect(window.state.edit?.selection?.["focus-id"] === alternate.id).toBe(takesCaret);
});

test("undoing a dual dialogue leaves the caret in its speeches, and not in the one above", () => {
  const [above, cue, speech] = [":action", ":character", ":dialogue"].map((kind) =>
    newParagraph(kind as Keyword, { content: { t: kind } }),
  ) as [Paragraph, Paragraph, Paragraph];
  const [dual, old] = makeDualDialogue([cue, speech])!;
  const change = exchangeDualOps({ path: mainOrder, "after-paragraph-id": above.id }, old, [dual]);
  const document = { paragraphs: dictById([above, dual]), "paragraph-order": [above.id, dual.id] };
  const edit = { history: { undos: [{ change }] } };
  const window = testSystem({ state: { topic: [":drafts", "d"], document, edit } as unknown as State });
  window.dispatch(event(":undo"));
  expect(window.state.document?.["paragraph-order"]).toEqual([above.id, cue.id, speech.id]);
  expect(window.state.edit?.selection?.["focus-id"]).toBe(speech.id);
});

test("an undo takes back no word of a translation that a co-writer's dual dialogue hides; the next one goes on", () => {
  const [above, cue, speech] = [":action", ":character", ":dialogue"].map((kind) =>
    newParagraph(kind as Keyword, { content: { t: kind } }),
  ) as [Paragraph, Paragraph, Paragraph];
  const lines = [above, cue, speech];
  const document = { paragraphs: dictById(lines), "paragraph-order": lines.map(({ id }) => id) };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  const french = [":translations", "fr"] as const;
  for (const { id } of [above, speech])
    window.dispatch(
      event(":change-content", { "paragraph-id": id, field: french, change: [{ p: 0, i: "Tard" }] }),
    );
  const receive = (old: readonly Paragraph[], fresh: readonly Paragraph[]) => {
    const place = { path: mainOrder, "after-paragraph-id": above.id };
    const operations = exactOperations(window.state, exchangeDualOps(place, old, fresh));
    applyToState(window.system, noteRemoteOps(window.state, operations));
    for (const each of remoteOpEvents(operations)) window.dispatch(each);
  };
  const [dual, old] = makeDualDialogue(orderParagraphs(window.state).slice(1))!;
  receive(old, [dual]);
  for (let press = 0; press < 2; press++) window.dispatch(event(":undo"));
  const left = paragraphById(window.state, dual.id)!;
  receive([left], breakDualDialogue(left));
  const texts = [above, speech].map(({ id }) => fieldValue(paragraphById(window.state, id), french).t);
  expect(texts).toEqual(["", "Tard"]);
});

test.each([
  [false, ":columns", ":board"],
  [true, ":columns", ":script"],
  [true, ":treatment", ":script"],
])("a step is undone where it was made (on the board: %s, then %s: %s)", (onBoard, layout, expected) => {
  const text = newParagraph(":action");
  const ui = { toggles: dict([[":outline/board?", onBoard]]), settings: dict([[":board-layout", layout]]) };
  const document = { paragraphs: dictById([text]), "paragraph-order": [text.id] };
  const change: DocumentOperation[] = [
    [":change-content", { "paragraph-id": text.id, change: [{ p: 0, i: "a" }] }],
  ];
  const step = (view: EditorView) => ({ change, view });
  const undos = [step(expected as EditorView), step(onBoard ? ":board" : ":script")];
  const typed = setIn(document, [":paragraphs", text.id, ":content", ":t"], "aa");
  const window = testSystem({
    state: { topic: [":drafts", "d"], document: typed, edit: { ui, history: { undos } } } as unknown as State,
  });
  const views = () =>
    window.events().flatMap(([id, payload]) => (id === ":nav-bar/set-view" ? [payload] : []));
  window.dispatch(event(":undo"));
  expect(views()).toEqual([]);
  window.dispatch(event(":undo"));
  expect(views()).toMatchObject([{ view: expected }]);
});

test("undo tells of what it takes back in a dialog that is closed, and takes nothing back behind an open one", () => {
  const line = newParagraph(":action");
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const window = testSystem({ state: { topic: [":drafts", "d"], document, edit: {} } as unknown as State });
  const type = (p: number, i: string) =>
    window.dispatch(event(":change-content", { "paragraph-id": line.id, change: [{ p, i }] }));
  const undo = () => {
    window.dispatch(event(":undo"));
    const told = window.events().filter(([id]) => id === ":notifications/show");
    return [lookup(window.state.document!.paragraphs, line.id)?.content?.t, told.length];
  };
  window.dispatch(event(":window/work-in", { id: "a", name: "Pages" }));
  type(0, "Seen");
  window.dispatch(event(":window/work-in", { id: "b", name: "Sounds" }));
  // The first one has faded out behind it.
  window.dispatch(event(":window/leave-work", { id: "a" }));
  expect(undo()).toEqual(["Seen", 0]);
  window.dispatch(event(":window/leave-work", { id: "b" }));
  expect(undo()).toEqual(["", 1]);
  window.dispatch(event(":window/work-in", { id: "c", name: "Format: Action" }));
  type(0, "Heard");
  window.dispatch(event(":window/work-in", { id: "c", name: "Format: Scene" }));
  expect(undo()).toEqual(["", 2]);
});

test("an undo names the mode in which the step was made, once that is closed", () => {
  const line = newParagraph(":production/shot");
  const document = { paragraphs: dictById([line]), "paragraph-order": [] };
  const edit = { "shot-list-mode": { "open?": true } };
  const window = testSystem({ state: { topic: [":drafts", "d"], document, edit } as unknown as State });
  const told = () => window.events().filter(([id]) => id === ":notifications/show").length;
  window.dispatch(event(":change-content", { "paragraph-id": line.id, change: [{ p: 0, i: "Close" }] }));
  for (const id of [":undo", ":redo"] as const) window.dispatch(event(id));
  expect(told()).toBe(0);
  window.system[":app-state"].value = setIn(window.state, [":edit", ":shot-list-mode", ":open?"], false);
  for (const id of [":undo", ":redo"] as const) window.dispatch(event(id));
  expect(told()).toBe(2);
});

test("what is typed after an undo is a step of its own", () => {
  const [one, other] = [newParagraph(":action"), newParagraph(":action")];
  const document = { paragraphs: dictById([one, other]), "paragraph-order": [one.id, other.id] };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  const type = (id: string, p: number, i: string) =>
    window.dispatch(event(":change-content", { "paragraph-id": id, change: [{ p, i }] }));
  type(one.id, 0, "Written long ago");
  type(other.id, 0, "A mistake");
  window.dispatch(event(":undo"));
  type(one.id, 16, " by me");
  window.dispatch(event(":undo"));
  expect(lookup(window.state.document!.paragraphs, one.id)?.content?.t).toBe("Written long ago");
});

test("the undo after a change of the title page takes nothing back in the text, and the next one does", () => {
  const line = newParagraph(":action");
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  const text = () => lookup(window.state.document!.paragraphs, line.id)?.content?.t;
  const typed = (i: string) => ({ "paragraph-id": line.id, change: [{ p: 0, i }] });
  window.dispatch(event(":change-content", typed("Rain.")));
  for (let field = 0; field < 2; field++)
    window.dispatch(event(":undo/changed-beside", { what: ":title-page" }));
  const theirs: DocumentOperation[] = [[":change-content", typed("Dawn. ")]];
  applyToState(window.system, noteRemoteOps(window.state, theirs));
  for (const each of remoteOpEvents(theirs)) window.dispatch(each);
  const seen = [1, 2].map(() => {
    window.dispatch(event(":undo"));
    return [text(), window.events().filter(([id]) => id === ":notifications/show").length];
  });
  expect(seen).toEqual([
    ["Dawn. Rain.", 1],
    ["Dawn. ", 1],
  ]);
});

test("a cut line in which a co-writer writes on once it is pasted stays whole while paste and cut are undone", () => {
  const [above, line, below, own] = ["Above", "The boat waits.", "Below", ""].map((t) =>
    newParagraph(":action", { content: { t } }),
  ) as [Paragraph, Paragraph, Paragraph, Paragraph];
  const lines = [above, line, below];
  const document = { paragraphs: dictById(lines), "paragraph-order": lines.map(({ id }) => id) };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  const texts = () => orderParagraphs(window.state).map(({ content }) => content?.t);
  const at = (id: string, paragraph: Paragraph) => ({
    path: mainOrder,
    "after-paragraph-id": id,
    paragraphs: [paragraph],
  });
  const steps: (readonly DocumentOperation[])[] = [];
  const now = () => applyDocumentOperations({ document }, steps.flat());
  const add = (...step: readonly DocumentOperation[]) => steps.push(exactOperations(now(), step));
  add([":remove-paragraphs-after", at(above.id, line)]);
  add([":insert-paragraphs-after", at(below.id, own)]);
  const back = bringBack(now(), steps[0]![0] as never, steps[1]!)!;
  add(...back.operations, ...movingTo(back, mainOrder, own.id), [
    ":remove-paragraphs-after",
    at(below.id, own),
  ]);
  const undos = steps.map((change) => ({ change }));
  const typing: DocumentOperation[] = [
    [":change-content", { "paragraph-id": line.id, change: [{ p: 4, i: "old " }] }],
  ];
  applyToState(window.system, [
    setAt([":document"], now().document),
    setAt([":edit"], { history: { undos } }),
  ]);
  applyToState(window.system, noteRemoteOps(window.state, typing));
  for (const each of remoteOpEvents(typing)) window.dispatch(each);
  expect(texts()).toEqual(["Above", "Below", "The old boat waits."]);
  for (const _ of steps) window.dispatch(event(":undo"));
  expect(texts()).toEqual(["Above", "The old boat waits.", "Below"]);
});

test("a sentence that a co-writer has cut goes with its undo once they have pasted it into a line of their own", () => {
  const [above, below] = [newParagraph(":action"), newParagraph(":action", { content: { t: "Below" } })];
  const [written, theirs] = [newParagraph(":action", { content: { t: "Rain" } }), newParagraph(":action")];
  const document = { paragraphs: dictById([above, below]), "paragraph-order": [above.id, below.id] };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  const order = () => orderParagraphs(window.state);
  const receive = (...given: readonly DocumentOperation[]) => {
    const operations = exactOperations(window.state, given);
    applyToState(window.system, noteRemoteOps(window.state, operations));
    for (const each of remoteOpEvents(operations)) window.dispatch(each);
  };
  const line = { path: mainOrder, "after-paragraph-id": above.id, paragraphs: [written] };
  const place = { path: mainOrder, "after-paragraph-id": below.id, paragraphs: [theirs] };
  window.dispatch(event(":insert-paragraphs-after", line));
  receive([":remove-paragraphs-after", line], [":insert-paragraphs-after", place]);
  const back = bringBack(
    { document: window.state.document! },
    [":remove-paragraphs-after", line],
    [[":insert-paragraphs-after", place]],
  )!;
  receive(...back.operations, ...movingTo(back, mainOrder, theirs.id), [":remove-paragraphs-after", place]);
  expect(order()).toEqual([above, below, written]);
  window.dispatch(event(":undo"));
  expect(order()).toEqual([above, below]);
});

test("the step below one that can't be undone still goes", () => {
  const [line, above, added] = [newParagraph(":action"), newParagraph(":action"), newParagraph(":action")];
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  const receive = (...ops: readonly DocumentOperation[]) => {
    applyToState(window.system, noteRemoteOps(window.state, ops));
    for (const each of remoteOpEvents(ops)) window.dispatch(each);
  };
  const typing = (p: number, i: string) => ({ "paragraph-id": line.id, change: [{ p, i }] });
  window.dispatch(event(":change-content", typing(0, "Rain")));
  const at = { path: mainOrder, "after-paragraph-id": null };
  window.dispatch(event(":insert-paragraphs-after", { ...at, paragraphs: [above] }));
  receive(
    [":change-content", typing(0, "The ")],
    [":insert-paragraphs-after", { path: mainOrder, "after-paragraph-id": above.id, paragraphs: [added] }],
    // It says that another line was the first.
    [":remove-paragraphs-after", { ...at, paragraphs: [newParagraph(":action")] }],
  );
  window.dispatch(event(":undo"));
  expect(window.effects.map(([, value]) => getIn(value, [":error-msg"]))).toContain("undo-error");
  window.dispatch(event(":undo"));
  expect(paragraphById(window.state, line.id)?.content?.t).toBe("The ");
});

test("choosing what is chosen already leaves what can be redone", () => {
  const line = newParagraph(":action");
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  const choose = (color: string) =>
    window.dispatch(
      event(":set-fields", { "paragraph-id": line.id, to: dict<Field, unknown>([[":color", color]]) }),
    );
  for (const color of ["red", "blue"]) choose(color);
  window.dispatch(event(":undo"));
  choose("red");
  window.dispatch(event(":redo"));
  expect(getIn(window.state.document, [":paragraphs", line.id, ":color"])).toBe("blue");
});

/**
 * "|" is a co-writer's letter at the start of the line, "_" a second without a key, "<" Backspace, "*" typed over it all.
 * With "^" all that is in the line gets the marks of what is new, with "+" it gets bold.
 */
test.each([
  ["one two", ""],
  ["one|two", "|"],
  ["on|w<|e", "||"],
  ["one^ two| three", "|"],
  ["one+ two| three", "|"],
  ["one^ two____*wo", "one two"],
  ["one+ two____*wo", "one two"],
  ["one___two", ""],
  ["one____two", "one"],
  ["one____two|three", "|one"],
  ["one____*wo", "one"],
  ["one____*|w<w|o", "||one"],
  [`${"on_e__".repeat(6)}t${"w_o__".repeat(2)} three`, `${"one".repeat(6)}twowo`],
])("one undo of a run of typing: %s", (keys, left) => {
  const line = newParagraph(":action");
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  let now = 0;
  const state = { topic: [":drafts", "d"], document } as unknown as State;
  const window = testSystem({ state, now: () => now });
  const text = () => lookup(window.state.document!.paragraphs, line.id)?.content?.t ?? "";
  const typed = (...change: readonly TextEdit[]) => ({ "paragraph-id": line.id, change });
  for (const key of keys) {
    const end = text().length;
    if (key === "_") now += 1000;
    else if (key === "^" || key === "+") {
      const marks: Marks = key === "^" ? { ins: true } : { b: true };
      const content = { t: text(), ms: [{ start: 0, end, marks }] };
      applyToState(window.system, [setAt([":document", ":paragraphs", line.id, ":content"], content)]);
    } else if (key === "|") {
      const ops: DocumentOperation[] = [[":change-content", typed({ p: 0, i: "|" })]];
      applyToState(window.system, noteRemoteOps(window.state, ops));
      for (const each of remoteOpEvents(ops)) window.dispatch(each);
    } else {
      const typedOver = key === "*" ? [{ p: 1, d: text() }] : [];
      const edit = key === "<" ? { p: end - 1, d: text().at(-1)! } : { p: key === "*" ? 0 : end, i: key };
      window.dispatch(event(":change-content", typed(edit, ...typedOver)));
    }
  }
  const written = text();
  window.dispatch(event(":undo"));
  expect(text()).toBe(left);
  window.dispatch(event(":redo"));
  expect(text()).toBe(written);
});

/** By Backspace, so that only the first or last letter is beside the co-writer. */
const byLetters: readonly TextEdit[] = [..."taob"].map((d, k) => ({ p: 11 - k, d }));

test.each<readonly [string, number, readonly TextEdit[], string, isAway: boolean]>([
  ["behind", 8, byLetters, "The old XYboat waits.", false],
  ["before", 12, byLetters, "The old boatXY waits.", false],
  ["before, though their line was lost,", 12, byLetters, "The old boatXY waits.", true],
  ["on both sides of", 10, [{ p: 8, d: "boat" }], "The old boXYat waits.", false],
  ["on both sides, letter by letter, of", 10, byLetters, "The old boXYat waits.", false],
])(
  "a deleted word comes back %s what a co-writer there has written meanwhile",
  (_, caret, edits, whole, isAway) => {
    const line = newParagraph(":action", { content: { t: "The old boat waits." } });
    const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
    const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
    const text = () => lookup(window.state.document!.paragraphs, line.id)?.content?.t;
    window.dispatch(
      event(":collab/cursor", { account: "ada", cursor: { "paragraph-id": line.id, offset: caret } }),
    );
    if (isAway) window.dispatch(event(":collab/cursor", { account: "ada", cursor: null }));
    for (const edit of edits)
      window.dispatch(event(":change-content", { "paragraph-id": line.id, change: [edit] }));
    const typing = ["X", "Y"].map((i, k): DocumentOperation => {
      return [":change-content", { "paragraph-id": line.id, change: [{ p: 8 + k, i }] }];
    });
    applyToState(window.system, noteRemoteOps(window.state, typing));
    for (const each of remoteOpEvents(typing)) window.dispatch(each);
    expect(text()).toBe("The old XY waits.");
    window.dispatch(event(":undo"));
    expect(text()).toBe(whole);
  },
);

test("a sentence that a co-writer has corrected comes back with the caret behind it", () => {
  const line = newParagraph(":action", { content: { t: "Night. Rain." } });
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  const seen = () => {
    const { offset } = focusPosition(window.state, line.id)!;
    const { t } = paragraphById(window.state, line.id)!.content!;
    return typeof offset === "number" && `${t.slice(0, offset)}^${t.slice(offset)}`;
  };
  const change = [{ p: 6, i: " He opens teh box." }];
  window.dispatch(event(":change-content", { "paragraph-id": line.id, change }));
  const correction: readonly TextEdit[] = [
    { p: 16, i: "the" },
    { p: 19, d: "teh" },
  ];
  const remote: readonly DocumentOperation[] = [
    [":change-content", { "paragraph-id": line.id, change: correction }],
  ];
  applyToState(window.system, noteRemoteOps(window.state, remote));
  for (const each of remoteOpEvents(remote)) window.dispatch(each);
  window.dispatch(event(":undo"));
  expect(seen()).toBe("Night.the^ Rain.");
  window.dispatch(event(":redo"));
  expect(seen()).toBe("Night. He opens the box.^ Rain.");
});

test("what an input method writes on a new line is one step with it, and with what follows", () => {
  const line = newParagraph(":action", { content: { t: "Above" } });
  const added = newParagraph(":action");
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const state = { topic: [":drafts", "d"], document } as unknown as State;
  const window = testSystem({ state });
  const change = (...edits: readonly TextEdit[]) =>
    window.dispatch(event(":change-content", { "paragraph-id": added.id, change: edits }));
  window.dispatch(
    event(":insert-paragraphs-after", {
      path: mainOrder,
      "after-paragraph-id": line.id,
      paragraphs: [added],
    }),
  );
  for (const [p, first, whole] of [
    [0, "ㅎ", "하"],
    [1, "ㄴ", "나"],
  ] as const) {
    window.dispatch(event(":richtext/composing", true));
    change({ p, i: first });
    change({ p, d: first }, { p, i: whole });
    window.dispatch(event(":richtext/composing", false));
  }
  change({ p: 2, i: "!" });
  expect(lookup(window.state.document!.paragraphs, added.id)?.content?.t).toBe("하나!");
  window.dispatch(event(":undo"));
  expect(window.state.document!["paragraph-order"]).toEqual([line.id]);
});

test("undoing a join leaves the caret where it shows, and not in a translation or an alternate that doesn't", () => {
  const [line, next] = ["One", "Two"].map((t) =>
    newParagraph(":action", { content: { t }, translations: dict([["fr", { t: `${t}, en bref` }]]) }),
  ) as [Paragraph, Paragraph];
  const alternate = newParagraph(":action", { "alt?": true, "parent-id": next.id });
  const paragraphs = dictById([line, { ...next, alts: [alternate.id] }, alternate]);
  const document = { paragraphs, "paragraph-order": [line.id, next.id] };
  const window = testSystem({ state: { topic: [":drafts", "d"], document } as unknown as State });
  window.dispatch(
    event(":paragraphs/join", { "paragraph-id": line.id, "order-path": mainOrder, direction: ":down" }),
  );
  window.dispatch(event(":undo"));
  expect(window.state.document?.["paragraph-order"]).toEqual([line.id, next.id]);
  expect(window.state.edit?.selection).toMatchObject({
    "focus-id": next.id,
    focused: dict([[next.id, { offset: 0 }]]),
  });
});

test("a line that was written only in the translation goes and comes with its words", () => {
  const [line, added] = [newParagraph(":action"), newParagraph(":action")];
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const edit = { "translation-mode": { "open?": true, "translation-id": "fr" } };
  const window = testSystem({ state: { topic: [":drafts", "d"], document, edit } as unknown as State });
  const words = () => orderParagraphs(window.state).map(({ translations }) => lookup(translations, "fr")?.t);
  window.dispatch(
    event(":insert-paragraphs-after", {
      "after-paragraph-id": line.id,
      path: mainOrder,
      paragraphs: [added],
    }),
  );
  const field = [":translations", "fr"] as const;
  window.dispatch(
    event(":change-content", { "paragraph-id": added.id, field, change: [{ p: 0, i: "Oui" }] }),
  );
  expect(words()).toEqual([undefined, "Oui"]);
  window.dispatch(event(":undo"));
  expect(words()).toEqual([undefined]);
  window.dispatch(event(":redo"));
  expect(words()).toEqual([undefined, "Oui"]);
});
