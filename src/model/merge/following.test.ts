// What isn't a line of the text follows the decision about the row that it belongs to.
import { dict, dictById, lookup } from "@model/data";
import { resetToDocumentOps } from "@model/diff/reset";
import { revertParagraphs } from "@model/diff/revert";
import { summariseOperations } from "@model/diff/summary";
import {
  childOrder,
  type Document,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
} from "@model/document/paragraph";
import { emptyRichText, type Field, type ParagraphId } from "@model/document/rich-text";
import { removeDeepOps, removeNoteOps } from "@model/notes/note-ops";
import { joinOps, splitParagraphOp } from "@model/operations/making/paragraph-ops";
import type { DocumentOperation } from "@model/operations/types";
import type { HoldsOutline, Operations } from "@model/outline/beat-ops";
import { newBeatsForParagraphs, removeBeatsOps } from "@model/outline/beat-ops";
import { dropBeatsOps, dropColumnOps } from "@model/outline/board-drops";
import { beatsPath, setFieldOps } from "@model/outline/cards";
import { after, boardOf, id, outline, scriptOf } from "@model/outline/test-outline";
import { deleteShotOps, scriptShots } from "@model/production/shots";
import {
  addToSceneOps,
  insertTaggingOp,
  markOp,
  newTagging,
  removeTaggingOps,
} from "@model/production/tagging-ops";
import { taggingById } from "@model/production/taggings";
import { describe, expect, test } from "vitest";
import { compareForMerge, type SubdocId, subdocHunks } from "./comparison";
import { type Decisions, type MergeAction, type Strategy, strategyOf } from "./decisions";
import { mergeOps } from "./merge";
import { placesIn } from "./places";

const [accept, reject] = [strategyOf(":accept", false), strategyOf(":drop", false)];
type Edit = (state: HoldsOutline) => Operations;
const nothing: Edit = () => [];
const discard = (): MergeAction => ":drop";

type Choose = (part: SubdocId, id: ParagraphId) => MergeAction | undefined;

/** Decides in the same way on all that a part of the merge shows. */
function merging(
  start: HoldsOutline,
  main: Edit,
  copy: Edit,
  strategy: Strategy,
  choose: Choose = () => undefined,
): HoldsOutline {
  const [ofMain, ofCopy] = [main, copy].map((edit) => after(start, edit(start)));
  const versions = {
    base: start.document!,
    main: ofMain!.document!,
    branch: ofCopy!.document!,
    "main-hints": summariseOperations(main(start)),
    "branch-hints": summariseOperations(copy(start)),
  };
  const comparison = compareForMerge(versions);
  const decisions: Decisions = dict(
    [...comparison.subdocs.keys()].flatMap((part) =>
      subdocHunks(versions, comparison, part).flatMap((hunk) =>
        hunk["paragraph-ids"].map(
          (each) => [[each, comparison.kinds.get(each)!] as const, { action: choose(part, each) }] as const,
        ),
      ),
    ),
  );
  return after(ofMain!, mergeOps(versions, decisions, strategy));
}

const write =
  (name: string, i: string, m = {}): Edit =>
  (state) => [
    [
      ":change-content",
      {
        "paragraph-id": id(name),
        change: [{ p: lookup(state.document?.paragraphs, id(name))!.content!.t.length, i, m }],
      },
    ],
  ];
const both =
  (...edits: readonly Edit[]): Edit =>
  (state) =>
    edits.reduce<{ state: HoldsOutline; all: readonly DocumentOperation[] }>(
      ({ state, all }, edit) => ({ state: after(state, edit(state)), all: [...all, ...edit(state)] }),
      { state, all: [] },
    ).all;

const addNote: Edit = () => [
  [
    ":insert-paragraphs-after",
    {
      path: [":document", ":notes"],
      paragraphs: [{ id: id("N"), kind: ":document/note", title: { t: "Note" }, "paragraph-order": [] }],
    },
  ],
  [
    ":insert-paragraphs-after",
    { path: childOrder(id("N")), paragraphs: [{ id: id("n"), kind: ":general", content: { t: "words" } }] },
  ],
];
const notesOf = ({ document }: HoldsOutline) =>
  (document?.notes ?? []).map((each) =>
    orderParagraphs({ document }, childOrder(each))
      .map(({ content }) => content?.t)
      .join(" "),
  );

test("a new note that nobody has discarded comes, whatever happens to the undecided lines", () => {
  const start = outline("One: A B");
  const copy = both(addNote, write("A2", " more"));
  expect(notesOf(merging(start, nothing, copy, reject))).toEqual(["words"]);
  expect(scriptOf(merging(start, nothing, copy, reject))).toBe("A1 A2 B1 B2");
  expect(notesOf(merging(start, nothing, copy, reject, discard))).toEqual([]);
});

const inside = childOrder(id("N"));
const lineOf = (name: string): Paragraph => ({ id: id(name), kind: ":general", content: { t: name } });
const joined: Edit = (state) => {
  const [first, second] = orderParagraphs(state, inside);
  return joinOps(state, inside, first!, second!);
};
const taken: Edit = () => [
  [
    ":paragraphs/move",
    { "paragraph-ids": [id("n1")], "from-path": inside, "to-path": mainOrder, "to-id": id("B2") },
  ],
];

describe.each([
  [":notes", ":document/note"],
  [":stash", ":stash-item"],
] as const)("of the %s, one that main has deleted comes back as a whole", (list, kind) => {
  const item: Paragraph = { id: id("N"), kind, "paragraph-order": [] };
  const path: OrderPath = [":document", list];
  const start = after(outline("One: A B"), [
    [":insert-paragraphs-after", { path, paragraphs: [item] }],
    [":insert-paragraphs-after", { path: inside, paragraphs: ["n1", "n2", "n3", "n4"].map(lineOf) }],
  ]);
  const add: Edit = () => [
    [
      ":insert-paragraphs-after",
      { path: inside, "after-paragraph-id": id("n3"), paragraphs: [lineOf("new")] },
    ],
  ];
  test.each<[string, Edit, Edit, string]>([
    ["for a line that the copy has changed", nothing, write("n3", "!"), "n1 n2 n3! n4"],
    ["for one that it has added", nothing, add, "n1 n2 n3 new n4"],
    ["but for what main has in its text", both(write("n1", " "), joined, taken), write("n3", "!"), "n3! n4"],
  ])("%s", (_, before, copy, expected) => {
    const main = both(before, (state) => removeDeepOps(state, path, [item.id]));
    const { document } = merging(start, main, copy, accept);
    const lines = orderParagraphs({ document }, inside).map(({ content }) => content?.t);
    expect([lines.join(" "), orderIds({ document }, path)]).toEqual([expected, [item.id]]);
  });
});

const tag =
  (name: string, tagging = "T"): Edit =>
  (state) => {
    const offset = lookup(state.document?.paragraphs, id(name))!.content!.t.indexOf("A2");
    return [
      insertTaggingOp(newTagging(id(tagging), undefined, "gun", {})),
      markOp({ "paragraph-id": id(name), field: ":content", offset, length: 2, text: "A2" }, id(tagging)),
    ];
  };
const tagsOf = ({ document }: HoldsOutline, name = "A2") =>
  (lookup(document?.paragraphs, id(name))?.content?.ms ?? []).flatMap(
    ({ marks }) => marks["production-tagging"] ?? [],
  );

test.each([
  ["main tagged", tag("A2"), write("A2", " x"), ":keep"],
  ["main tagged, discarded", tag("A2"), write("A2", " x"), ":drop"],
  ["the copy tagged", write("A2", " x"), tag("A2"), ":keep"],
  ["the copy tagged and reworded, discarded", nothing, both(tag("A2"), write("A2", " x")), ":drop"],
  ["main tagged and both reworded", both(tag("A2"), write("A2", " y")), write("A2", " x"), ":keep"],
  ["the copy tagged and both reworded", write("A2", " y"), both(tag("A2"), write("A2", " x")), ":drop"],
] as const)("a tag stays on its word where %s", (_, main, copy, action) => {
  const inText: Choose = (part) => (part === null ? action : undefined);
  const result = merging(outline("One: A B"), main, copy, accept, inText);
  expect([tagsOf(result), result.document?.production?.taggings]).toEqual([["T"], ["T"]]);
});

const cut: Edit = (state) => [
  splitParagraphOp(mainOrder, lookup(state.document?.paragraphs, id("A2"))!, 3, { "force-id": id("H") }),
];

test.each([
  ["main tagged what the copy cut off", tag("A2"), cut],
  ["the copy tagged what main cut off", cut, tag("A2")],
])("a tag goes with its word where %s", (_, main, copy) => {
  const start = after(outline("One: A B"), [
    [":change-content", { "paragraph-id": id("A2"), change: [{ p: 0, i: "on " }] }],
  ]);
  const result = merging(start, main, copy, accept);
  expect([scriptOf(result), tagsOf(result), tagsOf(result, "H")]).toEqual(["A1 on  A2 B1 B2", [], ["T"]]);
});

test("a word has its tag back where the copy gave it another one, and that is discarded", () => {
  const start = outline("One: A B");
  const tagged = after(start, tag("A2")(start));
  expect(tagsOf(merging(tagged, nothing, tag("A2", "U"), accept, discard))).toEqual(["T"]);
  expect(tagsOf(merging(tagged, nothing, tag("A2", "U"), accept))).toEqual(["U"]);
});

test("an element of the breakdown has its marks as long as it is there", () => {
  const start = outline("One: A B");
  const tagged = after(start, tag("A2")(start));
  const untag: Edit = (state) => removeTaggingOps(state, id("T"));
  const resultOf = (from: HoldsOutline, copy: Edit, choose: Choose) => {
    const result = merging(from, nothing, both(copy, write("A2", " x")), accept, choose);
    return [scriptOf(result), ...tagsOf(result), ...(result.document?.production?.taggings ?? [])].join(" ");
  };
  const discardElement: Choose = (part) => (part === ":production" ? ":drop" : ":keep");
  expect(resultOf(start, tag("A2"), discardElement)).toBe("A1 A2 x B1 B2");
  expect(resultOf(tagged, untag, discardElement)).toBe("A1 A2 x B1 B2 T T");
  expect(resultOf(tagged, untag, () => ":keep")).toBe("A1 A2 x B1 B2");
});

const nameAct =
  (card: string, act: string): Edit =>
  (state) =>
    setFieldOps(lookup(state.document?.paragraphs, id(card)), ":act-name", act);
const drop =
  (name: string, to: string): Edit =>
  (state) =>
    dropBeatsOps(state, { "beat-ids": [id(name)], "to-id": id(to), now: new Date(0) });

const remove =
  (name: string): Edit =>
  (state) =>
    removeBeatsOps(state, [id(name)]);

test.each<[string, Edit]>([
  ["the deletion of a card", (state) => removeBeatsOps(state, [id("A")], { "keep-script?": true })],
  ["that of a first card and its scene", (state) => removeBeatsOps(state, [id("C")])],
  ["a move within the act", drop("C", "D")],
  ["a move into another act", drop("C", "A")],
  [
    "a move past the next scene to the front of the next act",
    (state) =>
      dropBeatsOps(state, {
        "beat-ids": [id("A")],
        "to-id": id("C"),
        "new-column?": true,
        now: new Date(0),
      }),
  ],
  [
    "a move to the front of the act before",
    (state) =>
      dropBeatsOps(state, {
        "beat-ids": [id("C")],
        "to-id": id("A"),
        "new-column?": true,
        now: new Date(0),
      }),
  ],
  [
    "a move into the inbox",
    (state) => dropBeatsOps(state, { "beat-ids": [id("C")], "inbox?": true, now: new Date(0) }),
  ],
])("the board stays as it is where %s is discarded, and else has what both did", (_, copy) => {
  const board = "One: A B | Two: C D";
  const start = outline(board);
  expect(boardOf(merging(start, nothing, copy, accept, discard))).toBe(board);
  expect(boardOf(merging(start, nothing, copy, reject))).toBe(board);
  const copied = boardOf(after(start, copy(start)));
  expect(boardOf(merging(start, nothing, copy, accept))).toBe(copied);
  const rename = both(nameAct("A", "Un"), nameAct("C", "Deux"));
  const renamed = copied.replace("One", "Un").replace("Two", "Deux");
  expect(boardOf(merging(start, rename, copy, accept))).toBe(renamed);
  expect(boardOf(merging(start, copy, rename, accept))).toBe(renamed);
});

test.each<[string, Edit, Edit, string]>([
  [
    "main drags its first card behind one that the copy deletes",
    drop("C", "D"),
    remove("D"),
    "One: A B | Two: C E",
  ],
  ["the copy drags that there, and main deletes it", remove("D"), drop("C", "D"), "One: A B | Two: C E"],
  ["both take one of its first cards away", drop("C", "A"), drop("D", "A"), "One: A D C B | Two: E"],
])("an act stays where %s", (_, main, copy, board) => {
  expect(boardOf(merging(outline("One: A B | Two: C D E"), main, copy, accept))).toBe(board);
});

test("of an act that the copy has moved, what was discarded stays in it", () => {
  const copy: Edit = (state) => dropColumnOps(state, id("C"), null);
  const boardWith = (discarded: string) =>
    boardOf(
      merging(outline("One: A B | Two: C D"), nothing, copy, accept, (_, line) =>
        line.startsWith(discarded) ? ":drop" : ":keep",
      ),
    );
  expect(["none", "D", "C"].map(boardWith)).toEqual([
    "Two: C D | One: A B",
    "C | One: A B | Two: D",
    "D | One: A B | Two: C",
  ]);
});

test("where both drafts have made cards of the script, those of the main draft stay on its board", () => {
  const made = outline("One: A B");
  const document: Document = {
    ...made.document!,
    outline: { beats: [] },
    paragraphs: dict(orderParagraphs(made).map((each) => [each.id, { ...each, "beat-id": null }] as const)),
  };
  const start = { ...made, document };
  const create: Edit = (state) => newBeatsForParagraphs(state, [id("A1"), id("B1")]);
  const main = after(start, create(start));
  for (const action of [":keep", ":drop"] as const) {
    const versions = { base: document, main: main.document!, branch: after(start, create(start)).document! };
    const { kinds } = compareForMerge(versions);
    const decisions = dict([...kinds].map(([each, kind]) => [[each, kind] as const, { action }]));
    const result = after(main, mergeOps(versions, decisions, accept));
    expect(boardOf(result)).toBe("A1 B1");
    expect(["A1", "B1"].map((each) => lookup(result.document?.paragraphs, id(each))?.["beat-id"])).toEqual(
      ["A1", "B1"].map((each) => lookup(main.document?.paragraphs, id(each))?.["beat-id"]),
    );
  }
});

test("of cards that both drafts have made, the copy's comes if somebody has written on it", () => {
  const bare = outline("One: A");
  const line = { ...lookup(bare.document!.paragraphs, id("A1"))!, "beat-id": null };
  const start = after(
    { ...bare, document: { paragraphs: dictById([line]), "paragraph-order": [line.id] } },
    [],
  );
  const create: Edit = (state) => newBeatsForParagraphs(state, [line.id]);
  const [first, second] = [create(start), create(start)];
  const synopsis: Edit = (state) => {
    const card = lookup(after(state, second).document!.paragraphs, line.id)!["beat-id"]!;
    return [...second, [":change-content", { "paragraph-id": card, change: [{ p: 0, i: "why" }] }]];
  };
  expect(
    boardOf(
      merging(
        start,
        () => first,
        () => second,
        accept,
      ),
    ),
  ).toBe("A1");
  expect(boardOf(merging(start, () => first, synopsis, accept))).toBe("A1 | inbox: A1");
});

test("a discarded wording leaves the line its kind", () => {
  const cue: Edit = (s) => setFieldOps(lookup(s.document?.paragraphs, id("A2")), ":kind", ":character");
  const kindAfter = (action: MergeAction) =>
    lookup(
      merging(outline("One: A B"), nothing, both(write("A2", " x"), cue), accept, () => action).document
        ?.paragraphs,
      id("A2"),
    )?.kind;
  expect([kindAfter(":drop"), kindAfter(":keep")]).toEqual([":action", ":character"]);
});

test("a setting comes along, and where both drafts have changed it that of the main draft stays", () => {
  const colour =
    (color: string): Edit =>
    (state) =>
      setFieldOps(lookup(state.document?.paragraphs, id("A")), ":color", color);
  const resultOf = (main: Edit, copy = colour("copy")) =>
    lookup(merging(outline("One: A B"), main, copy, accept).document?.paragraphs, id("A"))?.color;
  expect([resultOf(nothing), resultOf(colour("main"))]).toEqual(["copy", "main"]);
  expect(resultOf(colour("main"), both(colour("copy"), write("A", "why")))).toBe("main");
});

test("where both drafts add to what an element is in, it is in both", () => {
  const start = after(outline("One: A B"), [insertTaggingOp(newTagging(id("T"), undefined, "gun", {}))]);
  const toScene =
    (scene: string): Edit =>
    ({ document }) =>
      addToSceneOps(taggingById({ document }, id("T"))!, id(scene));
  const result = merging(start, toScene("A1"), toScene("B1"), accept);
  expect([...(taggingById(result, id("T"))?.["scene-ids"] ?? [])].sort()).toEqual(["A1", "B1"]);
});

test("a card's note stays where a copy without notes has given the card another", () => {
  const noteOf =
    (name: string): Edit =>
    (state) => [
      [
        ":insert-paragraphs-after",
        {
          path: [":document", ":notes"],
          paragraphs: [{ id: id(name), kind: ":document/note", "card-id": id("A"), "paragraph-order": [] }],
        },
      ],
      ...setFieldOps(lookup(state.document?.paragraphs, id("A")), ":note-id", id(name)),
    ];
  const result = merging(outline("One: A B"), noteOf("M"), noteOf("N"), accept);
  expect(lookup(result.document?.paragraphs, id("A"))?.["note-id"]).toBe("M");
  expect([...(result.document?.notes ?? [])].sort()).toEqual(["M", "N"]);
});

const shot = (t: string): Paragraph => ({
  id: id("S"),
  kind: ":production/shot",
  content: { t },
  title: emptyRichText,
});
const withShot: HoldsOutline = after(outline("One: A B"), [
  [
    ":insert-paragraphs-after",
    {
      path: [":document", ":production", ":shot-lists"],
      paragraphs: [{ id: id("L"), kind: ":production/shot-list", "shot-order": [] } as Paragraph],
    },
  ],
  [
    ":insert-paragraphs-after",
    { path: [":document", ":paragraphs", id("L"), ":shot-order"], paragraphs: [shot("wide")] },
  ],
]);

test("shots and elements of the breakdown are decided in a part of the merge of their own", () => {
  const versions = {
    base: withShot.document!,
    main: after(withShot, write("S", " main")(withShot)).document!,
    branch: after(withShot, both(write("S", " copy"), tag("A2"))(withShot)).document!,
  };
  const { subdocs, conflicts } = compareForMerge(versions);
  expect([...subdocs.keys()]).toEqual([null, ":production"]);
  expect([...conflicts]).toEqual(["S"]);
});

test("a shot that one draft has deleted and the other reworded is a conflict, and can stay", () => {
  const remove: Edit = (state) => deleteShotOps(state, id("S"));
  const notesAfter = (main: Edit, copy: Edit, action: MergeAction) => {
    const result = merging(withShot, main, copy, accept, () => action);
    return scriptShots(result).map(({ content }) => content?.t);
  };
  expect(notesAfter(remove, write("S", " copy"), ":keep")).toEqual(["wide copy"]);
  expect(notesAfter(write("S", " main"), remove, ":drop")).toEqual(["wide main"]);
  for (const [main, copy] of [[remove, write("S", " x")] as const, [write("S", " x"), remove] as const]) {
    const [ofMain, ofCopy] = [main, copy].map((edit) => after(withShot, edit(withShot)).document!);
    expect([
      ...compareForMerge({ base: withShot.document!, main: ofMain!, branch: ofCopy! }).conflicts,
    ]).toEqual(["S"]);
  }
});

test("a new source is one decision with its text", () => {
  const note = (fields: Partial<Paragraph>) =>
    ({ kind: ":document/note", title: { t: "Ebb" }, ...fields }) as Paragraph;
  const line: Paragraph = { id: id("P"), kind: ":source/page", content: { t: "page" } };
  const addSource: Edit = () => [
    [
      ":insert-paragraphs-after",
      {
        path: [":document", ":notes"],
        paragraphs: [
          note({ id: id("T"), "note-type": ":source-content", "source-id": id("S"), "paragraph-order": [] }),
          note({ id: id("S"), "note-type": ":source", source: { "content-id": id("T") } }),
        ],
      },
    ],
    [":insert-paragraphs-after", { path: childOrder(id("T")), paragraphs: [line] }],
  ];
  const start = outline("One: A B");
  const versions = {
    base: start.document!,
    main: start.document!,
    branch: after(start, addSource(start)).document!,
  };
  expect([...compareForMerge(versions).subdocs.keys()]).toEqual([null, "S"]);
  expect(merging(start, nothing, addSource, accept, discard).document?.notes ?? []).toEqual([]);
  expect(merging(start, nothing, addSource, reject).document?.notes).toEqual(["T", "S"]);
});

test("an element that the main draft has put on further words since stays there", () => {
  const start = outline("One: A2 B");
  const tagged = after(start, tag("A22")(start));
  const more: Edit = () => tag("A21")(tagged).slice(1);
  const result = merging(tagged, more, (state) => removeTaggingOps(state, id("T")), accept);
  expect([tagsOf(result, "A22"), tagsOf(result, "A21"), result.document?.production?.taggings]).toEqual([
    [],
    ["T"],
    ["T"],
  ]);
});

const insert =
  (path: OrderPath, ...paragraphs: readonly Paragraph[]): Edit =>
  () => [[":insert-paragraphs-after", { path, paragraphs }]];
const set =
  (path: readonly string[], value: unknown): Edit =>
  () => [[":set-fields", { to: dict<Field, unknown>([[path, value]]) }]];
const isThere =
  (name: string) =>
  ({ document }: HoldsOutline): boolean =>
    placesIn(document!).homes.has(id(name));
const filled = after(withShot, addNote(withShot));
const source = { kind: ":document/note", title: { t: "Ebb" }, "note-type": ":source", source: {} } as const;
const song = { top: 2 };
const hasSong = ({ document }: HoldsOutline) => lookup(document?.["custom-elements"], ":song") !== undefined;

/** The copy does each beside rewording a line. "x" stands where it is seen after accepting all, and so on. */
test.each<[string, Edit, (state: HoldsOutline) => boolean, string]>([
  // accepted, discarded, "Reject", the line reverted, reset
  [
    "a new note",
    insert([":document", ":notes"], { id: id("M"), kind: ":document/note" }),
    isThere("M"),
    "x-xx-",
  ],
  ["a deleted note", (state) => removeNoteOps(state, id("N")), (state) => !isThere("N")(state), "x--x-"],
  ["a new source", insert([":document", ":notes"], { ...source, id: id("M") }), isThere("M"), "x-xx-"],
  ["a new card", insert(beatsPath, { id: id("M"), kind: ":outline/beat" }), isThere("M"), "x--x-"],
  // It has no row, and comes along.
  ["an act's new name", nameAct("A", "Un"), (state) => boardOf(state).startsWith("Un"), "xxxx-"],
  ["a tag", tag("A2"), (state) => tagsOf(state).length > 0, "x--x-"],
  ["an element", () => [insertTaggingOp(newTagging(id("T"), undefined, "gun", {}))], isThere("T"), "x--x-"],
  ["a deleted shot", (state) => deleteShotOps(state, id("S")), (state) => !isThere("S")(state), "x--x-"],
  // Only what needs it brings it along, and it stays for what may need it.
  ["an element kind", set([":custom-elements", ":song"], song), hasSong, "---xx"],
  [
    "the layout",
    set([":format", ":page"], { lines: 40 }),
    ({ document }) => !!document?.format?.page,
    "---x-",
  ],
])("%s follows what is decided about its row", (_, edit, isSeen, expected) => {
  const copy = both(edit, write("A2", " x"));
  const copied = after(filled, copy(filled));
  const order = filled.document!["paragraph-order"];
  const reverted = revertParagraphs(filled.document!, copied.document!, order, [id("A2")]).document;
  const results = [
    merging(filled, nothing, copy, accept),
    merging(filled, nothing, copy, accept, discard),
    merging(filled, nothing, copy, reject),
    { ...filled, document: reverted },
    after(copied, resetToDocumentOps(copied.document!, filled.document!)),
  ];
  expect(results.map((state) => (isSeen(state) ? "x" : "-")).join("")).toBe(expected);
  expect(results.map((state) => scriptOf(state).includes("A2 x"))).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);
});

test("a copy of a copy brings what it has set on cards of the first, and newer settings and tags stay", () => {
  const start = outline("One: A");
  const card: Paragraph = {
    id: id("M"),
    kind: ":outline/beat",
    title: { t: "Gulls" },
    color: "green",
    status: "begun",
  };
  const line: Paragraph = { id: id("L"), kind: ":action", content: { t: "on A2" } };
  const first = both(insert(beatsPath, card), insert(mainOrder, line));
  const copied = after(start, first(start));
  const set =
    (name: "color" | "minute" | "status", value: unknown): Edit =>
    (state) =>
      setFieldOps(lookup(state.document?.paragraphs, card.id), `:${name}`, value);
  // The first copy goes on after it was copied itself.
  const brought = after(copied, set("minute", 5)(copied));
  const ofMain = both(set("color", "red"), tag("L"))(brought);
  const main = after(brought, ofMain);
  const second = after(copied, both(write("L", " x"), set("status", "done"))(copied));
  for (const action of [":keep", ":drop"] as const) {
    const versions = {
      base: start.document!,
      main: main.document!,
      branch: second.document!,
      "main-hints": summariseOperations(ofMain),
    };
    const { kinds } = compareForMerge(versions);
    const decisions = dict([...kinds].map(([each, kind]) => [[each, kind] as const, { action }]));
    const merged = after(main, mergeOps(versions, decisions, accept));
    expect(lookup(merged.document?.paragraphs, card.id)).toMatchObject({
      color: "red",
      minute: 5,
      status: "done",
    });
    expect(lookup(merged.document?.paragraphs, line.id)?.content?.t).toBe(
      action === ":keep" ? "on A2 x" : "on A2",
    );
    expect(tagsOf(merged, "L")).toEqual(["T"]);
  }
});
