import { makeScript } from "@model/document/fixtures";
import type { Page } from "playwright-core";
import { overhearAnalyzer } from "../test/analyzer-messages";
import { paragraphsOf, Writer } from "../test/writer";
import { withProduct } from "./browser";
import { report } from "./measure";

// Aims at 120 pages: first pages under 200 ms and all under 600 ms after the draft is handed to the analyzer; from a
// key that changes the number of lines to new page breaks under 60 ms.

/** The first analysis of the main order that the window has handled since a time of the page. */
async function resultAfter(page: Page, time: number, sign = "~:changes") {
  const found = await page.waitForFunction(
    ({ time, sign }) => {
      const result = window.analyzerLog.heard.find(({ text, at }) => at > time && text.includes(sign));
      return result && { at: result.at, handledAt: result.handledAt };
    },
    { time, sign },
    { polling: 50 },
  );
  return (await found.jsonValue())!;
}

await withProduct("kestrane", async (product) => {
  const writer = await Writer.signUp(product);
  const paragraphs = paragraphsOf(makeScript({ pages: 120 }).document);
  const draft = await writer.newDraft(paragraphs);
  const page = await writer.open("/");
  await overhearAnalyzer(page);

  const beginnings: number[] = [];
  const openings: number[] = [];
  const merges: number[] = [];
  for (let i = 0; i < 5; i++) {
    await page.goto(`/drafts/${draft}`);
    const { at, handledAt } = await resultAfter(page, 0);
    const loadedAt = await page.evaluate(() => window.analyzerLog.loadedAt[0]!);
    beginnings.push((await resultAfter(page, 0, "~:analyzer/first-pages")).handledAt - loadedAt);
    openings.push(handledAt - loadedAt);
    merges.push(handledAt - at);
  }
  report("opening: first pages", beginnings);
  report("opening: all pages", openings);
  report("  of that in the window", merges);

  const first = paragraphs.find(({ kind }) => kind === ":action")!;
  await page.locator(`[data-paragraph-id="${first.id}"]`).click();
  await page.evaluate(`addEventListener("keydown", (key) => { window.pressedAt = key.timeStamp; }, true)`);
  const presses: number[] = [];
  const handling: number[] = [];
  for (let i = 0; i < 20; i++) {
    await page.keyboard.type("x");
    // Longer than the analyzer's pause, as between two lines of a writer.
    await page.waitForTimeout(600);
    await page.keyboard.press("Enter");
    const pressedAt = (await page.evaluate("pressedAt")) as number;
    const { at, handledAt } = await resultAfter(page, pressedAt);
    presses.push(handledAt - pressedAt);
    handling.push(handledAt - at);
  }
  report("Enter on page 1 to new page breaks", presses);
  report("  of that in the window", handling);
});
