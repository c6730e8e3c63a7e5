/*
 * Runs two small workers in a real page, one that echoes its messages and one that throws at once,
 * and compares the events collected from each. The lists fill while the page waits, so they are
 * read only at the end.
 */
import { expect, test } from "vitest";
import { openAlone } from "./browser";
import type { Core } from "./pages/core";

declare const core: Core;

test("messages reach the worker in order, and what it does wrong is told once", async () => {
  const page = await openAlone("test/pages/core.ts");
  await page.waitForFunction(() => "core" in window);
  const events = await page.evaluate(async () => {
    const echo = core.workerEvents(
      "onmessage = ({ data }) => postMessage(data)",
      [":a", { n: 1 }],
      [":b"],
      [":c"],
    );
    const broken = core.workerEvents("throw new Error('broken')");
    const wait = () => new Promise((resolve) => setTimeout(resolve, 20));
    while (echo.length < 3 || broken.length < 1) await wait();
    // One more pause, so that an error told twice would show up as a second entry.
    await wait();
    return { echo, broken };
  });
  expect(events.echo).toEqual([[":a", { n: 1 }], [":b"], [":c"]]);
  expect(events.broken).toEqual([
    [":analyzer/error", expect.objectContaining({ message: "Uncaught Error: broken", "line-number": 1 })],
  ]);
});
