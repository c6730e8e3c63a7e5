import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { signedUp, TestClient, testService } from "../test-client";

async function start(settings: Parameters<typeof testService>[0]) {
  const service = await testService(settings);
  onTestFinished(service.close);
  const visitor = new TestClient(service.url);
  await visitor.hello();
  return { service, visitor };
}

test("a flood of reports stays within its room and never pushes out a signed-in writer's work", async () => {
  const { service, visitor } = await start({ maxReportBytes: 35_000 });
  const ada = await signedUp(service, "Ada");
  const large = (name: string) => `<${name}>${"x".repeat(10_000)}`;
  const folder = join(service.dataDir, "reports");
  const kept = () =>
    readdirSync(folder)
      .map((name) => /<(.+)>/.exec(readFileSync(join(folder, name), "utf8"))?.[1])
      .sort();
  await ada.post("/wips", { wips: [large("Ada's work")] });
  await ada.post("/debug/state", { outbox: large("Ada's state") });
  await visitor.post("/wips", { wips: [large("ended login")] });
  for (let k = 0; k < 5; k++) await visitor.post("/debug/error", { text: large("error") });
  expect(kept()).toEqual(["Ada's state", "Ada's work", "ended login", "error", "error"]);
  for (let k = 0; k < 5; k++) await visitor.post("/wips", { wips: [large("flood")] });
  expect(kept()).toEqual(["Ada's state", "Ada's work", "flood", "flood", "flood"]);
});

test("behind a trusted proxy one visitor's flood doesn't stop the next one", async () => {
  const { visitor } = await start({ trustedProxies: ["127.0.0.1"] });
  const report = async (address: string) =>
    (await visitor.post("/debug/error", {}, { "x-forwarded-for": address })).status;
  for (let k = 0; k < 60; k++) await report("203.0.113.1");
  expect([await report("203.0.113.1"), await report("203.0.113.2")]).toEqual([429, 200]);
});
