import { readFile } from "node:fs/promises";
import { makeScript } from "@model/document/fixtures";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { exported, imported, pagesOfPdf } from "@service/imports/test-files";
import { strFromU8, unzipSync } from "fflate";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, drop, patient, press, sees, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

/** The file that the service builds for what the writer does. */
async function built(page: Page, act: () => Promise<void>): Promise<Uint8Array> {
  const [answer] = await Promise.all([page.waitForResponse("**/export", patient), act()]);
  const address = /http[^"]*\/exports\/[^"]*/.exec(await answer.text())![0];
  return new Uint8Array(await (await fetch(address)).arrayBuffer());
}

async function downloaded(
  page: Page,
  act: () => Promise<void>,
): Promise<readonly [name: string, text: string]> {
  const [download] = await Promise.all([page.waitForEvent("download", patient), act()]);
  return [download.suggestedFilename(), await readFile(await download.path(), "utf8")];
}

async function openDialog(page: Page): Promise<void> {
  await press(page, "Control+e");
  await page.locator("#export-dialog-tabs").waitFor();
}

test("a dropped FDX file is written in, and comes out as a PDF with the pages of the screen", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const page = await writer.open("/desk", { viewport: { width: 1280, height: 2400 } });
  await drop(page, { "low water.FDX": fdxXml(makeScript({ pages: 3 }).document, { title: "Low Water" }) });
  await sees(page, "Rate the import quality");
  await typeAtEndOf(page, "FADE IN:", " AT LAST");

  // The last key comes while the dialog waits for the file.
  const pdf = await built(page, () => press(page, "Control+e", "Enter", "!"));
  const [title, first, second] = await pagesOfPdf(pdf);
  expect([title, first?.split("\n")[0]]).toEqual(["LOW WATER", "FADE IN: AT LAST"]);
  const afterBreak = () =>
    page.evaluate(() => {
      const range = document.createRange();
      range.selectNodeContents(document.querySelector("#page-container")!);
      range.setStartAfter(document.querySelector(".page-break:not(.is-first)")!);
      return range.toString().toUpperCase();
    });
  const firstLine = second?.split("\n").find((line) => !/^2\.$|CONT'D/.test(line)) ?? "";
  expect((await afterBreak()).slice(0, firstLine.length)).toBe(firstLine.toUpperCase());
  await sees(page, "Your export is ready.");

  await page.bringToFront();
  await openDialog(page);
  await button(page, "Basic options").click();
  await page.getByLabel("Watermark").pressSequentially("pfd");
  await page.getByRole("combobox", { name: "Export area" }).click();
  await page.getByRole("option", { name: "Pages..." }).click();
  await page.getByLabel("From").fill("99");
  expect(await button(page.locator(".export-dialog"), "Export").isDisabled()).toBe(true);

  await page.context().setOffline(true);
  await page.getByRole("tab", { name: "PDF" }).focus();
  const [name, text] = await downloaded(page, () => press(page, "f", "Enter"));
  expect(name).toMatch(/^Low_Water-current_draft_.*\.fountain$/);
  expect(text).toMatch(/^Title: Low Water\n\n> FADE IN: AT LAST!\n/);
});

test("of three dropped files a broken one is named, and the others become scripts", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const page = await writer.open("/desk");
  await drop(page, {
    "one.fountain": "The first.",
    "two.fdx": "<FinalDraft>",
    "draft.three.txt": "The third.",
    "notes.pages": "",
  });
  await sees(page, "The third.");
  await sees(page, 'Not imported: "notes.pages".');
  await sees(page, '"two.fdx" could not be imported: it is damaged or cut off.');
  await page.goto("/desk/scripts");
  await expect.poll(() => page.locator(".desk-title").allTextContents()).toEqual(["Draft.three", "One"]);
});

test("a Word file goes in, and comes out as Word, ePub, Markdown and on paper", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "plumetta" }));
  const source = await imported(
    writer.client,
    "a.md",
    "# Notes\n\n# Birds\n\nA **gull**.[^1]\n\n[^1]: Young.",
  );
  const page = await writer.open("/desk");
  await drop(page, { "notes.docx": await exported(writer.client, source.draft, { format: ":docx" }) });
  await typeAtEndOf(page, "Birds", " of prey");
  await press(page, "Home", "Control+Enter");
  await page.locator(".starts-page", { hasText: "Birds of prey" }).waitFor();

  for (const [tab, part] of [
    ["Word", "word/document.xml"],
    ["ePub", "book/chapter-2.xhtml"],
  ] as const) {
    await page.bringToFront();
    await openDialog(page);
    await page.getByRole("tab", { name: tab }).click();
    const file = await built(page, () => press(page, "Enter"));
    expect(strFromU8(unzipSync(file)[part]!)).toContain("Birds of prey");
    await page.locator("#export-dialog-tabs").waitFor({ state: "detached" });
  }
  await openDialog(page);
  await page.getByRole("tab", { name: "Markdown & Text" }).click();
  const [, text] = await downloaded(page, () => button(page, "Markdown").click());
  expect(text).toBe("# Notes\n\n# Birds of prey\n\nA **gull**.[^1]\n\n[^1]: Young.\n");

  await page.evaluate(() => {
    window.print = () => document.body.classList.add("is-printing");
  });
  await press(page, "Control+p");
  await page.locator(".is-printing").waitFor({ state: "attached" });
  const sheets = async () => {
    const pages = await pagesOfPdf(new Uint8Array(await page.pdf()));
    return pages.map((text) => text.replace(/\s+/g, " ").trim());
  };
  const printed = ["1 Notes", "2 Birds of prey A gull.[1] Footnotes [1] Young."];
  expect(await sheets()).toEqual(printed);
  await page.locator("#print-view").waitFor({ state: "detached" });
  // The browser's own command
  expect(await sheets()).toEqual(printed);
});

test("a printed view is alone on the paper, and is gone after the print", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const { draft } = await imported(writer.client, "tide.fountain", "INT. HOUSE - DAY\n\nForty clocks.\n");
  const page = await writer.open(`/drafts/${draft}?mode=shot-list`);
  await page.evaluate(() => {
    window.print = () => document.body.classList.add("is-printing");
  });
  await button(page, "View shot list").click(patient);
  await button(page, "Export current view").click();
  await page.locator(".is-printing").waitFor({ state: "attached" });
  const [sheet] = await pagesOfPdf(new Uint8Array(await page.pdf()));
  expect(sheet).toContain("All Scenes");
  expect(sheet).not.toContain("Forty clocks");
  await page.locator("#print-view").waitFor({ state: "detached" });
});
