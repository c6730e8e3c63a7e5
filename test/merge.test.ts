import { dict } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type OrderPath, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { DocumentOperation } from "@model/operations/types";
import { thenOf } from "@service/test-client";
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
const written = (page: Page, within: string) => page.locator(`${within} .paragraph-text`).allTextContents();

const append = (page: Page, text: string, typed: string, within = "#page-container") =>
  typeAtEndOf(page, text, typed, within);

test("a shared copy is reviewed, previewed and merged, and both writers see the same text", async () => {
  const draft = await ada.newDraft([
    [":scene", "INT. HARBOUR OFFICE - NIGHT"],
    [":action", "Rain on the window."],
    [":action", "The lamp flickers."],
    [":character", "MARA"],
    [":dialogue", "We sail at dawn."],
  ]);
  await ada.share(draft, ben);
  const [page, other] = await Promise.all([ada.open(`/drafts/${draft}`), ben.open(`/drafts/${draft}`)]);
  await Promise.all([writable(page), writable(other)]);
  await button(page.locator("#editor-bar"), "New Branch Copy").click();
  await choose(page, "Share Copy With Collaborators");
  await page.getByRole("textbox", { name: "Name of branch copy..." }).fill("A quieter night");
  // Enter does what the button says, and shares nothing yet.
  await press(page, "Enter");
  await button(page, "Everyone").and(page.locator(":focus")).waitFor();
  await button(page, "Back").click();
  await button(page, "Select collaborators").click();
  await button(page, "Create").click();
  await page.locator(".draft-chip.is-current", { hasText: "A quieter night" }).waitFor(patient);
  await writable(page);
  await expect.poll(() => button(page, "Merge").isDisabled()).toBe(true);
  await page.getByRole("tab", { name: "Drafts" }).click();
  await button(page.locator(".draft-card:not(.is-shown)"), "Draft menu").click();
  await press(page, "Escape");
  await page.getByRole("tab", { name: "Contents" }).click();

  await append(other, "We sail at dawn", " Or never.");
  await append(page, "Rain on the window", " Thunder.");
  await page.keyboard.press("Enter");
  await page.keyboard.type("A gull cries.");
  await expect.poll(async () => (await ada.texts(draft)).at(-1)?.[1]).toBe("We sail at dawn. Or never.");
  await append(page, "We sail at dawn", " All of us.");
  await button(page, "Merge").click();
  // By ear one learns where one is now, and which change a button decides.
  await page
    .getByRole("region", { name: /^Merge A quieter night into/ })
    .and(page.locator(":focus"))
    .waitFor(patient);
  const hunks = page.locator(".hunk-row");
  await expect.poll(() => hunks.count(), patient).toBe(3);

  await button(page.locator(".merge-panel"), "Needs review: A gull cries.").click();
  await choose(page, "Discard");
  await page.locator(".merge-sheet").getByRole("button", { name: "Conflict: " }).click();
  await choose(page, "Keep Main as Option");
  await page.reload();
  await hunks.getByRole("button", { name: "Accept Alt, Option Main: " }).waitFor(patient);

  await append(page, "The lamp flickers", " Out.", ".merge-cell:last-child");
  await button(page, "Merge into Main").click();
  await sees(page, "You have unresolved items");
  expect(await button(page, "Confirm Merge").isDisabled()).toBe(true);
  await page.locator(".merge-confirmation").getByText("Accept").click();
  await button(page, "Preview Merge").click();
  const merged = [
    "INT. HARBOUR OFFICE - NIGHT",
    "Rain on the window. Thunder.",
    "The lamp flickers. Out.",
    "MARA",
    "We sail at dawn. All of us.",
  ];
  await expect.poll(() => written(page, ".merge-sheet")).toEqual(merged);
  await button(page, "Confirm Merge").click();

  await page.waitForURL(`**/drafts/${draft}`, patient);
  for (const each of [page, other])
    await expect.poll(() => written(each, "#page-text-area"), patient).toEqual(merged);
  await other.locator("#page-container .paragraph", { hasText: "All of us" }).click({ button: "right" });
  await choose(other, "Alts");
  await choose(other, "Show Alts");
  await other.locator("#alts-container").getByText("We sail at dawn. Or never.").waitFor();
});

const inserting = (path: OrderPath, ...paragraphs: readonly Paragraph[]): DocumentOperation => [
  ":insert-paragraphs-after",
  { path, paragraphs, "after-paragraph-id": null },
];
const typing = (id: string, i: string, field = ":content" as `:${string}`): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id, field, change: [{ p: 0, i }] },
];

test("notes and cards of a private copy are decided, and nobody's unseen words are merged over", async () => {
  const line = (t: string) => newParagraph(":general", { content: { t } });
  const note = (t: string) => newParagraph(":document/note", { title: { t }, "paragraph-order": [] });
  const beat = newParagraph(":outline/beat", { title: { t: "Storm" }, content: { t: "It comes." } });
  const [kept, added, idea, rain, lamp] = [
    note("Tides"),
    note("Gulls"),
    line("High at six."),
    line("Rain."),
    line("A lamp."),
  ];
  const draft = await ada.newDraft([
    { ...newParagraph(":scene", { content: { t: "INT. OFFICE" } }) },
    rain,
    lamp,
    line("Wind."),
  ]);
  const notes = [":document", ":notes"];
  await ada.edit(
    draft,
    inserting(notes, kept),
    inserting(childOrder(kept.id), idea),
    inserting([":document", ":outline", ":beats"], beat),
    [":set-fields", { "paragraph-id": rain.id, to: dict([[":beat-id", beat.id]]) }],
  );
  const page = await ada.open(`/drafts/${draft}`);
  await writable(page);
  await button(page.locator("#editor-bar"), "New Branch Copy").click();
  await choose(page, "Private Copy for Me");
  // A switch stands above it.
  await page.locator("dialog button:focus", { hasText: "Create Branch Copy" }).press("Enter");
  await page.locator(".draft-chip.is-current", { hasText: "Branch copy" }).waitFor(patient);
  const copy = page.url().split("/").at(-1)!;
  const move: DocumentOperation = [
    ":paragraphs/move",
    { "paragraph-ids": [lamp.id], "from-id": rain.id, "to-id": null },
  ];
  await ada.edit(
    copy,
    move,
    typing(idea.id, "Very "),
    typing(beat.id, "The ", ":title"),
    inserting(notes, added),
    inserting(childOrder(added.id), line("They cry.")),
  );
  await button(page, "Merge").click();
  const pressed = (view: string) =>
    expect.poll(() => button(page, view).getAttribute("aria-pressed"), patient).toBe("true");
  await button(page, "Beats").click(patient);
  await pressed("Beats");
  await page.goBack();
  await pressed("Script");
  const open = (name: string) => page.locator(".merge-panel .subdoc-row", { hasText: name }).click(patient);
  await open("Tides");
  await sees(page, "Tides [Main Draft]");
  await open("Gulls");
  await button(page, "Accept").click();
  await button(page, "Discard").click();
  await button(page, "Merge into Main").click();
  await button(page, "Preview Merge").click();
  await open("Tides");
  await button(page, "Close Preview").click();
  await sees(page, "Tides [Main Draft]");
  // It still asks whether to merge.
  await button(page, "Merge into Main").click();

  const confirm = async () => {
    await button(page, "Merge into Main").click();
    await page.locator(".merge-confirmation").getByText("Accept").click();
    await button(page, "Confirm Merge").click();
  };
  await ada.edit(draft, typing(rain.id, "Hard "));
  await confirm();
  await sees(page, "The main draft has changed since your last comparison");
  await page.locator(".hunk-row").waitFor(patient);
  await ada.edit(copy, typing(lamp.id, "Dark. "));
  await sees(page, "Someone started writing");
  await button(page, "Back to branch").click();
  await button(page, "Merge").click();
  await confirm();
  await page.waitForURL(`**/drafts/${draft}`, patient);

  const document = await ada.document(draft);
  const texts = (path?: OrderPath) =>
    orderParagraphs({ document }, path).map(({ title, content }) => (title ?? content)?.t);
  expect([
    texts(),
    texts(notes),
    texts(childOrder(kept.id)),
    texts([":document", ":outline", ":beats"]),
  ]).toEqual([
    ["Dark. A lamp.", "INT. OFFICE", "Hard Rain.", "Wind."],
    ["Tides"],
    ["Very High at six."],
    ["The Storm"],
  ]);
});

test("a line that one draft deletes is decided in sight of the alternates that the other has for it", async () => {
  const line = (t: string) => newParagraph(":action", { content: { t } });
  const [rain, lamp, fog, wind] = [line("Rain."), line("A lamp."), line("Fog."), line("Wind.")];
  const draft = await ada.newDraft([rain, lamp, fog, wind]);
  const copy = String(thenOf(await ada.client.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"]);
  const alternate = ({ id, kind }: Paragraph, t: string) =>
    inserting(childOrder(id, ":alts"), newParagraph(kind, { content: { t }, "alt?": true, "parent-id": id }));
  const deleting = (paragraph: Paragraph, { id }: Paragraph): DocumentOperation => [
    ":remove-paragraphs-after",
    { "after-paragraph-id": id, paragraphs: [paragraph] },
  ];
  const move: DocumentOperation = [
    ":paragraphs/move",
    { "paragraph-ids": [wind.id], "from-id": fog.id, "to-id": null },
  ];
  await ada.edit(draft, move, alternate(lamp, "A torch."), deleting(fog, lamp));
  await ada.edit(copy, alternate(fog, "Mist."), deleting(lamp, rain));

  const page = await ada.open(`/merge/${copy}`);
  const conflict = page.locator(".merge-sheet .conflict");
  await expect
    .poll(() => written(page, ".merge-sheet .conflict"), patient)
    .toEqual(["A lamp.", "A torch.", "A lamp.¶"]);
  // Main's own at its new place, and struck through beside the copy's at the old one.
  expect((await written(page, ".merge-sheet")).filter((each) => each.startsWith("Wind"))).toEqual([
    "Wind.",
    "Wind.¶",
    "Wind.",
  ]);
  await button(conflict, "Conflict: A lamp.").click();
  await choose(page, "Use Main");
  await page.locator(".merge-panel .subdoc-row", { hasText: "Alts for: Fog." }).click();
  await expect.poll(() => written(page, ".merge-sheet .conflict")).toEqual(["Fog.¶", "Mist."]);
  await button(conflict, "Conflict: Mist.").click();
  await choose(page, "Use Alt");
  await button(page, "Merge into Main").click();
  await button(page, "Confirm Merge").click();
  await page.waitForURL(`**/drafts/${draft}`, patient);

  const document = await ada.document(draft);
  const alternates = (id: string) => orderParagraphs({ document }, childOrder(id, ":alts"));
  expect(
    orderParagraphs({ document }).map(({ id, content }) => [content?.t, alternates(id)[0]?.content?.t]),
  ).toEqual([
    ["Wind.", undefined],
    ["Rain.", undefined],
    ["A lamp.", "A torch."],
    ["Fog.", "Mist."],
  ]);
});

test("the rest of a remark that a merge interrupts comes back to its writer, and not into the main draft", async () => {
  const draft = await ada.newDraft([[":action", "Rain on the window."]]);
  await ada.share(draft, ben);
  const before = await ada.texts(draft);
  const asked = { "draft-id": draft, "keep-collaborators?": true };
  const copy = String(thenOf(await ada.client.mutate(":drafts/fork", asked))["copy-id"]);
  const other = await ben.open(`/drafts/${copy}`);
  await writable(other);
  await typeAtEndOf(other, "Rain on", "");
  await press(other, "Control+Alt+m");
  await other.locator(".comment-composer [contenteditable=true]:focus").waitFor(patient);
  await other.keyboard.type("Why");
  const remark = other.locator(".comment-composer", { hasText: /^Why/ });
  await remark.waitFor(patient);
  const [master, branch] = await Promise.all(
    [draft, copy].map(async (id) => (await ada.client.ask([":draft-infos", id]))["change-id"]),
  );
  await ada.client.connected();
  ada.client.send(":merge/run", {
    topic: [":drafts", draft],
    "branch-id": copy,
    "change-ids": { master, branch },
    strategy: { conflicts: ":keep", changes: ":accept" },
  });
  while (!other.url().endsWith(draft)) await other.keyboard.type("x", { delay: 50 });
  await other.keyboard.type(" at night");
  ada.client.close();
  await other.getByText(/at night”/).waitFor(patient);
  await remark.waitFor(patient);
  expect(await ada.texts(draft)).toEqual(before);
});

test("a line lost while typing and while merging, and a co-writer who is offline, cost no word", async () => {
  const [rain, cue, speech] = [
    newParagraph(":action", { content: { t: "Rain on the window." } }),
    newParagraph(":character", { content: { t: "MARA" } }),
    newParagraph(":dialogue", { content: { t: "We sail at dawn." } }),
  ];
  const draft = await ada.newDraft([rain, cue, speech]);
  await ada.share(draft, ben);
  const copy = String(thenOf(await ada.client.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"]);
  const dual = newParagraph(":dual", {
    character: cue.content,
    content: speech.content,
    "right-character": { t: "TOM" },
    "right-content": { t: "Aye." },
  });
  const place = { "after-paragraph-id": rain.id };
  await ada.edit(
    copy,
    typing(rain.id, "Hard "),
    [":remove-paragraphs-after", { ...place, paragraphs: [cue, speech] }],
    [":insert-paragraphs-after", { ...place, paragraphs: [dual] }],
  );
  await ada.edit(draft, typing(speech.id, "No. "));
  const other = await ben.open(`/drafts/${draft}`);
  await writable(other);
  await other.context().setOffline(true);
  await append(other, "Rain on the window", " Ben's.");
  const late = await ada.open(`/drafts/${copy}`);
  await writable(late);
  await late.context().setOffline(true);
  await append(late, "Rain on the window", " Unsent.");

  const page = await ada.open("/desk");
  const line = { isMute: false, isDeaf: false, cut: async () => {} };
  await page.routeWebSocket(/socket/, (socket) => {
    const service = socket.connectToServer();
    Object.assign(line, { isMute: false, isDeaf: false, cut: () => socket.close() });
    socket.onMessage((frame) => line.isMute || service.send(frame));
    service.onMessage((frame) => line.isDeaf || socket.send(frame));
  });
  await page.goto(`${product.url}/merge/${copy}`);
  await expect.poll(() => page.locator(".hunk-row").count(), patient).toBe(2);
  line.isMute = true;
  await append(page, "Rain on the window", " Ada's.", ".merge-cell:last-child");
  await line.cut();
  const opening = async (id: string) => (await ada.texts(id))[0]?.[1];
  await expect.poll(() => opening(copy), patient).toBe("Hard Rain on the window. Ada's.");

  await page.locator(".merge-sheet").getByRole("button", { name: "Conflict: " }).click();
  await choose(page, "Keep Main as Option");
  await button(page, "Merge into Main").click();
  await page.locator(".merge-confirmation").getByText("Accept").click();
  line.isDeaf = true;
  await button(page, "Confirm Merge").click();
  await expect.poll(() => opening(draft), patient).toBe("Hard Rain on the window. Ada's.");
  await line.cut();
  await page.waitForURL(`**/drafts/${draft}`, patient);

  await other.context().setOffline(false);
  const whole = /^Hard Rain on the window\.( Ada's\. Ben's\.| Ben's\. Ada's\.)$/;
  await expect.poll(() => opening(draft), patient).toMatch(whole);
  const expected = [await opening(draft), "MARA", "We sail at dawn.", "TOM", "Aye."];
  for (const each of [page, other])
    await expect.poll(() => written(each, "#page-text-area"), patient).toEqual(expected);
  const document = await ada.document(draft);
  const alternates = orderParagraphs({ document }, childOrder(dual.id, ":alts"));
  expect(alternates.map(({ content }) => content?.t)).toEqual(["No. We sail at dawn."]);

  // The copy is closed, so what never reached it gets one of its own, and the writer goes on there.
  const going = late.keyboard.type(" And on it goes, through the storm.", { delay: 60 });
  await late.context().setOffline(false);
  await sees(late, "Could not auto-resolve conflict");
  await going;
  await late
    .locator("#page-text-area")
    .getByText("Rain on the window. Unsent. And on it goes, through the storm.")
    .waitFor(patient);
  await late.locator("#nav-bar-home-button").click();
  await sees(late, "They are in a new branch copy");
});

test("who was given only the main draft makes a copy of it, finds back, and merges it", async () => {
  const draft = await ada.newDraft([[":action", "Rain on the window."]]);
  await ada.share(draft, ben);
  const page = await ben.open(`/drafts/${draft}`);
  await writable(page);
  await button(page.locator("#editor-bar"), "New Branch Copy").click();
  await choose(page, "Private Copy for Me");
  await page.locator("dialog button:focus", { hasText: "Create Branch Copy" }).press("Enter");
  await page.locator(".draft-chip.is-current", { hasText: "Branch copy" }).waitFor(patient);
  await writable(page);
  await append(page, "Rain on the window", " Thunder.");
  await page.locator(".draft-chip-face", { hasText: "Main Draft" }).click();
  await page.locator(".draft-chip.is-current", { hasText: "Main Draft" }).waitFor(patient);
  await page.goBack();
  await button(page, "Merge").click(patient);
  await button(page, "Merge into Main").click(patient);
  await page.locator(".merge-confirmation").getByText("Accept").click();
  await button(page, "Confirm Merge").click();
  await expect.poll(() => ada.texts(draft), patient).toEqual([[":action", "Rain on the window. Thunder."]]);
});
