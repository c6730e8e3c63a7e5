import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { lateCode, patient, press, sees } from "./gestures";
import { Writer } from "./writer";

let product: Product;
beforeAll(async () => {
  product = await startProduct();
});

test("writing drunk only adds, at the end, whatever was selected before", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([
    [":general", "First line."],
    [":general", "Last line."],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator("#page-container").getByText("Last line.").click(patient);
  await lateCode(page);
  await press(page, "Control+a", "Control+a", "Control+k");
  await page.keyboard.type("write drunk");
  await page.getByRole("option", { name: "Write drunk", exact: true }).click();
  await sees(page, "Keep writing...");
  await page.locator("[contenteditable=true]:focus", { hasText: "Last line." }).waitFor();
  await page.keyboard.type(" On we");
  await press(page, "Backspace", "ArrowUp", "Control+z", "Home");
  await page.keyboard.type(" go\nMore");
  await press(page, "Escape");
  await page.locator(".drunk-overlay").waitFor({ state: "detached" });
  await expect
    .poll(async () => (await writer.texts(draft)).map(([, text]) => text), patient)
    .toEqual(["First line.", "Last line. On we go", "More"]);
});

test("writing drunk goes on in the text, also from its blocks", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":general", "Last line."]]);
  const page = await writer.open(`/drafts/${draft}?view=board`);
  await lateCode(page);
  await press(page, "Control+k");
  await page.keyboard.type("write drunk");
  await page.getByRole("option", { name: "Write drunk", exact: true }).click();
  await page.locator("[contenteditable=true]:focus", { hasText: "Last line." }).waitFor(patient);
  await page.keyboard.type(" On we go");
  await expect.poll(() => writer.texts(draft), patient).toEqual([[":general", "Last line. On we go"]]);
});
