import { equal } from "@model/data";
import { type Document, orderParagraphs } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/document-operations";
import { randomOf } from "@model/operations/random";
import { newSource, randomDocument, randomStep } from "@model/operations/simulation/random-edits";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import { expect, test } from "vitest";
import { compareDocuments } from "./compare";
import { resetToDocumentOps } from "./reset";
import { addsProblems, revertParagraphs } from "./revert";

function* editedDocuments() {
  for (let seed = 1; seed <= 300; seed++) {
    const [random, source] = [randomOf(seed), newSource()];
    const base = randomDocument(random, source);
    let current = base;
    for (let step = 0; step < 10; step++)
      current = applyDocumentOperations(current, randomStep(random, current, source));
    yield { base: base.document, current: current.document, which: `seed ${seed}` };
  }
}

const texts = (document: Document) =>
  orderParagraphs({ document }).map(({ id, content }) => [id, content?.t ?? ""]);

function compared(base: Document, current: Document, hidesDeleted = false): Document {
  const result = compareDocuments(
    base,
    current,
    {},
    { "hide-del?": hidesDeleted, "hide-omitted?": hidesDeleted },
  );
  if (result === ":error") throw new Error("no comparison");
  return result.document;
}

test("a reset leads from any document to any other, and leaves nothing to reset", () => {
  for (const { base, current, which } of editedDocuments())
    for (const [from, to] of [
      [current, base],
      [base, current],
    ] as const) {
      const { document } = applyDocumentOperations({ document: from }, resetToDocumentOps(from, to));
      expect(texts(document), which).toEqual(texts(to));
      expect(addsProblems(to, document), which).toBe(false);
      expect(resetToDocumentOps(document, to), which).toEqual([]);
    }
});

test("reverting any one paragraph does no damage", () => {
  for (const { base, current, which } of editedDocuments()) {
    const shown = compared(base, current)["paragraph-order"];
    for (const id of shown)
      expect(addsProblems(current, revertParagraphs(base, current, shown, [id]).document), which).toBe(false);
  }
});

test("a marked draft without its marks is the draft", () => {
  for (const { base, current, which } of editedDocuments())
    expect(equal(plainDocument(compared(base, current, true)), plainDocument(current)), which).toBe(true);
});
