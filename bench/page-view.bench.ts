import { makeScript } from "@model/document/fixtures";
import type { Page } from "playwright-core";
import { paragraphsOf, Writer } from "../test/writer";
import { withProduct } from "./browser";
import { report } from "./measure";

type Times = { readonly toPaint: number; readonly idle: number };

/**
 * From each event to the end of the frame that shows it, as far as the page's thread has a part in that. `idle` is
 * the time between its last listener and the beginning of that frame; a scroll event comes with its frame.
 */
async function timed(page: Page, type: string, act: () => Promise<void>): Promise<Times[]> {
  const recorder = await page.evaluateHandle((name) => {
    const times: Times[] = [];
    const stop = new AbortController();
    const afterTask = (then: () => void) => {
      const { port1, port2 } = new MessageChannel();
      port1.addEventListener("message", then);
      port1.start();
      port2.postMessage(null);
    };
    // The browser holds other tasks back until an input is painted, so none of them could tell when its work ended.
    let handled = 0;
    const noteHandled = () => {
      handled = performance.now();
    };
    for (const last of [name, "input"]) addEventListener(last, noteHandled, { signal: stop.signal });
    addEventListener(
      name,
      (event) => {
        // These only bring the caret into place.
        if (event instanceof KeyboardEvent && ["Home", "ArrowRight"].includes(event.key)) return;
        const start = performance.now();
        // A key that the editor takes goes no further than the field.
        event.target?.addEventListener(name, noteHandled, { once: true });
        requestAnimationFrame(() => {
          const idle = handled < start ? 0 : performance.now() - handled;
          afterTask(() => times.push({ toPaint: performance.now() - start, idle }));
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

/** A point on the first letters of each paragraph that is in view. */
const textInView = (page: Page) =>
  page.evaluate(() =>
    Array.from(document.querySelectorAll(".paragraph-text"), (text) => text.getBoundingClientRect())
      .filter(({ top }) => top > 150 && top < innerHeight - 150)
      .map(({ left, top }): [number, number] => [left + 4, top + 6]),
  );

await withProduct("kestrane", async (product) => {
  const writer = await Writer.signUp(product);
  console.log(
    "CPU is all that the page's thread does for one input, also after the paint: the analyzer's answer,",
  );
  console.log("the acknowledgement, further frames. It is a mean, and suffers least from a busy machine.");
  console.log("For Enter and Backspace it includes one move of the caret.");
  for (const count of [100, 2500, 30_000]) {
    const paragraphs = paragraphsOf(makeScript({ paragraphs: count }).document).map(
      ({ "beat-id": _, ...rest }) => rest,
    );
    const page = await writer.open(
      `/drafts/${await writer.newDraft([...paragraphs, [":action", "The end"]])}`,
    );
    await page.locator(".is-settled [contenteditable=true]").waitFor({ timeout: 120_000 });
    const { keyboard, mouse } = page;
    const end = page.getByText("The end", { exact: true });
    // The page has its whole length only when the analysis is through.
    do {
      await page.evaluate(() => document.getElementById("page-container")?.scrollTo({ top: 1e9 }));
      await page.waitForTimeout(500);
    } while ((await end.count()) === 0);
    await end.click();
    await keyboard.press("End");

    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    const busyMs = async () => {
      const { metrics } = await session.send("Performance.getMetrics");
      return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000;
    };
    const measure = async (name: string, type: string, runs: number, act: (run: number) => Promise<void>) => {
      const before = await busyMs();
      const times = await timed(page, type, async () => {
        for (let run = 0; run < runs; run++) {
          await act(run);
          await page.waitForTimeout(60);
        }
      });
      const cpu = ((await busyMs()) - before) / runs;
      report(
        `${name} (CPU ${cpu.toFixed(1)} ms)`,
        times.map(({ toPaint }) => toPaint),
      );
      report(
        "  without the wait for the display's next frame",
        times.map(({ toPaint, idle }) => toPaint - idle),
      );
    };

    console.log(`${count} paragraphs, at the end`);
    const words = " and the rain goes on";
    await measure("letter to paint", "keydown", 84, (run) => keyboard.type(words[run % words.length]!));
    // Each Enter splits off the last letters; in an empty paragraph it would open the element bar.
    await keyboard.type("x".repeat(42));
    for (let step = 0; step < 41; step++) await keyboard.press("ArrowLeft");
    await measure("Enter to paint", "keydown", 40, async () => {
      await keyboard.press("Enter");
      await page.waitForTimeout(60);
      await keyboard.press("ArrowRight");
    });
    await measure("Backspace that joins to paint", "keydown", 40, async () => {
      await keyboard.press("Home");
      await page.waitForTimeout(60);
      await keyboard.press("Backspace");
    });
    await mouse.wheel(0, -1000);
    await page.waitForTimeout(500);
    const places = await textInView(page);
    await measure("click to caret", "mousedown", 40, (run) => mouse.click(...places[run % places.length]!));
    await measure("scroll to paint", "scroll", 20, () => mouse.wheel(0, -160));
    await page.close();
  }
});
