/*
 * Checks how long edits, which are written in steps, come out when a co-writer writes in between.
 * The tests drive the generator of `accept` by hand, or hand `editAhead` one of their own, and let
 * Bea `publish` at a chosen moment. Then they compare the head of the draft with the texts
 * expected. Where `missed` is used, the starting document with the envelope's operations and then
 * `missed` applied must equal the head, which is how the sender catches up.
 */
import { randomUUID } from "node:crypto";
import { dictById, finishAtOnce, lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { doneEverywhere } from "@model/operations/making/everywhere";
import type { DocumentOperation } from "@model/operations/types";
import type { Service } from "@service/start";
import { testStore } from "@service/storage/test-store";
import { expect, test } from "vitest";
import { openDocuments } from "./documents";
import { accept } from "./editing";
import { editAhead, publish } from "./publishing";

/**
 * The order of the paragraphs is that of the texts, and the document returned is the starting
 * state on which some tests replay operations.
 */
function draftWith(texts: readonly string[]) {
  const store = testStore();
  const documents = openDocuments(store);
  // Safe: nobody else is there, and nothing else of the service is asked.
  const service = { store, documents, presence: { watchers: () => new Set() } } as unknown as Service;
  const paragraphs = texts.map((t) => newParagraph(":action", { content: { t } }));
  const document = { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) };
  documents.create("draft", document, null);
  return { service, documents, paragraphs, document };
}

test("lines that meet many others come in steps, and what is written meanwhile stays", () => {
  const { service, documents, paragraphs, document } = draftWith(["old"]);
  const lines = (t: string): readonly DocumentOperation[] =>
    Array.from({ length: 100 }, () => {
      const place = { path: mainOrder, "after-paragraph-id": null };
      return [
        ":insert-paragraphs-after",
        { ...place, paragraphs: [newParagraph(":action", { content: { t } })] },
      ];
    });
  // So long an edit is tried before it is written.
  const long = "Ada ".repeat(1000);
  const typed = (p: number, i: string): DocumentOperation => [
    ":change-content",
    { "paragraph-id": paragraphs[0]!.id, change: [{ p, i }] },
  ];
  const write = (ops: readonly DocumentOperation[]) =>
    publish(service, "draft", { ops, account: "bea", "envelope-id": null });
  // The base is read before Bea writes her first hundred lines, so the envelope has to be carried
  // over them.
  const envelope = {
    id: randomUUID(),
    base: documents.head("draft")["change-id"],
    ops: [...lines(long), typed(3, "!")],
  };
  write(lines("Bea"));

  const steps = accept(service, "draft", envelope, "ada");
  // Were the edit done after one step, the next write would come after it and nothing would be
  // tested in between.
  expect(steps.next().done).toBe(false);
  // Ada's “!” was typed at 3, behind “old”. Bea's five characters at 0 push it to 8, which gives
  // “very old!”.
  write([...lines("meanwhile"), typed(0, "very ")]);
  const { missed } = finishAtOnce(steps)!;
  const now = documents.head("draft").document;
  const texts = now["paragraph-order"].map((id) => lookup(now.paragraphs, id)?.content?.t);
  // How the lines of the two interleave is left open, so the texts are sorted: three times a
  // hundred lines and the one old text, listed here in sorted order already.
  expect(texts.toSorted()).toEqual(
    [long, "Bea", "meanwhile"].flatMap((t) => Array<string>(100).fill(t)).concat("very old!"),
  );
  expect(applyDocumentOperations({ document }, [...envelope.ops, ...missed]).document).toEqual(now);
});

// The same edit runs with and without what `doneEverywhere` adds. With it the text that Bea
// removed stays away, so its lookup gives undefined; without it the edit brings the paragraph back
// with “new”.
test.each([
  ["stays", doneEverywhere, undefined],
  ["comes back", (operations: readonly DocumentOperation[]) => operations, "new"],
])(
  "an edit of many texts that ends halfway is finished when it comes again; one that a co-writer removed %s",
  (_, flagged, left) => {
    const { service, documents, paragraphs, document } = draftWith(Array<string>(1001).fill("old"));
    const change = [
      { p: 0, d: "old" },
      { p: 0, i: "new" },
    ];
    const ops = flagged(paragraphs.map(({ id }) => [":change-content", { "paragraph-id": id, change }]));
    const envelope = { id: randomUUID(), base: documents.head("draft")["change-id"], ops };

    const halfway = accept(service, "draft", envelope, "ada");
    halfway.next();
    const removal = { path: mainOrder, "after-paragraph-id": null, paragraphs: paragraphs.slice(0, 1) };
    const removing = [[":remove-paragraphs-after", removal]] as const;
    // Bea removes the first of the 1001 texts after the edit has begun, while it is still
    // unfinished.
    publish(service, "draft", { ops: removing, account: "bea", "envelope-id": null });
    // Goes on until a part is stored under the envelope's id with “ 1” behind it. Ending the
    // generator then leaves the rest unwritten, as when a process stops halfway.
    while (documents.changeOfEnvelope("draft", `${envelope.id} 1`) === undefined) halfway.next();
    halfway.return(undefined);

    // The same envelope with the same id and base. What is stored already must not be made a
    // second time, or texts would no longer read just “new”.
    const { missed } = finishAtOnce(accept(service, "draft", envelope, "ada"))!;
    const now = documents.head("draft").document;
    // Goes by the ids of the start and not by the present order, so a removed paragraph shows as
    // undefined in its own place.
    const texts = paragraphs.map(({ id }) => lookup(now.paragraphs, id)?.content?.t);
    expect(texts).toEqual([left, ...Array(1000).fill("new")]);
    expect(applyDocumentOperations({ document }, [...ops, ...missed]).document).toEqual(now);
  },
);

test("a word that is replaced everywhere stands once, though a co-writer has removed the first texts", () => {
  const { service, documents, paragraphs } = draftWith(Array<string>(1100).fill("old"));
  const base = documents.head("draft")["change-id"];
  const removal = { path: mainOrder, "after-paragraph-id": null, paragraphs: paragraphs.slice(0, 600) };
  const removing = [[":remove-paragraphs-after", removal]] as const;
  publish(service, "draft", { ops: removing, account: "bea", "envelope-id": null });
  const change = [{ p: 0, i: "very " }];
  // An insertion replaces nothing, so making it twice would show as “very very old”. Of 1100 texts
  // 600 are gone, and the other 500 must have it once.
  const ops = doneEverywhere(paragraphs.map(({ id }) => [":change-content", { "paragraph-id": id, change }]));
  finishAtOnce(accept(service, "draft", { id: randomUUID(), base, ops }, "ada"));
  const now = documents.head("draft").document;
  const texts = now["paragraph-order"].map((id) => lookup(now.paragraphs, id)?.content?.t);
  expect(texts).toEqual(Array(500).fill("very old"));
});

test("a long edit that no longer fits by the time it is made is left to who asked for it", async () => {
  const { service, documents, paragraphs } = draftWith(["old"]);
  const removal: DocumentOperation = [":remove-paragraphs-after", { path: mainOrder, paragraphs }];
  const long = { paragraphs: Array.from({ length: 4000 }, () => newParagraph(":action")) };
  const after = { path: mainOrder, "after-paragraph-id": paragraphs[0]!.id };
  // Bea's removal is published while the edit is being made, so its operations name a paragraph
  // that is gone by the time they are returned.
  function* making() {
    publish(service, "draft", { ops: [removal], account: "bea", "envelope-id": null });
    yield;
    return [removal, [":insert-paragraphs-after", { ...long, ...after }]] satisfies DocumentOperation[];
  }
  // The two operations come back to the caller, and the order stays empty: none of the 4000 lines
  // has been written.
  expect(await editAhead(service, "draft", making())).toHaveLength(2);
  expect(documents.head("draft").document["paragraph-order"]).toEqual([]);
});
