import { dict, dictById, equal, lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { footnotesIn, footnotesPath, newFootnoteOps, webpageReference } from "@model/notes/footnotes";
import { removeEachOps } from "@model/notes/note-ops";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { flagged } from "@model/operations/making/flagged";
import { splitParagraphOp } from "@model/operations/making/paragraph-ops";
import { randomOf } from "@model/operations/random";
import { dualWorld } from "@model/operations/simulation/random-duals";
import { linesWorld, newSource, plainWorld, type World } from "@model/operations/simulation/random-edits";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import { rebaseEnvelope } from "@model/operations/transform";
import type { DocumentOperation } from "@model/operations/types";
import { undoStep } from "@model/operations/undoing/undo";
import { removeBeatsOps } from "@model/outline/beat-ops";
import { setFieldOps } from "@model/outline/cards";
import { after, boardOf, outline, scriptOf } from "@model/outline/test-outline";
import { omitScene } from "@model/production/numbers";
import { expect, test } from "vitest";
import { textsOf } from "../merge/changes";
import { compareDocuments } from "./compare";
import { emptySummary } from "./diff-info";
import { snapshotHunks } from "./hunks";
import { homesIn, resetToDocumentOps } from "./reset";
import { addsProblems, revertParagraphs } from "./revert";
import { summariseOperations } from "./summary";

/** One half of a split was moved into a note, which went. */
const ONCE_FAILED = [4107, 4293];

function* editedDocuments({ randomDocument, randomStep }: World = plainWorld) {
  for (const seed of [...ONCE_FAILED, ...Array.from({ length: 300 }, (_, k) => k + 1)]) {
    const [random, source] = [randomOf(seed), newSource()];
    const base = randomDocument(random, source);
    let current = base;
    let summary = emptySummary;
    for (let step = 0; step < 10; step++) {
      const ops = randomStep(random, current, source);
      current = applyDocumentOperations(current, ops);
      summary = summariseOperations(ops, summary);
    }
    yield { base: base.document, current: current.document, pairs: summary.pairs, which: `seed ${seed}` };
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
  const settings = {
    format: { page: { lines: 40 } },
    "custom-elements": dict([[":song", { top: 2 }] as const]),
  };
  for (const { base, current, which } of editedDocuments())
    for (const [from, to] of [
      [{ ...current, ...settings }, base],
      [base, { ...current, ...settings }],
    ] as const) {
      const { document } = applyDocumentOperations({ document: from }, resetToDocumentOps(from, to));
      expect(texts(document), which).toEqual(texts(to));
      expect(document.format).toEqual(to.format ?? {});
      // An element kind that is newer than the target stays.
      expect(equal(document["custom-elements"], settings["custom-elements"])).toBe(true);
      expect(addsProblems(to, document), which).toBe(false);
      expect(resetToDocumentOps(document, to), which).toEqual([]);
    }
});

test("locked pages keep their layout", () => {
  const [from, to] = [40, 50].map(
    (lines): Document => ({
      paragraphs: dictById([]),
      "paragraph-order": [],
      format: { page: { lines } },
      "custom-elements": dict([[":song", { top: lines }] as const]),
      production: { "page-lock-level": 1 },
    }),
  );
  expect(resetToDocumentOps(from!, to!)).toEqual([]);
});

test("a note that stood nowhere comes back without what it held then", () => {
  const [first, second] = [newParagraph(":action"), newParagraph(":action")];
  const documentOf = (notes: readonly string[], held: readonly string[]): Document => {
    const note = newParagraph(":document/note", { "force-id": "N", "paragraph-order": held });
    return { paragraphs: dictById([first, second, note]), "paragraph-order": [], notes };
  };
  const [from, to] = [documentOf([], [first.id]), documentOf(["N"], [second.id])];
  const { document } = applyDocumentOperations({ document: from }, resetToDocumentOps(from, to));
  expect(lookup(document.paragraphs, "N")?.["paragraph-order"]).toEqual([second.id]);
});

// Each operation copies the order of the whole script.
test("neighbours return together", () => {
  const paragraphs = Array.from({ length: 9 }, () => newParagraph(":action"));
  const documentOf = (all: typeof paragraphs) => ({
    paragraphs: dictById(all),
    "paragraph-order": all.map(({ id }) => id),
  });
  const ops = resetToDocumentOps(documentOf(paragraphs.slice(4, 5)), documentOf(paragraphs));
  expect(ops.map(([, params]) => "paragraphs" in params && params.paragraphs?.length)).toEqual([4, 4]);
});

test.each([
  ["down", "SAXTBC", "TBCSA", "TBCSAX"],
  ["up", "TBCSAX", "SATBC", "SAXTBC"],
])(
  "a word that comes late brings its line back in its own chapter, which goes %s",
  (_, from, to, expected) => {
    const documentOf = (ids: string): Document => ({
      paragraphs: dictById(
        [...ids].map((id) => newParagraph(":general", { "force-id": id, content: { t: id } })),
      ),
      "paragraph-order": [...ids],
    });
    const reset = resetToDocumentOps(documentOf(from), documentOf(to));
    const late: DocumentOperation = [":change-content", { "paragraph-id": "X", change: [{ p: 1, i: "!" }] }];
    const { document } = applyDocumentOperations({ document: documentOf(from) }, [
      ...reset,
      ...rebaseEnvelope(reset, [[late]]).lists.flat(),
    ]);
    expect(document["paragraph-order"].join("")).toBe(expected);
  },
);

test("reverting any one paragraph does no damage", () => {
  for (const { base, current, which } of editedDocuments()) {
    const shown = compared(base, current)["paragraph-order"];
    for (const id of shown)
      expect(addsProblems(current, revertParagraphs(base, current, shown, [id]).document), which).toBe(false);
  }
});

test("a citation that comes back, even twice, brings the footnote that was deleted after it", () => {
  const footnote = newFootnoteOps([webpageReference({ csljson: { id: "w", title: "Floods" } }, "12")]);
  const marks = { footnote: footnote.id };
  const line = newParagraph(":general", {
    content: { t: "So* and*", ms: [2, 7].map((start) => ({ start, end: start + 1, marks })) },
  });
  const empty: Document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const { document: base } = applyDocumentOperations({ document: empty }, footnote.ops);
  const deleting: DocumentOperation[] = [
    [":change-content", { "paragraph-id": line.id, change: [{ p: 2, d: "* and*" }] }],
    ...removeEachOps({ document: base }, footnotesPath, [footnote.id]),
  ];
  const { document: current } = applyDocumentOperations({ document: base }, deleting);
  const { document } = revertParagraphs(base, current, [line.id], [line.id]);
  expect(footnotesIn({ document }, [lookup(document.paragraphs, line.id)!])).toEqual(
    footnotesIn({ document: base }, [line]),
  );
  expect(document.footnotes).toEqual([footnote.id]);
});

/** Of all that stands somewhere. */
const letters = (document: Document): readonly string[] =>
  [...homesIn(document).keys()].flatMap((id) =>
    [...textsOf(lookup(document.paragraphs, id)!).values()].flatMap(({ t }) => [...t.replace(/\s/g, "")]),
  );

test.each([
  ["text and notes", plainWorld],
  ["dual dialogues", dualWorld],
])("reverting any one change of %s finds each letter once", (_, world) => {
  for (const { base, current, pairs, which } of editedDocuments(world)) {
    const result = compareDocuments(base, current, { pairs });
    if (result === ":error") throw new Error("no comparison");
    const shown = result.document["paragraph-order"];
    const [old, now] = [new Set(letters(base)), letters(current)];
    for (const hunk of snapshotHunks(result.document, result.info).hunks) {
      const { document } = revertParagraphs(base, current, shown, hunk["paragraph-ids"], pairs);
      const left = letters(document);
      expect(left.length, which).toBe(new Set(left).size);
      expect(
        now.filter((letter) => old.has(letter) && !left.includes(letter)),
        which,
      ).toEqual([]);
    }
  }
});

test.each([
  ["text and notes", plainWorld],
  ["lines and alternates", linesWorld],
  ["dual dialogues", dualWorld],
])("an undo after somebody's revert of %s finds each letter once", (_, { randomDocument, randomStep }) => {
  for (let seed = 1; seed <= 300; seed++) {
    const [random, source] = [randomOf(seed), newSource()];
    const base = randomDocument(random, source);
    const isTyped = ([kind, params]: DocumentOperation) =>
      kind !== ":set-fields" || !lookup(params.to, ":content");
    const first = randomStep(random, base, source, isTyped);
    const between = applyDocumentOperations(base, first);
    const step = randomStep(random, between, source, isTyped);
    const current = applyDocumentOperations(between, step).document;
    const { pairs } = summariseOperations([...first, ...step], emptySummary);
    const result = compareDocuments(base.document, current, { pairs });
    if (result === ":error") throw new Error("no comparison");
    const shown = result.document["paragraph-order"];
    for (const { "paragraph-ids": ids } of snapshotHunks(result.document, result.info).hunks) {
      const { ops, document } = revertParagraphs(base.document, current, shown, ids, pairs);
      const reverting = flagged(ops, "reverts?");
      const old = letters(base.document);
      let [state, since]: [{ readonly document: Document }, readonly DocumentOperation[]] = [
        { document },
        reverting,
      ];
      for (const undone of [step, first]) {
        const before = letters(state.document);
        const { operations, remote } = undoStep(state, undone, since);
        [state, since] = [applyDocumentOperations(state, operations), remote];
        const left = letters(state.document);
        expect(left.length, `seed ${seed}`).toBe(new Set(left).size);
        expect(old.filter((letter) => before.includes(letter) && !left.includes(letter))).toEqual([]);
      }
    }
  }
});

test.each([[[1]], [[2]], [[3]], [[1, 3]]])(
  "an undo brings deleted lines back to their places beside those that somebody has reverted: %j",
  (reverted) => {
    const lines = ["a", "b", "c", "d", "e"].map((t) => newParagraph(":action", { content: { t } }));
    const order = lines.map(({ id }) => id);
    const base: Document = { paragraphs: dictById(lines), "paragraph-order": order };
    const step: DocumentOperation[] = [
      [":remove-paragraphs-after", { "after-paragraph-id": order[0]!, paragraphs: lines.slice(1, 4) }],
    ];
    const { document: current } = applyDocumentOperations({ document: base }, step);
    const ids = reverted.map((k) => order[k]!);
    const { ops, document } = revertParagraphs(base, current, order, ids);
    const { operations } = undoStep({ document }, step, flagged(ops, "reverts?"));
    expect(texts(applyDocumentOperations({ document }, operations).document)).toEqual(texts(base));
  },
);

test("a deleted line comes back, also one that odd edits have left with two lines", () => {
  const line = newParagraph(":action", { content: { t: "One\nTwo" } });
  const base: Document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const current: Document = { paragraphs: dictById([]), "paragraph-order": [] };
  const { document } = revertParagraphs(base, current, [line.id], [line.id]);
  expect(texts(document)).toEqual([[line.id, "One Two"]]);
});

test("a deleted line comes back with its alternates", () => {
  const line = newParagraph(":action");
  const alternates = ["One", "Two"].map((t) =>
    newParagraph(":action", { "parent-id": line.id, content: { t } }),
  );
  const base: Document = {
    paragraphs: dictById([{ ...line, alts: alternates.map(({ id }) => id) }, ...alternates]),
    "paragraph-order": [line.id],
  };
  const { document: current } = applyDocumentOperations({ document: base }, [
    [":remove-paragraphs-after", { paragraphs: [line] }],
  ]);
  expect(equal(revertParagraphs(base, current, [line.id], [line.id]).document, base)).toBe(true);
});

test("a marked draft without its marks is the draft", () => {
  for (const { base, current, which } of editedDocuments())
    expect(equal(plainDocument(compared(base, current, true)), plainDocument(current)), which).toBe(true);
});

test("reverting a line gives it its kind back, and leaves it what was tagged since", () => {
  const mark = { start: 4, end: 7, marks: { "production-tagging": "T" } };
  const at = (line: Partial<Paragraph>): Document => ({
    paragraphs: dictById([{ ...newParagraph(":action", { "force-id": "A" }), ...line }]),
    "paragraph-order": ["A"],
  });
  const base = at({ content: { t: "the gun" } });
  const current = at({ kind: ":character", content: { t: "the gun is", ms: [mark] } });
  const { document } = revertParagraphs(base, current, ["A"], ["A"]);
  expect(lookup(document.paragraphs, "A")).toMatchObject({
    kind: ":action",
    content: { t: "the gun", ms: [mark] },
  });
});

test("what was translated of the halves of a line is there when the line is whole again", () => {
  const french = (t: string) => ({ translations: dict([["T", { t }]]) });
  const line = newParagraph(":action", { "force-id": "A", content: { t: "One. Two." }, ...french("Un.") });
  const base: Document = { paragraphs: dictById([line]), "paragraph-order": ["A"] };
  const cut = splitParagraphOp(mainOrder, line, 5, { "force-id": "B", ...french("Deux.") });
  const { document } = applyDocumentOperations({ document: base }, [cut]);
  const reverted = revertParagraphs(base, document, ["A", "B"], ["A"], [["A", "B"]]).document;
  expect(orderParagraphs({ document: reverted })).toMatchObject([
    { content: line.content, ...french("Un. Deux.") },
  ]);
});

test("what was tagged in a half of a line stays tagged when the line is whole again", () => {
  const line = newParagraph(":action", { "force-id": "A", content: { t: "the gun" } });
  const base: Document = { paragraphs: dictById([line]), "paragraph-order": ["A"] };
  const cut = splitParagraphOp(mainOrder, line, 4, { "force-id": "B" });
  const mark = { "production-tagging": "T" };
  const { document } = applyDocumentOperations({ document: base }, [
    cut,
    [":change-content", { "paragraph-id": "B", change: [{ p: 0, l: 3, m: mark }] }],
  ]);
  const reverted = revertParagraphs(base, document, ["A", "B"], ["A"], [["A", "B"]]).document;
  expect(orderParagraphs({ document: reverted }).map(({ content }) => content)).toEqual([
    { t: "the gun", ms: [{ start: 4, end: 7, marks: mark }] },
  ]);
});

test("an omitted scene comes back when its heading is reverted", () => {
  const start = outline("One: A B C");
  const { operations, placeholder } = omitScene(start, "B1", mainOrder, new Date(0))!;
  const current = after(start, operations);
  expect(scriptOf(current)).toBe("A1 A2 OMITTED C1 C2");
  const shown = ["A1", "A2", placeholder.id, "B1", "B2", "C1", "C2"];
  const { document } = revertParagraphs(start.document!, current.document!, shown, [placeholder.id]);
  expect([scriptOf({ document }), boardOf({ document }), document.stash]).toEqual([
    scriptOf(start),
    boardOf(start),
    [],
  ]);
});

test.each([
  ["Two", "One: A | Two: B C"],
  ["Deux", "One: A | Deux: B C"],
])("the first scene of an act that returns takes the act's name back: %s", (name, board) => {
  const start = outline("One: A | Two: B C");
  const without = after(start, removeBeatsOps(start, ["B"]));
  const current = after(without, setFieldOps(lookup(without.document!.paragraphs, "C"), ":act-name", name));
  expect(boardOf(current)).toBe(`One: A | ${name}: C`);
  const { document } = revertParagraphs(
    start.document!,
    current.document!,
    ["A1", "A2", "B1", "B2", "C1", "C2"],
    ["B1", "B2"],
  );
  expect(boardOf({ ...start, document })).toBe(board);
});
