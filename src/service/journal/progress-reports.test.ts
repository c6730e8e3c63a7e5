import { newParagraph } from "@model/document/new-paragraph";
import type { DocumentOperation } from "@model/operations/types";
import { mailsTo, newScript, share, signedUp, type TestClient, testService } from "@service/test-client";
import { TestWriter } from "@service/test-writer";
import { afterAll, beforeAll, expect, test, vi } from "vitest";

// Ada lives an hour east of UTC. This is a Friday there.
const FRIDAY = "2027-03-12T22:30Z";

let service: Awaited<ReturnType<typeof testService>>;

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["Date"], shouldAdvanceTime: true, now: new Date("2027-03-11T12:00Z") });
  service = await testService();
});
afterAll(async () => {
  vi.useRealTimers();
  await service.close();
});

/** Adds paragraphs at the end of the draft, with a connection of its own: none outlives a leap of the clock. */
async function write(client: TestClient, draft: string, texts: readonly string[], more: object = {}) {
  const writer = new TestWriter(client, draft);
  const settled = () => expect.poll(() => writer.isSettled).toBe(true);
  client.connect();
  await settled();
  for (const t of texts) {
    const previous = writer.document!["paragraph-order"].at(-1)!;
    const paragraphs = [newParagraph(":action", { content: { t } })];
    const insert = [":insert-paragraphs-after", { paragraphs, "previous-id": previous, ...more }];
    writer.write(insert as unknown as DocumentOperation);
    await settled();
  }
  client.close();
}

test("the report has the writer's own words of the chosen day and comes once, in the morning", async () => {
  const [ada, tom] = [await signedUp(service, "Ada"), await signedUp(service, "Tom")];
  const { script, draft } = await newScript(ada, { title: "Pilot" });
  const { draft: other } = await newScript(ada, { title: "Other" });
  await share(ada, tom, { "script-id": script });
  await ada.mutate(":account/set-tz-offset", { "tz-offset": -60 });
  await ada.mutate(":account/update-settings", {
    changes: [{ p: [":schedule", ":days"], v: { fri: true, sat: false } }],
  });
  await ada.mutate(":account/set-progress-report", { "enabled?": true });
  await write(ada, draft, ["Thursday is not reported"]);
  vi.setSystemTime(new Date(FRIDAY));
  await write(ada, draft, ["Three more words"]);
  await write(tom, draft, ["These are not hers"]);
  await write(ada, draft, ["and two"]);
  await write(ada, draft, ["of a template"], { "imported?": true });
  vi.setSystemTime(new Date("2027-03-12T23:30Z"));
  await write(ada, other, ["Already Saturday"]);

  const reports = () =>
    mailsTo(service.dataDir, "ada@example.com").filter((mail) => mail.includes("What you wrote"));
  const wakeAt = async (time: string) => {
    await service.restart(() => vi.setSystemTime(new Date(time)));
    await new Promise((resolve) => setTimeout(resolve, 300));
  };
  await wakeAt("2027-03-13T05:30Z");
  expect(reports()).toHaveLength(0);
  await wakeAt("2027-03-13T06:30Z");
  await expect.poll(reports).toHaveLength(1);
  expect(reports()[0]).toContain("On Friday you wrote 5 words.\n\nPilot: 5 words\n\nGo on");
  await wakeAt("2027-03-13T09:00Z");
  await wakeAt("2027-03-14T09:00Z");
  expect(reports()).toHaveLength(1);

  vi.setSystemTime(new Date("2027-03-19T12:00Z"));
  await write(ada, draft, ["–"]);
  await wakeAt("2027-03-20T09:00Z");
  await expect.poll(reports).toHaveLength(2);
  expect(reports()[1]).toContain("On Friday you revised your text.\n\nPilot\n\nGo on");
});
