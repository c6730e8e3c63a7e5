import { newId } from "@model/data";
import { boardDayIds, boardPath, inboxOrder, scheduleBoards } from "@model/schedule/document";
import { moveOps } from "@model/schedule/operations/basics";
import { editField } from "@model/schedule/operations/fields";
import { addBannerOps, dayBreakOps } from "@model/schedule/operations/rows";
import { mailsTo, thenOf } from "@service/test-client";
import type { Page } from "playwright-core";
import { PNG } from "pngjs";
import { extractText } from "unpdf";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient, press, sees } from "./gestures";
import { publishedSchedule } from "./published-schedule";
import { Writer } from "./writer";

let product: Product;
let ada: Writer;

beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
  ada = await Writer.signUp(product, "Ada");
});

/** The first scene on day 1, the two others on day 2 with a banner between them. */
async function twoDays() {
  const made = await publishedSchedule(ada, [
    ["INT. PIER - DAY", "MARA"],
    ["EXT. BOAT - NIGHT", "MARA", "JON"],
    ["INT. CHAPEL - DAY", "JON"],
  ]);
  const state = { document: await ada.document(made.schedule) };
  const boardId = scheduleBoards(state)[0]!.id;
  const strips = inboxOrder(state, boardId);
  const [inbox, board] = [boardPath(boardId, ":inbox-order"), boardPath(boardId, ":board-order")];
  await ada.edit(made.schedule, ...moveOps(strips, inbox, board, boardDayIds(state, boardId)[0]));
  const document = () => ada.document(made.schedule);
  await ada.edit(made.schedule, ...dayBreakOps({ document: await document() }, strips[0]!));
  const id = newId();
  await ada.edit(made.schedule, ...addBannerOps({ document: await document() }, strips[2]!, id));
  const length = editField({ document: await document() }, id, ":shoot-duration", "1:00");
  await ada.edit(made.schedule, ...("ops" in length ? length.ops : []));
  return made;
}

const openEntry = (page: Page, name: string) =>
  page.locator(".schedule-entry").getByText(name, { exact: true }).click(patient);

/** Otherwise it opens on the next day of the shoot. */
async function openFirstSheet(page: Page): Promise<void> {
  await page.locator(".day-row").first().click(patient);
  await openEntry(page, "Call Sheet");
}

const pagesOf = async (pdf: Uint8Array) => (await extractText(new Uint8Array(pdf))).text;

/** The text of each sheet of paper. */
async function printed(page: Page): Promise<readonly string[]> {
  await page.evaluate(() => Object.assign(window, { print() {} }));
  await button(page, "Export").click();
  await page.locator("#print-view .call-page").waitFor({ ...patient, state: "attached" });
  return pagesOf(await page.pdf());
}

test("a scheduler designs a template, fills in a day, prints it and sends its sides to a group", async () => {
  const { project, schedule } = await twoDays();
  const group = thenOf(await ada.client.mutate(":contact-groups/create", { ...project, name: "Night crew" }));
  await ada.client.mutate(":contact-groups/add-member", { ...group, name: "Jon", email: "jon@example.com" });
  const page = await ada.open(`/drafts/${schedule}`);
  const sheet = page.locator("#call-sheet-editor");
  const tile = (name: string) => button(page.locator(".call-tiles"), name);

  await openFirstSheet(page);
  await sheet.getByText("Day 1 of 2").waitFor(patient);
  await button(page, "Templates").click();
  await button(page, "Edit").click(patient);
  await page.getByPlaceholder("Template title").fill("House style");
  await button(page, "Save").click();
  await sees(page, "Your edits are saved automatically");
  await tile("Image").dragTo(sheet.getByText("Harbor"), { targetPosition: { x: 20, y: 4 } });
  const logo = PNG.sync.write(
    Object.assign(new PNG({ width: 200, height: 30 }), { data: Buffer.alloc(24_000, 150) }),
  );
  await sheet
    .locator(".sheet-column input[type=file]")
    .setInputFiles({ name: "logo.png", mimeType: "image/png", buffer: logo });
  await sheet.locator(".sheet-column img").waitFor(patient);
  await tile("Custom Table").press("Enter");
  await sheet.getByPlaceholder("header").last().press("Tab");
  await sheet.locator("td textarea:focus").waitFor();

  await button(page, "Days").click();
  await button(page, "Next").click(patient);
  await button(page, "Edit").click(patient);
  await sheet.getByLabel("Crew Call").fill("6:30", patient);
  await sheet.getByLabel("PU").first().pressSequentially("5:45 AM");
  await sheet.getByLabel("PU").last().pressSequentially("6:00 AM");
  await sheet.getByLabel("Remarks").first().pressSequentially("Oops");
  await press(page, "ControlOrMeta+z");
  await sheet.getByText("Day 2 of 2").click();
  await tile("Callout").press("Enter");
  await sheet.getByPlaceholder("Message...").pressSequentially("Life jackets");
  // Who goes on typing writes in the new element, and adds no more of them.
  await tile("Text").click();
  await sheet.getByLabel("Text", { exact: true }).waitFor();
  await page.keyboard.type("Parking on the pier");
  await sheet.getByLabel("Crew Call").fill("6:45");
  await sheet.getByText("Banner (60 min)").click();
  await button(page, "Customize rows").click();
  await sheet.getByLabel("Location").last().fill("Chapel yard");
  await page.reload();

  await openFirstSheet(page);
  await button(page, "Next").click(patient);
  await sheet.getByText("Life jackets").waitFor(patient);
  await sheet.locator("img").waitFor();
  const [paper, ...more] = await printed(page);
  expect(more).toEqual([]);
  expect(paper).toMatch(
    /06:45.*Boat.*Banner \(60 min\).*Move from Boat to Chapel \(60 min\).*Chapel yard.*Mara WF 5:45 AM.*Jon SWF 6:00 AM/s,
  );
  expect(paper).toMatch(/^Parking on the pier$/m);
  expect(paper).not.toMatch(/Oops|ATTENTION/);
  await button(page.locator("#call-sheet-modal"), "Close").click();

  await openEntry(page, "One Line Schedule");
  expect((await printed(page))[0]).toMatch(/Day 1 of 2 - Monday, March 15, 2027.*PIER.*Day 2 of 2.*BOAT/s);
  await press(page, "Escape", "ControlOrMeta+e");
  await sees(page, "Distribution is only available in the desktop app");
  await page.getByRole("tab", { name: "Sides" }).click();
  await page.getByRole("combobox", { name: "Day" }).click();
  await page.getByRole("option", { name: "Day 2 of 2" }).click();
  await button(page, "Distribute").click();
  await page.getByLabel("Message").fill("Tomorrow's pages", patient);
  await page.getByRole("combobox", { name: "Recipients" }).fill("Night");
  await page.getByText("Night crew").click(patient);
  await button(page, "Send Distribution").click();
  await expect.poll(() => mailsTo(product.dataDir, "jon@example.com"), patient).toHaveLength(1);
  const mail = mailsTo(product.dataDir, "jon@example.com")[0]!;
  expect(mail).toContain("Reply-To: ada@example.com");
  const link = mail.match(/http\S+\/distro\/\S+/)![0];
  const sides = (await pagesOf(await (await fetch(link)).bytes())).join("\n");
  expect(sides).toMatch(/EXT\. BOAT.*INT\. CHAPEL/s);

  await page.reload();
  await openEntry(page, "Sides");
  const answered = page.waitForResponse(/\/export$/, patient);
  await button(page, "Export").click();
  expect((await answered).status()).toBe(200);
  await sees(page, "Your export is ready.");
}, 180_000);
