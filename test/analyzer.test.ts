/*
 * The tests compare what the page's analyzer has reported with an analysis made afresh in the test
 * from the same document. The page's messages are recorded by a script that must be installed
 * before the draft is loaded, and are then merged in order into one analysis. The first test
 * follows pages, word counts and links through edits by two writers; the second compares counted
 * lines with the lines that the browser has drawn.
 */
import { mergeResult } from "@client/analyzer/merge-result";
import type { AnalyzerResult } from "@client/analyzer/messages";
import type { DraftAnalysis } from "@client/analyzer/state";
import { decode, equal, keys, lookup } from "@model/data";
import { analyseDocument } from "@model/document/analysis/analyse-document";
import { pageBreaks } from "@model/document/analysis/analysis-readers";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { effectiveFormat } from "@model/document/document-format";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type Paragraph } from "@model/document/paragraph";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { overhearAnalyzer } from "./analyzer-messages";
import { startProduct } from "./browser";
import { patient } from "./gestures";
import { Writer } from "./writer";

/** All that the page's analyzer has said so far. */
async function analysisIn(page: Page): Promise<DraftAnalysis | undefined> {
  let analysis: DraftAnalysis | undefined;
  // Every call replays the whole log from its start, so the result doesn't depend on earlier
  // calls. Where merging yields nothing, the analysis held so far is kept; before the first result
  // it is undefined.
  for (const { text } of await page.evaluate(() => window.analyzerLog.heard)) {
    const [topic, result] = decode(text) as [string, AnalyzerResult];
    if (topic === ":analyzer/result") analysis = mergeResult(analysis, result) ?? analysis;
  }
  return analysis;
}

/**
 * The recording begins with the next load, so the order is fixed: open any page, install the
 * script, then go to the draft. The permissions are for the paste through the clipboard.
 */
async function openOverheard(writer: Writer, draft: string): Promise<Page> {
  const page = await writer.open("/", { permissions: ["clipboard-read", "clipboard-write"] });
  await overhearAnalyzer(page);
  await page.goto(`/drafts/${draft}`);
  return page;
}

const shown = (page: Page, { id }: Paragraph) => page.locator(`[data-paragraph-id="${id}"]`);

/**
 * The view holds the format settings that are laid over the document's own for the fresh analysis.
 * Without them it would count lines and pages under other settings than the page does.
 */
const flavours = [
  { flavour: "kestrane", app: "kestranepro", kind: ":action", view: {} },
  {
    flavour: "plumetta",
    app: "plumetta",
    kind: ":general",
    view: { "no-page-breaks?": true, "editor-info": { font: "Inter", "measure?": true } },
  },
] as const;

test.each(flavours)(
  "$flavour: pages, counts and links follow typing, undo, a long paste and a co-writer",
  async ({ flavour, app, kind, view }) => {
    const text = (t: string) => newParagraph(kind, { content: { t } });
    const product = await startProduct({ flavour });
    const [anna, ben] = [await Writer.signUp(product), await Writer.signUp(product)];
    const lines = Array.from({ length: 30 }, (_, i) => text(`Line ${i + 1}.`));
    const draft = await anna.newDraft(lines);
    await anna.share(draft, ben);
    const page = await openOverheard(anna, draft);

    const secondPageBeginsWith = async (index: number) => {
      // A document is shown without pages.
      if (flavour === "plumetta") return;
      const pageBreak = shown(page, lines[index]!).locator(".page-break:not(.is-first)").first();
      await expect.poll(() => pageBreak.innerText(), patient).toContain("2");
    };
    /** Waits until the service has so much, and the analyzer says of it what a fresh analysis says. */
    const settles = (paragraphs: number, words: number) =>
      expect
        .poll(async () => {
          // The document is fetched again on each poll, so both sides are compared at the latest
          // state. While the page has no analysis yet, its word count is undefined and the poll
          // goes on.
          const state = { document: await anna.document(draft), "env-info": { app } };
          const format = { ...effectiveFormat(state), ...view };
          const cold = mergeAnalysis(null, analyseDocument(state, { app, format }));
          const held = await analysisIn(page);
          return {
            paragraphs: state.document["paragraph-order"].length,
            words: [cold["word-count"], held?.["word-count"]],
            hasSameLines: equal(held?.lines, cold.lines),
            hasSamePages: equal(held && pageBreaks(held), pageBreaks(cold)),
          };
        }, patient)
        .toEqual({ paragraphs, words: [words, words], hasSameLines: true, hasSamePages: true });

    await secondPageBeginsWith(27);
    await shown(page, lines[1]!).click();
    await page.keyboard.press("End");
    // The phrase has 5 words, typed 7 times: 35 on top of the 60 in thirty lines of two words make
    // 95. The paragraph now wraps, which pushes one line more over to the second page.
    await page.keyboard.type(" and so it goes on".repeat(7));
    await secondPageBeginsWith(26);
    await settles(30, 95);

    await page.keyboard.press("ControlOrMeta+z");
    await secondPageBeginsWith(27);
    await settles(30, 60);

    // 500 paragraphs of 4 words: 30 + 500 = 530 paragraphs and 60 + 2000 = 2060 words. One undo
    // must take all of it back.
    const pasted = Array.from({ length: 500 }, (_, i) => `He counts to ${i}.`).join("\n\n");
    await page.evaluate((text) => navigator.clipboard.writeText(text), pasted);
    await page.keyboard.press("ControlOrMeta+v");
    await settles(530, 2060);
    await page.keyboard.press("ControlOrMeta+z");
    await settles(30, 60);
    await secondPageBeginsWith(27);

    const link = newParagraph(":general", {
      content: { t: "@", ms: [{ start: 0, end: 1, marks: { "paragraph-link": lines[0]!.id } }] },
    });
    const note = newParagraph(":document/note", { title: { t: "Ideas" }, "paragraph-order": [] });
    // The commands depend on their order, since the link goes into the children of the note that
    // the one before it inserts.
    await ben.edit(
      draft,
      [
        ":insert-paragraphs-after",
        { paragraphs: [text("One."), text("Two.")], "after-paragraph-id": lines[0]!.id },
      ],
      [":insert-paragraphs-after", { paragraphs: [note], path: [":document", ":notes"] }],
      [":insert-paragraphs-after", { paragraphs: [link], path: childOrder(note.id) }],
    );
    // Two new paragraphs near the top move the break from 27 to 25. They add two words, giving 62;
    // the note's title and its "@" are not counted among them.
    await secondPageBeginsWith(25);
    await settles(32, 62);
    await expect
      .poll(async () => [...keys((await analysisIn(page))?.["notes/refs"])], patient)
      .toEqual([lines[0]!.id]);
  },
  180_000,
);

test("in each font of a document the analyzer counts the lines that the page shows, in any script", async () => {
  const writer = await Writer.signUp(await startProduct({ flavour: "plumetta" }));
  const samples = ["A quick brown fox naps. ", "Съешь ещё этих булок. ", "דג סקרן שט בים "];
  const paragraphs = samples.map((t) => newParagraph(":general", { content: { t: t.repeat(40).trim() } }));
  const page = await openOverheard(writer, await writer.newDraft(paragraphs));
  // Counts the different lower edges of the text's rectangles. One line can yield several
  // rectangles, which share an edge after rounding and so count once.
  const linesOnPage = (paragraph: Paragraph) =>
    shown(page, paragraph).evaluate((element) => {
      const range = document.createRange();
      range.selectNodeContents(document.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode()!);
      return new Set(Array.from(range.getClientRects(), ({ bottom }) => Math.round(bottom))).size;
    });
  const agree = () =>
    expect
      .poll(async () => {
        // The result is the difference per paragraph. A paragraph that the analyzer hasn't
        // reported counts as 0 lines, so it can't pass for agreement.
        const lines = (await analysisIn(page))?.lines;
        const drawn = await Promise.all(paragraphs.map(linesOnPage));
        return paragraphs.map(({ id }, k) => drawn[k]! - (lookup(lines, id)?.length ?? 0));
      }, patient)
      .toEqual(samples.map(() => 0));

  await agree();
  await page.locator("#nav-bar-settings-button").click();
  await page.locator("#settings-fonts button").click();
  await page.getByText("PT Serif").click();
  // The new font must have reached the page first, or the second comparison could succeed on the
  // old one.
  await page.locator(".script-ptserif").first().waitFor();
  await agree();
});
