/*
 * Follows the status of a script through the project board, the settings and the draft's sidebar.
 * Most checks run in a real page, and where a change must reach others, a second writer's board is
 * watched while the first one acts. The product is shared, but each test signs up a writer of its
 * own, so no project is seen by two tests.
 */
import { field, newScript } from "@service/test-client";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient, sees } from "./gestures";
import { Writer } from "./writer";

let product: Product;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
});

/**
 * Finds any region by its exact name, so it serves for the columns of the board and for the list
 * of statuses in the settings alike.
 */
const column = (page: Page, name: string) => page.getByRole("region", { name, exact: true });
const card = (page: Page, title: string) => page.locator(".kanban-card", { hasText: title });
const headings = (page: Page) => page.locator(".kanban h3").allTextContents();
/**
 * Waits for the text inside the named column, so a card that is still in another column doesn't
 * satisfy it.
 */
const standsIn = (page: Page, name: string, text: string) =>
  column(page, name).getByText(text).waitFor(patient);

async function board(writer: Writer, projectId: string): Promise<Page> {
  const page = await writer.open(`/desk/projects/${projectId}`, { viewport: { width: 1700, height: 900 } });
  await button(page, "Kanban view").click();
  return page;
}

/**
 * Signs up a writer and makes a project with one script in it. What newScript returns is spread
 * into the result, from which the tests take the ids of the script and of its draft.
 */
async function project() {
  const writer = await Writer.signUp(product);
  const { body } = await writer.client.mutate(":projects/create", { name: "Saltmarsh" });
  const id = field(field(body, "then-params"), "project-id") as string;
  return { writer, id, ...(await newScript(writer.client, { title: "Low Water", "project-id": id })) };
}

test("a series shows its bible as a card, and not in the list", async () => {
  const page = await (await Writer.signUp(product)).open("/desk/projects");
  await button(page.getByRole("main"), "New Project").click();
  await page.getByLabel("Project Name").fill("Saltmarsh");
  await button(page, "TV series with outline").click();
  await button(page, "Create project").click();
  await page.locator(".desk-series-card", { hasText: "Season Outline & Bible" }).waitFor();
  await sees(page, "Empty project");
});

test("a dragged card keeps its deadline, and a co-writer's board follows it and the statuses", async () => {
  const { writer, id, script } = await project();
  const other = await Writer.signUp(product);
  await writer.share({ "project-id": id }, other);
  // Months count from 1 here: month 1 is shown as "Jan 12, 2040" on the card.
  const deadline = { year: 2040, month: 1, day: 12 };
  // Only a deadline is sent, so the script still stands under "No status" when the boards open.
  await writer.client.mutate(":scripts/set-status", { "script-id": script, deadline });
  const [page, otherPage] = await Promise.all([board(writer, id), board(other, id)]);
  await standsIn(otherPage, "No status", "Low Water");
  await card(page, "Low Water").dragTo(column(page, "Writing"));
  // The deadline is looked for in the new column, which proves in one step that the card moved and
  // that the move didn't clear the date.
  await standsIn(otherPage, "Writing", "Jan 12, 2040");

  await button(page, "Project Settings").click();
  const statuses = column(page, "Script Statuses");
  await button(statuses, "Writing").click();
  // The click on the status has opened its name for typing, and what is typed replaces "Writing".
  // Escape closes the field and keeps the new name.
  await page.keyboard.type("Drafting");
  await page.keyboard.press("Escape");
  await standsIn(otherPage, "Drafting", "Low Water");
  // Dropped on "Outlining", "Done" ends up right after it, as the order of the headings below
  // shows.
  await button(statuses, "Done").dragTo(button(statuses, "Outlining"));
  await button(statuses, "Drafting").click();
  // This name is typed just before the status is removed, and must not turn up on the other board.
  await page.keyboard.type("Never sent");
  await button(statuses, "Remove status").click();
  // The one script counted is "Low Water", which was dragged into this status when it was still
  // called "Writing". After the removal it falls back to "No status".
  await sees(page, "Scripts that lose this status: 1");
  await button(page, "OK").click();
  await button(statuses, "Add status").click();
  await page.keyboard.type("Shot\n");
  await expect
    .poll(() => headings(otherPage), patient)
    .toEqual(["No status", "Outlining", "Done", "Feedback", "Editing", "Shot"]);
  await standsIn(otherPage, "No status", "Low Water");
});

test("a card that can't be saved goes back", async () => {
  const { writer, id } = await project();
  const page = await board(writer, id);
  await standsIn(page, "No status", "Low Water");
  // Set up only once the board shows its card, so that loading is not affected and the drag is
  // what meets the failure.
  await page.route("**/data", (route) => route.fulfill({ status: 500 }));
  await card(page, "Low Water").dragTo(column(page, "Outlining"));
  await sees(page, "The status could not be changed.");
  await standsIn(page, "No status", "Low Water");
});

test("a status that is set beside the text joins the history", async () => {
  const { writer, draft } = await project();
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.locator("#sidebar-tab-status-btn").dispatchEvent("click");
  // The event is dispatched directly, without moving the pointer or waiting for the button to be
  // ready to take a click.
  await button(page, "Change status").dispatchEvent("click");
  await button(page, "Change").click();
  await page.getByRole("option", { name: writer.name }).click();
  await page.keyboard.press("Escape");
  await button(page, "Feedback").click();
  await page.getByLabel("Status message").fill("Please read the ending.");
  await button(page, "Update status").click();
  const entry = page.locator(".status-change", { hasText: "Please read the ending." });
  // textContent puts the pieces together without spaces, hence the status right next to the name.
  await expect.poll(() => entry.textContent()).toContain(`Feedback${writer.name}, just now`);
  await entry.locator(".avatar").waitFor({ state: "attached" });
});
