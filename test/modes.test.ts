/*
 * Runs a word sprint and translation mode in a real browser. Each test signs up its own writer on
 * the one shared product, creates a draft, opens it and works by clicks and keys. Results are read
 * from the page or, through the writer, from the draft's document, mostly by polling, since typed
 * text takes time to arrive there. The order of the paragraphs given to a new draft matters: later
 * locators and expected rows count by it.
 */
import { values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder } from "@model/document/paragraph";
import { makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { exchangeDualOps } from "@model/operations/making/dual-ops";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { atRest, button, patient, press, sees, writable } from "./gestures";
import { paragraphsOf, Writer } from "./writer";

let product: Product;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
});

/**
 * Matches part of a text too, and takes the first hit because Playwright refuses to click a
 * locator that matches several elements.
 */
const inText = (page: Page, text: string) => page.locator("#page-container").getByText(text).first();

test("a word sprint outlasts a reload and ends in a break that takes no letter", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":action", "Start"]]);
  const page = await writer.open(`/drafts/${draft}`);
  await inText(page, "Start").click(patient);
  await press(page, "End");
  await button(page, "Sprint timer").click();
  await button(page, "100").click();
  const left = () => page.locator("#sprint-button").innerText();
  await expect.poll(left).toBe("100");
  // Each " go" is one word, and its leading space keeps the first apart from "Start": 100 - 40
  // leaves 60.
  await page.keyboard.insertText(" go".repeat(40));
  await expect.poll(left, patient).toBe("60");
  await page.reload();
  await expect.poll(left, patient).toBe("60");
  await writable(page);
  // The remaining 60 words bring the count to zero, which calls up the offer of a break.
  await page.keyboard.insertText(" go".repeat(60));
  await sees(page, "Take a break");
  // Typed while the offer is in sight. The last expectation finds these letters in the draft, so
  // the offer must not take them from the text.
  await page.keyboard.type(" on");
  await button(page, "5min").click();
  await sees(page, "You are on break for another");
  await page.mouse.click(600, 100);
  await expect.poll(left).toBe("100");
  await expect.poll(async () => (await writer.texts(draft))[0]?.[1], patient).toMatch(/go on$/);
});

async function beginTranslation(page: Page): Promise<void> {
  await page.locator("#nav-bar-more-button-2").click();
  await page.getByRole("menuitem", { name: "Translation Mode" }).click();
  await button(page, "Add new").click();
  await page.getByLabel("Language").fill("German");
  await press(page, "Enter");
}

test("a translation is written beside the original, which a co-writer changes meanwhile", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([
    [":scene", "INT. HALL - DAY"],
    [":action", "Rain."],
    // It has no translation, and none may end in it.
    newParagraph(":dual", { character: { t: "IVO" }, content: { t: "No." } }),
    [":character", "MARA"],
    [":dialogue", "Again?"],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  await inText(page, "Rain.").click(patient);
  await beginTranslation(page);
  await page.locator(".is-translation .paragraph-box").nth(1).click();
  await page.keyboard.type("Reg");
  // Index 1 is "Rain.", and an insertion at position 0 makes it "Cold Rain." while the caret
  // stands after "Reg" in its translation.
  const action = paragraphsOf(await writer.document(draft))[1]!;
  await writer.edit(draft, [
    ":change-content",
    { "paragraph-id": action.id, change: [{ p: 0, i: "Cold " }] },
  ]);
  await inText(page, "Cold Rain.").waitFor(patient);
  // Completes "Regen" only if the caret has stayed in the translation through the co-writer's
  // change.
  await page.keyboard.type("en");
  // The Backspace between the arrows must delete nothing: the expected rows show every
  // neighbouring text whole.
  await press(page, "ArrowDown", "Backspace", "ArrowDown");
  await page.keyboard.type("Wieder?\n");
  await press(page, "Backspace");
  await page.keyboard.type("!");
  // The "x" typed after this click must land nowhere, as no expected row has it.
  await page.locator(".is-translation").nth(2).click();
  await page.keyboard.type("x");
  // One string for each paragraph, the original first: "Cold Rain.|Regen" with a translation,
  // plain "MARA" without one.
  const stored = async () =>
    paragraphsOf(await writer.document(draft)).map(({ content, translations }) =>
      [content, ...values(translations)].map((text) => text?.t).join("|"),
    );
  await expect
    .poll(stored, patient)
    .toEqual(["INT. HALL - DAY", "Cold Rain.|Regen", "No.", "MARA", "Again?|Wieder?!"]);
  await button(page, "Exit translation mode").click();
  await page.locator(".column-row").first().waitFor({ state: "detached" });
  // No word goes unseen, and its writer goes on there.
  await press(page, "Control+z");
  await page.locator(".is-translation").first().waitFor(patient);
  // Looks at the last paragraph, "Again?", whose translation was the last text to be changed.
  await expect.poll(async () => (await stored()).at(-1), patient).not.toContain("Wieder?!");
  await page.keyboard.type("Noch");
  // The bar in the pattern demands that the new word stands in the translation and not in the
  // original before it.
  await expect.poll(async () => (await stored()).at(-1), patient).toMatch(/\|.*Noch/);
});

test("what is typed for a translation that a dual dialogue has hidden comes back to its writer, however late", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([
    [":character", "MARA"],
    [":dialogue", "Again?"],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  await inText(page, "Again?").click(patient);
  await beginTranslation(page);
  await page.locator(".is-translation .paragraph-box").last().click();
  await page.keyboard.type("Schon");
  // The paragraphs as a whole, so that a word is found in whichever field it has ended up, also
  // inside a dual dialogue.
  const texts = async () => JSON.stringify(paragraphsOf(await writer.document(draft)));
  // The translation has to be in the document before the dialogue is changed, or the change would
  // be made without it.
  await expect.poll(texts, patient).toContain("Schon");
  await writer.change(draft, (document) => {
    const [dual, speech] = makeDualDialogue(paragraphsOf(document))!;
    // The two paragraphs are the whole draft, so the dual dialogue that replaces them comes after
    // nothing, hence null.
    return exchangeDualOps({ path: mainOrder, "after-paragraph-id": null }, speech, [dual]);
  });
  await page.locator("[data-kind=':dual']").first().waitFor(patient);
  // By then its writer could have seen it, but may look at their paper.
  await page.waitForTimeout(2500);
  await page.keyboard.type("wieder hier?");
  // The lost words are shown to the writer in quotation marks, and the next line makes sure that
  // they were not stored as well.
  await sees(page, "“wieder hier?”");
  expect(await texts()).not.toContain("wieder");
});

test("a word of a translation that is as long as the original is cut, pasted and stashed alone", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([
    [":scene", "INT. HALL - DAY"],
    [":action", "Rain."],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  await inText(page, "Rain.").click(patient);
  await beginTranslation(page);
  await page.locator(".is-translation .paragraph-box").nth(1).click();
  await page.keyboard.type("Regen fällt");
  // Ends in the number of stashed pieces: "Rain.| fällt0" means that the cut has put nothing into
  // the stash.
  const stored = async () => {
    const document = await writer.document(draft);
    const [, { content, translations } = {}] = paragraphsOf(document);
    return (
      [content, ...values(translations)].map((text) => text?.t).join("|") + (document.stash?.length ?? 0)
    );
  };
  // Selects "Regen", five letters like "Rain.", so the same range would cover the whole original
  // paragraph. Only the translation may lose its word.
  const selected = ["Home", ...Array<string>(5).fill("Shift+ArrowRight")];
  await press(page, ...selected, "Control+x");
  await expect.poll(stored, patient).toBe("Rain.| fällt0");
  await press(page, "Control+v");
  await expect.poll(stored, patient).toBe("Rain.|Regen fällt0");
  await press(page, ...selected);
  await button(page, "Stash").click();
  await expect.poll(stored, patient).toBe("Rain.| fällt1");
});

test("the text stays where its writer reads while a translation comes and goes beside it", async () => {
  const writer = await Writer.signUp(product);
  // Ninety paragraphs make the text longer than the window, so that it can scroll and lose its
  // place.
  const draft = await writer.newDraft(
    Array.from({ length: 90 }, (_, index) => [":action", `Line ${index}.`] as const),
  );
  const page = await writer.open(`/drafts/${draft}`);
  await sees(page, "Line 0.");
  const line = page.locator("#page-container").getByText("Line 12.", { exact: true });
  const placeOfLine = async () => Math.round((await line.boundingBox())?.y ?? 0);
  const placeAtRest = () => atRest(page, placeOfLine);
  // The letters get another size.
  const staysNear = (place: number) =>
    expect.poll(async () => Math.abs((await placeOfLine()) - place), patient).toBeLessThan(60);
  await line.click();
  await page.mouse.wheel(0, 200);
  await page.locator("#nav-bar-more-button-2").click();
  await page.getByRole("menuitem", { name: "Translation Mode" }).click();
  await button(page, "Add new").click();
  await page.getByLabel("Language").fill("German");
  // Measured with the language filled in but not yet confirmed, just before the second column
  // comes. That is why the steps of beginTranslation are spelled out here.
  let place = await placeAtRest();
  await press(page, "Enter");
  await page.locator(".column-row").first().waitFor();
  await staysNear(place);
  await line.click();
  // Measured afresh, so that a shift allowed on the way in does not count on the way out.
  place = await placeAtRest();
  await button(page, "Exit translation mode").click();
  await page.locator(".column-row").first().waitFor({ state: "detached" });
  await staysNear(place);
});
