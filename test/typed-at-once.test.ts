// Writers type on before they look. What they type after a shortcut or a click belongs into the field that it opens.
import { existsIn } from "@features/commands/applicable-commands";
import { allEntries } from "@features/commands/command-groups";
import { dict } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { beatsPath } from "@model/outline/cards";
import { devices, type Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, choose, lateCode, patient, press, writable } from "./gestures";
import { overSlowLine } from "./slow-line";
import { paragraphsOf, Writer } from "./writer";

const ROUND_TRIP = 300;
const TYPED = "xyz";

/** These work on the text itself. */
const opensNothing =
  /Arrow|Enter|Tab|(^|\+)(\d|[=-]|Escape|Home|End|PageUp|PageDown)$|^Control\+([abciuvwxyzr]|Shift\+[ADEUXZ])$/;

/** All shortcuts with a modifier. */
function chordsOf(flavour: "kestrane" | "plumetta"): ReadonlySet<string> {
  const chords = allEntries.flatMap((entry) => {
    const { key } = entry;
    const isControl = entry["mod?"] || entry["ctrl?"];
    const isHere = existsIn({ app: flavour, platform: ":other" }, entry) && !entry["meta?"];
    if (!key || !isHere || !(isControl || entry["alt?"])) return [];
    const held = [isControl && "Control", entry["alt?"] && "Alt", entry["shift?"] && "Shift"].filter(Boolean);
    return [[...held, entry["shift?"] && key.length === 1 ? key.toUpperCase() : key].join("+")];
  });
  return new Set(chords.filter((chord) => !opensNothing.test(chord)));
}

/** What has the keyboard: a field outside the script with what it holds, or the script. */
const keyboard = (page: Page) =>
  page.evaluate(() => {
    const field = document.activeElement as HTMLInputElement;
    const script = document.querySelector("#page-container")?.textContent ?? "";
    const isField = field.matches("input:not([type=number]), textarea, [contenteditable=true]");
    if (!isField || field.closest("#page-container [data-text-of]")) return { script };
    const name = field.id || field.getAttribute("aria-label") || field.className;
    return { script, field: name, held: (field.value ?? field.textContent).toLowerCase() };
  });

/** Writes as an input method does, which begins with a key that only some systems name. */
async function compose(page: Page, key: string, words: string): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key, windowsVirtualKeyCode: 229 });
  await devtools.send("Input.imeSetComposition", { text: "k", selectionStart: 1, selectionEnd: 1 });
  await page.keyboard.insertText(words);
}

const samples = {
  kestrane: [
    [":scene", "INT. HALL - NIGHT"],
    [":action", "Waves."],
  ],
  plumetta: [
    [":heading-1", "Hall"],
    [":general", "Waves."],
  ],
} as const;

type Opener = {
  readonly name: string;
  readonly open: (page: Page) => Promise<unknown>;
  /** Its control is there only with the late code. */
  readonly "is-late"?: boolean;
  /** In milliseconds, when the late code takes longer than the typing. */
  readonly "waits-for"?: number;
};

const beatRow = (page: Page) => page.locator(".contents-row.is-beat").first();

const buttons: Readonly<Record<keyof typeof samples, readonly Opener[]>> = {
  kestrane: [
    {
      name: "Edit, in a beat's menu",
      open: async (page) => {
        await beatRow(page).click({ button: "right" });
        await choose(page, "Edit");
      },
      "is-late": true,
    },
    { name: "a beat's icon", open: (page) => button(beatRow(page), "Edit beat").click(), "is-late": true },
    { name: "a beat, clicked twice", open: (page) => beatRow(page).dblclick(), "is-late": true },
    {
      name: "Add beat, while the board highlights key beats",
      open: async (page) => {
        await press(page, "Control+Alt+b");
        await page.locator(".beat-card").first().waitFor(patient);
        await press(page, "Control+Shift+K");
        await page.getByTitle("Add beat").first().click();
      },
      "is-late": true,
    },
    {
      name: "Change title, in the palette",
      open: async (page) => {
        await page.keyboard.press("Control+k");
        await page.keyboard.type("change title");
        await page.getByRole("option").first().waitFor(patient);
        await page.keyboard.press("Enter");
      },
      "is-late": true,
    },
  ],
  plumetta: [
    { name: "Insert footnote", open: (page) => button(page, "Insert footnote").click() },
    {
      name: "a comment, long after the last letter",
      open: (page) => press(page, "Control+Alt+m"),
      "waits-for": 6000,
    },
  ],
};

/** Several windows at once, each of which takes the next one when it is ready. */
const WINDOWS = 4;

describe.each(["kestrane", "plumetta"] as const)("%s: what is typed right after", (flavour) => {
  let product: Product;
  beforeAll(async () => {
    product = await overSlowLine(await startProduct({ flavour }), ROUND_TRIP);
  });

  async function newDraft(writer: Writer): Promise<string> {
    const draft = await writer.newDraft(samples[flavour]);
    const [heading] = paragraphsOf(await writer.document(draft));
    const beat = newParagraph(":outline/beat", { title: { t: "Dusk" } });
    await writer.edit(
      draft,
      [":insert-paragraphs-after", { path: beatsPath, paragraphs: [beat] }],
      [":set-fields", { "paragraph-id": heading!.id, to: dict([[":beat-id", beat.id]]) }],
    );
    return draft;
  }

  /** Each in a page that still waits for the late code. Tells which have opened a field, and which letters missed it. */
  async function typeAfter(openers: readonly Opener[]) {
    const left = [...openers];
    const opened: string[] = [];
    const missed: string[] = [];
    async function work(): Promise<void> {
      const writer = await Writer.signUp(product);
      const page = await writer.open("/img/logo.svg");
      let arrive = () => {};
      let late = Promise.resolve();
      await page.route(/\/late-.*\.js$/, (route) => late.then(() => route.continue()).catch(() => {}));
      for (let next = left.shift(); next; next = left.shift()) {
        const draft = await newDraft(writer);
        late = new Promise((resolve) => (arrive = resolve));
        await page.goto(`/drafts/${draft}`);
        await writable(page);
        if (next["is-late"]) {
          arrive();
          await lateCode(page);
        }
        await page.locator("#page-container").getByText("Waves.").click(patient);
        await page.locator("[contenteditable=true]:focus", { hasText: "Waves." }).waitFor();
        await page.keyboard.press("End");
        await next.open(page);
        await page.keyboard.type(TYPED);
        await page.waitForTimeout(next["waits-for"] ?? 0);
        arrive();
        await lateCode(page);
        // As long as it takes to save all and to ask the service for a snapshot.
        await page.waitForTimeout(4 * ROUND_TRIP);
        let seen = await keyboard(page);
        const isThere = () => `${seen.held} ${seen.script}`.includes(TYPED);
        // A busy machine takes longer. Some dialogs have no field, and take no letters.
        for (let turn = 0; turn < (seen.field ? 60 : 12) && !isThere(); turn++) {
          await page.waitForTimeout(200);
          seen = await keyboard(page);
        }
        const { field, held = "", script } = seen;
        if (field) opened.push(next.name);
        if (!field || (held.includes(TYPED) && !script.includes(TYPED))) continue;
        missed.push(`${next.name}: "${held}" in ${field}, "${script.slice(-30)}" in the script`);
      }
    }
    await Promise.all(Array.from({ length: WINDOWS }, work));
    return { opened, missed };
  }

  test("a shortcut is in the field that it opens", { timeout: 400_000 }, async () => {
    const others = flavour === "plumetta" ? chordsOf("kestrane") : new Set();
    const chords = [...chordsOf(flavour)].filter((chord) => !others.has(chord));
    const { missed } = await typeAfter(
      chords.map((chord) => ({ name: chord, open: (page) => page.keyboard.press(chord) })),
    );
    expect(missed).toEqual([]);
  });

  test("a click is in the field that it opens", async () => {
    const { opened, missed } = await typeAfter(buttons[flavour]);
    expect(missed).toEqual([]);
    expect(new Set(opened)).toEqual(new Set(buttons[flavour].map(({ name }) => name)));
  });

  test("a reload goes on at the caret", async () => {
    const writer = await Writer.signUp(product);
    const page = await writer.open(`/drafts/${await newDraft(writer)}`);
    await writable(page);
    const line = page.locator("#page-container").getByText("Waves.");
    await line.click({ position: { x: 1, y: 8 } });
    await page.locator("[contenteditable=true]:focus", { hasText: "Waves." }).waitFor();
    await page.reload({ waitUntil: "commit" });
    await line.waitFor(patient);
    await page.keyboard.type("Low w");
    await press(page, "Delete");
    await page.locator("#page-container").getByText("Low waves.").waitFor(patient);

    // Also after a look at the desk, for which the last words were too fresh to be kept with the draft, and before the
    // text is there again.
    await press(page, "End");
    for (const [typed, pause, rest] of [
      [" E", 4 * ROUND_TRIP, "bb"],
      [" a", 0, "nd"],
      [" fl", 0, "ow."],
    ] as const) {
      await page.keyboard.type(typed);
      await page.waitForTimeout(pause);
      await button(page, "Go to Desk").click();
      await page.waitForURL("/desk");
      await page.goBack();
      await page.keyboard.type(rest);
      await page.locator("[contenteditable=true]:focus", { hasText: "Low waves." }).waitFor(patient);
    }
    await page.locator("#page-container").getByText("Low waves. Ebb and flow.").waitFor(patient);
  });

  test("a click for a new script is its beginning", async () => {
    const writer = await Writer.signUp(product);
    const page = await writer.open("/desk");
    await lateCode(page);
    await button(page, "Create").click(patient);
    if (flavour === "kestrane") {
      await choose(page, "New Script");
      await page.getByLabel("Title", { exact: true }).fill("The Lamp");
      // Pressed a little long, it makes no empty lines.
      for (let count = 3; count > 0; count--) await page.keyboard.down("Enter");
      await page.keyboard.up("Enter");
    } else {
      // Some click everything twice.
      await page.getByRole("menuitem", { name: "Empty Document", exact: true }).dblclick(patient);
    }
    await page.keyboard.type("INT. CELLAR\nA lamp burns.", { delay: 30 });
    // What waits is also cut and pasted, and not what the clipboard held before.
    await press(page, "Control+a", "Control+a", "Control+x", "Control+v");
    const texts = () => page.locator("#page-container .paragraph").allInnerTexts();
    const expectTexts = (...lines: readonly string[]) =>
      expect
        .poll(async () => (await texts()).map((text) => text.trim()).filter(Boolean), patient)
        .toEqual(lines);
    await expectTexts("INT. CELLAR", "A lamp burns.");

    // So are several lines that are pasted before it is there.
    await press(page, "Control+a", "Control+a", "Control+c");
    await button(page, "Go to Desk").click();
    await button(page, "Create").click(patient);
    if (flavour === "kestrane") {
      await choose(page, "New Script");
      await button(page, "Create script").dblclick(patient);
    } else await choose(page, "Empty Document");
    await press(page, "Control+v");
    await page.keyboard.type(" Low.");
    await expectTexts("INT. CELLAR", "A lamp burns. Low.");
  });

  test.runIf(flavour === "kestrane")("lines typed for a new script stay apart on a tablet", async () => {
    const writer = await Writer.signUp(product);
    const page = await writer.open("/desk", { userAgent: devices["Pixel 7"]!.userAgent });
    await lateCode(page);
    await button(page, "Create").click(patient);
    await choose(page, "New Script");
    await press(page, "Enter");
    await page.keyboard.type("INT. CELLAR\nA lamp burns.");
    const line = page.locator("#page-container .paragraph").getByText("A lamp burns.", { exact: true });
    await line.waitFor(patient);
  });

  test.runIf(flavour === "kestrane")(
    "the way from the board to the text is there, also by an undo",
    async () => {
      const writer = await Writer.signUp(product);
      const page = await writer.open(`/drafts/${await newDraft(writer)}?view=board`);
      await page.locator(".beat-card").first().waitFor(patient);
      await lateCode(page);
      await button(page, "Script").click();
      await page.keyboard.type(", storm");
      await page.locator("#page-container").getByText("night, storm").waitFor(patient);
      const line = page.locator("#page-container [data-text-of]", { hasText: "Waves." });
      await line.click(patient);
      await press(page, "End");
      await page.keyboard.type(" Gulls.");
      await button(page, "Beats").click();
      await page.locator(".beat-card").first().waitFor(patient);
      await press(page, "Control+z");
      await page.keyboard.type(" Rain and wind.");
      await line.getByText("Waves. Rain and wind.", { exact: true }).waitFor(patient);
    },
  );

  test.runIf(flavour === "plumetta")(
    "the name of a snapshot goes on in the text, and that of a copy at the same word of the copy",
    async () => {
      const writer = await Writer.signUp(product);
      const draft = await newDraft(writer);
      const page = await writer.open(`/drafts/${draft}`);
      await writable(page);
      const line = page.locator("#page-container [data-text-of]", { hasText: "Waves." });
      await line.click(patient);
      await press(page, "End", "Control+Shift+S");
      await page.getByLabel("File this draft as...").waitFor(patient);
      await page.keyboard.type("Noon\n Gu");
      await line.getByText("Waves. Gu", { exact: true }).waitFor(patient);
      await press(page, "Control+Alt+s");
      await page.getByLabel("Name of branch copy...").waitFor(patient);
      await page.keyboard.type("Storm\nlls.");
      await button(page, "Merge").waitFor(patient);
      await line.getByText("Waves. Gulls.").waitFor(patient);

      // Nor do the words for the main draft get lost in a merge or in a reset, and those for the next copy stay there.
      await button(page, "Merge").click(patient);
      await button(page, "Merge into Main").click(patient);
      await page.locator(".merge-confirmation").getByText("Accept").click(patient);
      await button(page, "Confirm Merge").click();
      await page.keyboard.type(" Rain.", { delay: 100 });
      await line.getByText("Waves. Gulls. Rain.").waitFor(patient);
      await button(page.locator("#editor-bar"), "New Branch Copy").click(patient);
      await page.getByRole("menuitem", { name: "Private Copy for Me" }).click(patient);
      await button(page, "Create Branch Copy").click();
      await page.keyboard.type(" Hail.", { delay: 100 });
      await line.getByText("Waves. Gulls. Rain. Hail.").waitFor(patient);
      await expect
        .poll(async () => (await writer.texts(draft))[1])
        .toEqual([":general", "Waves. Gulls. Rain."]);
      await page.locator("#editor-bar").getByText("Main Draft").click();
      await page.keyboard.type(" Sleet.", { delay: 100 });
      await line.getByText("Waves. Gulls. Rain. Sleet.").waitFor(patient);
      await page.getByRole("tab", { name: "Drafts" }).click(patient);
      await page.getByText("Noon", { exact: true }).click(patient);
      await button(page, "Reset to this Snapshot").click(patient);
      await button(page, "OK").click(patient);
      await page.keyboard.type(" Calm.", { delay: 100 });
      await line.getByText("Waves. Calm.", { exact: true }).waitFor(patient);
    },
  );

  test.runIf(flavour === "plumetta")(
    "words for a line that a revert or a reset has taken away come back, and don't bring it back",
    async () => {
      const writer = await Writer.signUp(product);
      const draft = await newDraft(writer);
      const page = await writer.open(`/drafts/${draft}`);
      const stored = (lines: number) =>
        expect.poll(async () => (await writer.texts(draft)).length, patient).toBe(lines);
      const addLine = async (typed: string) => {
        await page.locator("#page-container").getByText("Waves.").click(patient);
        await press(page, "End");
        await page.keyboard.type(`\n${typed}`);
        await stored(3);
      };
      await writable(page);
      await press(page, "Control+Shift+S");
      await page.getByLabel("File this draft as...").waitFor(patient);
      await page.keyboard.type("Noon\n");
      await page.getByRole("tab", { name: "Drafts" }).click(patient);
      const row = page.locator(".snapshot-row", { hasText: "Noon" });
      await row.waitFor(patient);

      await addLine("Gulls cry.");
      await row.hover();
      await button(row, "Snapshot menu").click();
      await choose(page, "Compare to current version");
      await button(page, "Revert change").click(patient);
      await button(page, "Sure?").click(patient);
      await stored(2);
      await button(page.locator("#editor-bar"), "Main Draft").click(patient);
      await page.keyboard.type(" Loud.", { delay: 100 });
      await page.getByText(/Loud\.”/).waitFor(patient);
      expect(await writer.texts(draft)).toHaveLength(2);

      await addLine("Terns cry.");
      await page.getByText("Noon", { exact: true }).click(patient);
      await button(page, "Reset to this Snapshot").click(patient);
      await button(page, "OK").click(patient);
      await page.keyboard.type(" Shrill.", { delay: 100 });
      await page.getByText(/Shrill\.”/).waitFor(patient);
      expect(await writer.texts(draft)).toHaveLength(2);
    },
  );

  test.runIf(flavour === "kestrane")(
    "a snapshot's name is composed, typed, pasted and saved before its field is there, and the text goes on",
    async () => {
      const writer = await Writer.signUp(product);
      const page = await writer.open(`/drafts/${await newDraft(writer)}`);
      await writable(page);
      await page.getByRole("tab", { name: "Drafts" }).click(patient);
      await page.locator("#page-container").getByText("Waves.").click(patient);
      await press(page, "Home", "Shift+End", "Control+c", "End", "Control+Shift+S");
      await compose(page, "Process", "海 ");
      await page.keyboard.type("By the sea");
      await press(page, "Control+Backspace", "Control+v", "Enter");
      await page.keyboard.type(" Gulls.");
      await page.getByRole("tabpanel").getByText("海 By the Waves.").waitFor(patient);
      await page.locator("#page-container").getByText("Waves. Gulls.").waitFor(patient);
      expect(await page.locator("#page-container").innerText()).not.toMatch(/By|海/);

      // Whoever goes back to the text instead isn't interrupted there.
      await press(page, "Control+Shift+S");
      await page.locator("#page-container").getByText("Waves.").click();
      await press(page, "End");
      await page.keyboard.type(" Later she sleeps, and nobody wakes her.", { delay: 40 });
      await page.locator("#page-container").getByText("nobody wakes her.").waitFor();
      await page.locator("dialog[open]").getByText("File this draft as...").waitFor(patient);
    },
  );

  test.runIf(flavour === "kestrane")(
    "a step to another line is there at once, and what was closed before it came is nowhere",
    async () => {
      const writer = await Writer.signUp(product);
      const page = await writer.open("/img/logo.svg");
      let arrive = () => {};
      const late = new Promise<void>((resolve) => (arrive = resolve));
      await page.route(/\/late-.*\.js$/, (route) => late.then(() => route.continue()).catch(() => {}));
      await page.goto(`/drafts/${await newDraft(writer)}`);
      await writable(page);
      const text = (words: string) => page.locator("#page-container").getByText(words, { exact: true });
      await text("Waves.").click(patient);
      await press(page, "End", "Enter");
      await page.keyboard.type("Gulls.");
      await press(page, "Home");
      await page.keyboard.type("Two ");
      await text("Two Gulls.").waitFor();

      // The settings cover the page at once, and not whoever has gone on writing.
      await press(page, "Control+,");
      await page.locator("dialog[open]").waitFor();
      await press(page, "Escape");
      await page.locator("dialog").waitFor({ state: "detached" });

      await press(page, "ArrowUp", "Control+k");
      await page.keyboard.type("export");
      await press(page, "Escape");
      await text("Two Gulls.").click();
      // A sprint timer takes no words, and the palette none of those before it.
      await press(page, "End", "Control+Alt+t");
      await page.keyboard.type(" Then ");
      await press(page, "Control+k");
      await page.keyboard.type("export");
      await press(page, "Escape");
      await text("Waves.").click();
      await text("Two Gulls. Then").click();
      // Nobody is called away by what they have asked for before.
      await press(page, "Control+k");
      await text("Two Gulls. Then").click();
      await press(page, "End");
      const typing = page.keyboard.type("heavy rain.", { delay: 150 });
      arrive();
      await typing;
      await text("Two Gulls. Then heavy rain.").waitFor();
      expect(await page.locator("#page-container").innerText()).not.toContain("xport");
      // Longer than any pause in which something may come.
      await page.waitForTimeout(2500);
      expect(await page.locator("dialog[open]").count()).toBe(0);
    },
  );

  test.runIf(flavour === "kestrane")(
    "what comes late takes no keyboard from somebody who has gone on, and stays out of the next draft",
    async () => {
      const writer = await Writer.signUp(product);
      const page = await writer.open("/img/logo.svg");
      let arrive = () => {};
      let late = Promise.resolve();
      await page.route(/\/late-.*\.js$/, (route) => late.then(() => route.continue()).catch(() => {}));
      const [next, draft] = [await newDraft(writer), await newDraft(writer)];
      const line = page.locator("#page-container [data-text-of]", { hasText: "Waves." });
      const heading = page.locator("#page-container [data-text-of]", { hasText: "INT. HALL" });
      const open = async () => {
        late = new Promise((resolve) => (arrive = resolve));
        await page.goto(`/drafts/${draft}`);
        await writable(page);
        await line.click(patient);
        await press(page, "End");
      };

      await open();
      // The keys behind the comment wait for it, also those that open and close the palette.
      await press(page, "Control+Alt+m", "Escape", "Control+k");
      await page.keyboard.type("export");
      await press(page, "Escape");
      await page.keyboard.type(" Gulls.");
      await heading.click();
      await expect.poll(() => page.locator("body").innerText()).toContain("Waves. Gulls.");
      await line.click();
      await press(page, "End");
      arrive();
      await lateCode(page);
      // Longer than any pause in which something may come.
      await page.waitForTimeout(2500);
      await page.keyboard.type(" Rain.");
      await line.getByText("Waves. Gulls. Rain.").waitFor();

      await open();
      await press(page, "Control+Shift+B");
      await button(page, "Go to Desk").click();
      await page.getByText("Untitled", { exact: true }).nth(1).click(patient);
      await page.waitForURL(`/drafts/${next}`);
      await writable(page);
      await line.click(patient);
      arrive();
      await lateCode(page);
      await page.waitForTimeout(2500);
      await page.keyboard.type("Low ");
      await line.getByText("Low").waitFor();
      await expect.poll(async () => (await writer.texts(next)).join(), patient).toContain("Low");
      expect((await writer.document(next)).outline?.beats).toHaveLength(1);
    },
  );

  test.runIf(flavour === "kestrane")(
    "is composed, and stays at the caret for who no longer waits for the field",
    async () => {
      const writer = await Writer.signUp(product);
      const page = await writer.open("/img/logo.svg");
      await page.route(/\/late-.*\.js$/, () => {});
      await page.goto(`/drafts/${await newDraft(writer)}`);
      await writable(page);
      const text = page.locator("#page-container").getByText("Waves.");
      await text.click(patient);
      await press(page, "End", "Control+Shift+S");
      await compose(page, "k", "海");
      await text.click(patient);
      await page.locator("#page-container").getByText("Waves.海").waitFor();
    },
  );
});
