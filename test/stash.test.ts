/*
 * Checks how paragraphs are set aside from a draft's text, edited there and put back, in both a
 * screenplay and a general document. Each test starts from its own draft, in which the two middle
 * paragraphs are already stashed, and acts on the page. It then compares the stored document, in a
 * compact text form, with what is expected. The product and the writer are shared by the tests of
 * one flavour.
 */
import { type Keyword, lookup } from "@model/data";
import { childOrder } from "@model/document/paragraph";
import type { Locator, Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { patient } from "./gestures";
import { Writer } from "./writer";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).first();
const fontOf = (part: Locator) => part.evaluate((element) => getComputedStyle(element).fontFamily);
/**
 * The match is exact and limited to the text itself, so the same words on a stash card are not
 * found.
 */
const onPage = (page: Page, text: string) => page.locator("#page-container").getByText(text, { exact: true });

// The whole suite runs once for each pair, with its own product and with paragraphs of the kind
// given here.
describe.each([
  ["kestrane", ":action"],
  ["plumetta", ":general"],
] as const)("the stash in %s", (flavour, kind: Keyword) => {
  let product: Product;
  let writer: Writer;
  beforeAll(async () => {
    product = await startProduct({ flavour });
    writer = await Writer.signUp(product);
  });

  /** A screenplay's sidebar opens on its story elements. */
  async function showStash(page: Page) {
    if (flavour === "kestrane") await page.getByRole("tab", { name: "Stash" }).click();
  }

  /** A draft whose second and third paragraph have been stashed. */
  async function stashed() {
    const draft = await writer.newDraft(["One", "Two", "Three", "Four"].map((text) => [kind, text]));
    const page = await writer.open(`/drafts/${draft}`);
    // Keys pressed before the page has settled and become editable could be lost, so this comes
    // before the first click.
    await page.locator(".page-container.is-settled:not(.is-read-only) .page-loaded").waitFor();
    await onPage(page, "Two").click();
    // Home puts the caret before "Two", and two steps down with Shift reach the start of "Four".
    // The selection thus covers "Two" and "Three" whole, and nothing of "Four".
    for (const key of ["Home", "Shift+ArrowDown", "Shift+ArrowDown"]) await page.keyboard.press(key);
    await button(page, "Stash").click();
    // Gives one string for the text and one for each stash item, read from the stored document. An
    // untitled item holding two paragraphs reads ": Two|Three", and with a title "Cuts:
    // Two|Three". An empty stash leaves just the first string.
    const stored = async () => {
      const { paragraphs, stash = [], "paragraph-order": order } = await writer.document(draft);
      // Without an argument the order of the document itself is used. An id that has no paragraph
      // leaves an empty place between the bars instead of throwing.
      const texts = (ids = order) => ids.map((id) => lookup(paragraphs, id)?.content?.t).join("|");
      const items = stash.map((id) => lookup(paragraphs, id)!);
      return [
        texts(),
        ...items.map((item) => `${item["stash-title"] ?? ""}: ${texts(item["paragraph-order"])}`),
      ];
    };
    // The whole list is compared, so an item left behind in the stash fails as surely as a wrong
    // text.
    const saved = (...expected: readonly string[]) => expect.poll(stored, patient).toEqual(expected);
    await saved("One|Four", ": Two|Three");
    return { draft, page, saved, card: page.locator(".stash-card"), editor: page.locator(".stash-editor") };
  }

  test("an item is opened, written in, given a title and returned to its place", async () => {
    const { page, saved, card, editor } = await stashed();
    await page.locator("#sidebar-right-btn").hover();
    await showStash(page);
    await card.getByText("Three").click();
    await editor.locator(".paragraph-text:focus").waitFor();
    await page.keyboard.type("!\nMore");
    // The pointer leaves the sidebar button, which was only hovered and not clicked, so the open
    // editor has to stay without it.
    await page.mouse.move(100, 400);
    await editor.getByLabel("Stash title").fill("Cuts");
    await page.keyboard.press("Enter");
    await editor.locator(".paragraph-text:focus").waitFor();
    // Enter in the title has put the caret back behind "More", so the question mark lands there.
    // Home and Shift+ArrowLeft then select just the break before "More?", and Backspace joins it
    // to "Three!", which gives "Three!More?".
    for (const key of ["?", "Home", "Shift+ArrowLeft", "Backspace"]) await page.keyboard.press(key);
    await saved("One|Four", "Cuts: Two|Three!More?");
    await page.getByRole("button", { name: "Return stash to" }).click();
    await saved("One|Two|Three!More?|Four");
    await expect.poll(() => editor.count()).toBe(0);
    // One undo takes the whole return back: the paragraphs leave the text, and the item has its
    // title and its edits again.
    await button(page, "Undo").click();
    await saved("One|Four", "Cuts: Two|Three!More?");
  });

  test("a card is retitled, deleted while it is open, brought back and dragged into the text", async () => {
    const { page, saved, card, editor } = await stashed();
    await page.locator("#sidebar-right-btn").click();
    await showStash(page);
    const title = card.getByLabel("Stash title");
    await title.fill("Later");
    // Escape leaves the title field but keeps what was filled in, as the next line shows.
    await page.keyboard.press("Escape");
    await saved("One|Four", "Later: Two|Three");
    // A word of the title doesn't take the item along.
    await title.dblclick({ position: { x: 12, y: 8 } });
    // The drag starts on the word just selected in the title field. If it moved the item, the
    // later expectations of "One|Four" would fail.
    await title.dragTo(onPage(page, "One"), { sourcePosition: { x: 12, y: 8 } });
    await card.getByText("Two").click();
    await editor.waitFor();
    await button(page, "Delete stash").click();
    await saved("One|Four");
    await page.getByText("The Stash", { exact: true }).waitFor();
    expect(await editor.count()).toBe(0);
    await page.keyboard.press("Control+z");
    // Undo has brought the card back. Dropped on "Four", its paragraphs go in after that one, and
    // the item leaves the stash.
    await card.getByText("Two").dragTo(onPage(page, "Four"));
    await saved("One|Four|Two|Three");
  });

  test("the open item keeps the caret while the window shrinks and grows", async () => {
    const { page, saved, card, editor } = await stashed();
    await page.locator("#sidebar-right-btn").click();
    await showStash(page);
    await card.getByText("Two").click();
    await editor.locator(".paragraph-text:focus").waitFor();
    // Each round types its index, so a caret that moved or was lost shows in the text: rounds 0, 1
    // and 2 must end as "Three012".
    for (const [step, width] of [800, 600, 1200].entries()) {
      // The width is taken before the resize, and a change of it tells that the new layout has
      // arrived. Typing earlier would test the old one.
      const before = (await editor.boundingBox())?.width;
      await page.setViewportSize({ width, height: 800 });
      await expect.poll(async () => (await editor.boundingBox())?.width, patient).not.toBe(before);
      await editor.locator(".paragraph-text:focus").waitFor();
      await page.keyboard.type(`${step}`);
    }
    await saved("One|Four", ": Two|Three012");
  });

  test("whoever wrote in an item and searches now goes on there when a co-writer deletes it", async () => {
    const { draft, page, saved, card, editor } = await stashed();
    await page.setViewportSize({ width: 2200, height: 1000 });
    await page.locator("#sidebar-right-btn").click();
    await showStash(page);
    await card.getByText("Two").click();
    await editor.locator(".paragraph-text:focus").waitFor();
    await page.getByRole("tab", { name: "Notes" }).click();
    const search = page.locator("#notes-list-search");
    await search.click();
    const { paragraphs, stash = [] } = await writer.document(draft);
    const item = lookup(paragraphs, stash[0]!)!;
    const lines = item["paragraph-order"]!.map((id) => lookup(paragraphs, id)!);
    // The co-writer first takes the lines out of the item and then the item out of the stash,
    // passing it with an empty order to match what is left of it by then.
    await writer.edit(
      draft,
      [":remove-paragraphs-after", { path: childOrder(item.id), paragraphs: lines }],
      [
        ":remove-paragraphs-after",
        { path: [":document", ":stash"], paragraphs: [{ ...item, "paragraph-order": [] }] },
      ],
    );
    await editor.waitFor({ state: "detached" });
    // No click comes before the typing, so the letters reach the search field only if the editor's
    // removal left the focus there.
    await page.keyboard.type("Tides");
    await expect.poll(() => search.inputValue()).toBe("Tides");
    await saved("One|Four");
  });

  test("a narrow window shows the open item in place of the list", async () => {
    const { page, saved, card, editor } = await stashed();
    // Taken while the page is still wide, to compare with the card in the narrow layout.
    const pageFont = await fontOf(onPage(page, "One"));
    await page.setViewportSize({ width: 390, height: 800 });
    await button(page, "Done").click();
    await page.locator(".narrow-tabs").getByText("Stash").click();
    expect(await fontOf(card.getByText("Two"))).toBe(pageFont);
    await card.getByText("Two").click();
    await editor.locator(".paragraph-text:focus").waitFor();
    // Select-all stays within the open item: both its paragraphs become one "X", while "One|Four"
    // is untouched.
    for (const key of ["Control+a", "X"]) await page.keyboard.press(key);
    await button(page, "Done").click();
    await button(page, "Back").click();
    await card.getByText("X", { exact: true }).waitFor();
    await saved("One|Four", ": X");
  });
});
