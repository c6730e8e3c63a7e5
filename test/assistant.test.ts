/*
 * These tests drive the writing assistant against a model that runs in the test and answers by
 * fixed rules. Its environment is handed to the product at the start, and the AI features are
 * switched on in the account before a draft is opened. The first test goes from a question through
 * proofreading on a branch to live edits; the second covers the introduction that a screenwriter
 * gets.
 */
import { newParagraph } from "@model/document/new-paragraph";
import { testModel } from "@service/ai/test-model";
import { expect, onTestFinished, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient, press, sees, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

test("a writer asks a question, has the draft proofread and merges the result", async () => {
  // The system prompt decides the answer: the kind of a request, a reply to a question, or a
  // correction. For the last, "Their" becomes "There" and any other text gets "__OK__", which
  // leaves the paragraph as it is. So of the two paragraphs just one is reported as edited.
  const model = await testModel(({ messages }) => {
    const [system, said] = [messages[0]!.content, messages.at(-1)!.content];
    if (system.includes("Choose the kind")) return '{"kind": "question"}';
    if (system.includes("helpful assistant")) return "It is about a **dog**.";
    return said.includes("Their") ? said.replace("Their", "There") : "__OK__";
  });
  onTestFinished(model.close);
  const product = await startProduct({ environment: model.env });
  const ada = await Writer.signUp(product, "Ada");
  await ada.client.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  const draft = await ada.newDraft([
    [":general", "Their is a big dog."],
    [":general", "It barks"],
  ]);
  const page = await ada.open(`/drafts/${draft}`);
  await typeAtEndOf(page, "It barks", ".");
  await button(page, "Edit with AI").click();
  await page.getByRole("menuitem", { name: "Paraphrase" }).waitFor();
  await press(page, "Escape");

  await press(page, "Control+l");
  const input = page.locator(".ai-tasks [contenteditable=true]");
  await input.and(page.locator(":focus")).waitFor(patient);
  await page.keyboard.type("Sum ");
  // A co-writer's edits move the caret that was left in the text, and not the keyboard.
  const [, id = ""] = (await ada.document(draft))["paragraph-order"];
  // The edits below split "It barks." at offset 3 into "It " and "barks." and then join the two
  // again, so the text ends as it began.
  const end = newParagraph(":general", { content: { t: "barks." } });
  await ada.edit(draft, [
    ":split",
    { "paragraph-id": id, paragraph: end, deletion: [{ p: 3, d: "barks." }] },
  ]);
  // The split has to arrive on the page before the merge is sent, or the caret might never be
  // moved.
  await page.locator("#page-container").getByText("barks.", { exact: true }).waitFor(patient);
  await ada.edit(draft, [":merge", { "base-id": id, paragraph: end, insertion: [{ p: 3, i: "barks." }] }]);
  await sees(page, "It barks.");
  // Typed without a click into the field: it joins the "Sum " from before only if the keyboard
  // stayed there throughout the edits.
  await page.keyboard.type("up /");
  await page.getByText("Whole document").click(patient);
  await expect.poll(() => input.textContent()).toContain("Sum up /Document");
  await input.and(page.locator(":focus")).waitFor(patient);
  await press(page, "Control+Enter");
  await sees(page, "It is about a dog.");
  expect(await page.locator(".ai-command").textContent()).toContain("Sum up Document");
  // The full stop was typed in the page just before, so the model must have been given the current
  // text of the draft.
  expect(model.asked.at(-1)?.messages.at(-1)?.content).toContain("It barks.");
  await expect.poll(() => input.textContent()).not.toContain("Sum");

  await button(page.locator("#editor-bar"), "New Branch Copy").click();
  await page.getByRole("menuitem", { name: "AI Edits", exact: true }).click();
  await page.getByRole("button", { name: /Proofread/ }).click();
  await button(page, "Start AI edits").click();
  await sees(page, "1 paragraph edited.");
  await button(page, "Review").click();
  await button(page, "Merge into Main").click(patient);
  await page.locator(".merge-confirmation").getByText("Accept").click();
  await button(page, "Confirm Merge").click();
  // Read from the service and not from the page. The correction was made on a branch and gets into
  // the main draft only by the confirmed merge.
  const texts = async () => (await ada.texts(draft)).map(([, text]) => text);
  await expect.poll(texts, patient).toEqual(["There is a big dog.", "It barks."]);

  await typeAtEndOf(page, "It barks.", "");
  await press(page, "Control+k");
  await page.locator("dialog input:focus, [role=combobox]:focus").fill("Live AI edits");
  await page.getByRole("option", { name: "Edit with AI while I write" }).click();
  await page.getByRole("option", { name: "Proofread" }).click();
  await sees(page, "Editing Active");
  // Contains "Their" once more, so that the live editor has something to correct and a merge is
  // offered when it is stopped.
  await typeAtEndOf(page, "It barks.", " Their it is.");
  await button(page, "Editing Active").click();
  await button(page, "Merge into Main").waitFor(patient);
});

test("a screenwriter reads about the assistant once, and then starts its live edits from the toolbar", async () => {
  const model = await testModel(() => "__OK__");
  onTestFinished(model.close);
  const product = await startProduct({ flavour: "kestrane", environment: model.env });
  const ann = await Writer.signUp(product, "Ann");
  await ann.client.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  const page = await ann.open(`/drafts/${await ann.newDraft([[":action", "It barks."]])}`);
  // The wait for the new tab starts before the click, since a tab that opened earlier would be
  // missed.
  const article = page.context().waitForEvent("page", patient);
  await button(page, "Learn about AI").click(patient);
  await sees(await article, "The assistant");
  await button(page, "Start Live Editor").click(patient);
  await sees(page, "Editing Active");
  expect(await button(page, "Learn about AI").count()).toBe(0);
});
