import { field, mailsTo, newScript, share, thenOf } from "@service/test-client";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient, press, sees, typeAtEndOf } from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

let product: Product;
let ada: Writer;
let bob: Writer;

beforeAll(async () => {
  product = await startProduct();
  ada = await Writer.signUp(product, "Ada");
  bob = await Writer.signUp(product, "Bob");
});

const mailedPath = (email: string) =>
  expect
    .poll(() => mailsTo(product.dataDir, email).length, patient)
    .toBeGreaterThan(0)
    .then(() => /\/(collaborate|welcome)\/\S+/.exec(mailsTo(product.dataDir, email).at(-1)!)![0]);
const saved = (draft: string, writer = ada) =>
  expect.poll(async () => (await writer.texts(draft)).map(([, text]) => text), patient);
const newDraft = () =>
  ada.newDraft([
    [":general", "Upper"],
    [":general", "Lower"],
  ]);

async function openSharing(draft: string): Promise<Page> {
  const page = await ada.open(`/drafts/${draft}`, { permissions: ["clipboard-read", "clipboard-write"] });
  await sees(page, "Upper");
  await button(page, "Share").click();
  return page;
}

async function choose(page: Page, select: string, option: string): Promise<void> {
  await page.getByRole("combobox", { name: select, exact: true }).click();
  await page.getByRole("option", { name: new RegExp(`^${option}`) }).click();
}

async function revoke(page: Page, name: string): Promise<void> {
  await button(page, `Options for ${name}`).click();
  await page.getByRole("menuitem", { name: "Revoke" }).click();
}

async function address(page: Page, email: string): Promise<void> {
  await page.getByRole("combobox", { name: "Enter names or emails" }).fill(email);
  await page.keyboard.press("Enter");
}

/** Gives the tab in which the confirmation mail was followed. */
async function makeAccount(first: Page, name: string): Promise<Page> {
  const email = `${name.toLowerCase()}@example.com`;
  await first.getByLabel("Email address").fill(email);
  await first.keyboard.press("Enter");
  await sees(first, "Please confirm your email");
  const page = await first.context().newPage();
  await page.goto(product.url + (await mailedPath(email)));
  await page.getByLabel("Your name").fill(name);
  await page.getByLabel("Your password").fill(`${name}-secret`);
  await page.keyboard.press("Enter");
  return page;
}

test("whom an invitation was refused for stays in the form", async () => {
  const page = await openSharing(await newDraft());
  await address(page, "ada@example.com");
  await button(page, "Send Invite").click();
  await sees(page, "You have access already.");
  await sees(page, "ada@example.com");
});

test("sharing begins in the field for names, takes a list, and asks before it forgets that", async () => {
  const page = await ada.open(`/drafts/${await newDraft()}`);
  await typeAtEndOf(page, "Upper", "");
  await press(page, "Control+Shift+C");
  const others = Array.from("bcdefghij", (name) => `${name}@example.com`);
  await page.keyboard.type(`Dan <dan@example.com>, ${others.join(", ")}, kim@example.com`);
  await press(page, "Enter", "Backspace");
  const dialog = page.getByRole("dialog", { name: /^Share Document/ });
  const chosen = async () => (await dialog.locator(".picker-chips").innerText()).trim().split(/\s+/);
  await expect.poll(chosen, patient).toEqual(["dan@example.com", ...others]);
  await press(page, "Escape", "Escape");
  await page.keyboard.type("gus");
  await page.getByRole("option", { name: "Invite gus" }).waitFor();
  await press(page, "Escape", "Escape");
  await button(page, "Discard").click();
  await dialog.waitFor({ state: "detached" });
});

test("a link leads through the login into the draft, until it is revoked", async () => {
  const draft = await newDraft();
  const owner = await openSharing(draft);
  await button(owner, "Create new link").click();
  await owner.keyboard.type("Room");
  await owner.keyboard.press("Enter");
  // The name of the next one begins before this one is there.
  await owner.keyboard.type("Press");
  await button(owner, "Copy link").click();
  expect(await owner.getByRole("textbox", { name: "Create new link" }).inputValue()).toBe("Press");
  await sees(owner, "Copied to clipboard");
  const { pathname } = new URL(await owner.evaluate(() => navigator.clipboard.readText()));

  const page = await product.open(pathname);
  await sees(page, "Ada has invited you to collaborate on a document");
  await button(page, "Sign in").click();
  await page.getByLabel("Email address").fill("bob@example.com");
  await page.getByLabel("Password").fill("Bob-secret");
  await page.keyboard.press("Enter");
  await button(page, "Accept Invitation").click();
  await typeAtEndOf(page, "Lower", " by Bob");
  await saved(draft).toEqual(["Upper", "Lower by Bob"]);
  await owner.getByRole("combobox", { name: "Role of Bob" }).waitFor();

  // The draft's own address works for members, also when they have to sign in first.
  const mailed = await product.open(`/drafts/${draft}`);
  await mailed.getByLabel("Email address").fill("bob@example.com");
  await mailed.getByLabel("Password").fill("Bob-secret");
  await mailed.keyboard.press("Enter");
  await sees(mailed, "Lower by Bob");

  await revoke(owner, "Room");
  await button(owner, "OK").click();
  await button(owner, "Copy link").waitFor({ state: "detached" });
  await sees(await product.open(pathname), "This invitation is no longer valid.");
});

test("a mail leads through the making of an account into the draft", async () => {
  const draft = await newDraft();
  const owner = await openSharing(draft);
  await address(owner, "cleo@example.com");
  await button(owner, "Send Invite").click();
  await sees(owner, "Invited");
  const invitation = await mailedPath("cleo@example.com");

  const first = await product.open(invitation);
  await button(first, "Sign up").click();
  const page = await makeAccount(first, "Cleo");
  await button(page, "Accept Invitation").click();
  await typeAtEndOf(page, "Lower", " by Cleo");
  await saved(draft).toEqual(["Upper", "Lower by Cleo"]);
  await owner.getByText("Invited").waitFor({ state: "detached" });

  await page.goto(product.url + invitation);
  await button(page, "Open document").click();
  await sees(page, "Lower by Cleo");
});

test("a guest writes without an account, and finds back after the session has gone", async () => {
  const draft = await newDraft();
  const owner = await openSharing(draft);
  await address(owner, "gus@example.com");
  await choose(owner, "Account or guest", "Guest");
  await owner.getByPlaceholder("Name of guest").fill("Gus Grey");
  await button(owner, "Send Invite").click();

  const page = await product.open(await mailedPath("gus@example.com"));
  await typeAtEndOf(page, "Lower", " by Gus");
  await saved(draft).toEqual(["Upper", "Lower by Gus"]);
  await owner.getByRole("combobox", { name: "Role of Gus Grey" }).waitFor();
  await page.reload();
  await sees(page, "Lower by Gus");
  await page.evaluate(() => {
    for (const key of ["auth-token", "current-account"]) localStorage.removeItem(key);
  });
  await page.reload();
  await typeAtEndOf(page, "Lower by Gus", " again");
  await saved(draft).toEqual(["Upper", "Lower by Gus again"]);
});

test("a guest is offered nothing that takes an address of their own", async () => {
  const { "script-id": script } = await ada.client.ask([":drafts", await newDraft()]);
  const invitees = [{ email: "ned@example.com" }];
  await ada.client.mutate(":invitations/create", { "script-id": script, "guests?": true, invitees });
  const page = await product.open(await mailedPath("ned@example.com"));
  await page.getByRole("tab", { name: "Reviews" }).click(patient);
  await button(page, "Reload reviews").waitFor(patient);
  expect(await button(page, "Request a review").count()).toBe(0);
  await page.getByRole("tab", { name: "Notes" }).click();
  await button(page, "Import").click(patient);
  await page.getByRole("menuitem", { name: "File" }).waitFor();
  expect(await page.getByRole("menuitem", { name: "Zotero" }).count()).toBe(0);
});

test("a guest who signs up is first led back to the words that haven't been sent", async () => {
  const draft = await newDraft();
  const invitees = [{ email: "hal@example.com" }];
  await ada.client.mutate(":invitations/create", { "draft-id": draft, "guests?": true, invitees });
  const page = await product.open(await mailedPath("hal@example.com"));
  await typeAtEndOf(page, "Lower", " by");
  await saved(draft).toEqual(["Upper", "Lower by"]);
  await product.kill();
  await page.keyboard.type(" Hal");
  await page.goto("about:blank");
  await product.restart();

  await page.goto("/welcome");
  await button(page, "Sign up").click();
  // Nobody asks once the words have left from here.
  button(page, "Open document")
    .click()
    .catch(() => {});
  await saved(draft).toEqual(["Upper", "Lower by Hal"]);
});

test.each([
  ["signs up", "Ida", "at once"],
  ["signs up", "Jo", "once they were stored"],
  ["logs in", "Kim", "once they were stored"],
  ["logs in", "Lou", "never"],
  ["logs in without logging out", "Max", "after writing on"],
])("the unsent words of a guest who %s (%s, tab closed %s) arrive once", async (way, name, closed) => {
  const draft = await newDraft();
  const email = `guest-${name.toLowerCase()}@example.com`;
  await ada.client.mutate(":invitations/create", {
    "draft-id": draft,
    "guests?": true,
    invitees: [{ email }],
  });
  const guest = await product.open(await mailedPath(email));
  await typeAtEndOf(guest, "Lower", " by");
  await saved(draft).toEqual(["Upper", "Lower by"]);
  // From here on nothing of this page reaches the service.
  await guest.evaluate(() => {
    WebSocket.prototype.send = () => {};
    XMLHttpRequest.prototype.send = () => {};
  });
  await guest.keyboard.type(" a guest");
  if (closed !== "at once") await expect.poll(() => storedRecords(guest), patient).toBeGreaterThan(0);
  if (closed !== "never" && closed !== "after writing on") await guest.goto("about:blank");

  const page = await guest.context().newPage();
  await page.goto("/welcome");
  if (way === "logs in without logging out") {
    // Emptied, not removed: that would end the login of the old tab, too.
    await page.evaluate(() => {
      for (const key of ["auth-token", "current-account"]) localStorage.setItem(key, "");
    });
    await page.goto("/signup");
  } else {
    await button(page, "Sign up").click();
    const anyway = button(page, "Sign up anyway"); // not asked once the words have left from here
    await anyway.or(page.getByText("Sign in.")).first().waitFor();
    if (await anyway.isVisible()) await anyway.click();
  }
  if (way === "signs up") await makeAccount(page, name);
  else {
    await page.getByText("Sign in.").click();
    await page.getByLabel("Password").fill("Bob-secret");
    await page.getByLabel("Email address").fill("bob@example.com");
    await page.keyboard.press("Enter");
  }
  const more = closed === "after writing on" ? " in the old tab" : "";
  if (more) {
    await page.waitForURL("/desk");
    await guest.keyboard.type(more, { delay: 100 });
    await guest.goto("about:blank");
    await page.reload();
  }
  await expect.poll(() => storedRecords(page), patient).toBe(0);
  await saved(draft).toEqual(["Upper", `Lower by a guest${more}`]);
  expect((await bob.client.query(":drafts", draft)).status).toBe(404);
});

test("invitations wait on the desk of a new account, and come to one that is open", async () => {
  const { body } = await ada.client.mutate(":projects/create", { name: "Saltmarsh" });
  const id = field(field(body, "then-params"), "project-id");
  const invitees = [{ email: "dan@example.com" }];
  await ada.client.mutate(":invitations/create", { "draft-id": await newDraft(), invitees });
  const page = await makeAccount(await product.open("/invites/any"), "Dan");
  await button(page, "Reject").click();
  await button(page, "OK").click();
  await page.getByRole("heading", { name: "Invites" }).waitFor({ state: "detached" });
  await ada.client.mutate(":invitations/create", { "project-id": id, invitees });
  await button(page, "Accept").click();
  await page.waitForURL(`/desk/projects/${id}`);
});

test("a writer hears at once that they may only read, and writes on when they may again", async () => {
  const draft = await newDraft();
  await ada.share(draft, bob);
  await bob.client.mutate(":drafts/fork", { "draft-id": draft });
  const [owner, page] = await Promise.all([openSharing(draft), bob.open(`/drafts/${draft}`)]);
  await typeAtEndOf(page, "Lower", " one");
  await saved(draft).toEqual(["Upper", "Lower one"]);
  // In a browser, a key comes first and its letter by itself.
  const keyboard = await page.context().newCDPSession(page);
  const send = (type: "rawKeyDown" | "char") =>
    keyboard.send("Input.dispatchKeyEvent", { type, key: "x", text: type === "char" ? "x" : "" });
  await send("rawKeyDown");
  await choose(owner, "Role of Bob", "Read only");
  await sees(page, "no longer edit it");
  await send("char");
  await page.keyboard.type("yz");
  await sees(page, "“xyz”");
  await choose(owner, "Role of Bob", "Can edit");
  await button(page, "Share").waitFor();
  await page.getByText("no longer edit it").waitFor({ state: "detached" });
  await typeAtEndOf(page, "Lower one", " two");
  await saved(draft).toEqual(["Upper", "Lower one two"]);

  await button(page, "Share").click();
  await button(page, "Options for Bob").click();
  await page.getByRole("menuitem", { name: "Remove myself from" }).click();
  await sees(page, "Branch copies with work that is not merged: 1");
  await button(page, "OK").click();
  await sees(page, "You removed yourself as collaborator");
  await page.waitForURL("/desk");
});

test.each<[string, (page: Page) => Promise<unknown>]>([
  ["in the text", (page) => typeAtEndOf(page, "Lower", " one")],
  [
    "in a comment",
    async (page) => {
      await page.getByText("Lower").first().dblclick();
      await button(page, "Add comment").last().click();
    },
  ],
  [
    "in the search",
    async (page) => {
      await page.keyboard.press("Control+f");
      await page.locator("input:focus").waitFor();
    },
  ],
])(
  "what somebody goes on typing %s after their removal runs no shortcut of the desk",
  async (where, begin) => {
    const draft = await newDraft();
    await ada.share(draft, bob);
    const [owner, page] = await Promise.all([openSharing(draft), bob.open(`/drafts/${draft}`)]);
    await revoke(owner, "Bob");
    await begin(page);
    const removal = button(owner, "OK").click();
    while (new URL(page.url()).pathname !== "/desk") await page.keyboard.type("n ");
    await page.keyboard.type("nsp");
    await removal;
    await sees(page, "Your access has changed");
    if (where === "in a comment") await sees(page, "Your comment was not sent");
    expect(new URL(page.url()).pathname).toBe("/desk");
  },
);

const storedRecords = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const opened = indexedDB.open("KestraneProDB");
        opened.onsuccess = () => {
          const count = opened.result.transaction("wip").objectStore("wip").count();
          count.onsuccess = () => resolve(count.result);
          opened.result.close();
        };
      }),
  );

test.each([
  ["lowered", "offline"],
  ["removed", "offline"],
  ["removed", "in a tab that was closed"],
  ["removed", "until it was stored"],
  ["left without the script", "offline"],
  ["left without the script", "in a tab that was closed"],
])("who is %s while writing %s keeps the unsent words", async (change, where) => {
  const draft = await newDraft();
  // Who has written in the script would keep it.
  const lower = change === "left without the script" ? "Lower" : "Lower sent";
  await ada.share(draft, bob);
  const owner = await openSharing(draft);
  let page = await bob.open(`/drafts/${draft}`);
  const browser = page.context();
  await typeAtEndOf(page, "Lower", lower.slice("Lower".length));
  await saved(draft).toEqual(["Upper", lower]);
  await browser.setOffline(true);
  await page.keyboard.type(" unsent");
  if (where === "until it was stored")
    await expect.poll(() => storedRecords(page), patient).toBeGreaterThan(0);
  if (where !== "offline") await page.goto("about:blank");

  if (change === "lowered") {
    await choose(owner, "Role of Bob", "Read only");
    await owner.getByRole("combobox", { name: "Role of Bob" }).getByText("Read only").waitFor();
  } else if (change === "left without the script") {
    const { "script-id": script } = await ada.client.ask([":drafts", draft]);
    await ada.client.mutate(":scripts/delete", { "script-id": script });
  } else {
    await revoke(owner, "Bob");
    await button(owner, "OK").click();
    await button(owner, "Options for Bob").waitFor({ state: "detached" });
  }
  await browser.setOffline(false);
  if (where !== "offline") {
    page = await browser.newPage();
    await page.goto(`${product.url}/desk`);
  } else await sees(page, "Your access has changed");
  await sees(page, "Your unsent changes are safe");
  await button(page, "Open").click(patient);
  await page.waitForURL((url) => url.pathname.startsWith("/drafts/") && !url.pathname.endsWith(draft));
  await sees(page, `${lower} unsent`);
  await saved(page.url().split("/").at(-1)!, bob).toEqual([`${lower} unsent`]);
  if (change !== "left without the script") await saved(draft).toEqual(["Upper", lower]);
});

test("a sentence that is being typed as its copy is archived ends there, and nothing of it in the main draft", async () => {
  const draft = await newDraft();
  const copy = String(thenOf(await ada.client.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"]);
  for (const shared of [draft, copy]) await ada.share(shared, bob);
  const page = await bob.open(`/drafts/${copy}`);
  await typeAtEndOf(page, "Lower", " one");
  await Promise.all([
    page.keyboard.type(" and all that follows it", { delay: 60 }),
    ada.client.mutate(":drafts/toggle-archived", { "draft-id": copy }),
  ]);
  await sees(page, "This branch copy was archived.");
  await page.waitForURL(`/drafts/${draft}`);
  await saved(copy).toEqual(["Upper", "Lower one and all that follows it"]);
  await saved(draft).toEqual(["Upper", "Lower"]);
});

test("whoever is removed from a project stays the owner of what they began there, as the question says", async () => {
  const cleo = await Writer.signUp(product, "Cleo");
  const project = thenOf(await ada.client.mutate(":projects/create", { name: "Saltmarsh" }));
  await share(ada.client, cleo.client, project);
  await newScript(cleo.client, { ...project, title: "Gulls" });
  const page = await ada.open(`/desk/projects/${String(project["project-id"])}`);
  await button(page, "Manage Members").click();
  await revoke(page, "Cleo");
  await page.getByText(/^Cleo stays the owner .*: Gulls\./).waitFor(patient);
  await button(page, "OK").click();
  await button(page, "Options for Cleo").click();
  await page.getByRole("menuitem", { name: "Revoke Whoever owns it keeps it", disabled: true }).waitFor();
});
