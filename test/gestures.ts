// What browser tests do on a page again and again.
import { isDeepStrictEqual } from "node:util";
import type { Locator, Page } from "playwright-core";

/** What takes seconds takes a minute on a loaded machine. Locators wait as long by themselves; polls are told so. */
export const patient = { timeout: 60_000 };

export const button = (within: Page | Locator, name: string): Locator =>
  within.getByRole("button", { name, exact: true });

export const sees = (page: Page, text: string): Promise<void> =>
  page.getByText(text).first().waitFor(patient);

export async function press(page: Page, ...keys: readonly string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

/** By keys alone. A text on the way is left with Escape, since Tab writes there; not so in a comment. */
export async function tabTo(page: Page, control: Locator, key = "Tab"): Promise<void> {
  const text = page.locator("[data-text-of]:focus:not(.comment-card *)");
  for (let stop = 0; stop < 150; stop++) {
    if (await control.evaluateAll((all) => all.some((each) => each === document.activeElement))) return;
    if (await text.count()) {
      await press(page, "Escape");
      // It waits behind what is still to be written, and a Tab that waits as well would lead nowhere.
      await text.waitFor({ state: "detached" });
    }
    await press(page, key);
  }
  throw new Error(`${key} doesn't lead to ${control}`);
}

export const choose = (page: Page, entry: string): Promise<void> =>
  page.getByRole("menuitem", { name: entry, exact: true }).click(patient);

/** Goes to each entry with the arrows, the later ones in the submenu of the one before, and chooses the last. */
export async function chooseByKeys(page: Page, ...entries: readonly string[]): Promise<void> {
  for (const name of entries) {
    const entry = page.getByRole("menuitem", { name, exact: true });
    await entry.waitFor(patient);
    const isReached = () => entry.evaluate((element) => element === document.activeElement);
    // A disabled entry is never reached.
    for (let step = 0; step < 50 && !(await isReached()); step++) await press(page, "ArrowDown");
    await press(page, "Enter");
  }
}

export async function fromProductionMenu(page: Page, entry: string): Promise<void> {
  await button(page, "Production menu").click(patient);
  await page.getByRole("menuitem", { name: entry }).click(patient);
}

/** Until the page takes what is typed. */
export const writable = (page: Page): Promise<void> =>
  page.locator(".page-container.is-settled:not(.is-read-only) .page-loaded").waitFor(patient);

/** Types behind the first paragraph that holds `text`, where a selector tells which part of the window is meant. */
export async function typeAtEndOf(page: Page, text: string, typed: string, within = "body"): Promise<void> {
  // The contents quote it, too.
  await page.locator(within).locator("[data-text-of]", { hasText: text }).first().click();
  await page.locator("[contenteditable=true]:focus", { hasText: text }).waitFor();
  await page.keyboard.press("End");
  await page.keyboard.type(typed);
}

/** Every view is drawn once more when the late code has come. */
export const lateCode = (page: Page): Promise<unknown> =>
  page.waitForFunction(() => performance.getEntriesByName("late code").length > 0);

/** What the page shows once that has stopped changing. For what has no end that one could wait for, such as a slide. */
export async function atRest<Shown>(page: Page, look: () => Promise<Shown>): Promise<Shown> {
  for (let before = await look(); ; ) {
    await page.evaluate(async () => {
      for (let frames = 0; frames < 6; frames++) await new Promise(requestAnimationFrame);
    });
    const now = await look();
    if (isDeepStrictEqual(now, before)) return now;
    before = now;
  }
}

/** What a drop event on an element carries when somebody drops pictures there. */
export const draggedPictures = (page: Page, ...names: readonly string[]) =>
  page.evaluateHandle(async (all) => {
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext("2d")?.fillRect(0, 0, 40, 30);
    const data = new DataTransfer();
    for (const name of all)
      data.items.add(new File([await canvas.convertToBlob()], name, { type: "image/png" }));
    return data;
  }, names);

/** Drops files on the desk. */
export async function drop(page: Page, files: Readonly<Record<string, string | Uint8Array>>): Promise<void> {
  const given = Object.entries(files).map(([name, content]) => [name, [...Buffer.from(content)]] as const);
  const dataTransfer = await page.evaluateHandle((all) => {
    const data = new DataTransfer();
    for (const [name, bytes] of all) data.items.add(new File([new Uint8Array(bytes)], name));
    return data;
  }, given);
  await page.locator(".desk-drop-zone").dispatchEvent("drop", { dataTransfer });
}

/** Runs in the page. An iPhone tells only here what its keyboard covers, and moves the page up behind it. */
export function keyboardOverPage() {
  const view = Object.assign(new EventTarget(), { scale: 1, width: 400, height: 1000, offsetTop: 0 });
  Object.defineProperty(window, "visualViewport", { value: view });
  const show = (changed: Partial<typeof view>, type: string) => {
    Object.assign(view, changed);
    view.dispatchEvent(new Event(type));
  };
  const cover = (height: number) =>
    show({ height: innerHeight - height, offsetTop: height && 150 }, "resize");
  Object.assign(window, { cover, scrollTo: () => setTimeout(show, 0, { offsetTop: 0 }, "scroll") });
}
