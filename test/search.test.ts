import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient, press, sees } from "./gestures";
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
});
