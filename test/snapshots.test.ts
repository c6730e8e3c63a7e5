import { type Dict, encode, entries } from "@model/data";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient, press, sees, typeAtEndOf, writable } from "./gestures";
import { Writer } from "./writer";

let product: Product;
let ada: Writer;
let ben: Writer;
beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
  [ada, ben] = await Promise.all([Writer.signUp(product, "Ada"), Writer.signUp(product, "Ben")]);
});

const choose = (page: Page, name: string) => page.getByRole("menuitem", { name }).first().click();
const marked = (page: Page, kind: "ins" | "del", ...texts: readonly string[]) =>
  expect.poll(() => page.locator(`#page-container .changemark-${kind}`).allTextContents()).toEqual(texts);

async function file(page: Page, name: string, ...turnedOn: readonly string[]) {
  await page.locator("#drafts--add-snapshot-btn").click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("textbox").fill(name);
  for (const name of turnedOn) await dialog.getByRole("switch", { name }).click();
  await button(dialog, "Save").click();
  await dialog.waitFor({ state: "hidden" });
}

async function fromRowMenu(page: Page, snapshot: string, entry: string) {
  const row = page.locator(".snapshot-row", { hasText: snapshot });
  await row.hover();
  await button(row, "Snapshot menu").click();
  await choose(page, entry);
}

async function fromParagraphMenu(page: Page, text: string, entry: string) {
  await page.locator("#page-container .paragraph", { hasText: text }).click({ button: "right" });
  await choose(page, "Alts");
  await choose(page, entry);
}

const append = (page: Page, text: string, typed: string) => typeAtEndOf(page, text, typed, "#page-container");

test("two writers file, mark, compare, revert, recover and switch, and end with the same text", async () => {
  const draft = await ada.newDraft([
    [":scene", "INT. HARBOUR OFFICE - NIGHT"],
    [":action", "Rain on the window."],
    [":action", "The lamp flickers."],
    [":character", "MARA"],
    [":dialogue", "We sail at dawn."],
  ]);
  await ada.share(draft, ben);
  const [page, other] = await Promise.all([ada.open(`/drafts/${draft}`), ben.open(`/drafts/${draft}`)]);
  const stored = (...texts: readonly string[]) =>
    expect
      .poll(async () => (await ada.texts(draft)).map(([, text]) => text))
      .toEqual(expect.arrayContaining([...texts]));
  await Promise.all([writable(page), writable(other)]);
  await page.getByRole("tab", { name: "Drafts" }).click();
  const textsAtFirst = page.locator("#page-container .paragraph-text").allTextContents();
  await file(page, "First draft", "Enable Revision Mode", "Start marking changes");
  // What is typed before a window has heard of it bears no writer's name, and is marked apart from what follows.
  for (const each of [page, other]) await each.locator(".changes-button.is-on").first().waitFor();

  await append(other, "Rain on the window", " Thunder.");
  await append(page, "We sail at dawn", " Or never.");
  for (const each of [page, other]) await marked(each, "ins", " Thunder.", " Or never.");
  // The switch is about one's own page.
  const ownMarks = other.getByRole("switch", { name: "Mark changes" });
  await ownMarks.click();
  await marked(other, "ins");
  await marked(page, "ins", " Thunder.", " Or never.");
  await ownMarks.click();
  await marked(other, "ins", " Thunder.", " Or never.");
  expect(encode(await ada.document(draft))).not.toContain("change");

  await file(page, "Storm", "Advance Revision color");
  await page.locator(".snapshot-row", { hasText: "Storm" }).getByText("Blue").waitFor();
  await page.getByRole("button", { name: "Storm" }).click();
  await page.waitForURL(/snapshots|revisions/);
  await page.getByRole("switch", { name: "Mark changes" }).waitFor();
  await button(page, "Reset to this Snapshot").waitFor();
  await page.locator("#drafts--history-btn").click();
  await fromRowMenu(page, "First draft", "Compare with");
  await marked(page, "ins", " Thunder.", " Or never.");

  const colorChanges = async (choice: string) => {
    await page.locator(".changes-button").click();
    await page.getByRole("radio", { name: choice }).click();
    await button(page, "Apply").click();
  };
  const inks = () =>
    page
      .locator("#page-container .changemark-ins")
      .evaluateAll((added) => new Set(added.map((each) => getComputedStyle(each).color)).size);
  await colorChanges("By Writer");
  await expect.poll(inks).toBe(2);
  await colorChanges("By Type");
  await expect.poll(inks).toBe(1);

  await fromRowMenu(page, "First draft", "Compare to current version");
  await page.waitForURL(/compare_current/);
  await colorChanges("By Writer");
  await expect.poll(inks).toBe(2);
  await button(page, "Reset to this Snapshot").waitFor();
  await colorChanges("By Type");
  await button(page, "Revert change").first().click();
  await button(page, "Sure?").click();
  await marked(page, "ins", " Or never.");
  await stored("Rain on the window.");

  await page.goto(`${product.url}/drafts/${draft}`);
  await writable(page);
  await page.getByRole("tab", { name: "Drafts" }).click();
  await page.locator("#drafts--add-snapshot-btn").waitFor();
  await fromParagraphMenu(page, "Rain on the window", "Show History");
  const wording = page.locator(".wording", { hasText: "Thunder." }).filter({ hasText: "Ben" }).first();
  await wording.hover();
  await button(wording, "Recover").click();
  await stored("Rain on the window. Thunder.");

  await fromParagraphMenu(page, "The lamp flickers", "Show Alts");
  await button(page, "Add Alt").click();
  await page.locator("#alts-container .wording-text").click();
  await page.locator("#alts-container [contenteditable=true]:focus").waitFor();
  await press(page, "End");
  await page.keyboard.type(" It dies.");
  await button(page, "Switch into document").click();
  await stored("The lamp flickers. It dies.");

  for (const each of [page, other]) {
    await each.reload();
    await writable(each);
    for (const text of ["Thunder.", "It dies.", "Or never."]) await sees(each, text);
  }
  const shown = (each: Page) => each.locator("#page-container .paragraph-text").allTextContents();
  expect(await shown(other)).toEqual(await shown(page));

  await button(page, "Snapshots").click();
  await choose(page, "Full history");
  await fromRowMenu(page, "First draft", "Reset to this Snapshot");
  await button(page, "OK").click();
  await expect.poll(() => shown(other)).toEqual(await textsAtFirst);
});

test("undo goes on after a look at an earlier version, but takes back nothing older than a revert there", async () => {
  const draft = await ada.newDraft([[":action", "One."]]);
  const page = await ada.open(`/drafts/${draft}`);
  const stored = (text: string) =>
    expect.poll(async () => (await ada.texts(draft))[0]?.[1], patient).toBe(text);
  const back = async () => {
    await button(page.locator("#editor-bar"), "Main Draft").click();
    await page.locator(".paragraph-text:focus").waitFor(patient);
  };
  await writable(page);
  await append(page, "One.", " Two.");
  await page.getByRole("tab", { name: "Drafts" }).click();
  await file(page, "Here");
  // In another place, so that it is undone by itself.
  await press(page, "Home");
  await page.keyboard.type("Zero. ");
  await stored("Zero. One. Two.");

  await page.getByRole("button", { name: "Here" }).click();
  await button(page, "Reset to this Snapshot").waitFor(patient);
  await back();
  await press(page, "Control+z");
  await stored("One. Two.");
  await press(page, "Control+Shift+z");
  await stored("Zero. One. Two.");

  await fromRowMenu(page, "Here", "Compare to current version");
  await button(page, "Revert change").click(patient);
  await button(page, "Sure?").click();
  await stored("One. Two.");
  await back();
  await press(page, "Control+z");
  await page.keyboard.type("!");
  await stored("!One. Two.");
});

test("keys lead from change to change in a comparison that has just opened", async () => {
  const lines = Array.from({ length: 12 }, (_, line) => [":action", `Line ${line}.`] as const);
  const draft = await ada.newDraft(lines);
  const page = await ada.open(`/drafts/${draft}`);
  await writable(page);
  await page.getByRole("tab", { name: "Drafts" }).click();
  await file(page, "Before");
  for (const line of [2, 5, 8]) await append(page, `Line ${line}.`, " New.");
  await expect.poll(async () => JSON.stringify(await ada.texts(draft)), patient).toContain("Line 8. New.");
  await fromRowMenu(page, "Before", "Compare to current version");
  await button(page, "Reset to this Snapshot").waitFor(patient);
  await marked(page, "ins", " New.", " New.", " New.");
  for (const [key, at] of [
    ["j", "2 of 3"],
    ["j", "3 of 3"],
    ["k", "2 of 3"],
  ] as const) {
    await press(page, key);
    await sees(page, at);
  }
});

test("whoever looks at an earlier version is told when the draft closes to them", async () => {
  const draft = await ada.newDraft([[":action", "Rain on the window."]]);
  await ada.share(draft, ben);
  await ada.trackChanges(draft);
  const index = await ada.client.ask([":snapshots/for-draft", draft], [":snapshots", ":drafts", draft]);
  const [[snapshot]] = [...entries(index["by-id"] as Dict<string, unknown>)] as [[string, unknown]];
  const page = await ben.open(`/drafts/${draft}/snapshots/${snapshot}`);
  await page.locator("#page-container").getByText("Rain on the window.").waitFor(patient);
  const { "script-id": script } = await ada.client.ask([":draft-infos", draft]);
  await ada.client.mutate(":scripts/delete", { "script-id": script });
  await sees(page, "You no longer have access to what you had open.");
  await page.waitForURL("/desk");
});

test("words keep the colour of their revision when they are undone and redone", async () => {
  const draft = await ada.newDraft([[":action", "Rain."]]);
  const page = await ada.open(`/drafts/${draft}`);
  await writable(page);
  await page.getByRole("tab", { name: "Drafts" }).click();
  await file(page, "White", "Enable Revision Mode", "Start marking changes");
  await page.locator(".changes-button.is-on").first().waitFor();
  const base = (await ada.client.ask([":drafts", draft]))["tracking-base-id"];
  await append(page, "Rain", " Wind.");
  await marked(page, "ins", " Wind.");
  await file(page, "Blue", "Advance Revision color");
  await ada.client.mutate(":drafts/set-tracking-base", { "draft-id": draft, "snapshot-id": base });
  const blue = page.locator("#page-container .changemark-ins.in-revision-blue", { hasText: "Wind" });
  await blue.first().waitFor(patient);
  await append(page, "Rain", "");
  await press(page, "Control+z");
  await blue.first().waitFor({ state: "detached" });
  await press(page, "Control+Shift+z");
  await marked(page, "ins", " Wind.");
  await blue.first().waitFor(patient);
});

test("a revision's button is busy until its PDF is there, and no other takes a click", async () => {
  const cleo = await Writer.signUp(product, "Cleo");
  const draft = await cleo.newDraft([[":action", "Rain on the window."]]);
  const page = await cleo.open(`/drafts/${draft}`);
  await writable(page);
  await page.getByRole("tab", { name: "Drafts" }).click();
  await file(page, "First draft", "Enable Revision Mode", "Start marking changes");
  await page.goto(`${product.url}/drafts/${draft}/revisions`);

  let answer = () => {};
  const held = new Promise<void>((resolve) => (answer = resolve));
  await page.route("**/export", async (route) => {
    await held;
    await route.continue();
  });
  await button(page, "PDF (clean)").click();
  await page.locator("button[aria-busy=true]", { hasText: "PDF (clean)" }).waitFor();
  expect(await button(page, "PDF (tracked changes)").isDisabled()).toBe(true);
  answer();
  await sees(page, "Your export is ready.");
  await button(page, "PDF (clean)").and(page.locator(":enabled")).waitFor();
});
