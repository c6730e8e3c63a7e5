import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testHost } from "../test-host";

test("the host checks, suggests and learns without the service", async () => {
  const { say, events, host } = testHost();
  const answer = (id: string) =>
    vi.waitFor(
      () => {
        const found = events().find(([other]) => other === id);
        if (!found) throw new Error(`No ${id}`);
        return found[1];
      },
      { timeout: 50_000 },
    );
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
