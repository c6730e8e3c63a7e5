/*
 * These tests start the client while some of its files are lost, late or replaced. Requests are
 * intercepted by file name, and lifting the interception lets the client's own retries succeed.
 * Most begin on the logo image, which lies on the product's origin but runs no client code, so
 * that routes and storage can be prepared before the first real load. What was typed meanwhile is
 * then checked in the page or on the service.
 */
import { encode } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient, press, sees, typeAtEndOf } from "./gestures";
import { publishedSchedule } from "./published-schedule";
import { Writer } from "./writer";

test.each([
  ["plumetta", "Plumetta"],
  ["kestrane", "Kestrane"],
] as const)(
  "a new visitor of %s gets the sign-up, also from an address with half an escape",
  async (flavour, name) => {
    // A percent sign without two hex digits after it is no valid escape, and decoding it throws.
    // The start must survive that.
    const page = await (await startProduct({ flavour })).open("/#100%");
    await page.locator("input[type=email]").waitFor();
    expect([new URL(page.url()).pathname, await page.title()]).toEqual(["/signup", name]);
  },
);

test.each([
  ["client", "/"],
  ["features", "/desk"],
])("a start without the script of the %s leaves a message instead of a spinner", async (name, path) => {
  const { open } = await startProduct();
  const page = await open("/", {});
  // Registered after a first normal visit, so the failure comes with the next load. The star
  // stands for the changing part of the file's name.
  await page.route(`**/${name}-*.js`, (route) => route.abort());
  await page.goto(path);

  await page.getByText("Error starting app").waitFor();
  expect(await page.getByText("Chrome 110, Firefox 125, Safari 17 or later").isVisible()).toBe(true);
  expect(await page.locator("#load-logo").isVisible()).toBe(false);
});

test.each([
  ["Escape stops the client's script", "/", "client-*.js", true],
  ["Escape stops the features' styles", "/desk", "features-*.css", true],
  ["the client's script is lost once", "/", "client-*.js", false],
])("a start goes on by itself when %s", async (_, path, file, isStopped) => {
  const { open } = await startProduct();
  const page = await open("/img/logo.svg");
  const browser = await page.context().newCDPSession(page);
  // Just the first request for the file fails. The flag is set before the request is stopped or
  // aborted, so a retry that comes during those steps is already let through.
  let isLost = false;
  await page.route(`**/${file}`, async (route) => {
    if (isLost) return route.continue();
    // The client asks for the styles itself, and would wait for ever.
    if (path === "/desk") await page.waitForFunction(() => window.editor, undefined, { polling: 50 });
    isLost = true;
    // Stops the loading as the Escape key would, through Chromium's own protocol. In the last row
    // the request is merely aborted.
    if (isStopped) await browser.send("Page.stopLoading");
    await route.abort().catch(() => {}); // What was stopped is gone.
  });
  await page.goto(path, { waitUntil: "commit" });
  await page.locator("input[type=email]").waitFor(patient);
});

describe("code that comes after the first screen", () => {
  /** A writer with a script, and a browser in which nobody is signed in. */
  async function visit() {
    const product = await startProduct({ flavour: "kestrane" });
    const writer = await Writer.signUp(product, "Ann");
    const draft = await writer.newDraft([[":action", "Low water"]]);
    const page = await product.open("/img/logo.svg", { viewport: { width: 1440, height: 900 } });
    // Proves that the editor works in full: the text typed must reach the service, and no notice
    // about loading may remain visible. It expects the draft to read "Low water" when called.
    const writes = async () => {
      await typeAtEndOf(page, "Low water", " at dawn.");
      await expect.poll(() => writer.texts(draft)).toEqual([[":action", "Low water at dawn."]]);
      await expect.poll(() => page.locator(".load-notice:visible").count()).toBe(0);
    };
    return { page, draft, writes };
  }

  // Waits for the stored account and not for a screen, because in several tests the code of the
  // next screen is being held back.
  async function logIn(page: Page) {
    await page.getByLabel("Email address").fill("ann@example.com");
    await page.getByLabel("Password").fill("Ann-secret");
    await button(page, "Sign in").click();
    await page.waitForFunction(() => localStorage.getItem("current-account"));
  }

  const listed = (page: Page) => page.locator("#desk-scripts-list > li");

  test("is asked for until it comes, and a login made meanwhile goes on", async () => {
    const { page, writes } = await visit();
    const complaints: string[] = [];
    // Collects only console lines that speak of an unhandled error or an invalid route. The
    // listener is added before the login page loads, so that none is missed.
    page.on("console", (line) => /Unhandled|invalid-route/.test(line.text()) && complaints.push(line.text()));
    await page.route("**/features-*", (route) => route.abort());
    await page.goto("/login");
    await logIn(page);
    await sees(page, "has not loaded yet");
    expect(complaints).toEqual([]);

    // There is no reload here: the client has to fetch the file again by itself and then go on to
    // the desk.
    await page.unrouteAll();
    await listed(page).click(patient);
    await writes();
  });

  test("brings the French texts, also when they are lost once", async () => {
    const { page } = await visit();
    // The locale is stored in encoded form and before the login page loads, so the client wants
    // the French texts from its start. The route fails once and lets the next request pass.
    await page.evaluate((french) => localStorage.setItem("locale", french), encode(":fr"));
    await page.route("**/french-*", (route) => route.abort(), { times: 1 });
    await page.goto("/login");
    await button(page, "Se connecter").waitFor(patient);
  });

  test("is all fetched before anybody needs it", async () => {
    const { page, writes } = await visit();
    await page.goto("/login");
    // Waits until the browser has an entry for each file on the client's list of later files,
    // apart from the three named ones.
    await page.waitForFunction(() =>
      Object.entries(window.laterFiles!)
        // Only administrators and who reads French get these.
        .flatMap(([name, files]) => (["CompareView", "DeveloperTools", "french"].includes(name) ? [] : files))
        .every((file) => performance.getEntriesByName(location.origin + file).length > 0),
    );
    await page.waitForLoadState("networkidle");
    // From here on no script or style can be fetched, so login, desk and editor have to manage
    // with what has come already.
    await page.route("**/*.{js,css}", (route) => route.abort());
    await logIn(page);
    await listed(page).click(patient);
    await writes();
  });

  test("that a newer build has replaced leads to a reload, which keeps the login", async () => {
    const { page } = await visit();
    // A 404 says that the file no longer exists, unlike the aborted requests elsewhere, so a
    // reload is offered. The route must be lifted before the button is clicked, or the new page
    // would meet the same answer.
    await page.route("**/features-*", (route) => route.fulfill({ status: 404 }));
    await page.goto("/login");
    await logIn(page);

    await page.unrouteAll();
    await button(page, "Reload").click();
    await listed(page).waitFor(patient);
  });

  test("isn't needed to remember where a sign-up is to lead", async () => {
    const product = await startProduct();
    const page = await product.open("/img/logo.svg");
    await page.route("**/features-*", (route) => route.abort());
    await page.goto(`/signup?continue_at=${encodeURIComponent("/desk?from=app")}`);
    await page.getByLabel("Email address").fill("bea@example.com");
    await page.keyboard.press("Enter");
    await page.waitForFunction(() => localStorage.getItem("current-account"));

    // The mail is followed in a tab of its own, which knows only what is stored.
    expect(await page.evaluate(() => localStorage.getItem("auth-intent"))).toMatch("/desk?from=app");
  });

  test("leaves a script readable while its editor is missing, and keeps what is typed", async () => {
    const { page, draft, writes } = await visit();
    await page.route("**/field-editor-*", (route) => route.abort());
    await page.goto("/login");
    await logIn(page);
    await page.goto(`/drafts/${draft}`);
    await sees(page, "Low water");
    await sees(page, "has not loaded yet");
    // The click lands at the left edge, before the first letter. Typing "Very l" and deleting the
    // "L" turns "Low water" into "Very low water", which has to be there once the editor has come.
    await page
      .locator("#page-container")
      .getByText("Low water")
      .click({ position: { x: 1, y: 8 } });
    await page.keyboard.type("Very l");
    await press(page, "Delete", "Escape");

    await page.unrouteAll();
    await page.locator("#load-retrying").waitFor({ state: "hidden" });
    await sees(page, "Very low water");
    // Takes the held typing back, since the check that follows starts from "Low water" and expects
    // exactly "Low water at dawn.".
    for (let count = 5; count > 0; count--) await press(page, "Control+z");
    await writes();
  });

  test("isn't needed to write on the title page", async () => {
    const { page, draft } = await visit();
    await page.route("**/late-*", (route) => route.abort());
    await page.goto("/login");
    await logIn(page);
    await page.goto(`/drafts/${draft}`);
    await sees(page, "has not loaded yet");
    await button(page, "Open title page").click();
    // No field is clicked first: opening the title page must put the caret into the title.
    await page.keyboard.type("The Tide");
    // Held keys would be typed after some seconds.
    await expect
      .poll(() => page.getByPlaceholder("Untitled").inputValue(), { timeout: 2000 })
      .toBe("The Tide");
  });

  test("is asked for until it comes while a schedule is open", async () => {
    const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
    const { schedule } = await publishedSchedule(writer, [["INT. PIER - DAY", "MARA"]]);
    const page = await writer.open("/img/logo.svg");
    await page.route("**/derive-*", (route) => route.abort());
    await page.goto(`/drafts/${schedule}`);
    await sees(page, "has not loaded yet");
    await page.unrouteAll();
    // The strip can be shown only after the held file has come. The text filter ignores case, so
    // "Pier" also finds "PIER".
    await page.locator(".strip-row", { hasText: "Pier" }).waitFor(patient);
  });

  test("isn't needed to write while the pages wait for the analyzer", async () => {
    const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
    // Enough paragraphs for more than one page, so that a second page break must appear once the
    // analyzer is there. Until then the pages wait, but typing is already saved.
    const lines = Array.from({ length: 60 }, () => [":action", "Fog."] as const);
    const draft = await writer.newDraft([[":action", "Low water"], ...lines]);
    const page = await writer.open("/img/logo.svg");
    await page.route("**/analyzer-*", (route) => route.abort());
    await page.goto(`/drafts/${draft}`);
    await sees(page, "has not loaded yet");
    await typeAtEndOf(page, "Low water", " at dawn.");
    await expect.poll(async () => (await writer.texts(draft))[0]).toEqual([":action", "Low water at dawn."]);
    await page.unrouteAll();
    await page.locator(".page-break:not(.is-first)").first().waitFor(patient);
  });

  test("doesn't take anybody away from the view that they have gone to meanwhile", async () => {
    const writer = await Writer.signUp(await startProduct());
    const draft = await writer.newDraft();
    const page = await writer.open("/img/logo.svg");
    await page.route("**/late-*", (route) => route.abort());
    await page.goto(`/drafts/${draft}?view=develop`);
    await sees(page, "has not loaded yet");
    // The address asked for the develop view, but the last click chose the outline. The late code
    // must not switch back when it arrives.
    for (const view of ["Outline", "Develop", "Outline"]) await button(page, view).click();
    await page.unrouteAll();
    await button(page, "Add first column").waitFor(patient);
  });

  test("isn't needed to keep what is typed in several places before a reload", async () => {
    const writer = await Writer.signUp(await startProduct());
    const ebb = newParagraph(":general", { content: { t: "Ebb" } });
    const draft = await writer.newDraft([ebb, [":general", "Low water"], [":general", "High tide"]]);
    const page = await writer.open("/img/logo.svg");
    await page.route("**/field-editor-*", (route) => route.abort());
    await page.goto(`/drafts/${draft}`);
    await sees(page, "has not loaded yet");
    const writeBefore = async (text: string, typed: string) => {
      const line = page.locator("#page-container").getByText(text);
      await line.click({ position: { x: 1, y: 8 } });
      await page.keyboard.type(typed);
      await press(page, "Delete");
    };
    await page.locator("#page-container").getByText("Ebb").click();
    await page.keyboard.type("Slack ");
    // The paragraph is removed while half of the new text has been typed into it. The rest is
    // typed after it has left the page, and the two halves must survive together as "Slack water".
    await writer.edit(draft, [":remove-paragraphs-after", { paragraphs: [ebb], "after-paragraph-id": null }]);
    await page
      .getByText("Ebb")
      .first()
      .waitFor({ state: "detached", ...patient });
    await page.keyboard.type("water");
    await writeBefore("Low water", "Very l");
    // Typed before the "H", which is then deleted: the line break splits the paragraph into "Soon"
    // and "A high tide".
    await writeBefore("High tide", "Soon\nA h");
    await page.unrouteAll();
    // The reload follows at once, so what was typed in all three places has to be kept across it
    // and reach the service afterwards.
    await page.reload();
    const texts = async () => (await writer.texts(draft)).map(([, text]) => text);
    await expect.poll(texts, patient).toEqual(["Slack water", "Very low water", "Soon", "A high tide"]);
  });
});
