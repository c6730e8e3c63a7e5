import { randomUUID } from "node:crypto";
import { type Dict, lookup, type Path, size, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { DocumentOperation } from "@model/operations/types";
import { lockPages } from "@model/production/page-locks";
import type { Snapshot } from "@model/snapshots/snapshots";
import { testModel } from "@service/ai/test-model";
import { openStore } from "@service/storage/store";
import { field, newScript, share, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let model: Awaited<ReturnType<typeof testModel>>;
let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let bea: TestClient;
beforeAll(async () => {
  model = await testModel(() => "Shorter.\nStill.");
  service = await testService({ model: model.settings });
  [ada, bea] = [await signedUp(service, "Ada"), await signedUp(service, "Bea")];
  await Promise.all([ada.connected(), bea.connected()]);
});
afterAll(async () => {
  for (const each of [ada, bea, model]) each.close();
  await service.close();
});

async function sharedDraft(role = "author") {
  const { draft } = await newScript(ada);
  await share(ada, bea, { "draft-id": draft }, role);
  for (const client of [ada, bea]) client.received.length = 0;
  const topic = [":drafts", draft];
  async function head() {
    ada.send(":editor/open", { topic, "open-id": randomUUID() });
    const { data } = await ada.next(":backend/opened");
    return lookup(data as Dict<Path, unknown>, topic) as { document: Document; "change-id": number };
  }
  const [first, second] = (await head()).document["paragraph-order"] as readonly [string, string];
  return {
    of: { "draft-id": draft },
    topic,
    first,
    second,
    head,
    textOf: async (id: string) => lookup((await head()).document.paragraphs, id)?.content?.t ?? "",
    async write(client: TestClient, id: string, p: number, i: string) {
      const envelope = { topic, "envelope-id": randomUUID(), "base-id": (await head())["change-id"] };
      const op: DocumentOperation = [":change-content", { "paragraph-id": id, change: [{ p, i }] }];
      client.send(":editor/opss", { ...envelope, opss: [[op]], "join?": true });
      await client.next(":backend/ack");
    },
    async snapshot(description?: string) {
      ada.send(":snapshots/create", { topic, description });
      return (await ada.next(":snapshots/added"))["snapshot-record"] as Snapshot;
    },
    async listed() {
      const index = await ada.ask([":snapshots/for-draft", draft], [":snapshots", ":drafts", draft]);
      return [...values(field(index, "by-id") as Dict<string, Snapshot>)];
    },
  };
}

test("a snapshot keeps what a change of its info doesn't name, and readers change nothing", async () => {
  const { of, snapshot, listed } = await sharedDraft("readonly");
  const { id } = await snapshot("First draft");
  const change = { ...of, "snapshot-id": id, "revision-color": "blue" };
  expect((await bea.mutate(":snapshots/update-info", change)).status).not.toBe(200);
  expect((await bea.mutate(":revert-mode/reset", change)).status).not.toBe(200);
  await ada.mutate(":snapshots/update-info", change);
  expect(await listed()).toHaveLength(2);
  expect((await listed()).find((each) => each.id === id)).toMatchObject({
    description: "First draft",
    "revision-color": "blue",
  });
});

test("a revert passes what others wrote elsewhere, and never takes back words that it hasn't seen", async () => {
  const { topic, first, second, head, write, textOf } = await sharedDraft();
  await write(ada, second, 0, "Rain");
  const reverting = async (p: number, d: string) => ({
    topic,
    "base-id": (await head())["change-id"],
    opss: [[[":change-content", { "paragraph-id": second, change: [{ p, d }] }]]],
  });
  const passing = await reverting(3, "n");
  await write(bea, first, 0, "Night");
  ada.send(":revert-mode/revert!", passing);
  expect(await ada.next(":revert-mode/reverted")).toMatchObject({ "crossed?": true });

  const late = await reverting(0, "Rai");
  await write(bea, second, 3, "ds");
  ada.send(":revert-mode/revert!", late);
  await ada.next(":revert-mode/refused");
  expect(await textOf(second)).toBe("Raids");
});

test("a reset keeps the text that it replaces as a snapshot", async () => {
  const { of, topic, second, head, write, textOf, snapshot, listed } = await sharedDraft();
  await write(ada, second, 0, "Rain");
  const { id } = await snapshot("Wet");
  bea.send(":editor/join", { topic, "base-id": (await head())["change-id"] });
  await bea.next(":backend/subscribed");
  await write(bea, second, 4, "bow");
  await ada.mutate(":revert-mode/reset", { ...of, "snapshot-id": id, description: "Before" });
  expect(await textOf(second)).toBe("Rain");
  const kept = (await listed()).find(({ description }) => description === "Before")!;
  // Whoever writes there hears why before the text changes.
  const told = bea.received.map(([name]) => name);
  expect(told.indexOf(":backend/text-moved")).toBeLessThan(told.lastIndexOf(":backend/remote-ops"));
  const place = { ...of, "snapshot-id": kept.id, name: "Before" };
  expect(await bea.next(":backend/text-moved")).toMatchObject({ topic, name: "Ada", "now-in": place });
  const data = await ada.ask(
    [":snapshot-data", { ...of, "snapshot-id": kept.id }],
    [":snapshot-data", kept.id],
  );
  const document = field(data, "document") as Document;
  expect(lookup(document.paragraphs, second)?.content?.t).toBe("Rainbow");
});

test("a reset to a text from before the pages were locked leaves each part on its page", async () => {
  const { of, topic, first, head, snapshot } = await sharedDraft();
  const edit = async (ops: readonly DocumentOperation[]) => {
    const envelope = { topic, "envelope-id": randomUUID(), "base-id": (await head())["change-id"] };
    ada.send(":editor/opss", { ...envelope, opss: [ops] });
    await ada.next(":backend/ack");
  };
  const long = newParagraph(":action", { content: { t: "Rain on the pier. ".repeat(220) } });
  await edit([[":insert-paragraphs-after", { paragraphs: [long], "after-paragraph-id": first }]]);
  const { id } = await snapshot("Loose");
  const locking = lockPages(await head());
  await edit(locking.status === ":locked" ? locking.operations : []);
  const { document } = await head();
  expect(orderParagraphs({ document }).filter((each) => each["lock-split-from"])).toHaveLength(1);
  await ada.mutate(":revert-mode/reset", { ...of, "snapshot-id": id });
  expect((await head()).document).toEqual(document);
});

test.each<readonly [string, (paragraph: Paragraph) => DocumentOperation]>([
  [
    "with its paragraphs",
    (paragraph) => [":remove-paragraphs-after", { path: mainOrder, paragraphs: [paragraph] }],
  ],
  [
    "out of one",
    ({ id, content }) => [":change-content", { "paragraph-id": id, change: [{ p: 0, d: content!.t }] }],
  ],
])("the history keeps the text as it was before a passage went %s", async (_, removal) => {
  const { topic, second, write, head, listed } = await sharedDraft();
  await write(ada, second, 0, "Rain. ".repeat(200));
  const { document, "change-id": base } = await head();
  const op = removal(lookup(document.paragraphs, second)!);
  ada.send(":editor/opss", { topic, "envelope-id": randomUUID(), "base-id": base, opss: [[op]] });
  await ada.next(":backend/ack");
  expect((await listed()).map((each) => each["change-id"])).toContain(base);
});

test("who loses a long draft while it is being reset doesn't reset it", async () => {
  const { of, topic, first, head, snapshot } = await sharedDraft();
  const { id } = await snapshot();
  const paragraphs = Array.from({ length: 4000 }, (_, k) =>
    newParagraph(":action", { content: { t: `Line ${k}, which came later.` } }),
  );
  const insertion: DocumentOperation = [
    ":insert-paragraphs-after",
    { paragraphs, "after-paragraph-id": first },
  ];
  const envelope = { topic, "envelope-id": randomUUID(), "base-id": (await head())["change-id"] };
  // Whoever has kept the service busy waits behind the others, so that Ada is heard in between.
  bea.send(":editor/opss", { ...envelope, opss: [[insertion]] });
  await bea.next(":backend/ack");
  const [, grant] = (await ada.ask([":draft-infos", of["draft-id"]]))["collab-ids"] as string[];
  const reset = bea.mutate(":revert-mode/reset", { ...of, "snapshot-id": id });
  await ada.mutate(":collaborators/remove", { "collaborator-id": grant });
  expect((await reset).status).toBe(404);
  expect((await head()).document["paragraph-order"].length).toBeGreaterThan(4000);
});

test("a snapshot that an older version has analysed tells who wrote in a paragraph, too", async () => {
  const { of, first, second, write, snapshot } = await sharedDraft();
  const draft = of["draft-id"];
  await write(ada, first, 0, "Night");
  await write(bea, second, 0, "Rain");
  const { id } = await snapshot();
  const writers = async () => {
    const { "by-id": analyses } = await ada.ask(
      [":snapshots/analyses", draft],
      [":snapshot-analyses", draft],
    );
    return lookup(analyses as Dict<string, Snapshot["analysis"]>, id)?.writers;
  };
  const known = await writers();
  expect(size(known)).toBe(2);
  await service.restart(() => {
    const store = openStore(service.dataDir);
    const stored = store.get(":snapshot-analyses", id)!;
    const { writers: _, ...analysis } = stored.analysis;
    store.put(":snapshot-analyses", id, { ...stored, analysis });
    store.close();
  });
  for (const client of [ada, bea]) await client.connected();
  expect(await writers()).toEqual(known);
});

test.each([
  ["taking it", "dated anew"],
  ["taking it and naming it in the dialog", "dated anew"],
  ["editing it", "dated as before"],
])("a snapshot is by whoever gives it its name, by %s, and %s", async (way, dated) => {
  const { of, topic, first, write, snapshot, listed } = await sharedDraft();
  await write(bea, first, 0, "Dawn. ");
  bea.send(":snapshots/create", { topic });
  const unnamed = (await bea.next(":snapshots/added"))["snapshot-record"] as Snapshot;
  const { id, "created-by": taker, "taken-at": taken } = unnamed;
  await expect.poll(() => Date.now()).toBeGreaterThan(taken.getTime());
  const naming = { ...of, "snapshot-id": id, description: "Before" };
  if (way === "taking it") await snapshot("Before");
  else if (way === "editing it") await ada.mutate(":snapshots/update-info", naming);
  else {
    await snapshot();
    await ada.mutate(":snapshots/update-info", { ...naming, "track?": false });
  }
  const named = (await listed()).find((each) => each.id === id);
  expect(named?.description).toBe("Before");
  expect(named?.["created-by"]).not.toBe(taker);
  expect(named!["taken-at"] > taken).toBe(dated === "dated anew");
});

test("a paragraph's history joins one writer's typing and leaves other paragraphs out", async () => {
  const { of, first, second, write } = await sharedDraft();
  await write(bea, second, 0, "Ra");
  await write(bea, second, 2, "in");
  await write(bea, first, 0, "Night");
  await write(ada, second, 4, "bow");
  expect(await ada.ask([":history/paragraphs", of["draft-id"], second])).toMatchObject({
    changes: [
      { ops: [[":insert-paragraphs-after", {}]] },
      { ops: [[":change-content", { change: [{ p: 0, i: "Rain" }] }]] },
      { ops: [[":change-content", { change: [{ p: 4, i: "bow" }] }]] },
    ],
  });
});

test("the model's alternate is one paragraph", async () => {
  const { of } = await sharedDraft();
  await ada.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  const { body } = await ada.mutate(":open-ai/alts-edit", { ...of, text: "Long.", message: "Cut it" });
  expect(field(field(body, "then-params"), "text")).toBe("Shorter. Still.");
  expect(model.asked.at(-1)?.messages.at(-1)?.content).toContain("Cut it");
});

test("a project that keeps a log shows its admins who took a snapshot", async () => {
  const { body } = await ada.mutate(":projects/create", { name: "Harbour", kind: ":folder" });
  const project = { "project-id": field(field(body, "then-params"), "project-id") };
  await ada.mutate(":projects/enable-audit-log", project);
  const { draft } = await newScript(ada, project);
  await share(ada, bea, project, "author");
  bea.received.length = 0;
  bea.send(":snapshots/create", { topic: [":drafts", draft], description: "Logged" });
  const { "snapshot-id": snapshot } = await bea.next(":snapshots/added");
  const log = [":audit-logs/for-draft", draft];
  expect(field(await ada.ask(log), "entries")).toContainEqual(
    expect.objectContaining({ action: "snapshot", description: "Logged" }),
  );
  const naming = { "draft-id": draft, "snapshot-id": snapshot, description: "Named later" };
  await bea.mutate(":snapshots/update-info", naming);
  expect(field(await ada.ask(log), "entries")).toContainEqual(
    expect.objectContaining({ action: "snapshot", description: "Named later" }),
  );
  await bea.post(`/drafts/${draft}/export`, { format: ":fdx" });
  expect(field(await ada.ask(log), "entries")).toContainEqual(expect.objectContaining({ action: "export" }));
  await expect(bea.ask(log)).rejects.toThrow();
});
