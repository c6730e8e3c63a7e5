/*
 * Checks the ways to help and the news of a release. A failed import leads to the guides and to a
 * problem report, which is then read from the product's data folder on disk. The news is steered
 * through the account's settings, which the test writes and reads through the writer's client.
 * Both tests share one product but use separate writers.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, lateCode, patient, press, sees, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

let product: Product;
beforeAll(async () => {
  product = await startProduct();
});

/**
 * Reads the folder anew at each call and gives the contents of the reports whose file name marks
 * them as requests.
 */
const requests = () => {
  const folder = join(product.dataDir, "reports");
  return readdirSync(folder)
    .filter((name) => name.includes(" request "))
    .map((name) => readFileSync(join(folder, name), "utf8"));
};

test("a failure leads to help: a guide is found by a misspelt word, and a problem is sent once the line is back", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":general", "Rain"]]);
  const page = await writer.open(`/drafts/${draft}`);
  await page.getByRole("tab", { name: "Notes" }).click(patient);
  await button(page, "Import").click(patient);
  await page.getByRole("menuitem", { name: "Website" }).click();
  // An address where no server is expected to answer makes the import fail, which brings up the
  // button for support.
  await page.locator("dialog[open]").getByRole("textbox").fill("http://localhost:1/");
  await press(page, "Enter");
  await button(page, "Contact support").click(patient);

  await page.locator("#support-search:focus").waitFor();
  await page.keyboard.type("ofline");
  // The wait starts before Enter opens the guide and is awaited after it, so the new tab can't be
  // missed.
  const guide = page.context().waitForEvent("page");
  await page.getByRole("option", { name: "Working offline" }).waitFor();
  await press(page, "Enter");
  await (await guide).getByRole("heading", { name: "Without a connection" }).waitFor();
  await (await guide).close();

  await button(page, "Report a problem Contact support to resolve an issue").click();
  await button(page.locator("dialog"), "document").click();
  await page.getByRole("checkbox").click();
  await page.getByLabel("More details").fill("It rains in.");
  // The report is sent while the page is offline and must go out by itself once the connection
  // returns, with no second click.
  await page.context().setOffline(true);
  await button(page, "Send").click();
  await page.context().setOffline(false);
  await sees(page, "Saved for whoever runs this service.");
  // With no report on disk the empty default makes the first check fail with a clear message.
  const [sent = ""] = requests();
  for (const each of ["It rains in.", "I hereby grant the Plumetta", `Branch ID: ${draft}`, "app-version"])
    expect(sent).toContain(each);

  await typeAtEndOf(page, "Rain", "y");
  await press(page, "Control+/");
  await page.locator("#support-search:focus").waitFor();
  await press(page, "Escape");
  // Escape has to give the caret back to its old place: "Rain" became "Rainy" before, and going on
  // from there makes "Rainy day".
  await page.keyboard.type(" day");
  await expect.poll(() => writer.texts(draft), patient).toEqual([[":general", "Rainy day"]]);
});

test("what is new shows once at the desk, and not to whoever doesn't want that", async () => {
  const writer = await Writer.signUp(product);
  const set = (name: string, value: unknown) =>
    writer.client.mutate(":account/update-settings", {
      changes: [{ p: [":release-notes", name], v: value }],
    });
  // A date at the very start of the epoch makes the release count as not yet seen.
  await set(":last-seen", new Date(0));
  const list = "The first release";
  const page = await writer.open("/desk");
  await sees(page, list);
  await page.getByRole("checkbox", { name: "Show after updates" }).click();
  await button(page, "Close").click();
  await page.getByText(list).first().waitFor({ state: "detached" });
  const settings = async () => (await writer.client.ask([":current-account"]))["settings"];
  await expect
    .poll(settings, patient)
    .toMatchObject({ "release-notes": { "do-not-show?": true, "last-seen": expect.any(Date) } });

  // Puts the date back once more, so that only the stored choice can keep the list away.
  await set(":last-seen", new Date(0));
  const later = await writer.open("/desk");
  await lateCode(later);
  // The button and the mark on the count show that the news is known to the page, so the absence
  // below isn't just a page still loading.
  await later.getByRole("button", { name: /^What's new\?/ }).waitFor();
  await later.locator(".desk-count.is-new").waitFor();
  expect(await later.getByText(list).count()).toBe(0);
});
