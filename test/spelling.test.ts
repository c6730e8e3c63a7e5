/*
 * Drives one draft through the spellchecker in a browser: the context menu, a walk through the
 * marks by keys, and a second language. The steps build on each other, since each expected row of
 * marks is what the earlier corrections left. Both the page and the stored draft are read.
 */
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient, press, sees, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

let product: Product;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
});

test("a writer corrects a typo, walks through the others and adds a language", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([
    [":scene", "INT. HOUSE - NIGHT"],
    [":action", "The clock is beautifull. Das Mädchen sees Zorblat."],
    [":action", "Letters they"],
    [":character", "QWERTZA"],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  const marks = page.locator("#page-container .spelling");
  // The marks are joined in page order, so a surplus or a wrongly placed mark fails as well.
  const underlined = (words: string) =>
    expect.poll(async () => (await marks.allTextContents()).join(" "), patient).toBe(words);
  const choose = (name: string) => page.getByRole("menuitem", { name, exact: true }).click();
  await underlined("beautifull Das Mädchen Zorblat");

  await typeAtEndOf(page, "Letters they", " recieve");
  await page.locator("#page-container").getByText("INT. HOUSE").click();
  await marks.getByText("recieve").click({ button: "right" });
  await choose("receive");
  await page.keyboard.type(" today");
  await sees(page, "Letters they receive today");

  await marks.getByText("Zorblat").dblclick();
  await choose("Spellcheck document");
  const tour = page.getByRole("region", { name: "Spellcheck document" });
  await tour.getByText("beautiful", { exact: true }).waitFor();
  await press(page, "Enter");
  await tour.getByText("Das", { exact: true }).waitFor();
  // Nothing replaces Zorblat here, yet its mark goes and stays away after the reload.
  await press(page, "Tab", "Tab", "Control+Enter");
  await underlined("Das Mädchen");
  await press(page, "Escape");
  await expect.poll(async () => (await writer.texts(draft))[1]?.[1], patient).toContain("is beautiful. Das");
  await page.reload();
  await underlined("Das Mädchen");

  await press(page, "Control+k");
  await page.keyboard.type("new language");
  await press(page, "Enter");
  await page.getByRole("dialog").getByLabel("Language", { exact: true }).selectOption("de");
  await button(page, "Add").click();
  await button(page, "Redownload").waitFor(patient);
  // With German added, the English word gets the mark. Waiting for that first lets the next line
  // read the marks just once.
  await expect.poll(() => marks.allTextContents(), patient).toContain("beautiful");
  expect(await marks.allTextContents()).not.toContain("Mädchen");
  // The encoded slashes keep fetch from resolving the two dots itself, so the server gets the path
  // as written.
  for (const path of ["xx/index.dic", "de/package.json", "de/..%2Fimmutable%2Fpackage.json"])
    expect((await fetch(`${product.url}/dictionaries/${path}`)).status).toBe(404);
});
