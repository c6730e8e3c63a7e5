import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, lateCode, patient, press } from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

let product: Product;
let admin: Writer;

beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
  writeFileSync(join(product.dataDir, "deployment.json"), JSON.stringify({ staff: ["root@example.com"] }));
  await product.restart();
  admin = await Writer.signUp(product, "Root");
});

async function openTools(draft: string): Promise<Page> {
  const page = await admin.open(`/drafts/${draft}`);
  await lateCode(page);
  await page.locator("#sidebar-right-btn").click();
  await page.getByRole("tab", { name: "Dev", exact: true }).click();
  await page.getByRole("heading", { name: "Dev Tools" }).waitFor(patient);
  return page;
}

async function run(page: Page, label: string): Promise<void> {
  await button(page, label).click();
  await button(page, "Go on").click();
}

test("random edits over a line that breaks end with the same text at the service and a second window", async () => {
  const draft = await admin.newDraft([
    [":scene", "INT. HIDE"],
    [":action", "The heron waits."],
  ]);
  const second = await admin.open(`/drafts/${draft}`);
  const page = await openTools(draft);
  await run(page, "Gen Ops");
  await page.getByText("The first paragraph is equal.").waitFor(patient);
  const [[, text]] = (await admin.texts(draft)) as [[string, string]];
  const first = second.locator("[data-paragraph-id]").filter({ hasNotText: "Untitled" }).first();
  await expect.poll(() => first.locator(".paragraph-text").textContent(), patient).toBe(text);
});

test("a cleaned text stays bold and comes back with one undo, and a refused edit costs no word", async () => {
  const content = { t: "two\u00a0words", ms: [{ start: 0, end: 9, marks: { b: true as const } }] };
  const draft = await admin.newDraft([newParagraph(":action", { content })]);
  const stored = async () => {
    const { paragraphs, "paragraph-order": order } = await admin.document(draft);
    return lookup(paragraphs, order[0]!)?.content;
  };
  const page = await openTools(draft);
  await button(page, "Debug p-lines").click();
  await page.locator(".line-debug", { hasText: "two" }).waitFor(patient);
  await button(page, "Debug p-lines").click();
  await run(page, "Fix nbsps;s");
  await expect.poll(stored, patient).toEqual({ ...content, t: "two words" });
  await page.getByText("two words").first().click();
  await press(page, "Control+z");
  await expect.poll(stored, patient).toEqual(content);

  const again = await openTools(draft);
  const file = again.waitForEvent("download");
  await button(again, "Download State").click();
  const saved = readFileSync(await (await file).path(), "utf8");
  expect(saved).toContain("paragraph-order");
  expect(saved).not.toContain(admin.client.authToken!);
  await run(again, "Test sync recovery");
  await again.getByText("Could not auto-resolve conflict").waitFor(patient);
  await again.getByText("two\u00a0words").first().waitFor(patient);
  expect(await stored()).toEqual(content);
});

test("nobody else has the tools, or gets an answer to them", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":action", "Mine"]]);
  const page = await writer.open(`/drafts/${draft}`);
  await lateCode(page);
  await page.locator("#sidebar-right-btn").click();
  await page.getByRole("tab", { name: "Stash" }).waitFor(patient);
  expect(await page.getByRole("tab", { name: "Dev", exact: true }).count()).toBe(0);
  const pad = await admin.open("/admin/compare");
  await button(pad, "Show diff").waitFor(patient);
  await (await writer.open("/admin/compare")).locator(".desk-account").waitFor(patient);
  const check = { "draft-id": draft, text: "Mine" };
  expect((await writer.client.mutate(":dev/check-text", check)).status).toBe(422);
  expect((await writer.client.mutate(":dev/crash-server")).status).toBe(422);
  expect((await admin.client.mutate(":dev/check-text", check)).status).toBe(404);
});
