import { randomUUID } from "node:crypto";
import { lookup } from "@model/data";
import type { DocumentOperation } from "@model/operations/types";
import { newScript, signedUp, TestClient } from "@service/test-client";
import { serviceProcess } from "@service/test-process";
import { TestWriter } from "@service/test-writer";
import { report } from "./measure";

const PARAGRAPHS = 2500;
const WRITERS = 50;
const DRAFTS = 1000;
/** An account may have 100 windows. */
const DRAFTS_OF_ONE = 50;
const words = "The door opens and nobody is there except the rain on the old stone steps. ".repeat(3);

// Each client's channel tells of every connection.
console.info = () => {};

const service = await serviceProcess();
const owner = await signedUp(service, "Ada");
const { draft } = await newScript(owner);

const until = async (isTrue: () => boolean) => {
  while (!isTrue()) await new Promise((resolve) => setTimeout(resolve, 1));
};

function writerOf(draftId: string, { csrfToken, cookie, authToken } = owner): TestWriter {
  const client = new TestClient(service.url);
  Object.assign(client, { csrfToken, cookie, authToken });
  return new TestWriter(client, draftId);
}

const writers = Array.from({ length: WRITERS }, () => writerOf(draft));
const first = writers[0]!;
first.client.connect();
await until(() => first.isSettled);
const paragraphs = Array.from({ length: PARAGRAPHS }, (_, index) => ({
  id: randomUUID(),
  kind: ":general" as const,
  content: { t: words.slice(index % 70) },
}));
first.write([":insert-paragraphs-after", { path: [":document", ":paragraph-order"], paragraphs }]);
await until(() => first.isSettled);

const typed = (index: number): DocumentOperation => {
  const { id } = paragraphs[index % PARAGRAPHS]!;
  return [":change-content", { "paragraph-id": id, change: [{ p: 0, i: "x" }] }];
};

async function keystroke(writer: TestWriter, operation: DocumentOperation): Promise<number> {
  const start = performance.now();
  writer.client.received.length = 0;
  writer.write(operation);
  await writer.client.next(":backend/ack");
  return performance.now() - start;
}

const alone: number[] = [];
for (let i = 0; i < 1500; i++) alone.push(await keystroke(first, typed(7)));
report("keystroke to acknowledgement, one writer", alone);

const openings: number[] = [];
for (let i = 0; i < 20; i++) {
  const start = performance.now();
  first.client.received.length = 0;
  first.client.send(":editor/open", { topic: [":drafts", draft], "open-id": randomUUID() });
  await first.client.next(":backend/opened");
  openings.push(performance.now() - start);
}
report(`open a draft of ${PARAGRAPHS} paragraphs`, openings);

for (const writer of writers) {
  writer.client.connect();
  await until(() => writer.isSettled);
}
const together: number[] = [];
await Promise.all(
  writers.map(async (writer, index) => {
    for (let i = 0; i < 40; i++) {
      // As fast as people type.
      await new Promise((resolve) => setTimeout(resolve, 100 + Math.random() * 100));
      together.push(await keystroke(writer, typed(index)));
    }
  }),
);
report(`the same with ${WRITERS} writers in one draft`, together);
await until(() => writers.every((writer) => writer.isSettled));
const length = lookup(first.document!.paragraphs, paragraphs[7]!.id)?.content?.t.length;
if (writers.some(({ problems }) => problems.length > 0) || !length)
  throw new Error("The writers had problems");

for (const { client } of writers) client.close();

const loners: TestWriter[] = [];
let loner = owner;
for (let i = 0; i < DRAFTS; i++) {
  if (i % DRAFTS_OF_ONE === 0) loner = await signedUp(service, `Loner${i}`);
  const writer = writerOf((await newScript(loner)).draft, loner);
  writer.client.connect();
  await until(() => writer.isSettled);
  loners.push(writer);
}
const apart: number[] = [];
await Promise.all(
  loners.map(async (writer) => {
    const id = writer.document!["paragraph-order"][0]!;
    for (let i = 0; i < 5; i++) {
      // At any moment a tenth of them is typing.
      await new Promise((resolve) => setTimeout(resolve, Math.random() * 3000));
      apart.push(
        await keystroke(writer, [":change-content", { "paragraph-id": id, change: [{ p: 0, i: "x" }] }]),
      );
    }
  }),
);
report(`the same with ${DRAFTS} open drafts`, apart);

for (const { client } of loners) client.close();
await service.close();
