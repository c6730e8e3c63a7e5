import { dict, equal, getIn, isEmptyMap, type Keyword, mapValues } from "@model/data";
import { mainOrder, type Paragraph } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { applyDocumentOperation, applyDocumentOperations } from "../applying/document-operations";
import { cursor } from "../cursor";
import { description, descriptions } from "../description";
import { doneEverywhere } from "../making/everywhere";
import { randomOf } from "../random";
import { scope } from "../scope";
import { type Holder, newSource, randomDocument, randomStep } from "../simulation/random-edits";
import { scriptOf } from "../test-documents";
import type { DocumentOperation, TextEdit } from "../types";
import { inverse } from "./inverse";
import { grownStep, type OperationList, squash, squashOpLists } from "./squash";
import { undoStep } from "./undo";

/** Undoing the first setting inside a format leaves the empty format, which means the same as none. */
const withoutEmptyFormat = <T extends { readonly format?: object }>(value: T): T =>
  isEmptyMap(value.format) ? { ...value, format: undefined } : value;
const tidy = ({ document }: Holder) =>
  withoutEmptyFormat({ ...document, paragraphs: mapValues(document.paragraphs, withoutEmptyFormat) });

test("squashed steps do what their edits did; undoing and redoing them all gives each document back", {
  timeout: 120_000,
}, () => {
  for (let seed = 0; seed < 1000; seed++) {
    const [random, source] = [randomOf(seed), newSource()];
    const start = randomDocument(random, source);
    let [state, steps] = [start, [] as readonly OperationList[]];
    for (let count = 0; count < 15; count++) {
      const step = randomStep(random, state, source);
      state = applyDocumentOperations(state, step);
      steps = [...steps.slice(0, -1), ...squashOpLists(steps.at(-1), step)];
    }
    const end = state;
    expect(equal(applyDocumentOperations(start, steps.flat()), end), `seed ${seed}`).toBe(true);
    for (const goal of [start, end]) {
      steps = steps.toReversed().map((step) => {
        const { operations } = undoStep(state, step, []);
        state = applyDocumentOperations(state, operations);
        return operations;
      });
      expect(equal(tidy(state), tidy(goal)), `seed ${seed}`).toBe(true);
    }
  }
});

test("a field that was only taken away comes back and goes again", () => {
  const reset: DocumentOperation = [
    ":set-fields",
    { "paragraph-id": "a", from: dict([[":color", 5]]), unset: [":color"] },
  ];
  let state = scriptOf("a");
  const colors = [inverse(reset), inverse(inverse(reset))].map((operation) => {
    state = applyDocumentOperation(state, operation);
    return getIn(state, [":document", ":paragraphs", "a", ":color"]);
  });
  expect(colors).toEqual([5, undefined]);
});

const typing = (edit: TextEdit): DocumentOperation => [
  ":change-content",
  { "paragraph-id": "a", change: [edit] },
];

test.each<[string, TextEdit, TextEdit, readonly TextEdit[] | "apart"]>([
  ["typing on", { p: 3, i: "a" }, { p: 4, i: "b" }, [{ p: 3, i: "ab" }]],
  ["typing on in bold", { p: 3, i: "a" }, { p: 4, i: "b", m: { b: true } }, "apart"],
  ["erasing the only letter", { p: 3, i: "a" }, { p: 3, d: "a" }, []],
  ["erasing the last letter", { p: 3, i: "ab" }, { p: 4, d: "b" }, [{ p: 3, i: "a" }]],
  ["backspacing on", { p: 5, d: "c" }, { p: 4, d: "b" }, [{ p: 4, d: "bc" }]],
  ["deleting on", { p: 5, d: "c" }, { p: 5, d: "d" }, [{ p: 5, d: "cd" }]],
])("squash: %s", (_, first, second, expected) => {
  const edits = expected === "apart" ? [first, second] : expected;
  expect(squash(typing(first), typing(second))).toMatchObject(edits.map((edit) => [typing(edit)]));
});

test("typing in two texts at once grows one step", () => {
  const both = (p: number, i: string): OperationList =>
    ["a", "b"].map((id) => [":change-content", { "paragraph-id": id, change: [{ p, i }] }]);
  expect(squashOpLists(both(0, "x"), both(1, "y"))).toMatchObject([both(0, "xy")]);
  expect(squashOpLists(both(0, "x"), both(0, "y"))).toHaveLength(2);
});

const line = { id: "a", kind: ":action", content: { t: "" } } as const;
const added = (path: readonly Keyword[], ...paragraphs: readonly Paragraph[]): DocumentOperation => [
  ":insert-paragraphs-after",
  { path: [":document", ...path], paragraphs },
];
const setting = (field: Keyword, to: unknown): DocumentOperation => [
  ":set-fields",
  { "paragraph-id": "a", from: dict([[field, null]]), to: dict([[field, to]]) },
];

test.each<[string, OperationList, DocumentOperation, grown: number | undefined]>([
  [
    "a letter over a selection",
    [typing({ p: 0, d: "old" }), typing({ p: 0, i: "n" })],
    typing({ p: 1, i: "e" }),
    2,
  ],
  [
    "a letter over a selection that goes after it",
    [
      [
        ":change-content",
        {
          "paragraph-id": "a",
          change: [
            { p: 0, i: "n" },
            { p: 1, d: "old" },
          ],
        },
      ],
    ],
    typing({ p: 1, i: "e" }),
    2,
  ],
  [
    "a letter elsewhere",
    [typing({ p: 0, d: "old" }), typing({ p: 0, i: "n" })],
    typing({ p: 9, i: "e" }),
    undefined,
  ],
  ["the kind of a new line", [added([":paragraph-order"], line)], setting(":kind", ":dialogue"), 1],
  [
    "what is set on a new shot",
    [added([":paragraphs", ":b", ":shot-order"], line)],
    setting(":angle", ":low"),
    undefined,
  ],
  ["the title of a new card", [added([":outline", ":beats"], line)], typing({ p: 0, i: "T" }), undefined],
  [
    "a comma that is taken out everywhere",
    [typing({ p: 0, i: "a," })],
    doneEverywhere([typing({ p: 1, d: "," })])[0]!,
    undefined,
  ],
])("whether a step grows by %s", (_, step, next, grown) => {
  expect(grownStep(step, [next])?.length).toBe(grown);
});

test("a step grows whatever its letters change elsewhere, as when a co-writer takes that away and brings it back", () => {
  const letter = (id: string, ...change: readonly TextEdit[]): DocumentOperation => [
    ":change-content",
    { "paragraph-id": id, change },
  ];
  const both = (p: number, i: string) => [letter("other", { p, i }), letter("a", { p, i })];
  const replacing = ["other", "a"].map((id) => letter(id, { p: 0, d: "old" }, { p: 0, i: "n" }));
  const grow = (first: OperationList, ...others: readonly OperationList[]) =>
    others.reduce<OperationList | undefined>((step, next) => step && grownStep(step, next), first);
  const missed = [letter("other", { p: 1, i: "ew" }), letter("a", { p: 2, i: "w" })];
  expect(grow(both(0, "n"), [letter("a", { p: 1, i: "e" })], missed, both(3, "s"))).toMatchObject(
    both(0, "news"),
  );
  expect(grow(replacing, both(1, "e"), both(2, "w"))).toMatchObject([
    letter("other", { p: 0, d: "old" }),
    letter("other", { p: 0, i: "new" }),
    letter("a", { p: 0, d: "old" }),
    letter("a", { p: 0, i: "new" }),
  ]);
});

test.each([
  ["typed on", [null, "T", "Th", "The"], 1],
  ["typed and erased", ["tide", "tid", "ti", "tin"], 1],
  ["composed", [null, "ㅎ", "하", "한"], 1],
  ["a text with its marks as a whole", [{ t: "a" }, { t: "ab" }, { t: "abc" }], 1],
  ["a name of several", [null, { name: "A" }, { name: "Ac" }, { name: "Act" }], 1],
  ["emptied", ["ab", "a", null], 1],
  ["chosen from a menu", ["DAY", "NIGHT", "DUSK"], 2],
  ["dates", ["2027-01-05", "2027-01-06", "2027-01-07"], 2],
])("squash of a field: %s", (_, values, steps) => {
  const setting = (value: unknown, k: number): DocumentOperation => [
    ":set-fields",
    { "paragraph-id": "a", from: dict([[":synopsis", values[k]]]), to: dict([[":synopsis", value]]) },
  ];
  const lists = values
    .slice(1)
    .map(setting)
    .reduce<readonly OperationList[]>(
      (all, operation) => [...all.slice(0, -1), ...squashOpLists(all.at(-1), [operation])],
      [],
    );
  expect(lists).toHaveLength(steps);
  const [[, params] = []] = lists[0]!;
  expect(params).toMatchObject({ from: dict([[":synopsis", values[0]]]) });
});

const paragraph = { id: "a", kind: ":action", content: { t: "" }, format: { top: 2 } } as const;

test("a new paragraph takes in its text, but not what others would miss", () => {
  const insert = (isReference: boolean): DocumentOperation => [
    ":insert-paragraphs-after",
    { path: mainOrder, paragraphs: [paragraph], "only-refs?": isReference },
  ];
  expect(squash(insert(false), typing({ p: 0, i: "x" }))).toHaveLength(1);
  expect(squash(insert(true), typing({ p: 0, i: "x" }))).toHaveLength(2);
  expect(squash(insert(false), [":set-fields", { "paragraph-id": "a", unset: [":format"] }])).toHaveLength(2);
});

test("caret, scope and label", () => {
  expect(cursor(typing({ p: 4, i: "ab" }))).toMatchObject({ offset: 6, length: 0 });
  expect(cursor(typing({ p: 2, l: 5, m: { b: true } }))).toMatchObject({ offset: 2, length: 5 });
  const deletion = [{ p: 1, d: "x" }];
  // "new" in the place of "old", taken back; the two halves had other marks.
  const restoring = [
    { p: 4, i: "ld" },
    { p: 4, i: "o" },
    { p: 1, d: "new" },
  ];
  expect(cursor([":change-content", { "paragraph-id": "a", change: restoring }])).toMatchObject({
    offset: 4,
  });
  expect(scope(["h"], [":split", { "paragraph-id": "h", paragraph, deletion }])).toEqual([
    ":change-content",
    { "paragraph-id": "h", change: deletion },
  ]);
  expect(
    description([":paragraphs/move", { "paragraph-ids": ["a", "b"], "from-path": [":document", ":notes"] }]),
  ).toBe("Moved notes");
  expect(description([":set-fields", { "paragraph-id": "a", unset: [":act-name"] }])).toBe(
    "Edited act title",
  );
  const removing = (...ids: readonly string[]): DocumentOperation => [
    ":remove-paragraphs-after",
    { paragraphs: ids.map((id) => ({ id, kind: ":action" })) },
  ];
  expect(descriptions([removing("a"), removing("b", "c"), removing("d")])).toEqual(["Removed paragraphs"]);
});
