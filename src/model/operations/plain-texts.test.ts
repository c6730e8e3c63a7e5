import { dict, dictById, equal } from "@model/data";
import { orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { applyDocumentOperations } from "./applying/document-operations";
import { exactOperations } from "./making/exact-operations";
import { flagged } from "./making/flagged";
import { handingOps } from "./pairs/handed-fields";
import { namesWorld } from "./simulation/random-edits";
import { simulateSession } from "./simulation/session";
import { rebaseEnvelope, transformOpLists } from "./transform";
import type { DocumentOperation } from "./types";
import { undoStep } from "./undoing/undo";

const NAME = ":act-name";
const named = (id: string, name: string | null): Paragraph => ({ id, kind: ":action", "act-name": name });
const acts = [named("a", "Two"), named("b", null), named("c", null)];
const start = { document: { paragraphs: dictById(acts), "paragraph-order": ["a", "b", "c"] } };

const setting = (id: string, name: string | null, isTyped = false): DocumentOperation => [
  ":set-fields",
  { "paragraph-id": id, to: dict([[NAME, name]]), ...(isTyped && { "typed?": true }) },
];
const typing = (name: string, id = "a") => [setting(id, name, true)];
/** As undoing a first name does. */
const clearing: DocumentOperation = [":set-fields", { "paragraph-id": "a", unset: [NAME] }];
const handing = handingOps(NAME, "Two", "a", "b");
const removing = (...gone: readonly Paragraph[]): DocumentOperation => [
  ":remove-paragraphs-after",
  { paragraphs: gone },
];
const removal = removing(acts[0]!);
const written = (each: Paragraph): string => String(each["act-name"] ?? "-");

// The name of "a" and that of "b"; "-" is none, and an empty place a paragraph that has gone.
test.each([
  ["both type", typing("Two jukebox"), typing("Re Two"), "Re Two jukebox|-|-"],
  ["one types where the other deletes", typing("Twilo"), typing("T"), "Til|-|-"],
  ["one types and the other takes the name away", typing("Two x"), [setting("a", null)], " x|-|-"],
  ["both take the name away", [setting("a", null)], [setting("a", null)], "-|-|-"],
  ["one shortens the name and the other takes it out", typing("T"), [clearing], "-|-|-"],
  ["one types while the name moves", typing("Two x"), handing, "-|Two x|-"],
  [
    "one types while the name moves and its paragraph goes",
    typing("Two x"),
    [...handing, removal],
    "Two x|-",
  ],
  ["both move it", handing, handing, "-|Two|-"],
  ["the name moves to where the other begins one", handing, typing("New", "b"), "-|Two New|-"],
  ["one types and the other removes the paragraph", typing("Two x"), [removal], "Two x|-|-"],
])("a plain text when %s", (_, one, other, expected) => {
  const [first, second] = [one, other].map((operations) => exactOperations(start, operations));
  for (const [remote, local] of [
    [first!, second!],
    [second!, first!],
  ] as const) {
    const [remoteAfter, localAfter] = transformOpLists(remote, local);
    const served = applyDocumentOperations(start, [...remote, ...localAfter.flat()]);
    expect(equal(applyDocumentOperations(start, [...local, ...remoteAfter]), served)).toBe(true);
    expect(orderParagraphs(served).map(written).join("|")).toBe(expected);
  }
});

// Each writer's edits, and how many of those before them the writer knew.
test.each<[string, (readonly [known: number, operations: readonly DocumentOperation[]])[], string]>([
  [
    "both its paragraphs go while it moves",
    [
      [0, [removing(acts[1]!)]],
      [0, [...handing, removal]],
    ],
    "Two|-",
  ],
  [
    "two move it to different places, and one of them moves it on",
    [
      [0, handingOps(NAME, "Two", "a", "c")],
      [1, handingOps(NAME, "Two", "c", "b")],
      [0, [...handing, removing(named("a", null))]],
    ],
    "Two|-",
  ],
  [
    "it comes to where one begins a name and another goes on with that",
    [
      [0, typing("New", "b")],
      [0, handing],
      [1, typing("Newer", "b")],
    ],
    "-|Two Newer|-",
  ],
  [
    "both its paragraphs go and two write in it, each in the one where they have it",
    [
      [0, handing],
      [1, [removing(named("a", null), named("b", "Two"))]],
      [0, [removing(acts[1]!), ...typing("Two x")]],
      [1, typing("Two y", "b")],
    ],
    "Two y x|-",
  ],
  [
    "the same happens while one of them takes both to another place",
    [
      [0, handing],
      [1, [removing(named("a", null), named("b", "Two"))]],
      [0, [removing(acts[1]!), ...typing("Two x")]],
      [1, [[":paragraphs/move", { "paragraph-ids": ["a", "b"], "to-id": "c" }], ...typing("Two y", "b")]],
    ],
    "Two y x|-",
  ],
])("a plain text is there once when %s", (_, edits, expected) => {
  const states = [start];
  const log: (readonly DocumentOperation[])[] = [];
  for (const [known, operations] of edits) {
    const { lists } = rebaseEnvelope(log.slice(known).flat(), [exactOperations(states[known]!, operations)]);
    log.push(lists.flat());
    states.push(applyDocumentOperations(states.at(-1)!, lists.flat()));
  }
  expect(orderParagraphs(states.at(-1)!).map(written).join("|")).toBe(expected);
});

const [movedAway, movedHere] = [named("a", null), named("b", "Two")];
test.each([
  ["it", [movedHere], "mover"],
  ["it", [movedHere], "other"],
  ["both paragraphs", [movedAway, movedHere], "mover"],
  ["both paragraphs", [movedAway, movedHere], "other"],
])(
  "a name is there once when its writer has moved it, deletes %s as another does, and both undo that (%#)",
  (_, gone, first) => {
    const step = exactOperations(applyDocumentOperations(start, handing), [removing(...gone)]);
    const edits = { mover: [...handing, ...step], other: exactOperations(start, [removing(acts[1]!)]) };
    const [earlier, later] = first === "mover" ? [edits.mover, edits.other] : [edits.other, edits.mover];
    const [missed, own] = transformOpLists(earlier, later);
    const served = applyDocumentOperations(start, [...earlier, ...own.flat()]);
    const [forMover, forOther] = first === "mover" ? [own.flat(), missed] : [missed, own.flat()];
    const undone = [undoStep(served, step, forMover), undoStep(served, edits.other, forOther)].map(
      ({ operations }) => flagged(operations, "undo?"),
    );
    for (const [one, two] of [undone, undone.toReversed()]) {
      const back = applyDocumentOperations(served, [...one!, ...transformOpLists(one!, two!)[1].flat()]);
      expect(orderParagraphs(back).map(written).join("|")).toBe("-|Two|-");
    }
  },
);

test("writers who type in plain texts and hand them over end with one document and all their letters", () => {
  for (const seed of Array(100).keys())
    expect(() => simulateSession(seed, namesWorld), `seed ${seed}`).not.toThrow();
});
