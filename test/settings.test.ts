import { beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { patient, press, sees, typeAtEndOf } from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

let product: Product;

beforeAll(async () => {
  product = await startProduct();
});

test("no key typed in the settings reaches the script, and closing them returns the caret", async () => {
  const ada = await Writer.signUp(product);
  const draft = await ada.newDraft([[":general", "Words"]]);
  const page = await ada.open(`/drafts/${draft}`);
  await typeAtEndOf(page, "Words", " one");
  await press(page, "Control+,");
  await page.getByRole("button", { name: "AI", exact: true }).click();
  await sees(page, "AI features");
  await press(page, "x", "Backspace", "Control+z", "Escape");
  await page.locator("#settings-modal").waitFor({ state: "detached" });
  await page.keyboard.type(" two");
  await expect.poll(() => ada.texts(draft), patient).toEqual([[":general", "Words one two"]]);
});
