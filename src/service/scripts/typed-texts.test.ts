import { dict } from "@model/data";
import { newScript, share, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, test, vi } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let [ada, bob] = [] as unknown as [TestClient, TestClient];

beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  service = await testService();
  [ada, bob] = [await signedUp(service, "Ada"), await signedUp(service, "Bob")];
});

afterAll(() => service.close());

type Save = readonly [writer: "ada" | "bob", from: string, to: string];

test.each<readonly [string, string, readonly Save[], string]>([
  [
    "what two have added stands side by side",
    "The quay",
    [
      ["ada", "The quay", "The old quay"],
      ["bob", "The quay", "The quay at night"],
    ],
    "The old quay at night",
  ],
  [
    "so does what two begin with",
    "",
    [
      ["ada", "", "A river"],
      ["bob", "", "Low tide"],
    ],
    "A river Low tide",
  ],
  ["what is usual is no text of others", "", [["ada", "Written by", "Written by Ines"]], "Written by Ines"],
  [
    "whoever has seen a text replaces it",
    "The quay",
    [
      ["ada", "The quay", "The old quay"],
      ["bob", "The old quay", "Harbour"],
    ],
    "Harbour",
  ],
  [
    "a writer's own words that come again are there once",
    "The quay",
    [
      ["ada", "The quay", "The quay at n"],
      ["ada", "The quay", "The quay at noon"],
    ],
    "The quay at noon",
  ],
  [
    "who types on beside another loses neither's words",
    "",
    [
      ["ada", "", "Fog"],
      ["bob", "Fog", "Fog rolls"],
      ["ada", "Fog", "Old Fog"],
      ["ada", "Old Fog", "Old Fog!"],
    ],
    "Old Fog! rolls",
  ],
])("on a title page %s", async (_, subtitle, saves, expected) => {
  const { script } = await newScript(ada, { subtitle });
  await share(ada, bob, { "script-id": script });
  for (const [writer, from, to] of saves) {
    const typedFrom = dict([[[":subtitle"], from]]);
    const change = { "script-id": script, fields: { subtitle: to }, "typed-from": typedFrom };
    expect((await { ada, bob }[writer].mutate(":scripts/update", change)).status).toBe(200);
  }
  expect(await ada.ask([":scripts", script])).toMatchObject({ subtitle: expected });
});
