import { getIn } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, patient } from "./gestures";
import { type Given, paragraphsOf, Writer } from "./writer";

const paces = [
  ["at fifteen characters a second", 66],
  ["without a pause", 0],
] as const;

/** Types with real key events; a key by its name stands in braces, as "{Tab}". */
async function type(page: Page, keys: string, delay = 0): Promise<void> {
  for (const [part, name] of keys.matchAll(/\{([^}]+)\}|[^{]+/g)) {
    if (name) await page.keyboard.press(name, { delay });
    else await page.keyboard.type(part, { delay });
  }
}

function desk(flavour: "kestrane" | "plumetta") {
  let product: Product;
  let writer: Writer;
  beforeAll(async () => {
    product = await startProduct({ flavour });
    writer = await Writer.signUp(product);
  });
  /** A draft with the caret in its first field. */
  return async (...given: readonly Given[]) => {
    const draft = await writer.newDraft(given);
    const page = await writer.open(`/drafts/${draft}`);
    await page.locator("[data-text-of]").first().click();
    await page.locator(".paragraph-text:focus").waitFor();
    const document = () => writer.document(draft);
    const saved = async () => (await writer.texts(draft)).map(([kind, text]) => `${kind.slice(1)} ${text}`);
    return {
      page,
      document,
      async expectText(...lines: readonly string[]) {
        await expect.poll(saved).toEqual(lines);
        const shown = await page.locator("[data-text-of]").allTextContents();
        expect(shown).toEqual(lines.map((line) => line.slice(line.indexOf(" ") + 1)));
      },
    };
  };
}

describe("a screenplay", () => {
  const open = desk("kestrane");

  test.each(paces)("is typed from a blank page by keyboard alone, %s", async (_, delay) => {
    const { page, expectText } = await open([":action", ""]);
    const keys = [
      "int tide house{Tab}ni\n",
      "Rain ticks.\n",
      "{Tab}Nora\nLate again.{Tab}softly\nOld girl.\n",
      "Ivo{Tab}panting\nThe road went under.\n",
      "Nora\nTwice a day.\n",
      "{Tab}CUT TO:",
      "EXT. CAUSEWAY - DAY\n",
      "\ntfade o\n",
    ];
    await type(page, keys.join(""), delay);
    await expectText(
      "scene int. Tide house - night",
      "action Rain ticks.",
      "character Nora",
      "dialogue Late again.",
      "parens (softly)",
      "dialogue Old girl.",
      "character Ivo",
      "parens (panting)",
      "dialogue The road went under.",
      "character Nora",
      "dialogue Twice a day.",
      "transition CUT TO:",
      "scene EXT. CAUSEWAY - DAY",
      "transition Fade out.",
      "scene ",
    );
  });

  test("has Turkish capitals when it is Turkish", async () => {
    const { page } = await open(
      [":action", ""],
      [":scene", "INT. izmir limanı - gece"],
      [":action", "Yağmur dinmiş. Kapı açılır, ışık yanar."],
      [":character", "YILMAZ"],
      [":dialogue", "Kim var orada?"],
    );
    const offers = (...names: readonly string[]) =>
      expect.poll(() => page.getByRole("option").allTextContents()).toEqual(names);
    await type(page, "int iz");
    await offers("İZMİR LİMANI");
    await type(page, "{Tab} - gece\nilker susar.\n{Tab}ali\nBenim.\ny");
    await offers("YILMAZ");
    await type(page, "\nGir içeri.");
    const shown = async () =>
      (await page.locator("[data-text-of]").allInnerTexts()).map((text) => text.trim());
    const rest = [
      "INT. İZMİR LİMANI - GECE",
      "Yağmur dinmiş. Kapı açılır, ışık yanar.",
      "YILMAZ",
      "Kim var orada?",
    ];
    await expect
      .poll(shown)
      .toEqual([
        "INT. İZMİR LİMANI - GECE",
        "İlker susar.",
        "ALİ",
        "Benim.",
        "YILMAZ",
        "Gir içeri.",
        ...rest,
      ]);
  });

  test("keeps what is typed on in an empty line, behind a finished heading and after a redo", async () => {
    const { page, expectText } = await open([":scene", "INT. BAR"], [":scene", "INT. BAR, LATER"]);
    await type(page, "{End}\nRain.\n\nAnother one.{Control+z}{Control+Shift+z} And then sun.");
    await expectText(
      "scene INT. BAR",
      "action Rain.",
      "action Another one. And then sun.",
      "scene INT. BAR, LATER",
    );
  });

  test.each(paces)("has two speeches side by side, %s", async (_, delay) => {
    const { page, document } = await open([":character", ""]);
    await type(
      page,
      "Nora{Control+Alt+u}Go.{Shift+Enter}Now.\nIvo\nNo.{ArrowUp}{End}r{ArrowDown}{End}\nQuiet.",
      delay,
    );
    await expect
      .poll(async () => paragraphsOf(await document()))
      .toMatchObject([
        {
          character: { t: "Nora" },
          content: { t: "Go.\nNow." },
          "right-character": { t: "Ivor" },
          "right-content": { t: "No." },
        },
        { kind: ":action", content: { t: "Quiet." } },
      ]);
  });

  test("goes on in the second of two speeches after a reload", async () => {
    const { page, document } = await open(newParagraph(":dual", { "right-content": { t: "Not" } }));
    await page.getByText("Not", { exact: true }).click();
    await type(page, "{End} now");
    await page.reload();
    await page.locator(".paragraph-text:focus", { hasText: "Not now" }).waitFor(patient);
    await type(page, ", Ivo.");
    await expect
      .poll(async () => paragraphsOf(await document())[0], patient)
      .toMatchObject({ "right-content": { t: "Not now, Ivo." } });
  });

  test("gives the second of two speeches its own alternate", async () => {
    const { page, document } = await open(
      [":character", "NORA"],
      [":dialogue", "Go."],
      [":character", "IVO"],
      [":dialogue", "No"],
    );
    await page.getByText("No", { exact: true }).click();
    await type(page, "{End}{Control+Alt+a} way.{Control+Alt+u}{Alt+Shift+a}");
    await expect
      .poll(async () => paragraphsOf(await document())[0], patient)
      .toMatchObject({ content: { t: "Go." }, "right-content": { t: "No" } });
  });

  test("keeps room below a new cue for the names that it offers", async () => {
    const speech = (name: string): Given[] => [
      [":character", name],
      [":dialogue", "No."],
    ];
    const { page } = await open(...Array.from({ length: 20 }, () => ["NORA", "IVO"].flatMap(speech)).flat());
    await type(page, "{Control+End}\n");
    const top = async (selector: string) => (await page.locator(selector).boundingBox())?.y ?? 0;
    const isBelow = async () => (await top(".completion-list")) > (await top(".paragraph-text:focus"));
    await expect.poll(isBelow, patient).toBe(true);
  });

  test("offers the other speaker first, and completes a name that is begun", async () => {
    const { page, expectText } = await open([":scene", "INT. HALL"]);
    const offers = (...names: readonly string[]) =>
      expect.poll(() => page.getByRole("option").allTextContents()).toEqual(names);
    await type(page, "{End}\n{Tab}Nora\nGo.\nIvo\nNo.\n");
    await offers("NORA", "IVO");
    // The list gives way to a menu, which then has the next Escape.
    await button(page, "Production menu").click(patient);
    await page.getByRole("menuitem").first().waitFor(patient);
    await type(page, "{Escape}");
    await page.getByRole("menuitem").first().waitFor({ state: "detached" });
    await type(page, "n");
    await offers("NORA");
    await type(page, "\nPlease.\nI");
    await offers("IVO");
    await type(page, "{Tab} (v\nNever.");
    await expectText(
      "scene INT. HALL",
      ...[
        ["Nora", "Go."],
        ["Ivo", "No."],
        ["NORA", "Please."],
        ["IVO (v.o.)", "Never."],
      ].flatMap(([cue, speech]) => [`character ${cue}`, `dialogue ${speech}`]),
    );
  });

  test("asks whether speakers go on with CONT'D without taking a key, until it has an answer", async () => {
    const { page, document, expectText } = await open([":character", ""]);
    const yes = page.getByRole("button", { name: "Yes", exact: true });
    await type(page, "Ann\nOne.\nAnn\nTwo or so.\nAnn\nThr");
    await yes.click();
    await type(page, "ee.\nAnn\nFour.");
    await expectText(
      ...["One.", "Two or so.", "Three.", "Four."].flatMap((speech) => [
        "character Ann",
        `dialogue ${speech}`,
      ]),
    );
    expect(getIn(await document(), [":format", ":elements", ":character", ":auto-contd?"])).toBe(true);
    expect(await yes.count()).toBe(0);
  });

  test("keeps what is typed where a kind could be chosen", async () => {
    const { page, expectText } = await open([":action", ""]);
    // A pause behind the first letter makes a choice of it, and on a busy machine each key would wait for the one before.
    const begin = (letters: string) => Promise.all([...letters].map((letter) => page.keyboard.press(letter)));
    await type(page, "\nRain starts.\n\n");
    // Text without a key comes from somewhere else, so its writer has paused.
    await page.getByRole("toolbar", { name: "Choose element" }).waitFor();
    await page.keyboard.insertText("É");
    await type(page, "tienne waits.\n\n");
    await begin("the");
    await type(page, " sea is flat.\n\n");
    await begin("sil");
    await type(page, "ence.\n\ncIvo\n(low)\nGo.");
    await expectText(
      "action Rain starts.",
      "action Étienne waits.",
      "action The sea is flat.",
      "action Silence.",
      "character Ivo",
      "parens (low)",
      "dialogue Go.",
    );
  });

  test("keeps the first word of an input method where a kind could be chosen", async () => {
    const { page, expectText } = await open([":action", ""]);
    const devtools = await page.context().newCDPSession(page);
    await type(page, "Rain.\n\n");
    // So a Mac names the key, which would choose a scene heading.
    const key = { type: "rawKeyDown", key: "s", windowsVirtualKeyCode: 229 } as const;
    await devtools.send("Input.dispatchKeyEvent", key);
    await devtools.send("Input.imeSetComposition", { text: "s", selectionStart: 1, selectionEnd: 1 });
    await page.keyboard.insertText("さくら");
    await expectText("action Rain.", "action さくら");
  });

  test("keeps the letter before an accent where a kind could be chosen, unless a known name begins so", async () => {
    const { page, expectText } = await open([":action", ""], [":character", "ÉLODIE"]);
    const devtools = await page.context().newCDPSession(page);
    const dead = {
      type: "rawKeyDown",
      key: "Dead",
      code: "BracketLeft",
      windowsVirtualKeyCode: 229,
    } as const;
    const begin = async (first: string, accented: string) => {
      await Promise.all([
        page.keyboard.press(first),
        devtools.send("Input.dispatchKeyEvent", dead),
        devtools.send("Input.imeSetComposition", { text: "^", selectionStart: 1, selectionEnd: 1 }),
      ]);
      await page.keyboard.insertText(accented);
    };
    await type(page, "Rain.\n\n");
    await begin("t", "ê");
    await type(page, "te nue.\n\n");
    await begin("c", "é");
    await type(page, "lodie\nGo.");
    await expectText(
      "action Rain.",
      "action Tête nue.",
      "character élodie",
      "dialogue Go.",
      "character ÉLODIE",
    );
  });
});

describe("a document", () => {
  const open = desk("plumetta");

  test.each(paces)("is typed with its lists, %s", async (_, delay) => {
    const { page, expectText } = await open([":heading-1", ""], [":list", "Tea"]);
    await type(
      page,
      "Plan\nFirst things.{ArrowDown}{End}\nMilk\n\nDone, almost{Home}\n{Backspace}{End}.",
      delay,
    );
    await expectText(
      "heading-1 Plan",
      "general First things.",
      "list Tea",
      "list Milk",
      "general Done, almost.",
    );
  });

  test("is formatted from the toolbar, which leaves the caret in the text", async () => {
    const { page, document } = await open([":general", ""]);
    const toolbar = page.getByRole("toolbar", { name: "Formatting toolbar" });
    const click = (name: string) => toolbar.getByRole("button", { name, exact: true }).click();
    await type(page, "Go ");
    await click("Bold");
    await type(page, "far");
    await click("Bold");
    await type(page, " up{Shift+ArrowLeft}{Shift+ArrowLeft}");
    await click("Add external link");
    await page.getByLabel("Link address").fill("example.com");
    await type(page, "\n{Home}{Shift+ArrowRight}");
    await click("Highlight text");
    await page.getByRole("button", { name: "Yellow" }).click();
    await toolbar.getByRole("button", { name: "Choose element" }).click();
    await page.getByRole("menuitemradio", { name: "Quote" }).click();
    await type(page, "!");
    await expect
      .poll(async () => paragraphsOf(await document()))
      .toMatchObject([
        {
          kind: ":quote",
          content: {
            t: "G!o far up",
            ms: [
              { start: 0, marks: { highlight: "yellow" } },
              { start: 4, end: 7, marks: { b: true } },
              { start: 8, end: 10, marks: { link: "https://example.com" } },
            ],
          },
        },
      ]);
  });
});
