import { newParagraph } from "@model/document/new-paragraph";
import { newNoteOps } from "@model/notes/note-ops";
import type { Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, lateCode, patient, press, tabTo, typeAtEndOf } from "./gestures";
import { type Given, paragraphsOf, Writer } from "./writer";

/** Whether the page kept the key from the browser. */
async function isTaken(page: Page, chord: string): Promise<boolean> {
  const seen = await page.evaluateHandle(() => {
    const all: KeyboardEvent[] = [];
    window.addEventListener("keydown", (pressed) => all.push(pressed), true);
    return all;
  });
  await press(page, chord);
  return seen.evaluate((all) => all.at(-1)!.defaultPrevented);
}

describe.each([
  { flavour: "kestrane", plain: ":action", first: ":scene", noun: "script" },
  { flavour: "plumetta", plain: ":general", first: ":heading-1", noun: "document" },
] as const)("shortcuts in $flavour", ({ flavour, plain, first, noun }) => {
  let product: Product;
  let writer: Writer;
  beforeAll(async () => {
    product = await startProduct({ flavour });
    writer = await Writer.signUp(product);
  });

  /** A draft with the caret at the end of its first paragraph. */
  async function open(...given: readonly (string | Given)[]) {
    const draft = await writer.newDraft(
      given.map((each) => (typeof each === "string" ? [plain, each] : each)),
    );
    const page = await writer.open(`/drafts/${draft}`);
    await page.locator("[data-text-of]").first().click();
    await page.locator(".paragraph-text:focus").waitFor();
    await press(page, "End");
    const paragraphs = async () => paragraphsOf(await writer.document(draft));
    const texts = async () => (await writer.texts(draft)).map(([, text]) => text);
    const marks = async () =>
      (await paragraphs()).map(({ content }) =>
        (content?.ms ?? []).map((range) => `${range.start}-${range.end} ${Object.keys(range.marks).sort()}`),
      );
    return { page, paragraphs, texts, marks };
  }

  test("a digit gives the paragraph a kind, and typing goes on", async () => {
    const { page, paragraphs } = await open("Hall");
    await press(page, "Control+1", "s");
    await expect.poll(paragraphs, patient).toMatchObject([{ kind: first, content: { t: "Halls" } }]);
  });

  test("a style is switched once: at the caret, over a word and over paragraphs", async () => {
    const { page, marks } = await open("ab", "cd");
    await press(page, "Control+b", "x", "Control+b", "y");
    await expect.poll(marks, patient).toEqual([["2-3 b"], []]);
    await press(page, "Home", "Shift+ArrowRight", "Control+i", "Control+u", "Control+Shift+X");
    await expect.poll(marks, patient).toEqual([["0-1 i,s,u", "2-3 b"], []]);
    await press(
      page,
      "Control+i",
      "Control+u",
      "Control+Shift+X",
      "Home",
      "Control+Shift+ArrowDown",
      "Control+b",
    );
    await expect.poll(marks, patient).toEqual([["0-4 b"], ["0-2 b"]]);
  });

  test("undo takes back one step, and both ways of redo bring it again", async () => {
    const { page, texts } = await open("One");
    await press(page, "ArrowLeft", "Enter");
    await expect.poll(texts, patient).toEqual(["On", "e"]);
    for (const redo of ["Control+y", "Control+Shift+Z"]) {
      await press(page, "Control+z");
      await expect.poll(texts, patient).toEqual(["One"]);
      await press(page, redo);
      await expect.poll(texts, patient).toEqual(["On", "e"]);
    }
  });

  test("the caret jumps to both ends, and the keys that move it bring it back after Escape", async () => {
    const { page, texts } = await open("a", "b", "c");
    await press(page, "Control+ArrowDown", "1", "Control+ArrowUp", "2", "Escape");
    await expect.poll(() => page.locator(".paragraph-text:focus").count()).toBe(0);
    await press(page, "ArrowDown", "End", "3");
    await press(page, "Escape", "Control+End", "4", "Escape", "Control+Home", "5");
    await expect.poll(texts, patient).toEqual(["52a", "b3", "c14"]);
  });

  test("whoever leaves the text with Escape and types on is back in it, unless they have pressed elsewhere", async () => {
    const { page, texts } = await open("a", "b");
    await press(page, "Control+Alt+h");
    await page.locator(".paragraph-panel").waitFor(patient);
    await press(page, "Escape", "Escape", "Space", "1", "Escape", "Enter", "2", "Escape");
    // The keys may have waited for the late code.
    await expect.poll(texts, patient).toEqual(["a 1", "2", "b"]);
    await page.locator(".paragraph-text:focus").waitFor({ ...patient, state: "detached" });
    await page.getByRole("heading", { name: "Contents", exact: true }).click();
    await press(page, "Escape", "3", "ArrowDown", "End", "4");
    await expect.poll(texts, patient).toEqual(["a 1", "2", "b4"]);
  });

  test("Escape and Tab lead to the tools, which have what was selected, and through the window back to the text", async () => {
    const { page, texts, marks } = await open("Hall", "Rain");
    await lateCode(page);
    const text = page.locator("[data-text-of]", { hasText: "Hall" }).first();
    await press(page, "Home", "Shift+ArrowRight", "Escape");
    await tabTo(page, button(page, "Bold"));
    await press(page, "Enter");
    await expect.poll(marks, patient).toEqual([["0-1 b"], []]);
    await press(page, "Escape");
    await tabTo(page, button(page, "Text color"));
    await press(page, "Escape", "Control+i");
    await expect.poll(marks, patient).toEqual([["0-1 b,i"], []]);
    await press(page, "Escape");
    await tabTo(page, button(page, "Go to Desk"));
    await tabTo(page, text);
    await press(page, "s");
    await expect.poll(texts, patient).toEqual(["Hsall", "Rain"]);
    await press(page, "Home", "Shift+ArrowDown", "Control+k");
    await page.keyboard.type("highlight text");
    await press(page, "Enter");
    await page.keyboard.type("teal");
    await press(page, "Enter");
    await expect.poll(marks, patient).toEqual([["0-2 b,highlight,i", "2-5 highlight"], []]);
    await press(page, "ArrowUp", "Escape");
    await tabTo(page, page.getByRole("button", { name: "Choose element" }));
    await press(page, "Enter", "ArrowDown", "ArrowDown", "Enter");
    await page.getByRole("textbox", { name: /^(Character|Heading 2)$/ }).waitFor();
  });

  test("who comes back from the board types on where they were", async () => {
    const { page, texts } = await open("a", "b");
    await press(page, "Control+ArrowDown", "Control+Alt+b");
    await page.locator("#board-page").waitFor();
    await press(page, "Control+Alt+b", "1", "2");
    await expect.poll(texts, patient).toEqual(["a", "b12"]);
    // A selection over both lines ends before the "b".
    await press(page, "Control+ArrowUp", "Shift+ArrowDown", "Control+Alt+b");
    await page.locator("#board-page").waitFor();
    await press(page, "Control+Alt+b", "3");
    await expect.poll(texts, patient).toEqual(["a", "3b12"]);
    if (flavour === "kestrane") return;
    for (const view of ["Outline", "Develop", "Write"]) await button(page, view).click();
    await press(page, "4");
    await expect.poll(texts, patient).toEqual(["a", "34b12"]);
  });

  const lines = Array.from({ length: 120 }, (_, line) => `Line ${line}.`);

  test("PageDown scrolls the note in which one writes, beside the text or developed", async () => {
    const draft = await writer.newDraft(lines.map((text) => [plain, text]));
    const waves = lines.map((_, line) => newParagraph(":general", { content: { t: `Wave ${line}.` } }));
    await writer.edit(draft, ...newNoteOps({ title: { t: "Sea" } }, waves).ops);
    const page = await writer.open(`/drafts/${draft}`);
    await page.getByRole("tab", { name: "Notes" }).click(patient);
    await page.locator("#sidebar-notes .note-row-main").click(patient);
    const scrolled = () =>
      page
        .locator("#page-container, .note-contents")
        .evaluateAll((all) => all.filter(({ scrollTop }) => scrollTop > 0).map(({ className }) => className));
    for (const view of flavour === "plumetta" ? ["Write", "Develop"] : ["Script"]) {
      await button(page, view).click();
      // To click while the note still opens, the driver may scroll it.
      await typeAtEndOf(page, "Wave 0.", "", ".note-contents");
      await press(page, "PageUp");
      await expect.poll(scrolled).toEqual([]);
      await press(page, "PageDown");
      await expect.poll(scrolled).toEqual([expect.stringContaining("note-contents")]);
      await press(page, "PageUp");
      await expect.poll(scrolled).toEqual([]);
    }
  });

  test("in a window that was narrowed on the board, whoever scrolls away and types on is back at the caret", async () => {
    const { page, texts } = await open(...lines);
    await press(page, "Control+Alt+b");
    await page.locator("#board-page").waitFor();
    await page.setViewportSize({ width: 700, height: 900 });
    await typeAtEndOf(page, "Line 0.", "1", "#page-container");
    // By less than a screen at a time: a page that flies past may come to rest near the caret.
    while (await page.locator(".paragraph-text:focus").count()) await page.mouse.wheel(0, 400);
    await press(page, "2");
    await expect.poll(async () => (await texts())[0], patient).toBe("Line 0.12");
  });

  test("paragraphs are moved by keys alone", async () => {
    const { page, texts } = await open("a", "b", "c");
    await press(page, "Control+ArrowDown", "ArrowUp", "Home", "Control+Shift+ArrowDown", "Control+x");
    await press(page, "Control+ArrowUp", "Control+v");
    await expect.poll(async () => (await texts()).join(""), patient).toBe("bca");
  });

  test("stashed paragraphs come back by undo", async () => {
    const { page, texts } = await open("a", "b", "c");
    await press(page, "ArrowDown", "Home", "Control+Shift+ArrowDown");
    await page.getByRole("button", { name: /stash/i }).first().click();
    await expect.poll(async () => (await texts()).join(""), patient).toBe("a");
    await press(page, "Control+z");
    await expect.poll(texts, patient).toEqual(["a", "b", "c"]);
  });

  test("Escape closes a dialog and nothing else", async () => {
    const { page, texts } = await open("a");
    await press(page, "Control+Shift+C");
    await page.getByRole("dialog").waitFor();
    await press(page, "Escape");
    await page.locator(".paragraph-text:focus").waitFor();
    await press(page, "b");
    await expect.poll(texts, patient).toEqual(["ab"]);
  });

  test("saving needs no key, and every character is text", async () => {
    const { page, texts } = await open("x");
    expect(await isTaken(page, "Control+s")).toBe(true);
    await page.getByText(`We save your ${noun} automatically`).waitFor();
    const typed = " nspdjkcqfuNPRJK 1!?/,=§";
    await page.keyboard.type(typed);
    await expect.poll(texts, patient).toEqual([`x${typed}`]);
    expect(await isTaken(page, "Control+Shift+Y")).toBe(false);
  });

  test.runIf(flavour === "kestrane")("two speeches are put side by side and apart again", async () => {
    const speeches = [":character", ":dialogue", ":character", ":dialogue"] as const;
    const { page, paragraphs } = await open(...speeches.map((kind, index) => [kind, `T${index}`] as const));
    const kinds = async () => (await paragraphs()).map(({ kind }) => kind);
    await press(page, "Control+Alt+u");
    await expect.poll(kinds, patient).toEqual([":dual"]);
    await press(page, "Control+Alt+u", "Control+Shift+E");
    await expect.poll(kinds, patient).toEqual(speeches);
    await expect.poll(async () => (await paragraphs())[3]?.format?.align, patient).toBe(":center");
  });

  test.runIf(flavour === "kestrane")(
    "the go-to box leads to a scene, also behind a look at the board, and gives the keyboard back",
    async () => {
      const scenes = Array.from({ length: 90 }, (_, index) => [":scene", `INT. ROOM ${index + 1}`] as const);
      const { page, texts } = await open("Start", ...scenes);
      const box = page.getByLabel("Go to page or scene");
      await press(page, "Control+g");
      await box.waitFor();
      await press(page, "Escape");
      await page.locator(".paragraph-text:focus").waitFor();
      await press(page, "s", "Control+g", "7", "0");
      await press(page, "Shift+Enter");
      const scene = page.locator("#page-container").getByText("INT. ROOM 70");
      const top = async () => (await scene.boundingBox())?.y ?? -1;
      const isInView = (y: number) => y >= 0 && y < 900;
      await expect.poll(top, patient).toSatisfy(isInView);
      await press(page, "Control+Alt+b");
      await page.locator("#board-page").waitFor();
      await press(page, "Control+Alt+b");
      await page.locator("#page-container.is-settled").waitFor();
      await expect.poll(top, patient).toSatisfy(isInView);
      await expect.poll(async () => (await texts()).slice(0, 2), patient).toEqual(["Starts", "INT. ROOM 1"]);
    },
  );

  test("on the desk letters lead to its views and start a script, and the browser keeps its own keys", async () => {
    const page = await writer.open("/desk");
    await page.getByRole("main").waitFor();
    await press(page, "p");
    await page.waitForURL(/projects/);
    await press(page, "s");
    await page.waitForURL(/documents/);
    for (const chord of ["PageDown", "ArrowDown", "Control+1"])
      expect(await isTaken(page, chord)).toBe(false);
    await press(page, "n");
    if (flavour === "kestrane") await page.getByRole("dialog").getByText("New Script").waitFor();
    else await page.waitForURL(/drafts/);
  });
});
