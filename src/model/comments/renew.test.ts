/*
 * Checks that a comment stays on its words while operations rewrite, split, merge, move or remove
 * the paragraphs under it. The tests run renewInSteps on copies and a document from before the
 * operations, and most then place the resulting copies in the final texts with carryStretch. Both
 * steps count: renewing changes copies when words leave their paragraph, while edits within it are
 * left to carryStretch. The fixtures build on one three-paragraph document, so their positions
 * hold just for the texts given here. The last test checks shiftStretch alone.
 */
import { dictById, finishAtOnce, lookup } from "@model/data";
import { type Document, mainOrder, type Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import { breakDualDialogue, makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exchangeDualOps } from "@model/operations/making/dual-ops";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import { inverse } from "@model/operations/undoing/inverse";
import { describe, expect, test } from "vitest";
import { carryStretch, shiftStretch } from "./carry";
import { highlightCopy } from "./records";
import { renewInSteps } from "./renew";

const paragraph = (id: string, t: string): Paragraph => ({ id, kind: ":action", content: { t } });

/**
 * Positions below count in this sentence: “the ” starts at 10, “red door” covers 14 up to 22, and
 * “door” starts at 18.
 */
const SENTENCE = "She opens the red door and waits.";
const first = paragraph("a", "Night.");
const second = paragraph("b", SENTENCE);
/**
 * Holds “red door” twice, so a search for the words alone couldn't tell where a pasted comment
 * belongs. The second sentence starts at 12.
 */
const third = paragraph("c", "A red door. Another red door. ");
const start: Document = { paragraphs: dictById([first, second, third]), "paragraph-order": ["a", "b", "c"] };

/**
 * Fits only while b still holds the whole sentence, since the deletion must name exactly the text
 * from the break to the end. With 18, b keeps “She opens the red ” and n gets “door and waits.”,
 * which parts the comment into [14, 18] and [0, 4].
 */
const split = (at: number): DocumentOperation => [
  ":split",
  {
    "paragraph-id": "b",
    paragraph: paragraph("n", SENTENCE.slice(at)),
    deletion: [{ p: at, d: SENTENCE.slice(at) }],
  },
];
const change = (id: string, ...edits: TextChange): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id, change: edits },
];
/**
 * “squashed?” marks an insertion as typed letter by letter. Words shorter than TELLING_LENGTH that
 * appear so in another paragraph don't draw a deleted comment to them.
 */
const typed = (id: string, i: string): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id, change: [{ p: 0, i }], "squashed?": true },
];
const mergeUp: DocumentOperation = [
  ":merge",
  { "base-id": "a", paragraph: second, insertion: [{ p: 6, i: SENTENCE }] },
];
/**
 * The second deletion is also at 10, because the first has already closed the gap. Both form one
 * row, so what is taken is “the red door”: 12 letters, just enough to be found again inside a
 * longer insertion.
 */
const cut = change("b", { p: 10, d: "the " }, { p: 10, d: "red door" });
/**
 * Takes only 8 letters, fewer than TELLING_LENGTH. In another paragraph they count as back only if
 * the insertion came at once and is exactly these words.
 */
const gone = change("b", { p: 14, d: "red door" });
/**
 * The insertion starts where the deletion did, so the words count as replaced and not as taken:
 * the copy stays with b and waits for no paste.
 */
const over = change("b", { p: 14, d: "red door" }, { p: 14, i: "gate" });
const removal: DocumentOperation = [
  ":remove-paragraphs-after",
  { paragraphs: [second], "after-paragraph-id": "a" },
];
/**
 * The undo gives b its copied text again, at which point renewInSteps returns to the copies it was
 * given.
 */
const andBack = (operation: DocumentOperation) => [operation, inverse(operation)];

/**
 * Keeps the ids a and b, so the operations made from it apply to the start document, although the
 * kinds differ there.
 */
const speech = [
  { ...first, kind: ":character" },
  { ...second, kind: ":dialogue" },
] as const;
const [dual] = makeDualDialogue(speech)!;
const place = { path: mainOrder, "after-paragraph-id": null };
const joining = exchangeDualOps(place, speech, [dual]);
/**
 * Works only after joining, which puts the dual dialogue into the document.
 */
const parting = exchangeDualOps(place, [dual], breakDualDialogue(dual));

/**
 * The generator yields after each operation; its return value also holds the final document, which
 * is dropped here.
 */
const renewed = (...given: Parameters<typeof renewInSteps>) => finishAtOnce(renewInSteps(...given)).copies;

/** The commented paragraphs after the operations, with the marked words in brackets. */
function marked(operations: readonly DocumentOperation[]): string[] {
  const { document } = applyDocumentOperations({ document: start }, operations);
  return renewed([highlightCopy("b", SENTENCE, [14, 22])], start, operations).flatMap((copy) => {
    // A removed paragraph reads as empty text. No stretch is found in that, so its copy drops out
    // of the result.
    const text = lookup(document.paragraphs, copy.id)?.content?.t ?? "";
    // Needed even after renewing: for typing before or inside the words the copy still holds the
    // old sentence, and only this step finds their present place.
    const stretch = carryStretch(copy, text);
    return stretch ? `${text.slice(0, stretch[0])}[${text.slice(...stretch)}]${text.slice(stretch[1])}` : [];
  });
}

describe("a comment on “red door”", () => {
  const unmoved = ["She opens the [red door] and waits."];
  test.each<[string, readonly DocumentOperation[], string[]]>([
    [
      "typing before it",
      [change("b", { p: 4, i: "slowly " })],
      ["She slowly opens the [red door] and waits."],
    ],
    ["typing inside it", [change("b", { p: 18, i: "oak " })], ["She opens the [red oak door] and waits."]],
    ["Enter before it", [split(10)], ["the [red door] and waits."]],
    ["Enter inside it", [split(18)], ["She opens the [red ]", "[door] and waits."]],
    [
      "Enter behind words written before it that begin alike",
      [
        change("b", { p: 14, i: "red hat" }),
        [
          ":split",
          {
            "paragraph-id": "b",
            paragraph: paragraph("n", "red door and waits."),
            deletion: [{ p: 21, d: "red door and waits." }],
          },
        ],
      ],
      ["[red door] and waits."],
    ],
    ["Enter inside it, undone", andBack(split(18)), unmoved],
    ["a merge upward", [mergeUp], ["Night.She opens the [red door] and waits."]],
    ["a merge, undone", andBack(mergeUp), unmoved],
    ["a cut", [cut], []],
    ["a cut, undone", andBack(cut), unmoved],
    [
      "a paste among its doubles",
      [cut, change("c", { p: 12, i: "the red door" })],
      ["A red door. the [red door]Another red door. "],
    ],
    [
      "a paste of nothing but its words",
      [gone, change("c", { p: 0, i: "red door" })],
      ["[red door]A red door. Another red door. "],
    ],
    [
      "the same, undone",
      [...andBack(gone).toSpliced(1, 0, ...andBack(change("c", { p: 0, i: "red door" })))],
      unmoved,
    ],
    ["other words inserted after a cut", [cut, change("c", { p: 0, i: "red door" })], []],
    [
      "cut and paste in one edit",
      [change("b", { p: 10, d: "the red door" }, { p: 0, i: "the red door" })],
      ["the [red door]She opens  and waits."],
    ],
    [
      "a word written over it, which is undone as it is written elsewhere",
      [over, typed("c", "red door"), inverse(over)],
      unmoved,
    ],
    [
      "its words written elsewhere by chance, and back by undo",
      [gone, typed("c", "red door"), inverse(gone)],
      unmoved,
    ],
    ["its paragraph removed", [removal], []],
    ["a dual dialogue made of its speech", joining, unmoved],
    ["the same, broken up again", [...joining, ...parting], unmoved],
    [
      "its paragraph pasted as a new one",
      [
        removal,
        [":insert-paragraphs-after", { paragraphs: [paragraph("n", SENTENCE)], "after-paragraph-id": "c" }],
      ],
      unmoved,
    ],
  ])("after %s", (_, operations, expected) => expect(marked(operations)).toEqual(expected));

  test("gets no new copies by typing", () => {
    const copies = [highlightCopy("b", SENTENCE, [14, 22])];
    // None of these moves the comment: the first only inserts, the second is a single letter, too
    // short to count as a move, and the third takes “She ”, which lies outside the commented
    // words.
    const typing = [
      change("b", { p: 15, i: "xyz" }),
      change("b", { p: 14, d: "r" }),
      change("b", { p: 0, d: "She " }),
    ];
    // Compares identity, not just content: an unchanged list must come back as the same object.
    expect(renewed(copies, start, typing)).toBe(copies);
  });
});

test("comments on both speakers of a dual dialogue follow their words into it, within it and out of it", () => {
  const speeches = [
    { ...paragraph("ann", "ANN"), kind: ":character" },
    { ...paragraph("yes", "Yes."), kind: ":dialogue" },
    { ...paragraph("ben", "BEN"), kind: ":character" },
    { ...paragraph("low", "(low)"), kind: ":parens" },
    { ...paragraph("no", "No."), kind: ":dialogue" },
  ] as const;
  const before = { paragraphs: dictById(speeches), "paragraph-order": speeches.map(({ id }) => id) };
  const [both] = makeDualDialogue(speeches)!;
  const top = { path: mainOrder, "after-paragraph-id": null };
  const joined = exchangeDualOps(top, speeches, [both]);
  const typed: DocumentOperation = [
    ":change-content",
    { "paragraph-id": both.id, field: ":right-content", change: [{ p: 0, i: "Well. " }] },
  ];
  const during = applyDocumentOperations({ document: before }, [...joined, typed]).document;
  // The dialogue has to be broken up as it stands after the typing; `both` still lacks “Well. ”.
  const now = lookup(during.paragraphs, both.id)!;
  const parted = [...joined, typed, ...exchangeDualOps(top, [now], breakDualDialogue(now))];
  const found = (id: string, t: string, operations: readonly DocumentOperation[]) => {
    const { document } = applyDocumentOperations({ document: before }, operations);
    return renewed([highlightCopy(id, t, [0, 2])], before, operations).map((copy) => {
      const text = fieldValue(lookup(document.paragraphs, copy.id), copy.field).t;
      // The field is undefined for a paragraph's main content, since highlightCopy leaves it out
      // there. A comment without a stretch would make the spread throw, and so fail the test.
      return [copy.field, text.slice(...carryStretch(copy, text)!)];
    });
  };
  expect(found("yes", "Yes.", joined)).toEqual([[undefined, "Ye"]]);
  expect(found("ben", "BEN", joined)).toEqual([[":right-character", "BE"]]);
  expect(found("no", "No.", [...joined, typed])).toEqual([[":right-content", "No"]]);
  expect(found("no", "No.", parted)).toEqual([[undefined, "No"]]);
});

test("a comment on a paragraph that its writer has just joined to another is about all of it", () => {
  const joined = `Night.${SENTENCE}`;
  // The copy already has the joined text of 39 letters, while the start document still has
  // “Night.” in a. The merge brings a to the copied text, so the copies hold as they are. Treated
  // as an ordinary move, the comment would shrink to the first 6 letters.
  const copies = [highlightCopy("a", joined, [0, joined.length])];
  expect(renewed(copies, start, [mergeUp])).toBe(copies);
});

test("a comment on a short line goes where that line is pasted", () => {
  const remove: DocumentOperation = [
    ":remove-paragraphs-after",
    { paragraphs: [first], "after-paragraph-id": null },
  ];
  const pasted = paragraph("n", "Night.");
  const insert: DocumentOperation = [
    ":insert-paragraphs-after",
    { paragraphs: [pasted], "after-paragraph-id": "c" },
  ];
  // “Night.” is far shorter than TELLING_LENGTH, but it comes back at once and whole, so the
  // comment moves to n.
  const copies = renewed([highlightCopy("a", "Night.", [0, 5])], start, [remove, insert]);
  expect(copies.map(({ id }) => id)).toEqual(["n"]);
});

test.each([
  ["one two three", "one, two three", [5, 8]],
  ["one two three", "one twoo three", [4, 7]],
  ["one two three", "one t-wo three", [4, 8]],
  ["one two six", "one six", undefined],
])("from “%s” to “%s” the second word is shifted to %j", (before, after, expected) => {
  // [4, 7] is “two”. A comma before it shifts both ends by one; a letter added right at its end
  // stays outside; a hyphen within it moves only the end, to 8. When “two ” is deleted, both ends
  // fall on 4 and nothing is left.
  expect(shiftStretch(before, after, [4, 7])).toEqual(expected);
});
