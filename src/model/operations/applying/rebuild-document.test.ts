import { decode, dict, encode, lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, mainOrder, orderParagraphs } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { randomOf } from "../random";
import { scriptOf, textsOf } from "../test-documents";
import type { DocumentOperation } from "../types";
import { documentHash } from "./document-hash";
import { applyDocumentOperations } from "./document-operations";
import { rebuildDocument } from "./rebuild-document";

const typed = (id: string, p: number, i: string): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id, change: [{ p, i }] },
];
const moved: DocumentOperation = [":paragraphs/move", { "paragraph-ids": ["p1"], "to-id": "p2" }];
const start = scriptOf(Array.from({ length: 200 }, (_, k) => `p${k}:text`).join(" "));
const after = (...operations: DocumentOperation[]) => applyDocumentOperations(start, operations).document;

test("the hash tells orders and texts apart, not marks or the way to them", () => {
  const bold: DocumentOperation = [
    ":change-content",
    { "paragraph-id": "p1", change: [{ p: 0, l: 2, m: { b: true } }] },
  ];
  const documents = [after(), after(typed("p1", 0, "x")), after(typed("p2", 0, "x")), after(moved)];
  const hashes = documents.map(documentHash);
  expect(new Set(hashes).size).toBe(4);
  expect(documents.map((document) => documentHash(decode(encode(document)) as Document))).toEqual(hashes);
  expect(documentHash({ ...after(bold), notes: [] })).toBe(hashes[0]);
});

test("a document has the hash that older versions give it, and nothing that is added later counts", () => {
  const line = {
    id: "line",
    kind: ":action",
    content: { t: "Rain." },
    character: { t: "Ada" },
    title: { t: "One" },
  };
  const inAll = (...names: string[]) => Object.fromEntries(names.map((name) => [name, [`in ${name}`]]));
  const orders = {
    ...inAll("paragraph-order", "alts", "steps", "session-alts", "shot-order", "board-order", "inbox-order"),
    ...inAll("board-views", "dood-views", "calendar-views", "later"),
  };
  const document = {
    paragraphs: dict([["line", { ...line, ...orders }]]),
    ...inAll("paragraph-order", "notes", "stash", "footnotes", "ai-sessions", "later"),
    outline: inAll("beats", "plots", "characters", "locations", "storylines"),
    production: inAll("taggings", "shot-lists"),
    schedule: inAll("boards", "resources", "groups", "user-sheets", "sheet-views", "resource-views"),
  };
  expect(documentHash(document as unknown as Document)).toBe("26aae02c");
});

test("the hash of a long order is the same after many edits as when it is read anew", () => {
  const random = randomOf(1);
  const { paragraphs } = scriptOf("a").document;
  const hashOf = (order: readonly string[]) => documentHash({ paragraphs, "paragraph-order": order });
  let order = Array.from({ length: 700 }, (_, k) => `p${k}`);
  const steps = Array.from({ length: 60 }, (_, step) => {
    const at = random.pick([0, random.below(order.length), order.length - 1, order.length]);
    order = order.toSpliced(at, random.below(3), `new${step}`);
    return { order, hash: hashOf(order) };
  });
  expect(new Set(steps.map(({ hash }) => hash)).size).toBe(steps.length);
  for (const step of steps) {
    // Shares its first id with the next, and nothing else that could be built on.
    hashOf([step.order[0]!, ...step.order.toReversed()]);
    expect(hashOf([...step.order])).toBe(step.hash);
  }
});

test("what is shown stays when it is right, and is mended only where it is wrong", () => {
  const from = { base: start.document, ordered: [typed("p1", 0, "A"), moved], unsent: [typed("p3", 0, "B")] };
  const right = after(...from.unsent, ...from.ordered);
  expect(rebuildDocument({ ...from, shown: right }).document).toBe(right);

  const wrong = after(typed("p1", 1, "A"), ...from.unsent);
  const { base, document, difference } = rebuildDocument({ ...from, shown: wrong });
  expect(difference).toEqual({ "paragraph-ids": ["p1"], keys: [":paragraph-order"] });
  expect(textsOf({ document })).toBe(textsOf({ document: right }));
  expect(lookup(document.paragraphs, "p3")).toBe(lookup(wrong.paragraphs, "p3"));
  expect(textsOf({ document: base })).not.toContain("B");
});

const alternate = {
  path: [":document", ":paragraphs", "p1", ":alts"],
  "after-paragraph-id": null,
  paragraphs: [newParagraph(":action")],
} as const;

test.each<[string, readonly DocumentOperation[]]>([
  [
    "an alternate that came and went",
    [
      [":insert-paragraphs-after", alternate],
      [":remove-paragraphs-after", alternate],
    ],
  ],
  [
    "a setting taken away that wasn't there",
    [[":set-fields", { "paragraph-id": "p1", to: dict([[":color", null]]) }]],
  ],
])("%s leaves no difference", (_, operations) => {
  const shown = after(...operations);
  expect(rebuildDocument({ base: start.document, ordered: [], unsent: [], shown }).difference).toBeNull();
});

test("removing many paragraphs at once leaves the others", () => {
  const paragraphs = orderParagraphs(start).slice(1, -1);
  expect(after([":remove-paragraphs-after", { path: mainOrder, paragraphs }])["paragraph-order"]).toEqual([
    "p0",
    "p199",
  ]);
});
