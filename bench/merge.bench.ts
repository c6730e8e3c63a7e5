/*
 * Times the way through a merge of two long drafts, from making the copy to leaving the merge. The
 * client prepares both sides: it adds notes, forks the draft and then edits each side apart. The
 * page then goes through the merge, where each click needs the state that the one before it left,
 * so the steps can't be reordered. Clicks outside `timed` prepare the next figure and aren't
 * measured.
 */
import { makeScript } from "@model/document/fixtures";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder } from "@model/document/paragraph";
import type { DocumentOperation } from "@model/operations/types";
import { thenOf } from "@service/test-client";
import { paragraphsOf, Writer } from "../test/writer";
import { withProduct } from "./browser";
import { report } from "./measure";

const paragraphs = paragraphsOf(makeScript({ paragraphs: 2500 }).document);

/** Every fifth paragraph; a tenth of them are the same on both sides. */
const changes = (side: number, i: string): DocumentOperation[] =>
  paragraphs
    .filter((_, k) => k % 5 === (k % 50 < 5 ? 0 : side))
    .map(({ id }) => [":change-content", { "paragraph-id": id, change: [{ p: 0, i }] }]);

/**
 * A hundred notes of ten lines each. The note has to go in before its lines, because their path
 * leads into the order of that note.
 */
const notes = Array.from({ length: 100 }).flatMap((): DocumentOperation[] => {
  const note = newParagraph(":document/note", { title: { t: "Note" }, "paragraph-order": [] });
  const lines = Array.from({ length: 10 }, () => newParagraph(":general", { content: { t: "A thought." } }));
  return [
    [":insert-paragraphs-after", { path: [":document", ":notes"], paragraphs: [note] }],
    [":insert-paragraphs-after", { path: childOrder(note.id), paragraphs: lines }],
  ];
});

await withProduct("kestrane", async (product) => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft(paragraphs);
  // The notes go in before the fork, so they belong to what both sides have in common.
  await writer.edit(draft, ...notes);
  const asked = performance.now();
  const copy = String(thenOf(await writer.client.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"]);
  report("making a copy", [performance.now() - asked]);
  // Of the first 50 paragraphs, main changes 0, 6, 11 and so on to 46, and the copy 0, 7, 12 and
  // so on to 47. Number 0 gets different words at the same place on both sides. Over 2,500
  // paragraphs that is 500 changes a side, 50 of them in shared paragraphs.
  await writer.edit(draft, ...changes(1, "main "));
  await writer.edit(copy, ...changes(2, "copy "));

  const page = await writer.open(`/drafts/${copy}`);
  // Without `exact`, "Merge" would match "Merge into Main" as well.
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  /** From the click to the first frame that has the selector, as the page itself measures it. */
  async function timed(name: string, target: ReturnType<typeof button>, selector: string): Promise<void> {
    const time = await target.evaluate(async (element: HTMLElement, awaited) => {
      const start = performance.now();
      element.click();
      // At least one frame passes before the first look, so a selector that is there at once still
      // counts with its frame.
      do await new Promise(requestAnimationFrame);
      while (!document.querySelector(awaited));
      return performance.now() - start;
    }, selector);
    report(name, [time]);
  }
  await page.locator(".page-container.is-settled").waitFor();
  await timed("Merge to the first hunk", button("Merge"), ".hunk-row");
  await page.waitForTimeout(2000);
  // This opens the menu of the first open decision; the time below begins with the choice in it.
  await page.locator(".hunk-row .decision-button.is-open").first().click();
  await timed("a decision", page.getByRole("menuitem", { name: "Accept" }), ".hunk-row.is-kept");
  await button("Merge into Main").click();
  await page.locator(".merge-confirmation").getByText("Accept").click();
  await page.getByRole("switch", { name: "Keep conflicts as alternates" }).click();
  await timed("the preview", button("Preview Merge"), ".merge-cell.is-plain");
  await timed("Confirm Merge to leaving the merge", button("Confirm Merge"), "#page-container");
});
