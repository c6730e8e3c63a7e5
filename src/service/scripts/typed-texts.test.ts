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

async function saveSubtitle(writer: TestClient, script: string, from: string, subtitle: string) {
  const change = { "script-id": script, fields: { subtitle }, "typed-from": dict([[[":subtitle"], from]]) };
  return (await writer.mutate(":scripts/update", change)).status;
}

// What is stored, and then what each has begun with and saves.
test.each([
  [
    "what two have added stands side by side",
    "The quay | Ada: The quay > The old quay | Bob: The quay > The quay at night",
    "The old quay at night",
  ],
  ["so does what two begin with", " | Ada:  > A river | Bob:  > Low tide", "A river Low tide"],
  ["what is usual is no text of others", " | Ada: Written by > Written by Ines", "Written by Ines"],
  [
    "whoever has seen a text replaces it",
    "The quay | Ada: The quay > The old quay | Bob: The old quay > Harbour",
    "Harbour",
  ],
  [
    "a writer's own words that come again are there once",
    "The quay | Ada: The quay > The quay at n | Ada: The quay > The quay at noon",
    "The quay at noon",
  ],
  [
    "so are those that the service no longer knows for the writer's own, as after a restart",
    "The quay at n | Ada: The quay > The quay at noon",
    "The quay at noon",
  ],
  [
    "what two begin with the same letters isn't mixed",
    " | Ada:  > Ann | Bob:  > Anna Bell | Ada: Ann > Ann Miller",
    "Ann Miller Anna Bell",
  ],
  [
    "what one writes in two windows stands side by side",
    "The quay | Ada: The quay > The quay at noon | Ada: The quay > The old quay",
    "The old quay at noon",
  ],
  [
    "who types on beside another loses neither's words",
    " | Ada:  > Fog | Bob: Fog > Fog rolls | Ada: Fog > Old Fog | Ada: Old Fog > Old Fog!",
    "Old Fog! rolls",
  ],
])("on a title page %s", async (_, story, expected) => {
  const [subtitle = "", ...saves] = story.split(" | ");
  const { script } = await newScript(ada, { subtitle });
  await share(ada, bob, { "script-id": script });
  for (const save of saves) {
    const [writer, from = "", to = ""] = save.split(/: | > /);
    expect(await saveSubtitle(writer === "Ada" ? ada : bob, script, from, to)).toBe(200);
  }
  expect(await ada.ask([":scripts", script])).toMatchObject({ subtitle: expected });
});

test("what two put into a script's lists at once is all there, and once", async () => {
  const { script } = await newScript(ada);
  await share(ada, bob, { "script-id": script });
  const save = (writer: TestClient, from: readonly string[], tags: readonly string[]) =>
    writer.mutate(":scripts/update", {
      "script-id": script,
      "info-changes": { tags },
      "typed-from": dict([[[":info", ":tags"], from]]),
    });
  await save(ada, [], ["draft", "noir"]);
  await save(bob, [], ["sea"]);
  // Ada's answer was lost.
  await save(ada, [], ["draft", "noir"]);
  await save(bob, ["draft", "sea"], ["sea"]);
  expect((await ada.ask([":scripts", script]))["info"]).toMatchObject({ tags: ["noir", "sea"] });
});

test("what two have written is together no longer than a text can be", async () => {
  const { script } = await newScript(ada, { subtitle: "The quay" });
  expect(await saveSubtitle(ada, script, "", "Tide ".repeat(399))).toBe(422);
  expect(await ada.ask([":scripts", script])).toMatchObject({ subtitle: "The quay" });
});
