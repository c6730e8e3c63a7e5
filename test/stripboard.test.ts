/*
 * Plans shoots on a stripboard made from a published script, through the pointer, the keyboard and
 * the views beside the board. Strips go from the inbox to days on the board. Changes are mostly
 * checked on a page other than the one that made them, or in the order of rows from the top. Two
 * signed-up writers are shared by the tests, but each test publishes a schedule of its own. Within
 * a test the steps depend on each other, as every expected order includes the earlier moves.
 */
import type { Locator, Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, choose, chooseByKeys, patient, press, sees } from "./gestures";
import { publishedSchedule } from "./published-schedule";
import { Writer } from "./writer";

let ada: Writer;
let bob: Writer;

beforeAll(async () => {
  const product = await startProduct({ flavour: "kestrane" });
  [ada, bob] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Bob")];
});

const board = (page: Page) => page.getByRole("grid", { name: "Board" });
const inbox = (page: Page) => page.getByRole("grid", { name: "Unscheduled" });
/**
 * Matches by contained text without regard to case, so a set's name must not occur in another row
 * of the same table.
 */
const strip = (table: Locator, set: string) => table.locator(".strip-row", { hasText: set });
const cell = (row: Locator, column: string) => row.locator(`[data-column="${column}"]`);
const show = (page: Page, name: string) =>
  page.locator(".schedule-entry").getByText(name, { exact: true }).click();

/** The days and the sets of the strips, from the top. */
const lists = (table: Locator, rows: string) =>
  expect
    .poll(
      async () =>
        (await table.locator('.day-row b:not(.whole-pages), [data-column=":set"]').allInnerTexts()).join(
          ", ",
        ),
      patient,
    )
    .toBe(rows);

test("two schedulers plan a shoot on one board, and one prints its day out of days", async () => {
  const { project, schedule } = await publishedSchedule(ada, [
    ["INT. PIER - DAY", "MARA", "JON"],
    ["EXT. BOAT - NIGHT", "MARA"],
    ["INT. CHAPEL - DAY", "JON"],
  ]);
  await ada.share(project, bob);
  const [page, other] = await Promise.all([ada.open(`/drafts/${schedule}`), bob.open(`/drafts/${schedule}`)]);

  // Sorting puts the exterior first: Pier, Boat, Chapel becomes Boat, Pier, Chapel, with the two
  // interiors in their old order. The co-writer's inbox must show it too.
  await button(inbox(page), "I/E").click(patient);
  await lists(inbox(other), "Boat, Pier, Chapel");
  await button(page, "Inbox actions").click();
  await choose(page, "Move to board");
  await lists(board(other), "Day 1, Boat, Pier, Chapel");
  // The new day goes to the end of the board, below the strips, so Day 2 is still empty when the
  // selection is dropped on it.
  await button(page, "Add day break").click();

  // Both strips of a selection go along, and come back with one undo.
  await strip(board(page), "Boat").click();
  // Shift extends the selection from Boat to Pier, and dragging either of them moves both.
  await strip(board(page), "Pier").click({ modifiers: ["Shift"] });
  await strip(board(page), "Pier").dragTo(board(page).getByText("Day 2"), {
    sourcePosition: { x: 150, y: 10 },
  });
  await lists(board(other), "Day 1, Chapel, Day 2, Boat, Pier");
  await press(page, "ControlOrMeta+z");
  await lists(board(other), "Day 1, Boat, Pier, Chapel, Day 2");

  // What is being typed outlives a co-writer's move of its row.
  await cell(strip(board(page), "Pier"), ":shoot-duration").click();
  await press(page, "Enter");
  await page.keyboard.type("1:3");
  await show(other, "Calendar");
  // The chip dropped on March 16 puts the strip under Day 2, while its duration is still being
  // typed on the other page.
  await other
    .locator(".calendar-chip", { hasText: "Pier" })
    .dragTo(other.locator('[data-date="2027-03-16"]'));
  await lists(board(page), "Day 1, Boat, Chapel, Day 2, Pier");
  // Completes the entry begun above: "1:3" and "0" make 1:30, which is stored and shown as 01:30.
  // Had the move closed the field, the 0 would not have joined the rest.
  await press(page, "0", "Enter");
  await show(other, "Board");
  await cell(strip(board(other), "Pier"), ":shoot-duration")
    .getByText("01:30")
    .waitFor();

  // In the field, undo is about its typing; and passing through the field writes nothing over an undo.
  const duration = board(page).getByLabel("Shoot Dur.");
  // Enter opens the field, the 9 is typed and undone there, and Enter closes it. The stored
  // duration must still be 01:30, so this undo may not reach the board.
  await press(page, "Enter", "9", "ControlOrMeta+z", "Enter");
  expect(await duration.inputValue()).toBe("01:30");
  // With the field closed, the same keys undo the board's last change, which is the duration
  // itself.
  await press(page, "ControlOrMeta+z");
  await expect.poll(() => duration.inputValue()).not.toBe("01:30");
  // Opens and closes the field without typing. If closing wrote the old value back, 01:30 would
  // return.
  await press(page, "Enter", "Enter");
  expect(await duration.inputValue()).not.toBe("01:30");

  await strip(board(page), "Chapel").click({ button: "right" });
  await choose(page, "Add banner above");
  // The new banner's name has to be selected before typing starts, or "Meal" would be added to
  // "Banner" instead of replacing it.
  await page.waitForFunction(() => getSelection()?.toString() === "Banner");
  await page.keyboard.type("Meal");
  await board(other).getByText("Meal", { exact: true }).waitFor();
  // The arrows are back with the table once it is named.
  const selected = () => expect.poll(() => board(page).locator(".is-inspected[data-row]").innerText());
  await press(page, "Enter", "ArrowDown");
  await selected().toContain("Chapel");
  // Goes up to the banner, into its name and out again with Escape. The last arrow reaches Chapel
  // only if the table has the keys back.
  await press(page, "ArrowUp", "Enter", "Escape", "ArrowDown");
  await selected().toContain("Chapel");

  // Enter on a selected banner goes into its name, where no key joins or splits rows.
  await strip(board(page), "Chapel").click();
  await board(page).locator(".banner-row").click();
  // Backspace at the start and Enter at the end are the keys that would join or split rows in
  // running text. The name read afterwards must be whole.
  await press(page, "Enter", "Home", "Backspace", "End", "Enter");
  await page.locator(".banner-row [contenteditable]").click();
  await press(page, "End");
  await page.keyboard.type(": supper");
  await board(other).getByText("Meal: supper").waitFor();

  await show(page, "Crew");
  await button(page, "Create new Crew ...").click();
  await page.getByLabel("Role", { exact: true }).fill("Gaffer");
  await button(page, "New contact").click();
  await page.getByLabel("Name", { exact: true }).fill("Gus");
  await button(page, "Create").click();
  const gaffer = page.locator(".resource-row", { hasText: "Gaffer" });
  await gaffer.getByText("Gus").waitFor();

  await show(page, "Cast");
  await page.locator(".resource-row", { hasText: "Jon" }).getByText("Jon").click();
  await button(page, "Set availability").click();
  // After two clicks on the same date, the co-writer's board warns on Pier, the strip that has Jon
  // in it and stands on that day.
  await button(page, "March 16, 2027").click();
  await button(page, "March 16, 2027").click();
  const warning = strip(board(other), "Pier").getByRole("img", { name: "One resource is unavailable." });
  await warning.waitFor();
  await button(page, "Availability menu").click();
  await choose(page, "Set always available");
  await warning.waitFor({ state: "detached" });

  await show(page, "Board");
  await button(page, "Filters").click();
  // Each entry opens the next menu. Where a name is found more than once, the last match is
  // clicked.
  for (const entry of ["Resources", "Cast", "Mara"])
    await page.getByRole("menuitem", { name: entry, exact: true }).last().click();
  // Chapel has only Jon, so the filter for Mara hides it. The days stay, even where the filter
  // takes strips away.
  await lists(board(page), "Day 1, Boat, Day 2, Pier");
  await button(page, "Display Settings").click();
  await page.getByRole("switch", { name: "Display Slug Color" }).click();
  await press(page, "Escape");
  await button(page, "Save as new...").click();
  await page.getByLabel("Untitled View").fill("With Mara");
  await press(page, "Enter");
  await sees(other, "With Mara");
  // The saved view, with its filter and its colours, has to outlast a reload as well as a trip to
  // the desk and back.
  await page.reload();
  await strip(board(page), "Boat").waitFor(patient);
  await page.locator(".button-icon-sidebar-home").click();
  await page.waitForURL(/desk/);
  await page.goBack();
  await lists(board(page), "Day 1, Boat, Day 2, Pier");
  expect(await strip(board(page), "Boat").getAttribute("style")).toContain("rgb(82, 115, 206)");
  // The view is in use on one page only: the co-writer, who has its name in the list, still sees
  // Chapel.
  await lists(board(other), "Day 1, Boat, Chapel, Day 2, Pier");

  // Replaces the browser's print dialog, which would hold up the page. It has to come after the
  // reload and the navigation, since a newly loaded page gets its own print again.
  await page.evaluate(() => Object.assign(window, { print: () => {} }));
  await button(page, "Filters").click();
  // Changes the filter without saving, which is what makes the question come up on leaving the
  // board.
  await choose(page, "Cast");
  await show(page, "DOOD");
  await sees(page, "Save current changes?");
  await button(page, "Discard").click();
  await button(page, "View actions").click();
  await choose(page, "Print");
  const printed = page.locator("#print-view .resource-row", { hasText: "Mara" }).locator("td");
  // Mara has Boat on Day 1 and Pier on Day 2, so both days carry a mark in her row.
  await expect.poll(() => printed.allTextContents()).toEqual(["Mara", "2", "0", "SW", "WF", ""]);
});

test("a strip leads to its scene, a comment that is found to its strip, and a new one is there to be named", async () => {
  const { schedule } = await publishedSchedule(ada, [
    ["INT. PIER - DAY", "MARA"],
    ["INT. CHAPEL - DAY", "JON"],
  ]);
  const page = await ada.open(`/drafts/${schedule}`);
  await strip(inbox(page), "Chapel").click(patient);
  // Waiting for the new tab starts together with the click, since an event that fires before
  // anyone listens is lost.
  const [script] = await Promise.all([
    page.context().waitForEvent("page"),
    button(page, "Open in Script").click(),
  ]);
  const pages = script.locator("#page-container");
  await pages.getByText("CHAPEL").waitFor(patient);
  // The script opens narrowed to the strip's own scene, so the other scene must not be visible.
  await pages.getByText("PIER").waitFor({ state: "hidden" });
  await script.waitForURL(/mode=breakdown/);
  await script.close();

  const comments = page.locator(".schedule-comments");
  await button(comments, "Comments").click();
  await comments.locator("[contenteditable]").click();
  await page.keyboard.type("Candles");
  await button(page, "Start new thread").click();
  await comments.locator(".schedule-thread:enabled").waitFor(patient);
  // Another strip is chosen first, so the comment can only come back into view by way of the
  // search.
  await strip(inbox(page), "Pier").click();
  await press(page, "ControlOrMeta+f");
  await page.getByPlaceholder("Find in comments...").fill("Candles");
  await sees(page, "1 of 1");
  await press(page, "Enter");
  await comments.getByText("Candles").waitFor();
  await button(comments, "Reply").waitFor();

  await button(page, "Unscheduled Strips (2)").click();
  await button(page, "Create Strip").click();
  await button(page.getByRole("dialog"), "Create Strip").click();
  await sees(page, "Type the new Set name for");
  // Typed without a click, so the new strip must already have the focus in its name.
  await page.keyboard.type("Pickups");
  await press(page, "Enter");
  await strip(inbox(page), "Pickups").waitFor();
});

test("strips are planned, and days held, by keys alone", async () => {
  const { schedule } = await publishedSchedule(ada, [
    ["INT. PIER - DAY", "MARA"],
    ["EXT. BOAT - NIGHT", "MARA"],
    ["INT. CHAPEL - DAY", "JON"],
  ]);
  const page = await ada.open(`/drafts/${schedule}`);
  await strip(inbox(page), "Pier").waitFor(patient);
  // Opens the menu of the chosen row by key and walks through the given entries, also by keys. A
  // second entry is picked in the submenu of the first.
  const move = async (...entries: readonly string[]) => {
    await press(page, "ContextMenu");
    await chooseByKeys(page, ...entries);
  };
  await page.getByRole("grid", { name: "Unscheduled" }).focus();
  await press(page, "ArrowDown");
  await move("Move down");
  await lists(inbox(page), "Boat, Pier, Chapel");
  await move("Move to", "Day 1");
  await lists(board(page), "Day 1, Pier");
  // Pier has left the inbox, so the arrow chooses Boat, which is now at its top.
  await press(page, "ArrowDown");
  await move("Move to", "Day 1");
  await lists(board(page), "Day 1, Pier, Boat");
  await page.getByRole("grid", { name: "Board" }).focus();
  // Home chooses the row of Day 1, and two steps down, past Pier, reach Boat.
  await press(page, "Home", "ArrowDown", "ArrowDown");
  await move("Move up");
  await lists(board(page), "Day 1, Boat, Pier");
  // Boat stays chosen when the break is added below it. Moving it down takes it past the break, to
  // the top of Day 2 and before Pier.
  await move("Add day break below");
  await move("Move down");
  await lists(board(page), "Day 1, Day 2, Boat, Pier");
  await press(page, "Home");
  // A day moves with its strips: the empty first day goes below the second with Boat and Pier, and
  // the days are numbered anew from the top.
  await move("Move down");
  await lists(board(page), "Day 1, Boat, Pier, Day 2");

  await page.setViewportSize({ width: 1100, height: 760 });
  // The left edge of the chosen cell must lie within the scrolling frame, with one pixel of
  // tolerance on the left and at least 40 pixels left over on the right.
  const isInSight = () =>
    page.locator("#schedule-chosen").evaluate((cell) => {
      const [{ left }, frame] = [cell, cell.closest(".schedule-scroller")!].map((each) =>
        each.getBoundingClientRect(),
      ) as [DOMRect, DOMRect];
      return left >= frame.left - 1 && left < frame.right - 40;
    });
  await press(page, "ArrowUp");
  for (const key of ["ArrowRight", "ArrowLeft"]) {
    // Eight steps to the right and eight back, so the board has to follow the chosen cell in both
    // directions.
    await press(page, ...Array<string>(8).fill(key));
    await expect.poll(isInSight, { message: key }).toBe(true);
  }

  await page.setViewportSize({ width: 1440, height: 900 });
  // Tab leads from cell to cell, as in any table.
  const pier = strip(board(page), "Pier");
  await cell(pier, ":shoot-duration").click();
  await press(page, "Enter");
  await page.keyboard.type("2:15");
  await press(page, "Tab");
  // The column is read from the page instead of being named here, so the test holds whichever
  // column comes after the duration.
  const next = await page.locator("#schedule-chosen").getAttribute("data-column");
  expect(next).not.toBe(":shoot-duration");
  await page.keyboard.type("7");
  await press(page, "Enter");
  await cell(pier, ":shoot-duration").getByText("02:15").waitFor();
  // The 7 was typed straight after Tab, so it proves that the next cell took the typing and that
  // 02:15 was stored on leaving the first.
  await expect.poll(() => cell(pier, next!).locator("input").inputValue()).toBe("7");
  await lists(board(page), "Day 1, Boat, Pier, Day 2");

  await show(page, "DOOD");
  await page.locator(".resource-row", { hasText: "Mara" }).waitFor(patient);
  await page.getByRole("grid").focus();
  await press(page, "ArrowDown");
  await button(page, "Set availability").focus();
  // Tab goes on from the focused button to the control after it, and Enter opens the menu there.
  await press(page, "Tab", "Enter");
  // The day must be unchecked at first, so that the Enter below sets the hold and doesn't lift
  // one.
  await page.getByRole("menuitemcheckbox", { name: "Mar 16, 2027", checked: false }).waitFor(patient);
  await press(page, "Enter");
  await page.locator(".day-cell.is-held", { hasText: "H" }).waitFor(patient);
});

test("a new contact opens for its name, and what is typed on a role takes the place of its name", async () => {
  const { schedule } = await publishedSchedule(ada, [["INT. PIER - DAY", "MARA", "JON"]]);
  const page = await ada.open(`/drafts/${schedule}`);
  await show(page, "Cast");
  const roles = page.getByRole("grid", { name: "Resources" });
  await roles.getByText("Mara").click();
  await button(page.locator(".inspector-section", { hasText: "Assign contact" }), "More").click();
  await choose(page, "Create Contact");
  await page.keyboard.type("Liv Actress");
  await press(page, "Enter");
  await expect.poll(() => page.getByLabel("Name", { exact: true }).inputValue()).toBe("Liv Actress");
  await press(page, "Escape");
  await roles.getByText("Liv Actress").waitFor(patient);
  await roles.getByText("Jon").click();
  // Polish letters need AltGr, or Option on a Mac. With it, a space is another sign, and still replaces nothing.
  await roles.locator("[contenteditable=true]", { hasText: "Jon" }).waitFor(patient);
  // The event is made by hand to carry the AltGr state together with the character. Being
  // synthetic, it types nothing by itself.
  await roles.dispatchEvent("keydown", { key: "\u00a0", altKey: true, modifierAltGraph: true });
  // Looks for the focus inside the grid, so a focused grid doesn't count, but a name field that
  // had opened would.
  expect(await roles.locator(":focus").count()).toBe(0);
  await roles.dispatchEvent("keydown", { key: "Ł", altKey: true, modifierAltGraph: true });
  await roles.locator(":focus").waitFor(patient);
  // Only the first key was dispatched, and that left no letter behind, so the name becomes just
  // "Nora".
  await page.keyboard.type("Nora");
  await press(page, "Enter");
  await expect
    .poll(() => roles.locator(".resource-name").allInnerTexts())
    .toEqual(["Mara\nLiv Actress", "Nora"]);
});
