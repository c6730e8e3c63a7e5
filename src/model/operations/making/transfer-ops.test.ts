import { dict, dictById, lookup } from "@model/data";
import {
  childOrder,
  type Document,
  mainOrder,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { applyDocumentOperations } from "../applying/document-operations";
import { transformOpLists } from "../transform";
import type { DocumentOperation } from "../types";
import { inverseOf } from "../undoing/inverse";
import { undoStep } from "../undoing/undo";
import { exactOperations } from "./exact-operations";
import { joinOps, splitParagraphOp } from "./paragraph-ops";
import { frontOps, swapTextsOps } from "./transfer-ops";

type Holder = { readonly document: Document };
type Operations = readonly DocumentOperation[];

/** Lines "a", "b" and "c" with the French "A", "B" and "C". */
const lines = ["a", "b", "c"].map((id): Paragraph => {
  return { id, kind: ":action", content: { t: id }, translations: dict([["fr", { t: id.toUpperCase() }]]) };
});
const start: Holder = {
  document: { paragraphs: dictById(lines), "paragraph-order": lines.map(({ id }) => id) },
};

/** Alternates stand behind "+". */
const shown = (state: Holder) =>
  orderParagraphs(state)
    .map(({ content, translations, alts = [] }) =>
      [
        `${content?.t}/${lookup(translations, "fr")?.t ?? ""}`,
        ...alts.map((id) => paragraphById(state, id)?.content?.t),
      ].join("+"),
    )
    .join(" ");

/** "join a b", "type b 1 x" in the French, "remove b c" or an alternate, "move a c" (after c; "-" is the front), "save b x" (its alternate), "write x 0 y" in that, "swap b x" (its text with that), "cut b y" (behind its first letter), "begin y b" (with that letter, in front of b), "take y b" (back to b), "add x a" (a new line below a), "set b y" (its whole text). */
function edit(state: Holder, what: string): Operations {
  const [verb, ...ids] = what.split(" ");
  const [id = "", second = "", typed = ""] = ids;
  const paragraph = paragraphById(state, id)!;
  if (verb === "join")
    return exactOperations(state, joinOps(state, mainOrder, paragraph, paragraphById(state, second)!));
  if (verb === "remove") {
    const paragraphs = ids.map((each) => paragraphById(state, each)!);
    const path = paragraph["parent-id"] ? childOrder(paragraph["parent-id"], ":alts") : mainOrder;
    return exactOperations(state, [[":remove-paragraphs-after", { path, paragraphs }]]);
  }
  if (verb === "swap")
    return exactOperations(state, swapTextsOps(":content", paragraph, paragraphById(state, second)!));
  if (verb === "set") {
    const to = dict<Field, unknown>([[":content", { t: second }]]);
    return exactOperations(state, [[":set-fields", { "paragraph-id": id, to }]]);
  }
  if (verb === "cut") {
    const [kind, split] = splitParagraphOp(mainOrder, paragraph, 1);
    return [[kind, { ...split, paragraph: { ...split.paragraph, id: second } }]];
  }
  if (verb === "begin") {
    const order = state.document["paragraph-order"]!;
    const place = { path: mainOrder, "after-paragraph-id": order[order.indexOf(second) - 1] ?? null };
    const t = paragraphById(state, second)!.content!.t.slice(0, 1);
    return [
      [
        ":insert-paragraphs-after",
        { ...place, "goes-on?": true, paragraphs: [{ id, kind: ":action", content: { t: "" } }] },
      ],
      ...frontOps({ t }, second, id, second),
    ];
  }
  if (verb === "take") {
    const words = frontOps(paragraphById(state, id)!.content!, id, second, second);
    return [...words, ...edit(applyDocumentOperations(state, words), `remove ${id}`)];
  }
  if (verb === "add") {
    const paragraphs = [{ id, kind: ":action", content: { t: id } }] as const;
    return [[":insert-paragraphs-after", { path: mainOrder, "after-paragraph-id": second, paragraphs }]];
  }
  if (verb === "save") {
    const paragraphs = [{ id: second, kind: ":action", "parent-id": id, content: { t: second } }] as const;
    return [[":insert-paragraphs-after", { path: childOrder(id, ":alts"), paragraphs }]];
  }
  if (verb === "move") {
    const places = { "from-path": mainOrder, "to-path": mainOrder, "to-id": second === "-" ? null : second };
    return exactOperations(state, [[":paragraphs/move", { "paragraph-ids": [id], ...places }]]);
  }
  const change = [{ p: Number(second), i: typed }];
  if (verb === "write") return exactOperations(state, [[":change-content", { "paragraph-id": id, change }]]);
  return [[":change-content", { "paragraph-id": id, field: [":translations", "fr"], change }]];
}

test.each([
  ["what is typed in the second translation goes along", "join a b", "type b 1 x", "ab/ABx c/C"],
  ["what is typed at its front too", "join a b", "type b 0 x", "ab/AxB c/C"],
  ["what ends the first one stays there", "join a b", "type a 1 x", "ab/AxB c/C"],
  ["two who join the same lines do it once", "join a b", "join a b", "ab/AB c/C"],
  ["three lines become one", "join a b", "join b c", "abc/ABC"],
  ["a line that others remove takes its translation along", "join a b", "remove b", "a/A c/C"],
  ["the first one, too", "join a b", "remove a", "b/B c/C"],
])("joined lines: %s", (_, one, other, expected) => {
  for (const [first, second] of [
    [one, other],
    [other, one],
  ]) {
    const [earlier, later] = [edit(start, first!), edit(start, second!)];
    const [missed, lists] = transformOpLists(earlier, later);
    expect(shown(applyDocumentOperations(start, [...earlier, ...lists.flat()]))).toBe(expected);
    expect(shown(applyDocumentOperations(start, [...later, ...missed]))).toBe(expected);
  }
});

/** "undo" takes back the edit before it. */
function edits(from: Holder, what: string): Operations {
  let [state, last]: [Holder, Operations] = [from, []];
  return what.split(", ").flatMap((next) => {
    last =
      next === "undo"
        ? inverseOf(last).map(([kind, params]) => [kind, { ...params, "undo?": true }] as DocumentOperation)
        : edit(state, next);
    state = applyDocumentOperations(state, last);
    return last;
  });
}

/** What several writers end with who made their edits before they heard of each other. */
function afterAll(from: Holder, edits: readonly Operations[]): Holder {
  let served: Operations = [];
  for (const own of edits) {
    const [missed, lists] = transformOpLists(served, own);
    served = [...served, ...lists.flat()];
    const ends = [served, [...own, ...missed]].map((all) => shown(applyDocumentOperations(from, all)));
    expect(ends[1]).toBe(ends[0]);
  }
  return applyDocumentOperations(from, served);
}

const meeting = (from: Holder, writers: readonly string[]): string =>
  shown(
    afterAll(
      from,
      writers.map((what) => edits(from, what)),
    ),
  );

test.each([
  [
    "two join a line to one that a third joins to it",
    ["join a b", "move a b, join b a", "move a b, join b a"],
    "ab/AB c/C",
  ],
  [
    "two join three lines in different orders",
    ["join a b, join a c", "move b c, join c b, join a c"],
    "abc/ABC",
  ],
  [
    "one joins a line to one and deletes both, where another writes in it and deletes that one",
    ["move c a, join a c, remove a", "join a b, type c 1 x, remove a"],
    "c/Cx",
  ],
  ["one saves an alternate of a line that another joins", ["join a b", "save b x"], "ab/AB+x c/C"],
  [
    "one saves an alternate of a line that is joined to it meanwhile",
    ["save b x, join a b", "save c y, join b c"],
    "abc/ABC+y+x",
  ],
])("every translation and alternate stays, once, when %s", (_, writers, expected) => {
  expect(meeting(start, writers)).toBe(expected);
});

test.each([
  ["deletes the first one after that", ["join a b, remove a, undo", "remove a"], "ab/AB c/C+x"],
  ["deletes it before that", ["remove a", "join a b, remove a, undo"], "a/A b/B c/C+x"],
  [
    "does, and a third writes in the second",
    ["remove a", "join a b, remove a, undo", "type b 1 y"],
    "a/A b/By c/C+x",
  ],
  ["deletes the one with an alternate", ["join b c, remove b, undo", "remove b"], "a/A bc/BC+x"],
  [
    "joins the second to the line above, and a third writes in the first",
    ["join b c, remove b, undo", "remove b, join a c", "type b 1 y"],
    "a/A+x bc/ByC",
  ],
  [
    "deletes it, and a third writes in it and joins them too",
    ["remove b", "join b c, remove b, undo", "type b 0 y, join b c"],
    "a/A b/yB+x c/C",
  ],
  [
    "joins and deletes them, and a third deletes the first",
    ["join b c, remove b", "remove b c, undo", "remove b"],
    "a/A b/B c/C+x",
  ],
  [
    "has joined the second and writes in its alternate",
    ["remove b c", "join b c, write x 0 y"],
    "a/A c/C+yx",
  ],
  [
    "changes the second for a new alternate, and a third deletes the first and writes in the second",
    ["join b c, remove b, undo", "save c z, swap c z", "remove b, write c 0 y"],
    "a/A b/B+yc z/C+x",
  ],
])(
  "joined lines that one cuts and pastes have all they had, once, when another %s",
  (_, writers, expected) => {
    const having = applyDocumentOperations(start, edits(start, "save c x"));
    expect(meeting(having, writers)).toBe(expected);
  },
);

test.each([
  ["writes before the line's text", "write c 0 y", "x/C+yc"],
  ["writes behind it", "write c 1 y", "x/C+cy"],
  ["writes behind the alternate's", "write x 1 y", "xy/C+c"],
  ["writes before the alternate's", "write x 0 y", "yx/C+c"],
  ["sets the line's text as a whole", "set c y", "x/C+y"],
  ["does the same", "swap c x", "x/C+c"],
  ["takes that back", "swap c x, undo", "c/C+x"],
  ["cuts the line in two and writes on", "write c 1 y, cut c z, write z 1 !", "x/C+cy!"],
])("an alternate that comes to the page while another %s leaves each text whole", (_, other, expected) => {
  const having = applyDocumentOperations(start, edits(start, "save c x"));
  for (const writers of [
    ["swap c x", other],
    [other, "swap c x"],
  ])
    expect(meeting(having, writers)).toBe(`a/A b/B ${expected}`);
});

test.each([
  [
    "its line is joined to another, and two delete them",
    ["swap b x, join a b", "remove b", "remove a b"],
    "c/C",
  ],
  [
    "a line that was joined to its own is deleted",
    ["remove c", "join b c, swap b x", "write c 0 y"],
    "a/A x/B+b yc/C",
  ],
  [
    "its line is cut, joined, deleted and brought back, as by whoever changes it",
    ["swap b x, remove a b, undo", "write b 1 2, cut b n, type b 1 1, join a b, remove a, undo"],
    "ab/AB1 2/ x/+ c/C",
  ],
  [
    "its line is cut and pasted, and whoever has tried it twice deletes it",
    ["remove b, undo", "swap b x, swap b x, swap b x, swap b x, remove x"],
    "a/A b/B c/C",
  ],
])("each text stands once when an alternate comes to the page while %s", (_, writers, expected) => {
  const having = applyDocumentOperations(start, edits(start, "save b x"));
  expect(meeting(having, writers)).toBe(expected);
});

test.each([
  ["what is typed in it stays", ["cut b n, remove b", "swap b xz, write b 1 y", "remove b"], "a/A xyz2/ c/C"],
  [
    "what is typed in it last stays",
    ["cut b n, remove b", "remove b", "swap b xz, write b 1 y"],
    "a/A xyz2/ c/C",
  ],
  ["the line comes back once", ["swap b xz", "cut b n, remove b", "remove b, undo"], "a/A b/B+xz 2/ c/C"],
])(
  "when an alternate comes to the page while two delete its line, one of them in halves, %s",
  (_, writers, expected) => {
    const having = applyDocumentOperations(start, edits(start, "save b xz, write b 1 2"));
    expect(meeting(having, writers)).toBe(expected);
  },
);

test("what is typed in a line whose text has become an alternate keeps the note that holds them", () => {
  const note: Paragraph = { id: "n", kind: ":document/note", "paragraph-order": ["a"] };
  const held = applyDocumentOperations({ document: { ...start.document, "paragraph-order": [] } }, [
    [":insert-paragraphs-after", { path: [":document", ":notes"], paragraphs: [note] }],
    ...edit(start, "save a x"),
  ]);
  const earlier: Operations = [
    ...edit(held, "swap a x"),
    [":remove-paragraphs-after", { path: [":document", ":notes"], paragraphs: [note] }],
  ];
  const [, lists] = transformOpLists(earlier, edit(held, "write a 1 y"));
  const after = applyDocumentOperations(held, [...earlier, ...lists.flat()]);
  expect(after.document.notes).toEqual(["n"]);
  expect(paragraphById(after, "x")?.content?.t).toBe("ay");
});

test("a translation goes to another line around what a co-writer has typed inside it", () => {
  const typed = applyDocumentOperations(start, edits(start, "type a 1 B, type a 1 x"));
  const field = [":translations", "fr"] as const;
  const going: Operations = [
    [":change-content", { "paragraph-id": "b", "other-id": "a", field, change: [{ p: 0, i: "AB" }] }],
    [
      ":change-content",
      { "paragraph-id": "a", "other-id": "b", field, change: ["A", "B"].map((d, p) => ({ p, d })) },
    ],
  ];
  const [, lists] = transformOpLists(going, edit(typed, "type a 2 y"));
  expect(shown(applyDocumentOperations(typed, [...going, ...lists.flat()]))).toBe("a/xy b/ABB c/C");
});

test("a joined line that comes back on both sides has its translation once", () => {
  const line = (french: string): Paragraph => {
    return { id: "n", kind: ":action", content: { t: "" }, translations: dict([["fr", { t: french }]]) };
  };
  const cutFrom = (id: string, french: string): DocumentOperation => [
    ":split",
    { "paragraph-id": id, "order-path": mainOrder, paragraph: line(french), deletion: [{ p: 1, d: "" }] },
  ];
  // Out of two lines, while somebody writes in it.
  const parted = [[cutFrom("c", "")], [cutFrom("a", "N"), ...edit(start, "type n 1 x")]];
  expect(shown(afterAll(start, parted))).toBe("a/A /N b/B c/C /x");
  // As a whole, deleted and brought back again.
  const place = { path: mainOrder, "after-paragraph-id": "c", paragraphs: [line("N")] };
  const inserting: DocumentOperation = [":insert-paragraphs-after", place];
  const returned = [
    [cutFrom("a", "N")],
    [inserting, [":remove-paragraphs-after", place], inserting],
  ] as const;
  expect(shown(afterAll(start, returned))).toBe("a/A /N / b/B c/C");
});

test("a deleted line comes back for an alternate that was taken there, and its neighbours don't", () => {
  const having = applyDocumentOperations(start, edits(start, "save c x"));
  const writers = ["join b c", "remove c, remove a b"];
  expect(meeting(having, writers)).toBe("b/B+x");
  expect(meeting(having, writers.toReversed())).toBe("b/B+x");
});

test.each([
  ["", "ab/xABy c/C", "a/xA b/By c/C"],
  ["A", "ab/xBy c/C", "a/x b/By c/C"],
])(
  "undoing the joining of two lines gives each the words that were typed in its translation since",
  (gone, joined, apart) => {
    const change = gone ? [{ p: 0, d: gone }] : [];
    const before = applyDocumentOperations(start, [
      [":change-content", { "paragraph-id": "a", field: [":translations", "fr"], change }],
    ]);
    const joining = edit(before, "join a b");
    let state = applyDocumentOperations(before, joining);
    const remote = [`type a ${2 - gone.length} y`, "type a 0 x"].flatMap((what) => edit(state, what));
    state = applyDocumentOperations(state, remote);
    expect(shown(state)).toBe(joined);
    const { operations } = undoStep(state, joining, remote);
    expect(shown(applyDocumentOperations(state, operations))).toBe(apart);
  },
);

test("the second speech of a dual dialogue that two change for its alternate is there once, with what a third types", () => {
  const dual: Paragraph = {
    id: "d",
    kind: ":dual",
    content: { t: "Go." },
    "right-content": { t: "No." },
    alts: ["x"],
  };
  const alternate: Paragraph = { id: "x", kind: ":dialogue", content: { t: "Never." } };
  const having: Holder = {
    document: { paragraphs: dictById([dual, alternate]), "paragraph-order": ["d"] },
  };
  const swapping = exactOperations(having, swapTextsOps(":right-content", dual, alternate, ":content"));
  const typing: Operations = [
    [":change-content", { "paragraph-id": "d", field: ":right-content", change: [{ p: 2, i: "w" }] }],
  ];
  const after = afterAll(having, [swapping, swapping, typing]);
  expect(paragraphById(after, "d")).toMatchObject({
    content: { t: "Go." },
    "right-content": { t: "Never." },
  });
  expect(paragraphById(after, "x")?.content?.t).toBe("Now.");
});

test.each([
  ["parts that", "cut b z", "a/A N/ b/B cd/ c/C", "a/A Nb/B cd/ c/C"],
  ["writes a line in it", "cut b z, cut z x, write z 1 X", "a/A N/ b/B cX/ d/ c/C", "a/A Nb/B cX/ d/ c/C"],
  ["writes in it", "write b 1 X", "a/A N/ bXcd/B c/C", "a/A NbXcd/B c/C"],
])("a line begun in front of another one while a co-writer %s, and undone", (_, other, both, undone) => {
  const having = applyDocumentOperations(start, edits(start, "write b 1 cd"));
  const writers = ["write b 0 N, begin y b", other];
  expect(meeting(having, writers)).toBe(both);
  expect(meeting(having, writers.toReversed())).toBe(both);
  const typed = applyDocumentOperations(having, edits(having, "write b 0 N"));
  const step = edit(typed, "begin y b");
  const begun = applyDocumentOperations(typed, step);
  const remote = edits(begun, other);
  const state = applyDocumentOperations(begun, remote);
  expect(shown(state)).toBe(both);
  expect(shown(applyDocumentOperations(state, undoStep(state, step, remote).operations))).toBe(undone);
});

test.each([
  [
    "undoing a line that was begun again leaves its words where a co-writer has joined them",
    ["write b 0 N, begin y b, undo", "undo"],
    "write y 0 X, join a y",
    "aXN/A b/B c/C",
    "aXN/A b/B c/C",
  ],
  [
    "lines that are joined again have both translations, also when a co-writer has written between them",
    ["join a b", "undo"],
    "add x a",
    "a/A x/ b/B c/C",
    "ab/AB x/ c/C",
  ],
] as const)("%s", (_, own, others, expected, undone) => {
  const done = edits(start, own.join(", "));
  const step = done.slice(edits(start, own[0]).length);
  const having = applyDocumentOperations(start, done);
  const remote = edits(having, others);
  const state = applyDocumentOperations(having, remote);
  expect(shown(state)).toBe(expected);
  expect(shown(applyDocumentOperations(state, undoStep(state, step, remote).operations))).toBe(undone);
});

test.each([
  [
    "Enter behind words in front of a line that others begin",
    "",
    "begin y b",
    "write b 0 X",
    "a/A N/ Xb/B c/C",
    "a/A NXb/B c/C",
  ],
  [
    "that with a line of theirs between the two",
    "",
    "begin y b",
    "add x y",
    "a/A N/ x/ b/B c/C",
    "a/A N/ x/ b/B c/C",
  ],
  [
    "that where they have parted the words",
    "",
    "begin y b",
    "write y 1 X, cut y x",
    "a/A N/ X/ b/B c/C",
    "a/A N/ X/ b/B c/C",
  ],
  [
    "Enter in a line, with one of theirs in between",
    "",
    "cut b z",
    "add x b",
    "a/A N/B x/ b/ c/C",
    "a/A N/B x/ b/ c/C",
  ],
  [
    "Backspace in a line that others begin",
    ", begin y b",
    "take y b",
    "write b 0 X",
    "a/A XNb/B c/C",
    "a/A XN/ b/B c/C",
  ],
  [
    "a line to which others have joined theirs",
    "",
    "add n a",
    "add x a, take x n",
    "a/A xn/ Nb/B c/C",
    "a/A x/ Nb/B c/C",
  ],
])("undoing %s leaves all words in their order", (_, before, own, others, expected, undone) => {
  const having = applyDocumentOperations(start, edits(start, `write b 0 N${before}`));
  const step = edit(having, own);
  const done = applyDocumentOperations(having, step);
  const remote = edits(done, others);
  const state = applyDocumentOperations(done, remote);
  expect(shown(state)).toBe(expected);
  expect(shown(applyDocumentOperations(state, undoStep(state, step, remote).operations))).toBe(undone);
});

test.each([
  ["writes a line above it", "add x a", "a/A x/ N/ b/B c/C"],
  ["writes its first letter", "write b 1 X", "a/A N/ Xb/B c/C"],
])("Enter behind words in front of a line while a co-writer %s", (_, other, expected) => {
  const having = applyDocumentOperations(start, edits(start, "write b 0 N"));
  expect(meeting(having, ["begin y b", other])).toBe(expected);
  expect(meeting(having, [other, "begin y b"])).toBe(expected);
});
