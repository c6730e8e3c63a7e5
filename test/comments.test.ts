import type { Locator, Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient, press, sees } from "./gestures";
import { Writer } from "./writer";

const SENTENCE = "She opens the red door and waits.";

const card = (page: Page) => page.locator(".comment-card");
const input = (within: Page | Locator) => within.locator(".comment-composer [contenteditable=true]");
const item = (page: Page, text: string) => page.locator(".comment-list-item", { hasText: text });
const showTab = (page: Page) => page.getByRole("tab", { name: "Comments" }).click(patient);

/** Each paragraph with marked words, and these in brackets. */
const marks = (page: Page) =>
  expect.poll(
    () =>
      page.locator(".page .paragraph-text:has(.comment)").evaluateAll((boxes) =>
        boxes.map((box) => {
          const copy = box.cloneNode(true) as Element;
          for (const mark of copy.querySelectorAll(".comment")) mark.textContent = `[${mark.textContent}]`;
          return copy.textContent.replaceAll("][", "");
        }),
      ),
    patient,
  );

/** Selects by keys in the paragraph that holds `text`. */
async function select(page: Page, text: string, from: number, length = 0): Promise<void> {
  await page
    .locator(".page .paragraph-text", { hasText: text })
    .first()
    .click({ position: { x: 1, y: 8 } });
  await page.locator(".page [contenteditable=true]:focus", { hasText: text }).waitFor(patient);
  await press(page, "Home", ...Array(from).fill("ArrowRight"), ...Array(length).fill("Shift+ArrowRight"));
}

async function write(page: Page, text: string): Promise<void> {
  await input(page).and(page.locator(":focus")).waitFor(patient);
  await page.keyboard.type(text);
}

describe.each(["kestrane", "plumetta"] as const)("in %s", (flavour) => {
  const kind = flavour === "kestrane" ? ":action" : ":general";
  let product: Product;
  let ada: Writer;
  let bob: Writer;

  beforeAll(async () => {
    product = await startProduct({ flavour });
    [ada, bob] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Bob")];
  });

  async function together(role: string, bobsWindow = {}) {
    const draft = await ada.newDraft([
      [kind, "Night."],
      [kind, SENTENCE],
      [kind, "A red door. "],
    ]);
    await ada.share(draft, bob, role);
    const [first, second] = await Promise.all([
      ada.open(`/drafts/${draft}`),
      bob.open(`/drafts/${draft}`, bobsWindow),
    ]);
    await Promise.all([showTab(first), sees(second, SENTENCE)]);
    await sees(first, "No comments so far.");
    return { draft, first, second };
  }

  test("two writers comment, mention, tag, react and resolve, and the comment stays on its words", async () => {
    const { draft, first, second } = await together("author");
    await showTab(second);
    await select(first, SENTENCE, 14, 8);
    await press(first, "Control+Alt+m");
    await write(first, "Why red, @Bo");
    await press(first, "Enter");
    await first.keyboard.type(" look #Props");
    await press(first, "Enter");
    await card(first).locator(".tag", { hasText: "#Props" }).waitFor(patient);
    await press(first, "Control+Enter");
    await item(second, "Why red, @Bob look #Props").waitFor(patient);
    await marks(second).toEqual(["She opens the [red door] and waits."]);
    expect((await ada.texts(draft))[1]![1]).toBe(SENTENCE);

    await second.locator(".page .comment").first().click();
    await input(second).click();
    await item(first, "Why red").click();
    // It goes by itself some seconds after the last letter.
    await Promise.all([
      card(first).getByText("Bob is typing...").waitFor(patient),
      write(second, "<img src=x onerror=alert(1)> #Water"),
    ]);
    // The reply goes before the service has made its new tag.
    await press(second, "Enter", "Control+Enter");
    await card(first).getByText("#Water").waitFor(patient);
    await card(first).locator(".comment-item").hover(patient);
    await button(card(first).locator(".comment-item"), "Add reaction").click();
    await button(first, "💯").click();
    await button(card(second), "💯 1").waitFor(patient);
    await press(first, "Escape");
    await press(second, "Escape");

    await select(second, SENTENCE, 18);
    await press(second, "Enter");
    await marks(first).toEqual(["She opens the [red ]", "[door] and waits."]);
    await press(second, "Control+z");
    await marks(first).toEqual(["She opens the [red door] and waits."]);
    await select(second, SENTENCE, 10, 12);
    await press(second, "Control+x");
    await marks(first).toEqual([]);
    await select(second, "A red door.", 12);
    await press(second, "Control+v");
    await marks(second).toEqual(["A red door. the [red door]"]);

    await first.context().grantPermissions(["clipboard-read", "clipboard-write"]);
    await item(first, "Why red").hover();
    await button(item(first, "Why red"), "More").click();
    await first.getByText("Copy link to comment").click();
    await sees(first, "Copied to clipboard");
    await first.goto(await first.evaluate(() => navigator.clipboard.readText()));
    await card(first).getByText("onerror").waitFor(patient);
    await marks(first).toEqual(["A red door. the [red door]"]);
    await button(card(first), "Resolve").click();
    await sees(second, "Hidden comments: 1");
  });

  test.runIf(flavour === "kestrane")(
    "a comment sent offline arrives once, and a reader can only read it",
    async () => {
      const { first, second } = await together("readonly");
      await select(first, SENTENCE, 14, 8);
      await press(first, "Control+Alt+m");
      await write(first, "Either/or / take /it/ #3");
      await press(first, "Escape");
      await write(first, " @ noon");
      // What is typed after a slash goes through the picker.
      await expect.poll(() => input(first).textContent()).toBe("Either/or / take /it/ #3 @ noon");
      await product.kill();
      await button(card(first), "Send").click();
      await item(first, "Either/or").waitFor(patient);
      await first.goto("about:blank");
      await product.restart();
      await first.goBack();

      await showTab(second);
      await item(second, "Either/or / take /it/ #3 @ noon").click(patient);
      await marks(second).toEqual(["She opens the [red door] and waits."]);
      await card(second).hover();
      expect(await second.locator(".comment-list-item").count()).toBe(1);
      expect(await card(second).locator(".comment-composer").count()).toBe(0);
      for (const name of ["Resolve", "Add reaction", "Add a global comment"])
        expect(await button(second, name).count(), name).toBe(0);
    },
  );

  test.runIf(flavour === "kestrane")("an open comment doesn't cover the next one", async () => {
    const draft = await ada.newDraft([
      [kind, "Night."],
      [kind, "Rain."],
    ]);
    const page = await ada.open(`/drafts/${draft}`, { viewport: { width: 1600, height: 900 } });
    await showTab(page);
    for (const text of ["Night.", "Rain."]) {
      await select(page, text, 0, 4);
      await press(page, "Control+Alt+m");
      await write(page, `Why? ${text}`);
      await press(page, "Control+Enter");
    }
    await item(page, "Why? Night.").click(patient);
    await card(page).getByText("Why? Night.").waitFor(patient);
    await page.locator(".comment-preview").click(patient);
    await card(page).getByText("Why? Rain.").waitFor(patient);
  });

  test.runIf(flavour === "plumetta")("who drops an unsent comment writes on at the caret", async () => {
    const { first } = await together("author");
    await select(first, SENTENCE, 4);
    await press(first, "Control+Alt+m");
    await write(first, "Who?");
    await press(first, "Escape");
    await button(first, "Discard").waitFor(patient);
    await first.keyboard.type(" And why.  I"); // Whoever doesn't look at the question answers nothing.
    await button(first, "Discard").click(patient);
    await first.keyboard.type("slowly ");
    await sees(first, "She slowly opens the red door and waits.");
  });

  test.runIf(flavour === "kestrane")(
    "a comment that is read over the text doesn't cover what its reader writes elsewhere",
    async () => {
      const lines = Array.from({ length: 60 }, (_, index) => [kind, `Line ${index}.`] as const);
      const draft = await ada.newDraft([[kind, SENTENCE], ...lines]);
      const page = await ada.open(`/drafts/${draft}`, { viewport: { width: 1100, height: 800 } });
      const isInView = () => expect.poll(async () => ((await card(page).boundingBox())?.y ?? 0) > 0, patient);
      await showTab(page);
      await select(page, SENTENCE, 14, 8);
      await press(page, "Control+Alt+m");
      await write(page, "Why red?");
      await press(page, "Control+Enter");
      await select(page, "Line 40.", 8);
      await item(page, "Why red?").click();
      await isInView().toBe(true);
      // What is typed next is the reply.
      await page.keyboard.type("Blood");
      await expect.poll(() => input(page).textContent()).toBe("Blood");
      await page.locator("#page-container").hover({ position: { x: 20, y: 400 } });
      await page.mouse.wheel(0, 800);
      await select(page, "Line 40.", 8);
      await page.keyboard.type(" On.");
      await isInView().toBe(false);
      await expect.poll(async () => (await ada.texts(draft))[41]?.[1], patient).toBe("Line 40. On.");
      await page.locator("#page-container").hover();
      await page.mouse.wheel(0, -5000);
      await isInView().toBe(true);
      await input(page).click();
      await page.mouse.move(700, 700);
      await page.mouse.wheel(0, 5000);
      await write(page, ".");
      await isInView().toBe(true);
      await expect.poll(() => input(page).textContent()).toContain("Blood.");
      await button(page, "Production menu").click();
      await page.getByRole("menu").waitFor();
      await press(page, "Escape");
      await page.getByRole("menu").waitFor({ state: "detached" });
      expect(await card(page).count()).toBe(1);
    },
  );

  test("the rest of a reply whose thread goes comes back to its writer, and not into the text", async () => {
    const { draft, first, second } = await together("author");
    const before = await ada.texts(draft);
    await select(first, SENTENCE, 14, 8);
    await press(first, "Control+Alt+m");
    await write(first, "Why red?");
    await press(first, "Control+Enter");
    await select(second, SENTENCE, 4);
    await showTab(second);
    await item(second, "Why red?").click(patient);
    await write(second, "Because");
    await item(first, "Why red?").click();
    await button(card(first), "More").click();
    await first.getByRole("menuitem", { name: "Delete" }).click();
    await button(first, "Delete").click();
    while (await card(second).count()) await second.keyboard.type("x", { delay: 50 });
    await second.keyboard.type(" of blood");
    await press(second, "Control+Enter");
    await second.getByText(/of blood”/).waitFor(patient);
    expect(await ada.texts(draft)).toEqual(before);
  });

  test("a commenter on a phone replies and chats", async () => {
    const phone = { viewport: { width: 390, height: 760 }, hasTouch: true, isMobile: true };
    const { first, second } = await together("comment", phone);
    await button(second, "Comments").click();
    await second.getByText(SENTENCE).dblclick({ position: { x: 8, y: 8 } });
    await write(second, "Who?");
    await button(second, "Send").click();
    await marks(first).toEqual(["[She] opens the red door and waits."]);
    await button(second, "Open comment").click();
    await input(second).click();
    await write(second, "Nora?");
    await button(card(second), "Close").click();
    await sees(second, "You have an unsent comment. Do you want to send it?");
    await button(second.getByRole("dialog").or(second.getByRole("alertdialog")), "Send").click();
    await item(first, "Replies: 1 • 1 New").waitFor(patient);

    await button(second, "Open chat").click();
    await button(second, "Close").click();
    await button(second, "Open chat").click();
    await item(first, "Chat started by Bob").click(patient);
    await write(second, "Hello\n");
    await first.locator(".chat-message").hover(patient);
    await button(first, "Quote").click();
    await write(first, "Good evening\n");
    await second
      .locator(".chat-message", { hasText: "Good evening" })
      .locator(".chat-quote", { hasText: "Hello" })
      .waitFor(patient);
    // Nothing to scroll to covers the newest message.
    expect(await second.locator(".chat-to-bottom").count()).toBe(0);
    expect(await item(first, "Chat").count()).toBe(1);
  });

  test.runIf(flavour === "plumetta")(
    "a comment that never left the window arrives once after a reload",
    async () => {
      const { first, second } = await together("comment");
      await select(second, SENTENCE, 4, 5);
      await second.evaluate(() => void Object.assign(WebSocket.prototype, { send() {} }));
      await press(second, "x", "Control+Alt+m");
      await write(second, "Kept");
      await press(second, "Control+Enter");
      await card(second).waitFor({ state: "detached" });
      await second.reload();
      await marks(first).toEqual(["She [opens] the red door and waits."]);
      await second.reload();
      await showTab(second);
      await button(item(second, "Kept"), "Open comment").click(patient);
      expect(await item(second, "Kept").count()).toBe(1);

      await card(second).getByRole("combobox", { name: "Visibility" }).click();
      await second.getByRole("option", { name: "Private" }).click();
      await sees(first, "No comments so far.");
      await press(first, "Control+m");
      await write(first, "About all of it");
      await press(first, "Control+Enter");
      await item(second, "About all of it").click(patient);
      await card(second).getByText("About all of it").waitFor();
    },
  );
});
