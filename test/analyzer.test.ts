import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { mergeResult } from "../src/analyzer/merge-result";
import type { AnalyzerResult } from "../src/analyzer/messages";
import type { DraftAnalysis } from "../src/analyzer/state";
import { decode, keys } from "../src/data";
import { analyseDocument } from "../src/document/analyse-document";
import { pageBreaks } from "../src/document/analysis-readers";
import { mergeAnalysis } from "../src/document/merge-analysis";
import { newParagraph } from "../src/document/new-paragraph";
import { childOrder } from "../src/document/paragraph";
import { overhearAnalyzer } from "./analyzer-messages";
import { startProduct } from "./browser";
import { Writer } from "./writer";

const action = (t: string) => newParagraph(":action", { content: { t } });
const patiently = { timeout: 20_000 };

/** All that the page's analyzer has said so far. */
async function analysisIn(page: Page): Promise<DraftAnalysis | undefined> {
  let analysis: DraftAnalysis | undefined;
  for (const { text } of await page.evaluate(() => window.analyzerLog.heard)) {
    const [topic, result] = decode(text) as [string, AnalyzerResult];
    if (topic === ":analyzer/result") analysis = mergeResult(analysis, result) ?? analysis;
  }
  return analysis;
}

test("pages, counts and links follow typing, undo, a long paste and a co-writer", async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const [anna, ben] = [await Writer.signUp(product), await Writer.signUp(product)];
  const lines = Array.from({ length: 30 }, (_, i) => action(`Line ${i + 1}.`));
  const draft = await anna.newDraft(lines);
  await anna.share(draft, ben);
  const page = await anna.open("/", { permissions: ["clipboard-read", "clipboard-write"] });
  await overhearAnalyzer(page);
  await page.goto(`/drafts/${draft}`);

  const paragraph = (index: number) => page.locator(`[data-paragraph-id="${lines[index]!.id}"]`);
  const secondPageBeginsWith = (index: number) =>
    expect
      .poll(() => paragraph(index).locator(".page-break:not(.is-first)").first().innerText(), patiently)
      .toContain("2");
  /** Waits until the analyzer says of the text what a fresh analysis says of the service's. */
  const settles = (hasArrived: (words: number) => boolean) =>
    expect
      .poll(async () => {
        const document = await anna.document(draft);
        const cold = mergeAnalysis(null, analyseDocument({ document }, { app: "kestranepro" }));
        const held = await analysisIn(page);
        const isSame =
          held?.["word-count"] === cold["word-count"] &&
          `${held && pageBreaks(held)}` === `${pageBreaks(cold)}`;
        return isSame && hasArrived(cold["word-count"]!);
      }, patiently)
      .toBe(true);

  await secondPageBeginsWith(27);
  await paragraph(1).click();
  await page.keyboard.press("End");
  await page.keyboard.type(" and so it goes on".repeat(7));
  await secondPageBeginsWith(26);
  await settles((words) => words === 95);

  await expect
    .poll(async () => {
      await page.getByRole("button", { name: "Undo" }).click();
      return paragraph(1).innerText();
    }, patiently)
    .toBe("Line 2.");
  await secondPageBeginsWith(27);
  await settles((words) => words === 60);

  const line = newParagraph(":general", {
    content: { t: "@", ms: [{ start: 0, end: 1, marks: { "paragraph-link": lines[0]!.id } }] },
  });
  const note = newParagraph(":document/note", { title: { t: "Ideas" }, "paragraph-order": [] });
  await ben.edit(
    draft,
    [
      ":insert-paragraphs-after",
      { paragraphs: [action("One."), action("Two.")], "after-paragraph-id": lines[0]!.id },
    ],
    [":insert-paragraphs-after", { paragraphs: [note], path: [":document", ":notes"] }],
    [":insert-paragraphs-after", { paragraphs: [line], path: childOrder(note.id) }],
  );
  await secondPageBeginsWith(25);
  await expect
    .poll(async () => [...keys((await analysisIn(page))?.["notes/refs"])], patiently)
    .toEqual([lines[0]!.id]);

  const pasted = Array.from({ length: 500 }, (_, i) => `He counts to ${i}.`).join("\n\n");
  await page.evaluate((text) => navigator.clipboard.writeText(text), pasted);
  await page.keyboard.press("ControlOrMeta+v");
  await settles((words) => words > 2000);

  const paragraphs = Array.from({ length: 500 }, () => action("She does, too."));
  await ben.edit(draft, [":insert-paragraphs-after", { paragraphs, "after-paragraph-id": lines[0]!.id }]);
  await settles((words) => words > 3500);
}, 120_000);
