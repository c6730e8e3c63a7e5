import type { Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import { inverse } from "@model/operations/undoing/inverse";
import { devices, type Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { patient, press } from "./gestures";
import { paragraphsOf, Writer } from "./writer";

const editorOf = (page: Page) => page.locator(".paragraph-text:focus");
const shown = (page: Page) => page.locator(".paragraph-text[data-text-of]").allTextContents();

/** The browser tells of a moved caret in a later task, and here never. */
const leaveCaretUntold = (page: Page) =>
  page.evaluate(() =>
    addEventListener("selectionchange", (told) => told.isTrusted && told.stopPropagation(), true),
  );

describe.each([
  ["kestrane", ":action"],
  ["plumetta", ":general"],
] as const)("typing in %s", (flavour, kind: Keyword) => {
  let product: Product;
  let writer: Writer;
  beforeAll(async () => {
    product = await startProduct({ flavour });
    writer = await Writer.signUp(product);
  });

  /** With the caret at the end of the first paragraph. */
  async function write(...texts: readonly string[]) {
    const draft = await writer.newDraft(texts.map((text) => [kind, text]));
    const { id } = paragraphsOf(await writer.document(draft))[0]!;
    const open = async () => {
      const page = await writer.open(`/drafts/${draft}`);
      await page.locator(`[data-text-of="${id}"]`).click();
      await editorOf(page).waitFor();
      await page.keyboard.press(texts.length > 1 ? "End" : "Control+End");
      return page;
    };
    const saved = async () => (await writer.texts(draft)).map(([, text]) => text);
    return {
      page: await open(),
      open,
      saved,
      id,
      edit: (...operations: readonly DocumentOperation[]) => writer.edit(draft, ...operations),
      remote: (change: TextChange) => writer.edit(draft, [":change-content", { "paragraph-id": id, change }]),
      async expectEverywhere(page: Page, ...expected: readonly string[]) {
        await expect.poll(() => shown(page)).toEqual(expected);
        await expect.poll(saved).toEqual(expected);
      },
    };
  }

  test("a caret that the browser hasn't told of yet stays where it is when a co-writer selects there", async () => {
    const { page, open, expectEverywhere } = await write("Tide", "Road");
    const other = await open();
    await leaveCaretUntold(page);
    await page.keyboard.press("ArrowLeft");
    await other.keyboard.press("Shift+Home");
    await editorOf(page).locator("span").first().waitFor();
    await page.keyboard.type("!");
    await expectEverywhere(page, "Tid!e", "Road");
  });

  test("Enter at the end of a line leaves what a co-writer has written on there whole", async () => {
    const { page, remote, expectEverywhere } = await write("Tide", "Road");
    await leaveCaretUntold(page);
    await press(page, "Home", "End");
    await remote([{ p: 4, i: " comes" }]);
    await expect.poll(() => shown(page)).toEqual(["Tide comes", "Road"]);
    await page.keyboard.type("\n!");
    await expectEverywhere(page, "Tide comes", "!", "Road");
  });

  test("no letter is lost around Enter and Backspace, however fast the keys come", async () => {
    const { page, expectEverywhere } = await write("One");
    await page.keyboard.type(" two\nThree four\nFive");
    await press(page, "Home", "Backspace");
    await page.keyboard.type("+\n-");
    await press(page, "ArrowLeft", "ArrowLeft");
    await page.keyboard.type("!");
    await expectEverywhere(page, "One two", "Three four+!", "-Five");
  });

  test("the caret keeps its column through a short paragraph, and leaves a wrapped one from its last line", async () => {
    const long = "Word word ".repeat(12).trim();
    const { page, expectEverywhere } = await write("Word word", "W", long, "End");
    await press(page, "ArrowDown", "ArrowDown", "1", "End", "ArrowDown");
    expect(await editorOf(page).textContent()).toBe(`Word word1${long.slice(9)}`);
    await press(page, "Home", "ArrowUp", "ArrowUp", "2");
    await expectEverywhere(page, "Word word", "2W", `Word word1${long.slice(9)}`, "End");
  });

  test("the caret stays at its word when a co-writer's steps come all at once", async () => {
    const { page, id, edit, expectEverywhere } = await write("Word", "End");
    const part = newParagraph(kind, { content: { t: "rd" } });
    const split: DocumentOperation = [
      ":split",
      { "paragraph-id": id, deletion: [{ p: 2, d: "rd" }], paragraph: part },
    ];
    const typing: DocumentOperation = [
      ":change-content",
      { "paragraph-id": part.id, change: [{ p: 0, i: "Co" }] },
    ];
    await edit(split, inverse(split), split, typing);
    await expect.poll(() => shown(page)).toEqual(["Wo", "Cord", "End"]);
    await page.keyboard.type("!");
    await expectEverywhere(page, "Wo", "Cord!", "End");
  });

  test("a co-writer's text at the caret stands after it, and text before it moves it", async () => {
    const { page, remote, expectEverywhere } = await write("Ab");
    await remote([
      { p: 2, i: "Z" },
      { p: 0, i: "X" },
    ]);
    await expect.poll(() => shown(page)).toEqual(["XAbZ"]);
    await page.keyboard.type("y");
    await expectEverywhere(page, "XAbyZ");
  });

  test("two writers type into one paragraph at the same time", async () => {
    const { page, open, expectEverywhere } = await write("Left | right");
    const other = await open();
    await press(other, "Home", ...Array(4).fill("ArrowRight"));
    const [mine, theirs] = [" the quick brown fox".repeat(3), " 1234567890".repeat(5)];
    await Promise.all([page.keyboard.type(mine, { delay: 30 }), other.keyboard.type(theirs, { delay: 30 })]);
    for (const each of [page, other]) await expectEverywhere(each, `Left${theirs} | right${mine}`);
  });

  test("a composition is undone whole", async () => {
    const { page, expectEverywhere } = await write("Ab");
    const session = await page.context().newCDPSession(page);
    for (const text of ["n", "に", "にほn", "にほん"])
      await session.send("Input.imeSetComposition", {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      });
    await session.send("Input.insertText", { text: "日本" });
    await expectEverywhere(page, "Ab日本");
    await page.keyboard.press("Control+z");
    await expectEverywhere(page, "Ab");
  });

  test("without a caret, selecting all takes the text and not what is drawn of it", async () => {
    const { page, expectEverywhere } = await write(...Array.from({ length: 300 }, (_, k) => `Line ${k}`));
    await editorOf(page).blur();
    await page.keyboard.press("Control+a");
    await page.locator(".paragraph-text .selection, .paragraph-text [class*=select]").first().waitFor();
    await page.keyboard.type("X");
    await expectEverywhere(page, "X");
  });

  test("a co-writer's edit waits for the end of a composition", async () => {
    const { page, open, remote, expectEverywhere } = await write("Ab");
    const witness = await open();
    const session = await page.context().newCDPSession(page);
    const compose = (text: string) =>
      session.send("Input.imeSetComposition", {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      });
    await compose("n");
    await compose("に");
    await remote([{ p: 0, i: "X" }]);
    await expect.poll(async () => (await shown(witness))[0]?.[0]).toBe("X");
    await compose("にほん");
    expect(await shown(page)).toEqual(["Abにほん"]);
    await session.send("Input.insertText", { text: "日本" });
    await page.keyboard.type("!");
    for (const each of [page, witness]) await expectEverywhere(each, "XAb日本!");
  });

  test.runIf(flavour === "kestrane")("a page break inside the paragraph is no part of its text", async () => {
    const sentences = (from: number, to: number) =>
      Array.from({ length: to - from }, (_, k) => `Sentence ${from + k} goes on for a while. `).join("");
    const { page, saved } = await write("One", ...Array(23).fill("Line"), sentences(0, 20));
    const seam = page.locator(".inset-page-break");
    await seam.scrollIntoViewIfNeeded();
    const kept = await seam.evaluate((element) => element.previousSibling!.textContent!);
    const { x, y } = (await seam.boundingBox())!;
    await page.mouse.click(x + 30, y - 8);
    await editorOf(page).waitFor();
    await press(page, "ArrowDown", "Home", "Backspace");
    await page.keyboard.type(" A b.\nC ");
    await expect
      .poll(async () => (await saved()).slice(-2))
      .toEqual([`${kept}A b.`, `C ${sentences(0, 20).slice(kept.length)}`]);
  });

  test("what a rule made of the letter is undone first, and doesn't come back with the words before it", async () => {
    const { page, expectEverywhere } = await write("Ab");
    await page.keyboard.type(". see");
    await expectEverywhere(page, "Ab. See");
    for (const [typed, letter] of [
      [" *co*", " co"],
      [". d", " co. D"],
    ] as const) {
      await page.keyboard.type(typed);
      await expectEverywhere(page, `Ab. See${letter}`);
    }
    await press(page, "Control+z");
    await expectEverywhere(page, "Ab. See co. d");
    await press(page, "Control+z");
    await expectEverywhere(page, "Ab. See co");
  });

  test("what a rule made of the letter stays while something newer is undone", async () => {
    const { page, expectEverywhere } = await write("Ab");
    const kindNow = () => page.locator(".paragraph").first().getAttribute("data-kind");
    await page.keyboard.type(". s");
    await expectEverywhere(page, "Ab. S");
    await press(page, "Control+4");
    await expect.poll(kindNow).not.toBe(kind);
    await press(page, "Control+z");
    await expect.poll(kindNow).toBe(kind);
    await expectEverywhere(page, "Ab. S");
  });

  test("brackets, signs between scenes and quotation marks stand there as they were typed", async () => {
    const changes = [{ p: [":edit", ":smartquotes?"], v: true }];
    await writer.client.mutate(":account/update-settings", { changes });
    const [first, typed, lines]: readonly [Keyword, string, readonly (readonly [Keyword, string])[]] =
      flavour === "kestrane"
        ? [
            ":dialogue",
            "Well. (beat) I don't know. I never (beat) said that. Those dog(s) bite.",
            [
              [":dialogue", "So. Well. "],
              [":parens", "(beat)"],
              [":dialogue", "I don't know. I never "],
              [":parens", "(beat)"],
              [":dialogue", "said that. Those dog(s) bite."],
            ],
          ]
        : [
            ":general",
            `"I know"--she paused--"that." Get 'em, 'tis "_so_".\n* * *\nTwo\n---\n- a\n* * *\n\n* * *\nEnd`,
            [
              [":general", "So. “I know”—she paused—“that.” Get ’em, ’tis “so”."],
              [":general", "* * *"],
              [":general", "Two"],
              [":general", "---"],
              [":list", "A"],
              [":list", "* * *"],
              [":general", "* * *"],
              [":general", "End"],
            ],
          ];
    const draft = await writer.newDraft([[first, "So."]]);
    const page = await writer.open(`/drafts/${draft}`);
    await page.locator(".paragraph-text", { hasText: "So." }).click();
    await press(page, "End");
    await page.keyboard.type(` ${typed}`, { delay: 15 });
    await expect.poll(() => writer.texts(draft), patient).toEqual(lines);
  });

  test("Enter begins a paragraph on an Android tablet, also with Shift", async () => {
    const draft = await writer.newDraft([[kind, "One."]]);
    const page = await writer.open(`/drafts/${draft}`, { userAgent: devices["Pixel 7"]!.userAgent });
    await page.locator(".paragraph-text", { hasText: "One." }).click();
    await press(page, "End", "Shift+Enter");
    await page.keyboard.type("Two.");
    await press(page, "Enter");
    await page.keyboard.type("Three.");
    const texts = async () => (await writer.texts(draft)).map(([, text]) => text);
    await expect.poll(texts, patient).toEqual(["One.", "Two.", "Three."]);
  });

  test("the browser's own undo and redo are those of the document", async () => {
    const { page, expectEverywhere } = await write("Ab");
    const ask = (inputType: string) =>
      editorOf(page).evaluate(
        (editor, inputType) =>
          editor.dispatchEvent(new InputEvent("beforeinput", { inputType, cancelable: true })),
        inputType,
      );
    await page.keyboard.type("c");
    await ask("historyUndo");
    await expectEverywhere(page, "Ab");
    await ask("historyRedo");
    await page.keyboard.type("d");
    await expectEverywhere(page, "Abcd");
  });
});
