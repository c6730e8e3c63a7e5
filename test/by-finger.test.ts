import { getIn } from "@model/data";
import { makeScript } from "@model/document/fixtures";
import { newParagraph } from "@model/document/new-paragraph";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { beatsPath } from "@model/outline/cards";
import { devices, type Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient, press, sees, writable } from "./gestures";
import { publishedSchedule } from "./published-schedule";
import { Writer } from "./writer";

let writer: Writer;
beforeAll(async () => {
  writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
});

/** An iPad, which calls itself a computer. */
async function openOnTablet(path: string): Promise<Page> {
  const { userAgent } = devices["Desktop Safari"]!;
  const page = await writer.open("/", { viewport: { width: 1024, height: 768 }, hasTouch: true, userAgent });
  await page.addInitScript(() => Object.defineProperty(navigator, "maxTouchPoints", { value: 5 }));
  await page.goto(path);
  return page;
}

const chooseByFinger = (page: Page, name: string) =>
  page.getByRole("menuitem", { name, exact: true }).tap(patient);

test("by finger one chooses a screenplay file that the tablet doesn't know", async () => {
  const page = await openOnTablet("/desk");
  await button(page, "New Script").tap(patient);
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), button(page, "Import").tap()]);
  expect(await chooser.element().getAttribute("accept")).not.toContain("fdx");
  const buffer = Buffer.from(fdxXml(makeScript({ pages: 1 }).document, { title: "Low Water" }));
  await chooser.setFiles({ name: "low water.fdx", mimeType: "", buffer });
  await sees(page, "low water");
});

test("by finger one moves a list item in, and stashes three lines together", async () => {
  const lines = ["One", "Two", "Three", "Four"].map((text) => [":action", text] as const);
  const draft = await writer.newDraft([...lines, [":list", "Item"]]);
  const page = await openOnTablet(`/drafts/${draft}`);
  await writable(page);
  const text = page.locator("#page-container");
  await text.getByText("Item").tap();
  await button(page, "Move list item in").tap(patient);
  const level = async () => {
    const { paragraphs, "paragraph-order": order } = await writer.document(draft);
    return getIn(paragraphs, [order.at(-1)!, ":indent-level"]);
  };
  await expect.poll(level, patient).toBe(1);

  await text.getByText("Two").dblclick();
  for (let more = 0; more < 2; more++) await button(page, "Move the selection's end down").tap(patient);
  await button(page, "Stash").tap();
  await expect
    .poll(async () => (await writer.texts(draft)).map(([, each]) => each), patient)
    .toEqual(["One", "Item"]);
});

test("by finger a small column's name is changed at its end, and the next tap opens its menu", async () => {
  const beats = [..."ABCD"].map((name) =>
    newParagraph(":outline/beat", { title: { t: name }, "act-name": `The act of ${name}` }),
  );
  const draft = await writer.newDraft(
    beats.map(({ id, title }) => newParagraph(":scene", { content: title!, "beat-id": id })),
  );
  await writer.edit(draft, [":insert-paragraphs-after", { path: beatsPath, paragraphs: beats }]);
  const page = await openOnTablet(`/drafts/${draft}?view=board`);
  await button(page, "Bird's Eye view").tap(patient);
  const column = page.locator(".is-small .column-header").nth(2);
  await column.waitFor(patient);
  const { width, height } = (await column.boundingBox())!;
  await column.tap({ position: { x: width - 12, y: height / 2 } });
  await column.locator("input:focus").waitFor(patient);
  await button(column, "Column menu").tap();
  await page.getByRole("menu").waitFor(patient);
});

test("by finger one marks a day off and splits a strip", async () => {
  const { schedule } = await publishedSchedule(writer, [["INT. PIER - DAY", "MARA"]]);
  const page = await openOnTablet(`/drafts/${schedule}`);
  const show = (name: string) =>
    page.locator(".schedule-entry").getByText(name, { exact: true }).tap(patient);
  await show("Calendar");
  await page.locator('[data-date="2027-03-17"]').tap();
  await chooseByFinger(page, "Mark as Day Off");
  await page.locator('[data-date="2027-03-17"].is-off').waitFor(patient);

  await show("Board");
  const strips = page.locator(".strip-row", { hasText: "Pier" });
  await strips.tap(patient);
  // In a field a second tap opens no menu of the row, and beside it a finger can take the row.
  const field = strips.locator('[data-column=":ie"]');
  await field.tap();
  await field.locator("input").tap();
  const { x, y, width, height } = (await strips.locator('[data-column=":set"]').boundingBox())!;
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchEnd", touchPoints: { x: number; y: number }[]) =>
    devtools.send("Input.dispatchTouchEvent", { type, touchPoints });
  await touch("touchStart", [{ x: x + width / 2, y: y + height / 2 }]);
  await expect.poll(() => strips.getAttribute("draggable")).toBe("true");
  await touch("touchEnd", []);
  const menu = button(page.locator(".schedule-inspector"), "More");
  await menu.tap();
  await chooseByFinger(page, "Move to");
  await chooseByFinger(page, "Day 1");
  await menu.tap();
  await chooseByFinger(page, "Split strip");
  await expect.poll(() => strips.count(), patient).toBe(2);

  const day = page.locator(".day-row");
  await day.getByText("March 15, 2027").tap();
  await menu.tap();
  await page.getByRole("menuitem", { name: "Mark as Day Off" }).tap(patient);
  await day.getByText("March 16, 2027").waitFor(patient);
});

test("on a phone two spaces are learnt as Tab is, and nothing corrects whoever has switched that off", async () => {
  const page = await writer.open("/", devices["Pixel 7"]);
  await page.goto(`/drafts/${await writer.newDraft([[":action", "Fog."]])}`);
  await sees(page, "Fog.");
  await button(page, "Settings").tap();
  for (const name of ["Auto capitalize", "Spellcheck"]) await page.getByRole("switch", { name }).tap(patient);
  await button(page, "Settings").tap();

  await page.getByText("Fog.").tap();
  const field = page.locator("[contenteditable=true]:focus");
  await field.waitFor(patient);
  expect(await field.getAttribute("autocapitalize")).toBe("off");
  expect(await page.evaluate(() => document.body.spellcheck)).toBe(false);
  await press(page, "End", "Enter");
  const hint = page.locator(".typing-hint");
  await hint.getByText("Double Space →").waitFor(patient);
  // To a name, and back to a line that needs no hint any more.
  await press(page, "Space", "Space");
  await hint.getByText("← Double Space").waitFor(patient);
  await press(page, "Space", "Space");
  await hint.waitFor({ state: "detached" });
});
