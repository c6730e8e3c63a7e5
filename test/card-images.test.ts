import { newParagraph } from "@model/document/new-paragraph";
import { beatsPath } from "@model/outline/cards";
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, draggedPictures, patient, sees } from "./gestures";
import { Writer } from "./writer";

test("the files dropped on a card's gallery become its pictures, and none reaches the text", async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const writer = await Writer.signUp(product);
  const beat = newParagraph(":outline/beat", { title: { t: "Flood" }, "act-name": "Act 1" });
  const draft = await writer.newDraft([
    newParagraph(":scene", { content: { t: "ONE" }, "beat-id": beat.id }),
  ]);
  await writer.edit(draft, [":insert-paragraphs-after", { path: beatsPath, paragraphs: [beat] }]);
  const page = await writer.open(`/drafts/${draft}?view=board`);
  const card = page.getByRole("article", { name: "Flood" });
  await card.click();
  await button(card, "Open images").click();
  await sees(page, "No images yet");
  const dataTransfer = await draggedPictures(page, "a.png", "b.png");
  await page.getByText("No images yet").dispatchEvent("drop", { dataTransfer });
  await expect.poll(() => page.locator("#card-images img").count(), patient).toBe(2);
  await Promise.all([page.waitForEvent("filechooser"), page.getByText("Drop images here to upload").click()]);
  expect(await writer.texts(draft)).toEqual([[":scene", "ONE"]]);

  // A reader sees the picture, and nothing to add one with.
  const bea = await Writer.signUp(product, "Bea");
  await writer.share(draft, bea, "readonly");
  const seen = await bea.open(`/drafts/${draft}?view=board`);
  await seen.getByRole("article", { name: "Flood" }).click();
  await seen.getByRole("button", { name: "Open images" }).click();
  await expect.poll(() => seen.locator("#card-images img").count(), patient).toBe(2);
  expect(await seen.getByText("Drop images here to upload").count()).toBe(0);
});
