/*
 * Pins down which operations `checkOperationLists` takes and which are refused, there or when they
 * are applied. Most tests send an operation through `take`, which does both, on `planned`: a
 * document with a line, a shot list and its two shots. Others call the check alone, with the
 * operations of simulated sessions or with ones that could not be applied here.
 */
import { dict, lookup, newId, put, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { allOrderPaths } from "@model/document/orders";
import { type Document, mainOrder, type OrderPath } from "@model/document/paragraph";
import { documentHash } from "@model/operations/applying/document-hash";
import { dualWorld, mixedWorld } from "@model/operations/simulation/random-duals";
import { alternatesWorld, compoundWorld } from "@model/operations/simulation/random-edits";
import { simulateSession } from "@model/operations/simulation/session";
import type { OperationList } from "@model/operations/undoing/squash";
import { shotListsOrder, shotOrder } from "@model/production/types";
import { expect, test } from "vitest";
import { checkOperationLists } from "./check-operations";
import { applied } from "./rebase";

const [line, list] = [newParagraph(":action"), newParagraph(":production/shot-list")];
const shots = [newParagraph(":production/shot"), newParagraph(":production/shot")] as const;
/**
 * The operations are unknown to the types so that malformed ones can be passed. An error may come
 * from the check or from applying.
 */
const take = (document: Document, ...operations: unknown[]) =>
  applied(document, checkOperationLists([operations]));

/**
 * The list has to be inserted before its shots, since their order belongs to it.
 */
const planned = take(
  { paragraphs: dict([[line.id, line]]), "paragraph-order": [line.id] },
  [":insert-paragraphs-after", { path: shotListsOrder, paragraphs: [list] }],
  [":insert-paragraphs-after", { path: shotOrder(list.id), paragraphs: shots }],
);

/**
 * With `only-refs?` the check asks of an item no more than an id, so a repeated or circular
 * placement passes it and is refused on applying.
 */
const placed = (path: OrderPath, ...paragraphs: readonly object[]) => [
  ":insert-paragraphs-after",
  { path, paragraphs, "only-refs?": true },
];

test("an order that a subject adds is taken, listed and seen by the hash", () => {
  const path = shotOrder(list.id);
  const move = { "paragraph-ids": [shots[0].id], "from-path": path, "to-path": path, "to-id": shots[1].id };
  // The move only changes the order of the two shots, so a hash that left this order out would
  // stay the same.
  expect(documentHash(take(planned, [":paragraphs/move", move]))).not.toBe(documentHash(planned));
  expect(allOrderPaths(planned)).toContainEqual(path);
});

test("whatever becomes of an edit when it meets those of co-writers is taken", () => {
  const checked = (operations: OperationList) => checkOperationLists([operations]);
  // Four worlds with the seeds 0 to 49 make 200 sessions. A failure names its seed, so that it can
  // be run again.
  for (const world of [dualWorld, mixedWorld, compoundWorld, alternatesWorld])
    for (const seed of Array(50).keys())
      expect(() => simulateSession(seed, world, { checked }), `seed ${seed}`).not.toThrow();
});

// An id of null sets a field of the document, for which other fields are barred than for a
// paragraph. The two rows with a picture differ only in the paragraph, which the check doesn't
// look up, so the shot is refused on applying. An order and the map around it are barred, but not
// a neighbour in that map.
test.each([
  ["a set of subjects", shots[0].id, ":subjects", setOf([newId()]), true],
  ["a text as subjects", shots[0].id, ":subjects", "JOHN", false],
  ["a path over a picture's id", line.id, [":images", "img_4f2"], true, true],
  ["a map of pictures on a shot", shots[0].id, [":images", "img_4f2"], true, false],
  ["the prototype", line.id, [":info", ":__proto__"], 1, false],
  ["a number without an end", line.id, ":any", [Number.POSITIVE_INFINITY], false],
  ["a day that is none", line.id, ":any", new Date(Number.NaN), false],
  ["half a letter in a scene's number", line.id, ":scene-number", { base: 1, sub: [0.5] }, false],
  ["a paragraph's order", list.id, ":shot-order", [], false],
  ["an order of the document", null, [":production", ":taggings"], [], false],
  ["the map around an order", null, ":production", {}, false],
  ["the neighbour of an order", null, [":production", ":page-lock-level"], 1, true],
])("setting %s", (_, id, field, value, isTaken) => {
  const setting = () => take(planned, [":set-fields", { "paragraph-id": id, to: dict([[field, value]]) }]);
  if (isTaken) expect(setting).not.toThrow();
  else expect(setting).toThrow();
});

test.each([
  ["a card that is its own alternate", [":cards/add", { paragraph: { ...shots[0], alts: [shots[0].id] } }]],
  ["a list of shots among its own shots", placed(shotOrder(list.id), { id: list.id })],
  ["a line that stands twice among new ones", placed(mainOrder, line, line)],
])("%s is refused", (_, operation) => {
  expect(() => take(planned, operation)).toThrow();
});

test("what an earlier build has stored can be written in", () => {
  // Put straight into the document, past the check. Typing in the same paragraph must still work,
  // though its scene number is beyond the integers that a number holds exactly.
  const old = { ...line, "scene-number": { base: 1e20 } };
  const document = { ...planned, paragraphs: put(planned.paragraphs, line.id, old) };
  const typed = [":change-content", { "paragraph-id": line.id, change: [{ p: 0, i: "x" }] }];
  expect(lookup(take(document, typed).paragraphs, line.id)?.content).toEqual({ t: "x" });
});

test.each([
  ["with its place there", {}, true],
  ["to a place that is none", { "other-p": "1" }, false],
  ["to a text that is none", { "other-field": 5 }, false],
])("a text that goes to another one %s", (_, place, isTaken) => {
  // `place` is spread last and overrides one key at a time: “1” is a text and no position, 5 is no
  // field. Only the check runs, because the other paragraph has a new id and isn't in any document
  // here.
  const half = { "paragraph-id": line.id, "other-id": newId(), "other-p": 1, "other-field": ":content" };
  const going = () => checkOperationLists([[[":change-content", { ...half, change: [], ...place }]]]);
  if (isTaken) expect(going).not.toThrow();
  else expect(going).toThrow();
});
