import { readFile } from "node:fs/promises";
import { encode } from "@model/data";
import { orderParagraphs } from "@model/document/paragraph";
import { scriptShots } from "@model/production/shots";
import { documentTaggings, taggedRanges, taggingTitle } from "@model/production/taggings";
import { mailsTo, share } from "@service/test-client";
import type { Locator, Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, choose, draggedPictures, patient, press, sees } from "./gestures";
import { publishedSchedule } from "./published-schedule";
import { type Given, Writer } from "./writer";

let product: Product;
let [ada, bob] = [] as unknown as [Writer, Writer];
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
  [ada, bob] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Bob")];
});

const script: readonly Given[] = [
  [":scene", "INT. KITCHEN - NIGHT"],
  [":action", "Rain ticks against the shutters. Nora picks up a knife"],
  [":character", "NORA"],
  [":dialogue", "You are nine minutes late."],
  [":scene", "EXT. CAUSEWAY - DAY"],
  [":action", "Black water closes over the marker post"],
  [":character", "IVO"],
  [":dialogue", "Nobody told me the road goes under."],
];

/** Presses in the last third of an element and pulls. */
async function pull(page: Page, from: Locator, to: { readonly x: number; readonly y: number }) {
  const { x, y, width, height } = (await from.boundingBox())!;
  await page.mouse.move(x + width * 0.7, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(to.x, to.y, { steps: 8 });
  await page.mouse.move(to.x + 1, to.y);
  await page.mouse.up();
}

/** Selects from behind a field's last word to its start, and gives what is selected. */
async function selectByPointer(page: Page, field: Locator): Promise<string> {
  const { x, y, height } = (await field.boundingBox())!;
  await pull(page, field, { x: x + 1, y: y + height / 2 });
  return page.evaluate(() => String(getSelection()));
}

const onPage = (page: Page, text: string) =>
  page.locator("#page-container .paragraph-text").getByText(text).first();

async function chooseFromMenu(page: Page, entry: string): Promise<void> {
  await button(page, "Production menu").click();
  await page.getByRole("menuitem", { name: entry }).click();
}

/** A script whose owner has the breakdown open, and who shares only the script with the other writer. */
async function inBreakdown(role: string) {
  const draft = await ada.newDraft(script);
  await share(
    ada.client,
    bob.client,
    { "script-id": (await ada.client.ask([":drafts", draft]))["script-id"] },
    role,
  );
  const page = await ada.open(`/drafts/${draft}`, { viewport: { width: 1440, height: 900 } });
  await chooseFromMenu(page, "Breakdown Mode");
  await button(page, "Create Project").click();
  await page.locator(".tag-chips").waitFor();
  return { draft, page, other: await bob.open(`/drafts/${draft}?mode=breakdown`) };
}

async function selectLastLetters(page: Page, text: string, count: number): Promise<void> {
  await onPage(page, text).click();
  await press(page, "End", ...Array<string>(count).fill("Shift+ArrowLeft"));
}

test("a scene is tagged by keyboard while a co-writer looks on", async () => {
  const { draft, page, other } = await inBreakdown("author");
  const tagged = async () => {
    const document = await ada.document(draft);
    const marked = orderParagraphs({ document })
      .flatMap(taggedRanges)
      .map(({ text }) => text);
    return { marked, titles: documentTaggings({ document }).map(taggingTitle).sort() };
  };
  await selectLastLetters(page, "Rain ticks", 5);
  // What is typed at an open list tags nothing.
  await page.getByRole("combobox", { name: "Scene" }).click();
  await press(page, "w", "Escape", "x", "p");
  await expect.poll(tagged, patient).toEqual({ marked: ["knife"], titles: ["knife"] });
  expect(await ada.texts(draft)).toEqual(script);
  await other
    .locator(".production-panel")
    .getByRole("region", { name: "Props" })
    .getByText("knife")
    .waitFor();
  await press(page, "Control+z");
  await expect.poll(tagged, patient).toEqual({ marked: [], titles: [] });
  await press(page, "Control+Shift+z");

  await button(page, "Add Cast and Location taggings from script").click();
  await page.locator("#page-container .paragraph-highlight", { hasText: "knife" }).click();
  const bubble = page.locator(".tagging-bubble");
  await bubble.waitFor();
  await press(page, "w");
  await bubble.getByText("Wardrobe").waitFor();
  await bubble.getByRole("textbox").click();
  await press(page, "End", "s", "Enter");
  await expect.poll(tagged, patient).toEqual({ marked: ["knife"], titles: ["Kitchen", "Nora", "knifes"] });
  await page.getByLabel("Scene Synopsis").fill("Nora waits.");
  await expect.poll(() => other.getByLabel("Scene Synopsis").inputValue(), patient).toBe("Nora waits.");
  // What is typed is one step of undo, inside the field and out of it. The browser ends a step as a notice goes.
  await page.locator(".notices > *").first().waitFor({ state: "detached" });
  await page.keyboard.type(" It rains.");
  await press(page, "ControlOrMeta+z");
  expect(await page.getByLabel("Scene Synopsis").inputValue()).toBe("Nora waits.");

  await button(page, "Next scene").click();
  for (const hasText of ["knife", "NORA", "KITCHEN"]) {
    const wash = page.locator("#page-container .paragraph-highlight", { hasText });
    expect(await wash.evaluate((mark) => getComputedStyle(mark).backgroundImage)).not.toMatch(
      /rgba\(0, 0, 0, 0\)/,
    );
  }
  // Tags are also found without a model; a synopsis isn't.
  expect(await button(page, "Have AI generate a synopsis for this scene").count()).toBe(0);
  await button(page, "Have AI tag this scene automagically").click();
  await sees(page, "Auto-Breakdown Completed");
  await expect.poll(async () => (await tagged()).titles, patient).toContain("Causeway");
  await button(page.locator(".auto-result"), "Undo").click();
  await expect.poll(async () => (await tagged()).titles, patient).not.toContain("Causeway");

  await button(page, "View breakdown elements").click();
  await page.getByRole("navigation", { name: "Categories" }).getByText("Wardrobe").click();
  await page.getByRole("grid").focus();
  await press(page, "ArrowDown");
  await press(page, "Enter");
  await page.locator(".marked-paragraph").hover();
  await button(page.locator(".marked-paragraph"), "Remove tagging").click();
  await button(page.getByRole("dialog"), "Delete").click();
  await sees(page, "No Wardrobe elements yet");
  await expect.poll(tagged, patient).toEqual({ marked: [], titles: ["Kitchen", "Nora"] });
  await press(page, "Control+z");
  await expect.poll(tagged, patient).toEqual({ marked: ["knife"], titles: ["Kitchen", "Nora", "knifes"] });
});

test("the name of a known prop and two Enters bring it into another scene", async () => {
  const { draft, page } = await inBreakdown("author");
  const props = async () =>
    documentTaggings({ document: await ada.document(draft) }).map((each) => [
      taggingTitle(each),
      (each["scene-ids"]?.size ?? 0) + (each.marks?.length ? 1 : 0),
    ]);
  await selectLastLetters(page, "Rain ticks", 5);
  await press(page, "p");
  await expect.poll(props, patient).toEqual([["knife", 1]]);
  await button(page, "Next scene").click();
  await button(page, "Add tagging").click();
  await page.keyboard.type("knife");
  await press(page, "Enter");
  await page.getByRole("dialog").getByRole("textbox").waitFor(patient);
  await press(page, "Enter");
  await expect.poll(props, patient).toEqual([["knife", 2]]);
});

test("a name that is being typed stays when a mode, a narrow window or the end of the page takes it away", async () => {
  const { draft, page } = await inBreakdown("author");
  const name = page.getByLabel("Script name");
  const character = page.locator("#sidebar-right-panel .element-card");
  const toggleMode = () => button(page, "Breakdown Mode").click();
  const resizeTo = (width: number) => () => page.setViewportSize({ width, height: 900 });
  await toggleMode();
  await button(page, "Add character").click();
  await page.keyboard.type("Nora");
  await button(page, "Card menu").click();
  await choose(page, "Add script name");
  for (const [typed, leave, comeBack] of [
    [" Vale", toggleMode, toggleMode],
    [" Lund", resizeTo(500), resizeTo(1440)],
  ] as const) {
    if (!(await name.isVisible())) await character.click();
    await name.click();
    await press(page, "End");
    await page.keyboard.type(typed);
    await leave();
    await name.waitFor({ state: "hidden" });
    await expect.poll(async () => encode(await ada.document(draft)), patient).toContain(typed);
    await comeBack();
  }

  // The page goes while its writer is in another window, where no field hears of it from the browser.
  await toggleMode();
  await button(page, "View breakdown elements").click();
  await button(page, "Add category").click();
  await page.keyboard.type("Boats");
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setFocusEmulationEnabled", { enabled: false });
  await (await page.context().newPage()).bringToFront();
  await expect.poll(() => page.evaluate(() => document.hasFocus())).toBe(false);
  await page.goto("about:blank");
  const { "script-id": id } = await ada.client.ask([":drafts", draft]);
  await expect.poll(async () => encode(await ada.client.ask([":scripts", id])), patient).toContain("Boats");
});

test("a reader sees both modes and writes nothing", async () => {
  const { draft, page, other } = await inBreakdown("readonly");
  const before = (await ada.client.ask([":drafts", draft]))["change-id"];
  await other.locator(".production-panel").waitFor(patient);
  expect(await other.locator(".tag-chips").count()).toBe(0);
  await selectLastLetters(other, "Rain ticks", 5);
  await press(other, "p");
  expect(await button(other, "Add tagging").count()).toBe(0);
  await chooseFromMenu(other, "Shot List Mode");
  await sees(other, "This scene has no shots yet.");
  expect(await button(other, "Add shot").count()).toBe(0);
  expect((await ada.client.ask([":drafts", draft]))["change-id"]).toBe(before);

  await chooseFromMenu(page, "Shot List Mode");
  await button(page, "Add shot").click();
  await other.locator(".panel-shot").click({ button: "right", ...patient });
  expect(await other.locator(".panel-list [draggable=true], [role=menu]").count()).toBe(0);
});

test("shots are planned and printed, pages locked, and the cast report saved", async () => {
  const { draft, page, other } = await inBreakdown("author");
  await chooseFromMenu(page, "Shot List Mode");
  await chooseFromMenu(other, "Shot List Mode");
  for (const title of ["Wide on Nora", "The knife", "Shutters"]) {
    await button(page, "Add shot").click();
    await page
      .locator(".panel-shot:last-of-type .is-title .paragraph-text:focus:is([data-placeholder])")
      .waitFor();
    await page.keyboard.type(title);
  }
  const titles = async () =>
    scriptShots({ document: await ada.document(draft) }).map(({ title }) => title?.t);
  await expect.poll(titles, patient).toEqual(["Wide on Nora", "The knife", "Shutters"]);
  await other.locator("#page-container").getByText("Rain ticks").click();
  await other.locator(".panel-shot").getByText("Shutters").hover(patient);
  await other.mouse.down();
  await other.mouse.up();
  await other.keyboard.type(" bang");
  await expect.poll(titles, patient).toEqual(["Wide on Nora", "The knife", "Shutters bang"]);

  // In a field the pointer selects; beside it the row moves, also while the field has the keyboard.
  const shots = page.locator(".panel-shot");
  await button(shots.first(), "Details").click();
  expect(await selectByPointer(page, shots.nth(1).locator(".is-title .paragraph-text"))).toBe("The knife");
  const first = (await shots.first().boundingBox())!;
  await pull(page, button(shots.nth(1), "Move"), { x: first.x + 60, y: first.y - 3 });
  await expect.poll(titles, patient).toEqual(["The knife", "Wide on Nora", "Shutters bang"]);
  await press(page, "Control+z");
  await expect.poll(titles, patient).toEqual(["Wide on Nora", "The knife", "Shutters bang"]);

  await button(page, "View shot list").click();
  await button(page, "1.2").click();
  await button(page, "Next Shot").click();
  const angle = page.getByRole("dialog").getByLabel("Angle").last();
  await angle.click();
  await page.getByRole("option", { name: "Low" }).click();
  await expect.poll(() => angle.innerText()).toBe("Low");
  await press(page, "Control+z");
  await expect.poll(() => angle.innerText()).toBe("None");
  await page.evaluate(() => {
    window.print = () => {
      const view = document.querySelector("#print-view");
      document.body.dataset["headings"] = view?.querySelector("tbody th")?.textContent ?? "";
      document.body.dataset["printed"] = String(view?.querySelectorAll(".storyboard-print-card").length);
    };
  });
  await button(page, "Export current view").click();
  await page.locator("body[data-headings*='KITCHEN']").waitFor({ state: "attached" });
  await button(page, "Storyboard").click();
  await button(page, "Export current view").click();
  await page.locator("body[data-printed='3']").waitFor({ state: "attached" });
  await page.reload();

  await chooseFromMenu(page, "Production Settings");
  await page.getByRole("dialog").getByText("Scene Numbers").first().click();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Assign/ })
    .click();
  await other.locator(".scene-navigator .scene-item", { hasText: /^1INT\. KITCHEN.*p\.1$/ }).waitFor(patient);
  // The camera of a heading with two numbers leaves that of the line above free.
  await page.getByRole("dialog").getByRole("switch").first().click();
  await other.locator(".scene-number.is-right").last().waitFor(patient);
  const line = other.locator("#page-container .paragraph", { hasText: "nine minutes late" });
  await line.hover();
  await line.locator(".shot-badge button").click();
  await expect.poll(titles, patient).toHaveLength(4);
  await page.getByRole("dialog").getByText("Locked Pages").first().click();
  await button(page, "Lock").click();
  await sees(page, "Locked once");
  await page.getByRole("dialog").getByText("Revision Order").first().click();
  await page.locator("input[value='Cherry 3']").waitFor();
  expect(await selectByPointer(page, page.locator("input[value='Blue']"))).toBe("Blue");
  await press(page, "Escape", "Escape");
  await button(page, "Reports").click();
  await page.getByRole("cell", { name: "IVO" }).waitFor();
  await button(page, "Cast report").click();
  const saved = page.waitForEvent("download");
  await button(page.getByRole("dialog"), "Export").click();
  expect(await readFile(await (await saved).path(), "utf8")).toMatch(/ivo"?,"?1/i);
});

test("a picture is dropped on a shot's box, the next one on its icon, and none reaches the script", async () => {
  const { draft, page } = await inBreakdown("author");
  await chooseFromMenu(page, "Shot List Mode");
  await button(page, "Add shot").click();
  const icon = page.getByLabel("Upload image");
  for (const [count, target, ...names] of [
    [1, icon, "still.png"],
    [2, icon, "still.png"],
    [4, page.locator(".shot-images"), "front.png", "back.png"],
  ] as const) {
    const dataTransfer = await draggedPictures(page, ...names);
    await target.dispatchEvent("drop", { dataTransfer });
    await expect.poll(() => page.locator(".shot-tile").count(), patient).toBe(count);
  }
  expect(await ada.texts(draft)).toEqual(script);
});

test("the camera of a line in another scene makes a shot whose title is typed next", async () => {
  const { draft, page } = await inBreakdown("author");
  await chooseFromMenu(page, "Shot List Mode");
  await onPage(page, "Rain ticks").click();
  const line = page.locator("#page-container .paragraph", { hasText: "Black water" });
  await line.hover();
  await line.locator(".shot-badge button").click();
  await page.locator(".panel-shot .is-title .paragraph-text:focus").waitFor();
  await page.keyboard.type("Marker post");
  const shots = async () => scriptShots({ document: await ada.document(draft) }).map(({ title }) => title?.t);
  await expect.poll(shots, patient).toEqual(["Marker post"]);
  expect(await ada.texts(draft)).toEqual(script);
});

test("a schedule's sheet gets a shot, which is there after a reload", async () => {
  const { schedule } = await publishedSchedule(ada, [["INT. PIER - DAY", "MARA"]]);
  const page = await ada.open(`/drafts/${schedule}`);
  const openShots = () => page.getByText("Shot List / Storyboard").click(patient);
  await openShots();
  await button(page, "Add shot").first().click();
  await page.getByText("Select sheet").click();
  await page.getByRole("option", { name: /PIER/ }).click();
  await button(page.getByRole("dialog", { name: "Add shot" }), "Add shot").click();
  await page.locator(".shot-modal .is-title .paragraph-text:focus").waitFor();
  await page.keyboard.type("Crane");
  await expect.poll(async () => encode(await ada.document(schedule)), patient).toContain("Crane");
  await page.reload();
  await page.locator('.strip-row [data-column=":set"]').click(patient);
  await openShots();
  await page.getByRole("cell", { name: "Crane" }).waitFor();
});

test("a script is distributed, a download is noted, and the next one tells of an omitted scene", async () => {
  const draft = await ada.newDraft(script);
  await ada.setScriptInfo(draft, [[[":distro", ":enabled?"], true]]);
  const page = await ada.open(`/drafts/${draft}`, { viewport: { width: 1440, height: 900 } });
  async function openDistributions() {
    await page.locator("#nav-bar-more-button").click();
    await page.getByRole("menuitem", { name: "Distribute script" }).click();
  }
  async function startDistribution() {
    await openDistributions();
    await button(page, "New Distribution").click();
    await page.getByLabel("Message").fill("White draft");
  }
  await startDistribution();
  await page.reload();
  await openDistributions();
  await expect.poll(() => page.getByLabel("Message").inputValue(), patient).toBe("White draft");
  await page.getByRole("combobox", { name: "Recipients" }).fill("mara@example.com, jon@example.com");
  await page.getByText("Add recipient mara@example.com, jon@example.com").click();
  // Who is only half named would be left out without a word.
  await page.getByRole("combobox", { name: "Recipients" }).fill("cleo@");
  await button(page, "Send Distribution").click();
  await sees(page, "Invalid email address");
  await page.keyboard.press("Escape");
  await button(page, "Send Distribution").click();
  await sees(page, "2 recipients");
  await expect.poll(() => mailsTo(product.dataDir, "jon@example.com"), patient).toHaveLength(1);
  const linkOf = (email: string) =>
    mailsTo(product.dataDir, email)
      .at(-1)!
      .match(/http\S+\/distro\/\S+/)![0];
  expect(linkOf("mara@example.com")).not.toBe(linkOf("jon@example.com"));
  expect(await (await fetch(linkOf("mara@example.com"))).text()).toMatch(/^%PDF-/);
  expect((await fetch(`${linkOf("jon@example.com")}x`)).status).toBe(404);
  await button(page, "Reload").click();
  await sees(page, "1 opened");

  await page.reload();
  await button(page, "Production menu").waitFor();
  await onPage(page, "EXT. CAUSEWAY").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Omit" }).click();
  await onPage(page, "OMITTED").waitFor();
  await startDistribution();
  const changes = page.locator(".distribution-changes textarea");
  await expect.poll(() => changes.inputValue(), patient).toMatch(/deleted.*causeway/is);
  await button(page, "Script with Changes").waitFor();
});
