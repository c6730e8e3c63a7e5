// Writers close what they have opened without looking. What they type next goes on where they were.
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, lateCode, patient, press, tabTo, writable } from "./gestures";
import { Writer } from "./writer";

let product: Product;
let writer: Writer;
let page: Page;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
  writer = await Writer.signUp(product);
  const draft = await writer.newDraft([
    [":scene", "INT. HALL - NIGHT"],
    [":action", "Waves."],
  ]);
  page = await writer.open(`/drafts/${draft}`);
  await writable(page);
  await lateCode(page);
  await page.getByRole("tab", { name: "Drafts" }).click();
});

const line = () => page.locator("#page-container [data-text-of]", { hasText: "Waves." });
/** Whatever lies over the page. */
const open = () =>
  page.locator("dialog[open], [role=menu], .click-shadow, .notification-list, .comment-card");

const named = (name: string) =>
  page
    .getByRole("button", { name, exact: true })
    .or(page.getByRole("menuitem", { name, exact: true }))
    .filter({ visible: true })
    .first();

const closers = {
  Escape: () => press(page, "Escape"),
  Enter: () => press(page, "Enter"),
  "a click beside it": () => page.mouse.click(1430, 890),
  "its button": () =>
    page
      .getByRole("button", { name: /^(Cancel|Close|Save)$/ })
      .filter({ visible: true })
      .last()
      .click(),
};

const everyWay = ["Escape", "a click beside it", "its button"] as const;
const withoutButton = ["Escape", "a click beside it"] as const;

test("whatever closes, and however, the next letters stand at the caret", { timeout: 300_000 }, async () => {
  const missed: string[] = [];
  for (const [ways, ...steps] of [
    [everyWay, "Share"],
    [withoutButton, "Settings"],
    [everyWay, "Settings", "All Settings"],
    [withoutButton, "Notifications"],
    [["Escape", "Enter"], "Rename script"],
    [withoutButton, "Production menu"],
    [[...everyWay, "Enter"], "Snapshots", "Save new Snapshot"],
    [withoutButton, "Search"],
    [withoutButton, "Highlight text"],
    [withoutButton, "Text color"],
    [["Escape"], "Add comment"],
  ] as const)
    for (const way of ways) {
      await line().click(patient);
      await press(page, "End");
      for (const step of steps) await named(step).click(patient);
      await open().first().waitFor(patient);
      await closers[way]();
      await page.keyboard.type("xyz");
      const found = line().getByText("Waves.xyz", { exact: true });
      await found.waitFor(patient).catch(() => missed.push(`${steps.join(", ")}: ${way}`));
      await expect.poll(() => open().count(), patient).toBe(0);
      await line().click(patient);
      await press(page, "End", "Backspace", "Backspace", "Backspace");
    }
  expect(missed).toEqual([]);
  // Nor has a key that closed something parted the line.
  expect(await page.locator("#page-container [data-text-of]").count()).toBe(2);
});

test("who has come to a control by keys is there again", async () => {
  const focused = () =>
    page.evaluate(
      () => document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.tagName,
    );
  await line().click(patient);
  await press(page, "Escape");
  for (const name of ["Rename script", "Share", "Settings", "Highlight text"]) {
    await tabTo(page, button(page, name));
    await press(page, "Enter");
    await open().first().waitFor(patient);
    await press(page, "Escape");
    await expect.poll(focused, patient).toBe(name);
  }
});

test("the title page takes the keyboard, and gives it back", async () => {
  await line().click(patient);
  await press(page, "End");
  await page.getByLabel("Open title page").click();
  await page.keyboard.type("Low Water\nA river");
  await expect.poll(() => page.getByPlaceholder("Subtitle").inputValue(), patient).toBe("A river");
  expect(await page.getByPlaceholder("Untitled").inputValue()).toBe("Low Water");
  await page.getByLabel("Close title page").click();
  await page.keyboard.type("xyz");
  await line().getByText("Waves.xyz", { exact: true }).waitFor(patient);
});
