/*
 * Checks the formatting menus in a browser against what the product stores: links, italics, the
 * bubble beside a link and revision marks. One writer is signed up for the whole run, and each
 * test writes a draft of its own, opens it and waits for the caret before it presses anything. The
 * selections are made with keys, so the expected mark ranges follow from counting characters.
 */
import { newParagraph } from "@model/document/new-paragraph";
import type { RichText } from "@model/document/rich-text";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient, press } from "./gestures";
import { paragraphsOf, Writer } from "./writer";

let writer: Writer;
beforeAll(async () => {
  writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
});

/**
 * The page is handed over once a paragraph has the focus, since keys pressed earlier would have no
 * caret to go to. `saved` starts a new poll at each call and looks at the first paragraph only.
 */
async function write(contents: readonly RichText[], { isTracking = false } = {}) {
  const draft = await writer.newDraft(contents.map((content) => newParagraph(":action", { content })));
  if (isTracking) await writer.trackChanges(draft);
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator(".is-settled .paragraph [contenteditable=true]:focus").waitFor();
  const saved = () =>
    expect.poll(async () => paragraphsOf(await writer.document(draft))[0]?.content, patient);
  return { page, saved };
}

/**
 * In "Go on" this selects "on", characters 3 to 5.
 */
const selectLastLetters = (page: Page) => press(page, "End", "Shift+ArrowLeft", "Shift+ArrowLeft");

test("the link menu gives the selection back when it is left, and links it when it isn't", async () => {
  const { page, saved } = await write([{ t: "Go on" }]);
  await selectLastLetters(page);
  await button(page, "Add external link").click();
  await page.getByLabel("Link address").waitFor();
  // A click on the shadow leaves the menu without an address. "up" then replaces "on" only if the
  // selection has come back with the focus.
  await page.locator(".click-shadow").click({ position: { x: 5, y: 300 } });
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.keyboard.type("up");
  await saved().toEqual({ t: "Go up" });

  await selectLastLetters(page);
  await button(page, "Add external link").click();
  await page.getByLabel("Link address").fill("a.example");
  await press(page, "Enter");
  await page.keyboard.type("!");
  await saved().toEqual({ t: "Go up!", ms: [{ start: 3, end: 5, marks: { link: "https://a.example" } }] });
});

test("a button knows the caret that has just been moved out of a selection", async () => {
  const { page, saved } = await write([{ t: "Go on" }]);
  await press(page, "Home", "Shift+End");
  await button(page, "Italic").evaluate((italic) => {
    // In one task, as on a busy computer: the browser tells of the caret after it.
    getSelection()!.collapseToEnd();
    // Pointerdown and click follow in the same task, before the page can hear of the collapsed
    // selection. If the button still went by the old one, "Go on" would turn italic and not just
    // the "!" at 5 to 6.
    italic.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
    (italic as HTMLElement).click();
  });
  await page.keyboard.type("!");
  await saved().toEqual({ t: "Go on!", ms: [{ start: 5, end: 6, marks: { i: true } }] });
});

test("only a click with the modifier opens a link, in static text and in the editor", async () => {
  const linked = { t: "See the map", ms: [{ start: 4, end: 11, marks: { link: "https://a.example/" } }] };
  const { page } = await write([{ t: "First" }, linked]);
  const opened: string[] = [];
  // Answers in place of the network and notes each request, so the number of opened links can be
  // counted.
  await page.context().route("https://a.example/", (route) => {
    opened.push(route.request().url());
    return route.fulfill({ body: "" });
  });
  const link = page.locator(".paragraph a");
  await link.click({ modifiers: ["Control"] });
  await expect.poll(() => opened.length, patient).toBe(1);
  // The link has opened in a page of its own, so the draft's page is brought back to the front.
  // The next locator looks for the link inside the editor, where the first click found it in
  // static text.
  await page.bringToFront();
  await page.locator("[contenteditable=true] a").click({ modifiers: ["Control"], position: { x: 8, y: 8 } });
  await expect.poll(() => opened.length, patient).toBe(2);
  await page.bringToFront();
  // Moves the editor to the other paragraph, so that the plain click meets static text again.
  await page.getByText("First", { exact: true }).click();
  await link.click();
  await page.getByRole("toolbar", { name: "Text format" }).getByText("https://a.example/").waitFor();
  // The draft and the two pages opened with Control; the plain clicks have added none.
  expect(page.context().pages()).toHaveLength(3);
});

test("the bubble of a link moves with its text", async () => {
  const linked = { t: "map", ms: [{ start: 0, end: 3, marks: { link: "https://a.example/" } }] };
  const filler = Array.from({ length: 8 }, () => ({ t: "Rain." }));
  // Eight lines above the link and twenty-four below give the page room to scroll by 120 pixels.
  const { page } = await write([...filler, linked, ...filler, ...filler, ...filler]);
  const link = page.locator(".paragraph a");
  const bubble = page.getByRole("toolbar", { name: "Text format" });
  await link.click();
  // Rounded, because the boxes may lie at fractions of a pixel. Equal gaps before and after the
  // scroll mean that the bubble has moved as far as the link.
  const gap = async () => Math.round((await link.boundingBox())!.y - (await bubble.boundingBox())!.y);
  const before = await gap();
  await page.evaluate(() => document.getElementById("page-container")!.scrollBy(0, 120));
  await expect.poll(gap, patient).toBe(before);
});

test("the marks menu marks text as revised, which shows at once", async () => {
  const { page, saved } = await write([{ t: "Go on" }], { isTracking: true });
  await selectLastLetters(page);
  await button(page, "Revision marks").click();
  await button(page, "Mark revised").click();
  await saved().toMatchObject({ ms: [{ start: 3, end: 5, marks: { forcemark: expect.anything() } }] });
  // Read once, without a poll: by the time the mark is stored it must already show.
  expect(await page.locator(".paragraph-text .changemark-ins").allTextContents()).toEqual(["on"]);
});
