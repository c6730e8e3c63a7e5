/*
 * Takes three features of a script's format through the browser: the settings for paper, footer
 * and elements, the format check, and the fitting to a page target. Each test signs up its own
 * writer on a shared product, seeds a draft through the client, works the page by its visible
 * labels and then reads the stored document. Changes are also followed to where they have to show,
 * which is a co-writer's page or the page after a reload.
 */
import { lookup } from "@model/data";
import { makeScript } from "@model/document/fixtures";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient, press, sees, typeAtEndOf } from "./gestures";
import { paragraphsOf, Writer } from "./writer";

let product: Product;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
});

/**
 * Kept to the script's pages, so that the same words in a menu or a dialog aren't taken for the
 * text.
 */
const inText = (page: Page, text: string) => page.locator("#page-container").getByText(text).first();

async function choose(page: Page, select: string, option: string): Promise<void> {
  await page.getByRole("combobox", { name: select, exact: true }).click();
  await page.getByRole("option", { name: option, exact: true }).click();
}

async function openSettings(page: Page): Promise<void> {
  await page.locator("#nav-bar-settings-button").click();
  await button(page, "All Settings").click();
}

const openGroup = (page: Page, name: string) =>
  page.locator("#settings-modal").getByRole("tab", { name, exact: true }).click();

test("paper, footer and an element of the writer's own reach the co-writer", async () => {
  const [writer, other] = [await Writer.signUp(product), await Writer.signUp(product)];
  const draft = await writer.newDraft([
    [":scene", "INT. HALL - DAY"],
    [":action", "She sings."],
  ]);
  await writer.share(draft, other);
  const page = await writer.open(`/drafts/${draft}`);
  await inText(page, "She sings.").click(patient);
  await openSettings(page);
  await openGroup(page, "Document");
  // The line break enters the tag. "act 1/scène" becomes "act1/scne": the space and the accented
  // letter are dropped, the slash is kept.
  await page.getByLabel("Tags").pressSequentially("act 1/scène\n");
  await button(page, "act1/scne").waitFor();
  await button(page, "Page Layout").click();
  await page.getByRole("switch", { name: "Bold" }).click();
  await button(page, "A4").click();
  await button(page, "Narrow the left margin").click();

  await button(page, "Headers and Footers").click();
  // This short draft fills a single page, so the header that the co-writer looks for at the end
  // has to stand on the first one.
  await page.getByRole("switch", { name: /on first page/ }).click();
  await page.getByRole("group", { name: "Header" }).getByRole("button").last().click();
  await button(page.locator("#settings-modal"), "Italic").click();
  await page.getByRole("group", { name: "Footer" }).getByRole("button").first().click();
  await page.keyboard.type("Page  of");
  // "Page  of" has two spaces. Three steps left from its end pass f, o and one space, so the
  // number goes between the two and gives "Page 1. of".
  await press(page, "ArrowLeft", "ArrowLeft", "ArrowLeft");
  await button(page, "Current page number").click();
  await press(page, "Enter");

  await openGroup(page, "Elements");
  await button(page.locator("#settings-modal"), "Action").click();
  await choose(page, "Shortcut", "-");
  await button(page, "Add element").click();
  await page.getByLabel("Label").fill("Lyrics");
  await choose(page, "Shortcut", "8");
  await button(page, "Advanced Format Options").click();
  await button(page, "Done").click();

  const stored = async () => (await writer.document(draft)).format?.page;
  await expect
    .poll(stored, patient)
    .toEqual({ type: ":a4", lines: 58, "margin-left": 12.5, "max-chars": 62.5 });
  // After the reload, the new element and its shortcut have to come from what was stored, not from
  // the settings just closed.
  await page.reload();
  await typeAtEndOf(page, "She sings.", "\nLa la");
  await press(page, "Control+8", "Control+2");
  // Control+8 has made the line one of the writer's own element, and the Control+2 that followed
  // has not changed it again.
  await expect
    .poll(async () => (await writer.texts(draft)).at(-1), patient)
    .toEqual([expect.stringMatching(/^:e/), "La la"]);
  expect(lookup((await writer.document(draft)).format?.elements, ":scene")).toEqual({ "bold?": true });

  await press(page, "Control+Alt+f");
  // The left edge of the line on the screen, which is undefined if the line has no box. Undo has
  // to bring back exactly the first value.
  const box = async () => (await inText(page, "La la").boundingBox())?.x;
  const before = await box();
  await button(page, "Widen the left margin").click();
  await expect.poll(box).toBeGreaterThan(before!);
  await press(page, "Control+z");
  await expect.poll(box).toBe(before);

  const theirs = await other.open(`/drafts/${draft}`);
  await sees(theirs, "La la");
  await expect.poll(() => theirs.locator(".page-footer").last().textContent()).toContain("Page 1. of");
  expect(await theirs.locator(".page-header .is-right.i").first().innerText()).toBe("1.");
});

test("the format check is cleared without losing a word", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([
    [":character", "JOHN"],
    [":dialogue", "Hi (softly) end"],
    [":character", "MARY"],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  await inText(page, "JOHN").click(patient);
  await page.locator("#nav-bar-more-button-2").click();
  await page.getByRole("menuitem", { name: "Format Check" }).click();
  await sees(page, "(1 of 2)");
  await press(page, "Control+Alt+Enter");
  await sees(page, "The character has no dialogue.");
  // The undo puts the three pieces back into one line, while the check stays at the second issue.
  await press(page, "Control+z");
  await inText(page, "Hi (softly) end").waitFor();
  await sees(page, "(2 of 2)");
  await press(page, "Control+d");
  await button(page, "Turn (...) into a parenthetical").click();
  await button(page, "Insert a dialogue element").click();
  await button(page, "Delete the blank line").waitFor();
  // The new element is still blank, which is why its deletion is offered. Typing goes into it
  // without a click, so the caret must already be there.
  await page.keyboard.type("Yes");
  await press(page, "Control+Alt+Enter");
  await button(page, "Delete the spaces").waitFor();
  await press(page, "Control+Alt+Enter");
  await sees(page, "No issues found.");
  // The one dialogue has become three paragraphs. The space after "Hi" is kept, the one before
  // "end" is gone, and the text typed for Mary is there.
  await expect
    .poll(async () => (await writer.texts(draft)).map(([, text]) => text), patient)
    .toEqual(["JOHN", "Hi ", "(softly)", "end", "MARY", "Yes"]);
});

test("a script is fitted to its page target in one step of undo", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft(paragraphsOf(makeScript({ pages: 30 }).document));
  await writer.setScriptInfo(draft, [[[":page-target"], "28 pages"]]);
  const page = await writer.open(`/drafts/${draft}`);
  // Opens the dialog from the text and returns the page count that it promises. The click comes
  // first, so that the shortcut is pressed with the caret in the script.
  async function openAutoAdjust(): Promise<string> {
    await page.locator(".paragraph-text").first().click(patient);
    await press(page, "Control+Shift+f");
    await button(page, "Auto-adjust layout to reach page goal").click();
    return page.locator("[data-pages-after]").innerText();
  }
  const promised = await openAutoAdjust();
  await button(page, "Adjust layout").click();
  await openAutoAdjust();
  // Opened again after the adjustment, the dialog must show the promised count as the present one,
  // against the target of 28.
  await sees(page, `${promised} / 28`);
  await button(page, "Cancel").click();
  await press(page, "Control+z");
  // A missing format, page or line count reads as null. One undo has to take the whole adjustment
  // away, not just its last part.
  await expect
    .poll(async () => (await writer.document(draft)).format?.page?.lines ?? null, patient)
    .toBe(null);
});
