/*
 * Writes 20,000 changes straight into the database, asks for the history of their paragraph, and
 * counts how many small requests get an answer meanwhile.
 */
import { join } from "node:path";
import { encode } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { newScript, signedUp, testService } from "@service/test-client";
import Database from "libsql";
import { expect, onTestFinished, test } from "vitest";

test("while a long history is read, others are answered", async () => {
  const service = await testService();
  onTestFinished(service.close);
  const ada = await signedUp(service, "Ada");
  const { draft } = await newScript(ada);
  const { document, "change-id": head } = await ada.ask([":drafts", draft]);
  const id = (document as Document)["paragraph-order"][0]!;
  await service.restart(() => {
    const db = new Database(join(service.dataDir, "service.db"));
    const letter = db.prepare("INSERT INTO changes VALUES (?, ?, NULL, 'ada', 0, ?)");
    // One transaction for all rows spares a commit for each.
    db.exec("BEGIN");
    for (let k = 0; k < 20_000; k++) {
      // An "x" is inserted and deleted in turn at the start, so each change fits the text that the
      // one before it left.
      const change = [k % 2 ? { p: 0, d: "x" } : { p: 0, i: "x" }];
      letter.run(
        draft,
        (head as number) + 1 + k,
        encode([[":change-content", { "paragraph-id": id, change }]]),
      );
    }
    db.exec("COMMIT");
    db.close();
  });
  await ada.ask([":drafts", draft]);
  let isRead = false;
  const history = ada.ask([":history/paragraphs", draft, id]).finally(() => {
    isRead = true;
  });
  let answers = 0;
  // Each round waits for its answer. If reading the history held the thread throughout, hardly a
  // round would finish before it.
  for (; !isRead; answers++) await ada.hello();
  await history;
  expect(answers).toBeGreaterThan(8);
});
