/*
 * Follows a script into its schedule with two people's windows open side by side. One test
 * publishes, creates the board, rewrites the script and publishes again, then edits a strip and
 * undoes a duplicated version. The other fills in contacts and recipients in the settings. Both
 * start from the same kind of shared draft, made through the service client, and use Ada's window
 * to act and Bob's to see what arrives; Bob's also duplicates and undoes.
 */
import { newParagraph } from "@model/document/new-paragraph";
import { scheduleBoards } from "@model/schedule/document";
import { field, newScript } from "@service/test-client";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, fromProductionMenu, patient, press, sees } from "./gestures";
import { paragraphsOf, Writer } from "./writer";

let product: Product;
let ada: Writer;
let bob: Writer;

beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
  [ada, bob] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Bob")];
});

/** The draft of a script in a project that Ada and Bob share. */
async function sharedScript(): Promise<string> {
  // Bob is given the project before the script is made in it, and the draft gets no share of its
  // own, so his access comes through the project.
  const { body } = await ada.client.mutate(":projects/create", { name: "Harbor" });
  const project = { "project-id": field(field(body, "then-params"), "project-id") };
  await ada.share(project, bob);
  const { draft } = await newScript(ada.client, { ...project, title: "Low Tide" });
  const first = paragraphsOf(await ada.document(draft));
  const lines = [
    [":scene", "INT. BOATHOUSE - DAY"],
    [":character", "MARA"],
    [":dialogue", "It leaks."],
    [":scene", "EXT. PIER - NIGHT"],
    [":action", "Fog."],
  ] as const;
  const paragraphs = lines.map(([kind, t]) => newParagraph(kind, { content: { t } }));
  // Inserting comes first because the new paragraphs are anchored to the last of the old ones,
  // which the second operation removes.
  await ada.edit(
    draft,
    [":insert-paragraphs-after", { paragraphs, "after-paragraph-id": first.at(-1)!.id }],
    [":remove-paragraphs-after", { paragraphs: first, "after-paragraph-id": null }],
  );
  return draft;
}

/**
 * The last click is confined to the settings window, so that a button of the same name on the page
 * behind it isn't taken.
 */
async function settingsTab(page: Page, name: string): Promise<void> {
  await button(page, "Settings").click(patient);
  await button(page, "All Settings").click(patient);
  await page.getByRole("tab", { name: "Project" }).click(patient);
  await button(page.locator("#settings-modal"), name).click(patient);
}

test("a script is published, set up, rewritten and published again, and a co-writer sees each step", async () => {
  const draft = await sharedScript();
  const script = await ada.open(`/drafts/${draft}`);
  await fromProductionMenu(script, "Publish Schedule");
  await sees(script, "No scene numbers are assigned");
  await button(script, "Assign").click();
  await button(script, "Lock all").click();
  await sees(script, "All scene numbers are assigned");
  await sees(script, "All pages are locked");
  await button(script, "Publish version").click();
  await sees(script, "Current snapshot was published to schedule");
  await button(script, "Open Schedule").click();
  await button(script, "Create schedule").waitFor(patient);

  // The last part of the path is the schedule's id; a path of /drafts/abc gives "abc", and any
  // query is left out.
  const scheduleId = new URL(script.url()).pathname.split("/").at(-1)!;
  // Bob opens the schedule while it is still empty, so the board has to appear in his window
  // without a reload.
  const watching = await bob.open(`/drafts/${scheduleId}`);
  await sees(watching, "This schedule has no version yet");
  await button(script, "Create schedule").click();
  await Promise.all([sees(script, "BOATHOUSE"), sees(watching, "BOATHOUSE")]);

  await script.goBack();
  await script.locator("#page-container").getByText("Fog.").click(patient);
  // The new heading is typed by keyboard, so this paragraph needs the focus before End and Enter
  // open a new one below it.
  await script.locator("[contenteditable=true]:focus", { hasText: "Fog." }).waitFor(patient);
  await press(script, "End", "Enter");
  await script.keyboard.type("EXT. LIGHTHOUSE - DAWN");
  await fromProductionMenu(script, "Update Schedule...");
  await script.getByText("Update schedule board").click(patient);
  await button(script, "Publish version").click();
  // The offer has to come up in the open window, and after the reload it must still be there,
  // since Bob hasn't moved to the new board yet.
  await button(watching, "Switch to it").waitFor(patient);
  await watching.reload();
  await button(watching, "Switch to it").click(patient);
  await sees(watching, "LIGHTHOUSE");
  // Ada has last looked at the board that was replaced, and her window has a copy without its successor.
  await button(script, "Open Schedule").click(patient);
  await sees(script, "LIGHTHOUSE");
  // Counting doesn't wait, which is why the new strip is awaited before this.
  expect(await button(script, "Switch to it").count()).toBe(0);
  await sees(await ada.open(`/drafts/${scheduleId}`), "LIGHTHOUSE");

  // Until its code has come, no page of a script stands in its place.
  let release = () => {};
  // The promise runs its callback at once, so the real release function is in place before any
  // request is held.
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Requests for matching code files hang until the release, which keeps the page in its loading
  // state for the checks below. Later ones pass straight through.
  await script.route(/\/late-.*\.js$/, (route) => released.then(() => route.continue()));
  await script.reload();
  await script.getByRole("tab", { name: "Resources" }).waitFor(patient);
  await script.getByRole("status", { name: "Loading" }).first().waitFor();
  expect(await script.locator("#page-container").count()).toBe(0);
  release();
  await sees(script, "LIGHTHOUSE");

  const cell = script.locator(".strip-row", { hasText: /lighthouse/i }).locator('[data-column=":ie"]');
  // A single "x" is enough for "Ext.", while "Int" is typed in full. Both rounds use one cell, so
  // the second overwrites what the first left.
  for (const [typed, shown] of [
    ["x", "Ext."],
    ["Int", "Int"],
  ] as const) {
    await cell.click();
    await script.keyboard.type(typed);
    await press(script, "Escape");
    await expect.poll(() => cell.innerText()).toMatch(new RegExp(shown, "i"));
  }

  await button(watching, "Main Schedule").click();
  await watching.getByRole("menuitem", { name: "Duplicate this version" }).click();
  // Each call starts a new poll that reads the document from the service again, so it sees Bob's
  // changes once they are stored.
  const boards = () =>
    expect.poll(async () => scheduleBoards({ document: await ada.document(scheduleId) }), patient);
  // Creating the schedule made one board, the update a second, and the duplicate is the third;
  // undoing takes it back to two.
  await boards().toHaveLength(3);
  await watching.keyboard.press("ControlOrMeta+z");
  await boards().toHaveLength(2);
  await button(watching, "Main Schedule").waitFor(patient);
});

test("contacts and recipients are kept in the settings, and reach a co-writer's open window", async () => {
  const path = `/drafts/${await sharedScript()}`;
  const [first, second] = await Promise.all([ada.open(path), bob.open(path)]);
  // Both windows show the contacts before one is added, so the row must reach Bob's list while it
  // is open.
  await Promise.all([settingsTab(first, "Contacts"), settingsTab(second, "Contacts")]);
  await sees(second, "No contacts");
  await button(first, "Add new").click(patient);
  await first.getByLabel("Name", { exact: true }).fill("Mara Lind");
  await first.getByLabel("Phone").fill("555 0100");
  await first.keyboard.press("Enter");
  await second.getByRole("row", { name: /Mara Lind.*555 0100/ }).waitFor(patient);

  await first.getByRole("tab", { name: "Production" }).click();
  await button(first, "Distribution").click(patient);
  await button(first, "Enable").click();
  await first.getByRole("button", { name: "Basic options" }).click();
  await first.getByRole("checkbox", { name: "Title page" }).click();
  await first.getByLabel("Watermark").pressSequentially("Crew");
  await sees(first, "No title page, Watermarked");
  await button(first, "New group").click();
  await first.getByPlaceholder("Name", { exact: true }).fill("Jon");
  await first.getByPlaceholder("Email").fill("jon@example.com");
  await first.keyboard.press("Enter");
  await first.getByRole("row", { name: /jon@example.com/ }).waitFor(patient);
  // After Enter the recipient stands in a row and the entry field is empty again, ready for the
  // next one.
  await expect.poll(() => first.getByPlaceholder("Email").inputValue()).toBe("");
});
