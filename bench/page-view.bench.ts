import type { Page } from "playwright-core";
import { makeScript } from "../src/document/fixtures";
import { paragraphsOf, Writer } from "../test/writer";
import { withProduct } from "./browser";
import { report } from "./measure";

/** From an event to the end of the frame that shows it, the wait for that frame included. */
async function timed(page: Page, type: string, act: () => Promise<void>): Promise<number[]> {
  const recorder = await page.evaluateHandle((name) => {
    const times: number[] = [];
    const stop = new AbortController();
    addEventListener(
      name,
      () => {
        const start = performance.now();
        requestAnimationFrame(() => {
          const { port1, port2 } = new MessageChannel();
          port1.addEventListener("message", () => times.push(performance.now() - start));
          port1.start();
          port2.postMessage(null);
        });
      },
      { capture: true, signal: stop.signal },
    );
    return { times, stop };
  }, type);
  await act();
  await page.waitForTimeout(100);
  return recorder.evaluate(({ times, stop }) => {
    stop.abort();
    return times;
  });
}

async function repeat(count: number, act: (index: number) => Promise<void>, page: Page): Promise<void> {
  for (let index = 0; index < count; index++) {
    await act(index);
    await page.waitForTimeout(60);
  }
}

await withProduct("kestrane", async (product) => {
  const writer = await Writer.signUp(product);
  for (const count of [100, 2500, 30_000]) {
    const paragraphs = paragraphsOf(makeScript({ paragraphs: count }).document).map(
      ({ "beat-id": _, ...rest }) => rest,
    );
    const page = await writer.open(
      `/drafts/${await writer.newDraft([...paragraphs, [":action", "The end"]])}`,
    );
    await page.locator(".is-settled [contenteditable=true]").waitFor({ timeout: 120_000 });
    console.log(`${count} paragraphs, at the end`);
    await page.evaluate(() => document.getElementById("page-container")?.scrollTo({ top: 1e9 }));
    await page.getByText("The end", { exact: true }).click();
    const { keyboard, mouse } = page;
    const typing = () => keyboard.type(" and the rain goes on".repeat(4), { delay: 60 });
    report("key to paint", await timed(page, "keydown", typing));
    report(
      "a letter and Enter in turn",
      await timed(page, "keydown", () => repeat(20, (index) => keyboard.type(index % 2 ? "\n" : "a"), page)),
    );
    const clicking = () => repeat(20, (index) => mouse.click(600, 100 + (index % 5) * 90), page);
    report("click to caret", await timed(page, "mouseup", clicking));
    report(
      "scroll to paint",
      await timed(page, "scroll", () => repeat(20, () => mouse.wheel(0, -160), page)),
    );
    await page.close();
  }
});
