import { dictById, equal, lookup } from "@model/data";
import { analyseDocument } from "@model/document/analysis/analyse-document";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { newParagraph } from "@model/document/new-paragraph";
import {
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { outlineFromTemplate } from "@model/operations/making/apply-template";
import { exactOperations } from "@model/operations/making/exact-operations";
import { transformOpLists } from "@model/operations/transform";
import type { TextChange } from "@model/operations/types";
import { inverse } from "@model/operations/undoing/inverse";
import { textIn } from "@model/texts/texts";
import { describe, expect, test } from "vitest";
import { templateBeats } from "./act-templates";
import {
  type HoldsOutline,
  insertOp,
  kindBelow,
  moveOps,
  newBeatOps,
  newBeatsForParagraphs,
  type Operations,
  removeBeatsOps,
  removeOps,
  staysOps,
} from "./beat-ops";
import { type BeatDrop, dropBeatsOps, dropColumnOps } from "./board-drops";
import { beatsPath, setFieldOps } from "./cards";
import { dropContentsItemOps } from "./contents-drops";
import { namesakeOps, withShownNames } from "./namesakes";
import { beatOrder, linkedParagraph, sectionIds } from "./outline";
import { after, boardOf, id, outline, scriptOf } from "./test-outline";

const story = "One: A B | Two: C D | inbox: X";
const set = (state: HoldsOutline, name: string, field: `:${string}`, value: unknown) =>
  after(state, setFieldOps(paragraphById(state, id(name)), field, value));
const drop = (state: HoldsOutline, beats: string, to: string | null, how: Partial<BeatDrop> = {}) =>
  dropBeatsOps(state, {
    "beat-ids": beats.split(" ").map(id),
    "to-id": to === null ? to : id(to),
    now: new Date(),
    ...how,
  });
const title = { "new-column?": true };
const inbox = { "inbox?": true };

test.each([
  ["A", "C", {}, "One: B | Two: C A D | inbox: X", "B1 B2 C1 C2 A1 A2 D1 D2"],
  ["C", "B", {}, "One: A B C | Two: D | inbox: X", "A1 A2 B1 B2 C1 C2 D1 D2"],
  ["D", "C", title, "One: A B | Two: D C | inbox: X", "A1 A2 B1 B2 D1 D2 C1 C2"],
  ["B", "C", title, "One: A | Two: B C D | inbox: X", "A1 A2 B1 B2 C1 C2 D1 D2"],
  ["C", "A", title, "One: C A B | Two: D | inbox: X", "C1 C2 A1 A2 B1 B2 D1 D2"],
  ["A B", "B", {}, story, "A1 A2 B1 B2 C1 C2 D1 D2"],
  ["C D", "A", {}, "One: A C D B | inbox: X", "A1 A2 C1 C2 D1 D2 B1 B2"],
  ["X", "B", {}, "One: A B X | Two: C D", "A1 A2 B1 B2 _ C1 C2 D1 D2"],
  ["C", "X", inbox, "One: A B | Two: D | inbox: X C", "A1 A2 B1 B2 D1 D2"],
  ["A C", "D", {}, "One: B | Two: D A C | inbox: X", "B1 B2 D1 D2 A1 A2 C1 C2"],
  ["A C", null, inbox, "One: B | Two: D | inbox: A C X", "B1 B2 D1 D2"],
  ["A", "gone", {}, story, "A1 A2 B1 B2 C1 C2 D1 D2"],
])("%s dropped on %s %o, and one undo", (beats, to, how, board, script) => {
  const before = outline(story);
  const operations = exactOperations(before, drop(before, beats, to, how));
  const dropped = applyDocumentOperations(before, operations);
  expect([boardOf(dropped), scriptOf(dropped)]).toEqual([board, script]);
  const undone = applyDocumentOperations(dropped, operations.map(inverse).reverse());
  expect([boardOf(undone), scriptOf(undone)]).toEqual([story, scriptOf(before)]);
});

test("the text of a beat that goes to the inbox is stashed, and the script is never empty", () => {
  const before = outline("One: A");
  const state = after(before, drop(before, "A", null, inbox));
  const [item] = orderParagraphs(state, [":document", ":stash"]);
  expect([item?.["stash-title"], item?.["paragraph-order"]]).toEqual(["A", ["A1", "A2"]]);
  expect(scriptOf(state)).toBe("_");
});

test("beats that return to the board bring their text out of the stash, one by one", () => {
  const before = outline("One: A B C D");
  const stashed = after(before, drop(before, "A B", null, inbox));
  const half = after(stashed, drop(stashed, "A", "C"));
  expect([boardOf(half), scriptOf(half)]).toEqual(["One: C A D | inbox: B", "C1 C2 A1 A2 D1 D2"]);
  const whole = after(half, drop(half, "B", "D"));
  expect([scriptOf(whole), whole.document?.stash]).toEqual(["C1 C2 A1 A2 D1 D2 B1 B2", []]);
});

test("a heading in which nobody wrote leaves no stash item", () => {
  const before = outline(story);
  const placed = after(before, drop(before, "X", "B"));
  const back = after(placed, drop(placed, "X", null, inbox));
  expect([scriptOf(back), back.document?.stash]).toEqual([scriptOf(before), undefined]);
});

test("a sequence stays behind its first beat, unless the whole of it is dragged", () => {
  const state = set(outline(story), "A", ":sequence", { name: "Night" });
  const names = (result: HoldsOutline) =>
    ["A", "B", "C"].map((each) => paragraphById(result, id(each))?.sequence?.name);
  expect(names(after(state, drop(state, "A", "D")))).toEqual([undefined, "Night", undefined]);
  expect(names(after(state, drop(state, "A B", "D", { "sequence?": true })))).toEqual([
    "Night",
    undefined,
    undefined,
  ]);
  expect(names(after(state, removeBeatsOps(state, [id("A"), id("B")])))).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  expect(names(after(state, drop(state, "A", "C", title)))).toEqual([undefined, "Night", undefined]);
  const ofOne = set(outline(story), "B", ":sequence", { name: "Night" });
  expect(names(after(ofOne, drop(ofOne, "B", "C", title)))).toEqual([undefined, "Night", undefined]);
});

test.each([
  ["behind another act", "E", "One: A B | Three: E | Two: C D"],
  ["to the front", null, "Two: C D | One: A B | Three: E"],
  ["into another act, and takes over nothing there", "A", "One: A B C D | Three: E"],
  ["behind the act before it", "B", "One: A B C D | Three: E"],
])("a sequence that is a whole act goes %s", (_, to, board) => {
  const state = set(outline("One: A B | Two: C D | Three: E"), "C", ":sequence", { name: "Night" });
  expect(boardOf(after(state, drop(state, "C D", to, { "sequence?": true })))).toBe(board);
});

test("a sequence that goes to the head of an act takes over no beat that stands in none", () => {
  const state = set(outline("One: A B | Two: C D E"), "D", ":sequence", { name: "Night" });
  const how = { ...title, "sequence?": true };
  expect(boardOf(after(state, drop(state, "D E", "A", how)))).toBe("One: A B D E | Two: C");
});

test.each([
  ["C", null, "Two: C D | : A B"],
  ["A", "D", "Two: C D | : A B"],
  ["C", "A", "A B | Two: C D"],
  ["C", "C", "A B | Two: C D"],
])("the column of %s dropped after %s keeps the unnamed first one apart", (beat, to, board) => {
  const state = outline("A B | Two: C D");
  expect(boardOf(after(state, dropColumnOps(state, id(beat), to === null ? to : id(to))))).toBe(board);
});

test.each([
  ["C", {}, "One: A B | Two: D | inbox: X", "A1 A2 B1 B2 D1 D2"],
  ["C", { "keep-script?": true }, "One: A B | Two: D | inbox: X", "A1 A2 B1 B2 C1 C2 D1 D2"],
  ["A", { "keep-beat?": true }, "One: B | Two: C D | inbox: A X", "B1 B2 C1 C2 D1 D2"],
  ["A B C D X", {}, "", "_"],
])("removing %s %o", (beats, how, board, script) => {
  const before = outline(story);
  const state = after(before, removeBeatsOps(before, beats.split(" ").map(id), how));
  expect([boardOf(state), scriptOf(state)]).toEqual([board, script]);
});

test.each([
  ["to the inbox", "kestranepro", { "keep-beat?": true }, "A1 A2 B1 B2"],
  ["to the inbox", "plumetta", { "keep-beat?": true }, "A1 A2 B1 B2"],
  [
    "to the inbox from the page",
    "kestranepro",
    { "keep-beat?": true, "keep-heading?": true },
    "A1 A2 _ B1 B2",
  ],
  ["away", "kestranepro", {}, "A1 A2 B1 B2"],
  ["away, with its name in the text", "plumetta", {}, "A1 A2 X B1 B2"],
])("a planned beat that goes %s in %s leaves no empty scene", (_, app, how, script) => {
  const start = outline("One: A B | inbox: X", app);
  const planned = after(start, drop(start, "X", "A"));
  const remove = { ...how, "keep-script?": true };
  expect(scriptOf(after(planned, removeBeatsOps(planned, [id("X")], remove)))).toBe(script);
  const written = after(planned, [
    insertOp(mainOrder, linkedParagraph(planned, id("X"))?.id, [newParagraph(":action")]),
  ]);
  expect(orderIds(after(written, removeBeatsOps(written, [id("X")], remove)))).toEqual(orderIds(written));
});

test("beats lie in the inbox in the order of the script", () => {
  const start = outline("One: A B C D | inbox: X");
  const state = after(start, moveOps(start, beatsPath, [id("C"), id("B")], null));
  const how = { "keep-script?": true, "keep-beat?": true };
  expect(boardOf(after(state, removeBeatsOps(state, [id("C"), id("B")], how)))).toBe(
    "One: A D | inbox: B C X",
  );
});

const words = (...names: string[]) => names.map(id);
test.each<[string, (state: HoldsOutline) => Operations, string]>([
  ["deleted", (state) => removeOps(state, mainOrder, words("C1", "C2")), "One: A B | Two: D E | inbox: C"],
  ["deleted alone", (state) => removeOps(state, mainOrder, words("C1")), "One: A B | Two: D E | inbox: C"],
  ["moved", (state) => moveOps(state, mainOrder, words("C1", "C2"), id("E2")), "One: A B | Two: D E C"],
  ["moved by a line", (state) => moveOps(state, mainOrder, words("C1"), id("B1")), "One: A B | Two: C D E"],
  [
    "deleted with the end of another act",
    (state) => removeOps(state, mainOrder, words("B1", "B2", "C1")),
    "One: A | Two: D E | inbox: B C",
  ],
  [
    "moved with all of its act",
    (state) => moveOps(state, mainOrder, words("C1", "C2", "D1", "D2", "E1", "E2"), null),
    "Two: C D E | One: A B",
  ],
])("an act stays where it is when its first heading is %s in the text", (_, edit, board) => {
  const before = outline("One: A B | Two: C D E");
  const edited = edit(before);
  expect(boardOf(after(before, [...staysOps(before, edited), ...edited]))).toBe(board);
});

test("a beat that is renamed while it goes and its text stays keeps that", () => {
  const start = outline(story);
  const typing: Operations = [
    [":change-content", { "paragraph-id": id("C"), field: ":title", change: [{ p: 1, i: "!" }] }],
  ];
  const removing = removeBeatsOps(start, [id("C")], { "keep-script?": true });
  const both = [typing, removing].map((operations) => exactOperations(start, operations));
  for (const [first, later] of [both, both.toReversed()]) {
    const [firstAfter, laterAfter] = transformOpLists(first!, later!);
    const state = applyDocumentOperations(start, [...first!, ...laterAfter.flat()]);
    expect(boardOf(state)).toBe("One: A B C! | Two: D | inbox: X");
    expect(equal(applyDocumentOperations(start, [...later!, ...firstAfter]), state)).toBe(true);
  }
});

test("the empty heading with which a screenplay starts is that of the first beat", () => {
  const heading = newParagraph(":scene");
  const empty: HoldsOutline = {
    "env-info": { app: "kestranepro" },
    document: { paragraphs: dictById([heading]), "paragraph-order": [heading.id] },
  };
  const { beat: first, scene, ops } = newBeatOps(empty, { "connect?": true });
  const begun = after(empty, ops);
  expect([scene?.id, linkedParagraph(begun, first.id)?.id, scriptOf(begun)]).toEqual([
    heading.id,
    heading.id,
    "_",
  ]);
  const planned = after(
    empty,
    outlineFromTemplate(empty, templateBeats(":three-act", textIn()), { app: "kestranepro" })!,
  );
  expect(orderIds(planned)).toHaveLength(beatOrder(planned).length);
});

test("the empty line with which a document starts is the text of its first block", () => {
  const lines = [newParagraph(":title"), newParagraph(":general")];
  const document = { paragraphs: dictById(lines), "paragraph-order": lines.map((each) => each.id) };
  const state: HoldsOutline = { "env-info": { app: "plumetta" }, document };
  const begun = after(state, newBeatOps(state, { "connect?": true }).ops);
  expect(orderParagraphs(begun).map(({ kind }) => kind)).toEqual([":title", ":heading-1", ":general"]);
});

test("nothing lands above a document's title", () => {
  const plain = outline("One: A | Two: B | inbox: X", "plumetta");
  const state = after(plain, [
    insertOp(mainOrder, null, [{ id: id("T"), kind: ":title", content: { t: "T" } }]),
  ]);
  const added = newBeatOps(state, { "previous-beat-id": id("X"), "connect?": true }).ops;
  expect(scriptOf(after(state, added))).toBe("T _ A1 A2 B1 B2");
  expect(scriptOf(after(state, dropColumnOps(state, id("B"), null)))).toBe("T B1 B2 A1 A2");
});

test("a beat made from a scene is named as the script shows it", () => {
  const lines = [newParagraph(":scene", { content: { t: "Int. house" } })];
  const script = after(outline("A"), [insertOp(mainOrder, id("A2"), lines)]);
  expect(boardOf(after(script, newBeatsForParagraphs(script, [lines[0]!.id])))).toBe("A INT. HOUSE");
});

test("the first link counts and a link without a beat is none, in the analysis too", () => {
  let state = outline("One: A B C D");
  let analysis = mergeAnalysis(undefined, analyseDocument(state));
  const analysed = () => {
    analysis = mergeAnalysis(analysis, analyseDocument(state, { "cached-result": analysis }));
    return analysis["nav-items-order"].join(" ");
  };
  state = set(state, "C1", ":beat-id", "A");
  expect(sectionIds(state, id("B"))).toEqual(["B1", "B2", "C1", "C2"]);
  expect(analysed()).toBe("A B B1 C1 D");
  state = after(state, removeOps(state, beatsPath, [id("D")]));
  expect(analysed()).toBe("A B B1 C1 D1");
  expect(boardOf(after(state, drop(state, "A", "B")))).toBe("One: B A | inbox: C");
});

test("a block's text ends at the next heading of its level, in the analysis too", () => {
  const kinds = [":heading-2", ":general", ":heading-3", ":heading-2", ":general"] as const;
  const [head, ...lines] = kinds.map((kind) => newParagraph(kind));
  const text = [{ ...head!, "beat-id": id("X") }, ...lines];
  const state = after(outline("inbox: X", "plumetta"), [insertOp(mainOrder, null, text)]);
  const { paragraphs } = mergeAnalysis(undefined, analyseDocument(state));
  const isPart = ({ id: line }: Paragraph) => lookup(paragraphs, line)?.["part-of-beat-id"] === id("X");
  const own = text.slice(0, 3).map((line) => line.id);
  expect(sectionIds(state, id("X"))).toEqual(own);
  expect(text.filter(isPart).map((line) => line.id)).toEqual(own);
});

test.each([
  ["a beat takes its scenes along and leaves its act", "A", "D", "One: C D A", "C1 C2 D1 D2 A1 A2 B1 B2"],
  ["a first scene leaves the beat to the second", "A1", "C", "One: A C D", "B1 B2 C1 C2 A1 A2 D1 D2"],
  ["a scene on a beat becomes its first", "B1", "A", "One: A C D", "B1 B2 A1 A2 C1 C2 D1 D2"],
  ["a beat on its own scene does nothing", "A", "B1", "One: A C D", "A1 A2 B1 B2 C1 C2 D1 D2"],
])("in the contents %s", (_, item, target, board, script) => {
  const plain = outline("One: A B C D");
  const before = after(plain, removeBeatsOps(plain, [id("B")], { "keep-script?": true }));
  const state = after(before, dropContentsItemOps(before, id(item), id(target)));
  expect([boardOf(state), scriptOf(state)]).toEqual([board, script]);
});

test.each([
  ["stays where it is", undefined, [undefined, "Night", undefined]],
  ["goes along if that is all of it", "Day", ["Night", "Day", undefined]],
])("in the contents the sequence that a beat begins %s", (_, next, names) => {
  const plain = set(outline("One: A B C | Two: D"), "A", ":sequence", { name: "Night" });
  const before = next ? set(plain, "B", ":sequence", { name: next }) : plain;
  const state = after(before, dropContentsItemOps(before, id("A"), id("D")));
  expect(boardOf(state)).toBe("One: B C | Two: D A");
  expect(["A", "B", "C"].map((each) => paragraphById(state, id(each))?.sequence?.name)).toEqual(names);
});

test("a scene that is dragged while beats are hidden leaves the act where it is", () => {
  const before = outline("One: A X | Two: B C");
  expect(boardOf(after(before, dropContentsItemOps(before, id("B1"), id("A1"))))).toBe("One: A B X | Two: C");
});

test("a heading in the contents of a document takes all along up to the next one of its level", () => {
  const texts = "1 One:a:2 Apples:b:3 Red:c:3 Green:d:2 Pears:e:1 Two:f".split(":").map((t) => {
    const level = /^\d/.exec(t)?.[0];
    return newParagraph(level ? `:heading-${level}` : ":general", { content: { t: t.replace(/^\d /, "") } });
  });
  const empty: HoldsOutline = {
    document: { paragraphs: dictById([]), "paragraph-order": [] },
    "env-info": { app: "plumetta" },
  };
  const before = after(empty, [insertOp(mainOrder, null, texts)]);
  const idOf = (text: string) => texts.find(({ content }) => content?.t === text)!.id;
  const textAfter = (item: string, target: string) =>
    orderParagraphs(after(before, dropContentsItemOps(before, idOf(item), idOf(target))))
      .map(({ content }) => content?.t)
      .join(" ");
  expect(textAfter("Apples", "Pears")).toBe("One a Pears e Apples b Red c Green d Two f");
  expect(textAfter("Two", "Apples")).toBe("One a Apples b Red c Green d Two f Pears e");
  expect(textAfter("Green", "Apples")).toBe("One a Apples b Green d Red c Pears e Two f");
});

describe("blocks on the board of a document", () => {
  // Their headings have these levels.
  const levels = { H: 1, A: 2, P: 3, Q: 3, B: 2, I: 1, C: 1, D: 2 };
  const before = Object.entries(levels).reduce(
    (state, [name, level]) => set(state, `${name}1`, ":kind", `:heading-${level}`),
    outline("One: H A P Q B I | Two: C D | inbox: X", "plumetta"),
  );

  test.each([
    ["B", "A", "One: H A P Q B I | Two: C D | inbox: X"],
    ["Q", "A", "One: H A Q P B I | Two: C D | inbox: X"],
    ["A P Q", "I", "One: H B I A P Q | Two: C D | inbox: X"],
    ["I", "A", "One: H A P Q I B | Two: C D | inbox: X"],
    ["X", "A", "One: H A P Q X B I | Two: C D"],
    ["B", "H", "One: H B A P Q I | Two: C D | inbox: X"],
  ])("%s dropped on %s takes over nothing that lies under another", (beats, to, board) => {
    const dropped = after(before, drop(before, beats, to));
    expect(boardOf(dropped)).toBe(board);
    if (beats === "X") expect(linkedParagraph(dropped, id("X"))?.kind).toBe(":heading-2");
  });

  test.each([
    ["A", ":heading-3"],
    ["P", ":heading-3"],
    ["Q", ":heading-2"],
    ["H", ":heading-2"],
  ])("a new one behind %s takes over nothing either", (previous, kind) => {
    expect(kindBelow(before, id(previous), ":heading-2")).toBe(kind);
  });
});

describe("headings without a card", () => {
  // "T" and what follows it has none; the numbers are the levels of all headings.
  const levels = { H: 1, A: 2, S: 3, U: 2, B: 2, T: 1, V: 2, I: 1 };
  const plain = outline("One: H A S U B T V | Two: I", "plumetta");
  const before = Object.entries(levels).reduce(
    (state, [name, level]) => set(state, `${name}1`, ":kind", `:heading-${level}`),
    after(plain, removeBeatsOps(plain, ["S", "U", "T", "V"].map(id), { "keep-script?": true })),
  );
  const of = (names: string) =>
    names
      .split(" ")
      .flatMap((name) => [`${name}1`, `${name}2`])
      .join(" ");

  test.each<[string, (state: HoldsOutline) => Operations, string]>([
    ["removed", (state) => removeBeatsOps(state, [id("B")]), "H A S U T V I"],
    ["removed with what lies below them", (state) => removeBeatsOps(state, [id("A")]), "H U B T V I"],
    ["removed column by column", (state) => removeBeatsOps(state, ["H", "A", "B"].map(id)), "U T V I"],
    ["put away", (state) => drop(state, "A", null, inbox), "H U B T V I"],
    ["moved", (state) => drop(state, "B", "I"), "H A S U T V I B"],
    ["moved to where others lie", (state) => drop(state, "I", "A"), "H A S U I B T V"],
    ["moved as a column", (state) => dropColumnOps(state, id("H"), id("I")), "T V I H A S U B"],
    ["moved before others", (state) => dropColumnOps(state, id("I"), null), "I H A S U B T V"],
  ])("stay where they are when blocks are %s, and come back with them", (_, edit, script) => {
    const operations = exactOperations(before, edit(before));
    const state = applyDocumentOperations(before, operations);
    expect(scriptOf(state)).toBe(of(script));
    expect(scriptOf(applyDocumentOperations(state, operations.map(inverse).reverse()))).toBe(
      scriptOf(before),
    );
  });
});

const emptyDocument: HoldsOutline = {
  document: { paragraphs: dictById([]), "paragraph-order": [] },
  "env-info": { app: "plumetta" },
};
const { beat, ops } = newBeatOps(emptyDocument, { "connect?": true, fields: { title: { t: "Beans" } } });
const start = after(emptyDocument, ops);
const heading = linkedParagraph(start, beat.id)!.id;
const typing = (name: typeof heading, change: TextChange): Operations => [
  [":change-content", { "paragraph-id": name, field: name === beat.id ? ":title" : ":content", change }],
];
const doing = (state: HoldsOutline, edit: (current: HoldsOutline) => Operations) => {
  const operations = exactOperations(state, edit(state));
  return after(state, [...operations, ...namesakeOps(state, operations)]);
};
const names = (state: HoldsOutline) => [
  paragraphById(state, beat.id)?.title?.t,
  paragraphById(state, heading)?.content?.t,
];
const dropped = (how: Partial<BeatDrop>) => (state: HoldsOutline) =>
  dropBeatsOps(state, { "beat-ids": [beat.id], now: new Date(), ...how });
const written = after(start, [
  insertOp(mainOrder, heading, [newParagraph(":general", { content: { t: "They climb." } })]),
]);
const parted = set(written, heading, ":content", { t: "Peas" });
const next = newParagraph(":heading-2", { content: { t: "Corn" } });
const followed = after(start, [insertOp(mainOrder, heading, [next])]);
const passing =
  (to: string | null): ((state: HoldsOutline) => Operations) =>
  (state) =>
    setFieldOps(paragraphById(state, next.id), ":beat-id", to);
const footnote = { p: 5, i: "1", m: { footnote: id("note") } } as const;

test.each<[string, HoldsOutline, readonly ((state: HoldsOutline) => Operations)[], string, string?]>([
  ["typed on the board", written, [() => typing(beat.id, [{ p: 5, i: "!" }])], "Beans!"],
  ["typed in the text", written, [() => typing(heading, [{ p: 0, i: "Two " }])], "Two Beans"],
  [
    "typed while it is put away",
    written,
    [dropped({ "inbox?": true }), () => typing(beat.id, [{ p: 5, i: "!" }]), dropped({})],
    "Beans!",
  ],
  [
    "typed beside a footnote",
    written,
    [() => typing(heading, [footnote]), () => typing(heading, [{ p: 0, i: "x" }])],
    "xBeans",
    "xBeans1",
  ],
  [
    "typed on the board above a footnote",
    written,
    [() => typing(heading, [footnote]), () => typing(beat.id, [{ p: 0, i: "x" }])],
    "xBeans",
    "xBeans1",
  ],
  [
    "typed on the board over words with a footnote",
    written,
    [
      () => typing(heading, [{ ...footnote, p: 2 }]),
      () =>
        typing(beat.id, [
          { p: 0, i: "P" },
          { p: 1, d: "Beans" },
        ]),
      () => typing(beat.id, [{ p: 1, i: "eas" }]),
    ],
    "Peas",
    "Peas1",
  ],
  ["typed where older versions left two", parted, [() => typing(heading, [{ p: 4, i: "!" }])], "Peas!"],
  [
    "written by both edits",
    written,
    [() => [...typing(heading, [{ p: 0, i: "x" }]), ...typing(beat.id, [{ p: 0, i: "x" }])]],
    "xBeans",
  ],
  [
    "taken out by both edits, in one only half of it",
    written,
    [() => [...typing(heading, [{ p: 1, d: "eans" }]), ...typing(beat.id, [{ p: 1, d: "ea" }])]],
    "B",
  ],
  [
    "pasted after the next heading had the block",
    followed,
    [
      (state) => [...removeOps(state, mainOrder, [heading]), ...passing(beat.id)(state)],
      (state) => [insertOp(mainOrder, null, [paragraphById(followed, heading)!]), ...passing(null)(state)],
    ],
    "Beans",
  ],
  [
    "given on the board before another line became the heading",
    followed,
    [
      (state) => [
        ...setFieldOps(paragraphById(state, heading), ":kind", ":general"),
        ...passing(beat.id)(state),
      ],
      (state) => removeOps(state, mainOrder, [next.id]),
      () => typing(beat.id, [{ p: 0, i: "Sweet " }]),
      (state) => setFieldOps(paragraphById(state, heading), ":kind", ":heading-2"),
    ],
    "Beans",
  ],
  [
    "that of a heading again, where older versions left two",
    parted,
    [":general", ":heading-2"].map(
      (kind) => (state) => setFieldOps(paragraphById(state, heading), ":kind", kind),
    ),
    "Peas",
  ],
  ["brought back with two", parted, [dropped({ "inbox?": true }), dropped({})], "Peas"],
])("a block and its heading have one name: %s", (_, state, edits, name, inText = name) => {
  expect(names(edits.reduce(doing, state))).toEqual([name, inText]);
});

test("an empty heading shows the name of its block", () => {
  const state = set(start, heading, ":content", { t: "" });
  expect(withShownNames(state, orderParagraphs(state)).map(({ content }) => content?.t)).toEqual(["Beans"]);
});
