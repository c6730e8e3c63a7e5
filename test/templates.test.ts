/*
 * Checks both sides of templates: a script saved as one and started from again, and an outline
 * shared by link with another account. The tests use one started product but sign up their own
 * writers, so the counts of templates don't disturb each other. `templatesOf` asks the server for
 * a writer's list, while `startFrom` goes through the menus and leaves any question for data to
 * its caller.
 */
import { dict, newId } from "@model/data";
import { allTemplates, type TemplateLists } from "@model/templates/template";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient, sees, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

let product: Product;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
});

const templatesOf = async ({ client }: Writer) =>
  allTemplates((await client.ask([":templates"], [":desk/state", ":templates"])) as TemplateLists);

/**
 * Begins at the home button, so it works from whatever draft is open.
 */
async function startFrom(page: Page, template: string): Promise<void> {
  await page.locator("#nav-bar-home-button").click();
  await button(page, "Create").click();
  await page.getByRole("menuitem", { name: template }).click();
}

test("a script is kept as a template, and the next ones start from it with data and its keys", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":action", "Dear {{ name }}"]]);
  const { "script-id": script } = await writer.client.ask([":drafts", draft]);
  // The binding is stored under the id of this one script. A script started from the template has
  // another id, so Control+9 works there only if the template carried the keys over.
  const keys = { p: [":key-bindings", script, ":kind-nums"], v: dict([[9, ":transition"]]) };
  await writer.client.mutate(":account/update-settings", { changes: [keys] });
  const page = await writer.open(`/drafts/${draft}`);
  await typeAtEndOf(page, "Dear", ".");
  await page
    .getByRole("button", { name: /^(More|Menu)/ })
    .first()
    .click();
  await page.getByRole("menuitem", { name: "Create Template..." }).click();
  await page.getByLabel("Choose a name").fill("Letter");
  // A second click on the same button must not make a second template; the length of 1 below
  // checks that.
  await button(page, "Create").dblclick();
  await sees(page, "Template created");
  expect(await templatesOf(writer)).toHaveLength(1);

  await startFrom(page, "Letter");
  await page.getByLabel("name", { exact: true }).fill("Tom & Ann");
  await page.keyboard.press("Enter");
  await page.waitForURL("/drafts/*");
  const letter = page.url().split("/").at(-1)!;
  expect(await writer.texts(letter)).toEqual([[":action", "Dear Tom & Ann."]]);
  await typeAtEndOf(page, "Dear Tom", "");
  await expect
    .poll(async () => {
      // Pressed again at each try, since the keys may reach the new draft a little after its text.
      // Repeating does no harm: a paragraph that is already a transition stays one.
      await page.keyboard.press("Control+9");
      return writer.texts(letter);
    }, patient)
    .toEqual([[":transition", "Dear Tom & Ann."]]);

  await startFrom(page, "Letter");
  // Confirmed without a name filled in, the placeholder stays in the text as it was written.
  await button(page.locator("dialog[open]"), "Create").click();
  await page.waitForURL("/drafts/*");
  expect(await writer.texts(page.url().split("/").at(-1)!)).toEqual([[":action", "Dear {{ name }}."]]);

  await page.locator("#nav-bar-home-button").click();
  await sees(page, "Streak calendar");
});

test("a template's link leads through the login to one copy, which can be renamed and archived", async () => {
  const [owner, visitor] = [await Writer.signUp(product), await Writer.signUp(product)];
  const template = { beats: [{ id: newId(), role: "Midpoint" }] };
  await owner.client.mutate(":templates/new-outline", { description: "Three acts", template });
  // The owner has made a single template, so the first in the list is the one to share.
  const link = `/template/${(await templatesOf(owner))[0]?.["share-id"]}`;
  const page = await product.open(link);
  await page.locator("input[type=email]").fill(`${visitor.name.toLowerCase()}@example.com`);
  await page.locator("input[type=password]").fill(`${visitor.name}-secret`);
  await page.keyboard.press("Enter");
  await sees(page, "is now one of your templates");
  // The link is opened a second time to show that it adds no further copy: the list matched below
  // must have exactly one entry.
  await page.goto(link);
  await sees(page, "is now one of your templates");

  await page.locator(".desk-account").click();
  await page.getByRole("menuitem", { name: "Account Settings" }).click();
  await page.locator("dialog[open]").getByText("Templates", { exact: true }).click();
  const name = page.getByLabel("Template name");
  // A blank name isn't accepted, and the field returns to the last good one.
  await name.fill(" ");
  await name.press("Enter");
  await expect.poll(() => name.inputValue()).toBe("Three acts");
  await name.fill("Mine");
  // Leaving the field with Escape keeps the new name, as the server's list must then show "Mine".
  await name.press("Escape");
  await expect.poll(() => templatesOf(visitor), patient).toMatchObject([{ description: "Mine" }]);
  await button(page, "Archive").click();
  await button(page, "OK").click();
  await sees(page, "No templates");
});
