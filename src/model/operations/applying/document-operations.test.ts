import { dict, dictById, getIn, setOf } from "@model/data";
import type { Document, Paragraph } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { randomOf } from "../random";
import type { DocumentOperation, PathOperation } from "../types";
import { applyDocumentOperation, toPathOperations } from "./document-operations";
import { applyPathOperation, applyPathOperations, setChangedOps } from "./path-operations";

const paragraph = (id: string, t = id): Paragraph => ({ id, kind: ":action", content: { t } });
const order = [":document", ":paragraph-order"] as const;
const documentOf = (...ids: string[]): { readonly document: Document } => ({
  document: { paragraphs: dictById(ids.map((id) => paragraph(id))), "paragraph-order": ids },
});

test("vectors and sets that aren't there", () => {
  const list = [":list"];
  expect(applyPathOperation({}, { p: list, "append-v": [1] })).toEqual({ list: [1] });
  expect(applyPathOperation({}, { p: list, "remove-v": 1 })).toEqual({});
  expect(applyPathOperation({}, { p: list, add: 1 })).toEqual({ list: setOf([1]) });
  expect(applyPathOperation({ list: [1, null, 1] }, { p: list, "remove-v": null })).toEqual({ list: [1, 1] });
  expect(() => applyPathOperation({}, { p: list, "insert-v": [1] } as never)).toThrow("No matching clause: ");
  expect(() => applyPathOperation({ list: [] }, { p: list, pop: true })).toThrow();
});

test("a paragraph that is gone stays gone when its text changes", () => {
  const state = documentOf("a");
  expect(
    applyDocumentOperation(state, [":change-content", { "paragraph-id": "x", change: [{ p: 0, i: "t" }] }]),
  ).toBe(state);
});

test.each([
  ["after a paragraph", "a", ["a", "x", "y", "b"]],
  ["in front", null, ["x", "y", "a", "b"]],
])("inserting %s", (_, after, ids) => {
  const operation: DocumentOperation = [
    ":insert-paragraphs-after",
    { path: order, "after-paragraph-id": after, paragraphs: [paragraph("x"), paragraph("y")] },
  ];
  const state = applyDocumentOperation(documentOf("a", "b"), operation);
  expect(state.document["paragraph-order"]).toEqual(ids);
  expect(getIn(state, [":document", ":paragraphs", "y", ":content", ":t"])).toBe("y");
});

test("an insertion is checked before anything changes", () => {
  const insert = (changes: object): DocumentOperation => [
    ":insert-paragraphs-after",
    { path: order, "after-paragraph-id": null, paragraphs: [paragraph("x", "one\ntwo")], ...changes },
  ];
  expect(() => toPathOperations(insert({}))).toThrow("Newlines outside of dual");
  expect(toPathOperations(insert({ path: [":document", ":notes"] }))).toHaveLength(2);
  expect(() => toPathOperations(insert({ paragraphs: [{ id: "x" }] }))).toThrow("Paragraph kind missing");
  expect(() =>
    applyDocumentOperation(documentOf("a"), insert({ "after-paragraph-id": "z", paragraphs: [] })),
  ).toThrow("Insert target element not found");
});

test("fields may be paths, and a local operation without its order is reported", () => {
  const set: DocumentOperation = [
    ":set-fields",
    { "paragraph-id": "a", to: dict([[[":format", ":indent"], 2]]), unset: [[":format", ":top"]] },
  ];
  expect(toPathOperations(set)).toEqual([
    { p: [":document", ":paragraphs", "a", ":format", ":indent"], set: 2 },
    { p: [":document", ":paragraphs", "a", ":format"], unset: ":top" },
  ]);
  const reports: unknown[] = [];
  const move = { "paragraph-ids": ["a"], "to-id": "b" };
  toPathOperations([":paragraphs/move", move], (report) => reports.push(report));
  toPathOperations([":paragraphs/move", { ...move, "remote?": true }], (report) => reports.push(report));
  expect(reports).toHaveLength(1);
});

test("many steps do the same as one after the other", () => {
  for (let seed = 1; seed <= 300; seed++) {
    const { pick, below } = randomOf(seed);
    const id = () => pick(["a", "b", "c", "d", "e"]);
    const inParagraph = () => [":document", ":paragraphs", id()];
    const orderPath = () => pick([[...order], [...inParagraph(), ":paragraph-order"]]);
    const textPath = () => [...inParagraph(), pick([":content", ":title"])];
    const step = (): PathOperation =>
      pick([
        () => ({ p: orderPath(), after: null, "insert-v": [id(), id()].slice(below(3)) }),
        () => ({ p: orderPath(), "remove-v": id() }),
        () => ({ p: textPath(), "change-text": [{ p: 0, i: pick(["x", "yz", ""]) }] }),
        () => ({
          p: textPath(),
          "change-text": [
            { p: 0, i: "q" },
            { p: 0, d: "q" },
          ],
        }),
        () => ({ p: textPath(), set: pick([{ t: "new" }, undefined]) }),
        () => ({ p: inParagraph(), set: paragraph(id()) }),
        () => ({ p: [":document", ":paragraphs"], unset: id() }),
      ])();
    const steps = Array.from({ length: 200 }, step);
    const state = documentOf("a", "b", "c");
    const oneByOne = steps.reduce((each, operation) => {
      const order = getIn(each, operation.p);
      // An insertion that has something to stand behind.
      const after = Array.isArray(order) && "after" in operation ? pick([null, ...order]) : null;
      if ("after" in operation) Object.assign(operation, { after });
      return applyPathOperation(each, operation);
    }, state);
    expect([seed, applyPathOperations(state, steps)]).toEqual([seed, oneByOne]);
  }
});

test("only values that differ are set", () => {
  expect(
    setChangedOps(
      { edit: { a: 1, b: { c: 2 } } },
      [":edit"],
      [
        [":a", 1],
        [[":b", ":c"], 3],
      ],
    ),
  ).toEqual([{ p: [":edit", ":b", ":c"], set: 3 }]);
});
