import { newParagraph } from "@model/document/new-paragraph";
import { beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { patient, press, sees, typeAtEndOf } from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

let product: Product;
let ada: Writer;

beforeAll(async () => {
  product = await startProduct();
  ada = await Writer.signUp(product, "Ada");
});

const saved = (draft: string) =>
  expect.poll(async () => (await ada.texts(draft)).map(([, text]) => text), patient);

test("two writers type at once, through a crash of the service", async () => {
  const bob = await Writer.signUp(product, "Bob");
  const draft = await ada.newDraft([
    [":general", "Upper"],
    [":general", "Lower"],
  ]);
  await ada.share(draft, bob);
  const [first, second] = await Promise.all([ada.open(`/drafts/${draft}`), bob.open(`/drafts/${draft}`)]);
  await Promise.all([typeAtEndOf(first, "Upper", " one two"), typeAtEndOf(second, "Lower", " three four")]);
  await product.kill();
  await Promise.all([first.keyboard.type(" offline"), second.keyboard.type(" as well")]);
  await product.restart();
  await saved(draft).toEqual(["Upper one two offline", "Lower three four as well"]);
  await Promise.all([sees(first, "Lower three four as well"), sees(second, "Upper one two offline")]);
});

test.each(["while the service is down", "on a line that only looks open", "on a sound line"])(
  "a tab that is closed in the middle of a word %s loses and doubles nothing",
  async (when) => {
    const draft = await ada.newDraft([[":general", "Start"]]);
    const page = await ada.open(`/drafts/${draft}`);
    await typeAtEndOf(page, "Start", " of");
    await saved(draft).toEqual(["Start of"]);
    if (when.includes("down")) await product.kill();
    if (when.includes("looks"))
      await page.evaluate(() => void Object.assign(WebSocket.prototype, { send() {} }));
    await page.keyboard.type(" a wo");
    const next = await page.context().newPage();
    await page.close({ runBeforeUnload: true });
    await expect.poll(() => page.isClosed(), patient).toBe(true);
    if (when.includes("down")) await product.restart();
    await next.goto(`/drafts/${draft}`);
    await sees(next, "Start of a wo");
    await typeAtEndOf(next, "Start of a wo", "rd");
    await saved(draft).toEqual(["Start of a word"]);
  },
);

test.each(["between two words", "between a key and its letter"])(
  "whoever writes in a line that somebody deletes %s goes on in it",
  async (when) => {
    const line = newParagraph(":general", { content: { t: "Waves" } });
    const draft = await ada.newDraft([[":heading-1", "Sea"], line, [":heading-1", "Shore"]]);
    const page = await ada.open(`/drafts/${draft}`);
    await typeAtEndOf(page, "Waves", " roll", "#page-container");
    await saved(draft).toEqual(["Sea", "Waves roll", "Shore"]);
    const keys = await page.context().newCDPSession(page);
    const key = { key: ".", code: "Period", windowsVirtualKeyCode: 190 };
    const isDown = when.includes("letter");
    if (isDown) await keys.send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...key });
    await ada.edit(draft, [":remove-paragraphs-after", { paragraphs: [line] }]);
    await page.locator("#page-container").getByText("Waves").waitFor({ state: "detached" });
    if (isDown) await keys.send("Input.dispatchKeyEvent", { type: "char", key: ".", text: "." });
    await page.keyboard.type(" And on.");
    await saved(draft).toEqual(["Sea", isDown ? "Waves roll. And on." : "Waves roll And on.", "Shore"]);
  },
);

test("whoever is writing while somebody resets the script learns why and where the text is, and nothing goes into the new one", async () => {
  const bob = await Writer.signUp(product, "Bob");
  const draft = await ada.newDraft([[":general", "Waves"]]);
  await ada.share(draft, bob);
  const start = await ada.snapshot(draft);
  const page = await ada.open(`/drafts/${draft}`);
  await typeAtEndOf(page, "Waves", " roll", "#page-container");
  await saved(draft).toEqual(["Waves roll"]);
  const reset = { "draft-id": draft, "snapshot-id": start, description: "Before" };
  expect((await bob.client.mutate(":revert-mode/reset", reset)).status).toBe(200);
  await page.locator("#page-container").getByText("Waves", { exact: true }).waitFor(patient);
  await page.keyboard.type(" on and on");
  await sees(page, "“on and on”");
  await sees(page, "Bob has reset the document.");
  await saved(draft).toEqual(["Waves"]);
  await page.locator(".notice-toast", { hasText: "“Before”" }).getByText("Open").click(patient);
  await page.locator("#page-container").getByText("Waves roll").waitFor(patient);
});

test("whoever types into a search goes on there when somebody divides the line that has their caret", async () => {
  const line = newParagraph(":general", { content: { t: "Waves roll" } });
  const draft = await ada.newDraft([line]);
  const page = await ada.open(`/drafts/${draft}`);
  await page.getByRole("tab", { name: "Notes" }).click(patient);
  await typeAtEndOf(page, "Waves", "", "#page-container");
  const search = page.locator("#notes-list-search");
  await search.click();
  await page.keyboard.type("Ti");
  const paragraph = newParagraph(":general", { content: { t: "roll" } });
  await ada.edit(draft, [":split", { "paragraph-id": line.id, paragraph, deletion: [{ p: 6, d: "roll" }] }]);
  await page.locator("#page-container [contenteditable=true]", { hasText: "roll" }).waitFor(patient);
  await page.keyboard.type("des");
  await expect.poll(() => search.inputValue()).toBe("Tides");
  await saved(draft).toEqual(["Waves ", "roll"]);
});

test("whoever has searched goes on where their selection ended, also when somebody deletes that line", async () => {
  const lines = ["Low", "High"].map((t) => newParagraph(":general", { content: { t } }));
  const draft = await ada.newDraft(lines);
  const page = await ada.open(`/drafts/${draft}`);
  await typeAtEndOf(page, "Low", "", "#page-container");
  await press(page, "Home", "Shift+ArrowDown", "Control+f");
  await page.locator("#search-input:focus").waitFor(patient);
  await page.keyboard.type("zz");
  const [after, line] = lines;
  await ada.edit(draft, [
    ":remove-paragraphs-after",
    { paragraphs: [line!], "after-paragraph-id": after!.id },
  ]);
  await page
    .locator("#page-container")
    .getByText("High")
    .waitFor({ state: "detached", ...patient });
  await press(page, "Escape");
  await page.keyboard.type("On.");
  await saved(draft).toEqual(["Low", "On."]);
});

test("whoever has written a comment goes on at their word, also when somebody writes before it", async () => {
  const line = newParagraph(":general", { content: { t: "High" } });
  const draft = await ada.newDraft([line]);
  const page = await ada.open(`/drafts/${draft}`);
  await typeAtEndOf(page, "High", "", "#page-container");
  await press(page, "Control+Alt+m");
  await page.keyboard.type("Why?");
  await ada.edit(draft, [":change-content", { "paragraph-id": line.id, change: [{ p: 0, i: "Very " }] }]);
  await page.locator("#page-container").getByText("Very High").waitFor(patient);
  await press(page, "Control+Enter");
  await page.keyboard.type(" tide");
  await saved(draft).toEqual(["Very High tide"]);
});

test("words that were unsent when the login ended are there after the next one", async () => {
  const cleo = await Writer.signUp(product, "Cleo");
  const draft = await cleo.newDraft([[":general", "Start"]]);
  const page = await cleo.open(`/drafts/${draft}`);
  await typeAtEndOf(page, "Start", "");
  await page.evaluate(() => {
    const { send } = WebSocket.prototype;
    // Only messages are lost: a new line has to learn that the login has ended.
    WebSocket.prototype.send = function (data) {
      if (!String(data).startsWith("42")) send.call(this, data);
    };
  });
  await page.keyboard.type(" unsent");
  // The rest of the sentence doesn't go into the login.
  await Promise.all([cleo.client.post("/logout"), page.keyboard.type(", which goes on", { delay: 200 })]);
  await page.getByLabel("Password").waitFor(patient);
  expect(await page.getByLabel("Email").inputValue()).toBe("");
  await page.reload();
  await page.getByLabel("Email").fill("cleo@example.com");
  await page.getByLabel("Password").fill("Cleo-secret");
  await page.keyboard.press("Enter");
  await page.waitForURL(/desk/, patient);
  await page.goto(`/drafts/${draft}`);
  await sees(page, "Start unsent");
});

test("two tabs of one writer stay in the draft, and a disk that a third keeps busy stops neither", async () => {
  const draft = await ada.newDraft([
    [":general", "Upper"],
    [":general", "Lower"],
  ]);
  const first = await ada.open(`/drafts/${draft}`);
  await typeAtEndOf(first, "Upper", " one");
  const second = await first.context().newPage();
  await second.goto(`/drafts/${draft}`);
  await typeAtEndOf(second, "Lower", " two");
  const third = await first.context().newPage();
  await third.goto("/desk");
  await third.evaluate(
    () =>
      new Promise<void>((resolve) => {
        indexedDB.open("KestraneProDB").onsuccess = ({ target }) => {
          // Safe: the request's own event.
          const database = (target as IDBOpenDBRequest).result;
          const store = database.transaction(["wip", "ops-buffers"], "readwrite").objectStore("wip");
          const goOn = () => {
            store.get("none").onsuccess = goOn;
            resolve();
          };
          goOn();
        };
      }),
  );
  await second.reload();
  await sees(second, "Looking for unsent changes");
  await first.keyboard.type(" three");
  await third.close();
  await typeAtEndOf(second, "Lower two", " four");
  await first.keyboard.type(" five");
  await saved(draft).toEqual(["Upper one three five", "Lower two four"]);
  await Promise.all([sees(first, "Lower two four"), sees(second, "Upper one three five")]);
});
