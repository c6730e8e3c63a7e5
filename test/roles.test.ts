/*
 * Checks that people with different rights to the same script are offered different controls. One
 * walk through the editor, its menus, the reviews, the breakdown and the desk gathers the names of
 * usable controls, and the result for a reader, a commenter and the owner is compared with a fixed
 * list. Later parts look at someone who has a right to one copy alone, and at a project author who
 * didn't make the copy. Order matters, because the walk also tries to type into the script.
 */
import { share, thenOf } from "@service/test-client";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import { atRest, button, lateCode, patient, press, sees } from "./gestures";
import { Writer } from "./writer";

/**
 * The order counts: each walk's findings are returned in this order, and the owner's must equal
 * the whole list.
 */
const writing = [
  "New Branch Copy",
  "Branch copy menu",
  "Add comment",
  "Props",
  "Save new Snapshot",
  "Start a chat",
  "Request a review",
  "Rename",
  "Archive",
  "Delete",
];

/** Which of them can be pressed now. */
const offered = (page: Page): Promise<string[]> => atRest(page, () => offeredNow(page));

/**
 * Runs inside the page, where variables of this module can't be reached, so the names are handed
 * over as an argument.
 */
const offeredNow = (page: Page): Promise<string[]> =>
  page.evaluate((names) => {
    // Hidden and disabled controls are left out, so a button that is shown but greyed counts as
    // not offered.
    const all = [...document.querySelectorAll<HTMLElement>("button, [role=menuitem]")].filter(
      (each) => each.checkVisibility() && !each.matches(":disabled, [aria-disabled=true]"),
    );
    // A key or what it does may stand behind the name.
    const shown = all.flatMap((each) => [
      each.getAttribute("aria-label") ?? each.textContent,
      each.firstElementChild?.textContent,
      each.querySelector(".label-row")?.textContent,
    ]);
    // Names must match whole. Children that don't exist give undefined, which equals no name.
    return names.filter((name) => shown.includes(name));
  }, writing);

test("readers and commenters are offered only what they may do", { timeout: 180_000 }, async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const [ada, bob, cleo] = [
    await Writer.signUp(product, "Ada"),
    await Writer.signUp(product, "Bob"),
    await Writer.signUp(product, "Cleo"),
  ];
  const project = thenOf(await ada.client.mutate(":projects/create", { name: "Birds" }));
  const draft = await ada.newDraft([[":action", "A heron waits."]]);
  const { "script-id": script } = await ada.client.ask([":draft-infos", draft]);
  await ada.client.mutate(":scripts/move-to-project", { "script-id": script, ...project });
  const copy = thenOf(await ada.client.mutate(":drafts/fork", { "draft-id": draft, description: "Copy" }));
  await ada.client.mutate(":drafts/publish", { "draft-id": copy["copy-id"] });
  await ada.share({ "project-id": project["project-id"] }, bob, "readonly");
  await ada.share({ "project-id": project["project-id"] }, cleo, "comment");

  const seenBy = async (writer: Writer) => {
    const page = await writer.open(`/drafts/${draft}`);
    await lateCode(page);
    await sees(page, "Copy");
    await page.getByText("A heron waits.").first().click();
    // The typed letter tests the right to edit: the text must be unchanged after Bob and Cleo, and
    // end in "x" after Ada.
    await press(page, "End", "x");
    const found = await offered(page);
    for (const menu of ["More", "Snapshots"]) {
      const opener = button(page.locator("#editor-bar"), menu);
      // A menu button that isn't shown to this person is skipped, and what it would hold counts as
      // not offered.
      if (!(await opener.isVisible())) continue;
      await opener.click();
      await page.getByRole("menu").waitFor(patient);
      found.push(...(await offered(page)));
      // The menu is closed again so that it doesn't cover the next button or add its items to
      // later findings.
      await press(page, "Escape");
    }
    await page.getByRole("tab", { name: "Reviews" }).click();
    await button(page, "Reload reviews").waitFor(patient);
    found.push(...(await offered(page)));
    await page.goto(`/drafts/${draft}?mode=breakdown`);
    await page.locator(".production-panel").waitFor(patient);
    await lateCode(page);
    found.push(...(await offered(page)));
    await page.goto("/desk");
    await lateCode(page);
    await button(page, "More").first().click(patient);
    await page.getByRole("menuitem", { name: "Pin" }).waitFor(patient);
    found.push(...(await offered(page)));
    await page.close();
    // Filtering the fixed list drops duplicates from the separate stops and puts the names in a
    // comparable order.
    return writing.filter((name) => found.includes(name));
  };
  // Bob and Cleo walk before Ada, whose letter does change the text. Hers is polled for, as an
  // edit reaches the service some time after the key is pressed.
  expect(await seenBy(bob)).toEqual([]);
  expect(await seenBy(cleo)).toEqual(["Add comment", "Start a chat"]);
  expect(await ada.texts(draft)).toEqual([[":action", "A heron waits."]]);
  expect(await seenBy(ada)).toEqual(writing);
  await expect.poll(() => ada.texts(draft), patient).toEqual([[":action", "A heron waits.x"]]);

  const reader = await bob.open(`/drafts/${draft}`);
  await sees(reader, "Read only");
  await button(reader, "Export").click();
  await reader.getByRole("tab", { name: "Fountain/Text" }).click(patient);
  // The wait is set up before the click, or a quick download could be missed.
  const file = reader.waitForEvent("download", patient);
  await button(reader.getByRole("dialog", { name: "Export" }), "Export").click();
  expect((await file).suggestedFilename()).toMatch(/\.fountain$/);

  // A right to one copy is none to the script.
  const dan = await Writer.signUp(product, "Dan");
  await ada.setScriptInfo(draft, [[[":distro", ":enabled?"], true]]);
  await share(ada.client, dan.client, { "draft-id": copy["copy-id"] }, "author");
  const page = await dan.open(`/drafts/${copy["copy-id"]}?mode=breakdown`);
  await page.locator(".production-panel").waitFor(patient);
  await lateCode(page);
  expect(await button(page, "Rename script").count()).toBe(0);
  // What was sent of the script isn't theirs to see.
  await button(page, "More").first().click();
  // An item that Dan does have is awaited first; counting doesn't wait, so a menu still opening
  // would also give zero.
  await page.getByRole("menuitem", { name: "Export file" }).waitFor(patient);
  expect(await page.getByRole("menuitem", { name: "Distribute script" }).count()).toBe(0);
  await press(page, "Escape");
  await page.locator("#nav-bar-settings-button").click();
  await button(page, "All Settings").click();
  await page.getByRole("tab", { name: "Document" }).click();
  expect(await page.getByLabel("Title", { exact: true }).isDisabled()).toBe(true);
  await sees(page, "Only who may edit the whole script can change this.");
  expect(await page.locator(".notice-toast").allTextContents()).toEqual([]);

  // The list of drafts, where the full history stands, isn't there either.
  await page.goto(`/drafts/${copy["copy-id"]}`);
  await button(page, "Snapshots").click(patient);
  await page.getByRole("menuitem", { name: "Save new Snapshot" }).waitFor(patient);
  expect(await page.getByRole("menuitem", { name: "Full history" }).count()).toBe(0);

  // A copy is renamed, shown and archived by its maker and by admins.
  const eve = await Writer.signUp(product, "Eve");
  await ada.share({ "project-id": project["project-id"] }, eve, "author");
  const other = await eve.open(`/drafts/${copy["copy-id"]}`);
  await button(other, "Branch copy menu").click(patient);
  // Ada made the copy, so Eve, an author in the project, finds merging as the sole entry.
  expect(await other.getByRole("menuitem").allTextContents()).toEqual(["Merge Branch Copy"]);
});
