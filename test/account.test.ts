/*
 * These tests take accounts through sign-up, login, sign-out, password reset and login tokens in a
 * real browser. Mails are read from the product's data directory, so a phrase or link found there
 * carries a test from the form that asked for it to the page that uses it. The tests before the
 * describe block start a product of their own, because each needs a certain flavour or
 * environment. Those inside it share one service and stay apart by signing up under different
 * names.
 */
import { field, mailsTo } from "@service/test-client";
import type { Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient } from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

/**
 * The callback runs inside the page, where variables of the test don't exist, so the store and key
 * travel as an argument. A missing key gives null, which the session test relies on.
 */
const stored = (page: Page, store: "localStorage" | "sessionStorage", key: string) =>
  page.evaluate(([name, item]) => window[name].getItem(item), [store, key] as const);
/**
 * Looks at the last listed mail alone and returns the first group of the pattern. No mail and no
 * match both give an empty string instead of an error, so a caller can poll until the text is
 * there.
 */
const mailed = (product: Product, email: string, pattern: RegExp) =>
  pattern.exec(mailsTo(product.dataDir, email).at(-1) ?? "")?.[1] ?? "";

/**
 * The phrase is read once, without polling, so the wait for the confirmation text has to come
 * first. A mail that isn't there by then would give an empty phrase.
 */
async function signUp(product: Product, email: string) {
  const page = await product.open("/");
  await page.getByLabel("Email address").fill(email);
  await page.keyboard.press("Enter");
  await page.getByText("Please confirm your email").waitFor();
  return { page, phrase: mailed(product, email, /welcome\/([\w-]+)/) };
}

/**
 * Returns after the click without waiting for an outcome, so it serves for refused passwords too.
 * Callers wait for the address or message that they expect.
 */
async function logIn(page: Page, email: string, password: string) {
  await page.getByLabel("Email address").fill(email);
  await page.getByLabel("Password").fill(password);
  await button(page, "Sign in").click();
}

test.each([
  ["plumetta", ["Journalism", "I'm going solo!", "Never"]],
  ["kestrane", ["I'm a professional screenwriter", "I use it regularly", "I'm a showrunner", "No"]],
] as const)("from the first visit to the desk in %s", async (flavour, answers) => {
  const product = await startProduct({ flavour });
  const { page, phrase } = await signUp(product, "ann@example.com");
  await page.getByText("Look in the terminal").waitFor();
  // The blanks around the phrase are deliberate: a token pasted with spaces must still be
  // accepted.
  await page.getByLabel("Confirmation token").fill(` ${phrase} `);
  await page.keyboard.press("Enter");

  // Five characters are one short of the minimum and the name is still empty, so both complaints
  // must come together, in this order.
  await page.getByLabel("Your password").fill("12345");
  await button(page, "Continue").click();
  await expect
    .poll(() => page.locator("#welcome-errors li").allTextContents())
    .toEqual(["Name cannot be empty", "Password needs 6 characters minimum"]);
  await page.getByLabel("Your name").fill("Ann");
  // The list has to go as soon as the name is filled, while the password is still the short one.
  // Filling the password first would no longer show that.
  await page.locator("#welcome-errors").waitFor({ state: "detached" });
  await page.getByLabel("Your password").fill(":a-secret");
  await page.keyboard.press("Enter");

  await page.getByText(", Ann!").waitFor();
  // The questions come after a reload, so they must not depend on anything that the page held only
  // in memory.
  await page.reload();
  if (flavour === "plumetta") {
    await page.getByLabel("How did you first hear about us?").fill("A friend");
    await button(page, "Send").click();
  }
  for (const answer of answers) await button(page, answer).click();
  await page.waitForURL("/desk");

  // The password starts with a colon, as do names like ":desk" in calls to the service. Logging in
  // with it again shows that it was kept as plain text.
  const other = await product.open("/login");
  await logIn(other, "ann@example.com", ":a-secret");
  await other.waitForURL("/desk");
});

test("a beginner starts in an example", async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const { page, phrase } = await signUp(product, "ann@example.com");
  await page.goto(`/welcome/${phrase}`);
  await page.getByLabel("Your name").fill("Ann");
  await page.getByLabel("Your password").fill("a-secret");
  await page.keyboard.press("Enter");
  for (const answer of ["I'm here to start my first script", "I don't find it useful", "I'm going solo!"])
    await button(page, answer).click();
  await page.getByText("How do I make somebody speak?").waitFor();
  await page.locator(".crumb-title", { hasText: "My First Script" }).waitFor();
});

test("a sign-up needs an answer of the captcha, and a new one after it was refused", async () => {
  const environment = { CAPTCHA_SITE_KEY: "site", CAPTCHA_SECRET: "secret" };
  const product = await startProduct({ flavour: "kestrane", environment });
  // A blank page comes first because the route has to be in place before the sign-up asks for the
  // captcha's script.
  const page = await product.open("about:blank");
  // A small script with the two functions that the page calls. Clicking "Human" answers with the
  // site key and "-ok", so the key "site" gives "site-ok", which the posted form must contain.
  // Removing the widget matters as well: with two of them on the page, the locator for "Human"
  // would be ambiguous.
  const vendor = `window.turnstile = {
    render(box, { sitekey, callback }) {
      box.append(Object.assign(document.createElement("a"), { id: "widget", text: "Human", onclick: () => callback(sitekey + "-ok") }));
      return "widget";
    },
    remove: (id) => document.getElementById(id)?.remove(),
  }`;
  await page.route(/^https:/, (route) => route.abort());
  await page.goto("/signup");
  await page.getByText("Verification could not load. Please try again.").waitFor();

  // Playwright asks the route added last first, so this one wins over the aborting route above,
  // which stays registered.
  await page.route(/^https:/, (route) => route.fulfill({ contentType: "text/javascript", body: vendor }));
  await page.reload();
  await page.getByLabel("Email address").fill("ann@example.com");
  const submit = button(page, "Create an account");
  expect(await submit.isDisabled()).toBe(true);
  await page.getByText("Human").click();
  // Added only now because the page itself has the same address: the reload above still needed the
  // real answer, and just the submitted form gets the 422.
  await page.route("/signup", (route) => route.fulfill({ status: 422 }));
  const [request] = await Promise.all([page.waitForRequest("/signup"), submit.click()]);
  expect(request.postData()).toContain("site-ok");
  await page.getByRole("alert").waitFor();
  // An answer counts for one attempt. After the refusal the button is locked again until the
  // widget has been clicked anew.
  expect(await submit.isDisabled()).toBe(true);
  await page.getByText("Human").click();
  await expect.poll(() => submit.isDisabled()).toBe(false);
});

describe("with a running service", () => {
  let product: Product;
  beforeAll(async () => {
    product = await startProduct();
  });

  test("a wrong password is told; the right one lasts over a reload, for as long as was chosen", async () => {
    await Writer.signUp(product, "Bea");
    const page = await product.open("/drafts/unknown");
    // The form is sent empty here, so the same message is already on the page before the wrong
    // password is tried. That is why the later attempt also waits for the response of "/login".
    await button(page, "Sign in").click();
    await page.getByText("Wrong email or password.").waitFor();

    await page.getByRole("combobox", { name: "Session duration" }).click();
    await page.getByRole("option", { name: "until I close my browser" }).click();
    await Promise.all([page.waitForResponse("/login"), logIn(page, "bea@example.com", "wrong")]);
    await page.getByText("Wrong email or password.").waitFor();
    // Without its cookie the page's token is refused, and a new one is fetched on the way.
    await page.context().clearCookies();
    await logIn(page, "bea@example.com", "Bea-secret");
    await page.waitForURL("/desk");

    // A fresh load in the same tab keeps the session storage, so the login must hold. The token
    // has to be there and not in the local storage, which would outlast the browser.
    await page.goto("/");
    await page.waitForURL("/desk");
    expect(await stored(page, "sessionStorage", "auth-token")).not.toBeNull();
    expect(await stored(page, "localStorage", "auth-token")).toBeNull();
  });

  test("a session that is ended leaves nothing behind, and the next login leads back in every tab", async () => {
    const writer = await Writer.signUp(product, "Cal");
    const draft = await writer.newDraft([[":general", "A heron waits."]]);
    const page = await writer.open(`/drafts/${draft}`);
    const second = await page.context().newPage();
    await second.goto(`${product.url}/desk/projects`);
    for (const [tab, text] of [
      [page, "A heron waits."],
      [second, "No projects yet"],
    ] as const)
      await tab.getByText(text).first().waitFor();
    // The session is ended by the client outside the browser, so both tabs have to find out by
    // themselves. They were waited for above, so that each is showing its content by then.
    await writer.client.post("/logout");
    for (const tab of [page, second]) await tab.getByText("You have been signed out.").waitFor();
    expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toMatch(/auth-token|cal@/);

    await logIn(page, "cal@example.com", "Cal-secret");
    await page.getByText("A heron waits.").first().waitFor();
    // The login happened in the other tab. This event plays the return to the second tab, which
    // must show its projects again without a form being filled there.
    await second.evaluate(() => window.dispatchEvent(new Event("focus")));
    await second.getByText("No projects yet").waitFor();
  });

  test("who signs out without a line is signed out in every tab", async () => {
    const writer = await Writer.signUp(product, "Pia");
    const page = await writer.open("/desk");
    const second = await page.context().newPage();
    await second.goto(`${product.url}/desk/projects`);
    await second.getByText("No projects yet").first().waitFor();
    // Cuts off both tabs, as they share a context. The writer's client is outside it and still
    // gets 200 while the tabs already show the login form. Only with the line back does the
    // service learn of the sign-out, and the status turns to 401.
    await page.context().setOffline(true);
    await page.locator(".desk-account").click();
    await page.getByRole("menuitem", { name: "Sign out" }).click();
    await button(page, "OK").click();
    for (const tab of [page, second]) await tab.getByLabel("Email address").waitFor();
    expect(await writer.client.query(":desk")).toMatchObject({ status: 200 });
    await page.context().setOffline(false);
    await expect.poll(async () => (await writer.client.query(":desk")).status, patient).toBe(401);
  });

  test("the mailed link asks before it signs its own account in where somebody else is signed in", async () => {
    const writer = await Writer.signUp(product, "Dot");
    const { phrase } = await signUp(product, "eve@example.com");
    const page = await writer.open(`/welcome/${phrase}`);
    await page.getByText("the new account of eve@example.com").waitFor();
    await button(page, "Cancel").click();
    await page.getByText("Welcome, Dot!").waitFor();
    // Cancelling doesn't use up the link: after the reload the same question comes again and can
    // be accepted. Dot's own session must survive it, which the client's last call checks.
    await page.reload();
    await button(page, "Sign in").click();
    await page.getByLabel("Your name").fill("Eve");
    await page.getByLabel("Your password").fill("Eve-secret");
    await page.keyboard.press("Enter");
    await page.getByText("Welcome, Eve!").waitFor();
    expect(await writer.client.ask([":current-account"])).toMatchObject({ name: "Dot" });
  });

  test("a forgotten password is replaced through the mailed link", async () => {
    await Writer.signUp(product, "Fay");
    const page = await product.open("/login");
    await button(page, "Forgot password").click();
    await page.getByLabel("Your email address").fill("fay@example.com");
    await page.keyboard.press("Enter");
    await button(page, "Forgot password").waitFor();
    // Read anew on each poll, since the mail may come later than the form's return. Until then the
    // last mail doesn't match and the result is an empty string.
    const link = () => mailed(product, "fay@example.com", /(\/password-reset\/\S+)/);
    await expect.poll(link).not.toBe("");
    await page.goto(link());
    await page.getByLabel("New password").fill("another-secret");
    await page.keyboard.press("Enter");
    await page.getByRole("link", { name: "Sign in" }).click();
    await logIn(page, "fay@example.com", "another-secret");
    await page.waitForURL("/desk");
  });

  // A path within the product is followed as asked, query included; an address on another host is
  // replaced by the desk.
  test.each([
    ["Gil", "/desk?from=app", "/desk?from=app"],
    ["Hal", "https://elsewhere.example/", "/desk"],
  ])("a login token of %s that asks for %s leads to %s", async (name, wanted, reached) => {
    const writer = await Writer.signUp(product, name);
    const token = field(
      field((await writer.client.mutate(":account/login-token")).body, "then-params"),
      "token",
    );
    const page = await product.open("/login");
    const visited: string[] = [];
    // Addresses are collected from before the first navigation, because the one that counts may be
    // left again quickly. The product's own origin is cut off, so that "/desk?from=app" can be
    // compared as it stands.
    page.on("framenavigated", (frame) => visited.push(frame.url().replace(product.url, "")));
    await page.goto(`/oauth/complete?login-token=${token}&continue_at=${encodeURIComponent(wanted)}`, {
      waitUntil: "commit",
    });
    await page.getByText("Sign in with this link?").waitFor();
    await page.getByRole("dialog").getByRole("button", { name: "Sign in" }).click();
    await expect.poll(() => visited).toContain(reached);
  });
});
