import { getIn, setOf } from "@model/data";
import { mainOrder, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { markSegments } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { splitParagraphOp } from "../making/paragraph-ops";
import { scriptOf } from "../test-documents";
import type { DocumentOperation, TextChange, TextEdit } from "../types";
import { inverse } from "../undoing/inverse";
import { diffOps } from "./diff-operations";
import { applyPathOperations } from "./path-operations";

const script = scriptOf("a:abcd b:ef");
const start = { ...script, edit: { diff: script, draft: { "tracking-base-id": "base" } } };
const after = (operations: readonly DocumentOperation[]) =>
  applyPathOperations(start, diffOps(start, operations));

/** New text in round brackets, deleted text in square ones, "+" before a new paragraph. */
const shown = (operations: readonly DocumentOperation[]): string =>
  orderParagraphs(after(operations).edit.diff)
    .map(({ ins, content }) => {
      const parts = markSegments(
        (text, marks) => (marks.del ? `[${text}]` : marks.ins ? `(${text})` : text),
        content!,
      );
      return (ins ? "+" : "") + parts.join("");
    })
    .join("|");

const edit = (change: TextEdit, id = "a"): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id, change: [change] },
];
const undone = (...change: TextChange): DocumentOperation => [
  ":change-content",
  { "paragraph-id": "a", change, "undo?": true },
];
const typedOver: DocumentOperation = [
  ":change-content",
  {
    "paragraph-id": "a",
    change: [
      { p: 1, i: "X" },
      { p: 2, d: "bc" },
    ],
  },
];
const split = splitParagraphOp(mainOrder, paragraphById(script, "a")!, 2, { "force-id": "n" });
const merge: DocumentOperation = [
  ":merge",
  {
    "base-id": "a",
    "order-path": mainOrder,
    paragraph: paragraphById(script, "b")!,
    insertion: [{ p: 4, i: "ef" }],
  },
];

test.each([
  ["new text comes after deleted text", [edit({ p: 1, d: "b" }), edit({ p: 1, i: "X" })], "a[b](X)cd|ef"],
  [
    "a deletion over old, new and deleted text",
    [edit({ p: 1, i: "XY" }), edit({ p: 3, d: "b" }), edit({ p: 0, d: "aXYc" })],
    "[abc]d|ef",
  ],
  ["undoing a deletion leaves no trace", [edit({ p: 1, d: "bc" }), undone({ p: 1, i: "bc" })], "abcd|ef"],
  ["a word that is typed over another is whole", [typedOver, edit({ p: 2, i: "Y" })], "a[bc](XY)d|ef"],
  ["undoing that leaves no trace", [typedOver, undone({ p: 2, i: "bc" }, { p: 1, d: "X" })], "abcd|ef"],
  ["undo doesn't take equal visible text for the deleted one", [undone({ p: 1, i: "b" })], "a(b)bcd|ef"],
  ["nothing is marked in a new paragraph", [split, edit({ p: 0, d: "c" }, "n")], "ab[cd]|+d|ef"],
  ["a merged paragraph stays", [merge], "abcd(ef)|ef"],
  ["and stands once when it comes back", [merge, inverse(merge)], "abcd|+ef"],
])("%s", (_, operations, expected) => {
  expect(shown(operations)).toBe(expected);
});

test("a move is remembered, and the document itself is left alone", () => {
  const state = after([[":paragraphs/move", { "paragraph-ids": ["a"], "to-id": "b" }]]);
  expect(state.edit.diff.document["paragraph-order"]).toEqual(["b", "a"]);
  expect(getIn(state, [":edit", ":moved"])).toEqual(setOf(["a"]));
  expect(state.document).toBe(start.document);
});
