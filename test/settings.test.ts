/*
 * Drives the whole product through a browser, from account settings, classrooms and projects to
 * sign-in by an outside provider, and checks the outcome on the page, in the mails written to the
 * data directory or through a writer's own client. The tests share one product and one provider,
 * both made before the first test, so accounts made in one test are still there in the next. Most
 * tests therefore sign up their own writer, and those that use the provider set its claims just
 * before they click the sign-in button. The last test needs neither, since it opens the cookie
 * page alone.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { getIn } from "@model/data";
import { testProvider } from "@service/accounts/providers/test-provider";
import { authenticatorOf, turnCodesOn } from "@service/accounts/two-factor/test-authenticator";
import { mailsTo, newScript, thenOf } from "@service/test-client";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openAlone, startProduct } from "./browser";
import { button, patient, press, sees, typeAtEndOf } from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

let product: Product;
/**
 * Shared and mutable: the claims set on it stay in force until another test replaces them.
 */
let provider: Awaited<ReturnType<typeof testProvider>>;

beforeAll(async () => {
  // The provider has to run first, because its issuer address goes into the product's environment.
  provider = await testProvider();
  product = await startProduct({
    environment: { GOOGLE_ISSUER: provider.issuer, GOOGLE_CLIENT_ID: "ours", GOOGLE_CLIENT_SECRET: "secret" },
  });
  const deployment = {
    teams: [{ id: "class", name: "Class 1", classroom: true, capacity: 20, admins: ["tess@example.com"] }],
    organizations: [{ id: "school", name: "Dune School", school: true, admins: ["head@example.com"] }],
    clients: [{ id: "forum", name: "<The Forum>", secret: "s", redirects: [`${provider.issuer}/back`] }],
  };
  // The data directory is known only once the product has started, so the deployment is written
  // afterwards and a restart makes the product read it.
  writeFileSync(join(product.dataDir, "deployment.json"), JSON.stringify(deployment));
  await product.restart();
});
afterAll(() => provider.close());

/**
 * A locator is looked up anew at each use, so the same helper can click inside the dialog and
 * later wait for it to be gone.
 */
const settings = (page: Page) => page.locator("#settings-modal");

async function openSettings(page: Page, entry: string): Promise<void> {
  await page.locator(".desk-account").click();
  await page.getByRole("menuitem", { name: "Account Settings" }).click();
  await button(settings(page), entry).click();
}

/**
 * Keys are label texts, values what to type. Where several fields match a label, the last in the
 * page is taken. Filling leaves the focus in the last field, so one Enter submits all answers
 * together.
 */
async function answerPrompt(page: Page, answers: Readonly<Record<string, string>>): Promise<void> {
  for (const [name, text] of Object.entries(answers)) await page.getByLabel(name).last().fill(text);
  await press(page, "Enter");
}

async function signIn(page: Page, email: string, password: string): Promise<void> {
  await page.getByLabel("Email address").fill(email);
  // Without the exact match, any label that merely contains the word "password" would match as
  // well.
  await page.getByLabel("Password", { exact: true }).fill(password);
  await press(page, "Enter");
}

/**
 * Polls, since a navigation may finish well after the click that caused it. The result must be
 * awaited, or a mismatch would not fail the test at that point.
 */
const isAt = (page: Page, address: RegExp) => expect.poll(() => page.url(), patient).toMatch(address);

test("no key typed in the settings reaches the script, and one undo takes a layout back there", async () => {
  const writer = await Writer.signUp(product);
  // Reads the draft's id, which is declared further down; that works because the function is first
  // called after the draft exists.
  const alignments = async () => {
    const { elements } = (await writer.document(draft)).format ?? {};
    // A missing entry counts as left, so it doesn't matter whether the product stores ":left" or
    // removes the entry. The new draft gives [":center", ":left"], as only the first heading has
    // an alignment.
    return [":heading-1", ":heading-2"].map((kind) => getIn(elements, [kind, ":align"]) ?? ":left");
  };
  const draft = await writer.newDraft(
    [[":general", "Words"]],
    [[[":format", ":elements", ":heading-1", ":align"], ":center"]],
  );
  const page = await writer.open(`/drafts/${draft}`);
  await typeAtEndOf(page, "Words", " one");
  await press(page, "Control+,");
  await page.getByRole("tab", { name: "Document" }).click();
  await button(settings(page), "Left").click();
  await expect.poll(alignments, patient).toEqual([":left", ":left"]);
  // If the x and the Backspace reached the script, they would be the newest edits and this undo
  // would take back one of them, leaving the heading at the left.
  await press(page, "x", "Backspace", "Control+z");
  await expect.poll(alignments, patient).toEqual([":center", ":left"]);
  // The layout is already restored, so a second undo that got through would take back the typed "
  // one". The final text, "Words one two", shows that it didn't.
  await press(page, "Control+z", "Escape");
  await settings(page).waitFor({ state: "detached" });
  // Nothing is clicked before this, so the focus must have returned to the end of the script when
  // the dialog closed.
  await page.keyboard.type(" two");
  await expect.poll(() => writer.texts(draft), patient).toEqual([[":general", "Words one two"]]);
});

test("the interface speaks French once it is chosen, also after the next start and on another device", async () => {
  const page = await (await Writer.signUp(product, "Zoe")).open("/desk");
  await openSettings(page, "Profile");
  await page.getByRole("combobox", { name: "Interface Language" }).click();
  await page.getByRole("option", { name: "Français" }).click();
  await button(settings(page), "Changer le nom").waitFor();
  await page.reload();
  await sees(page, "Quoi de neuf");
  await sees(page, "Tableau de bord");
  expect(await page.locator("html").getAttribute("lang")).toBe("fr");
  // This page has to sign in for itself, so its French must come with the account.
  const second = await product.open("/login");
  await signIn(second, "zoe@example.com", "Zoe-secret");
  await sees(second, "Tableau de bord");
});

test("a visitor is spoken to in the browser's language", async () => {
  const page = await product.open("/login", { locale: "fr-CA" });
  await button(page, "Se connecter").waitFor(patient);
});

test("a writer changes name, address and password, turns on codes and signs in with one", async () => {
  const page = await (await Writer.signUp(product, "Ada")).open("/desk");
  await openSettings(page, "Profile");
  await button(page, "Change name").click();
  await answerPrompt(page, { "New display name": "Ada L." });
  await settings(page).getByText("Ada L.").waitFor();
  await page.locator("#settings-modal input[type=file]").setInputFiles("src/assets/logo-plumetta-128.png");
  // Focusing waits until the button exists, which makes this the check that the picture was taken.
  await button(page, "Remove profile picture").focus();

  await button(page, "Change email").click();
  await answerPrompt(page, { "New email": "lovelace@example.com" });
  await sees(page, "Confirm your new email address");
  // Takes the newest mail to the address and finds a line holding nothing but four groups joined
  // by hyphens, such as "ab-cd-ef-gh". With no such mail it throws, so it may run only after the
  // prompt for the codes has appeared.
  const codeFor = (email: string) => /\n(\w+(-\w+){3})\n/.exec(mailsTo(product.dataDir, email).at(-1)!)![1]!;
  const codes = { "– old email": codeFor("ada@example.com"), "– new email": codeFor("lovelace@example.com") };
  // The later key wins in the spread, so the old address gets its right code and only the new one
  // a wrong code. One right code must not be enough.
  await answerPrompt(page, { ...codes, "– new email": "a-typo" });
  await sees(page, "Wrong code.");
  await answerPrompt(page, codes);
  await settings(page).getByText("lovelace@example.com").waitFor();

  await button(page, "Password & Security").click();
  await button(page, "Change password").click();
  await answerPrompt(page, { "Old password": "Ada-secret", "New password": "a new secret" });
  await sees(page, "Password saved");

  await button(page, "Set up now").click();
  await page.getByRole("button", { name: /^I confirm/ }).click();
  const app = authenticatorOf((await page.getByAltText("OTP QR Code").getAttribute("src"))?.split(" ")[1]);
  await page.keyboard.type(app.code(7));
  await sees(page, "Wrong one-time-password");
  // The next code goes to whatever has the focus, so the field must have it back after the refusal
  // before typing goes on.
  await page.locator("#otp-setup-input:focus").waitFor();
  await page.keyboard.type(app.code());
  await button(settings(page), "Remove").waitFor();

  const second = await product.open("/login");
  await signIn(second, "lovelace@example.com", "a new secret");
  // As applications show it.
  await second.getByLabel("One-time password").pressSequentially(app.code(1).replace(/^.../, "$& "));
  // The code was typed with a space after its third character, 123456 as "123 456", and has to be
  // accepted that way.
  await press(second, "Enter");
  await isAt(second, /\/desk/);

  // The second sign-in came after this page was loaded, so it is loaded again before the list of
  // devices is read.
  await page.reload();
  await openSettings(page, "Password & Security");
  await button(page, "Logged in browsers and devices").click();
  await button(page.locator(".settings-panel"), "Sign out").click();
  await sees(page, "No other active devices");
  // Nobody touches the second page; it has to leave the desk by itself once its session is ended
  // from the first.
  await isAt(second, /\/login/);
});

test("an account is closed from a phone", async () => {
  const writer = await Writer.signUp(product);
  const page = await writer.open("/desk/account", {
    viewport: { width: 390, height: 800 },
    colorScheme: "dark",
  });
  await button(page, "All Settings").waitFor();
  await button(page, "All Settings").click();
  await button(settings(page), "Profile").click();
  await button(settings(page), "Close account").click();
  await button(settings(page), "Continue Deleting").click();
  await button(settings(page), "Delete my account").click();
  await isAt(page, /\/login/);
  await settings(page).waitFor({ state: "detached" });
  // The client still holds the writer's session from sign-up, so a 401 shows that the server has
  // stopped honouring it.
  expect((await writer.client.query(":desk")).status).toBe(401);
});

test("a teacher adds two students and hands them an assignment", async () => {
  // Tess's address is listed as the classroom's admin in the deployment. Nobody signs up as Uma,
  // so hers is an address without an account.
  const [tess, sam] = [await Writer.signUp(product, "Tess"), await Writer.signUp(product, "Sam")];
  const draft = await tess.newDraft([[":general", "Go on from here."]]);
  const page = await tess.open("/desk");
  await page.locator(".desk-account").click();
  await page.getByRole("menuitem", { name: "Class 1 management" }).click();
  // Mixes comma, semicolon and line break as separators. Of the four entries two are added, one is
  // no address and one is the teacher's own, hence "2/20" below: the admin isn't counted as a
  // student.
  const typed = "sam@example.com, uma@example.com; nonsense\ntess@example.com";
  await page.getByLabel("Enter email").fill(typed);
  await button(page, "Add students").click();
  await sees(
    page,
    "Students added. These addresses aren't valid: nonsense. And the following emails are already part of the classroom: tess@example.com",
  );
  // The text stays in the field after a partly refused entry, so that it can be corrected.
  expect(await page.getByLabel("Enter email").inputValue()).toBe(typed);
  await sees(page, "Students: 2/20");
  await button(page, "Options for uma@example.com").click();

  await page.goto(`/drafts/${draft}`);
  await sees(page, "Go on from here.");
  await page.locator("#nav-bar-more-button").click();
  // The entry above it comes with the late code.
  await page.getByRole("menuitem", { name: "Create Template..." }).waitFor();
  await page.getByRole("menuitem", { name: "Create Assignment..." }).click();
  await page.getByLabel("Student emails").fill("sam@example.com uma@example.com");
  await press(page, "Control+Enter");
  await isAt(page, /\/desk\/projects\//);
  await sees(page, "uma@example.com");

  // Matches only the path, up to the next white space, in the newest mail to Sam.
  const invitation = /\/collaborate\/\S+/.exec(mailsTo(product.dataDir, "sam@example.com").at(-1)!)![0];
  const student = await sam.open(invitation);
  await student.getByRole("button", { name: /^Accept/ }).click();
  await sees(student, "Go on from here.");
});

test("a school's admin makes a classroom and finds it in the list", async () => {
  const page = await (await Writer.signUp(product, "Head")).open("/desk");
  await page.locator(".desk-account").click();
  await page.getByRole("menuitem", { name: "Dune School management" }).click();
  await page.getByPlaceholder("Classroom name").fill("Class 2");
  await press(page, "Enter");
  await button(page, "Class 2").waitFor();
  // The value is read once without polling, so the wait for the new classroom's button has to come
  // first.
  expect(await page.getByPlaceholder("Classroom name").inputValue()).toBe("");
  await button(page, "Class 2").click();
  await sees(page, "No members added yet");
  await page.getByRole("tab", { name: "Info" }).click();
  await sees(page, "Active recently");
});

test("a project is renamed by leaving its field, and gets an audit log", async () => {
  const writer = await Writer.signUp(product);
  const id = thenOf(await writer.client.mutate(":projects/create", { name: "Saltmarsh" }))["project-id"];
  const page = await writer.open(`/desk/projects/${id}`);
  await page.getByRole("button", { name: /^Project settings/i }).click();
  await button(page, "General Settings").click();
  await page.getByPlaceholder("Project Name").fill("Low Water");
  // Escape leaves the field without submitting it, and the name must be saved all the same.
  await press(page, "Escape");
  await button(page, "Enable Audit Log").click();
  await sees(page, "Enabled");
  // The name and the audit log are changed by separate steps, so the server is asked until both
  // have arrived; other fields of the project are ignored.
  await expect
    .poll(() => writer.client.ask([":projects", id]), patient)
    .toMatchObject({ name: "Low Water", "audit-log-enabled?": true });
});

test("closing an account asks first while edits are unsent", async () => {
  const writer = await Writer.signUp(product);
  const page = await writer.open(`/drafts/${await writer.newDraft([[":general", "Words"]])}`);
  await typeAtEndOf(page, "Words", "");
  // The dialog and its profile page are opened once while still online, because nothing they need
  // to fetch could load after the connection is cut.
  await press(page, "Control+,");
  await button(settings(page), "Profile").click();
  await button(page, "Close").click();
  await page.context().setOffline(true);
  await typeAtEndOf(page, "Words", " unsent");
  await press(page, "Control+,");
  // All three steps are still offered offline; the warning has to come at the end of them.
  for (const name of ["Close account", "Continue Deleting", "Delete my account"])
    await button(page, name).click();
  await sees(page, "You have unsynced changes.");
});

test("a key made in a project's settings fetches a snapshot until it is revoked", async () => {
  const writer = await Writer.signUp(product);
  const project = thenOf(await writer.client.mutate(":projects/create", { name: "Saltmarsh" }));
  const { script, draft } = await newScript(writer.client, project);
  const page = await writer.open(`/drafts/${draft}?settings=1`);
  await page.getByRole("tab", { name: "Project" }).click();
  await button(page, "API").click();
  await button(page, "Enable API").click();
  // The secret is read while the page shows it, since it is gone when the settings are opened
  // again.
  const headers = { authorization: `Bearer ${await page.locator(".created-secret code").textContent()}` };
  const snapshots = `${product.url}/api/projects/project_${project["project-id"]}/scripts/${script}/snapshots`;
  // The destructuring throws on an empty list, so the new script must already have a snapshot.
  const [{ id }] = (await (await fetch(snapshots, { headers })).json()).snapshots;
  expect((await (await fetch(`${snapshots}/${id}`, { headers })).json()).paragraphs).toHaveLength(2);

  // The name turns into a field when clicked; the line break in the typed text acts as Enter.
  await button(page, "Untitled key").click();
  await page.keyboard.type("Website\n");
  await button(page, "Website").waitFor();
  await expect.poll(() => page.getByText("Never").count()).toBe(0);
  await button(page, "Revoke").click();
  await button(page, "Confirm revoke").click();
  await sees(page, "Revoked");
  // The same request succeeded above with the same headers, so the refusal comes from revoking the
  // key.
  await expect.poll(async () => (await fetch(snapshots, { headers })).status).toBe(401);

  await press(page, "Escape");
  await settings(page).waitFor({ state: "detached" });
  await press(page, "Control+,");
  await sees(page, "Revoked");
  // Counting doesn't wait, and zero would also be true of a dialog still loading. Seeing "Revoked"
  // first rules that out.
  expect(await page.locator(".created-secret").count()).toBe(0);
});

test("a visitor whom another website sends signs in with a provider and a code, and comes back to answer", async () => {
  // With codes turned on, signing in through the provider must still ask for one.
  const { app } = await turnCodesOn((await Writer.signUp(product, "Ivo")).client);
  const asking = {
    response_type: "code",
    client_id: "forum",
    redirect_uri: `${provider.issuer}/back`,
    state: "a&b",
  };
  // The state holds an ampersand, which is encoded here as a%26b and must return in that form;
  // unencoded, it would split into two parameters. The redirect address equals the one in the
  // deployment.
  const consent = `/oauth/authorize?${new URLSearchParams(asking)}`;
  const page = await product.open(consent);
  provider.claims = { sub: "ivo", email: "ivo@example.com", email_verified: true };
  await button(page, "Google").click();
  await page.getByLabel("One-time password").fill(app.code(1));
  await press(page, "Enter");
  // The client's name has angle brackets, so it is found only if the page shows it as text and not
  // as markup.
  await sees(page, "<The Forum>");
  await button(page, "Allow").click();
  await isAt(page, /\/back\?code=[\w-]+&state=a%26b$/);
  // The visitor is signed in by now, so the second request goes straight to the question.
  await page.goto(consent);
  await button(page, "Decline").click();
  await isAt(page, /\/back\?error=access_denied&state=a%26b$/);
  await page.goto("/oauth/authorize?client_id=nobody");
  await sees(page, "Client information missing");
});

test("who was signed out in a draft comes back there by a provider, too", async () => {
  const writer = await Writer.signUp(product, "Una");
  const draft = await writer.newDraft([[":general", "A heron waits."]]);
  const page = await writer.open(`/drafts/${draft}`);
  await sees(page, "A heron waits.");
  // The session is ended through the client, not the page, so the open draft has to notice it
  // without a click.
  await writer.client.post("/logout");
  await sees(page, "You have been signed out.");
  provider.claims = { sub: "una", email: "una@example.com", email_verified: true };
  await button(page, "Google").click();
  await isAt(page, new RegExp(draft));
  await sees(page, "A heron waits.");
});

test("a provider's refusal leads back to the sign-in, and its new writer to the welcome", async () => {
  const page = await product.open("/login");
  // Without email_verified the sign-in is refused. Adding it below lets the same person in, and as
  // no account has this address, the way leads to the welcome.
  provider.claims = { sub: "nora", email: "nora@example.com" };
  await button(page, "Google").click();
  await sees(page, "Login failed.");
  provider.claims = { ...provider.claims, email_verified: true };
  await button(page, "Google").click();
  await isAt(page, /\/welcome/);
});

test("the cookie banner reports a withdrawn consent as denied", async () => {
  const page = await openAlone("cookies.html");
  // The plus sign must be read as a space, giving "a b". The "%zz" is no valid escape and makes
  // decodeURIComponent throw, so the banner has to cope with it and still work.
  await page.goto(`${page.url()}?utm_source=a+b&gclid=%zz`);
  await page.evaluate("window.gtag = (...told) => { window.told = told.at(-1); }");
  await button(page, "Accept all").click();
  expect(await page.evaluate("[told.ad_storage, localStorage.utm_source]")).toEqual(["granted", "a b"]);
  expect(await page.locator("#cookies-banner").isVisible()).toBe(false);
  // The comma expression makes the call and then returns what was reported: ads go from granted to
  // denied, while analytics stays granted.
  expect(await page.evaluate("acceptCookies(false, true), told")).toEqual({
    ad_storage: "denied",
    analytics_storage: "granted",
  });
});
