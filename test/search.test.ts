import { newParagraph } from "@model/document/new-paragraph";
import { childOrder } from "@model/document/paragraph";
import { notesPath } from "@model/notes/note-ops";
import { beatsPath } from "@model/outline/cards";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient, press, sees, tabTo, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

let product: Product;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
});

test("a writer renames a character and undoes it, and reaches that and more from the palette", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([
    [":scene", "INT. NORA'S HOUSE - NIGHT"],
    [":action", "Nora winds the clock."],
    [":character", "NORA"],
    [":dialogue", "Late again."],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  const text = page.locator("#page-container");
  const texts = async () => (await writer.texts(draft)).map(([, each]) => each).join("|");
  await text.getByText("Late again.").dblclick({ position: { x: 8, y: 8 } });
  await sees(page, "1 / 1");

  await press(page, "Control+k");
  await page.keyboard.type("bold");
  await press(page, "Enter");
  await text.locator("strong, b", { hasText: "Late" }).waitFor();
  expect(await page.evaluate(() => getSelection()?.toString())).toBe("Late");

  await press(page, "Control+k");
  await page.keyboard.type("nora");
  await page.getByRole("option", { name: "Search document for 'nora'" }).click();
  await sees(page, "1 of 3");
  const top = async (selector: string) => (await page.locator(selector).boundingBox())!;
  const panel = await top("#search-panel");
  await expect
    .poll(async () => (await top("#page-container .target")).y)
    .toBeGreaterThan(panel.y + panel.height);

  await press(page, "Control+r");
  await page.keyboard.type("Ines");
  await press(page, "Enter");
  await sees(page, "1 of 2");
  await press(page, "Shift+Enter");
  await sees(page, "Replaced 2 occurrences");
  await expect.poll(texts, patient).toBe("INT. INES'S HOUSE - NIGHT|Ines winds the clock.|INES|Late again.");
  await button(page.locator("#search-panel"), "Undo").click();
  await sees(page, "1 of 2");

  await press(page, "Escape", "Control+f");
  await page.keyboard.type("clock");
  await sees(page, "1 of 1");
  // In both fields Tab goes through the groups of results.
  await press(page, "F6");
  await tabTo(page, page.getByLabel("Replace with..."));
  await press(page, "F6");
  await tabTo(page, page.locator(".search-result"));
  await press(page, "Escape");
  await page.keyboard.type("watch");
  await expect.poll(texts, patient).toBe("INT. INES'S HOUSE - NIGHT|Nora winds the watch.|NORA|Late again.");

  await press(page, "Control+k");
  await page.keyboard.type("open snapshot");
  await press(page, "Enter");
  await page.getByPlaceholder("Search snapshots").waitFor();
  await press(page, "Backspace");
  await page.getByPlaceholder("Search commands...").waitFor();
  await press(page, "Escape");
  await page.keyboard.type(" face");
  await expect.poll(texts, patient).toContain("the watch face.");

  await press(page, "Control+f");
  await page.locator("#search-input:focus").waitFor();
  await button(page.locator("#navbar"), "Search").click();
  await page.locator("#search-panel").waitFor({ state: "detached" });
});

test("a hit far down in a long note comes into view", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":action", "Rain."]]);
  const note = newParagraph(":document/note", { title: { t: "Sea" } });
  const lines = Array.from({ length: 200 }, (_, line) =>
    newParagraph(":general", { content: { t: line === 150 ? "A whale." : `Wave ${line}.` } }),
  );
  await writer.edit(
    draft,
    [":insert-paragraphs-after", { path: notesPath, paragraphs: [note] }],
    [":insert-paragraphs-after", { path: childOrder(note.id), paragraphs: lines }],
  );
  const page = await writer.open(`/drafts/${draft}`);
  await sees(page, "Rain.");
  await press(page, "Control+f");
  await page.keyboard.type("whale");
  const hit = page.locator(`#note-contents #p${lines[150]!.id}`);
  await hit.waitFor(patient);
  await expect.poll(async () => (await hit.boundingBox())!.y).toBeLessThan(900);
});

test("hits are shown on the board and in the text, and all are replaced while a co-writer types", async () => {
  const writer = await Writer.signUp(product);
  const other = await Writer.signUp(product);
  const lines = Array.from({ length: 70 }, (_, line) => [":action", `Line ${line}.`] as const);
  const draft = await writer.newDraft([[":action", "First rain."], ...lines]);
  const beat = newParagraph(":outline/beat", { title: { t: "More rain" } });
  await writer.edit(draft, [
    ":insert-paragraphs-after",
    { path: beatsPath, paragraphs: [beat], "after-paragraph-id": null },
  ]);
  await writer.share(draft, other);
  const page = await writer.open(`/drafts/${draft}`);
  const coWriters = await other.open(`/drafts/${draft}`);
  await sees(page, "Line 1.");
  await press(page, "Control+f");
  await page.keyboard.type("rain");
  await sees(page, "1 of 2");
  await press(page, "ArrowUp");
  await page.locator("#board-page .target").waitFor();
  await press(page, "ArrowDown");
  await page.locator("#page-container .target").waitFor();
  expect(await page.locator("#page-container .target").isVisible()).toBe(true);

  await typeAtEndOf(coWriters, "Line 2.", " Rain");
  await sees(page, "1 of 3");
  await press(page, "Control+r");
  await page.keyboard.type("hail");
  await Promise.all([
    coWriters.keyboard.type(" falls on the roof.", { delay: 20 }),
    press(page, "Shift+Enter"),
  ]);
  await sees(page, "Replaced 3 occurrences");
  const texts = async () => (await writer.texts(draft)).map(([, each]) => each);
  await expect.poll(async () => (await texts())[3], patient).toBe("Line 2. Hail falls on the roof.");
  await button(page.locator("#search-panel"), "Undo").click();
  await expect.poll(async () => (await texts())[3], patient).toBe("Line 2. Rain falls on the roof.");
  expect((await texts())[0]).toBe("First rain.");
});
