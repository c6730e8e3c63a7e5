import { makeScript } from "@model/document/fixtures";
import type { Page } from "playwright-core";
import { paragraphsOf, Writer } from "../test/writer";
import { withProduct } from "./browser";

/** From the key to the end of the frame that shows what it did. */
async function timed(page: Page, keys: string): Promise<number> {
  const watch = await page.evaluateHandle(
    (key) => ({
      done: new Promise<number>((resolve) =>
        addEventListener(
          "keydown",
          (pressed) => {
            const start = performance.now();
            if (pressed.key === key)
              requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
          },
          true,
        ),
      ),
    }),
    keys.at(-1),
  );
  await page.keyboard.press(keys);
  const time = await watch.evaluate(({ done }) => done);
  await page.waitForTimeout(1500);
  return time;
}

await withProduct("kestrane", async (product) => {
  const writer = await Writer.signUp(product);
  const paragraphs = paragraphsOf(makeScript({ paragraphs: 2500 }).document);
  const draft = await writer.newDraft(paragraphs.map(({ "beat-id": _, ...rest }) => rest));
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator(".is-settled [contenteditable=true]").waitFor({ timeout: 120_000 });
  const steps = [
    ["select all", "a"],
    ["bold", "b"],
    ["cut", "x"],
    ["paste", "v"],
  ] as const;
  const rounds: number[][] = [];
  while (rounds.length < 3) {
    const times = [];
    for (const [, key] of steps) times.push(await timed(page, `Control+${key}`));
    rounds.push(times);
  }
  console.log(`${paragraphs.length} paragraphs`);
  for (const [index, [name]] of steps.entries()) {
    const [, median] = rounds.map((times) => times[index]!).sort((a, b) => a - b);
    console.log(`  ${name.padEnd(56)} ${median!.toFixed(0).padStart(7)} ms`);
  }
});
