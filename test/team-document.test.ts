/*
 * Takes one document from its first lines to an exported Word file, with two people at work in
 * separate pages. Ada writes, adds a footnote, quotes from an imported PDF and corrects her
 * spelling; Bob comments through a review link, and his comment comes back to her as a
 * notification. The steps build on each other: the export is searched for the heading, footnote,
 * citation and corrections made earlier. Saved text is polled, since a change on the page reaches
 * the server a little later.
 */
import { riverPdf } from "@service/sources/test-pdf";
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, choose, patient, press, sees, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

test("a document is written, cited, corrected, reviewed and sent as a Word file", {
  timeout: 400_000,
}, async () => {
  const product = await startProduct({ flavour: "plumetta" });
  const [ada, bob] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Bob")];
  // The citation style is set as the draft is made; the quotation dropped in later is expected in
  // its form, "(Harrow, 2020, p. 2)".
  const draft = await ada.newDraft([[":general", "Rivers"]], [[[":format", ":citations", ":style"], ":apa"]]);
  const page = await ada.open(`/drafts/${draft}`);
  const text = page.locator("#page-container");

  await typeAtEndOf(page, "Rivers", "\nOld maps are beautifull.\nThe surveyer wrote:");
  // Typing nothing just puts the caret into the line, so that the shortcut turns "Rivers" into the
  // heading that the Word file must show as Heading1.
  await typeAtEndOf(page, "Rivers", "");
  await press(page, "Control+1");
  await typeAtEndOf(page, "Old maps", "");
  await button(page, "Insert footnote").click(patient);
  await page.locator(".notes-picker input:focus").waitFor();
  await page.keyboard.type("Not all of them\n");
  // What its marker offers opens it, and doesn't follow the caret there.
  await text.locator(".footnote").click(patient);
  const offer = page.locator(".format-bar.is-floating");
  await button(offer, "Not all of them").click(patient);
  await page.locator(".footnote-row [contenteditable=true]:focus").waitFor(patient);
  await offer.waitFor({ state: "detached" });
  await page.getByRole("tab", { name: "Notes" }).click(patient);

  await button(page, "Import").click();
  // The wait starts before the click that opens the chooser and is awaited after it. Awaiting it
  // here would block the click, and starting it later could miss the event.
  const chooser = page.waitForEvent("filechooser");
  await choose(page, "File");
  await (await chooser).setFiles({ name: "river.pdf", mimeType: "application/pdf", buffer: riverPdf });
  await page.locator("#sidebar-notes .note-row-main", { hasText: "Channel Change" }).click(patient);
  await page.locator(".source-block > button").click(patient);
  await typeAtEndOf(page, "The survey of 1788", "");
  // Selects from the caret at the end of the line back to its start; this selection is what gets
  // extracted as the quotation.
  await press(page, "Shift+Home");
  await button(page, "Extract Quotation").click(patient);
  await button(page, "Back to note").click();
  await page.locator(".note-panel .citation").hover();
  // The quotation is dropped on the paragraph that ends in "wrote:", so the poll below looks for
  // it straight after that word.
  await page.locator(".citation-handle").dragTo(text.getByText("surveyer wrote:"));
  await expect
    .poll(() => text.innerText(), patient)
    .toMatch(/wrote: “The survey of 1788.*\(Harrow, 2020, p. 2\)/s);

  await press(page, "Control+f");
  await page.keyboard.type("surveyer");
  // Waits until the search has found its one match; replacing before that could find nothing to
  // replace.
  await sees(page, "1 of 1");
  await press(page, "Control+r");
  await page.keyboard.type("surveyor");
  await press(page, "Shift+Enter");
  await sees(page, "Replaced 1 occurrence");
  await press(page, "Escape");
  await text.locator(".spelling", { hasText: "beautifull" }).click({ button: "right" });
  await choose(page, "beautiful");
  // The paragraphs are joined with "|", so a single pattern checks both corrections and that they
  // stand in neighbouring paragraphs, whatever the footnote and the quotation add after them.
  await expect
    .poll(async () => (await ada.texts(draft)).map(([, each]) => each).join("|"), patient)
    .toMatch(/are beautiful.*\|The surveyor wrote:/);

  await page.getByRole("tab", { name: "Reviews" }).click(patient);
  await button(page, "Request a review").click(patient);
  await button(page, "Create review request").click(patient);
  const link = await page.getByRole("textbox", { name: "Sharing link" }).inputValue(patient);
  await press(page, "Escape");
  // Only the path of the sharing link is used, as Bob's own signed-in page is opened on the same
  // product.
  const reviewer = await bob.open(new URL(link).pathname);
  await button(reviewer, "Start commenting").click(patient);
  await button(reviewer, "OK").click(patient);
  await reviewer.locator("#page-container .footnote").first().hover();
  await sees(reviewer, "Not all of them");
  // A double click near the start of the paragraph selects a word, which gives the comment
  // something to hang on and brings up the text toolbar.
  await reviewer
    .locator(".page .paragraph-text", { hasText: "Old maps" })
    .dblclick({ position: { x: 8, y: 8 } });
  await reviewer
    .getByRole("toolbar", { name: "Text format" })
    .getByRole("button", { name: /comment/i })
    .click();
  await reviewer.locator(".comment-composer [contenteditable=true]:focus").waitFor(patient);
  await reviewer.keyboard.type("How old?");
  await press(reviewer, "Control+Enter");
  await button(reviewer, "Review tools").click(patient);
  await button(reviewer, "Conclude review").click(patient);
  // The search is limited to the dialog, because the button that opened it has the same name.
  await button(reviewer.locator("dialog"), "Conclude review").click(patient);
  await button(page, "Notifications").click(patient);
  await page.getByRole("button", { name: /Bob commented "How old\?"/ }).click(patient);
  await page.locator(".comment-card", { hasText: "How old?" }).waitFor(patient);
  await press(page, "Escape");

  await press(page, "Control+e");
  await page.getByRole("tab", { name: "Word" }).click(patient);
  // Listening starts together with the key press, so even a quick answer isn't missed.
  const [answer] = await Promise.all([page.waitForResponse("**/export", patient), press(page, "Enter")]);
  // The match ends before the next quotation mark, which cuts the bare address out of the answer's
  // text.
  const address = /http[^"]*\/exports\/[^"]*/.exec(await answer.text())![0];
  const file = unzipSync(new Uint8Array(await (await fetch(address)).arrayBuffer()));
  // A Word file is a zip of XML parts. The `s` flag lets the pattern run across line breaks, and
  // its order demands heading, corrected words and citation in the order of the page.
  expect(strFromU8(file["word/document.xml"]!)).toMatch(
    /Heading1.*Rivers.*beautiful.*The surveyor wrote: .*Harrow, 2020/s,
  );
  expect(strFromU8(file["word/footnotes.xml"]!)).toContain("Not all of them");
});
