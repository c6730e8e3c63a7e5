/*
 * Checks how two windows of one browser deal with each other over the same draft, first through
 * the window channel and then through the lock. Both pages load the `core` test page and share a
 * browser context. What happens in a window is collected in its own `core.windowEvents`, and the
 * tests wait on the length or last entry of that list before they take the next step.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openAlone } from "./browser";
import type { Core } from "./pages/core";

declare const core: Core;

async function twoWindows(): Promise<readonly [Page, Page]> {
  const first = await openAlone("test/pages/core.ts");
  const second = await first.context().newPage();
  await second.goto("/");
  for (const page of [first, second]) await page.waitForFunction(() => "core" in window);
  return [first, second];
}

test("windows on one draft tell each other who leads and send each other to the desk", async () => {
  const [first, second] = await twoWindows();
  const events = (page: Page) => page.evaluate(() => core.windowEvents);
  for (const page of [first, second]) {
    await page.evaluate(() => {
      const channel = core.windowChannel();
      // Kept on `window` because later `evaluate` calls can't reach the variables of this one.
      Object.assign(window, { channel });
      channel.join("d1");
    });
  }
  // The first window joined while it was alone, so this one event comes from the second window's
  // joining.
  await first.waitForFunction(() => core.windowEvents.length === 1);
  await first.evaluate(() => {
    const { channel } = window as unknown as { channel: ReturnType<Core["windowChannel"]> };
    channel.announceLeader("d2"); // never joined
    channel.announceLeader("d1");
    channel.send([":force-desk", { topic: [":drafts", "d1"] }]);
  });
  // Exactly two: the announcement for "d2" must not arrive, as the second window joined only "d1".
  await second.waitForFunction(() => core.windowEvents.length === 2);
  expect(await events(first)).toEqual([":drafts/unset-leader"]);
  expect(await events(second)).toEqual([":drafts/leader-changed", "desk"]);

  // Joining again closes the old channel: one message, one event.
  await second.evaluate(() => {
    (window as unknown as { channel: ReturnType<Core["windowChannel"]> }).channel.join("d1");
  });
  // The second window's new joining is heard here, so the announcement that follows meets the new
  // channel.
  await first.waitForFunction(() => core.windowEvents.length === 2);
  await first.evaluate(() => {
    (window as unknown as { channel: ReturnType<Core["windowChannel"]> }).channel.announceLeader("d1");
  });
  await second.waitForFunction(() => core.windowEvents.length === 3);
  expect(await events(second)).toHaveLength(3);
});

test("a draft's lock passes on when its window lets go, and from one that sleeps", async () => {
  const [first, second] = await twoWindows();
  const take = (page: Page) =>
    page.evaluate(() => {
      const { locks, windowEvents } = core;
      locks.take(
        "d1",
        () => windowEvents.push("held"),
        () => windowEvents.push("lost"),
      );
    });
  const events = (page: Page) => page.evaluate(() => core.windowEvents);
  const has = (page: Page, last: string) =>
    page.waitForFunction((name) => core.windowEvents.at(-1) === name, last);

  await take(first);
  await has(first, "held");
  await take(second);
  // The second window is waiting: the lock is still held, and asking for it tells neither "held"
  // nor "lost".
  expect(await events(second)).toEqual([]);
  await first.evaluate(() => core.locks.release("d1"));
  await has(second, "held");

  await take(first); // nobody answers
  await has(second, "lost");
  await has(first, "held");
  // Letting go by itself isn't reported as a loss, so the first window has only its two "held".
  expect(await events(first)).toEqual(["held", "held"]);
});
