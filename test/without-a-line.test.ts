/*
 * Checks that work done while the network is down, or whose answers get lost, still reaches the
 * service, and does so once. The tests act in a browser page and then ask the service through the
 * writer's own client, so that a page which merely looks right can't pass. Where a tab is closed
 * offline, a new page in the same browser context has to deliver what the old one left behind.
 * Others cover a role that is lowered meanwhile and a long script that is reopened offline.
 */
import { type Dict, encode, entries, type Path } from "@model/data";
import { makeScript } from "@model/document/fixtures";
import { field, mailsTo, share } from "@service/test-client";
import { beforeAll, expect, test } from "vitest";
import { expectFailure, type Product, startProduct } from "./browser";
import { button, choose, lateCode, patient, press, sees, typeAtEndOf, writable } from "./gestures";
import { overNetwork } from "./slow-line";
import { paragraphsOf, Writer } from "./writer";

let product: Product;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
});

/** The settings of a new draft, and what the service knows of its script. */
async function openSettings(writer: Writer) {
  const draft = await writer.newDraft([[":action", "Words"]]);
  const page = await writer.open(`/drafts/${draft}`);
  // Must come before the network is cut in the tests, as code that loads later couldn't be fetched
  // then.
  await lateCode(page);
  await press(page, "Control+,");
  await page.getByRole("tab", { name: "Document" }).click(patient);
  const { "script-id": script } = await writer.client.ask([":drafts", draft]);
  const stored = () =>
    expect.poll(async () => encode(await writer.client.ask([":scripts", script])), patient);
  return { page, settings: page.locator("#settings-modal"), stored };
}

test.each([
  ["on a page that stays open, whose line to the service outlives the network", false],
  ["in a tab that is closed at once, and another screen is opened later", true],
])("what is typed beside the text without a network arrives: %s", async (_, isClosed) => {
  // The title tells the two lines apart: with the plain product the page's line outlives the
  // network, so the case with the closed tab goes through `overNetwork`.
  const reached = isClosed ? overNetwork(product) : product;
  const { page, settings, stored } = await openSettings(await Writer.signUp(reached));
  await button(settings, "Statuses").click(patient);
  await settings.locator(".status-row").first().click(patient);
  await page.context().setOffline(true);
  await settings.getByLabel("Status name").fill("Half done");
  await button(settings, "Document Info").click();
  await settings.getByLabel("Logline").fill("A lighthouse keeper waits.");
  if (isClosed) {
    // Closed before the network returns, so this page gets no chance to send; only the page opened
    // next can.
    await page.close();
    await page.context().setOffline(false);
    await (await page.context().newPage()).goto(`${reached.url}/desk`);
  } else await page.context().setOffline(false);
  // The order of the two fields in the record is left open, and the `s` flag lets the match run
  // over line breaks.
  await stored().toMatch(/Half done.*A lighthouse keeper|A lighthouse keeper.*Half done/s);
});

test("what is typed about a script reaches the service though the tab closes with the last letter", async () => {
  const { page, settings, stored } = await openSettings(await Writer.signUp(product));
  await button(settings, "Document Info").click(patient);
  await settings.getByLabel("Logline").pressSequentially("A lighthouse keeper waits.");
  // By default Playwright closes a page without running its beforeunload handlers. With this
  // option it doesn't wait for the closing either, hence the polling below.
  await page.close({ runBeforeUnload: true });
  await stored().toContain("A lighthouse keeper waits.");
});

test("a script that is pinned without a line is pinned once another page has one", async () => {
  const reached = overNetwork(product);
  const ada = await Writer.signUp(reached);
  const draft = await ada.newDraft();
  const page = await ada.open("/desk/documents");
  await lateCode(page);
  await page.context().setOffline(true);
  await button(page.locator("#desk-scripts-list"), "More").click();
  await choose(page, "Pin");
  await sees(page, "Quicklinks");
  await page.close();
  await page.context().setOffline(false);
  await (await page.context().newPage()).goto(`${reached.url}/desk`);
  const { "script-id": script } = await ada.client.ask([":draft-infos", draft]);
  // The pin is looked for in the account, which must come to mention the script's id.
  await expect
    .poll(async () => encode(await ada.client.ask([":current-account"])), patient)
    .toContain(script);
});

test("when the answers get lost, a new script opens and is there once, and so is the invitation to it", async () => {
  const ada = await Writer.signUp(product);
  const page = await ada.open("/desk");
  await lateCode(page);
  // The ids of requests that have already reached the service once.
  const heard = new Set<string>();
  await page.route("**/*", async (route) => {
    const id = route.request().headers()["x-once"];
    // A repeated request goes through as usual, as does one that carries no id.
    if (!id || heard.has(id)) return route.fallback();
    heard.add(id);
    // The service does the work but the page sees a failure. A request with id "a" is carried out
    // and its answer dropped; when the page sends "a" again, the service has to recognise it.
    await route.fetch();
    return route.abort();
  });
  await button(page, "Start a new script").click(patient);
  await page.getByLabel("Written by").waitFor();
  await page.keyboard.type("Pilot");
  await press(page, "Enter");
  await page.waitForURL("/drafts/*", patient);
  await button(page, "Share").click(patient);
  await page.getByRole("combobox", { name: "Enter names or emails" }).fill("eve@example.com");
  await press(page, "Enter");
  await button(page, "Send Invite").click();
  await button(page, "Options for eve").waitFor(patient);
  // The invitation reached the service at least twice, yet one mail went out.
  expect(mailsTo(product.dataDir, "eve@example.com")).toHaveLength(1);
  expect(field(await ada.client.ask([":desk"]), "script-ids")).toHaveLength(1);
});

test("whoever has become a reader meanwhile is no longer offered to write, and gets back what they typed", async () => {
  expectFailure("no rights");
  // Only Bob's line has to break, so Ada works with the product directly.
  const [ada, bob] = [await Writer.signUp(product), await Writer.signUp(overNetwork(product))];
  const draft = await ada.newDraft([[":action", "A heron waits."]]);
  const { "script-id": script } = await ada.client.ask([":draft-infos", draft]);
  await share(ada.client, bob.client, { "script-id": script }, "author");
  const page = await bob.open(`/drafts/${draft}`);
  await writable(page);
  await lateCode(page);
  await page.context().setOffline(true);
  await button(page, "Open title page").click();
  await page.getByPlaceholder("Subtitle").fill("A tale of patience");
  await page.getByPlaceholder("Author").fill("Bob");
  const { id: account } = await bob.client.ask([":current-account"]);
  const { body } = await ada.client.query(":scripts", script);
  const records = [...entries(body as Dict<Path, Readonly<Record<string, unknown>>>)];
  // A script's answer holds records of several kinds by path. The one that carries Bob's account
  // id is his grant, and its own `id` is what the role change needs.
  const grant = records.find(([, record]) => record["account-id"] === account)?.[1]["id"];
  // Done while Bob is still offline, so his title page edits arrive when he is no longer allowed
  // to make them.
  await ada.client.mutate(":collaborators/set-role", { "collaborator-id": grant, role: "readonly" });
  await page.context().setOffline(false);
  await sees(page, "You can still read this, but no longer edit it.");
  await page.locator(".page-container.is-read-only").waitFor(patient);
  for (const typed of ["“A tale of patience”", "“Bob”"]) await sees(page, typed);
});

test("a script of full length is there in every tunnel, with the words of the one before", async () => {
  const ada = await Writer.signUp(overNetwork(product));
  const scene = [":scene", "INT. TRAIN - DAY"] as const;
  const draft = await ada.newDraft([scene, ...paragraphsOf(makeScript({ pages: 120 }).document)]);
  const page = await ada.open(`/drafts/${draft}`, { onDisk: true });
  const toDesk = async () => {
    await button(page, "Go to Desk").click(patient);
    await page.waitForURL("/desk*", patient);
  };
  const open = async () => {
    await page.goBack();
    await page.waitForURL("/drafts/*");
    await writable(page);
  };
  await writable(page);
  await lateCode(page);
  await toDesk();
  // Each round starts from the text that the one before left, so the second finds " ONE" offline
  // only if the page took a new copy after the first.
  for (const [before, typed] of [
    ["INT. TRAIN - DAY", " ONE"],
    ["INT. TRAIN - DAY ONE", " TWO"],
  ] as const) {
    await page.context().setOffline(true);
    await open();
    await typeAtEndOf(page, before, typed, ".page");
    await toDesk();
    const asksForText = `"~:query",["~:drafts","${draft}"]`;
    // Starts listening before the network returns; otherwise the answer could pass unnoticed.
    const newCopy = page.waitForResponse((answer) => !!answer.request().postData()?.includes(asksForText));
    await page.context().setOffline(false);
    // Waits for the whole body, not just the headers, before the next round cuts the network
    // again.
    await (await newCopy).finished();
  }
  await page.context().setOffline(true);
  await open();
  await sees(page, "INT. TRAIN - DAY ONE TWO");
  // The same text at the service: the first paragraph's entry is a pair of kind and text.
  expect((await ada.texts(draft))[0]![1]).toBe("INT. TRAIN - DAY ONE TWO");
});
