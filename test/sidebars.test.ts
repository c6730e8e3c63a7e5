import { newParagraph } from "@model/document/new-paragraph";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { reloadWith, startProduct } from "./browser";
import { patient } from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

let product: Product;

beforeAll(async () => {
  product = await startProduct();
});

const tab = (page: Page, name: string) => page.getByRole("tab", { name });
const panel = (page: Page, name: string) => page.getByRole("tabpanel", { name });
const line = (page: Page) => page.getByRole("main").getByText("Rain").first();

async function writing() {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":general", "Rain"]]);
  const page = await writer.open(`/drafts/${draft}`);
  await line(page).waitFor();
  await reloadWith(page, "test/pages/sidebars.tsx");
  // The bell comes with the late code, whose waiting events would close a sidebar that is open by then.
  await page.getByRole("button", { name: "Notifications", exact: true }).waitFor(patient);
  await line(page).click();
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.keyboard.press("End");
  const saved = () => expect.poll(async () => (await writer.texts(draft))[0]?.[1], patient);
  return { page, writer, saved };
}

test("tabs are chosen without the caret leaving the text, and focus mode puts the sidebar away", async () => {
  const { page, saved } = await writing();
  await panel(page, "Contents").waitFor();
  await tab(page, "Notes").click();
  await panel(page, "Notes").waitFor();
  await page.keyboard.type(" falls");
  await saved().toBe("Rain falls");
  await page.keyboard.press("Control+Alt+1");
  await panel(page, "Drafts").waitFor();
  await page.keyboard.press("Control+d");
  await panel(page, "Drafts").waitFor({ state: "detached" });
  await page.keyboard.press("Control+d");
  await panel(page, "Drafts").waitFor();
});

test("a floating sidebar stays while it is in use, and its pin lasts beyond the page", async () => {
  const { page, writer } = await writing();
  await page.locator("#sidebar-right-btn").hover();
  const labels = page.getByRole("tablist", { name: "Right sidebar tabs" }).getByRole("tab");
  await panel(page, "Stash").waitFor();
  expect(await labels.allTextContents()).toEqual(["Stash3", "Status", "Skills", "Suggestions", "Tasks"]);
  await page.getByRole("button", { name: "Stash menu" }).click();
  await page.getByRole("menuitem", { name: "Chat" }).hover();
  await page.keyboard.press("Escape");
  await page.mouse.move(700, 500, { steps: 3 });
  await panel(page, "Stash").waitFor({ state: "detached" });

  // Who writes there pushes the mouse aside.
  await page.locator("#sidebar-right-btn").hover();
  const name = page.getByRole("textbox", { name: "Stash name" });
  await name.fill("One");
  await page.mouse.move(700, 500, { steps: 3 });
  await page.keyboard.type(" two");
  expect(await name.inputValue()).toBe("One two");
  await line(page).click();
  await panel(page, "Stash").waitFor({ state: "detached" });

  await page.keyboard.press("Control+Alt+5");
  await panel(page, "Stash").waitFor();
  await line(page).click();
  await panel(page, "Stash").waitFor({ state: "detached" });

  await page.locator("#sidebar-right-btn").click();
  await expect
    .poll(() => writer.client.ask([":current-account"]), patient)
    .toMatchObject({ settings: { "sidebar-right": { "unpinned?": false } } });
  await page.reload();
  await panel(page, "Stash").waitFor();
});

test("a mode takes the right sidebar until it is left", async () => {
  const { page } = await writing();
  await page.getByRole("button", { name: "Contents menu" }).click();
  await page.getByRole("menuitem", { name: "Chat" }).click();
  await line(page).click();
  await panel(page, "Chat").waitFor();
  await page.getByRole("button", { name: "Exit", exact: true }).click();
  await panel(page, "Stash").waitFor();
});

test("a note beside the page takes the room of the left sidebar in a small window", async () => {
  const { page } = await writing();
  await page.setViewportSize({ width: 1024, height: 800 });
  await page.getByRole("button", { name: "Open a note" }).click();
  await page.locator("#sidebar.is-floating").waitFor({ state: "attached" });
  await expect.poll(async () => (await page.locator(".aux-view").boundingBox())?.width).toBeGreaterThan(300);
});

test("on a tablet, a sidebar that is unpinned leaves the text free, and stays under a finger", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":general", "Rain"]]);
  const page = await writer.open(`/drafts/${draft}`, {
    viewport: { width: 1100, height: 800 },
    hasTouch: true,
  });
  await tab(page, "Notes").tap(patient);
  await panel(page, "Notes").waitFor(patient);
  await page.getByRole("button", { name: "Unpin sidebar" }).tap();
  await panel(page, "Notes").waitFor({ state: "detached" });

  // The text moves away from under a mouse that nobody holds.
  await page.locator("#page-container").getByText("Rain").click();
  await page.keyboard.press("Control+Alt+1");
  await tab(page, "Notes").tap();
  await writer.edit(draft, [
    ":insert-paragraphs-after",
    { "after-paragraph-id": null, paragraphs: [newParagraph(":general", { content: { t: "Wind" } })] },
  ]);
  await page.locator("#page-container").getByText("Wind").waitFor(patient);
  await page.waitForTimeout(500);
  expect(await panel(page, "Notes").isVisible()).toBe(true);
  await page.locator("#page-container").getByText("Wind").tap();
  await panel(page, "Notes").waitFor({ state: "detached" });
  await page.locator("#sidebar-btn").tap();
  await panel(page, "Notes").waitFor();
});
