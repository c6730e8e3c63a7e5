import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient, sees, typeAtEndOf, writable } from "./gestures";
import { paragraphsOf, Writer } from "./writer";

const onePixel = Buffer.from("R0lGODlhAQABAIAAAP8AAAAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw==", "base64");

let isLateThere: boolean;
let letGo = () => {};
let site: Server;
let writer: Writer;
beforeAll(async () => {
  isLateThere = false;
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  site = createServer(({ url }, response) => {
    if (url === "/late.gif" && !isLateThere) response.writeHead(404).end();
    else if (url === "/held.gif") void held.then(() => response.end(onePixel));
    // Longer than keys wait for anything else.
    else setTimeout(() => response.end(onePixel), url === "/a.gif" ? 5000 : 0);
  });
  await once(site.listen(0, "127.0.0.1"), "listening");
  writer = await Writer.signUp(
    await startProduct({ environment: { REACHABLE_PRIVATE_ADDRESSES: "127.0.0.1" } }),
  );
});
afterAll(() => void site.close());

const home = () => `http://127.0.0.1:${(site.address() as AddressInfo).port}`;

const pasteHtml = (page: Page, plain: string, html: string) =>
  page.locator(".paragraph-text:focus").evaluate(
    (field, given) => {
      const clipboardData = new DataTransfer();
      for (const [type, text] of Object.entries(given)) clipboardData.setData(type, text);
      field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
    },
    { "text/html": html, "text/plain": plain },
  );

const pasteFile = (page: Page) =>
  page.locator(".paragraph-text:focus").evaluate(
    (field, bytes) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([new Uint8Array(bytes)], "a.gif", { type: "image/gif" }));
      field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
    },
    [...onePixel],
  );

/** What it gives lets them go. */
async function holdUploads(page: Page): Promise<() => void> {
  let arrive = () => {};
  const late = new Promise<void>((resolve) => (arrive = resolve));
  await page.route("/data", async (route) => {
    if (route.request().headers()["content-type"]?.startsWith("multipart")) await late;
    await route.continue();
  });
  return arrive;
}

test("pasted pictures are kept with the script; one that fails can be tried again or removed", async () => {
  const draft = await writer.newDraft([[":general", ""]]);
  const page = await writer.open(`/drafts/${draft}`);
  const expectSaved = (...lines: readonly string[]) =>
    expect
      .poll(
        async () =>
          paragraphsOf(await writer.document(draft)).map((each) =>
            each.kind !== ":image" ? each.content?.t : each["image-id"] ? "picture" : "failed",
          ),
        patient,
      )
      .toEqual(lines);
  await page.locator("[data-text-of]").first().click();
  await page.keyboard.type("One");
  await expectSaved("One");

  const html = `<img src="${home()}/a.gif"><p>Two</p><img src="${home()}/late.gif"><p>Three</p>`;
  await pasteHtml(page, "Two\nThree", html);
  await page.keyboard.type("!");
  await expectSaved("One", "picture", "Two", "failed", "Three!");
  const pictures = page.locator(".paragraph-image");
  await expect
    .poll(() => pictures.locator("img").evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBe(1);

  isLateThere = true;
  await page.getByRole("button", { name: "Click here to try again" }).click();
  await expectSaved("One", "picture", "Two", "picture", "Three!");

  await pictures.first().hover();
  await pictures.first().getByRole("button", { name: "Remove image" }).click();
  await page.keyboard.type("?");
  await expectSaved("One?", "Two", "picture", "Three!");
});

test("a picture that a word processor only names keeps its place, and can be chosen there", async () => {
  const draft = await writer.newDraft([[":general", ""]]);
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator("[data-text-of]").first().click();
  const html = '<p>One</p><p><img src="file:///C:/Users/ann/image001.png" alt="Sky"></p><p>Two</p>';
  await pasteHtml(page, "One\n\nTwo", html);
  const choose = page.locator(".image-failed").getByText("Click here to choose an image");
  await choose.waitFor();
  expect(await page.getByText("Click here to try again").count()).toBe(0);
  const stored = async () => paragraphsOf(await writer.document(draft));
  await expect
    .poll(async () => (await stored()).map(({ content }) => content?.t), patient)
    .toEqual(["One", "Sky", "Two"]);
  expect(JSON.stringify(await stored())).not.toContain("file:");
  const chosen = page.waitForEvent("filechooser");
  await choose.click();
  await (await chosen).setFiles({ name: "sky.gif", mimeType: "image/gif", buffer: onePixel });
  await expect.poll(async () => Boolean((await stored())[1]?.["image-id"]), patient).toBe(true);

  await page.locator("[data-text-of]", { hasText: "Two" }).click();
  await page.keyboard.press("End");
  await pasteHtml(page, "Three", '<img src="file:///C:/a.png"><p>Three</p>');
  await page.locator(".image-failed").hover();
  await page.locator(".image-failed").getByRole("button", { name: "Remove image" }).click();
  await expect
    .poll(async () => (await stored()).map(({ content }) => content?.t), patient)
    .toEqual(["One", "Sky", "Two", "Three"]);
});

test("a picture that is copied with its caption alone comes in with it", async () => {
  const draft = await writer.newDraft([[":general", "One"]]);
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator("[data-text-of]").first().click();
  await page.keyboard.press("End");
  // The page cuts off the sides of a square picture.
  const picture = `<img src="${home()}/b.gif" alt="A bird" width="40" height="80">`;
  await pasteHtml(page, "A gull", `<figure>${picture}<figcaption>A gull</figcaption></figure>`);
  await expect
    .poll(async () => {
      const all = paragraphsOf(await writer.document(draft));
      return all.map((each) => [each.kind, each.content?.t, each["image-id"] && each["dims-px"]]);
    }, patient)
    .toEqual([
      [":general", "One", undefined],
      [":image", "A gull", [40, 40]],
    ]);
});

test("who no longer waits for a picture writes on, and it comes in later", async () => {
  const draft = await writer.newDraft([
    [":general", "One"],
    [":general", "Two"],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  await writable(page);
  const arrive = await holdUploads(page);
  await typeAtEndOf(page, "Two", "");
  await pasteFile(page);
  await page.getByText("Adding image").waitFor();
  await page.keyboard.type(" and");
  await button(page, "Close").click();
  await page.keyboard.type(" a ha");
  arrive();
  await page.locator(".paragraph-image").waitFor(patient);
  await page.keyboard.type("lf");
  await expect
    .poll(() => writer.texts(draft), patient)
    .toEqual([
      [":general", "One"],
      [":general", "Two and a half"],
      [":image", ""],
      [":general", ""],
    ]);
});

test("a footnote takes the line that is copied with a picture", async () => {
  const draft = await writer.newDraft([[":general", "One"]]);
  const page = await writer.open(`/drafts/${draft}`);
  await typeAtEndOf(page, "One", "");
  await button(page, "Insert footnote").click(patient);
  await page.locator(".notes-picker input:focus").waitFor();
  await page.keyboard.type("Of \n");
  await page.locator("#page-container .footnote").click(patient);
  await button(page.locator(".format-bar.is-floating"), "Of").click(patient);
  await page.locator(".footnote-row [contenteditable=true]:focus").waitFor(patient);
  await page.keyboard.press("End");
  await pasteHtml(page, " gulls", `<img src="${home()}/b.gif"><p>gulls</p>`);
  await sees(page, "Of gulls");
});

test("a picture or a paste whose writer has gone on to another draft waits to be taken back to its own", async () => {
  const [other, draft] = [
    await writer.newDraft([[":general", "Gulls"]]),
    await writer.newDraft([[":general", "Waves"]]),
  ];
  const page = await writer.open(`/drafts/${other}`);
  await writable(page);
  await page.getByRole("button", { name: "Go to Desk" }).click();
  await page.getByText("Untitled", { exact: true }).first().click(patient);
  await page.waitForURL(`/drafts/${draft}`);
  await writable(page);
  const arrive = await holdUploads(page);
  await page.locator("[data-text-of]", { hasText: "Waves" }).click();
  await pasteFile(page);
  await page.getByText("Adding image").waitFor();
  await page.evaluate(() => history.go(-2));
  await page.waitForURL(`/drafts/${other}`);
  await writable(page);
  arrive();
  await page.getByRole("button", { name: "Open", exact: true }).click(patient);
  await expect
    .poll(async () => (await writer.texts(draft)).map(([kind]) => kind), patient)
    .toContain(":image");

  // So does a pasted text that waits for its pictures.
  await writable(page);
  await page.locator("[data-text-of]", { hasText: "Waves" }).click();
  await page.keyboard.press("End");
  await pasteHtml(page, "Rain\nWind", `<p>Rain</p><p>Wind</p><img src="${home()}/held.gif">`);
  await page.getByText("Uploading 1 image...").waitFor();
  await page.goBack();
  await page.waitForURL(`/drafts/${other}`);
  letGo();
  await page.getByRole("button", { name: "Open", exact: true }).waitFor(patient);
  await page.goForward();
  await page.locator("[data-text-of]", { hasText: "Rain" }).waitFor(patient);
  expect(await writer.texts(other)).toEqual([[":general", "Gulls"]]);
});

test("the box for a picture comes above the toolbar that opens it, also in the last line", async () => {
  const lines = Array.from({ length: 40 }, (_, at) => [":general", `Line ${at}.`] as const);
  const draft = await writer.newDraft(lines);
  const page = await writer.open(`/drafts/${draft}`);
  await writable(page);
  await page.locator("[data-text-of]").first().click();
  await page.keyboard.press("Control+End");
  await page.locator("[contenteditable=true]:focus", { hasText: "Line 39." }).waitFor();
  const tool = button(page, "Add Image");
  await tool.click();
  const upload = button(page, "Upload image...");
  await expect
    .poll(async () => {
      const [box, bar] = await Promise.all([
        page.locator(".image-drop-box").boundingBox(),
        tool.boundingBox(),
      ]);
      return box && bar && box.y + box.height < bar.y;
    }, patient)
    .toBe(true);
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), upload.click()]);
  await chooser.setFiles({ name: "a.gif", mimeType: "image/gif", buffer: onePixel });
  await expect.poll(async () => (await writer.texts(draft)).at(-2), patient).toEqual([":image", ""]);
});
