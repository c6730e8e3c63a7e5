import { dict, lookup } from "@model/data";
import { effectiveFormat } from "@model/document/document-format";
import { makeDocument, makeScript } from "@model/document/fixtures";
import { paragraphLines } from "@model/document/lines/paragraph-lines";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { openAlone, startProduct } from "./browser";
import { atRest, button, lateCode, patient, press } from "./gestures";
import { installProbe } from "./monkey/probe";
import { type Given, paragraphsOf, Writer } from "./writer";

type Flavour = "kestrane" | "plumetta";

async function write(flavour: Flavour, given: readonly Given[], width = 1440) {
  const writer = await Writer.signUp(await startProduct({ flavour }));
  const draft = await writer.newDraft(given);
  const page = await writer.open(`/drafts/${draft}`, { viewport: { width, height: 900 } });
  await page.locator(".is-settled .paragraph [contenteditable=true]").first().waitFor();
  await page.evaluate(() => document.fonts.ready);
  return { writer, draft, page };
}

/** Generated paragraphs without what refers to things that a new draft lacks. */
function generated(flavour: Flavour, length: Parameters<typeof makeScript>[0]) {
  const made = (flavour === "kestrane" ? makeScript : makeDocument)(length);
  const paragraphs = paragraphsOf(made.document)
    .filter(({ kind, content }) => kind !== ":image" && !content?.ms?.some(({ marks }) => marks.footnote))
    .map(({ "beat-id": _, ...paragraph }): Paragraph => paragraph);
  return { made, paragraphs };
}

const verse = (length: number) =>
  Array.from({ length }, () =>
    newParagraph(":quote", { content: { t: "High water, high water," }, format: { top: 0 } }),
  );

const scrollTo = (page: Page, top: number) =>
  page.evaluate(async (to) => {
    document.getElementById("page-container")!.scrollTop = to;
    for (let frames = 0; frames < 2; frames++) await new Promise(requestAnimationFrame);
  }, top);

/** The drawn paragraphs with their lines as the browser broke them, and the places of their texts on the sheet. */
const drawn = (page: Page) =>
  page.evaluate(() => {
    const sheet = document.getElementById("page-text-area")!.getBoundingClientRect();
    return Array.from(document.querySelectorAll<HTMLElement>(".page .paragraph"), (paragraph) => {
      const lines: string[] = [];
      let bottom = Number.NEGATIVE_INFINITY;
      const texts = document.createTreeWalker(
        paragraph.querySelector(".paragraph-text")!,
        NodeFilter.SHOW_TEXT,
      );
      for (let node = texts.nextNode() as Text | null; node; node = texts.nextNode() as Text | null) {
        if (node.parentElement!.closest(".page-break")) continue;
        for (let index = 0; index < node.length; index++) {
          const range = new Range();
          range.setStart(node, index);
          range.setEnd(node, index + 1);
          const box = [...range.getClientRects()].at(-1);
          if (box && box.bottom > bottom + 5) {
            lines.push("");
            bottom = box.bottom;
          }
          lines[lines.length - 1] += node.data[index]!;
        }
      }
      const isSplit = paragraph.querySelector(".paragraph-text .page-break") !== null;
      const top = paragraph.querySelector(".paragraph-text")!.getBoundingClientRect().top - sheet.top;
      return { id: paragraph.dataset["paragraphId"]!, lines, isSplit, top };
    });
  });

test.each([
  ["kestrane", 1440],
  ["plumetta", 1440],
  ["kestrane", 390],
] as const)(
  "%s at %i px: lines break where the model's do, and no paragraph moves when the window does",
  async (flavour, width) => {
    const { made, paragraphs: prose } = generated(flavour, { pages: 14 });
    const paragraphs = flavour === "plumetta" ? [...verse(90), ...prose] : prose;
    const byId = new Map(paragraphs.map((paragraph) => [paragraph.id, paragraph]));
    const { page } = await write(flavour, paragraphs, width);
    const editorInfo = { font: "Inter", "measure?": flavour === "plumetta" };
    const format = { ...effectiveFormat(made), "editor-info": editorInfo };
    const tops = new Map<string, number>();
    for (let top = 0; !tops.has(paragraphs.at(-1)!.id); top += 780) {
      await scrollTo(page, top);
      for (const { id, lines, isSplit, top: place } of await drawn(page)) {
        const paragraph = byId.get(id)!;
        // On a phone only the heights tell that the shorter lines agree.
        if (width > 390 && paragraph.kind !== ":dual" && !isSplit)
          expect(lines).toEqual(paragraphLines(paragraph, format));
        expect(Math.abs(place - (tops.get(id) ?? place))).toBeLessThan(2);
        tops.set(id, place);
      }
    }
    expect(tops.size).toBe(paragraphs.length);
  },
);

const sentence = "The tide comes in over the old road. ";
const speech = "I counted the posts twice, you know. ".repeat(12).trim();
const marked = {
  t: "Bold, slanted and plain words in the office, with “quotes” that run on to a second line of text.",
  ms: [
    { start: 0, end: 4, marks: { b: true } },
    { start: 6, end: 13, marks: { i: true, u: true } },
  ],
} as const;

const samples: Record<Flavour, readonly Given[]> = {
  kestrane: [
    [":scene", "Int. tide house - night"],
    newParagraph(":action", { content: marked }),
    newParagraph(":dual", {
      character: { t: "Nora" },
      content: { t: "Nobody told me that the road goes under." },
      "right-character": { t: "Ivo" },
      "right-content": { t: "Twice a day." },
    }),
    [":transition", "Cut to the sea:"],
    [":action", sentence.repeat(55).trim()],
    [":character", "Nora"],
    [":parens", "(catching her breath at the door)"],
    [":dialogue", speech],
  ],
  plumetta: [
    [":title", "What the River Kept"],
    newParagraph(":general", { content: marked }),
    [":heading-2", "Three ways to lose a river"],
    [":list", sentence.repeat(3)],
    [":list-numbered", "First"],
    [":list-check", "Done"],
    [":quote", sentence.repeat(3)],
  ],
};

test.each(["kestrane", "plumetta"] as const)(
  "%s: the editor takes a text's place without moving a pixel",
  async (flavour) => {
    const { page } = await write(flavour, samples[flavour]);
    await page.setViewportSize({ width: 1440, height: 1800 });
    await page.addStyleTag({
      content: "[role=listbox], [role=toolbar], .element-icon { visibility: hidden }",
    });
    await page.locator(".page-spacer").last().click();
    await page.locator("[contenteditable=true]").waitFor({ state: "detached" });
    await page.evaluate(() => document.fonts.ready);
    for (const paragraph of await page.locator(".page .paragraph").all()) {
      const still = await paragraph.screenshot();
      await paragraph
        .locator(".paragraph-text")
        .first()
        .click({ position: { x: 3, y: 3 } });
      await paragraph.locator("[contenteditable=true]").first().waitFor();
      expect((await paragraph.screenshot()).equals(still), await paragraph.innerText()).toBe(true);
    }
  },
);

test("a speech that runs over a page is marked on both, and typing after the break lands after it", async () => {
  const { page, writer, draft } = await write("kestrane", samples.kestrane);
  const seam = page.locator('[data-kind=":dialogue"] .page-break');
  await expect.poll(() => seam.innerText()).toMatch(/\(MORE\)\s+2\.\s+NORA \(CONT'D\)/);
  await seam.scrollIntoViewIfNeeded();
  const { y, height } = (await seam.boundingBox())!;
  const { x } = (await page.locator('[data-kind=":dialogue"] .paragraph-text').boundingBox())!;
  await page.mouse.click(x + 1, y + height + 5);
  await page.keyboard.type("Well, ");
  await expect.poll(async () => (await writer.texts(draft)).at(-1)?.[1]).toMatch(/know\. Well, I counted/);
});

test("a Hebrew speaker stands over the speech, whose page break spans the sheet", async () => {
  const { page } = await write("kestrane", [
    [":character", "שרה"],
    [":dialogue", "מה שלומך? ".repeat(250)],
  ]);
  const place = async (selector: string) => {
    const { x, width } = (await page.locator(selector).first().boundingBox())!;
    return [Math.round(x), Math.round(x + width)] as const;
  };
  await page.locator('[data-kind=":dialogue"] .page-break').first().waitFor();
  const [left, right] = await place('[data-kind=":dialogue"] .paragraph-text');
  const [, begin] = await place('[data-kind=":character"] .paragraph-text');
  expect([begin > left, begin < right]).toEqual([true, true]);
  expect(await place('[data-kind=":dialogue"] .page-break')).toEqual(await place(".page"));
});

test("a key press draws no paragraph but its own", async () => {
  const { page } = await write("kestrane", generated("kestrane", { pages: 4 }).paragraphs);
  const edited = page.locator('[data-kind=":dialogue"]').first();
  await edited.locator(".paragraph-text").click();
  await edited.locator("[contenteditable=true]").waitFor();
  await lateCode(page);
  await page.keyboard.press("End");
  // React hangs the properties of each drawing on the element, new ones every time.
  const drawings = () =>
    page.evaluateHandle(() =>
      Array.from(document.querySelectorAll(".page .paragraph"), (element) => ({
        id: element.id,
        props: Object.entries(element).find(([key]) => key.startsWith("__reactProps"))![1] as unknown,
      })),
    );
  const before = await drawings();
  await page.keyboard.type("!");
  await page.getByLabel("Undo").and(page.locator(":enabled")).waitFor();
  const redrawn = await before.evaluate(
    (old, now) => now.filter(({ props }, index) => props !== old[index]?.props).map(({ id }) => id),
    await drawings(),
  );
  expect(redrawn).toEqual([await edited.getAttribute("id")]);
});

const rain = (length: number) =>
  Array.from({ length }, () => newParagraph(":general", { content: { t: "Rain." } }));

test("a long document draws only what is around the view; text that comes in above doesn't move the caret's line", async () => {
  const { paragraphs } = generated("plumetta", { paragraphs: 3000 });
  const last = newParagraph(":general", { content: { t: "The end" } });
  const { page, writer, draft } = await write("plumetta", [...paragraphs, last, ...rain(30)]);
  await scrollTo(page, 1e9);
  const end = page.locator(`#p${last.id} .paragraph-text`);
  await end.evaluate((text) => text.scrollIntoView({ block: "center" }));
  await end.click();
  await page.keyboard.type(" is");
  expect(await page.locator(".paragraph").count()).toBeLessThan(200);

  const height = () => page.locator("#page-text-area").evaluate((area) => area.clientHeight);
  const [heightBefore, placeBefore] = [await height(), (await end.boundingBox())!.y];
  await writer.edit(draft, [
    ":insert-paragraphs-after",
    { paragraphs: rain(300), "after-paragraph-id": paragraphs[0]!.id },
  ]);
  await expect.poll(height).toBeGreaterThan(heightBefore);
  await page.keyboard.type(" near.");
  await expect.poll(() => end.innerText()).toBe("The end is near.");
  await expect.poll(async () => Math.abs((await end.boundingBox())!.y - placeBefore)).toBeLessThan(3);
});

test("the caret's line stays in its place when a co-writer moves a scene above it, there and back", async () => {
  const { paragraphs } = generated("kestrane", { pages: 20 });
  const { writer, draft, page } = await write("kestrane", paragraphs);
  await scrollTo(page, 9000);
  // It is in view, and so many are drawn only once the page rests.
  await page.locator(".page .paragraph-text").nth(35).click();
  const line = page.locator("[contenteditable=true]:focus");
  const topOfLine = () => line.evaluate((element) => element.getBoundingClientRect().top);
  const top = await topOfLine();
  const drawnId = (index: number) =>
    page.locator(".page .paragraph").nth(index).getAttribute("data-paragraph-id");
  // Among them is the first paragraph that is drawn.
  const lastId = await drawnId(20);
  const end = paragraphs.findIndex(({ id }) => id === lastId);
  const moved = paragraphs.slice(end - 40, end).map(({ id }) => id);
  const [above, last] = [paragraphs[end - 41]!.id, paragraphs.at(-1)!.id];
  for (const [from, to] of [
    [above, last],
    [last, above],
  ]) {
    await writer.edit(draft, [
      ":paragraphs/move",
      { "paragraph-ids": moved, "from-id": from!, "to-id": to! },
    ]);
    const state = to === last ? "detached" : "attached";
    await page.locator(`#p${moved.at(-1)}`).waitFor({ state });
    await expect.poll(async () => Math.abs((await topOfLine()) - top)).toBeLessThan(5);
  }
});

test("the caret's line stays in its place while a co-writer fills the page above it", async () => {
  const scenes = Array.from({ length: 5 }, (_, scene): Given[] => [
    [":scene", `INT. ROOM ${scene} - DAY`],
    [":action", `Rain in room ${scene}.`],
  ]).flat();
  const { writer, draft, page } = await write("kestrane", scenes);
  const path = [":format", ":elements", ":scene", ":page-break?"];
  await writer.edit(draft, [":set-fields", { to: dict([[path, true]]) }]);
  await page.locator(".page-break:not(.is-first, .is-last)").nth(3).waitFor({ state: "attached" });
  await page.locator(".page .paragraph-text", { hasText: "Rain in room 3" }).click();
  const line = page.locator("[contenteditable=true]:focus");
  const topOfLine = () => line.evaluate((element) => element.getBoundingClientRect().top);
  const top = await topOfLine();
  const above = paragraphsOf(await writer.document(draft))[5]!.id;
  for (let count = 1; count <= 3; count++) {
    const paragraph = newParagraph(":action", { content: { t: "It goes on." } });
    const place = { paragraphs: [paragraph], "after-paragraph-id": above };
    await writer.edit(draft, [":insert-paragraphs-after", place]);
    await page.locator(`#p${paragraph.id}`).waitFor({ state: "attached" });
    await expect.poll(async () => Math.abs((await topOfLine()) - top)).toBeLessThan(5);
  }
});

test("the text stays in its place when headers and footers go", async () => {
  const line = newParagraph(":action", { content: { t: "Low water." } });
  const { page } = await write("kestrane", [...rain(40), line, ...rain(60)]);
  const text = page.locator(`#p${line.id} .paragraph-text`);
  await text.evaluate((box) => box.scrollIntoView({ block: "center" }));
  const place = async () => (await text.boundingBox())!.y;
  const before = await place();
  await button(page, "Settings").click();
  await page.getByRole("switch", { name: "Headers and footers" }).click();
  await page.locator("main.is-condensed").waitFor();
  await expect.poll(async () => Math.abs((await place()) - before)).toBeLessThan(3);
});

test("whoever reads far down a script stays there while they zoom", async () => {
  const { page } = await write("kestrane", rain(1500));
  await scrollTo(page, 25_000);
  await page.waitForTimeout(500); // They read.
  const id = await page.evaluate(() => {
    const text = document.elementFromPoint(700, 450)?.closest<HTMLElement>(".paragraph");
    return text?.dataset["paragraphId"];
  });
  await press(page, "Control+=");
  await page.waitForTimeout(200); // The page hasn't settled yet.
  await press(page, "Control+=");
  await page.locator("main.is-settled").waitFor();
  const place = async () => (await page.locator(`#p${id}`).boundingBox())!.y;
  expect(Math.abs((await atRest(page, place)) - 450)).toBeLessThan(200);
});

test("the caret's line stays in its place when the window or the format gives the text another height", async () => {
  const lines = Array.from({ length: 800 }, () => newParagraph(":action", { content: { t: "Rain." } }));
  const { page, writer, draft } = await write("kestrane", lines);
  await scrollTo(page, 12_000);
  const line = page.locator(`#p${lines[300]!.id} .paragraph-text`);
  await line.click();
  const place = async () => (await line.boundingBox())!.y;
  const height = () => page.locator("#page-text-area").evaluate((area) => area.clientHeight);

  const [inWide, heightOfWide] = [await place(), await height()];
  await page.setViewportSize({ width: 700, height: 900 });
  await expect.poll(height).not.toBe(heightOfWide);
  await expect.poll(async () => Math.abs((await place()) - inWide)).toBeLessThan(100);
  await page.keyboard.type("x");
  await expect.poll(() => line.innerText()).toContain("x");

  await page.setViewportSize({ width: 1440, height: 900 });
  await expect.poll(height).toBe(heightOfWide);
  await press(page, "Control+k");
  const before = await place();
  const path = [":format", ":elements", ":action", ":page-break?"];
  await writer.edit(draft, [":set-fields", { to: dict([[path, true]]) }]);
  await expect.poll(height).toBeGreaterThan(2 * heightOfWide);
  await expect.poll(async () => Math.abs((await place()) - before)).toBeLessThan(100);
});

test("a writer who has scrolled far from the caret is taken back by the next key, which counts", async () => {
  const { page, writer, draft } = await write("plumetta", [[":general", "Start"], ...rain(1000)]);
  await page.locator(".paragraph-text", { hasText: "Start" }).click();
  await page.keyboard.press("End");
  const scrollAway = () =>
    expect
      .poll(async () => {
        await scrollTo(page, 10_000);
        return page.locator(".paragraph-text:focus").count();
      })
      .toBe(0);
  for (const keys of [" here", "\nNext"]) {
    await scrollAway();
    await page.keyboard.type(keys);
  }
  const texts = async () => (await writer.texts(draft)).map(([, text]) => text);
  await expect.poll(async () => (await texts()).slice(0, 3)).toEqual(["Start here", "Next", "Rain."]);
  await expect.poll(() => page.locator("#page-container").evaluate((box) => box.scrollTop)).toBeLessThan(900);
  await scrollAway();
  await press(page, "Control+End");
  await page.keyboard.type(" The end");
  await expect.poll(async () => (await texts()).at(-1)).toBe("Rain. The end");
});

test.each(["kestrane", "plumetta"] as const)(
  "%s: every frame of a drag through 120 pages shows text, and the page stays where it is let go",
  async (flavour) => {
    const { page } = await write(flavour, generated(flavour, { pages: 120 }).paragraphs);
    const container = page.locator("#page-container");
    await expect.poll(() => container.evaluate((box) => box.scrollHeight)).toBeGreaterThan(60_000);
    const { gaps, resting } = await container.evaluate(async (box) => {
      const view = box.getBoundingClientRect();
      const drawn = () => [...box.querySelectorAll(".paragraph")];
      const gaps: number[] = [];
      for (const step of [1, 2, 3, 5, 8, 13, 19, 17, 11, 7, 4]) {
        box.scrollTop = (step / 20) * (box.scrollHeight - box.clientHeight);
        await new Promise(requestAnimationFrame);
        const boxes = drawn().map((paragraph) => paragraph.getBoundingClientRect());
        if (boxes[0]!.top > view.top || boxes.at(-1)!.bottom < view.bottom) gaps.push(step);
      }
      const shown = drawn().find((paragraph) => paragraph.getBoundingClientRect().top > view.top)!;
      return { gaps, resting: { id: shown.id, y: shown.getBoundingClientRect().top } };
    });
    expect(gaps).toEqual([]);
    // At rest there is text above the view as well, ready for the wheel.
    await expect
      .poll(async () => (await page.locator(".paragraph").first().boundingBox())!.y)
      .toBeLessThan(-1000);
    expect(Math.abs((await page.locator(`#${resting.id}`).boundingBox())!.y - resting.y)).toBeLessThan(2);
  },
);

test("the menu of a paragraph changes it, and the caret comes back", async () => {
  const { page, writer, draft } = await write("kestrane", [
    [":action", "Rain."],
    [":action", "Nora"],
    [":dialogue", "Late again."],
  ]);
  const choose = async (...labels: readonly string[]) => {
    for (const label of labels) await page.getByTitle(label, { exact: true }).click();
  };
  const second = page.locator(".page .paragraph").nth(1);
  await second.click({ button: "right" });
  await choose("Change element", "Character");
  await second.and(page.locator('[data-kind=":character"]')).click({ button: "right" });
  await choose("Do not autocomplete");
  await second.click({ button: "right" });
  await page.getByTitle("Autocomplete again").waitFor();
  await choose("Make dual");
  await expect
    .poll(async () => (await writer.texts(draft)).map(([kind]) => kind))
    .toEqual([":action", ":dual"]);

  await page.getByText("Rain.").click();
  await page.getByLabel("Element menu").click();
  await choose("Formatting", "Alignment", "Center");
  await page.locator(".tc [contenteditable=true]:focus").waitFor();
  await page.keyboard.type(" Wind");
  await page.getByLabel("Element menu").click();
  await page.getByRole("menu").waitFor();
  await page.keyboard.type(".");
  await page.getByRole("menu").waitFor({ state: "detached" });
  await expect
    .poll(async () => paragraphsOf(await writer.document(draft))[0])
    .toMatchObject({ content: { t: "Rain. Wind." }, format: { align: ":center" } });
});

test("locked pages keep their numbers in headers and footers, and a scene that runs on is marked", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const draft = await writer.newDraft(
    [
      newParagraph(":scene", {
        content: { t: "Int. hall" },
        "scene-number": { base: 7 },
        "locked-page": { base: 0 },
      }),
      [":action", sentence.repeat(100).trim()],
      newParagraph(":action", { content: { t: "Later." }, "locked-page": { base: 1 } }),
    ],
    [[[":production", ":page-lock-level"], 1]],
  );
  await writer.setScriptInfo(draft, [
    [[":page", ":show-continued?"], true],
    [[":page", ":footer", ":center", ":t"], "End of {{ pg }}"],
  ]);
  const page = await writer.open(`/drafts/${draft}`);
  const seams = async () =>
    (await page.locator(".page-break").allInnerTexts()).map((each) => each.replace(/\s+/g, " ").trim());
  await expect
    .poll(seams)
    .toEqual(["1.", "(CONTINUED) 1A. 7 CONTINUED:", "(CONTINUED) End of 1A. 2. 7 CONTINUED:", "End of 2."]);
  expect(await page.locator(".page-lock").count()).toBe(2);
});

const picture = (page: Page) =>
  page.evaluateHandle(async () => {
    const canvas = new OffscreenCanvas(300, 120);
    canvas.getContext("2d")!.fillRect(20, 20, 260, 80);
    const data = new DataTransfer();
    // As from a web page.
    data.setData("text/uri-list", "https://pictures.example/still.png");
    data.items.add(new File([await canvas.convertToBlob()], "still.png", { type: "image/png" }));
    return data;
  });

const widthOf = (image: HTMLImageElement) => image.naturalWidth;

test("a picture dropped on a paragraph goes in after it; one whose upload failed can be replaced", async () => {
  const failed = newParagraph(":image", { "source-url": "https://pictures.example/gone.png" });
  const { page, writer, draft } = await write("plumetta", [
    [":general", "Above"],
    failed,
    [":general", "Below"],
  ]);
  const dataTransfer = await picture(page);
  await dataTransfer.evaluate((data) => void data.items.add(new File([""], "b.png", { type: "image/png" })));
  await page.getByText("Above").dispatchEvent("dragover", { dataTransfer });
  await page.getByText("Drop an image here").dispatchEvent("drop", { dataTransfer });
  await page.getByText('Not imported: "b.png".').waitFor();
  await expect
    .poll(() => page.locator(".paragraph:nth-child(2 of .paragraph) img").evaluate(widthOf))
    .toBe(300);

  await page.getByText("Click here to try again").click();
  await page.getByText("Error uploading image.").waitFor();
  const chosen = page.waitForEvent("filechooser");
  await page.getByText("Click here to choose an image").click();
  const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 200, height: 40 } });
  await (await chosen).setFiles({ name: "bar.png", mimeType: "image/png", buffer });
  await expect.poll(() => page.locator(`#p${failed.id} img`).evaluate(widthOf)).toBe(200);
  await expect
    .poll(async () => lookup((await writer.document(draft)).paragraphs, failed.id)?.["dims-px"])
    .toEqual([200, 40]);
});

test("outside the page paragraphs keep their format, and citations name their source", async () => {
  const page = await openAlone("test/pages/blocks.tsx");
  await page.locator(".citation").first().waitFor();
  expect(await page.locator(".citation-source").allInnerTexts()).toEqual([
    "(Reed, 1999) pp. 4-6",
    "Field diary",
  ]);
  expect(await page.locator("#pchanged .changemark-del").textContent()).toBe("old ");
  await page.getByRole("checkbox").click();
  await page.locator("#ptask .paragraph-done").waitFor();
  await page.locator("#pcited .citation").click();
  await page.locator("#pcited .is-selected").waitFor();
  await page.locator("#pcited").getByLabel("Remove citation").click();
  await page.locator("#pcited").waitFor({ state: "detached" });
});

test("the title page keeps what is written on it", async () => {
  const { page } = await write("kestrane", [[":action", "Rain."]]);
  await page.getByPlaceholder("Untitled").fill("Low Water");
  await page.getByLabel("Open title page").click();
  await page.getByPlaceholder("Untitled").focus();
  await press(page, "Tab", "Tab", "Tab");
  await page.keyboard.type("Ines Ortiz");
  // It looks like the empty lines around it.
  await page.getByPlaceholder("Written by").click();
  await page.keyboard.type("Story by");
  const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 64, height: 64 } });
  await page.locator(".title-image input").setInputFiles({ name: "mark.png", mimeType: "image/png", buffer });
  await page.locator(".title-image img").waitFor();
  await page.getByRole("button", { name: "Based on..." }).click();
  await page.keyboard.type("The novel !");
  await page.keyboard.press("ArrowLeft");
  await page.getByRole("button", { name: "Script title" }).click();
  await page.keyboard.type(", part 1");
  const saved = page.waitForResponse((answer) => answer.request().postData()?.includes("part 1") ?? false);
  await page.keyboard.press("Escape");
  await saved;

  await page.reload();
  await page.getByLabel("Open title page").click();
  await page.locator("[contenteditable=true]").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "The novel Low Water, part 1!" }).waitFor();
  expect(await page.getByPlaceholder("Author").inputValue()).toBe("Ines Ortiz");
  expect(await page.getByPlaceholder("Written by").inputValue()).toBe("Story by");
  await expect.poll(() => page.locator(".title-image img").evaluate(widthOf)).toBe(64);

  // Nobody leaves the field before the page goes.
  await page.getByPlaceholder("Subtitle").click();
  await page.keyboard.type("A river");
  await page.reload();
  await page.getByLabel("Open title page").click();
  await expect.poll(() => page.getByPlaceholder("Subtitle").inputValue()).toBe("A river");

  // Nor do the buttons that lead to another view or to the desk take the keyboard.
  for (const [name, address, typed] of [
    ["Beats", /view=board/, " Rey"],
    ["Go to Desk", /desk/, " Lund"],
  ] as const) {
    await page.getByPlaceholder("Author").click();
    await page.keyboard.press("End");
    await page.keyboard.type(typed);
    await page.getByRole("button", { name, exact: true }).click();
    await page.waitForURL(address);
    await page.goBack();
  }
  await page.getByLabel("Open title page").click();
  await expect.poll(() => page.getByPlaceholder("Author").inputValue()).toBe("Ines Ortiz Rey Lund");
});

test("what two write into one field of the title page both stands", async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const [ada, bob] = await Promise.all([Writer.signUp(product), Writer.signUp(product)]);
  const draft = await ada.newDraft([[":action", "Sea"]]);
  const { "script-id": script } = await ada.client.ask([":draft-infos", draft]);
  await ada.share({ "script-id": script }, bob);
  const pages = await Promise.all([ada, bob].map((writer) => writer.open(`/drafts/${draft}`)));
  const fields = pages.map((page) => page.getByPlaceholder("Subtitle"));
  for (const [k, page] of pages.entries()) {
    await page.getByLabel("Open title page").click(patient);
    await fields[k]!.click(patient);
    await page.keyboard.type(["A river", "Low tide"][k]!);
  }
  for (const page of pages) await press(page, "Tab");
  for (const field of fields) await expect.poll(() => field.inputValue(), patient).toBe("A river Low tide");

  // Who has only pressed into a field stays at the letters there.
  const [author, others] = pages.map((page) => page.getByPlaceholder("Author")) as [Locator, Locator];
  await others.fill("Ines");
  await press(pages[1]!, "Tab");
  await expect.poll(() => author.inputValue(), patient).toBe("Ines");
  await author.click();
  await press(pages[0]!, "End");
  await others.fill("By Ines");
  await press(pages[1]!, "Tab");
  await expect.poll(() => author.inputValue(), patient).toBe("By Ines");
  await pages[0]!.keyboard.type(" Ortiz");
  await expect.poll(() => author.inputValue()).toBe("By Ines Ortiz");

  // A box is a template, and what stands there already is edited at both ends.
  const box = (page: Page) => page.getByRole("button", { name: /novel|Based on/ });
  await box(pages[0]!).click(patient);
  await pages[0]!.keyboard.type("The novel");
  await press(pages[0]!, "Escape");
  await pages[1]!.getByRole("button", { name: "The novel" }).waitFor(patient);
  for (const page of pages) await box(page).click(patient);
  await pages[0]!.keyboard.type(" by Ines");
  await press(pages[1]!, "Home");
  await pages[1]!.keyboard.type("After ");
  for (const page of pages) await press(page, "Escape");
  for (const page of pages)
    await page.getByRole("button", { name: "After The novel by Ines" }).waitFor(patient);
});

/** Runs in the page, whose draft is too far behind to catch up, or has an edit that fits nowhere. */
function loadAnew(becomesCopy: boolean): void {
  const system = window.probe.system!;
  const { topic, outbox, document } = system[":app-state"].value;
  const edit = { "paragraph-id": document!["paragraph-order"][0]!, change: [{ p: 5, i: " Fog." }] };
  const missed = { topic, opss: [], "base-id": outbox!["base-id"], "far-behind?": true };
  // Safe: as an editor and the service send them.
  if (becomesCopy) system.dispatch([":change-content", edit] as never);
  system.dispatch([becomesCopy ? ":backend/request-fork" : ":backend/remote-ops", missed] as never);
}

test.each(["is loaded anew", "becomes a copy"])(
  "what is being typed on the title page stays there when the draft %s",
  async (change) => {
    const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
    const page = await writer.open("/img/logo.svg");
    await page.addInitScript(installProbe);
    await page.goto(`/drafts/${await writer.newDraft([[":action", "Rain."]])}`);
    await page.getByPlaceholder("Untitled").fill("Low Water");
    await page.getByLabel("Open title page").click();
    await page.getByPlaceholder("Subtitle").click();
    await page.keyboard.type("A river");
    await page.evaluate(loadAnew, change.includes("copy"));
    await page.keyboard.type(" runs", { delay: 300 });
    await page.getByPlaceholder("Subtitle").waitFor({ state: "detached" });
    await page.getByText(/“.*uns”/).waitFor();
    await page.getByLabel("Open title page").click();
    await expect.poll(() => page.getByPlaceholder("Subtitle").inputValue()).toBe("A river");
    await page.getByText(change.includes("copy") ? "Rain. Fog." : "Rain.", { exact: true }).waitFor();
  },
);

test("words for a line that has gone when the draft is loaded anew come back to their writer, and into no other line", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const draft = await writer.newDraft([
    [":action", "Rain."],
    [":action", "Fog."],
  ]);
  const page = await writer.open("/img/logo.svg");
  let isDeaf = false;
  await page.routeWebSocket(/socket/, (socket) => {
    const service = socket.connectToServer();
    service.onMessage((frame) => isDeaf || socket.send(frame));
  });
  await page.addInitScript(installProbe);
  await page.goto(`/drafts/${draft}`);
  await page.locator("#page-container").getByText("Fog.").click();
  await page.locator("[contenteditable=true]:focus", { hasText: "Fog." }).waitFor();
  const [rain, fog] = paragraphsOf(await writer.document(draft));
  isDeaf = true;
  await writer.edit(draft, [
    ":remove-paragraphs-after",
    { paragraphs: [fog!], "after-paragraph-id": rain!.id },
  ]);
  isDeaf = false;
  await page.evaluate(loadAnew, false);
  await page.keyboard.type(" It lifts.", { delay: 60 });
  await page.getByText("“It lifts.”").waitFor();
  expect(await writer.texts(draft)).toEqual([[":action", "Rain."]]);
});

test("words for a draft that takes long to open wait for its text", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "kestrane" }));
  const draft = await writer.newDraft([[":action", "Rain."]]);
  const page = await writer.open("/img/logo.svg");
  await page.addInitScript(installProbe);
  let late = Promise.resolve();
  await page.routeWebSocket(/socket/, (socket) => {
    const service = socket.connectToServer();
    service.onMessage((frame) => void late.then(() => socket.send(frame)));
  });
  await page.goto(`/drafts/${draft}`);
  const line = page.locator("#page-container [data-text-of]", { hasText: "Rain." });
  await line.click();
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.keyboard.press("End");
  late = new Promise((resolve) => setTimeout(resolve, 7000));
  // Too fresh to be kept with the draft, which the service has to send once more.
  await page.keyboard.type(" Fog");
  await page.getByRole("button", { name: "Go to Desk" }).click();
  await page.waitForURL("**/desk");
  await page.goBack();
  await page.keyboard.type(" lifts.", { delay: 60 });
  await line.getByText("Rain. Fog lifts.").waitFor();

  for (const [becomesCopy, whole] of [
    [false, "Rain. Fog lifts. Sun."],
    [true, "Rain. Fog. Fog lifts. Sun. Sun."],
  ] as const) {
    late = new Promise((resolve) => setTimeout(resolve, 7000));
    await page.evaluate(loadAnew, becomesCopy);
    await page.keyboard.type(" Sun.", { delay: 60 });
    await line.getByText(whole).waitFor();
  }

  await page.getByRole("button", { name: "Go to Desk" }).click();
  await page.getByRole("button", { name: "New script" }).first().click();
  await page.getByLabel("Title", { exact: true }).fill("The Lamp");
  late = new Promise((resolve) => setTimeout(resolve, 7000));
  await page.keyboard.press("Enter");
  await page.keyboard.type("A lamp burns.", { delay: 60 });
  await page.locator("#page-container").getByText("A lamp burns.").waitFor();
});
