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
