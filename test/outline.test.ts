/*
 * Drives a browser through the outline of a draft in its several shapes: the board of cards, the
 * rows of the contents, the treatment and the arc. Most tests begin with a draft from `story`,
 * change it by mouse, by keys or through a writer's client, and then poll the stored document,
 * which `boardOf` turns into one line such as "One: A B | Two: C D | inbox: E". The tests of the
 * group share one product and, for the most part, one writer, but work on drafts of their own.
 * Edits sent through a client play the part of a co-writer while the page is open. The last two
 * tests start products of their own, one for a plain document and one with a test model.
 */
import { lookup, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import { dropBeatsOps } from "@model/outline/board-drops";
import { beatsPath } from "@model/outline/cards";
import type { Episode } from "@model/outline/season";
import { boardOf, scriptOf } from "@model/outline/test-outline";
import { testModel } from "@service/ai/test-model";
import type { Locator, Page } from "playwright-core";
import { beforeAll, describe, expect, onTestFinished, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, choose, chooseByKeys, patient, press, sees, typeAtEndOf, writable } from "./gestures";
import { Writer } from "./writer";

/**
 * The name must match exactly and comes from the card's title. Once a title has changed, a card
 * has to be looked for under the new one: "B" no longer finds a card named "B!".
 */
const card = (page: Page, name: string) =>
  page.locator("#board-page").getByRole("article", { name, exact: true });
/**
 * Matches a part of the text and ignores case, so a short name may find several rows.
 */
const row = (page: Page, text: string) => page.locator(".contents-row", { hasText: text });
/**
 * Joins the texts in page order with blanks, so two cards give "A B" and no card gives an empty
 * string. The check is made when a matcher such as `toBe` is awaited on the result.
 */
const titles = (page: Page, selector: string) =>
  expect.poll(async () => (await page.locator(selector).allInnerTexts()).join(" "), patient);

async function drag(from: Locator, to: Locator) {
  const page = from.page();
  // Takes hold close to the upper left corner, where the pointer is less likely to meet a text or
  // a button.
  await from.hover({ position: { x: 12, y: 5 } });
  await page.mouse.down();
  // A place may widen while something is dragged.
  await to.hover({ position: { x: 40, y: 10 }, force: true });
  // The second point differs from the first so that the pointer moves again over the place, which
  // may have changed its size since. Browsers announce a drop target on such moves. `force` skips
  // the test whether something else lies in the way, which the dragged thing could.
  await to.hover({ position: { x: 44, y: 12 }, force: true });
  await page.mouse.up();
}

/** Beats A to D with a heading and a line each; A starts the act "One" and C the act "Two". */
async function story(writer: Writer): Promise<string> {
  // A beat that begins an act carries its name. B and D have none and so belong to the act before
  // them.
  const acts: Readonly<Record<string, string>> = { A: "One", C: "Two" };
  const beats = [..."ABCD"].map((name) =>
    newParagraph(":outline/beat", { title: { t: name }, "act-name": acts[name] }),
  );
  // The heading is tied to its beat by id, while the line after it has no id and belongs to it by
  // its place. The script thus reads A1 A2 B1 B2 C1 C2 D1 D2.
  const lines = beats.flatMap(({ id, title }): Paragraph[] => [
    newParagraph(":scene", { content: { t: `${title?.t}1` }, "beat-id": id }),
    newParagraph(":action", { content: { t: `${title?.t}2` } }),
  ]);
  // The ids are made here and not by the server, so the headings can point to beats that are
  // stored a moment later.
  const draft = await writer.newDraft(lines);
  await writer.edit(draft, [":insert-paragraphs-after", { path: beatsPath, paragraphs: beats }]);
  return draft;
}

describe("the outline of a screenplay", () => {
  let product: Product;
  let writer: Writer;
  beforeAll(async () => {
    product = await startProduct({ flavour: "kestrane" });
    writer = await Writer.signUp(product);
  });

  // Reads the document again at each poll. `show` chooses the form: `boardOf` for acts and cards,
  // `scriptOf` for the order of the lines in the script.
  const stored = (draft: string, show = boardOf) =>
    expect.poll(async () => show({ document: await writer.document(draft) }), patient);

  // Moves the beat as an edit of `who`, past the open page, which learns of it like any other
  // change from outside.
  const toInbox = (who: Writer, draft: string, title: string) =>
    who.change(draft, (document) => {
      // Looks for the start of the title, because the writer may be in the middle of lengthening
      // it: "B" still finds "B and".
      const beat = Array.from(values(document.paragraphs)).find((each) => each.title?.t.startsWith(title))!;
      return dropBeatsOps({ document }, { "beat-ids": [beat.id], "inbox?": true, now: new Date() });
    });

  // The full stop typed after the move shows whether the field has kept the focus, since no click
  // comes in between.
  test("who types in a name or a title goes on there when a co-writer moves its beat, and can undo it", async () => {
    const draft = await story(writer);
    const other = await Writer.signUp(product);
    await writer.share(draft, other);
    const page = await writer.open(`/drafts/${draft}`);
    await writable(page);
    // `act` has been started by the time it is passed in, so it runs while the words are typed. It
    // is awaited before the full stop, which therefore comes after the move is stored.
    const typeWhile = async (words: string, act: Promise<unknown>) => {
      // Slowly enough for the edit to come in the middle.
      await page.keyboard.type(words, { delay: 100 });
      await act;
      await page.keyboard.type(".");
    };
    await page.locator(".contents-act").last().click(patient);
    await press(page, "End");
    await typeWhile(" goes on in the contents", toInbox(other, draft, "C"));
    // C began the act "Two". When it goes to the inbox the act lives on with D, and the name that
    // was being typed goes with the act.
    await stored(draft).toBe("One: A B | Two goes on in the contents.: D | inbox: C");
    await row(page, "B").getByRole("button", { name: "Edit beat" }).first().click();
    await typeWhile(" goes on in the inbox", toInbox(other, draft, "B"));
    await stored(draft).toContain("B goes on in the inbox.");

    await page.goto(`${product.url}/drafts/${draft}?view=board`);
    await page.locator(".beat-card").first().click(patient);
    await page.locator(".column-name").first().click();
    await press(page, "End");
    await page.keyboard.type(" act");
    await stored(draft).toContain("One act: A");
    // The focus stays in the name after the undo, so "!" gives "One!" without another click.
    await press(page, "Control+z");
    await stored(draft).toContain("One: A");
    await page.keyboard.type("!");
    await stored(draft).toContain("One!: A");
    // B and C are in the inbox by now, and their scenes have left the script with them.
    const headings = (await writer.texts(draft)).filter(([kind]) => kind === ":scene");
    expect(headings.map(([, text]) => text)).toEqual(["A1", "D1"]);
  });

  test("undoing a new note leads back to the card before it, which is in the inbox by now", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}?view=board`);
    await page.locator("nav, header").getByText("Outline", { exact: true }).first().click(patient);
    await page.locator(".treatment-title").nth(1).click(patient);
    await press(page, "Control+Alt+n");
    // The note must be stored before the beat is moved. The undo then has to take back the note
    // and leave the later move, made by an edit from outside, as it is.
    await expect.poll(async () => (await writer.document(draft)).notes?.length, patient).toBe(1);
    await toInbox(writer, draft, "B");
    await stored(draft).toContain("inbox: B");
    await press(page, "Control+z");
    // Typed without a click: "B!" shows that the caret is back in the title, though the card has
    // changed its place.
    await page.keyboard.type("!");
    await stored(draft).toContain("inbox: B!");
  });

  // The pointer rests in one place all the time, so the card vanishes and returns beneath it. Its
  // title is changed straight after that, and the board must show the new title and not one it has
  // kept for the card under the pointer.
  test("a card that comes back under the pointer shows what is written in it then", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}?view=board`);
    const { paragraphs, outline } = await writer.document(draft);
    // The defaults serve the type checker. `null` stands for a place before the first beat.
    const [first = null, second = ""] = outline?.beats ?? [];
    const beat = lookup(paragraphs, second)!;
    // One block serves both for taking the beat out and for putting it back, so it returns behind
    // A each time.
    const block = { path: beatsPath, "after-paragraph-id": first, paragraphs: [beat] };
    await card(page, "B").hover(patient);
    // The browser may see the pointer there before it sees the card.
    for (let turn = 0; turn < 4; turn++) {
      await writer.edit(draft, [":remove-paragraphs-after", block]);
      await card(page, "B").waitFor({ state: "detached", ...patient });
      await writer.edit(draft, [":insert-paragraphs-after", block]);
      await card(page, "B").waitFor(patient);
      const typed = { "paragraph-id": beat.id, field: ":title" as const };
      // Position 1 is right behind "B". The deletion below takes the same character away again, so
      // each turn starts from the title "B".
      await writer.edit(draft, [":change-content", { ...typed, change: [{ p: 1, i: "!" }] }]);
      await card(page, "B!").waitFor(patient);
      await writer.edit(draft, [":change-content", { ...typed, change: [{ p: 1, d: "!" }] }]);
      await card(page, "B").waitFor(patient);
    }
  });

  test("a template is named and rearranged, and script, contents, treatment, arc and a co-writer follow", async () => {
    const draft = await writer.newDraft();
    const other = await Writer.signUp(product);
    await writer.share(draft, other);
    // The co-writer's page shows the text with the contents beside it, so the two pages check two
    // shapes of one outline.
    const [page, theirs] = await Promise.all([
      writer.open(`/drafts/${draft}?view=board`),
      other.open(`/drafts/${draft}`),
    ]);
    await button(page, "Basic 3-act").click(patient);
    await page.getByRole("textbox", { name: "New act" }).first().fill("One");
    await press(page, "Enter"); // goes on in the act's first card
    for (const name of ["A", "B", "C"]) {
      // The first card has the focus already. For the others the first card that is still untitled
      // is clicked, and as naming a card takes it out of that search, the next one is found each
      // time.
      if (name !== "A") await card(page, "Untitled beat").first().click();
      await page.keyboard.type(name);
      // Enter goes from the title to the text of the card.
      await press(page, "Enter");
      await page.keyboard.type(`About ${name}`);
      await card(page, name).getByText(`About ${name}`).waitFor(patient);
      await press(page, "Control+-");
    }
    await stored(draft).toBe("One: A | Act 2: B | Act 3: C");

    await drag(card(page, "B"), card(page, "A"));
    // A card that is dropped on another lands behind it. B was the one card of its act, so the act
    // "Act 2" disappears with the move.
    await stored(draft).toBe("One: A B | Act 3: C");
    // An act is dragged by its handle and takes all its cards along: "One" goes behind "Act 3"
    // with A and B.
    await drag(page.locator(".act-handle").first(), page.locator(".column-beats").last());
    await stored(draft).toBe("Act 3: C | One: A B");
    await drag(page.locator(".act-handle").last(), page.locator(".column-beats").first());
    await stored(draft).toBe("One: A B | Act 3: C");
    // Takes back the last of the three drags alone, which leaves the order of the second one, C A
    // B. The contents on both pages, the arc and the treatment are then measured against it.
    await press(page, "Control+z");
    await titles(theirs, ".contents-row.is-beat .row-title").toBe("C A B");
    await titles(page, ".contents-row.is-beat .row-title").toBe("C A B");

    await page.getByRole("button", { name: "Arc view" }).click();
    await expect.poll(() => page.locator(".arc-labels text").allTextContents()).toEqual(["C", "A", "B"]);
    // The arc is waited for without being chosen again, so the view must outlast a reload.
    await page.reload();
    await page.locator(".arc-labels text").first().waitFor(patient);
    await page.locator("nav, header").getByText("Outline", { exact: true }).first().click();
    await titles(page, ".treatment-text").toBe("About C About A About B");
  });

  test("scenes follow their cards and rows, and one undo takes a drop back", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}?view=board`);
    await card(page, "A").waitFor(patient);
    await drag(card(page, "A"), card(page, "C"));
    // A moves behind C and takes its heading and its line along. The undo then restores cards and
    // script in one step.
    await stored(draft, scriptOf).toBe("B1 B2 C1 C2 A1 A2 D1 D2");
    await press(page, "Control+z");
    await stored(draft).toBe("One: A B | Two: C D");

    await drag(card(page, "B"), page.locator(".board-inbox"));
    await stored(draft).toBe("One: A | Two: C D | inbox: B");
    // A beat in the inbox has no scene in the script, so the row of its heading goes from the
    // contents.
    await row(page, "B1").waitFor({ state: "detached", ...patient });
    await drag(row(page, "D1"), row(page, "A1"));
    // D is dropped on A and lands behind it. The lines of B are absent because B is still in the
    // inbox.
    await stored(draft, scriptOf).toBe("A1 A2 D1 D2 C1 C2");
  });

  test("a row's words that are selected to beyond its edge make way for what is typed", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}`);
    const rows = page.locator(".contents-row.is-beat");
    // The double click opens the title for writing, and the mouse then selects in it by hand.
    await rows.first().dblclick(patient);
    const title = rows.first().locator("[contenteditable=true]").first();
    // Begins the selection before the first letter. The pointer goes by way of the middle of the
    // title into the next row, so that the selection is well under way when it crosses the edge.
    await title.hover({ position: { x: 1, y: 8 }, ...patient });
    await page.mouse.down();
    await title.hover();
    await rows.nth(1).hover();
    await page.mouse.up();
    await page.keyboard.type("Rain");
    // "Rain" has replaced the whole of "A" and nothing of "B", although the button was released
    // over the row of B.
    await stored(draft).toBe("One: Rain B | Two: C D");
  });

  test("a beat that is begun while the contents hide beats gets the name that is typed", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}`);
    await writable(page);
    await button(page, "Hide beats").click(patient);
    // Puts the caret into the scene of B, so the new beat has to come after it, at the end of the
    // act "One".
    await typeAtEndOf(page, "B2", "!", "#page-container");
    await press(page, "ControlOrMeta+Shift+b");
    // Typed at once, with no wait for a field. The letters must neither get lost nor land in the
    // script.
    await page.keyboard.type("Rain");
    await stored(draft).toBe("One: A B Rain | Two: C D");
  });

  test("cards and columns are moved by keys alone", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}?view=board`);
    // Opens a menu by focus and Enter and picks the entries by keys, submenu first. No mouse takes
    // part.
    const move = async (opener: Locator, ...entries: readonly string[]) => {
      await opener.focus();
      await press(page, "Enter");
      await chooseByKeys(page, ...entries);
    };
    const menuOf = (name: string) => button(card(page, name), "Beat menu");
    await card(page, "A").waitFor(patient);
    await move(menuOf("B"), "Move", "Move up");
    await stored(draft).toBe("One: B A | Two: C D");
    // The card has a new place on the board, and the focus must have followed its menu button
    // there. Otherwise someone without a mouse would have to find it again.
    await expect.poll(() => menuOf("B").evaluate((menu) => menu === document.activeElement)).toBe(true);
    await move(menuOf("B"), "Move", "Move down");
    await stored(draft).toBe("One: A B | Two: C D");
    await move(menuOf("B"), "Remove beat", "Move beat to inbox");
    await stored(draft).toBe("One: A | Two: C D | inbox: B");
    // The inbox is closed at first. It has to be opened before the menu in its card can take the
    // focus.
    await page.locator(".board-inbox [aria-expanded=false]").press("Enter");
    // Choosing an act by its name puts the beat at the end of that act: C D B.
    await move(menuOf("B"), "Move", "Two");
    await stored(draft).toBe("One: A | Two: C D B");
    // The last column is the act "Two", which goes to the left with all three cards.
    await move(button(page, "Column menu").last(), "Move", "Move left");
    await stored(draft).toBe("Two: C D B | One: A");
  });

  test("tags, an assignee, a sequence and a link are kept, and a point of the arc moves only when dragged", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}?view=board`);
    await card(page, "A").click(patient);
    await page.keyboard.type("#Rain");
    // Enter would act on a list that isn't there yet if the option were not waited for.
    await page.getByRole("option", { name: "Create storyline 'Rain'" }).waitFor();
    await press(page, "Enter");
    await card(page, "A").locator(".card-synopsis").click();
    await page.keyboard.type("See [[ra");
    // The option to create a note is the sign that the list is ready. Enter then puts in "Rain",
    // which is found by "ra", and not a new note.
    await page.getByRole("option", { name: "Create note 'ra'" }).waitFor();
    await press(page, "Enter");
    // Typed without a blank before it. The link brings one along, as the stored "See Rain too"
    // shows.
    await page.keyboard.type("too");
    await button(card(page, "B"), "Beat menu").click();
    await choose(page, "Make beginning of sequence");
    await button(card(page, "B"), "Beat menu").hover();
    await button(card(page, "B"), "Add assignee").click();
    await page.getByRole("option").first().click();
    await press(page, "Escape");
    await button(page, "Return to board menu").click();

    await page.getByRole("button", { name: "Arc view" }).click();
    await button(page.locator("#canvas"), "A").dblclick();
    await button(page.locator(".arc-editor"), "Rain").click();
    const point = page.getByRole("slider");
    // A click without movement leaves the value as it was, which the next line checks. The pointer
    // is still on the point, so the following press and move drag it from there.
    await point.click();
    await expect.poll(() => point.getAttribute("aria-valuenow")).toBe("50");
    await page.mouse.down();
    // Goes far down in two steps, so that the drag consists of more than one movement. The stored
    // value must end at -100.
    await page.mouse.move(300, 899, { steps: 2 });
    await page.mouse.up();

    // Gathers what the steps above have left: the text and the storyline value of A, then the
    // sequence and the assignee of B. The values lie under the ids of the storyline and of the
    // writer's account.
    const kept = async () => {
      const { paragraphs, outline } = await writer.document(draft);
      const [a, b] = (outline?.beats ?? []).map((id) => lookup(paragraphs, id));
      const plot = outline?.plots?.[0] ?? "";
      const account = String((await writer.client.ask([":current-account"]))["id"]);
      return [a?.content, lookup(a?.["story-values"], plot), b?.sequence, lookup(b?.assignees, account)];
    };
    // Compares just the fields named here, so the link may carry more than its range. From 4 to 8
    // are the letters of "Rain" in "See Rain too".
    await expect
      .poll(kept, patient)
      .toMatchObject([
        { t: "See Rain too", ms: [{ start: 4, end: 8 }] },
        -100,
        { name: "New Sequence" },
        true,
      ]);
  });

  test("what is typed after a beat or an act has begun is its name", async () => {
    const draft = await writer.newDraft();
    const page = await writer.open(`/drafts/${draft}?view=board`);
    // The name is typed straight after the menu entry is chosen, so the act's name field must have
    // taken the focus from the menu.
    const begins = async (name: string) => {
      await button(card(page, name), "Beat menu").click();
      await choose(page, "Make beginning of act");
      await page.keyboard.type(`Part ${name}`);
    };
    await button(page, "Add first beat").click(patient);
    await page.keyboard.type("A");
    await button(page, "Add beat").first().click();
    await page.keyboard.type("B");
    await begins("B");
    // A comes first and so stands at the beginning of an act already. Its break is removed first,
    // and then it can begin one that is named anew.
    await button(card(page, "A"), "Beat menu").click();
    await choose(page, "Remove act break");
    await begins("A");
    await stored(draft).toBe("Part A: A | Part B: B");
    // The caret in A decides where the command from the palette puts the new beat: behind A, in
    // "Part A".
    await card(page, "A").locator("[data-text-of]").first().click();
    await press(page, "Control+k");
    await page.keyboard.type("add beat");
    await press(page, "Enter");
    await page.keyboard.type("C");
    await stored(draft).toBe("Part A: A C | Part B: B");
  });

  test("a double click between two cards adds one", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}?view=board`);
    // The first gap of the board lies between A and B. If both clicks of the pair counted, there
    // would be another untitled card beside "Rain".
    await page.getByTitle("Add beat", { exact: true }).first().dblclick(patient);
    await page.keyboard.type("Rain");
    await stored(draft).toBe("One: A Rain B | Two: C D");
  });

  test("a card is written on while the window is narrow, and when it is wide again", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}?view=board`);
    await card(page, "B").click(patient);
    await card(page, "B").locator(".card-synopsis").click();
    await page.keyboard.type("It rains.");
    // Leaves the caret in front of the full stop, so the words typed later must come before it.
    await press(page, "ArrowLeft");
    // Nobody presses a key and turns a tablet within one frame.
    await page.evaluate(() => new Promise(requestAnimationFrame));
    // The words are typed right after each change of the window, without a click. " in the" goes
    // in at the narrow width and " valley" at the wide one, which together give "It rains in the
    // valley.".
    for (const [width, typed] of [
      [500, " in the"],
      [1440, " valley"],
    ] as const) {
      await page.setViewportSize({ width, height: 900 });
      await page.keyboard.type(typed);
    }
    const written = async () => {
      const { paragraphs, outline } = await writer.document(draft);
      return lookup(paragraphs, outline!.beats![1]!)?.content?.t;
    };
    await expect.poll(written, patient).toBe("It rains in the valley.");
  });

  test("a phone has no board: beats are added and named in the contents", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}`, { viewport: { width: 390, height: 800 } });
    await button(page, "Done").click(patient);
    await page.locator(".narrow-tabs").getByText("Contents").click();
    await row(page, "B1").click({ button: "right" });
    await choose(page, "Add beat below");
    // The focus may lie on the title itself or on an element within it, and the selector takes
    // either.
    await page
      .locator(".row-title [contenteditable=true]:focus, .row-title[contenteditable=true]:focus")
      .waitFor();
    await page.keyboard.type("New");
    // The next ones come faster than they are analysed.
    for (const name of ["Swift", "Later"]) {
      // Shift+Enter begins the next beat from within the name of the last. The names must keep
      // their order even though nothing is waited for in between: New, Swift, Later.
      await press(page, "Shift+Enter");
      await page.keyboard.type(name);
    }
    await stored(draft).toBe("One: A B New Swift Later | Two: C D");

    await row(page, "B1").click({ button: "right" });
    await choose(page, "Focus script on beat");
    await button(page, "Remove section focus").click(patient);
    // C1 lies outside the section of B, so it can be seen only when the focus on that section has
    // been removed.
    await page.locator("#page-container").getByText("C1").waitFor(patient);
    await page.locator(".narrow-tabs").getByText("Contents").click();

    // The page is too short to scroll there, and so keeps the bar with the way back.
    await row(page, "D1").click();
    await page.locator("#page-container [contenteditable=true]:focus").waitFor(patient);
    await button(page, "Done").click();
    await button(page, "Back").click(patient);
    await page.waitForURL("**/desk**", patient);
  });

  test("the caret stays in the section that the script is focused on", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}`);
    await writable(page);
    await page.getByRole("tab", { name: "Contents" }).click();
    // This "x" is the older of the two steps that are undone below, and it lies outside the
    // section that is shown then.
    await typeAtEndOf(page, "A2", "x", "#page-container");
    await row(page, "C1").click({ button: "right" });
    await choose(page, "Focus script on beat");
    await page.locator("[contenteditable=true]:focus", { hasText: "C1" }).waitFor();
    // Goes to the end of C1 without a click, as focusing on a beat sets the caret there.
    await page.keyboard.type("y");
    // The second step is one that the page doesn't show.
    await press(page, "ControlOrMeta+z", "ControlOrMeta+z");
    // The two undos have taken back "y" and then "x" in A2, which is out of sight. The caret must
    // not follow the second one, so "z" makes "C1z" while A2 is as it was.
    await page.keyboard.type("z");
    const texts = async () => (await writer.texts(draft)).map(([, text]) => text).join(" ");
    await expect.poll(texts, patient).toBe("A1 A2 B1 B2 C1z C2 D1 D2");

    await page.getByText("Outline", { exact: true }).click();
    await row(page, "D1").click({ button: "right" });
    await choose(page, "Focus script on beat");
    await page.getByText("Script", { exact: true }).click();
    // The focus on D was chosen while the outline was shown, and the caret has to be in its
    // heading as soon as the script comes back.
    await page.locator("[contenteditable=true]:focus", { hasText: "D1" }).waitFor();
    await page.keyboard.type("!");
    await expect.poll(texts, patient).toBe("A1 A2 B1 B2 C1z C2 D1! D2");

    await page.getByText("Beats", { exact: true }).click();
    await card(page, "A").getByText("A", { exact: true }).click(patient);
    // A lies outside the section last focused on, and still "?" must land in its heading.
    await button(card(page, "A"), "Open beat in script").click(patient);
    await page.keyboard.type("?");
    await expect.poll(texts, patient).toBe("A1? A2 B1 B2 C1z C2 D1! D2");
  });

  // Runs once on the board and once in the treatment. The second writer uses the board both times,
  // since the drag needs it.
  test.each(["board", "outline"])(
    "who writes in a card of the %s follows it into the closed inbox",
    async (view) => {
      const draft = await story(writer);
      const other = await Writer.signUp(product);
      await writer.share(draft, other);
      const [page, theirs] = await Promise.all([
        writer.open(`/drafts/${draft}?view=${view}`),
        other.open(`/drafts/${draft}?view=board`),
      ]);
      await page.locator("#board-page, .treatment").getByText("B", { exact: true }).first().click(patient);
      // Goes from the title to the card's text, where "They " is written before the card is moved.
      await press(page, "Enter");
      await page.keyboard.type("They ");
      await card(theirs, "B").waitFor(patient);
      await drag(card(theirs, "B"), theirs.locator(".board-inbox"));
      // Nobody opens the inbox on this page. It has to open by itself to show the card that is
      // being written in.
      await page.locator(".board-inbox").getByText("They").waitFor(patient);
      // Continues the sentence without a click. "They meet." comes out whole only if the caret has
      // moved with the card.
      await page.keyboard.type("meet.");
      await card(page, "B").getByText("They meet.").waitFor(patient);
    },
  );

  test("who names a beat in the arc follows it into the inbox", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}?view=arc`);
    await button(page.locator("#canvas"), "B").dblclick(patient);
    // The double click has opened the name with the caret at its end. "B" grows to "B and", then
    // the beat is moved, and " on" must still reach it.
    await page.keyboard.type(" and");
    await toInbox(writer, draft, "B");
    // The card is looked for on the board page under the name typed so far, so those words must
    // have survived the move.
    await card(page, "B and").waitFor(patient);
    await page.keyboard.type(" on");
    await stored(draft).toBe("One: A | Two: C D | inbox: B and on");
  });

  test("who goes from the board into the text is there again after a reload", async () => {
    const draft = await story(writer);
    const page = await writer.open(`/drafts/${draft}`);
    await writable(page);
    await page.getByText("Beats", { exact: true }).click();
    await card(page, "A").waitFor(patient);
    // Clicking a row of the contents leaves the board for the text and sets the caret in that
    // heading.
    await row(page, "C1").click();
    await page.keyboard.type("x");
    // Waits until the letter is stored, so the reload can't come before it.
    await stored(draft, scriptOf).toBe("A1 A2 B1 B2 C1x C2 D1 D2");
    await page.reload();
    await writable(page);
    // The caret is where it was, in the heading of C, and not on the board that was open before.
    await page.locator("[contenteditable=true]:focus", { hasText: "C1x" }).waitFor(patient);
  });

  test("a card takes a commenter's comment, which its row of the contents shows", async () => {
    const [draft, commenter] = [await story(writer), await Writer.signUp(product)];
    // The third argument gives the right to comment but not to write. Leaving it out, as other
    // tests do, lets the other writer edit.
    await writer.share(draft, commenter, "comment");
    const page = await commenter.open(`/drafts/${draft}?view=board`);
    await card(page, "B").click(patient);
    await button(card(page, "B"), "Open comments").click();
    await page.locator(".comment-composer [contenteditable=true]:focus").waitFor(patient);
    // The composer has the focus when it opens, which the line above waits for, and Control+Enter
    // sends the comment.
    await page.keyboard.type("Too late?");
    await press(page, "Control+Enter");
    await titles(page, ".row-comment-text").toBe("Too late?");
  });

  test("whoever a beat is assigned to from its menu can be searched for", async () => {
    const page = await writer.open(`/drafts/${await story(writer)}`);
    await row(page, "A1").waitFor(patient);
    await button(page, "Beat menu").first().click(patient);
    await page.getByRole("menuitem", { name: "Add assignee" }).click(patient);
    const search = page.getByPlaceholder("Search collaborators...");
    await search.waitFor(patient);
    // Typed without a click into the search, which has opened from a menu. The letters must all
    // arrive there and not be taken as keys of the menu.
    await page.keyboard.type("Wri");
    await expect.poll(() => search.inputValue(), patient).toBe("Wri");
  });

  test("a card that the board doesn't highlight stays open for its comment", async () => {
    // What the board highlights stays set for its writer.
    const other = await Writer.signUp(product);
    const page = await other.open(`/drafts/${await story(other)}?view=board`);
    // None of the beats is assigned to this writer, so the new card isn't highlighted either.
    await button(page, "Highlight beats assigned to me").click(patient);
    await page.getByTitle("Add beat", { exact: true }).first().click(patient);
    await page.keyboard.type("Rain");
    await button(card(page, "Rain"), "Open comments").click(patient);
    // Goes into the comment field that has just opened. If the card closed because it isn't
    // highlighted, the words would have nowhere to go.
    await page.keyboard.type("Why?");
    await page.locator(".comment-composer", { hasText: "Why?" }).waitFor(patient);
  });

  test("the board of a merge frames the card that the copy has moved", async () => {
    const page = await writer.open(`/drafts/${await story(writer)}?view=board`);
    await button(page.locator("#editor-bar"), "New Branch Copy").click(patient);
    await page.getByRole("menuitem", { name: "Private Copy for Me" }).first().click();
    await button(page, "Create Branch Copy").click();
    await button(page, "Merge").waitFor(patient);
    // The copy has to be loaded and open to changes before a row can be dragged, and a draggable
    // row shows both.
    await page.locator(".contents-row[draggable=true]").first().waitFor(patient);
    await drag(row(page, "D1"), row(page, "A1"));
    await button(page, "Merge").click(patient);
    // The first row of differences is the sign that the merge has been worked out.
    await page.locator(".hunk-row").first().waitFor(patient);
    await page.locator("nav, header").getByText("Beats", { exact: true }).first().click();
    // D has gone past B and C, but those two must not be marked as moved.
    await titles(page, ".beat-card.is-moved .card-title").toBe("D");
  });

  test("a reader sees every layout and can change nothing", async () => {
    const draft = await story(writer);
    // This beat has no heading in the script and so lies in the inbox, which is why the contents
    // speak of one there.
    const unplaced = newParagraph(":outline/beat", { title: { t: "E" } });
    await writer.edit(draft, [":insert-paragraphs-after", { path: beatsPath, paragraphs: [unplaced] }]);
    const reader = await Writer.signUp(product);
    await writer.share(draft, reader, "readonly");
    const page = await reader.open(`/drafts/${draft}?view=board`);
    // A count isn't waited for and would be 0 on an empty page as well. The click makes sure that
    // the cards are there, and that opening one gives a reader no field.
    await card(page, "A").click(patient);
    // Gathers whatever could change something on the board or in the contents: things to drag,
    // text to edit, enabled inputs and elements that act as buttons.
    const changers = page
      .locator("#board-page, #nav-list")
      .locator("[draggable=true], [contenteditable=true], input:enabled, [role=button]");
    expect(await changers.count()).toBe(0);
    await page.getByRole("button", { name: "Arc view" }).click();
    await page.locator(".arc-labels text").first().waitFor({ state: "attached" });
    expect(await changers.count()).toBe(0);
    await page.goto(`/drafts/${draft}`);
    // The reader's menu need only exist in the page, visible or not. For the beat in the inbox
    // there is none at all.
    await button(row(page, "A"), "Beat menu").waitFor({ state: "attached" });
    await button(page.locator(".contents-header"), "Inbox 1").click();
    await row(page, "E").waitFor();
    expect(await button(row(page, "E"), "Beat menu").count()).toBe(0);

    const empty = await writer.newDraft();
    await writer.share(empty, reader, "readonly");
    await page.goto(`/drafts/${empty}?view=board`);
    // An empty board shows a reader a message, whereas a writer is offered a button for the first
    // beat.
    await sees(page, "No beats present");
  });

  test("a season outline makes episode scripts, and a beat moves from one to another", async () => {
    const { body } = await writer.client.mutate(":projects/create", { name: "Tides", kind: ":bible" });
    const projectId = (body as { "then-params": { "project-id": string } })["then-params"]["project-id"];
    // The new project names its outline, and that record names the draft to open. Both have to be
    // asked for in turn before there is an address.
    const project = await writer.client.ask([":projects", projectId]);
    const bible = String((await writer.client.ask([":scripts", project["bible-id"]]))["master-id"]);
    const page = await writer.open(`/drafts/${bible}`);
    await button(page, "1 episode").click(patient);
    await card(page, "Untitled beat").click();
    await page.keyboard.type("Storm");
    // Begins another episode, whose name field takes the focus, so "Ebb" becomes its name and not
    // that of a beat.
    await press(page, "Control+Shift+a");
    await page.keyboard.type("Ebb");
    // Until the letters that waited for the field are written, the first card has no name either.
    await card(page, "Storm").waitFor();
    await card(page, "Untitled beat").click();
    await page.keyboard.type("Calm");
    await stored(bible).toBe("Episode 1: Storm | Ebb: Calm");
    await press(page, "Control+-");
    await button(page, "Title Page").click();
    await page.locator(".title-page").waitFor(patient);
    // The title page stands alone here: the outline of a season has no paragraphs of script on the
    // page.
    expect(await page.locator("#page-container [data-paragraph-id]").count()).toBe(0);
    await button(page, "Season Overview").click();
    await button(page.locator("#board-page"), "More...").click();
    await choose(page, "Create episodes");
    await page.getByRole("dialog").getByRole("button", { name: /^ok$/i }).click();

    const locked = page.locator(".board-column.is-locked");
    // Each of the two episodes has become a script of its own, and its column in the season
    // outline is locked.
    await expect.poll(() => locked.count(), patient).toBe(2);
    await card(page, "Storm").click();
    await button(page, "Move beat").click();
    await button(page, "Click to move here").click();
    // Listens for the load before the click that sets it off. It is awaited afterwards, so the
    // cards that are read next belong to the reloaded page.
    const reloaded = page.waitForEvent("load", patient);
    await button(page, "Move beat to different episode").click();
    await reloaded;
    await expect
      .poll(() => locked.last().locator(".card-title").allInnerTexts(), patient)
      .toEqual(["Calm", "Storm"]);
    // As when a co-writer was still writing in the beat, whose words stay in the season outline.
    const { episodes = [] } = (await writer.client.ask([":outline/episodes", bible])) as {
      episodes?: Episode[];
    };
    const calm = episodes.flatMap(({ beats }) => beats).find(({ title }) => title?.t === "Calm")!;
    // A beat with the id of "Calm" but another title, put into the season outline. The outline
    // then holds its own version beside the one in the episode's script.
    const late = { ...newParagraph(":outline/beat", { title: { t: "Calm at last" } }), id: calm.id };
    const place = { path: beatsPath, "after-paragraph-id": null };
    await writer.edit(bible, [":insert-paragraphs-after", { ...place, paragraphs: [late] }]);
    await sees(page, "Calm at last");
    // The version of the outline shows up on the page, while the episode's column goes on showing
    // what the script holds.
    expect(await locked.last().locator(".card-title").allInnerTexts()).toEqual(["Calm", "Storm"]);
    // A phone has no board, so its contents lead to the episodes.
    const phone = await writer.open(`/drafts/${bible}`, { viewport: { width: 390, height: 800 } });
    await button(phone, "Contents").click(patient);
    // The second episode of the list opens as a text that can be written in.
    await phone.locator(".is-episode").nth(1).click(patient);
    await writable(phone);
    await button(locked.last(), "Open episode").click();
    await button(page, "Add act").waitFor(patient);
  });
});

test("in a document, beats are headings whose level Tab changes", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "plumetta" }));
  const draft = await writer.newDraft();
  const page = await writer.open(`/drafts/${draft}?view=board`);
  await button(page, "Add first column").click(patient);
  await page.keyboard.type("Beans");
  await press(page, "Enter");
  await page.keyboard.type("Planting");
  // A new card is a heading of the second level, and Tab lowers it by one. This is why "Planting"
  // is stored as `:heading-3`.
  await press(page, "Tab");
  await titles(page, ".row-title").toBe("Beans Planting");
  await expect
    .poll(async () => (await writer.texts(draft)).slice(1), patient)
    .toEqual([
      [":heading-1", "Beans"],
      [":general", ""],
      [":heading-3", "Planting"],
    ]);
  // The new block comes behind the whole of "Beans", its empty paragraph included, and stands one
  // level below it. That puts the second-level heading in front of "Planting".
  await row(page, "Beans").click({ button: "right" });
  await choose(page, "Add block below");
  await expect
    .poll(async () => (await writer.texts(draft)).map(([kind]) => kind), patient)
    .toEqual([":title", ":heading-1", ":general", ":heading-2", ":heading-3"]);

  // A card that was left by Escape takes nobody from their place in the text.
  const text = page.locator("#page-container [data-text-of]", { hasText: "Beans" });
  await button(page, "Write").click();
  await text.click(patient);
  await press(page, "End");
  await page.keyboard.type(" a");
  await button(page, "Outline").click();
  await card(page, "Planting").click(patient);
  await press(page, "Escape");
  await button(page, "Write").click();
  // Finishes the word that was begun with " a" before the visit to the outline. "Beans and peas"
  // shows that the caret has returned to the heading and not to the card.
  await page.keyboard.type("nd peas");
  await text.getByText("Beans and peas").waitFor(patient);

  // The sign of a footnote is no part of a name.
  await button(page, "Insert footnote").click();
  await page.locator(".notes-picker input:focus").waitFor();
  await page.keyboard.type("Of 1788\n");
  await text.locator("[data-reference=footnote]").waitFor(patient);
  // Typed behind the marker, so the name in the contents has to leave out a sign that stands in
  // its middle.
  await page.keyboard.type("!");
  await titles(page, ".row-title").toContain("Beans and peas!");

  // A block whose line is no heading any more has a name of its own, also in the contents.
  await typeAtEndOf(page, "Planting", "", "#page-container");
  // Turns the heading into a plain paragraph. The next shortcut gives the block a card again, and
  // a name typed in that card must appear in the contents, as the line no longer supplies one.
  await press(page, "Control+0");
  await button(page, "Outline").click();
  await press(page, "Control+Alt+Shift+b");
  await typeAtEndOf(page, "Planting", " beds", ".beat-card");
  await titles(page, ".row-title").toContain("Planting beds");
});

test("the assistant drafts an outline, and its later suggestions are decided one by one", async () => {
  // Level 1 becomes a column and level 2 a card, so "Beans" isn't among the card titles below.
  const beat = (text: string, level: number) => ({ text, synopsis: "", level });
  // The first answer is the draft, the second the suggestions. The second refers to beats by their
  // place in the outline: "b2" is Planting, behind which Harvest is to go, and "b3" is Weeds.
  const answers = [
    { beats: [beat("Beans", 1), beat("Planting", 2), beat("Weeds", 2)] },
    {
      changes: [
        { change: "add", id: "x", "prev-id": "b2", ...beat("Harvest", 2) },
        { change: "remove", id: "b3" },
      ],
    },
  ];
  // Each request takes the next answer, whatever it asks. The test therefore depends on exactly
  // two requests in this order, and one more would find the list empty.
  const model = await testModel(() => JSON.stringify(answers.shift()));
  // Registered at once, so the model is closed even if a later step fails.
  onTestFinished(model.close);
  const writer = await Writer.signUp(await startProduct({ environment: model.env }));
  await writer.client.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  const page = await writer.open(`/drafts/${await writer.newDraft()}?view=board`);
  await button(page, "Create an AI outline").click(patient);
  await page.locator(".outline-prompt [contenteditable=true]").click();
  await page.keyboard.type("A garden");
  await button(page, "Create outline draft").click();
  await titles(page, ".card-title").toBe("Planting Weeds");
  // The whole draft is one step: a single undo leaves no card, and the redo brings back both.
  await press(page, "Control+z");
  await titles(page, ".card-title").toBe("");
  await press(page, "Control+Shift+z");
  await titles(page, ".card-title").toBe("Planting Weeds");

  await page.locator("#sidebar-right-btn").click();
  await page.getByRole("tab", { name: "Suggestions" }).click();
  await page.locator(".suggestions-panel [contenteditable=true]").click();
  await page.keyboard.type("What now?");
  await press(page, "Control+Enter");
  // A card to be added and a card to be removed both count as suggested. Planting, which stays as
  // it is, doesn't.
  await titles(page, ".is-suggested .card-title").toBe("Harvest Weeds");
  const reject = card(page, "Weeds").getByRole("button", { name: "Reject AI suggestion" });
  // Refuses the removal of Weeds, so the card stays but is no longer marked. The undo brings the
  // suggestion back and not the text before it.
  await reject.click();
  await titles(page, ".is-suggested .card-title").toBe("Harvest");
  await press(page, "Control+z");
  await titles(page, ".is-suggested .card-title").toBe("Harvest Weeds");
  await reject.click();
  // Weeds has been refused again just before, so the one suggestion left to accept is Harvest. All
  // three cards remain, with Harvest behind Planting.
  await button(page, "Accept all suggestions").click();
  await titles(page, ".beat-card:not(.is-suggested) .card-title").toBe("Planting Harvest Weeds");
});
