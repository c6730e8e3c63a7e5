import { randomUUID } from "node:crypto";
import { dictById, lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/document-operations";
import { doneEverywhere } from "@model/operations/everywhere";
import type { DocumentOperation } from "@model/operations/types";
import type { Service } from "@service/start";
import { testStore } from "@service/storage/test-store";
import { expect, test } from "vitest";
import { openDocuments } from "./documents";
import { accept, publish } from "./editing";

test.each([
  ["stays", doneEverywhere, undefined],
  ["comes back", (operations: readonly DocumentOperation[]) => operations, "new"],
])(
  "an edit of many texts that ends halfway is finished when it comes again; one that a co-writer removed %s",
  (_, flagged, left) => {
    const store = testStore();
    const documents = openDocuments(store);
    // Safe: nobody else is there, and nothing else of the service is asked.
    const service = { store, documents, presence: { watchers: () => new Set() } } as unknown as Service;
    const paragraphs = Array.from({ length: 1001 }, () => newParagraph(":action", { content: { t: "old" } }));
    const document = { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) };
    documents.create("draft", document, null);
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
    publish(service, "draft", { ops: removing, account: "bea", "envelope-id": null });
    while (documents.changeOfEnvelope("draft", `${envelope.id} 1`) === undefined) halfway.next();
    halfway.return(undefined);

    const again = accept(service, "draft", envelope, "ada");
    let step = again.next();
    while (!step.done) step = again.next();
    const now = documents.head("draft").document;
    const texts = paragraphs.map(({ id }) => lookup(now.paragraphs, id)?.content?.t);
    expect(texts).toEqual([left, ...Array(1000).fill("new")]);
    expect(applyDocumentOperations({ document }, [...ops, ...step.value!.missed]).document).toEqual(now);
  },
);
