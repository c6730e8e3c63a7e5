/*
 * Follows one screenplay from a dropped text file through outline, shared writing, a merged
 * branch, tagging, scheduling and a table read to its exported PDF. It is a single long test
 * because the stages feed each other: the clock sentence Bob types is tagged as a prop, the
 * imported scenes are scheduled, and the word added in the branch must turn up in the PDF. Ada's
 * page moves between views of the same draft, so `writable` is awaited before typing after a
 * change of page.
 */
import { pagesOfPdf } from "@service/imports/test-files";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import {
  button,
  choose,
  drop,
  fromProductionMenu,
  patient,
  press,
  sees,
  typeAtEndOf,
  writable,
} from "./gestures";
import { Writer } from "./writer";

/**
 * The later steps find their place by these words: "Rain ticks", "nine minutes late" and the names
 * of both scenes. Changing them here means changing them there. Blank lines part the elements, and
 * a speech follows its speaker's name directly.
 */
const fountain = `INT. TIDE HOUSE - NIGHT

Rain ticks against the shutters.

NORA
You are nine minutes late.

EXT. CAUSEWAY - DAY

Black water closes over the marker post.

IVO
Nobody told me the road goes under.
`;

const tab = (page: Page, name: string) => page.getByRole("tab", { name }).click(patient);

test("a script goes from its import to the first day's call sheet", { timeout: 400_000 }, async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const [ada, bob] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Bob")];
  await ada.client.mutate(":account/update-settings", { changes: [{ p: [":table-reads?"], v: true }] });
  const page = await ada.open("/desk");
  await drop(page, { "low tide.fountain": fountain });
  await sees(page, "Rain ticks");
  // The import opens the new draft, and the last part of the page's path is its id, which the rest
  // of the test returns to.
  const draft = new URL(page.url()).pathname.split("/").at(-1)!;
  // Returns a polling expectation on the texts alone, without their types; the caller adds the
  // matcher, and must await it.
  const texts = () => expect.poll(async () => (await ada.texts(draft)).map(([, text]) => text), patient);

  // Outline.
  await page.goto(`${product.url}/drafts/${draft}?view=board`);
  await button(page, "Basic 3-act").click(patient);
  await page.locator("#board-page").getByRole("article", { name: "Untitled beat" }).first().click();
  await page.keyboard.type("The flood");
  await page.goto(`${product.url}/drafts/${draft}`);
  await writable(page);
  // The beat named on the board has to appear among the contents beside the script, so the outline
  // reached the draft and not just the board.
  await page.locator(".contents-row.is-beat", { hasText: "The flood" }).waitFor(patient);

  // Write and comment together.
  await ada.share(draft, bob);
  const other = await bob.open(`/drafts/${draft}`);
  await writable(other);
  // Typed in Bob's page and awaited in Ada's, which shows that the edit travels between two open
  // editors.
  await typeAtEndOf(other, "Rain ticks", " A clock stops.");
  await sees(page, "A clock stops.");
  await press(other, "Control+Alt+m");
  await other.locator(".comment-composer [contenteditable=true]:focus").waitFor(patient);
  await other.keyboard.type("Which clock?");
  await press(other, "Control+Enter");
  await tab(page, "Comments");
  await page.locator(".comment-list-item", { hasText: "Which clock?" }).waitFor(patient);

  // File a snapshot, write in a copy of one's own and merge it.
  await tab(page, "Drafts");
  await page.locator("#drafts--add-snapshot-btn").click();
  await page.getByRole("dialog").getByRole("textbox").fill("First draft");
  await button(page, "Save").click();
  await page.locator(".snapshot-row", { hasText: "First draft" }).waitFor(patient);
  await button(page.locator("#editor-bar"), "New Branch Copy").click();
  await page.getByRole("menuitem", { name: "Private Copy for Me" }).click();
  await button(page, "Create Branch Copy").click();
  // The copy is a draft with its own id. Until the address has changed, typing would still go into
  // the original, and the merge would have nothing to bring over.
  await page.waitForURL((url) => !url.pathname.endsWith(draft), patient);
  await writable(page);
  await typeAtEndOf(page, "nine minutes late", " Again.");
  await button(page.locator("#editor-bar"), "Merge").click(patient);
  await button(page, "Merge into Main").click(patient);
  await page.locator(".merge-confirmation").getByText("Accept").click(patient);
  await button(page, "Confirm Merge").click(patient);
  // Merging leads back to the original draft, where the added word is then looked for in the saved
  // text.
  await page.waitForURL(`**/drafts/${draft}`, patient);
  await texts().toContain("You are nine minutes late. Again.");
  await writable(page);

  // Tag a prop.
  await fromProductionMenu(page, "Breakdown Mode");
  await button(page, "Create Project").click(patient);
  await page.locator(".tag-chips").waitFor(patient);
  await page.locator("#page-container").getByText("Rain ticks").first().click();
  // Selects one word: the line ends in "stops.", so End and one step left put the caret before the
  // full stop, and five steps with Shift cover the five letters of "stops".
  await press(page, "End", "ArrowLeft", ...Array(5).fill("Shift+ArrowLeft"));
  // The two keys in turn file the selected word under Props, where the panel is then expected to
  // list it.
  await press(page, "x", "p");
  await page
    .locator(".production-panel")
    .getByRole("region", { name: "Props" })
    .getByText("stops")
    .waitFor(patient);

  // Schedule both scenes, and open the day's call sheet.
  await fromProductionMenu(page, "Publish Schedule");
  // The pages are locked before the version is published, and each message is awaited so that the
  // next click meets a finished step.
  await button(page, "Assign").click(patient);
  await button(page, "Lock all").click(patient);
  await sees(page, "All pages are locked");
  await button(page, "Publish version").click();
  await sees(page, "Current snapshot was published to schedule");
  await button(page, "Open Schedule").click();
  await button(page, "Create schedule").click(patient);
  const inbox = page.getByRole("grid", { name: "Unscheduled" });
  await inbox.getByText("Tide House").waitFor(patient);
  await button(page, "Inbox actions").click();
  await choose(page, "Move to board");
  // The tooltip under the pointer says it, too.
  const strip = page.getByRole("grid", { name: "Board" }).getByText("Causeway", { exact: true });
  await strip.first().waitFor(patient);
  await page.locator(".schedule-entry").getByText("Call Sheet", { exact: true }).click(patient);
  await page.locator("#call-sheet-editor").getByText("Day 1 of 1").waitFor(patient);

  // Hear it, and read the exported pages.
  await page.goto(`${product.url}/drafts/${draft}`);
  await button(page, "Table Read").click(patient);
  // Registered before Play is pressed, so the first clip can't slip by. A response without a
  // content type counts as an empty string and is passed over.
  const clip = page.waitForResponse(
    (response) => /audio/.test(response.headers()["content-type"] ?? ""),
    patient,
  );
  await button(page, "Play").click(patient);
  // Any status from the 200s will do, as browsers often ask for media in ranges and get 206.
  expect((await clip).status()).toBeLessThan(300);
  await button(page, "Pause").click(patient);
  const [answer] = await Promise.all([
    page.waitForResponse("**/export", patient),
    press(page, "Control+e", "Enter"),
  ]);
  const address = /http[^"]*\/exports\/[^"]*/.exec(await answer.text())![0];
  const pages = await pagesOfPdf(new Uint8Array(await (await fetch(address)).arrayBuffer()));
  // The sentence has gone from the import through the branch and the merge, so finding it in the
  // PDF covers the whole way.
  expect(pages.join("\n")).toContain("You are nine minutes late. Again.");
});
