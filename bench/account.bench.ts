// The settings over a long script, a large classroom, and how long the service's big jobs keep others waiting.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { makeScript } from "@model/document/fixtures";
import { newScript } from "@service/test-client";
import type { Page } from "playwright-core";
import { paragraphsOf, Writer } from "../test/writer";
import { withProduct } from "./browser";
import { report } from "./measure";

/**
 * The numbers begin at 0, so a shorter list is the start of a longer one: the 30 students of the
 * assignment below are among the 500 added to the classroom.
 */
const addresses = (count: number) => Array.from({ length: count }, (_, index) => `s${index}@example.com`);

/** From the next key or click to the end of the first frame that holds what the selector names. */
async function untilShown(page: Page, selector: string, act: () => Promise<void>): Promise<number> {
  const watcher = await page.evaluateHandle((wanted) => {
    let start = 0;
    // Capturing on the window sets the clock before the page's own handlers run. A later event
    // overwrites an earlier one, so for "Control+," the time counts from the comma, not from
    // Control.
    for (const type of ["keydown", "click"])
      addEventListener(type, () => (start = performance.now()), { capture: true });
    const time = new Promise<number>((resolve) => {
      // The search runs once a frame. When it succeeds, the timeout lets that frame be finished
      // before the clock is read. The selector must match nothing when this begins; otherwise it
      // resolves at once, without waiting for the key or click.
      const look = () =>
        document.querySelector(wanted)
          ? setTimeout(() => resolve(performance.now() - start))
          : requestAnimationFrame(look);
      look();
    });
    // The promise travels inside an object because evaluateHandle waits for a bare one, and then
    // `act`, which makes the element appear, would not get its turn.
    return { time };
  }, selector);
  await act();
  return watcher.evaluate(({ time }) => time);
}

/** The times of one small request after the other, while the work runs and for a while afterwards. */
async function waitsDuring(url: string, work: Promise<unknown>, afterMs = 0): Promise<number[]> {
  let endsAt = Number.POSITIVE_INFINITY;
  // Until the work settles the end is infinitely far away; then it moves to `afterMs` from that
  // moment.
  void work.finally(() => (endsAt = performance.now() + afterMs));
  const waits: number[] = [];
  while (performance.now() < endsAt) {
    const start = performance.now();
    // The next request starts after this answer is read, so one long block of the service shows as
    // one long wait.
    await (await fetch(`${url}/hello`)).text();
    waits.push(performance.now() - start);
  }
  return waits;
}

await withProduct("kestrane", async (product) => {
  const teams = [
    { id: "big", name: "Big", classroom: true, admins: ["tess@example.com", "head@example.com"] },
  ];
  writeFileSync(join(product.dataDir, "deployment.json"), JSON.stringify({ teams }));
  // The teams are written before the restart, so the service finds them in its data folder when it
  // starts.
  await product.restart();
  const [tess, head] = [await Writer.signUp(product, "Tess"), await Writer.signUp(product, "Head")];
  const draft = await tess.newDraft(paragraphsOf(makeScript({ pages: 120 }).document));

  const page = await tess.open(`/drafts/${draft}`);
  await page.waitForTimeout(5000);
  const [opening, changing]: [number[], number[]] = [[], []];
  for (const tab of ["AI", "Profile", "AI", "Profile", "AI"]) {
    opening.push(await untilShown(page, "#settings-modal", () => page.keyboard.press("Control+,")));
    const entry = page.getByRole("button", { name: tab, exact: true });
    changing.push(await untilShown(page, `.settings-panel[aria-label="${tab}"]`, () => entry.click()));
    await page.keyboard.press("Escape");
    // A modal still in the document would satisfy the next round's search at once.
    await page.locator("#settings-modal").waitFor({ state: "detached" });
  }
  report("opening the settings over 120 pages", opening);
  report("changing their tab", changing);

  await head.client.mutate(":team/add-member", { "team-id": "big", emails: addresses(500) });
  await page.goto("/desk");
  const showing: number[] = [];
  for (let round = 0; round < 5; round++) {
    await page.locator(".desk-account").click();
    const entry = page.getByRole("menuitem", { name: "Big management" });
    showing.push(await untilShown(page, ".team-member", () => entry.click()));
    await page.keyboard.press("Escape");
    await page.locator("#team-management-modal").waitFor({ state: "detached" });
  }
  report("showing a classroom of 500", showing);
  await page.close();

  const assignment = { "draft-id": draft, emails: addresses(30), "main-order?": true };
  // Not awaited here: the small requests have to run while the service is handing out the copies.
  const handingOut = tess.client.mutate(":projects/create-assignment", assignment);
  // A list of one, so both figures that `report` prints are the maximum.
  const longest = (waits: readonly number[]) => [Math.max(...waits)];
  report(
    "longest wait while 120 pages go to 30 students",
    longest(await waitsDuring(product.url, handingOut)),
  );

  for (let count = 0; count < 170; count++) await newScript(tess.client);
  const closing = tess.client.mutate(":accounts/delete", {});
  // The 3000 keeps the requests going for three seconds after the answer, so work that the service
  // does later counts too.
  report(
    "longest wait while 200 scripts go with their account",
    longest(await waitsDuring(product.url, closing, 3000)),
  );
});
