/*
 * Drives the running product in a browser to see whether it can be used without a mouse or without
 * seeing it. One test walks through the screens of each flavour and gathers what axe and the
 * browser's accessibility tree object to, to fail once at the end with the whole list. Two more
 * record what the live regions announce and compare it, in order, with what is expected. The last
 * writes, comments, moves a scene and merges by keys alone. Each step waits for a visible result
 * before the next key, since keys go to whatever has the focus at that moment.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dict } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { newNoteOps } from "@model/notes/note-ops";
import { beatsPath, listPath } from "@model/outline/cards";
import { thenOf } from "@service/test-client";
import type axe from "axe-core";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import {
  button,
  chooseByKeys,
  fromProductionMenu,
  lateCode,
  patient,
  press,
  tabTo,
  typeAtEndOf,
  writable,
} from "./gestures";
import { publishedSchedule } from "./published-schedule";
import { overNetwork } from "./slow-line";
import { Writer } from "./writer";

/**
 * Read as text, because it has to run within the page and not here; there it sets window.axe.
 */
const script = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/** Whatever takes the keyboard tells what it is. */
async function nameless(page: Page): Promise<readonly string[]> {
  const browser = await page.context().newCDPSession(page);
  const { nodes } = await browser.send("Accessibility.getFullAXTree");
  // Something focusable is reported for either of two reasons: its role is generic, even if it has
  // a name, or its name is missing or blank. The page itself can take the focus too and is left
  // out.
  const isNameless = ({ role, name, properties, ignored }: (typeof nodes)[number]) =>
    !ignored &&
    role?.value !== "RootWebArea" &&
    properties?.some((each) => each.name === "focusable" && each.value.value) &&
    (role?.value === "generic" || !name?.value?.trim());
  // The tree knows roles and names but not the element, so that is asked for by its backend id.
  // The attributes come as one flat list of names and values in turn.
  const found = nodes.filter(isNameless).map(async ({ role, backendDOMNodeId: backendNodeId }) => {
    const { node } = await browser.send("DOM.describeNode", { backendNodeId });
    return `nameless ${role?.value}: ${node.localName} ${node.attributes?.join(" ")}`;
  });
  const all = await Promise.all(found);
  await browser.detach();
  return all;
}

/** What keeps somebody with a screen reader or weak eyes out of the screen. */
async function barriers(page: Page): Promise<readonly string[]> {
  // What slides in is transparent until it has its place.
  await page.waitForTimeout(400);
  // Animations without end, such as a spinner's, are let through, or the wait would run until its
  // timeout.
  await page.waitForFunction(() =>
    document
      .getAnimations()
      .every(
        ({ effect, playState }) =>
          playState !== "running" || effect?.getComputedTiming().endTime === Infinity,
      ),
  );
  // A new address loads a new document without axe, so it is put in again before each check.
  await page.evaluate(script);
  const unnamed = await nameless(page);
  const violated = await page.evaluate(async () => {
    const { run } = (window as unknown as { axe: typeof axe }).axe;
    // The colours of a call sheet are its template's.
    const { violations } = await run({ exclude: [[".call-page"]] } as axe.ElementContext, {
      runOnly: ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa"],
      // Pinching would enlarge the bars, not the text, which has a zoom of its own.
      rules: { "meta-viewport": { enabled: false } },
    });
    // Flattened to texts within the page, since a result has to be serialised on its way out. Five
    // elements per rule are enough to find the cause without flooding the report.
    return violations.flatMap(({ id, nodes }) => nodes.slice(0, 5).map(({ html }) => `${id}: ${html}`));
  });
  return [...unnamed, ...violated];
}

test.each(["kestrane", "plumetta"] as const)(
  "every screen of %s is open to all",
  {
    timeout: 500_000,
  },
  async (flavour) => {
    const product = await startProduct({ flavour });
    // Collected by screen instead of failing at the first, so one long run tells about all of
    // them. Screens without barriers leave no entry, which is why the end expects an empty object.
    const found: Record<string, readonly string[]> = {};
    const check = async (screen: string, page: Page) => {
      const all = await barriers(page);
      if (all.length > 0) found[screen] = all;
    };
    const visitor = await product.open("/");
    await visitor.getByLabel("Email address").waitFor(patient);
    await check("sign-up", visitor);

    const writer = await Writer.signUp(product);
    const [plot, rain] = ["Flood", "Rain on the window."];
    const storyline = newParagraph(":outline/plot", { title: { t: plot }, color: "blue" });
    // Ties both beats to the storyline, which therefore has to be made first.
    const refs = { refs: dict([[storyline.id, true]]), "story-values": dict([[storyline.id, 40]]) };
    const beats = ["Dusk", "Dawn"].map((t) => newParagraph(":outline/beat", { title: { t }, ...refs }));
    const heading = flavour === "kestrane" ? ":scene" : ":heading-1";
    const draft = await writer.newDraft([
      newParagraph(heading, { content: { t: "INT. HARBOUR" }, "beat-id": beats[0]!.id }),
      // Enough for a list of hits that scrolls, beside a page that needn't.
      ...Array.from({ length: 14 }, () => [flavour === "kestrane" ? ":action" : ":general", rain] as const),
      newParagraph(heading, { content: { t: "EXT. PIER" }, "beat-id": beats[1]!.id }),
    ]);
    // The headings of the draft already carry the ids of these beats; with this edit the beats
    // themselves and their storyline are put in the outline.
    await writer.edit(
      draft,
      [":insert-paragraphs-after", { path: listPath("plots"), paragraphs: [storyline] }],
      [":insert-paragraphs-after", { path: beatsPath, paragraphs: beats }],
      ...newNoteOps({ title: { t: "Tides" } }).ops,
    );
    const page = await writer.open("/desk");
    // For screens with an address of their own. The check comes after both the awaited element and
    // the late code, so it doesn't judge a half-loaded page.
    const goTo = async (screen: string, path: string, shown: string) => {
      await page.goto(path);
      await page.locator(shown).first().waitFor(patient);
      await lateCode(page);
      await check(screen, page);
    };
    const click = async (screen: string, control: Locator) => {
      await control.click(patient);
      await check(screen, page);
    };
    await goTo("desk", "/desk/scripts", ".desk-title");
    await goTo("draft", `/drafts/${draft}`, "#page-container .paragraph-text");
    for (const name of ["Drafts", "Comments", "Notes", "Reviews", "Contents"])
      await click(name, page.getByRole("tab", { name, exact: true }));
    await page.locator("#sidebar-right-btn").click();
    for (const name of ["Status", "Stash"]) await click(name, page.getByRole("tab", { name, exact: true }));
    for (const [screen, keys] of [
      ["search", "Control+f"],
      ["palette", "Control+k"],
      ["export", "Control+e"],
    ] as const) {
      // Each of the three is closed with Escape, so the next shortcut starts from the draft again.
      // The search needs its hits before the check, as the list of them is part of what is
      // checked.
      await press(page, keys);
      if (screen === "search") {
        await page.keyboard.type("rain");
        await page.locator(".search-result").first().waitFor(patient);
      }
      await check(screen, page);
      await press(page, "Escape");
    }
    await click("share", button(page, "Share"));
    await press(page, "Escape");
    await click("settings menu", button(page, "Settings"));
    await click("settings", button(page, "All Settings"));
    await goTo("text", `/drafts/${draft}`, "#page-container .paragraph-text");
    await typeAtEndOf(page, rain, "");
    await press(page, "Control+Alt+m");
    await page.locator(".comment-composer [contenteditable=true]:focus").waitFor(patient);
    await page.keyboard.type("Why?");
    await press(page, "Control+Enter");
    await page.getByRole("tab", { name: "Comments", exact: true }).click(patient);
    await click("comment", page.locator(".comment-list-item", { hasText: "Why?" }));
    await press(page, "Escape");
    await page.getByRole("tab", { name: "Notes", exact: true }).click();
    await click("note", page.locator("#sidebar-notes .note-row-main", { hasText: "Tides" }));
    await button(page.locator(".note-panel"), "Close note").click();
    await goTo("board", `/drafts/${draft}?view=board`, "#board-page");
    // The copy gets a heading of its own, so that the merge has a difference to show.
    const copy = String(thenOf(await writer.client.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"]);
    await writer.edit(copy, [":insert-paragraphs-after", { paragraphs: [newParagraph(heading)] }]);
    await goTo("merge", `/merge/${copy}`, ".merge-sheet");
    if (flavour === "kestrane") {
      await page.goto(`/drafts/${draft}`);
      await fromProductionMenu(page, "Shot List Mode");
      await click("shot", button(page, "Add shot"));
      await button(page, "View shot list").click();
      await click("storyboard", button(page, "Storyboard"));
      await page.goto(`/drafts/${draft}?view=board`);
      await click("arc", page.getByRole("button", { name: "Arc view" }));
      const { schedule } = await publishedSchedule(writer, [
        ["INT. PIER - DAY", "MARA"],
        ["EXT. BOAT - NIGHT", "JON"],
      ]);
      await goTo("schedule", `/drafts/${schedule}`, "table");
      for (const name of ["Calendar", "DOOD", "Cast", "Call Sheet"])
        await click(name, page.locator(".schedule-entry").getByText(name, { exact: true }));
    }
    expect(found).toEqual({});
  },
);

/** What is read out from now on. */
async function listen(page: Page): Promise<(words: string) => Promise<void>> {
  await page.evaluate(() => {
    const heard: string[] = [];
    Object.assign(window, { heard });
    const regions = "[aria-live=polite], [aria-live=assertive], [role=status], [role=alert]";
    // Watches for added nodes, not for text changed in place. A node counts if the element it was
    // added to is a live region or lies within one.
    new MutationObserver((changes) => {
      for (const { target, addedNodes } of changes)
        for (const node of (target as Element).closest(regions) ? addedNodes : [])
          heard.push(node.textContent ?? "");
    }).observe(document, { childList: true, subtree: true });
  });
  const all: string[] = [];
  // Each call adds its words to the list and waits until everything heard so far equals it. So an
  // announcement too many, a repeated one or one out of order fails, not just a missing one.
  return async (words) => {
    all.push(words);
    const heard = () => page.evaluate(() => (window as unknown as { heard: string[] }).heard);
    await expect.poll(heard, patient).toEqual(all);
  };
}

test("co-writers, comments and a lost line are heard, and nothing else while somebody writes", async () => {
  const product = overNetwork(await startProduct());
  const [ada, bob] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Bob")];
  const draft = await ada.newDraft([
    [":general", "Upper"],
    [":general", "Lower"],
  ]);
  await ada.share(draft, bob);
  const page = await ada.open(`/drafts/${draft}`);
  await lateCode(page);
  const hears = await listen(page);
  // Nothing is expected for her own typing: the next call wants "Joined: Bob" as the very first
  // thing heard.
  await typeAtEndOf(page, "Lower", " words");
  const other = await bob.open(`/drafts/${draft}`);
  await hears("Joined: Bob");
  await typeAtEndOf(other, "Lower words", " and more");
  await hears("Also in this line: Bob");
  await press(other, "Control+Alt+m");
  await other.locator(".comment-composer [contenteditable=true]:focus").waitFor(patient);
  await other.keyboard.type("Why?");
  await press(other, "Control+Enter");
  await hears("New comment: Bob");
  await other.close();
  await hears("Left: Bob");
  await page.context().setOffline(true);
  await hears("Offline. Saved locally.");
  await page.context().setOffline(false);
  await hears("Back online.");
});

test("which name Enter writes is heard before and after it", async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const ada = await Writer.signUp(product, "Ada");
  const draft = await ada.newDraft([
    [":scene", "INT. HARBOUR - DAY"],
    [":character", "JONATHAN"],
    [":dialogue", "Hello."],
    [":character", "MARA"],
    [":dialogue", "Hello."],
    [":character", "X"],
  ]);
  const page = await ada.open(`/drafts/${draft}`);
  await lateCode(page);
  await typeAtEndOf(page, "X", "");
  const hears = await listen(page);
  // Empties the line, whereupon a name is offered: JONATHAN, though MARA spoke last. Typing JON
  // leads to the same offer, which has to be heard a second time, as the list then holds it twice.
  await press(page, "Backspace");
  await hears("Enter writes JONATHAN");
  await page.keyboard.type("JON");
  await hears("Enter writes JONATHAN");
  await press(page, "Enter");
  await hears("JONATHAN");
  // Lands in a new dialogue line, which shows that Enter wrote the name and also moved on.
  await page.keyboard.type("Rain.");
  await expect
    .poll(async () => (await ada.texts(draft)).slice(-2), patient)
    .toEqual([
      [":character", "JONATHAN"],
      [":dialogue", "Rain."],
    ]);
});

test.each([
  ["kestrane", ":scene", ":action"],
  ["plumetta", ":heading-1", ":general"],
] as const)(
  "who writes in %s with keys alone formats, comments, moves a scene, compares and merges",
  { timeout: 300_000 },
  async (flavour, heading, plain) => {
    const product = await startProduct({ flavour });
    const writer = await Writer.signUp(product);
    const names = ["HARBOUR", "PIER", "QUAY"];
    const beats = names.map((t) => newParagraph(":outline/beat", { title: { t } }));
    const [harbour, pier, quay] = names.map((t, index) =>
      newParagraph(heading, { content: { t }, "beat-id": beats[index]!.id }),
    );
    const draft = await writer.newDraft([harbour!, [plain, "Rain."], pier!, [plain, "Waves."], quay!]);
    await writer.edit(draft, [":insert-paragraphs-after", { path: beatsPath, paragraphs: beats }]);
    // One string for the whole draft, so a single comparison covers both the words and their
    // order.
    const texts = async () => (await writer.texts(draft)).map(([, text]) => text).join(" ");
    const page = await writer.open(`/drafts/${draft}`);
    await writable(page);
    await lateCode(page);
    // Reaches the control with the keyboard and presses it with Enter; further keys follow at
    // once, for where the focus is then.
    const go = async (control: Locator, ...keys: readonly string[]) => {
      await tabTo(page, control);
      await press(page, "Enter", ...keys);
    };

    await press(page, "ArrowDown", "End");
    await page.keyboard.type(" It falls");
    await press(page, "Control+Shift+ArrowLeft", "Escape");
    // The keys before select "falls". End then lifts the selection, so the full stop is typed
    // behind the word instead of replacing it, and the line reads "Rain. It falls."
    await go(button(page, "Bold"), "End");
    await page.keyboard.type(".");
    await page.locator("#page-container strong", { hasText: "falls" }).waitFor(patient);

    await press(page, "Control+Alt+m");
    await page.locator(".comment-composer [contenteditable=true]:focus").waitFor(patient);
    await page.keyboard.type("Why?");
    await press(page, "Control+Enter");
    await go(page.getByRole("button", { name: "“Why?”" }));
    await page.getByRole("textbox", { name: "Reply..." }).waitFor(patient);
    await tabTo(page, button(page, "Resolve"), "Shift+Tab");
    await press(page, "Enter");
    await expect.poll(() => button(page, "Resolve").count(), patient).toBe(0);

    await press(page, "Control+Alt+b");
    const card = page.locator(".beat-card", { hasText: "PIER" });
    await go(card.getByRole("button", { name: /^(Beat|Block) menu$/ }));
    await chooseByKeys(page, "Move", "Move down");
    // The scene moves with the text below it: PIER and "Waves." now stand after QUAY, which has no
    // text of its own.
    await expect.poll(texts, patient).toBe("HARBOUR Rain. It falls. QUAY PIER Waves.");

    await press(page, "Control+Alt+b");
    await press(page, "Control+Alt+s");
    await page.getByRole("textbox", { name: "Name of branch copy..." }).waitFor(patient);
    await press(page, "Enter");
    await button(page, "Merge").waitFor(patient);
    await writable(page);
    await tabTo(page, page.locator("#page-container [data-text-of]"));
    await press(page, "Control+ArrowDown");
    await page.keyboard.type(" Lightly.");
    await go(button(page, "Merge"));
    const change = page.getByRole("button", { description: "added “Lightly.”" });
    await change.waitFor(patient);
    await go(button(page, "Needs review: Waves. Lightly."));
    await chooseByKeys(page, "Accept");
    await go(button(page, "Merge into Main"));
    await go(button(page, "Confirm Merge"));
    // Reads the first draft and not the copy in which "Lightly." was typed, so the words can be
    // there only once the merge is through.
    await expect.poll(texts, patient).toBe("HARBOUR Rain. It falls. QUAY PIER Waves. Lightly.");
  },
);
