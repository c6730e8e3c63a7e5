import { dict, dictById, equal } from "@model/data";
import { orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { applyDocumentOperations } from "./document-operations";
import { exactOperations } from "./exact-operations";
import { handingOps } from "./pairs/handed-fields";
import { namesWorld } from "./simulation/random-edits";
import { simulateSession } from "./simulation/session";
import { transformOpLists } from "./transform";
import type { DocumentOperation } from "./types";

const NAME = ":act-name";
const named = (id: string, name: string | null): Paragraph => ({ id, kind: ":action", "act-name": name });
const acts = [named("a", "Two"), named("b", null)];
const start = { document: { paragraphs: dictById(acts), "paragraph-order": ["a", "b"] } };

const setting = (id: string, name: string | null, isTyped = false): DocumentOperation => [
  ":set-fields",
  { "paragraph-id": id, to: dict([[NAME, name]]), ...(isTyped && { "typed?": true }) },
];
const typing = (name: string, id = "a") => [setting(id, name, true)];
const handing = handingOps(NAME, "Two", "a", "b");
const removal: DocumentOperation = [":remove-paragraphs-after", { paragraphs: [acts[0]!] }];

// The name of "a" and that of "b"; "-" is none, and an empty place a paragraph that has gone.
test.each([
  ["both type", typing("Two jukebox"), typing("Re Two"), "Re Two jukebox|-"],
  ["one types where the other deletes", typing("Twilo"), typing("T"), "Til|-"],
  ["one types and the other takes the name away", typing("Two x"), [setting("a", null)], " x|-"],
  ["both take the name away", [setting("a", null)], [setting("a", null)], "-|-"],
  ["one types while the name moves", typing("Two x"), handing, "-|Two x"],
  ["one types while the name moves and its paragraph goes", typing("Two x"), [...handing, removal], "Two x"],
  ["both move it", handing, handing, "-|Two"],
  ["the name moves to where the other begins one", handing, typing("New", "b"), "-|Two New"],
  ["one types and the other removes the paragraph", typing("Two x"), [removal], "Two x|-"],
])("a plain text when %s", (_, one, other, expected) => {
  const [first, second] = [one, other].map((operations) => exactOperations(start, operations));
  for (const [remote, local] of [
    [first!, second!],
    [second!, first!],
  ] as const) {
    const [remoteAfter, localAfter] = transformOpLists(remote, local);
    const served = applyDocumentOperations(start, [...remote, ...localAfter.flat()]);
    expect(equal(applyDocumentOperations(start, [...local, ...remoteAfter]), served)).toBe(true);
    expect(
      orderParagraphs(served)
        .map((each) => each["act-name"] ?? "-")
        .join("|"),
    ).toBe(expected);
  }
});

test("writers who type in plain texts and hand them over end with one document and all their letters", () => {
  for (const seed of Array(100).keys())
    expect(() => simulateSession(seed, namesWorld), `seed ${seed}`).not.toThrow();
});
