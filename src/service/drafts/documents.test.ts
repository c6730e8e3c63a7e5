import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { openStore } from "@service/storage/store";
import { expect, onTestFinished, test, vi } from "vitest";
import { openDocuments } from "./documents";

test("short drafts with a long history leave the memory, too", () => {
  const folder = mkdtempSync(join(tmpdir(), "documents-"));
  const store = openStore(folder);
  onTestFinished(() => {
    store.close();
    rmSync(folder, { recursive: true });
  });
  const documents = openDocuments(store, 150);
  const paragraph = newParagraph(":general");
  const document = { paragraphs: dictById([paragraph]), "paragraph-order": [paragraph.id] };
  const reads = vi.spyOn(store.documents, "nearest");
  for (const id of ["first", "second"]) {
    documents.create(id, document, null);
    for (let k = 0; k < 100; k++)
      documents.append(id, { ops: [], account: null, "envelope-id": null, document });
  }
  documents.create("third", document, null);
  documents.head("third");
  const readsFor = (id: string) => {
    reads.mockClear();
    documents.head(id);
    return reads.mock.calls.length;
  };
  expect(["second", "first"].map(readsFor)).toEqual([0, 1]);
});
