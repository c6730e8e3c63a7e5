import { randomUUID } from "node:crypto";
import { dict, encode, type Keyword, lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import type { Field, MarkRange, RichText } from "@model/document/rich-text";
import type { Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { patient, press, writable } from "./gestures";
import { paragraphsOf, Writer } from "./writer";

const boxes = (page: Page) => page.locator(".paragraph-text[data-text-of]");

const tool = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).first().click();
const undo = (page: Page) => press(page, "Control+z");
const redo = (page: Page) => press(page, "Control+Shift+z");

/** The place in the window before a character of a paragraph. */
async function pointAt(page: Page, index: number, offset: number) {
  // The page slides into the middle when it opens, and when panels come and go.
  await page.waitForFunction(() => !document.getAnimations().some((each) => each instanceof CSSTransition));
  await boxes(page).nth(index).waitFor();
  // Found and measured in one go: the caret of the opening draft puts an editor in the place of the first text.
  // A locator would find it in one task and measure it in the next.
  return page.evaluate(
    ([nth, at]) => {
      const box = document.querySelectorAll(".paragraph-text[data-text-of]")[nth]!;
      const walker = document.createTreeWalker(box, NodeFilter.SHOW_TEXT);
      let rest = at;
      while (walker.nextNode() && rest >= (walker.currentNode as Text).length)
        rest -= (walker.currentNode as Text).length;
      const range = document.createRange();
      range.setStart(walker.currentNode, rest);
      range.setEnd(walker.currentNode, rest + 1);
      const { left, top, height } = range.getBoundingClientRect();
      return [left + 1, top + height / 2] as const;
    },
    [index, offset] as const,
  );
}

type At = readonly [index: number, offset: number];

const click = async (page: Page, at: At, clickCount = 1) =>
  page.mouse.click(...(await pointAt(page, ...at)), { clickCount });

async function drag(page: Page, from: At, ...stops: readonly At[]): Promise<void> {
  await page.mouse.move(...(await pointAt(page, ...from)));
  await page.mouse.down();
  for (const stop of stops) await page.mouse.move(...(await pointAt(page, ...stop)), { steps: 4 });
  await page.mouse.up();
}

/** What is drawn as selected, in an editor or over several paragraphs. */
const selected = (page: Page) =>
  page.evaluate(() =>
    document.activeElement?.matches(".paragraph-text")
      ? String(getSelection())
      : Array.from(document.querySelectorAll(".page-text-selected"), (span) => span.textContent).join("|"),
  );

/** Fills the clipboard as another application would, and presses the keys. */
async function pasteForeign(page: Page, contents: Record<string, string>): Promise<void> {
  await page.evaluate((given) => {
    const fill = (copy: ClipboardEvent) => {
      copy.preventDefault();
      copy.stopPropagation();
      for (const [type, data] of Object.entries(given)) copy.clipboardData?.setData(type, data);
    };
    window.addEventListener("copy", fill, { capture: true, once: true });
    document.execCommand("copy");
  }, contents);
  await press(page, "Control+v");
}

describe.each([
  ["kestrane", ":action"],
  ["plumetta", ":general"],
] as const)("selecting in %s", (flavour, kind: Keyword) => {
  let product: Product;
  let writer: Writer;
  beforeAll(async () => {
    product = await startProduct({ flavour });
    writer = await Writer.signUp(product);
  });

  const three = ["One two", "Middle", "Three four"];

  async function write(texts: readonly string[] = three, options = {}) {
    const draft = await writer.newDraft(texts.map((text) => [kind, text]));
    const page = await writer.open(`/drafts/${draft}`, options);
    await page
      .locator(".page-container.is-settled:not(.is-read-only) .page-loaded .paragraph-text")
      .first()
      .waitFor();
    await page.evaluate(() => document.fonts.ready);
    const stored = async () => paragraphsOf(await writer.document(draft));
    const saved = (expected: readonly string[]) =>
      expect.poll(async () => (await stored()).map(({ content }) => content?.t), patient).toEqual(expected);
    const everywhere = async (...expected: readonly string[]) => {
      await expect.poll(() => boxes(page).allTextContents(), patient).toEqual(expected);
      await saved(expected);
    };
    /** One undo brings back what was before, one redo the edit. */
    const undoable = async (before: readonly string[], after: readonly string[]) => {
      await everywhere(...after);
      await undo(page);
      await everywhere(...before);
      await redo(page);
      await everywhere(...after);
    };
    return { page, draft, stored, saved, everywhere, undoable };
  }

  test("the mouse selects in a paragraph and over several, from static text and from the editor", async () => {
    const { page, everywhere } = await write();
    const shows = (text: string) => expect.poll(() => selected(page)).toBe(text);
    await drag(page, [2, 8], [2, 2]);
    await shows("ree fo");
    await drag(page, [2, 9], [0, 4]);
    await shows("two|Middle|Three fou");
    await drag(page, [0, 1], [2, 3], [0, 5]);
    await shows("ne t");
    await click(page, [2, 7], 2);
    await shows("four");
    await click(page, [1, 2], 3);
    await shows("Middle");
    await click(page, [0, 4]);
    await page.keyboard.down("Shift");
    await click(page, [1, 3]);
    await shows("two|Mid");
    await click(page, [2, 6]);
    await page.keyboard.up("Shift");
    await shows("two|Middle|Three ");
    await page.keyboard.type("héllo there ");
    await everywhere("One héllo there four");
  });

  test("the middle button, which pastes on Linux, replaces no selected paragraphs", async () => {
    const { page, everywhere } = await write();
    await drag(page, [0, 4], [1, 3]);
    await expect.poll(() => selected(page)).toBe("two|Mid");
    await page.evaluate(() => {
      const clipboardData = new DataTransfer();
      clipboardData.setData("text/plain", "Sea");
      const options = { bubbles: true, cancelable: true };
      document.body.dispatchEvent(new MouseEvent("mouseup", { ...options, button: 1 }));
      document.body.dispatchEvent(new ClipboardEvent("paste", { ...options, clipboardData }));
    });
    await page.keyboard.type("x");
    await everywhere("One xdle", "Three four");
  });

  test("Shift and the arrows grow a selection out of its paragraph and back into it", async () => {
    const { page, everywhere } = await write(["Word word", "W", "Word word"]);
    const selects = async (text: string, ...keys: readonly string[]) => {
      await press(page, ...keys);
      await expect.poll(() => selected(page)).toBe(text);
    };
    await click(page, [0, 4]);
    await selects(" word|W|Word ", "Shift+ArrowRight", "Shift+ArrowDown", "Shift+ArrowDown");
    await selects(" word|W|Word word", "Control+Shift+ArrowRight");
    await selects(" word|W|Word ", "Control+Shift+ArrowLeft");
    await selects(" ", "Shift+ArrowUp", "Shift+ArrowUp");
    await selects(" word|W", "Shift+ArrowDown", "Shift+End", "Shift+End");
    await selects("Word word|W|Word word", "Control+a");
    await press(page, "ArrowRight", "!", "Home", "Shift+ArrowLeft", "Backspace");
    await everywhere("Word word", "WWord word!");
    await press(page, "Control+a", "Delete", "X");
    await everywhere("X");
    await press(page, "Enter", "Y", "Control+a", "Control+k", "Escape", "Z");
    await everywhere("Z");
  });

  test("cut, paste and formats are one step each to undo and redo", async () => {
    const { page, stored, undoable } = await write();
    const bold = async () =>
      (await stored()).map(
        ({ content }) =>
          content?.ms
            ?.filter(({ marks }) => marks.b)
            .map(({ start, end }) => `${start}-${end}`)
            .join() ?? "",
      );
    await drag(page, [0, 4], [2, 6]);
    await press(page, "Control+b");
    await expect.poll(bold, patient).toEqual(["4-7", "0-6", "0-6"]);
    await undo(page);
    await expect.poll(bold, patient).toEqual(["", "", ""]);
    await redo(page);
    await drag(page, [0, 4], [2, 6]);
    await press(page, "Control+x");
    await undoable(three, ["One four"]);
    await click(page, [0, 3]);
    await press(page, "Shift+ArrowRight", "Control+v");
    await undoable(["One four"], ["One", "two", "Middle", "Three ", "four"]);
    expect(await bold()).toEqual(["", "0-3", "0-6", "0-6", ""]);
  });

  test("a pasted word is undone apart from what is typed around it", async () => {
    const { page, everywhere } = await write(["Word"]);
    await click(page, [0, 0], 2);
    await press(page, "Control+c", "End");
    await page.keyboard.type(" one ");
    await press(page, "Control+v");
    await page.keyboard.type(" two");
    await everywhere("Word one Word two");
    for (const left of ["Word one Word", "Word one ", "Word"]) {
      await undo(page);
      await everywhere(left);
    }
  });

  test("whole paragraphs that are cut and pasted are moved; pasted again they are copies", async () => {
    const { page, stored, everywhere } = await write();
    const [one, middle, last] = (await stored()).map(({ id }) => id);
    await click(page, [0, 0]);
    await press(page, "Shift+ArrowDown", "Shift+ArrowDown", "Control+x", "End", "Control+v", "Control+v");
    await everywhere("Three four", "One two", "Middle", "One two", "Middle");
    const ids = (await stored()).map(({ id }) => id);
    expect(ids.slice(0, 3)).toEqual([last, one, middle]);
    expect(new Set(ids).size).toBe(5);
    await click(page, [0, 2], 3);
    await press(page, "Control+x");
    await everywhere("One two", "Middle", "One two", "Middle");
    await click(page, [0, 5], 2);
    await press(page, "Control+c", "Home", "Control+v", "Control+a");
    await expect.poll(() => selected(page)).toContain("|Middle|");
    await press(page, "Control+v");
    await everywhere("two");
  });

  test("lines that are cut come back with their translations after a reload, and in another tab", async () => {
    const { page, draft, stored, saved } = await write(["Rain", "Wind", "End"]);
    const to = dict<Field, unknown>([[[":translations", "french"], { t: "Vent" }]]);
    await writer.edit(draft, [":set-fields", { "paragraph-id": (await stored())[1]!.id, to }]);
    const second = await page.context().newPage();
    for (const next of [page, second]) {
      await click(page, [0, 0]);
      await press(page, "Shift+ArrowDown", "Shift+ArrowDown", "Control+x");
      await saved(["End"]);
      await next.goto(page.url());
      await writable(next);
      await click(next, [0, 0]);
      await press(next, "Control+v");
      await saved(["Rain", "Wind", "End"]);
      expect(lookup((await stored())[1]!.translations, "french")?.t).toBe("Vent");
    }
  });

  test("text and HTML of other applications become paragraphs, and nothing of them runs", async () => {
    const { page, draft, stored, undoable } = await write(["End"]);
    await click(page, [0, 0]);
    const html = `<h2>Head</h2><script>window.ran = 1</script><img src=x onerror="window.ran = 1"><ul><li><b>Bold</b>
      <a href="javascript:window.ran = 1">trap</a><ul><li><a href="https://example.com/">link</a></ul></ul>`;
    await pasteForeign(page, {
      "text/html": html,
      "text/plain": "INT. HALL - DAY\r\n\r\nANN\r\nHello.",
      "application/kestrane": "[broken",
    });
    const expected =
      flavour === "plumetta"
        ? [
            [":heading-2", "Head"],
            // Its place stays, and another picture can be chosen there.
            [":image", ""],
            [":list", "Bold trap"],
            [":list", "link"],
            [kind, "End"],
          ]
        : [
            [":scene", "INT. HALL - DAY"],
            [":character", "ANN"],
            [":dialogue", "Hello."],
            [kind, "End"],
          ];
    const texts = expected.map(([, text]) => text!);
    await undoable(["End"], texts);
    expect(await writer.texts(draft)).toEqual(expected);

    // Some pages copy no plain text.
    await click(page, [0, 0]);
    await pasteForeign(page, { "text/html": "<p>Html</p><p>alone</p>" });
    await undoable(texts, ["Html", "alone", ...texts]);
    await press(page, "Control+z");

    if (flavour === "plumetta") {
      await click(page, [0, 0]);
      const sign = `<span style="mso-list: Ignore">·</span>`;
      for (const [html, plain, pasted] of [
        ["10<sup>−6</sup> <b>kg</b> ", "10−6 kg ", "10⁻⁶ kg "],
        [`<p style="mso-list: l0 level1 lfo1">${sign}One bullet</p>`, "·\tOne bullet", "One bullet"],
        ["<ol><li>Number one</li></ol>", "1. Number one", "Number one"],
        ["<p>Use <b>salt</b></p>", "Use **salt**", "Use salt"],
        ["<b>salt</b>", "**salt** ", "salt "],
        ["<p><math><mi>x</mi></math> is small</p>", "x is small", "x is small"],
        ["<ul><li><math><mi>x</mi></math> is small</li></ul>", "x is small", "x is small"],
        ["<ul><li><button>Ann</button> is late</li></ul>", "Ann is late", "Ann is late"],
        ["<h2>Loud <i hidden>and hidden</i></h2>", "LOUD", "LOUD"],
      ] as const) {
        await pasteForeign(page, { "text/html": html, "text/plain": plain });
        await undoable(texts, [`${pasted}Head`, ...texts.slice(1)]);
        await press(page, "Control+z");
      }
    }

    const { id } = (await stored()).at(-1)!;
    const content = {
      t: "Forged\nline",
      ms: [{ start: 0, end: 6, marks: { link: "javascript:1", del: true } }],
    };
    const forged = {
      topic: [":drafts", draft],
      paragraphs: [{ id, kind: ":stash-item", content, alts: [id] }, 7],
    };
    const last = texts.length - 1;
    await click(page, [last, 0]);
    await pasteForeign(page, { "application/kestrane": encode(forged), "text/plain": "Forged" });
    await undoable(texts, texts.toSpliced(last, 0, "Forged line"));
    expect(JSON.stringify(await stored())).not.toMatch(/javascript|"del"|alts|stash-item/);
    expect(await page.evaluate(() => "ran" in window)).toBe(false);
  });

  test("a piece of one paragraph keeps its styles and spaces and brings its kind; an address links a word", async () => {
    const { page, draft, stored, everywhere } = await write(["One two", "Three four"]);
    const other = flavour === "plumetta" ? ":quote" : ":shot";
    const to = dict<Field, unknown>([[":kind", other]]);
    await writer.edit(draft, [":set-fields", { "paragraph-id": (await stored())[0]!.id, to }]);
    await page.locator(`[data-kind="${other}"]`).waitFor();
    await click(page, [0, 5], 2);
    await press(page, "Control+b", "End", ...Array(4).fill("Shift+ArrowLeft"), "Control+c");
    await click(page, [1, 1], 3);
    await press(page, "Backspace", "Control+v");
    await everywhere("One two", " two");
    await expect
      .poll(async () => (await stored())[1], patient)
      .toMatchObject({ kind: other, content: { ms: [{ start: 1, marks: { b: true } }] } });
    await click(page, [0, 1], 2);
    await pasteForeign(page, { "text/plain": "https://example.com/" });
    await expect
      .poll(() => page.locator('.paragraph-text a[href="https://example.com/"]').allTextContents())
      .toEqual(["One"]);
    if (flavour === "kestrane") return;
    // Over an address it stands in its place.
    await press(page, "Home", "Shift+End", "Delete");
    await pasteForeign(page, { "text/plain": "https://example.com/a " });
    await press(page, "ArrowLeft", "Shift+Home");
    await pasteForeign(page, { "text/plain": "https://example.com/b" });
    await expect.poll(async () => (await stored())[0]?.content?.t, patient).toBe("https://example.com/b ");

    const bold = { "text/html": "<p>So <b>bold</b></p>", "text/plain": "So **bold**" };
    await press(page, "Control+Home", "Shift+ArrowDown", "Shift+End");
    await pasteForeign(page, bold);
    await everywhere("So bold");
    expect((await stored())[0]?.content?.ms?.at(-1)).toMatchObject({ start: 3, marks: { b: true } });
    await undo(page);
    await click(page, [0, 2]);
    await press(page, "Shift+ArrowDown");
    await pasteForeign(page, bold);
    await expect.poll(async () => (await stored())[0]?.content?.t, patient).toMatch(/^htSo bold/);
  });

  test("what is copied within a line is the same elsewhere, and other programs get it as the page shows it", async () => {
    const footnote = newParagraph(":footnote", { content: { t: "See Hale." } });
    const marked = (t: string, ...ms: readonly MarkRange[]): RichText => ({ t, ms });
    const rows: readonly (readonly [Keyword, RichText, from: number, length: number, shown: string])[] = [
      [
        kind,
        marked("a red  one", { start: 2, end: 5, marks: { b: true, "text-color": "#CC0000" } }),
        1,
        5,
        " red ",
      ],
      [kind, { t: "\u3000\u6c34\u3000\u5c71" }, 0, 4, "\u3000\u6c34\u3000\u5c71"],
      flavour === "plumetta"
        ? [kind, marked("One.* Two.", { start: 4, end: 5, marks: { footnote: footnote.id } }), 4, 1, ""]
        : [":scene", { t: "Int. Kitchen - day" }, 0, 18, "INT. KITCHEN - DAY"],
    ];
    const lines = rows.map(([of, content]) => newParagraph(of, { content }));
    const draft = await writer.newDraft([...lines, [kind, "End"], [kind, ""]]);
    if (flavour === "plumetta")
      await writer.edit(draft, [
        ":insert-paragraphs-after",
        { path: [":document", ":footnotes"], paragraphs: [footnote], "after-paragraph-id": null },
      ]);
    const page = await writer.open(`/drafts/${draft}`);
    await page
      .locator(".page-container.is-settled:not(.is-read-only) .paragraph-text")
      .first()
      .waitFor(patient);
    await page.evaluate(() =>
      window.addEventListener("copy", ({ clipboardData }) => {
        document.body.dataset["copied"] = clipboardData?.getData("text/plain") ?? "";
      }),
    );
    for (const [index, [, content, from, length, shown]] of rows.entries()) {
      await click(page, [index, 0]);
      await press(page, "Home", ...Array(from).fill("ArrowRight"), ...Array(length).fill("Shift+ArrowRight"));
      await press(page, "Control+c");
      expect(await page.evaluate(() => document.body.dataset["copied"])).toBe(shown);
      await press(page, "Control+End", "Control+v");
      const last = async () => paragraphsOf(await writer.document(draft)).at(-1)?.content;
      await expect.poll(async () => (await last())?.t, patient).toBe(content.t.slice(from, from + length));
      const marksOf = (text?: RichText | null) => text?.ms?.map(({ marks }) => Object.keys(marks).sort());
      expect(marksOf(await last())).toEqual(marksOf(content));
      await press(page, "Control+End", "Shift+Home", "Delete");
      await expect.poll(async () => (await last())?.t, patient).toBe("");
    }
  });

  test("words that are marked beside selected paragraphs are copied, and can take their place", async () => {
    const { page, draft, saved } = await write();
    const comment = { id: randomUUID(), topic: [":drafts", draft], content: { t: "Lanterns glow" } };
    await writer.client.connected();
    writer.client.send(":editor/comment-new", comment);
    await page.getByRole("tab", { name: "Comments" }).click(patient);
    const words = page.locator(".comments-list").getByText("Lanterns glow");
    await words.waitFor(patient);
    await drag(page, [1, 0], [2, 5]);
    await words.dblclick({ position: { x: 8, y: 8 } });
    await press(page, "Control+c", "Control+v");
    await saved(["One two", "Lanterns four"]);
  });

  test("500 paragraphs are pasted, selected by a drag that scrolls, cut and brought back", async () => {
    const { page, saved } = await write(["Start"]);
    const many = Array.from({ length: 500 }, (_, index) => `Line number ${index}.`);
    await click(page, [0, 1]);
    await press(page, "End");
    await pasteForeign(page, { "text/plain": many.join("\n\n") });
    await page.keyboard.type("!");
    const all = ["Start", ...many.slice(0, -1), "Line number 499.!"];
    await saved(all);
    const last = page.locator(".paragraph-text:focus");
    await expect.poll(async () => (await last.boundingBox())!.y, patient).toBeLessThan(900);
    const { x, y } = (await last.boundingBox())!;
    await page.mouse.move(x + 1, y + 5);
    await page.mouse.down();
    await page.mouse.move(x + 1, -400, { steps: 10 });
    await expect.poll(() => selected(page)).toMatch(/^Start\|/);
    await page.mouse.up();
    await press(page, "Control+x");
    await saved(all.slice(-1));
    await press(page, "Control+v");
    await saved(all);
    await undo(page);
    await undo(page);
    await saved(all);
    await press(page, "Control+a", "Backspace");
    await saved([""]);
    await undo(page);
    await saved(all);
  });

  test("parts of paragraphs move into the stash, and back by undo", async () => {
    const { page, draft, undoable } = await write();
    await drag(page, [0, 4], [2, 6]);
    await tool(page, "Stash");
    await undoable(three, ["One four"]);
    const document = await writer.document(draft);
    const held = lookup(document.paragraphs, document.stash![0]!)!["paragraph-order"]!;
    expect(held.map((id) => lookup(document.paragraphs, id)?.content?.t)).toEqual([
      "two",
      "Middle",
      "Three ",
    ]);
  });

  test("typing replaces a selection whose start has long left the page", async () => {
    const many = Array.from({ length: 600 }, (_, index) => `Line ${index}`);
    const { page, saved } = await write(many);
    const scrollTo = (top: number) =>
      page.locator("#page-container").evaluate((of, y) => of.scrollTo(0, y), top);
    const line = (index: number) => page.getByText(`Line ${index}`, { exact: true });
    await click(page, [2, 4]);
    await scrollTo(1e6);
    await line(597).click({ modifiers: ["Shift"], position: { x: 1, y: 5 } });
    await page.keyboard.type(" and so on to ", { delay: 30 });
    await saved([...many.slice(0, 2), "Line and so on to Line 597", ...many.slice(598)]);
    await page.getByText("Line and so on").waitFor();
  });

  test("a pasted picture is cut with the text around it and shows in another script", async () => {
    const { page, stored } = await write();
    const isLoaded = () =>
      page.locator(".paragraph-image img").evaluate((image: HTMLImageElement) => image.naturalWidth > 0);
    const shape = (paragraphs: readonly Paragraph[]) =>
      paragraphs.map((each) => (each["image-id"] ? "picture" : each.content?.t));
    await click(page, [1, 2]);
    await page.locator(".paragraph-text:focus").evaluate(async (field) => {
      const canvas = new OffscreenCanvas(40, 20);
      canvas.getContext("2d")!.fillRect(0, 0, 40, 20);
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([await canvas.convertToBlob()], "a.png", { type: "image/png" }));
      field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
    });
    await expect.poll(async () => shape(await stored()), patient).toEqual(three.toSpliced(2, 0, "picture"));
    await page.locator("dialog[open]").waitFor({ state: "hidden" });
    await drag(page, [1, 3], [3, 5]);
    await press(page, "Control+x");
    await expect.poll(async () => shape(await stored()), patient).toEqual(["One two", "Mid four"]);

    const other = await writer.newDraft([[kind, "End"]]);
    await page.goto(`${product.url}/drafts/${other}`);
    await page.locator(".is-settled:not(.is-read-only) .page-loaded").waitFor();
    await click(page, [0, 0]);
    await press(page, "Control+v");
    await expect
      .poll(async () => shape(paragraphsOf(await writer.document(other))), patient)
      .toEqual(["dle", "picture", "Three", "End"]);
    await expect.poll(isLoaded, patient).toBe(true);
  });

  test.runIf(flavour === "kestrane")(
    "two speeches side by side are selected as one line, and cut and pasted with all four texts",
    async () => {
      const { page, draft, stored } = await write();
      const [character, content, cue, speech] = ["ANN", "Yes", "BOB", "No"].map((t) => ({ t }));
      const dual = newParagraph(":dual", {
        character,
        content,
        "right-character": cue,
        "right-content": speech,
      });
      const [first] = await stored();
      await writer.edit(draft, [
        ":insert-paragraphs-after",
        { paragraphs: [dual], "after-paragraph-id": first!.id },
      ]);
      await page.getByText("BOB").waitFor();
      await click(page, [5, 3]);
      await press(page, "Shift+ArrowUp", "Shift+ArrowUp");
      await expect.poll(() => selected(page)).toBe(" two|ANN|Yes|BOB|No|Mid");
      await drag(page, [0, 4], [4, 1]);
      await press(page, "Control+x", "Control+End", "Control+v");
      const both = ["ANN", "Yes", "BOB", "No"];
      await expect
        .poll(() => boxes(page).allTextContents(), patient)
        .toEqual(["One ", "Middle", "Three four", "two", ...both]);
    },
  );

  test.runIf(flavour === "kestrane")(
    "revision marks are laid over a selection and hidden again",
    async () => {
      const { page, draft, stored } = await write();
      await writer.trackChanges(draft);
      await page.reload();
      await page.locator(".is-settled:not(.is-read-only) .page-loaded").waitFor();
      const marked = (key: "forcemark" | "un-changemark") => async () =>
        (await stored()).map(({ content }) =>
          (content?.ms ?? [])
            .filter(({ marks }) => marks[key])
            .map(({ start, end }) => content?.t.slice(start, end))
            .join(),
        );
      const choose = async (name: string) => {
        await tool(page, "Revision marks");
        await tool(page, name);
        // The first press beside the menu only closes it.
        await click(page, [0, 0]);
        await page.getByText(name).waitFor({ state: "hidden" });
      };
      await drag(page, [0, 4], [2, 5]);
      await choose("Mark revised");
      await expect.poll(marked("forcemark"), patient).toEqual(["two", "Middle", "Three"]);
      await click(page, [2, 2], 2);
      await choose("Hide selected marks");
      await expect.poll(marked("un-changemark"), patient).toEqual(["", "", "Three"]);
      await click(page, [1, 2]);
      await choose("Hide all marks in paragraph");
      await expect.poll(marked("forcemark"), patient).toEqual(["two", "", ""]);
    },
  );

  test("the page stands still when a click takes the caret from an edited paragraph to one above", async () => {
    const { page } = await write(["Long words. ".repeat(30), "", ...Array(80).fill("More")]);
    const container = page.locator("#page-container");
    await container.evaluate((element) => element.scrollTo(0, 20));
    await boxes(page).nth(1).click();
    await page.keyboard.type("Typed");
    const word = await pointAt(page, 0, 200);
    await page.mouse.click(...word, { clickCount: 2 });
    await expect.poll(() => selected(page)).toBe("words");
    expect(await pointAt(page, 0, 200)).toEqual(word);
  });

  test("a tap puts the caret where the finger lands", async () => {
    const { page, everywhere } = await write(three, { hasTouch: true });
    await page.touchscreen.tap(...(await pointAt(page, 2, 6)));
    await page.locator(".paragraph-text:focus").waitFor();
    await page.keyboard.type("+");
    await everywhere("One two", "Middle", "Three +four");
  });

  test("on a phone a selection's end stays in view while buttons move it, and a tap puts it further", async () => {
    const lines = Array.from({ length: 60 }, (_, k) => `Line ${k}.`);
    const phone = { viewport: { width: 390, height: 760 }, hasTouch: true, isMobile: true };
    const { page, stored } = await write(lines, phone);
    const line = (k: number) => page.locator("#page-container").getByText(`Line ${k}.`, { exact: true });
    const tap = (name: string) => page.getByRole("button", { name, exact: true }).tap();
    await line(1).tap();
    await page.locator(".paragraph-text:focus").waitFor();
    await press(page, "Shift+ArrowLeft");
    for (let k = 0; k < 25; k++) await tap("Move the selection's end down");
    const bars = page.getByRole("toolbar", { name: "Editing toolbar" });
    const isHit = (all: Element[]) =>
      all.every((each) => {
        const { x, right, y, height } = each.getBoundingClientRect();
        return [x + 4, right - 4].every((at) => each.contains(document.elementFromPoint(at, y + height / 2)));
      });
    await expect.poll(() => bars.getByRole("button").evaluateAll(isHit)).toBe(true);
    const isInView = async () => {
      const [text, below] = await Promise.all([line(26).boundingBox(), bars.boundingBox()]);
      return text !== null && text.y > 0 && text.y + text.height <= below!.y;
    };
    await expect.poll(isInView, patient).toBe(true);
    await tap("Select up to a tap");
    await line(28).tap();
    await press(page, "Delete");
    const texts = async () => (await stored()).map(({ content }) => content?.t).join();
    await expect.poll(texts, patient).toMatch(/^Line 0\.,Line 29\.,/);
  });

  async function coWriterIn(draft: Parameters<Writer["share"]>[0]) {
    const other = await Writer.signUp(product);
    await writer.share(draft, other);
    const theirs = await other.open(`/drafts/${draft}`);
    await theirs.locator(".is-settled:not(.is-read-only) .page-loaded .paragraph-text").first().waitFor();
    return theirs;
  }

  test("a co-writer's caret stays at the end of what they typed right after moving it", async () => {
    const { page, draft, everywhere } = await write();
    const theirs = await coWriterIn(draft);
    await click(theirs, [1, 0]);
    await press(theirs, "ArrowRight");
    await theirs.keyboard.type("uddled m");
    await everywhere("One two", "Muddled middle", "Three four");
    // Longer than a move of the caret is held back.
    await page.waitForTimeout(1500);
    const distance = async () => {
      const [x] = await pointAt(page, 1, 9);
      return Math.abs((await page.locator(".co-writer-caret").boundingBox())!.x - x);
    };
    await expect.poll(distance, patient).toBeLessThan(8);
  });

  test("a co-writer sees the selection, and it stays at its words while they write", async () => {
    const { page, draft, everywhere } = await write();
    const theirs = await coWriterIn(draft);
    await click(theirs, [0, 0]);
    await theirs.keyboard.type("A");
    await everywhere("AOne two", "Middle", "Three four");
    await drag(page, [0, 5], [2, 6]);
    await theirs.keyboard.type("B ");
    await everywhere("AB One two", "Middle", "Three four");
    const seen = () => theirs.locator(".page-remote-text-selected").allTextContents();
    await expect.poll(seen, patient).toEqual(["two", "Middle", "Three "]);
    expect(await theirs.locator(".co-writer-caret").textContent()).toBe(writer.name);
    await click(theirs, [1, 3]);
    await press(theirs, "Enter");
    await expect.poll(() => selected(page), patient).toBe("two|Mid|dle|Three ");
    await press(page, "Backspace");
    await everywhere("AB One four");
    await page.close();
    await expect.poll(() => theirs.locator(".co-writer-caret").count(), patient).toBe(0);
  });

  test.runIf(flavour === "kestrane")("a co-writer in the second of two speeches is seen there", async () => {
    const speeches = { content: { t: "Left, longer words" }, "right-content": { t: "Stay here" } };
    const draft = await writer.newDraft([newParagraph(":dual", speeches)]);
    const page = await writer.open(`/drafts/${draft}`);
    const theirs = await coWriterIn(draft);
    await theirs.getByText("Stay here").dblclick({ position: { x: 60, y: 8 } });
    const seen = page.locator(".page-remote-text-selected");
    await expect.poll(() => seen.allTextContents(), patient).toEqual(["here"]);
    await page.getByText("Stay here").click({ position: { x: 2, y: 8 } });
    await press(page, "Home");
    await page.keyboard.type("Now ");
    await expect.poll(() => seen.allTextContents(), patient).toEqual(["here"]);
  });
});
