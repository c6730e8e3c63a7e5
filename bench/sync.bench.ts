import { randomUUID } from "node:crypto";
import "@client/core/routes/transition";
import type { System } from "@client/core/loop/components";
import { event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { testSystem } from "@client/core/test-system";
import { dictById, encode } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { documentHash } from "@model/operations/applying/document-hash";
import type { DocumentOperation } from "@model/operations/types";
import "@client/sync/client";
import { wipRecord } from "@client/sync/stored-work";
import { measure } from "./measure";

declare module "@client/core/loop/events" {
  interface Events {
    ":bench/write": DocumentOperation;
  }
}
handle(":bench/write", (_, operation) => ({ "document-ops": [operation] }));

for (const count of [2_500, 100_000]) {
  const ids = Array.from({ length: count }, () => randomUUID());
  const document: Document = {
    paragraphs: dictById(
      ids.map((id) => ({ id, kind: ":action", content: { t: "The door opens slowly." } })),
    ),
    "paragraph-order": ids,
  };
  const app = testSystem({
    state: {
      topic: topic(":drafts", "d1"),
      document,
      outbox: { "base-id": 1 },
      edit: { "base-document": document, "subscribed?": true },
      "env-info": { channel: { "connected?": true } },
    },
    given: {
      ":channel": { publish: encode, dropCursor() {} },
      ":analyzer": { post: encode },
    } as unknown as Partial<System>,
  });
  const type = (index: number) =>
    app.dispatch(
      event(":bench/write", [
        ":change-content",
        { "paragraph-id": ids[index % 50]!, change: [{ p: 0, i: "a" }] },
      ]),
    );

  console.log(`  a document of ${count} paragraphs`);
  measure("a key is applied, sent, acknowledged and checked", (index) => {
    type(index);
    const { opss, "base-id": baseId, ...envelope } = app.state.outbox!["in-flight"]!;
    const head = { "change-id": baseId + 1, "doc-hash": documentHash(app.state.document!) };
    const ordered = { "ordered-opss": opss, "own-place": [0, opss.flat().length] } as const;
    app.dispatch(event(":backend/ack", { ...envelope, "base-id": baseId, ...head, ...ordered, opss: [] }));
  });
  if (app.effect("error-tracker")) throw new Error("The documents differed");
  type(0);
  measure("the record of unsent work is encoded", () => encode(wipRecord(app.state, 0)));
}
process.exit(); // the watch over the edits keeps timers
