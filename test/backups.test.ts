/*
 * These tests connect a writer's account to a cloud drive that runs beside the product, set the
 * backup formats and report days, and hand a login over to an app. Drive and product are started
 * once and shared. Settings are changed in the dialog and then checked in its attributes, in the
 * account on the service or in the files on the drive.
 */
import { testDrive } from "@service/cloud-backups/test-drive";
import { signedUp } from "@service/test-client";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient, press } from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

let product: Product;
let drive: Awaited<ReturnType<typeof testDrive>>;

beforeAll(async () => {
  // The drive must run before the product, whose environment takes the drive's addresses.
  drive = await testDrive();
  const { consentUrl, tokenUrl, apiUrl } = drive.settings;
  product = await startProduct({
    flavour: "kestrane",
    environment: {
      GDRIVE_CLIENT_ID: "ours",
      GDRIVE_CLIENT_SECRET: "secret",
      GDRIVE_CONSENT_URL: consentUrl,
      GDRIVE_TOKEN_URL: tokenUrl,
      GDRIVE_API_URL: apiUrl,
    },
  });
});
afterAll(() => drive.close());

/**
 * Returns the dialog so that callers can search within it, away from buttons of the same name on
 * the desk behind.
 */
async function openSettings(page: Page, entry: string) {
  await page.locator(".desk-account").click();
  await page.getByRole("menuitem", { name: "Account Settings" }).click();
  const dialog = page.locator("#settings-modal");
  await button(dialog, entry).click();
  return dialog;
}

test("a writer connects a drive from the settings and chooses formats and report days", async () => {
  const writer = await Writer.signUp(product);
  await writer.newDraft([[":action", "A heron waits."]]);
  const page = await writer.open("/desk");
  await button(await openSettings(page, "Profile"), "Connect Google Drive").click();
  // Only the page itself knows who is signed in here, as in a browser that refuses cookies.
  await page.getByRole("link", { name: "Continue to Google" }).click(patient);
  await page.getByRole("heading", { name: "Google Drive is connected" }).waitFor(patient);
  await page.getByRole("link", { name: "Go to Desk" }).click();
  const dialog = await openSettings(page, "Profile");
  await button(dialog, "Reconnect").waitFor(patient);
  // The backup is made in its own time, so the list is polled. Exactly two files must appear, both
  // containing the text of the draft.
  await expect
    .poll(() => drive.listed().map(({ text }) => text.includes("A heron waits.")), patient)
    .toEqual([true, true]);
  const fdx = dialog.getByRole("checkbox", { name: "FDX" });
  await fdx.click();
  expect(await fdx.getAttribute("aria-checked")).toBe("false");

  await button(dialog, "Notifications").click();
  // Reads the state once, as text and without retrying. "Weekdays", "Every day" and "Never" are
  // pressed only while the chosen days match them: adding SAT to the weekdays releases "Weekdays".
  const isChosen = (name: string) => button(dialog, name).getAttribute("aria-pressed");
  expect(await isChosen("Never")).toBe("true");
  await button(dialog, "Weekdays").click();
  expect([await isChosen("FRI"), await isChosen("SAT"), await isChosen("Weekdays")]).toEqual([
    "true",
    "false",
    "true",
  ]);
  await button(dialog, "SAT").click();
  expect([await isChosen("Weekdays"), await isChosen("Never")]).toEqual(["false", "false"]);
  const reports = dialog.getByRole("switch", { name: "Send me progress reports" });
  await reports.click();
  const settings = async () => (await writer.client.ask([":current-account"]))["settings"];
  await expect
    .poll(settings, patient)
    .toMatchObject({ schedule: { days: { sat: true, sun: false }, "progress-report": { "active?": true } } });
  // Switches the reports off, clears the days and switches them on again. With no day left to
  // report on, all of them get chosen.
  await reports.click();
  await button(dialog, "Never").click();
  await reports.click();
  await expect.poll(() => isChosen("Every day")).toBe("true");
});

test("a login that one of our apps has asked for goes back to it, also when there is one already", async () => {
  await signedUp(product, "Ada");
  const page = await product.open("/login?app=1");
  // The app's request has to outlast a reload that comes before the login.
  await page.reload();
  await page.getByLabel("Email address").fill("ada@example.com");
  await page.getByLabel("Password", { exact: true }).fill("Ada-secret");
  await press(page, "Enter");
  const open = page.getByRole("link", { name: "Open Kestrane" });
  const linkOf = async () => {
    await open.waitFor(patient);
    return new URL((await open.getAttribute("href")) ?? "");
  };
  const first = await linkOf();
  expect(first.protocol).toMatch(/^kestrane/);
  // Browsers keep no cookie for as long as a login lasts.
  await page.context().clearCookies({ name: "session" });
  // The cookie is gone but the login in the page remains, so even the sign-up address must lead on
  // to the app without a form.
  await page.goto("/signup?app=1");
  await page.waitForURL("**/auth/open-app?*", patient);
  // Each visit gets a link of its own; the query of the first is not handed out again.
  expect((await linkOf()).search).not.toBe(first.search);
});
