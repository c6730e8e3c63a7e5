/*
 * Drives a browser through the notes that lie beside a draft and compares what the page shows with
 * what the writer's client reads back from storage. The tests of the group share one running
 * product, which is started with the addresses of a test Zotero and a test model, while each signs
 * up a writer and makes a draft of its own. A test prepares its draft through the client, opens it
 * with the notes list and then acts by keys and clicks. The steps of a test build on one another,
 * and much of the typing comes without a click before it, since where the words land is the thing
 * tested. Stored text is mostly polled, because an edit is stored some time after its key was
 * pressed.
 */
import { newParagraph } from "@model/document/new-paragraph";
import { bodyOf, newNoteOps, noteTitled } from "@model/notes/note-ops";
import { testModel } from "@service/ai/test-model";
import { riverPdf } from "@service/sources/test-pdf";
import { attachment, book, TEST_KEY, testZotero } from "@service/zotero/test-zotero";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, choose, patient, press, sees, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

/**
 * Returns when the list is visible, so callers can look for rows at once. The tab is clicked in
 * any case, whichever tab the draft opens with.
 */
async function withNotesList(writer: Writer, draft: string): Promise<Page> {
  const page = await writer.open(`/drafts/${draft}`);
  await page.getByRole("tab", { name: "Notes" }).click(patient);
  await page.locator("#sidebar-notes").waitFor(patient);
  return page;
}

/**
 * Reads the document anew at each call, which makes it fit for polling. Gives one entry per
 * paragraph of the note's body, and an empty paragraph counts too, as in "Slowly", "". Callers
 * give the title in lower case: "silt" finds the note "Silt".
 */
const noteTexts = async (writer: Writer, draft: string, title: string) => {
  const state = { document: await writer.document(draft) };
  return bodyOf(state, noteTitled(state, title)?.id ?? "").map(({ content }) => content?.t);
};

/**
 * Matches a part of the row's text and ignores case, so "Tasks" also finds the row "Tasks!". The
 * locator is resolved at each use. If two rows match, a click on it throws instead of taking the
 * first.
 */
const row = (page: Page, title: string) => page.locator("#sidebar-notes .note-row-main", { hasText: title });

describe("notes beside a document", () => {
  let product: Product;
  let zotero: Awaited<ReturnType<typeof testZotero>>;
  let model: Awaited<ReturnType<typeof testModel>>;
  // Zotero and the model must run before the product starts, since their addresses are handed to
  // it in its environment.
  beforeAll(async () => {
    zotero = await testZotero([book("B", "Hale", "Floods"), attachment("A", "B")]);
    // The request's first message decides the answer. One that asks for a title gets a bare word,
    // and any other gets Markdown, which the tests expect to find as the plain paragraphs "Silt
    // builds up." and "Slowly".
    model = await testModel(({ messages }) =>
      /title of at most/.test(messages[0]!.content) ? "Silting" : "Silt **builds** up.\n- Slowly",
    );
    const environment = { ...model.env, ZOTERO_URL: zotero.url, REACHABLE_PRIVATE_ADDRESSES: "127.0.0.1" };
    product = await startProduct({ flavour: "plumetta", environment });
  });
  afterAll(() => {
    zotero.close();
    model.close();
  });

  test("whoever undoes a new note goes on where they wrote before, on the page or in another note", async () => {
    const writer = await Writer.signUp(product);
    const draft = await writer.newDraft([
      [":heading-1", "Tide"],
      [":general", "Waves"],
    ]);
    // The ops merely describe the note. Nothing is stored until `writer.edit` sends them.
    const { ops } = newNoteOps({ title: { t: "Silt" } }, [
      newParagraph(":general", { content: { t: "Mud" } }),
    ]);
    await writer.edit(draft, ...ops);
    const page = await withNotesList(writer, draft);
    // Focus inside the title is the sign that the new note is ready for input.
    const making = page.locator(".note-title :focus");
    // Both waits matter. An undo that came before the new note has the focus could take back the
    // words typed just before, and words typed before its title is gone could land in that title.
    const undoNew = async () => {
      await press(page, "Control+Alt+n");
      await making.waitFor(patient);
      await press(page, "Control+z");
      await making.waitFor({ state: "detached", ...patient });
    };
    await typeAtEndOf(page, "Waves", " roll", "#page-container");
    await undoNew();
    // No click comes before this, so " on" follows "Waves roll" only if the undo has put the caret
    // back there.
    await page.keyboard.type(" on");
    await row(page, "Silt").click();
    await typeAtEndOf(page, "Mud", " settles", ".note-panel");
    await undoNew();
    await page.keyboard.type(" here");
    // Selects the one line of the note, "Mud settles here", whose words become the title of the
    // new note. The undo must bring them back without leaving them selected, or ", too" would
    // replace them instead of following them.
    await press(page, "Shift+Home");
    await button(page, "Turn into New Note").click(patient);
    await row(page, "Mud settles here").waitFor(patient);
    await press(page, "Control+z");
    await row(page, "Mud settles here").waitFor({ state: "detached", ...patient });
    await page.keyboard.type(", too");
    await expect.poll(() => noteTexts(writer, draft, "silt"), patient).toEqual(["Mud settles here, too"]);
    // Read once, without polling: these words were typed before those in the note that the line
    // above has waited for.
    expect((await writer.texts(draft)).map(([, text]) => text)).toEqual(["Tide", "Waves roll on"]);
  });

  test("the next request for changes is typed where the last one was, and undo there brings the old draft back", async () => {
    const writer = await Writer.signUp(product);
    // The setting belongs to the account, so it is made before the page is opened and holds from
    // the first load.
    await writer.client.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
    const draft = await writer.newDraft();
    const old = newParagraph(":general", { content: { t: "Old mud" } });
    const facts = newNoteOps({ title: { t: "Facts" } });
    // The parent's id is known before anything is stored. Both notes can therefore go in one edit,
    // in which the ops of the parent come first.
    const note = { title: { t: "Silt" }, "note-type": ":ai-draft", "parent-note-id": facts.note.id } as const;
    await writer.edit(draft, ...facts.ops, ...newNoteOps(note, [old]).ops);
    const page = await withNotesList(writer, draft);
    await row(page, "Silt").click();
    // With no words to type, the helper just sets the caret at the end of the line.
    await typeAtEndOf(page, "Old mud", "", ".note-panel");
    await button(page, "Edits").click();
    const request = page.locator(".research-question [contenteditable=true]");
    await request.click();
    await page.keyboard.type("Shorter");
    await press(page, "Control+Enter");
    const texts = () => noteTexts(writer, draft, "silt");
    // The answer has taken the place of "Old mud". The empty paragraph at the end belongs to the
    // expected body.
    await expect.poll(texts, patient).toEqual(["Silt builds up.", "Slowly", ""]);
    // The field is emptied once the request is sent but keeps the focus, so "Longer" is typed
    // without another click.
    await expect.poll(() => request.textContent()).toBe("");
    await page.keyboard.type("Longer");
    await expect.poll(() => request.textContent()).toBe("Longer");
    // Letters that came slowly are several steps.
    while (await request.textContent()) await press(page, "Control+z");
    // The loop has ended with an empty field, so this undo reaches past it to the draft. The old
    // paragraph comes back in front of the answer and doesn't replace it: "Old mud", then "Silt
    // builds up.", "Slowly" and the empty one.
    await press(page, "Control+z");
    await expect.poll(texts, patient).toEqual(["Old mud", "Silt builds up.", "Slowly", ""]);
  });

  test("a quotation goes from a PDF through a note into the text, cited", async () => {
    const writer = await Writer.signUp(product);
    // The second argument sets a value at a path of the document, here the citation style. The
    // forms with year and "p." that are expected below depend on it.
    const draft = await writer.newDraft(
      [[":general", "She wrote:"]],
      [[[":format", ":citations", ":style"], ":apa"]],
    );
    const page = await withNotesList(writer, draft);
    await button(page, "Import").click();
    // The listener has to stand before the menu entry is chosen, as the event could otherwise pass
    // unheard. The promise is therefore awaited two lines further down.
    const chooser = page.waitForEvent("filechooser");
    await choose(page, "File");
    await (await chooser).setFiles({ name: "river.pdf", mimeType: "application/pdf", buffer: riverPdf });
    // The row appears when the import is done, under the title found for the work.
    await row(page, "Channel Change").click(patient);
    await page.locator(".source-block > button").click();
    // Sets the caret at the end of the quoted line, from where Shift+Home selects it back to its
    // start.
    await typeAtEndOf(page, "The survey of 1788", "");
    await press(page, "Shift+Home");
    await button(page, "Extract Quotation").waitFor();
    await button(page, "Extract Quotation").click();
    await button(page, "Back to note").click();

    // Developing shows two notes side by side. The one it starts from has the class `is-research`,
    // and the new note that is begun next to it has `is-material`.
    await button(page.locator(".note-panel"), "Start developing").click();
    await page.locator(".is-research .citation").waitFor();
    await button(page, "Start a new note").click();
    await page.locator(".is-material .note-title :focus").waitFor();
    // The line break leaves the title, so "Thoughts" becomes the title and "Sixty years." the
    // first line of the body.
    await page.keyboard.type("Thoughts\nSixty years.");
    // The citation is dragged by a handle of its own, so the pointer goes over the citation first.
    await page.locator(".is-research .citation").hover();
    await page.locator(".citation-handle").dragTo(page.locator(".is-material .note-below"));
    await page.locator(".is-material .citation").waitFor();
    // Cut and pasted it keeps its words and its source.
    await page.locator(".is-material .citation").click();
    await press(page, "Control+x");
    // Without this wait the last check could be met by the citation that is still to be cut, and
    // would say nothing about the paste.
    await page.locator(".is-material .citation").waitFor({ state: "detached" });
    await typeAtEndOf(page, "Sixty years.", "");
    await press(page, "Control+v");
    await page.locator(".is-material .citation", { hasText: "The survey of 1788" }).waitFor();

    await page.getByText("Write", { exact: true }).click();
    await row(page, "Thoughts").click();
    await page.locator(".note-panel .citation").hover();
    await page.locator(".citation-handle").dragTo(page.locator("#page-container").getByText("She wrote:"));
    // The white space before the bracket is left open, because the text read from the page may
    // break there. The page number comes along with the quotation, unlike in the footnote further
    // down that cites the work as a whole.
    const cited = /She wrote: “The survey of 1788 was right about its own day.”\s*\(Harrow, 2020, p. 2\)/;
    await expect.poll(() => page.locator("#page-container").innerText(), patient).toMatch(cited);

    // The second writer opens the same draft and must see the same citation, then adds one that is
    // looked for on the first writer's page. So changes are checked in both directions.
    const other = await Writer.signUp(product);
    await writer.share(draft, other);
    const second = await withNotesList(other, draft);
    await expect.poll(() => second.locator("#page-container").innerText(), patient).toMatch(cited);
    await row(second, "Thoughts").click();
    await sees(second, "Sixty years.");
    await typeAtEndOf(second, "She wrote:", " See also");
    await button(second, "Insert footnote").click();
    await second.locator(".notes-picker input:focus").waitFor();
    // The line break takes the entry found for "Channel". A work that is cited as a whole has no
    // page, hence "(Harrow, 2020)".
    await second.keyboard.type("Channel\n");
    await expect
      .poll(() => page.locator("#page-container").innerText(), patient)
      .toMatch(/See also\s*\(Harrow, 2020\)/);
    // Has to be set before the shortcut is pressed. With nothing to print to, the print view can
    // be read as text.
    await second.evaluate(() => {
      window.print = () => undefined;
    });
    await press(second, "Control+p");
    await expect
      .poll(() => second.locator("#print-view").textContent(), patient)
      .toMatch(/day.” \(Harrow, 2020, p. 2\) See also \(Harrow, 2020\)/);

    // What the import has guessed of the work can be corrected, and is cited so.
    await row(second, "Channel Change").click();
    // The semicolon parts two authors, and the comma parts a family name from a given name. The
    // citation therefore joins two family names with "&".
    await second.getByLabel("Author").fill("Harrow, Bea; Reed, Tom");
    await second.getByLabel("Year").fill("2021");
    await press(second, "Enter");
    // The citation was inserted before the correction, yet it shows the new names and year and
    // keeps its page. It is read on the first writer's page, so the correction has travelled too.
    await expect
      .poll(() => page.locator("#page-container").innerText(), patient)
      .toContain("(Harrow & Reed, 2021, p. 2)");

    // The first click on a marker offers its footnote, and what is typed next replaces nothing.
    const marker = page.locator("#page-container [data-reference=footnote]").last();
    await marker.click();
    await button(page.locator(".format-bar.is-floating"), "Footnote").waitFor(patient);
    await page.keyboard.type("!");
    await expect.poll(() => marker.count()).toBe(1);

    // A tablet that is turned has no room for it. Whoever writes there goes on at the caret.
    await row(page, "Thoughts").click();
    await button(page.locator(".note-panel"), "Start developing").click();
    await typeAtEndOf(page, "Sixty years.", "", ".is-research");
    await press(page, "Home");
    // Traces the caret through the change of layout: "All " goes in front of "Sixty years.", the
    // window shrinks, and "of " typed without a click must give "All of Sixty years.".
    await page.keyboard.type("All ");
    await page.setViewportSize({ width: 768, height: 1024 });
    await page.locator(".note-panel.is-narrow").getByText("All Sixty years.").waitFor(patient);
    await page.keyboard.type("of ");
    await page.locator(".note-panel.is-narrow").getByText("All of Sixty years.").waitFor(patient);
    await button(page, "Done").click();
    await page.locator(".narrow-tabs").getByText("Document").click();
    await page.locator("#page-container").getByText("She wrote").waitFor(patient);
  });

  test("a Zotero library is connected, cited and imported from", async () => {
    const writer = await Writer.signUp(product);
    const draft = await writer.newDraft([[":general", "Floods come."]]);
    const page = await withNotesList(writer, draft);
    await button(page, "Import").click();
    await choose(page, "Zotero");
    await page.getByLabel("User ID").fill("7");
    await page.getByLabel("API key").fill(TEST_KEY);
    await button(page, "Connect with key").click();
    // The picker below looks for "Hale", an author known so far from the Zotero library alone, so
    // the first sync has to be over.
    await sees(page, "Last synced");
    await press(page, "Escape");

    await typeAtEndOf(page, "Floods come.", "");
    // The first query finds a work of the library, the second is taken as the words of a footnote.
    // What is typed after the line break goes on in the text behind the marker.
    for (const [query, typed] of [
      ["Hale", " So"],
      ["A remark", " it is."],
    ] as const) {
      await button(page, "Insert footnote").click();
      // Until the picker's field has the focus, the query would be typed into the text.
      await page.locator(".notes-picker input:focus").waitFor();
      await page.keyboard.type(query);
      await page.keyboard.type(`\n${typed}`);
    }
    // Each marker reads as an asterisk here, one for the work and one for the remark.
    await expect.poll(() => writer.texts(draft), patient).toEqual([[":general", "Floods come.* So* it is."]]);
    await button(page, "Choose").click();
    await page.getByRole("combobox", { name: "Citation Style" }).click();
    await page.getByRole("option", { name: "MLA" }).click();
    await press(page, "Escape");
    await row(page, "Footnotes").click();
    // The pages are typed at the "pp." of the work's footnote. The hyphen in "12-15" is shown as
    // an en dash in the citation.
    await page.locator(".reference-affix").getByText("pp.").click();
    await page.keyboard.type("12-15");
    const text = () => page.locator("#page-container").innerText();
    await expect.poll(text, patient).toContain("(Hale 12–15)");
    await typeAtEndOf(page, "Floods come.", "");
    await press(page, "Shift+Home", "Control+c");
    // Any other field gets the citation, and no marker.
    const search = page.locator("#notes-list-search");
    await search.click();
    await press(page, "Control+v");
    // The stored line is "Floods come.* So* it is." As plain text its first marker becomes the
    // citation, and the second, which holds a remark, leaves nothing.
    await expect.poll(() => search.inputValue()).toBe("Floods come. (Hale 12–15) So it is.");
    await search.fill("");

    await button(page, "Import").click();
    await choose(page, "Zotero");
    // The library is connected by now, so the same menu entry leads to its works. The note that
    // arrives bears the title of the book.
    await page.getByRole("option", { name: "Hale" }).click();
    await row(page, "Floods").waitFor(patient);

    const other = await writer.newDraft([[":general", "Elsewhere:"]]);
    await page.goto(`/drafts/${other}`);
    await typeAtEndOf(page, "Elsewhere:", " ");
    await press(page, "Control+v");
    // The pasted citation follows the style of the draft that receives it: it has a comma, a year
    // and "pp.", where the first draft showed "(Hale 12–15)".
    await expect.poll(text, patient).toMatch(/Elsewhere: Floods come. \(Hale, 2019, pp. 12–15\)/);
    // A document without footnotes may lack the list altogether, which counts as none.
    const footnotes = async () => (await writer.document(other)).footnotes?.length ?? 0;
    await expect.poll(footnotes, patient).toBe(2);
    await press(page, "Control+z");
    // One undo removes the pasted words together with both footnotes. The redo below has to
    // restore the citation as well.
    await expect.poll(footnotes, patient).toBe(0);
    expect(await text()).not.toContain("Floods");
    await press(page, "Control+y");
    await expect.poll(text, patient).toContain("(Hale, 2019, pp. 12–15)");
    // A second copy has footnotes of its own.
    await press(page, "End", "Control+v");
    await expect.poll(footnotes, patient).toBe(4);
    await expect.poll(text, patient).toMatch(/(Floods come. \(Hale, 2019, pp. 12–15\).*){2}/);
    await page.getByRole("tab", { name: "Notes" }).click(patient);
    await row(page, "Footnotes").click();
    // A footnote holds no further ones, but the words of a citation.
    await typeAtEndOf(page, "A remark", ": ", ".footnote-row");
    await press(page, "Control+v");
    // The words stand as they were copied, in the style of the first draft, although this draft
    // formats its own citations differently.
    await sees(page, "A remark: Floods come. (Hale 12–15) So it is.");
  });

  // One letter is typed after each way of leaving the note: closing it from its title, closing it
  // after Escape, going to another view, closing it while the outline is shown, and deleting it.
  // The caret starts between "On" and "e", so the letters must line up there as "a", "b", "c",
  // "d", "f".
  test("who has written in a note goes on in the text where they were, however they leave the note", async () => {
    const writer = await Writer.signUp(product);
    const draft = await writer.newDraft([
      [":general", "One"],
      [":general", "Two"],
    ]);
    await writer.edit(draft, ...newNoteOps({ title: { t: "Tasks" } }, []).ops);
    const page = await withNotesList(writer, draft);
    const closeNote = () => button(page, "Close note").click();
    const text = () => writer.texts(draft).then((all) => all.map(([, words]) => words));
    await typeAtEndOf(page, "One", "", "#page-container");
    await press(page, "ArrowLeft");

    await row(page, "Tasks").click();
    await page.locator(".note-title :focus").waitFor();
    await page.keyboard.type("!");
    // A co-writer's words move the place.
    const { "paragraph-order": order } = await writer.document(draft);
    // Sent through the client and not typed, so it reaches the open page from outside. Four
    // characters at the start move the remembered place from 2 to 6, and "a" must make "No. Onae".
    await writer.edit(draft, [
      ":change-content",
      { "paragraph-id": order[0]!, change: [{ p: 0, i: "No. " }] },
    ]);
    // The change has to be on the page before the note is closed, or the moved place would not be
    // put to the test.
    await page.locator("#page-container").getByText("No. One").waitFor(patient);
    await closeNote();
    await page.keyboard.type("a");
    await expect.poll(text, patient).toEqual(["No. Onae", "Two"]);

    await row(page, "Tasks!").click();
    await page.locator(".note-title :focus").waitFor();
    // Escape takes the focus out of the title, so this time the note is closed while nothing in it
    // is being written.
    await press(page, "Escape");
    await closeNote();
    await page.keyboard.type("b");
    await expect.poll(text, patient).toEqual(["No. Onabe", "Two"]);

    await row(page, "Tasks!").click();
    await button(page.locator(".note-panel"), "Start developing").click();
    await page.locator(".is-research .note-title").click();
    await page.keyboard.type("!");
    await page.getByText("Write", { exact: true }).click();
    await page.locator("#page-container").getByText("Two").waitFor();
    await page.keyboard.type("c");
    await expect.poll(text, patient).toEqual(["No. Onabce", "Two"]);

    await row(page, "Tasks!!").click();
    await page.locator(".note-title :focus").waitFor();
    // The text is not on show when the note closes here. The place must be kept until the writer
    // returns to the text, which is why the focus is waited for after that.
    await page.getByText("Outline", { exact: true }).click();
    await closeNote();
    await page.getByText("Write", { exact: true }).click();
    await page.locator("#page-container [contenteditable=true]:focus").waitFor();
    await page.keyboard.type("d");
    await expect.poll(text, patient).toEqual(["No. Onabcde", "Two"]);

    await row(page, "Tasks!!").click();
    await page.locator(".note-title :focus").waitFor();
    await page.locator("#notes--note-more-btn").click();
    await choose(page, "Delete");
    await button(page, "OK").click();
    // The dialog and the note both have to go before the focus can return to the text.
    await page.locator("#page-container [contenteditable=true]:focus").waitFor(patient);
    await page.keyboard.type("f");
    await expect.poll(text, patient).toEqual(["No. Onabcdfe", "Two"]);
  });

  test("notes are found, linked, asked about, deleted and brought back", async () => {
    const writer = await Writer.signUp(product);
    await writer.client.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
    const draft = await writer.newDraft([[":general", "Text"]]);
    const task = newParagraph(":list-check", { content: { t: "Walk it" }, "checked?": true });
    await writer.edit(
      draft,
      ...newNoteOps({ title: { t: "Tasks" }, color: "blue", "pinned?": true }, [task]).ops,
    );
    const page = await withNotesList(writer, draft);
    await page.locator("#notes-list-search").fill("Rivers");
    // No note matches "Rivers", and Shift+Enter makes one of that name and goes on in its body.
    // Plain Enter is used further down to open a note that is found.
    await press(page, "Shift+Enter");
    await page.locator(".note-body :focus").waitFor();
    await page.keyboard.type("[[");
    await page.locator(".card-search :focus").waitFor();
    await page.keyboard.type("task");
    await press(page, "Enter");
    // The link must stand in the body, and the focus with it, before Enter is pressed, or the key
    // could still go to the search.
    await page.locator(".note-body :focus").getByText("Tasks").waitFor();
    await press(page, "Enter");
    // Typed on a line of its own, so that Shift+Home selects these words and not the link above.
    await page.keyboard.type("Old bed");
    await press(page, "Shift+Home");
    await button(page, "Turn into New Note").click();
    // The new note is open now, and its one backlink is the note from which its words were taken.
    await button(page, "1 Backlink").click();
    await page.locator(".backlinks").getByText("Rivers").waitFor();

    await page.locator(".note-below").click();
    await button(page, "Ask AI").click();
    await page.locator(".research-question :focus").waitFor();
    await page.keyboard.type("Why?");
    await press(page, "Control+Enter");
    // The question stays in the note as a paragraph before the answer, and the field it was typed
    // in is emptied.
    await expect
      .poll(() => noteTexts(writer, draft, "old bed"), patient)
      .toEqual(["Why?", "Silt builds up.", "Slowly", ""]);
    await expect.poll(() => page.locator(".research-question").innerText()).not.toContain("Why?");
    await page.locator("#notes-list-search").fill("");

    await page.locator("#notes--note-more-btn").click();
    await choose(page, "Delete");
    await button(page, "OK").click();
    await expect.poll(() => page.locator(".note-panel").count()).toBe(0);
    await button(page, "Undo").click();
    await page.locator("#notes-list-search").fill("old");
    await press(page, "Enter");
    // These words come from the answer, so the undo has brought back the body and not just the
    // title.
    await sees(page, "Slowly");
  });
});

// Starts a product of its own with the other flavour. It needs neither Zotero nor a model.
test("in a screenplay a note holds prose, and fills a narrow window", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const draft = await writer.newDraft([[":action", "Rain."]]);
  const page = await withNotesList(writer, draft);
  await button(page, "New note").click();
  await page.locator(".note-title :focus").waitFor();
  await page.keyboard.type("Ideas");
  await press(page, "Tab");
  // "Int. House" has the look of a scene heading. In a note it must remain a general paragraph
  // like the others, which the check of the kinds below makes sure of.
  await page.keyboard.type("One\n\nInt. House\nTwo");
  await expect
    .poll(() => noteTexts(writer, draft, "ideas"), patient)
    .toEqual(["One", "", "Int. House", "Two"]);
  // Not in the script, where the caret stands when a draft is opened.
  await page.reload();
  // After the reload the caret is back in the note's last line, so " or more" follows "Two"
  // without a click.
  await page.locator(".paragraph-text:focus", { hasText: "Two" }).waitFor(patient);
  await page.keyboard.type(" or more");
  await expect
    .poll(async () => (await noteTexts(writer, draft, "ideas")).at(-1), patient)
    .toBe("Two or more");
  const state = { document: await writer.document(draft) };
  // A set folds equal kinds into one, so this holds for a body of any length that has no other
  // kind in it.
  expect(new Set(bodyOf(state, noteTitled(state, "ideas")!.id).map(({ kind }) => kind))).toEqual(
    new Set([":general"]),
  );
  expect(await writer.texts(draft)).toEqual([[":action", "Rain."]]);
  await page.setViewportSize({ width: 390, height: 800 });
  await page.locator(".note-panel.is-narrow").getByText("Two").waitFor();
  await button(page, "Done").click();
  // In the narrow layout the title stands in a bar above the note and can be edited there. The row
  // in the list must show the longer title.
  await page.locator(".notes-narrow-bar").getByText("Ideas").click();
  await press(page, "End");
  await page.keyboard.type(" for later");
  await button(page, "Back").click();
  await row(page, "Ideas for later").waitFor();

  // A window that becomes narrow shows what one writes in.
  await page.setViewportSize({ width: 1440, height: 800 });
  await typeAtEndOf(page, "Rain.", " Co", "#page-container");
  await page.setViewportSize({ width: 390, height: 800 });
  await page.locator("[contenteditable=true]:focus", { hasText: "Rain. Co" }).waitFor(patient);
  // Completes the word begun in the wide window: "Rain." with " Co" and "ld." gives "Rain. Cold.".
  await page.keyboard.type("ld.");
  await expect.poll(() => writer.texts(draft), patient).toEqual([[":action", "Rain. Cold."]]);
});
