/*
 * Plays reviews of a script through browser pages, from the side of the one who asks and of the
 * one who reads. Setup that needs no page goes through the service client, and mails are read from
 * the product's data directory. The tests share one running product and the accounts of Ada and
 * Bob, so mailboxes and settings carry over from test to test, while each test makes a draft of
 * its own. Controls that should be absent are counted after a wait for something that shows the
 * page is ready.
 */
import { randomUUID } from "node:crypto";
import { newParagraph } from "@model/document/new-paragraph";
import { beatsPath } from "@model/outline/cards";
import { mailsTo, thenOf } from "@service/test-client";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { atRest, button, lateCode, patient, press, sees } from "./gestures";
import { Writer } from "./writer";

const SENTENCE = "She opens the red door and waits.";

let product: Product;
let ada: Writer;
let bob: Writer;

beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane", environment: { NOTIFICATION_MAIL_SECONDS: "0" } });
  [ada, bob] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Bob")];
});

const bell = (page: Page) => button(page, "Notifications");
const tools = (page: Page) => page.getByRole("dialog", { name: "Review tools" });
/**
 * The text is matched as a part of the paragraph, so "Thunder" finds the one that reads "Rain.
 * Thunder."; taking the first match keeps a click from failing when several fit.
 */
const line = (page: Page, text: string) => page.locator(".page .paragraph-text", { hasText: text }).first();

/** The requests of a page that the service has turned down. */
function refusalsOf(page: Page): string[] {
  // The caller gets this array while it is still empty and the listener fills it later, so it has
  // to be read at the end of a test.
  const refusals: string[] = [];
  page.on("response", (answer) => {
    if (answer.status() >= 400)
      refusals.push(`${answer.status()} ${answer.request().postData() ?? answer.url()}`);
  });
  return refusals;
}

/**
 * Finishes a sign-up that a form has begun. The mailbox is looked up once, without polling, so the
 * message on the page is awaited first. The name in lower case must equal the part before the @ in
 * the address typed into the form. With no mail the pattern finds nothing and the test fails here.
 */
async function welcome(page: Page, name: string): Promise<void> {
  await sees(page, "Look in the terminal");
  const [mail = ""] = mailsTo(product.dataDir, `${name.toLowerCase()}@example.com`);
  await page.goto(/http\S+/.exec(mail)![0]);
  await page.getByLabel("Your name").fill(name, patient);
  await page.getByLabel("Your password").fill(`${name}-secret`);
  await button(page, "Continue").click();
}

test("a stranger signs up, comments and concludes; the writer follows the bell and asks again", {
  timeout: 180_000,
}, async () => {
  const draft = await ada.newDraft([
    [":scene", "INT. HALL - NIGHT"],
    [":action", SENTENCE],
    [":action", "Rain."],
  ]);
  const writer = await ada.open(`/drafts/${draft}`);
  await writer.getByRole("tab", { name: "Reviews" }).click(patient);
  await button(writer, "Request a review").click(patient);
  await writer.getByRole("textbox", { name: "Context" }).fill("Is the opening too slow?");
  await writer.getByPlaceholder("Review name").fill("First act");
  await button(writer, "Create review request").click();
  const link = await writer.getByRole("textbox", { name: "Sharing link" }).inputValue(patient);
  await press(writer, "Escape");

  // Starts on a blank page so that the listener for refusals is in place before the first request
  // of the review.
  const stranger = await product.open("about:blank", { viewport: { width: 1440, height: 900 } });
  const refusals = refusalsOf(stranger);
  await stranger.goto(link);
  await line(stranger, SENTENCE).waitFor(patient);
  await sees(stranger, "Is the opening too slow?");
  await button(stranger, "Sign up to comment").click();
  await stranger.getByRole("textbox", { name: "Email address" }).fill("sam@example.com");
  await press(stranger, "Enter");
  await welcome(stranger, "Sam");
  await button(stranger, "Start commenting").click(patient);
  await sees(stranger, "Quick intro");
  await button(stranger, "OK").click();
  // A double click near the left edge selects the first word, "She", which is the marked text the
  // writer's page is expected to show further down.
  await line(stranger, SENTENCE).dblclick({ position: { x: 8, y: 8 } });
  await stranger
    .getByRole("toolbar", { name: "Text format" })
    .getByRole("button", { name: /comment/i })
    .click();
  // Typing goes to whatever has the focus, so the composer must have it first.
  await stranger.locator(".comment-composer [contenteditable=true]:focus").waitFor(patient);
  await stranger.keyboard.type("Who is she?");
  await press(stranger, "Control+Enter");
  await button(stranger, "Review tools").click();
  await tools(stranger).getByRole("textbox", { name: "Conclusion" }).fill("A strong start.");
  // The conclusion isn't typed again after this reload, so finding it once the review is concluded
  // shows that the unsent text was kept.
  await stranger.reload();
  await tools(stranger).getByText("Who is she?").waitFor(patient);
  await button(stranger, "Conclude review").click();
  await button(stranger.locator("dialog"), "Conclude review").click();
  await sees(stranger, "Concluded");
  await tools(stranger).getByText("A strong start.").waitFor();

  await writer.getByRole("img", { name: "1 unseen" }).waitFor(patient);
  await bell(writer).click();
  await writer.getByRole("button", { name: /Sam commented "Who is she\?"/ }).click();
  await writer.locator(".comment-card", { hasText: "Who is she?" }).waitFor(patient);
  await expect.poll(() => writer.locator(".page .comment").allTextContents(), patient).toEqual(["She"]);
  await press(writer, "Escape");
  await line(writer, "Rain.").click();
  // Without the focus in this paragraph, the End key and the typed word could land elsewhere. The
  // added word is the one change that the reviewer later steps to as "1 of 1".
  await writer.locator("[contenteditable=true]:focus", { hasText: "Rain." }).waitFor(patient);
  await press(writer, "End");
  await writer.keyboard.type(" Thunder.");
  await button(writer, "Re-request").click();
  await button(writer, "Send review request").click();
  await sees(writer, "Requested from Sam");

  // The sign-up mail lies in the same mailbox, so the last mail is taken, not the first.
  await stranger.goto(/http\S+/.exec(mailsTo(product.dataDir, "sam@example.com").at(-1)!)![0]);
  await line(stranger, "Thunder").locator(".changemark-ins").waitFor(patient);
  await button(stranger, "Next change").click(patient);
  await tools(stranger).getByText("1 of 1").waitFor(patient);
  expect(refusals).toEqual([]);
});

test("who asked for a review, and its reviewer after concluding, find nothing to begin a comment with", async () => {
  // The beat is made before the heading, which refers to it by id; its card is put into the
  // outline by a separate edit.
  const beat = newParagraph(":outline/beat", { title: { t: "The door" }, "act-name": "One" });
  const heading = newParagraph(":scene", { content: { t: "INT. HALL" }, "beat-id": beat.id });
  const draft = await ada.newDraft([heading, [":action", SENTENCE]]);
  await ada.edit(draft, [":insert-paragraphs-after", { path: beatsPath, paragraphs: [beat] }]);
  const request = { "full?": true, delivery: ":email", email: "bob@example.com", "draft-id": draft };
  const create = async (outline: boolean) =>
    thenOf(await ada.client.mutate(":reviews/create", { ...request, outline }))["review-id"];
  const [ofText, ofBoard] = [await create(false), await create(true)];

  // Brings a writer's two reviews, one of the text and one of the board, to the point where a
  // comment could begin, and counts the three controls for it in a fixed order: selected text,
  // whole script, card.
  const waysOf = async (writer: Writer) => {
    const [text, board] = [
      await writer.open(`/drafts/${draft}/reviews/${ofText}`),
      await writer.open(`/drafts/${draft}/reviews/${ofBoard}`),
    ];
    await text.getByRole("tab", { name: "Comments" }).click(patient);
    await line(text, SENTENCE).dblclick({ position: { x: 8, y: 8 } });
    await board.locator(".beat-card").click(patient);
    // Counting doesn't wait for anything, so a zero would mean little before the selection's tools
    // and the card have opened.
    await Promise.all([button(text, "Copy").waitFor(patient), button(board, "Close card").waitFor(patient)]);
    await Promise.all([lateCode(text), lateCode(board)]);
    const ways = [
      button(text, "Add comment"),
      button(text, "Add a global comment"),
      button(board, "Open comments"),
    ];
    const found = await atRest(text, () => Promise.all(ways.map((way) => way.count())));
    await Promise.all([text.close(), board.close()]);
    return found;
  };
  // Finding each control once while the review is open proves that the locators work, so the zeros
  // below mean absence.
  expect(await waysOf(bob)).toEqual([1, 1, 1]);
  const left = await bob.open(`/drafts/${draft}/reviews/${ofText}`);
  await left.getByRole("tab", { name: "Comments" }).click(patient);
  const begin = button(left, "Add a global comment");
  // Waiting for a detached element also succeeds if it was never there, so the button must be seen
  // before the reviews are concluded.
  await begin.waitFor(patient);
  for (const id of [ofText, ofBoard])
    await bob.client.mutate(":reviews/conclude", { "review-id": id, conclusion: "Good." });
  // Also in a window that was open already.
  await begin.waitFor({ state: "detached", ...patient });
  expect([await waysOf(bob), await waysOf(ada)]).toEqual([
    [0, 0, 0],
    [0, 0, 0],
  ]);
});

test("a co-writer who was away finds a mail about their mention, and the bell leads from the desk to it", async () => {
  const draft = await ada.newDraft([[":action", SENTENCE]]);
  await ada.share(draft, bob);
  const page = await bob.open("/desk", { viewport: { width: 390, height: 760 } });
  await bell(page).click(patient);
  await button(page, "Notification settings").click();
  await page.getByRole("radio", { name: /^Custom/ }).click(patient);
  await page.getByRole("checkbox", { name: "New comment" }).click();
  await page.getByRole("switch", { name: "Also send unseen notifications as emails" }).click();
  // The setting has to reach the service before the comments are sent, since no mail would be due
  // without it.
  const account = () => bob.client.ask([":current-account"]);
  await expect
    .poll(account, patient)
    .toMatchObject({ settings: { notifications: { emails: { unseen: true } } } });

  const mails = () => mailsTo(product.dataDir, "bob@example.com");
  // Bob's mailbox already holds mail from the earlier tests, so just what arrives after this count
  // is compared.
  const before = mails().length;
  const mention = { start: 0, end: 1, marks: { mention: (await account())["id"] } };
  await ada.client.connected();
  // The comment without a mention goes first, and the expected list has a single mail, so a mail
  // about both would fail the test.
  for (const content of [{ t: "Not for Bob" }, { t: "  your turn", ms: [mention] }]) {
    ada.client.send(":editor/comment-new", { id: randomUUID(), topic: [":drafts", draft], content });
    await ada.client.next(":comments/stored");
  }
  ada.client.close();
  await expect
    .poll(() => mails().slice(before), patient)
    .toEqual([expect.stringContaining('Ada mentioned you in a comment "@Bob your turn"')]);

  await page.reload();
  await bell(page).click(patient);
  await sees(page, "mentioned you");
  await press(page, "ArrowDown", "Enter");
  await page.locator(".comment-card", { hasText: "your turn" }).waitFor(patient);
});

test("a watermarked review is stamped, refuses copying and prints blank, until it is left", async () => {
  const draft = await ada.newDraft(
    Array.from({ length: 40 }, (_, index) => [":action", `Line ${index}.`] as const),
  );
  const request = {
    "full?": true,
    delivery: ":email",
    email: "bob@example.com",
    name: "Bob",
    "watermark?": true,
  };
  const id = thenOf(await ada.client.mutate(":reviews/create", { ...request, "draft-id": draft }))[
    "review-id"
  ];
  const page = await bob.open(`/drafts/${draft}/reviews/${id}`);
  const alerts: string[] = [];
  // With a listener attached, Playwright leaves closing a dialog to it, and the page would hang on
  // an open alert. The message is noted after the dismissal, so a noted alert is a closed one.
  page.on("dialog", (dialog) => void dialog.dismiss().then(() => alerts.push(dialog.message())));
  await line(page, "Line 0.").dblclick({ position: { x: 8, y: 8 }, ...patient });
  await press(page, "Control+c");
  await expect.poll(() => alerts, patient).toEqual(["Copying was disabled"]);
  const conclusion = tools(page).getByRole("textbox", { name: "Conclusion" });
  await conclusion.fill("So good.");
  // Copying out of one's own text field still works: "So good." is copied and pasted behind
  // itself, and the count of alerts stays at one.
  await press(page, "Control+a", "Control+c", "End", "Control+v");
  expect(await conclusion.inputValue()).toBe("So good.So good.");
  expect(alerts).toHaveLength(1);
  await page.setViewportSize({ width: 390, height: 760 });
  await line(page, "Line 16.").dblclick({ position: { x: 8, y: 8 } });
  await button(page, "Add comment").waitFor(patient);
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.locator(".review-stamps", { hasText: "Bob" }).waitFor({ state: "attached", ...patient });
  // Reads how the body would be displayed on paper, then returns to screen media so that later
  // steps work on the normal page.
  const printed = async () => {
    await page.emulateMedia({ media: "print" });
    const display = await page.evaluate(() => getComputedStyle(document.body).display);
    await page.emulateMedia({ media: "screen" });
    return display;
  };
  expect(await printed()).toBe("none");

  const shared = thenOf(
    await ada.client.mutate(":reviews/create", { "full?": true, "watermark?": true, "draft-id": draft }),
  );
  const { token } = await ada.client.ask([":review-info", shared["review-id"]]);
  const visitor = await product.open(`/reviews/${token}`);
  visitor.on("dialog", (dialog) => void dialog.dismiss().then(() => alerts.push(dialog.message())));
  await button(visitor, "Start reading").click(patient);
  // This request named no recipient, and the stamp carries Ada, who made it, where the mailed
  // reviews carry Bob.
  await visitor.locator(".review-stamps", { hasText: "Ada" }).waitFor(patient);
  await line(visitor, "Line 0.").dblclick({ position: { x: 8, y: 8 } });
  await press(visitor, "Control+c");
  // Both pages write to the same list: one alert from Bob's page and one from the visitor's make
  // two.
  await expect.poll(() => alerts.length, patient).toBe(2);

  const outline = await ada.client.mutate(":reviews/create", {
    ...request,
    "full?": false,
    outline: true,
    "draft-id": draft,
  });
  await page.goto(`/drafts/${draft}/reviews/${thenOf(outline)["review-id"]}`);
  await page.locator("#board-page").waitFor(patient);
  await page.locator(".review-stamps", { hasText: "Bob" }).waitFor(patient);

  await button(page, "Go to Desk").click();
  // Leaving happens within the page, so the print check is repeated until the style has gone.
  await expect.poll(printed, patient).not.toBe("none");
});
