/*
 * Plays one story through real browsers: a writer signs up, answers the first questions, writes a
 * short script and shares it by link, then a second writer joins and both type into one paragraph.
 * It runs once for each flavour; `beginnings` brings both to the same last paragraph, so that the
 * steps after it are common. The text checks compare the filled paragraphs with `above` plus the
 * expected last one. The steps build on each other, since each caret stays where the step before
 * left it.
 */
import { mailsTo } from "@service/test-client";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { patient } from "./gestures";

/**
 * Without `exact` a name fits any label that contains it in any case, so "No" could hit a longer
 * answer.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const caretIn = (page: Page, text = "") =>
  page.locator("[contenteditable=true]:focus", { hasText: text }).waitFor();

/** The paragraphs as the page shows them. */
const shown = (page: Page) =>
  expect.poll(async () => {
    const texts = await page.locator("[data-text-of]").allTextContents();
    return texts.filter((text) => text !== "");
  }, patient);

async function signUp(product: Product, page: Page, name: string): Promise<void> {
  const email = `${name.toLowerCase()}@example.com`;
  await page.getByLabel("Email address").fill(email);
  await button(page, "Create an account").click();
  await page.getByText("Look in the terminal").waitFor();
  // The token is a line of its own in the newest mail: four lower-case words joined by hyphens, as
  // in "one-two-three-four". If none is found, the field is left empty and the sign-up stalls at a
  // later step.
  const words = /^[a-z]+(-[a-z]+){3}$/m.exec(mailsTo(product.dataDir, email).at(-1) ?? "");
  await page.getByLabel("Confirmation token").fill(words?.[0] ?? "");
  await button(page, "Confirm").click();
  await page.getByLabel("Your name").fill(name);
  await page.getByLabel("Your password").fill(`${name}-secret`);
  await button(page, "Continue").click();
}

async function answer(page: Page, ...answers: readonly string[]): Promise<void> {
  for (const text of answers) await button(page, text).click();
}

/** Each leads from the first question to a last paragraph "Low water.", and names the paragraphs above it. */
const beginnings = {
  async kestrane(page: Page) {
    await answer(page, "I'm a professional screenwriter", "I don't find it useful", "I'm a showrunner", "No");
    await page.waitForURL("/desk");
    await page.getByLabel("Title", { exact: true }).fill("The Causeway");
    await button(page, "Create script").click();
    await caretIn(page);
    await page.keyboard.type("INT. TIDE HOUSE - NIGHT\nRain ticks against the shutters.\n");
    await page.keyboard.press("Tab");
    await page.keyboard.type("NORA\nLow water.");
    return ["INT. TIDE HOUSE - NIGHT", "Rain ticks against the shutters.", "NORA"];
  },
  // The desk makes the first document by itself.
  async plumetta(page: Page) {
    await page.getByLabel("How did you first hear about us?").waitFor(); // It may stay without an answer.
    await answer(page, "Send", "Journalism", "I co-write with a couple of other people", "Never");
    await caretIn(page);
    await page.keyboard.type("The Causeway\nRain ticks against the shutters.\nLow water.");
    return ["The Causeway", "Rain ticks against the shutters."];
  },
};

test.each(["kestrane", "plumetta"] as const)(
  "from the first visit to a page written together in %s",
  { timeout: 180_000 },
  async (flavour) => {
    const product = await startProduct({ flavour });
    const maud = await product.open("/", { permissions: ["clipboard-read", "clipboard-write"] });
    await signUp(product, maud, "Maud");
    const above = await beginnings[flavour](maud);
    // Reads `ines`, which is declared further down, so calling it before she has opened the link
    // would throw.
    const bothShow = (last: unknown) =>
      Promise.all([maud, ines].map((page) => shown(page).toEqual([...above, last])));

    await answer(maud, "Share", "Create new link", "Create link", "Copy link");
    await maud.getByText("Copied to clipboard").waitFor();
    // Reading the clipboard works without a prompt because Maud's browser was opened with that
    // permission.
    const link = await maud.evaluate(() => navigator.clipboard.readText());
    await button(maud, "Close").click();

    // As on another machine: to a page of "localhost" the loss of the network means nothing.
    const ines = await product.open(link.replace("localhost", "127.0.0.1"));
    await button(ines, "Sign up").click();
    await signUp(product, ines, "Ines");
    await button(ines, "Accept Invitation").click();
    await bothShow("Low water.");
    await caretIn(ines, above[0]);
    expect(await ines.getByRole("listbox").count(), "completions before any letter").toBe(0);

    // Maud's caret is where she left it, at the end; Ines writes at the start of the same paragraph.
    await ines.getByText("Low water.").click();
    await caretIn(ines, "Low water.");
    await ines.keyboard.press("Home");
    // Both type at once into "Low water.", Maud at its end and Ines at its start, so the result is
    // the same however the keystrokes interleave.
    await Promise.all([maud.keyboard.type(" Go."), ines.keyboard.type("Now. ")]);
    await bothShow("Now. Low water. Go.");
    // Being in the DOM is enough here; the caret needn't count as visible.
    await maud.locator(".co-writer-caret", { hasText: "Ines" }).waitFor({ state: "attached" });
    const colorOfInes = (page: Page) =>
      page.getByRole("img", { name: "Ines" }).evaluate((face) => getComputedStyle(face).backgroundColor);
    expect(await colorOfInes(maud)).toBe(await colorOfInes(ines));

    await ines.context().setOffline(true);
    // Her caret still stands behind "Now. ", so this lands between "Now. " and "Low water."
    await ines.keyboard.type("Look. ");
    await ines.getByLabel("Offline. Saved locally.").waitFor(patient);
    await Promise.all([maud.keyboard.type(" Run."), ines.keyboard.type("There. ")]);
    // While the line is cut each page shows only its own additions: Maud lacks "Look. There.",
    // Ines lacks "Run."
    await shown(maud).toEqual([...above, "Now. Low water. Go. Run."]);
    await shown(ines).toEqual([...above, "Now. Look. There. Low water. Go."]);

    await ines.context().setOffline(false);
    const whole = "Now. Look. There. Low water. Go. Run.";
    await bothShow(whole);
    // After a reload the text can't come from the memory of the page, so this shows that the
    // merged paragraph was kept.
    await Promise.all([maud.reload(), ines.reload()]);
    await bothShow(whole);

    for (const page of [maud, ines]) {
      await page.goto(new URL("/desk", page.url()).href);
      await page.getByText("The Causeway").first().waitFor();
    }
  },
);
