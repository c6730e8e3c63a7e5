import { keys } from "@model/data";
import { orderParagraphs } from "@model/document/paragraph";
import { omitScene } from "@model/production/numbers";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { patient, writable } from "./gestures";
import { Writer } from "./writer";

let product: Product;
let writer: Writer;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
  writer = await Writer.signUp(product);
});

async function write() {
  const draft = await writer.newDraft([[":action", ""]]);
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator(".is-settled [contenteditable=true]").click(patient);
  return { draft, page };
}

/** Presses keys on a slow computer, faster than it can draw them. The returned function sends one without waiting. */
async function keysOf(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: 6 });
  return (letter: string): void => {
    const key = { "\r": "Enter", "\t": "Tab" }[letter];
    const pressed = key ? { key, windowsVirtualKeyCode: letter.charCodeAt(0) } : { key: letter };
    // The page may be gone.
    session.send("Input.dispatchKeyEvent", { type: "keyDown", text: letter, ...pressed }).catch(() => {});
  };
}

/** With no time to say goodbye. */
async function killTab(page: Page): Promise<void> {
  const crashed = page.waitForEvent("crash");
  const session = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send("SystemInfo.getProcessInfo");
  for (const { type, id } of processInfo) if (type === "renderer") process.kill(id, "SIGKILL");
  await crashed;
}

/** How many letters "a" the browser's database has: those of the draft's record and those that were typed after it. */
const lettersOnDisk = (page: Page) =>
  page.evaluate(async () => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const database = await done(indexedDB.open("KestraneProDB"));
    const stores = ["wip", "ops-buffers"];
    const transaction = database.transaction(stores);
    const all = await Promise.all(stores.map((name) => done(transaction.objectStore(name).getAll())));
    database.close();
    const longest = (stored: unknown) =>
      Math.max(0, ...(JSON.stringify(stored).match(/a+/g) ?? []).map(({ length }) => length));
    return all.flat().reduce((sum: number, stored) => sum + longest(stored), 0);
  });

test("while keys never pause, the words reach the service, and without it the disk", async () => {
  const { draft, page } = await write();
  const press = await keysOf(page);
  // Faster than letters are drawn. With still more keys, a busy machine would do nothing but hear them.
  const holding = setInterval(press, 10, "a");
  const written = async () => (await writer.texts(draft))[0]![1].length;
  for (const more of [0, 300]) {
    const before = await written();
    await expect.poll(written, patient).toBeGreaterThan(before + more);
  }
  await product.kill();
  let length = 0;
  // First the record has them, then the rows behind it.
  for (let times = 0; times < 2; times++) {
    ({ length } = (await page.locator(".paragraph-text:focus").textContent())!);
    await expect.poll(() => lettersOnDisk(page), patient).toBeGreaterThan(length);
  }
  await killTab(page);
  clearInterval(holding);
  await product.restart();
  const next = await page.context().newPage();
  await next.goto(page.url());
  await expect.poll(written, patient).toBeGreaterThan(length);
});

test("a text that comes in a flood becomes what it becomes when somebody types it", async () => {
  const text =
    'int. house - day\rthe "rain" goes on, and on... then\rjoe\r(softly\rno. it ends -- *now*.\r\r\tann\rlate again.\tlow\rgo.\r\r';
  const [typed, flooded] = [await write(), await write()];
  await typed.page.bringToFront();
  for (const letter of text.repeat(3))
    await typed.page.keyboard.press({ "\r": "Enter", "\t": "Tab" }[letter] ?? letter);
  await flooded.page.bringToFront();
  const press = await keysOf(flooded.page);
  for (const letter of text.repeat(3)) press(letter);
  const shown = await typed.page.locator("[data-text-of]").allTextContents();
  expect(shown.length).toBeGreaterThan(10);
  const textsOf = async () => (await writer.texts(typed.draft)).map(([, text]) => text);
  await expect.poll(textsOf, patient).toEqual(shown);
  const expected = await writer.texts(typed.draft);
  await expect.poll(() => writer.texts(flooded.draft), patient).toEqual(expected);
});

test("whoever writes on in an empty line keeps the first letter, which could choose a kind, also in a flood", async () => {
  const { draft, page } = await write();
  const press = await keysOf(page);
  const lines = ["It rains and rains.", "The sea is flat.", "Silence.", "Fade and return."];
  for (const letter of lines.join("\r\r").toLowerCase()) press(letter);
  const expected = lines.map((line) => [":action", line]);
  await expect.poll(() => writer.texts(draft), patient).toEqual(expected);
});

test("a key right behind an Enter that had to wait reaches the bar of elements which that has opened", async () => {
  const { draft, page } = await write();
  const press = await keysOf(page);
  // Five keys are written as they come, the first of them slowly. Only then the page falls behind, and keeps the next.
  await page.evaluate(() => {
    const stand = (milliseconds: number) => {
      const until = performance.now() + milliseconds;
      while (performance.now() < until);
    };
    window.addEventListener("keydown", ({ key }) => key === "D" && stand(1200), true);
    setTimeout(stand, 0, 500);
  });
  for (const letter of "Dusk\r\r\tann") press(letter);
  const expected = ["Dusk", "Ann"].map((line) => [":action", line]);
  await expect.poll(() => writer.texts(draft), patient).toEqual(expected);
});

test("letters keep their order when a co-writer takes the line from under them", async () => {
  const draft = await writer.newDraft([
    [":scene", "INT. HOUSE - DAY"],
    [":action", "Gone:"],
    [":scene", "EXT. ROAD"],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  await writable(page);
  await page.locator("#page-container").getByText("Gone:").click();
  await page.keyboard.press("End");
  const type = await keysOf(page);
  const typed = Array.from({ length: 200 }, (_, index) => String(index + 1000)).join("");
  for (const [index, letter] of [...typed].entries()) {
    type(letter);
    await page.waitForTimeout(5);
    if (index !== 200) continue;
    const document = await writer.document(draft);
    const omission = omitScene(
      { document },
      document["paragraph-order"][0]!,
      [":document", ":paragraph-order"],
      new Date(),
    );
    await writer.edit(draft, ...omission!.operations);
  }
  // The line comes back out of the omitted scene, and has all of them.
  const written = async () => {
    const document = await writer.document(draft);
    const all = orderParagraphs({ document }, null, [...keys(document.paragraphs)]);
    const digits = all.map(({ content }) => content?.t.replace("Gone:", "") ?? "");
    return digits.filter((text) => /^\d+$/.test(text)).sort((a, b) => typed.indexOf(a) - typed.indexOf(b));
  };
  await expect.poll(written, patient).toEqual([typed]);
});
