import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testHost } from "../test-host";

test("the host checks, suggests and learns without the service", async () => {
  const { say, events, host } = testHost();
  const answer = async (id: string) => {
    const find = () => events().find(([other]) => other === id);
    await expect.poll(find).toBeDefined();
    return find()![1];
  };
  await say([":spellcheck/set-dict", { locale: "en_GB", "account-id": "ann" }]);
  const paragraphs = [{ id: "p1", t: "The colour of rosebudd" }];
  await say([":spellcheck", { "batch-id": "b1", paragraphs }]);
  expect(await answer(":spellcheck/result")).toMatchObject({
    "batch-id": "b1",
    misspellings: [{ id: "p1", ranges: [[14, 22]] }],
  });
  await say([":spellcheck/correct", { word: "rosebudd", "paragraph-id": "p1" }]);
  expect(await answer(":spellcheck/show")).toMatchObject({
    "paragraph-id": "p1",
    suggestions: expect.arrayContaining(["rosebud"]),
  });
  await say([":spellcheck/learn", { word: "rosebudd" }]);
  await answer(":spellcheck/learned");
  expect(readFileSync(join(host.userFolder, "dicts/user-ann.dic"), "utf8")).toMatch(/^100\nrosebudd\n/);
});

test("two windows write in two languages, and both know what one has learned", async () => {
  const { say, events } = testHost();
  await say([":transition", { topic: [":drafts", "d2"], "new-window?": true }]);
  let batches = 0;
  const wrong = async (window: number, t: string) => {
    const id = `b${++batches}`;
    await say([":spellcheck", { "batch-id": id, paragraphs: [{ id: "p1", t }] }], window);
    const verdict = () =>
      events(window)
        .map(
          ([, payload]) => payload as { "batch-id"?: string; misspellings: { ranges: [number, number][] }[] },
        )
        .find((payload) => payload?.["batch-id"] === id);
    await expect.poll(verdict).toBeDefined();
    return verdict()!.misspellings[0]?.ranges.map((range) => t.slice(...range));
  };
  await say([":spellcheck/set-dict", { locale: "en_GB", "account-id": "ann" }], 0);
  await say([":spellcheck/set-dict", { locale: "fr", "account-id": "ann" }], 1);
  expect(await wrong(0, "The lighthouse keeper, Zorblat")).toEqual(["Zorblat"]);
  expect(await wrong(1, "Le gardien du phare, Zorblat")).toEqual(["Zorblat"]);
  await say([":spellcheck/learn", { word: "Zorblat" }], 1);
  expect(await wrong(0, "The lighthouse keeper, Zorblat")).toEqual([]);
  expect(await wrong(1, "Le gardien du phare, Zorblat")).toEqual([]);
});
