/*
 * Checks what surrounds the text in a real browser: the navigation bar, sidebars, dialogs, browser
 * history, lost connections and the bars of a phone. Many tests put the caret behind the word
 * "Rain", take a detour through some part of the frame, type on without clicking the text, and
 * compare with what the server has stored. A word typed with the focus in the wrong place would be
 * missing there or stand in the wrong spot. Others measure boxes on the screen to find out whether
 * one part lies over another.
 */
import { makeScript } from "@model/document/fixtures";
import { newParagraph } from "@model/document/new-paragraph";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { newNoteOps } from "@model/notes/note-ops";
import { beatsPath } from "@model/outline/cards";
import { field, newScript, thenOf } from "@service/test-client";
import { devices, type Locator, type Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import {
  button,
  choose,
  drop,
  keyboardOverPage,
  patient,
  press,
  sees,
  typeAtEndOf,
  writable,
} from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

/**
 * Shared by nearly all tests here, so one that kills it has to restart it before it ends.
 */
let product: Product;

beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
});

const bar = (page: Page) => page.getByRole("navigation", { name: "Navigation" });
/**
 * Matches part of a text, so it still finds the line once it reads "Rain falls" or "Rainbow".
 */
const line = (page: Page) => page.getByRole("main").getByText("Rain").first();

/**
 * Leaves the caret at the end of "Rain" in a draft that is in sync. The options go to the browser
 * page, which is how the phone tests set their screen and touch.
 */
async function writing(options = {}) {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":action", "Rain"]]);
  const page = await writer.open(`/drafts/${draft}`, options);
  // Being in the document is enough, because a narrow screen need not show this button.
  await button(page, "Saved and synced.").waitFor({ state: "attached" });
  await line(page).click();
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.keyboard.press("End");
  // Reads the first paragraph as the server has it, so it proves that the words have arrived and
  // not merely that they show.
  const saved = () => expect.poll(async () => (await writer.texts(draft))[0]?.[1], patient);
  return { writer, draft, page, saved };
}

test("the sync dot tells when words are on this device only", async () => {
  const { page, saved } = await writing();
  await product.kill();
  // Typing starts once the page knows that the line is lost, so the words are certain to be
  // written offline.
  await button(page, "Offline. Saved locally.").waitFor(patient);
  await page.keyboard.type(" falls");
  await page.locator("#connection-status").click({ modifiers: ["Control", "Alt"] });
  await page.getByRole("region", { name: "Connection monitor" }).getByText("Disconnected").waitFor();
  await product.restart();
  await button(page, "Saved and synced.").waitFor(patient);
  await saved().toBe("Rain falls");
});

test("a co-writer's face shows whether they are here", async () => {
  const { writer, draft, page } = await writing();
  const bob = await Writer.signUp(product, "Bob");
  await writer.share(draft, bob);
  const other = await bob.open(`/drafts/${draft}`);
  await bar(page).locator("[aria-label=Bob].is-online").waitFor(patient);
  await other.close();
  await bar(page).locator("[aria-label=Bob].is-away").waitFor(patient);
});

test("a script is renamed in the bar, and the ways lead to its neighbour, back and home", async () => {
  const writer = await Writer.signUp(product);
  const made = await writer.client.mutate(":projects/create", { name: "Saltmarsh" });
  // The client needs the new project's id for both scripts, since it is the shared project that
  // makes them neighbours.
  const project = { "project-id": field(field(made.body, "then-params"), "project-id") };
  const pilot = await newScript(writer.client, { ...project, title: "Pilot" });
  const second = await newScript(writer.client, { ...project, title: "Second" });
  const page = await writer.open(`/drafts/${pilot.draft}`);
  await button(page, "Rename script").click();
  await page.getByLabel("Title", { exact: true }).fill("Low Water");
  await page.keyboard.press("Enter");
  await button(page, "Low Water").click();
  await page.getByRole("menuitem", { name: "Second" }).click();
  await page.waitForURL(`**/drafts/${second.draft}`);
  await button(page, "Second").waitFor();
  // A menu that fades away still has its entries.
  await page.getByRole("menuitem", { name: "Second" }).waitFor({ state: "detached" });
  // The right click lists scripts instead of going to the desk. The first script must appear there
  // under its new name, although it was opened as "Pilot".
  await button(page, "Go to Desk").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Low Water" }).click();
  await page.waitForURL(`**/drafts/${pilot.draft}`);
  await button(page, "Saltmarsh").waitFor();
  await button(page, "Go to Desk").click();
  await page.waitForURL("**/desk");
  await button(page, "Create").click();
  await page.getByRole("menuitem", { name: "New Project" }).waitFor();
});

test("writing goes on at the caret after a dialog", async () => {
  const { page, saved } = await writing();
  await button(page, "Rename script").click();
  await page.getByLabel("Title", { exact: true }).fill("Low Water");
  await page.keyboard.press("Enter");
  // Nothing clicks the text here: the dialog has to give the focus back by itself, or the typed
  // words are lost.
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.keyboard.type(" falls");
  await saved().toBe("Rain falls");

  // An undo that comes while the settings fade out means the text, too.
  await button(page, "Settings").click();
  await button(page, "All Settings").click(patient);
  await page.locator("#settings-modal").waitFor();
  await page.keyboard.press("Escape");
  // Pressed right after Escape, without waiting for the settings to be gone. It must take back "
  // falls" in the text.
  await page.keyboard.press("Control+z");
  await saved().toBe("Rain");
});

test("theme and font follow the preferences, and the writer signs out there", async () => {
  const { page } = await writing();
  await button(page, "Settings").click();
  await button(page, "Dark").click();
  await page.locator("html.dark-mode").waitFor();
  await page.locator("#settings-fonts").getByText("Courier Prime").click();
  await page.getByRole("option", { name: "Courier Prime Sans" }).click();
  await page.locator("main.mono-courier-prime-sans").waitFor();
  await page.getByRole("switch", { name: "Headers and footers" }).click();
  await page.locator("main.is-condensed").waitFor();
  await button(page, "Sign out").click();
  await button(page, "OK").click();
  await page.getByLabel("Email").waitFor();
  // A session that still held would lead back in after the reload, so the sign-in form has to come
  // up a second time.
  await page.reload();
  await page.getByLabel("Email").waitFor();
});

/** The buttons in a part of the window that show there, but can't be pressed. */
const covered = async (part: Locator) => {
  // A part without buttons would yield an empty list and pass for uncovered, so at least one has
  // to show first.
  await part.getByRole("button").first().waitFor(patient);
  return part.getByRole("button").evaluateAll((buttons) =>
    buttons.flatMap((each) => {
      const { x, y, width, height } = each.getBoundingClientRect();
      // Tests the middle of the button: at x 100, y 20 and 40 by 20 in size, that is the point
      // (120, 30). A hit on an icon inside the button counts as the button. A point outside the
      // window hits nothing, so such a button is listed as well.
      const hit = document.elementFromPoint(x + width / 2, y + height / 2);
      // Gives the name instead of a count, so a failing test tells which button is covered.
      return each.contains(hit) ? [] : (each.ariaLabel ?? each.textContent);
    }),
  );
};

/**
 * The setting is saved before a page is opened, so the page starts with the right sidebar pinned.
 * The product is passed in because one test runs on another flavour.
 */
const withBothSidebars = async (on: Product) => {
  const writer = await Writer.signUp(on);
  const pinned = { p: [":sidebar-right", ":unpinned?"], v: false };
  await writer.client.mutate(":account/update-settings", { changes: [pinned] });
  return writer;
};

test.each([1280, 1440])("between two sidebars, %i pixels wide, nothing lies over a button", async (width) => {
  const writer = await withBothSidebars(product);
  const page = await writer.open("/desk", { viewport: { width, height: 800 } });
  await drop(page, { "tide.fdx": fdxXml(makeScript({ pages: 1 }).document, { title: "Tide" }) });
  await sees(page, "Rate the import quality");
  await writable(page);
  // The sidebar has to take room beside the page. A floating one would leave the toolbar wider
  // than this test means it to be.
  await page.locator("#sidebar-right:not(.is-floating)").waitFor();

  const toolbar = page.getByRole("toolbar", { name: "Editor toolbar" });
  await typeAtEndOf(page, "FADE IN:", "\nWaves.\nWind.", "#page-container");
  // From the end of "Wind." this selects back to the start of "Waves." and cuts both paragraphs,
  // which brings up the paste notice while the rating box is still open.
  await press(page, "Shift+ArrowUp", "Shift+Home", "Control+x");
  await sees(page, "Paste to move paragraphs");
  expect(await covered(toolbar)).toEqual([]);
  // A trial click makes the checks of a real one, also that nothing else would receive it, but
  // presses nothing. So the rating box itself must be free, too.
  await page.getByRole("heading", { name: "Rate the import quality" }).click({ trial: true });

  await button(toolbar, "More").click();
  await choose(page, "Format Check");
  const check = page.getByRole("region", { name: "Formatting Check" });
  expect(await covered(check)).toEqual([]);
  await check.getByRole("heading").click({ trial: true });
  // The check's box is closed before the spellcheck opens its own.
  await button(check, "Deactivate Checker").click();

  await page.locator("#page-container .spelling").first().click({ button: "right" });
  await choose(page, "Spellcheck document");
  const spellcheck = page.getByRole("region", { name: "Spellcheck document" });
  await button(spellcheck, "Next").waitFor();
  expect(await covered(spellcheck)).toEqual([]);
});

test("on a phone an open comment lies over the spellcheck's box", async () => {
  const writer = await Writer.signUp(product);
  // The misspelt word provides the mark from which the spellcheck is opened.
  const page = await writer.open(`/drafts/${await writer.newDraft([[":action", "Rain fallls."]])}`);
  await page
    .locator("#page-container .spelling")
    .first()
    .click({ button: "right", ...patient });
  await choose(page, "Spellcheck document");
  await page.locator(".spelling-tour").waitFor();
  await typeAtEndOf(page, "Rain", "", "#page-container");
  await press(page, "Control+Alt+m");
  await page.locator(".comment-card [contenteditable=true]:focus").waitFor(patient);
  // As low as above a keyboard.
  await page.setViewportSize({ width: 390, height: 300 });
  // Runs inside the page, so it can use nothing from the test around it. It takes the rectangle
  // that both boxes share and asks what is on top in its middle. Boxes at 0 to 390 by 100 to 300
  // and at 10 to 380 by 200 to 280 share 10 to 380 by 200 to 280, so the point is (195, 240).
  const whereTheyMeet = () => {
    const places = [".comment-card", ".spelling-tour"].map((each) =>
      document.querySelector(each)!.getBoundingClientRect(),
    );
    const left = Math.max(...places.map((place) => place.left));
    const right = Math.min(...places.map((place) => place.right));
    const top = Math.max(...places.map((place) => place.top));
    const bottom = Math.min(...places.map((place) => place.bottom));
    // Boxes that don't meet fail the test as well, since there would be nothing to tell about
    // which lies on top.
    if (left >= right || top >= bottom) return "apart";
    const hit = document.elementFromPoint((left + right) / 2, (top + bottom) / 2);
    return hit?.closest(".comment-card") ? "comment" : "box";
  };
  await expect.poll(() => page.evaluate(whereTheyMeet), patient).toBe("comment");
});

test("an archived copy can be brought back while lines wait to be pasted", async () => {
  const writer = await Writer.signUp(product);
  const lines = ["Dawn.", "Waves.", "Wind."].map((text) => [":action", text] as const);
  const draft = await writer.newDraft(lines);
  const copy = thenOf(await writer.client.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"];
  // The copy has just been made, so the toggle archives it.
  await writer.client.mutate(":drafts/toggle-archived", { "draft-id": copy });
  const page = await writer.open(`/drafts/${copy}`);
  await typeAtEndOf(page, "Wind.", "", "#page-container");
  await press(page, "Shift+ArrowUp", "Shift+Home", "Control+x");
  await sees(page, "Paste to move paragraphs");
  expect(await covered(page.locator(".archived-pill"))).toEqual([]);
});

test("a block's note opens from its row of the contents", async () => {
  const writer = await withBothSidebars(await startProduct({ flavour: "plumetta" }));
  const { note, ops } = newNoteOps({ title: { t: "Sowing" } });
  const block = newParagraph(":outline/beat", { title: { t: "Beans" }, "note-id": note.id });
  // The heading names the block by its id and the block names the note, which is how the heading's
  // row in the contents comes to offer the note. The ids are needed before the draft is made, so
  // the block is built first and inserted afterwards.
  const heading = newParagraph(":heading-1", { content: { t: "Beans" }, "beat-id": block.id });
  const draft = await writer.newDraft([heading]);
  await writer.edit(draft, ...ops, [":insert-paragraphs-after", { path: beatsPath, paragraphs: [block] }]);
  const page = await writer.open(`/drafts/${draft}`);
  const row = page.locator(".contents-row", { hasText: "Beans" });
  await button(row, "Open note").waitFor(patient);
  expect(await covered(row)).toEqual([]);
});

test("in focus mode the bar goes away and comes back under the pointer", async () => {
  const { page, saved } = await writing();
  await button(page, "Focus mode").click();
  await page.locator("#navbar.is-hidden").waitFor();
  await page.keyboard.type(" falls");
  await saved().toBe("Rain falls");
  // Ten pixels from the top calls the bar back, and moving down to 400 sends it away again.
  await page.mouse.move(700, 10);
  await page.locator("#navbar:not(.is-hidden)").waitFor();
  await page.mouse.move(700, 400);
  await page.locator("#navbar.is-hidden").waitFor();
  await button(page, "Exit focus mode").click();
  await page.getByRole("toolbar", { name: "Editor toolbar" }).getByText("Main Draft").waitFor();
});

test("in focus mode the bar lies over no button of a developed note or of the board", async () => {
  const writer = await Writer.signUp(product);
  const { note, ops } = newNoteOps({ title: { t: "Storm" } });
  const act = newParagraph(":outline/beat", { title: { t: "Night" } });
  const draft = await writer.newDraft([[":action", "Rain"]]);
  await writer.edit(draft, ...ops, [":insert-paragraphs-after", { path: beatsPath, paragraphs: [act] }]);
  const page = await writer.open(`/drafts/${draft}?view=develop&note-id=${note.id}`);
  await button(page, "Close fullscreen").waitFor(patient);
  await press(page, "Control+d");
  // Measured only after the bar has gone, so the buttons are looked at in focus mode and not on
  // the way there.
  await page.locator("#navbar.is-hidden").waitFor();
  expect(await covered(page.locator(".note-panel > header"))).toEqual([]);
  await press(page, "Control+Alt+b");
  expect(await covered(page.locator("#board-page header").first())).toEqual([]);
});

test("writing goes on at the caret after the bars' menus and switches", async () => {
  const { page, saved } = await writing();
  await button(page, "Script").click();
  await page.getByRole("switch", { name: "Mark changes" }).click();
  await button(page, "Previous change").click();
  await page.keyboard.type(" often");
  await saved().toBe("Rain often");
  await button(page, "Settings").click();
  await button(page, "Dark").click();
  await page.keyboard.press("Escape");
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.keyboard.type(" falls");
  await button(page, "Snapshots").click();
  // Escape has to wait for the menu, or it would be pressed before there is anything to close.
  await page.getByRole("menuitem").first().waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.type(" here");
  await page.keyboard.press("Control+Alt+n");
  await page.locator("[data-field=':title']:focus").waitFor();
  // The note stays open while the caret returns to the script, so closing it is a detour of its
  // own.
  await page.locator("#page-container [data-text-of]", { hasText: "Rain" }).click();
  await page.keyboard.press("End");
  // It takes the keyboard along.
  await button(page, "Close note").click();
  await button(page, "Snapshots").click();
  await page.getByRole("menuitem").first().waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.type(" too");
  // Each word was typed after a different detour. Their order shows that every one of them left
  // the caret where it was.
  await saved().toBe("Rain often falls here too");
});

test("writing goes on at the caret after a reload", async () => {
  const { page, saved } = await writing();
  await page.keyboard.press("Home");
  // The browser tells of a moved caret after the key.
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  await page.reload();
  await page.locator("[contenteditable=true]:focus").waitFor(patient);
  await page.keyboard.type("More ");
  await saved().toBe("More Rain");
});

test("Back leads from the outline to the beats, to the words, and only then out of the draft", async () => {
  const { page, saved } = await writing();
  const chosen = (view: string) =>
    expect.poll(() => button(bar(page), view).getAttribute("aria-pressed"), patient).toBe("true");
  await button(bar(page), "Beats").click();
  await chosen("Beats");
  await button(bar(page), "Outline").click();
  await chosen("Outline");
  await page.goBack();
  await chosen("Beats");
  await page.goBack();
  // The step back to the words must bring the caret along, since the typing follows without a
  // click.
  await page.locator("[contenteditable=true]:focus").waitFor(patient);
  await page.keyboard.type(" falls");
  await saved().toBe("Rain falls");
  await page.goForward();
  await chosen("Beats");
  await button(bar(page), "Outline").click();
  await chosen("Outline");
  // What a draft opens with is no step.
  const entries = () => page.evaluate(() => history.length);
  const before = await entries();
  await page.reload();
  await chosen("Outline");
  // The reload opens the draft in the outline again. If that were entered as a step, the history
  // would be longer and Back would need an extra press.
  expect(await entries()).toBe(before);
});

// Each row holds the keys pressed before leaving, what is typed on return and the text that
// results. The selected word isn't replaced: " falls" goes behind it and gives "Rain falls".
// Escape after Home leaves the caret in front, so "More " comes before "Rain".
test.each([
  ["selected a word", ["Home", "Shift+End"], " falls", "Rain falls"],
  ["pressed Escape", ["Home", "Escape"], "More ", "More Rain"],
])("who has %s and looks at the desk writes on at that place", async (_, keys, typed, text) => {
  const { page, saved } = await writing();
  await press(page, ...keys);
  await button(page, "Go to Desk").click();
  await page.waitForURL(/desk/);
  await page.goBack();
  await page.locator("[contenteditable=true]:focus").waitFor(patient);
  await page.keyboard.type(typed);
  await saved().toBe(text);
});

test("who has scrolled away from the caret looks at the desk and goes on reading", async () => {
  const writer = await Writer.signUp(product);
  const lines = Array.from({ length: 80 }, (_, index) => [":action", `Line ${index}`] as const);
  const page = await writer.open(`/drafts/${await writer.newDraft(lines)}`);
  const text = (index: number) => page.getByRole("main").getByText(`Line ${index}`, { exact: true });
  await text(2).click();
  await page.locator("[contenteditable=true]:focus", { hasText: "Line 2" }).waitFor();
  await text(40).evaluate((element) => element.scrollIntoView({ block: "start" }));
  // A negative top means that the line with the caret has left the window, which is the situation
  // to be tested.
  await expect.poll(async () => (await text(2).boundingBox())!.y).toBeLessThan(0);
  await button(page, "Go to Desk").click();
  await page.waitForURL(/desk/);
  await page.goBack();
  await page.locator("[contenteditable=true]:focus").waitFor(patient);
  const { height } = page.viewportSize()!;
  // Looks two lines below the one that was scrolled to the top, which leaves some play for a small
  // shift. A line without a box counts as out of view.
  const isInView = async () => {
    const top = (await text(42).boundingBox())?.y ?? -1;
    return top > 0 && top < height;
  };
  // The focus is back by now, yet it must not have pulled the view up to the caret's line.
  await expect.poll(isInView, patient).toBe(true);
});

test.each([
  [
    "the page is reloaded before it comes",
    async (page: Page) => {
      // The route has to go before the reload, or the new page would wait for the same scripts
      // again.
      await page.unroute(/\/late-.*\.js$/);
      await page.reload();
    },
  ],
  ["it doesn't come for long", () => undefined],
])("keys that wait for a field are in the text when %s", async (_, end) => {
  const { page, saved } = await writing();
  // The handler neither answers nor passes the request on, so these scripts stay under way for as
  // long as the route stands.
  await page.route(/\/late-.*\.js$/, () => {});
  await page.reload();
  await page.locator("[contenteditable=true]:focus").waitFor(patient);
  // Asks for the search field, whose code is held back. The keys typed meanwhile must not vanish:
  // both rows expect them in the script.
  await page.keyboard.press("Control+f");
  await page.keyboard.type(" falls, and falls");
  await end(page);
  await saved().toBe("Rain falls, and falls");
});

test("without a database a lost line stops the writing, and no longer than it is lost", async () => {
  const { page, saved } = await writing();
  // An init script takes effect at the next load, before the page's own scripts, hence the reload
  // that follows.
  await page.addInitScript(() => Object.defineProperty(window, "indexedDB", { value: undefined }));
  await page.reload();
  await button(page, "Saved and synced.").waitFor(patient);
  await product.kill();
  const stop = page.getByRole("alertdialog", { name: "Can't work offline" });
  await stop.waitFor(patient);
  await product.restart();
  await page.getByRole("alertdialog").waitFor({ state: "detached", ...patient });
  await line(page).click();
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.keyboard.press("End");
  await page.keyboard.type(" falls");
  await saved().toBe("Rain falls");
});

test("on a phone one writes, undoes and goes back to the desk", async () => {
  const { page, saved } = await writing({ viewport: { width: 390, height: 844 }, hasTouch: true });
  await page.keyboard.type(" falls");
  await saved().toBe("Rain falls");
  await button(page, "Undo").tap();
  // Says only that something was taken back, because one undo need not cover all that was typed.
  await saved().not.toBe("Rain falls");
  await button(page, "Done").tap();
  await button(page, "Back").tap();
  await button(page, "Projects").tap();
  await page.getByRole("heading", { name: "Projects" }).first().waitFor();
});

test("on a phone one keeps another wording, copies the draft, merges and looks at an old version", async () => {
  const { page, saved } = await writing(devices["Pixel 7"]);
  const entry = (name: string) => page.getByRole("menuitem", { name }).first().tap();
  await button(page, "Element menu").tap();
  await entry("Alts");
  await entry("Save as Alt");
  await page.keyboard.type(" falls");
  await button(page, "Element menu").tap();
  await entry("Alts");
  await entry("Show Alts");
  // "Rain" was saved as the alternative and the line then became "Rain falls", so switching puts
  // the shorter wording back.
  await button(page, "Switch into document").tap();
  await saved().toBe("Rain");
  await button(page, "Done").tap();

  const drafts = page.getByRole("button", { name: "Untitled script" });
  await drafts.tap();
  await button(page, "New Branch Copy").tap();
  await entry("Private Copy for Me");
  await button(page, "Create Branch Copy").tap();
  // The bar must name the copy before anything is typed, or the letters would go into the main
  // draft.
  await page.getByRole("button", { name: "Branch copy" }).waitFor(patient);
  await line(page).tap(patient);
  await page.locator("[contenteditable=true]:focus").waitFor(patient);
  await page.keyboard.press("End");
  await page.keyboard.type("bow");
  await button(page, "Done").tap();
  await page.getByRole("button", { name: "Branch copy" }).tap();
  await button(page, "Merge").tap();
  await button(page, "Merge into Main").tap(patient);
  await page.locator(".merge-confirmation").getByText("Accept").tap(patient);
  await button(page, "Confirm Merge").tap();
  // `saved` still reads the main draft, whereas "bow" was typed into the copy. So "Rainbow" can
  // only have come through the merge.
  await saved().toBe("Rainbow");

  await drafts.tap(patient);
  await page.getByText("Full history").tap();
  await page.locator(".snapshot-row .covers-row").nth(1).tap();
  await button(page, "Back to current version").tap(patient);
  await line(page).waitFor(patient);
});

test("on a phone the text in which something is undone or found comes into sight", async () => {
  const { page, saved } = await writing(devices["Pixel 7"]);
  await button(page, "Done").tap();
  await button(page, "Notes").tap();
  await page
    .getByRole("button", { name: /new note/i })
    .first()
    .tap();
  await page.keyboard.type("Facts\nDeep Rain");
  await button(page, "Done").tap();
  await button(page, "Document").tap();
  await line(page).tap();
  // The last change was made in the note, so the undo, pressed in the script, has to bring the
  // note into sight.
  await button(page, "Undo").tap();
  await page.locator("[contenteditable=true]:focus", { hasText: "Facts" }).waitFor();
  await button(page, "Redo").tap();
  const note = page.locator("#note-contents");
  await note.getByText("Deep Rain").waitFor();
  await button(page, "Done").tap();

  await button(page, "Document").tap();
  await button(page, "Settings").tap();
  await button(page, "Search").tap();
  await page.keyboard.type("rain");
  // The search ignores case and finds "Rain" in the script and "Deep Rain" in the note. The first
  // step leads to the note, the second goes round to the script again.
  await page.getByText("1 of 2").waitFor(patient);
  await button(page, "Next result").tap();
  await note.locator(".found.target").waitFor();
  await button(page, "Next result").tap();
  await page.locator("#page-container .found.target").waitFor();
  // The search word went into its field and not into the script.
  await saved().toBe("Rain");
});

test("a keyboard that lies over the page covers neither the written line nor the bar", async () => {
  const writer = await Writer.signUp(product);
  const lines = Array.from({ length: 40 }, (_, index) => [":action", `Line ${index}`] as const);
  const page = await writer.open("/", devices["Pixel 7"]);
  // Has to be in place before the draft's page loads, which is why the browser page is first
  // opened elsewhere.
  await page.addInitScript(keyboardOverPage);
  await page.goto(`/drafts/${await writer.newDraft(lines)}`);
  await sees(page, "Line 9");
  const { height } = page.viewportSize()!;
  // Taps 100 pixels above the lower edge, so that the chosen line lies where a keyboard 300 pixels
  // high will cover it.
  await page.touchscreen.tap(80, height - 100);
  const written = page.locator("[contenteditable=true]:focus");
  await written.waitFor(patient);

  const bar = page.getByRole("toolbar", { name: "Editing toolbar" });
  const bottomOf = async (shown: Locator) => {
    const box = await shown.boundingBox();
    return Math.round(box!.y + box!.height);
  };
  await page.evaluate("cover(300)");
  await expect.poll(() => bottomOf(bar)).toBe(height - 300);
  // The bar is waited for first, as its upper edge is read once here and taken as the limit for
  // the line.
  await expect.poll(() => bottomOf(written)).toBeLessThanOrEqual((await bar.boundingBox())!.y);
  await page.evaluate("cover(0)");
  await expect.poll(() => bottomOf(bar)).toBe(height);
});

test("the keys of a screen keyboard, which names none, do what they do on others", async () => {
  const { page, writer, draft } = await writing(devices["Pixel 7"]);
  const devtools = await page.context().newCDPSession(page);
  // Sends a key press that carries no name, just the code 229. A command, if given, makes the
  // browser carry out the edit that goes with the key.
  const press229 = (command?: string) =>
    devtools.send("Input.dispatchKeyEvent", {
      type: "rawKeyDown",
      key: "Unidentified",
      windowsVirtualKeyCode: 229,
      ...(command && { commands: [command] }),
    });
  // Compares whole paragraphs with their types, unlike the helper in the other tests, because the
  // keys here also change the element.
  const saved = () => expect.poll(() => writer.texts(draft), patient);
  await press229("InsertNewline");
  // Two spaces stand for the Tab that it doesn't have.
  for (const text of [" ", " ", "NORA"]) {
    await press229();
    await devtools.send("Input.insertText", { text });
  }
  await saved().toEqual([
    [":action", "Rain"],
    [":character", "NORA"],
  ]);
  await page.keyboard.press("Home");
  // At the start of a line this joins it to the one before, and the joined line keeps the first
  // one's type, action.
  await press229("DeleteBackward");
  await saved().toEqual([[":action", "RainNORA"]]);
  // It offers what the clipboard holds, and types that in one go.
  await page.keyboard.press("End");
  await devtools.send("Input.insertText", { text: "Thunder.\nHail." });
  // The inserted text holds a line break, so it has to be split into paragraphs as a paste would
  // be.
  await saved().toEqual(["RainNORA", "Thunder.", "Hail."].map((text) => [":action", text]));
});

test("on a phone the writing bar tells that the line is lost", async () => {
  const { page, saved } = await writing({ viewport: { width: 390, height: 844 }, hasTouch: true });
  const warning = page.getByRole("toolbar", { name: "Formatting toolbar" }).getByText("Offline");
  await product.kill();
  await warning.waitFor(patient);
  const { x, width } = (await warning.boundingBox())!;
  // The right edge must lie within the 390 pixels of the screen, or part of the warning would be
  // cut off.
  expect(x + width).toBeLessThanOrEqual(390);
  // The tap must leave the keyboard with the text, since the typing goes on right after it.
  await warning.tap();
  await page.keyboard.type(" falls");
  await product.restart();
  await warning.waitFor({ state: "detached", ...patient });
  await saved().toBe("Rain falls");
});

test("on a phone the writing bar tells that sending has stalled", async () => {
  const { page, saved } = await writing({ viewport: { width: 390, height: 844 }, hasTouch: true });
  const warning = page.getByRole("toolbar", { name: "Formatting toolbar" }).getByText("Syncing...");
  await page.evaluate(() => {
    // Replaced on the prototype, so a socket that is already open is affected, too. While the
    // title is "stalled", messages are dropped without an error and the connection still looks
    // sound.
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (data) {
      if (document.title !== "stalled") send.call(this, data);
    };
    document.title = "stalled";
  });
  await page.keyboard.type(" falls");
  // The warning must not come up with the first key. It is due only once the sending has taken a
  // while.
  expect(await warning.count()).toBe(0);
  await warning.waitFor();
  await page.evaluate(() => (document.title = "sound"));
  // The dropped messages are not sent by themselves when the title changes. Breaking the line
  // gives the page a new connection on which to send the words.
  await product.kill();
  await product.restart();
  await saved().toBe("Rain falls");
  await warning.waitFor({ state: "detached", ...patient });
});

test("a writer whose error report finds no room gets back to the desk, and their words arrive", async () => {
  const { page, saved } = await writing();
  await page.route("**/debug/state", (route) => route.fulfill({ status: 507 }));
  await page.clock.install();
  await page.evaluate(() => {
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (data) {
      // Only messages that mention the editor are held back, so the rest of the connection goes on
      // as usual.
      if (!String(data).includes("editor/")) send.call(this, data);
    };
  });
  await page.keyboard.type(" falls");
  const dialog = page.getByRole("alertdialog", { name: "Sync error" });
  await expect
    .poll(async () => {
      // Each round of the poll moves the page's clock on by five seconds, so the error comes up
      // without a real wait of that length.
      await page.clock.runFor(5000);
      return dialog.count();
    }, patient)
    .toBe(1);
  // The dialog has to tell the writer that the words are kept, because the server doesn't have
  // them yet at this point.
  await dialog.getByText("stay on this device").waitFor();
  await button(page, "Back to desk").click();
  await page.waitForURL("**/desk", patient);
  await saved().toBe("Rain falls");
});

test.each(["the line is back", "its writer goes on"])(
  "the offline limit stops the writing until %s, and typing doesn't press its button",
  async (end) => {
    const { page, saved } = await writing();
    await page.clock.install();
    await product.kill();
    await button(page, "Offline. Saved locally.").waitFor(patient);
    const limit = page.getByRole("alertdialog", { name: "Browser offline limit" });
    // It comes within this sentence, however long a busy machine takes over it.
    await page.clock.pauseAt(Date.now() + 580_000);
    for (const letter of " falls, and falls") {
      await page.keyboard.type(letter);
      await page.clock.runFor(1500);
    }
    expect(await limit.count(), "in the middle of a sentence").toBe(0);
    // With the clock running again and no key pressed, the dialog may come, as it no longer
    // interrupts a sentence.
    await page.clock.resume();
    await limit.waitFor();
    // Typed while the dialog is open: the line break must not press its button, and the word must
    // not reach the text.
    await page.keyboard.type(" on\n");
    const goesOn = end === "its writer goes on";
    if (goesOn) {
      await button(limit, "Continue").click();
      await limit.waitFor({ state: "detached" });
      await page.keyboard.type(" on");
    }
    await product.restart();
    await limit.waitFor({ state: "detached", ...patient });
    // A single " on" is expected after Continue and none without it, so what was typed into the
    // dialog has left no trace in the script.
    await saved().toBe(`Rain falls, and falls${goesOn ? " on" : ""}`);
    await line(page).waitFor();
  },
);
