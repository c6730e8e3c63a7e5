import { defaultFormat } from "@model/document/document-format";
import { paragraphLines } from "@model/document/lines/paragraph-lines";
import { wrapByChars } from "@model/document/lines/wrap-lines";
import { newParagraph } from "@model/document/new-paragraph";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import { Writer } from "./writer";

const DIALOGUE_CHARS = 35;

/** The lines of every paragraph as the browser broke them. */
const drawnLines = (page: Page) =>
  // In one step: a live editor may take the place of a static text at any moment.
  page.evaluate(() =>
    Array.from(document.querySelectorAll(".paragraph .paragraph-text"), (box) => {
      const lines = new Map<number, string>();
      const texts = document.createTreeWalker(box, NodeFilter.SHOW_TEXT);
      while (texts.nextNode()) {
        for (const [index, letter] of [...texts.currentNode.textContent!].entries()) {
          const range = new Range();
          range.setStart(texts.currentNode, index);
          range.setEnd(texts.currentNode, index + 1);
          const top = Math.round([...range.getClientRects()].at(-1)!.top);
          lines.set(top, (lines.get(top) ?? "") + letter);
        }
      }
      return [...lines.values()];
    }),
  );

/** The line is full at "|". */
const texts = [
  "so—|no",
  "so|—no",
  "so -|- no",
  "so-|- no",
  "so-|-no",
  "so -|5",
  'so--|" no',
  "so?|no",
  "so |?",
  "so «| no",
  "so!«| no",
  "so…|no",
  "1–|2",
].map((end) => `${"Oh ".padEnd(DIALOGUE_CHARS - end.indexOf("|") - 1, "h")} ${end.replace("|", "")}`);

test("lines end beside signs where the model's do, and the caret passes the signs one by one", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const draft = await writer.newDraft(texts.map((text) => [":dialogue", text]));
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator(".is-settled [contenteditable=true]:focus").waitFor();
  await page.evaluate(() => document.fonts.ready);
  const expected = texts.map((text) => wrapByChars(text, DIALOGUE_CHARS));

  const { keyboard } = page;
  await keyboard.press("Home");
  await keyboard.press("Control+Home");
  for (const text of texts) {
    expect(await drawnLines(page)).toEqual(expected);
    await keyboard.press("End");
    await keyboard.press("ArrowDown");
    await keyboard.press("End");
    for (let step = 0; step < 6; step++) await keyboard.press("ArrowLeft");
    await keyboard.type("x");
    expect(await page.locator(":focus").textContent()).toBe(`${text.slice(0, -6)}x${text.slice(-6)}`);
    await keyboard.press("Backspace");
    for (let step = 0; step < 6; step++) await keyboard.press("Delete");
    await keyboard.type(text.slice(-6));
    expect(await page.locator(":focus").textContent()).toBe(text);
    // The start of the second line is no place on the first.
    await keyboard.press("Home");
    await keyboard.press("ArrowUp");
    expect(await page.locator(":focus").textContent()).toBe(text);
    await keyboard.press("ArrowDown");
    await keyboard.press("End");
    if (text !== texts.at(-1)) await keyboard.press("ArrowRight");
  }
});

test("a word longer than its line, and wide characters, break where the model's lines end", async () => {
  const given = [`No, ${"Aaargh".repeat(14)} no.`, `${"語".repeat(21)}。${"語".repeat(18)}「語」です`];
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const page = await writer.open(
    `/drafts/${await writer.newDraft(given.map((text) => [":dialogue", text]))}`,
  );
  await page.locator(".is-settled [contenteditable=true]:focus").waitFor();
  await page.evaluate(() => document.fonts.ready);
  const [long, wide] = await drawnLines(page);
  expect(long).toEqual(wrapByChars(given[0]!, DIALOGUE_CHARS));
  // Wide characters come from a font of the system, which may have none.
  const hasFont = await page.evaluate(
    () => new OffscreenCanvas(0, 0).getContext("2d")!.measureText("語").width === 10,
  );
  if (hasFont) expect(wide).toEqual(wrapByChars(given[1]!, DIALOGUE_CHARS));
});

test("a column of an advert has the lines that the model counts", async () => {
  const text = "A car winds up the coast road at dawn, and the sea lies far below it in the mist.";
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const page = await writer.open(`/drafts/${await writer.newDraft([[":advert", text]])}`);
  await page.locator(".is-settled .paragraph-columns").waitFor();
  await page.evaluate(() => document.fonts.ready);
  const [left] = await drawnLines(page);
  expect(left).toEqual(paragraphLines(newParagraph(":advert", { content: { t: text } }), defaultFormat));
});

test("the caret passes a page break line by line, and keeps its column", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const full = (letter: string) => `${letter.repeat(58)}.`;
  const text = [full("a"), full("b"), "Short.", full("c"), full("d"), full("e")].join(" ");
  const above = Array.from({ length: 25 }, () => [":action", "Rain."] as const);
  const page = await writer.open(`/drafts/${await writer.newDraft([...above, [":action", text]])}`);
  await page.locator(".is-settled [contenteditable=true]:focus").waitFor();
  const field = page.locator("[contenteditable=true]:focus", { hasText: "Short." });
  const before = () =>
    field.evaluate((box) => {
      const { focusNode, focusOffset } = getSelection()!;
      const range = new Range();
      range.setStart(box, 0);
      range.setEnd(focusNode!, focusOffset);
      const text = range.cloneContents();
      for (const inset of text.querySelectorAll(".no-sel")) inset.remove();
      return text.textContent!.slice(-3);
    });
  const press = async (key: string, times: number) => {
    const places: string[] = [];
    for (let step = 0; step < times; step++) {
      await page.keyboard.press(key);
      places.push(await before());
    }
    return places;
  };
  await page.locator(".paragraph-text", { hasText: "Short." }).click({ position: { x: 5, y: 5 } });
  expect(await field.locator(".inset-page-break").count()).toBe(1);
  await press("End", 1);
  expect(await press("ArrowDown", 4)).toEqual(["bb.", "rt.", "cc.", "dd."]);
  expect(await press("ArrowUp", 3)).toEqual(["cc.", "rt.", "bb."]);
  await press("Home", 1);
  expect(await press("ArrowDown", 3)).toEqual(["b. ", "t. ", "c. "]);
});
