import { randomUUID } from "node:crypto";
import { encode, entries, getIn, lookup, mapValues, newId, setIn } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { emptySchedule } from "@model/schedule/publishing/publish";
import { published, taggedScript } from "@model/schedule/test-schedule";
import { newScript, share, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;

beforeAll(async () => {
  service = await testService();
  ada = await signedUp(service, "Ada");
});
afterAll(() => service.close());

const documentOf = async (client: TestClient, draft: unknown) =>
  (await client.ask([":drafts", draft]))["document"] as Document;

const textsOf = (document: Document) =>
  document["paragraph-order"].map((id) => lookup(document.paragraphs, id)?.content?.t);

const withText = (document: Document, t: string): Document => ({
  ...document,
  paragraphs: mapValues(document.paragraphs, (each) => ({ ...each, content: { t } })),
});

test("a backup becomes a script of its own, and the draft stays as it is", async () => {
  const { draft } = await newScript(ada, { title: "Heat", subtitle: "Part 2" });
  const before = await documentOf(ada, draft);
  const backup = withText(before, "Words that were lost");
  const params = { "draft-id": draft, data: encode(backup), title: "Heat (backup)" };
  const made = thenOf(await ada.mutate(":backups/recover", params));
  expect(textsOf(await documentOf(ada, made["draft-id"]))).toEqual(textsOf(backup));
  expect(textsOf(await documentOf(ada, draft))).toEqual(textsOf(before));
  const script = await ada.ask([":scripts", made["script-id"]]);
  expect(script).toMatchObject({ title: "Heat (backup)", subtitle: "Part 2" });
});

test("after a reset only a backup with other words becomes a script", async () => {
  const { draft } = await newScript(ada);
  const document = await documentOf(ada, draft);
  const recover = async (backup: Document) => {
    const params = { "draft-id": draft, data: encode(backup), title: "x", "only-if-different?": true };
    return thenOf(await ada.mutate(":backups/recover", params))["draft-id"];
  };
  expect(await recover(document)).toBeUndefined();
  expect(await recover(withText(document, "Other"))).toBeTypeOf("string");

  // A new script would get these letters in another form.
  const change = [{ p: 0, i: "\tCafe\u0301" }];
  await ada.connected();
  ada.send(":editor/opss", {
    topic: [":drafts", draft],
    "base-id": (await ada.ask([":drafts", draft]))["change-id"],
    "envelope-id": randomUUID(),
    opss: [[[":change-content", { "paragraph-id": document["paragraph-order"][0], change }]]],
  });
  await ada.next(":backend/ack");
  expect(await recover(await documentOf(ada, draft))).toBeUndefined();
});

test("a stranger's backup shows nothing of the draft that it names", async () => {
  const eve = await signedUp(service, "Eve");
  const { draft, script } = await newScript(ada, { subtitle: "Secret" });
  const data = encode(await documentOf(ada, draft));
  const recover = async () => {
    const made = thenOf(await eve.mutate(":backups/recover", { "draft-id": draft, data, title: "Mine" }));
    return (await eve.ask([":scripts", made["script-id"]]))["subtitle"];
  };
  expect(await recover()).toBeFalsy();
  await share(ada, eve, { "script-id": script }, "readonly");
  expect(await recover()).toBeFalsy();
});

test("a schedule comes back as a schedule, in its project where that is known, and can take the place of the old one", async () => {
  const project = thenOf(await ada.mutate(":projects/create", { name: "Heat" }));
  const current = async () =>
    thenOf(await ada.mutate(":projects/create-schedule", project))["schedule-master-id"];
  const schedule = await current();
  const data = encode(await documentOf(ada, schedule));
  const recovered: unknown[] = [];
  for (const [of, place] of [
    [{ "draft-id": schedule }, project["project-id"]],
    [{}, undefined],
  ] as const) {
    const made = thenOf(await ada.mutate(":backups/recover", { ...of, data, title: "Schedule" }));
    const { info, "project-id": projectId } = await ada.ask([":scripts", made["script-id"]]);
    expect([info, projectId ?? undefined]).toEqual([{ "schedule?": true }, place]);
    recovered.push(made["draft-id"]);
  }
  expect(await current()).toBe(schedule);
  const { "script-id": old } = await ada.ask([":draft-infos", schedule]);
  await ada.mutate(":scripts/delete", { "script-id": old });
  expect(await current()).toBe(recovered[0]);
});

test("a recovered schedule keeps the published versions that are in its backup", async () => {
  const { document } = published({ document: emptySchedule() }, taggedScript([["INT. HALL - DAY", "ADA"]]));
  const versions = document.scripts!;
  const [scriptId, { "entry-order": order }] = [...entries(versions)][0]!;
  const backup = setIn(document, [":scripts", scriptId, ":entry-order"], [...order, newId()]);
  const made = thenOf(await ada.mutate(":backups/recover", { data: encode(backup), title: "Schedule" }));
  expect((await documentOf(ada, made["draft-id"])).scripts).toEqual(versions);
});

test.each([
  ["half a file", (text: string) => text.slice(0, text.length / 2)],
  ["no document", () => encode({ a: 1 })],
  ["an empty file", () => ""],
])("%s makes no script", async (_, damage) => {
  const { draft } = await newScript(ada);
  const data = damage(encode(await documentOf(ada, draft)));
  const { status, body } = await ada.mutate(":backups/recover", { "draft-id": draft, data, title: "x" });
  expect([status, getIn(body, [":error"])]).toEqual([422, expect.stringContaining("damaged")]);
});

test("a backup that no page could draw makes no script", async () => {
  const { draft } = await newScript(ada);
  const document = await documentOf(ada, draft);
  const broken = setIn(document, [":paragraphs", document["paragraph-order"][0]!, ":content"], 7);
  expect((await ada.mutate(":backups/recover", { data: encode(broken), title: "x" })).status).toBe(422);
});
