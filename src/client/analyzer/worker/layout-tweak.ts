/*
 * Tries fixed values for a few format settings, one after another, and analyses the whole draft
 * anew after each until the page goal is met or the steps run out. Each value builds on those
 * before it and none is taken back, so the last one may overshoot.
 */
import { dict, getIn, type Keyword, put, setIn } from "@model/data";
import { analyseDocument, type HoldsDraft } from "@model/document/analysis/analyse-document";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import type { DocumentFormat } from "@model/document/document-format";
import type { LayoutTweak } from "../messages";

type Setting = {
  readonly path: readonly Keyword[];
  /** A larger value gives more pages. */
  readonly isInverse?: boolean;
};

const pageLines: Setting = { path: [":page", ":lines"] };
const sceneSpace: Setting = { path: [":elements", ":scene", ":top"], isInverse: true };
const actionWidth: Setting = { path: [":elements", ":action", ":max-chars"] };
const dialogueWidth: Setting = { path: [":elements", ":dialogue", ":max-chars"] };

/** What a reader notices least comes first. */
const steps: readonly (readonly [Setting, ...values: number[]])[] = [
  [pageLines, 53, 55],
  [sceneSpace, 1.5],
  [actionWidth, 60, 61],
  [dialogueWidth, 34, 36],
  [sceneSpace, 1, 2],
  [dialogueWidth, 33, 37],
  [pageLines, 52, 56],
  [actionWidth, 59, 62],
  [dialogueWidth, 32, 38],
  [actionWidth, 58, 63],
];

/** The small changes of the format that bring the draft to a number of pages, or as near to it as they can. */
export function calculateLayoutTweaks(copy: HoldsDraft, start: DocumentFormat, target: number): LayoutTweak {
  const lastPageWith = (format: DocumentFormat) =>
    mergeAnalysis(null, analyseDocument(copy, { format })).pages ?? 0;
  // The analysis gives one less than the number of pages meant: a target of 100 is met at 99. The
  // returned counts are on that scale too.
  const goal = target - 1;
  let format = start;
  const before = lastPageWith(format);
  let pages = before;
  let changes: LayoutTweak["changes"] = dict();
  const shrinks = pages > goal;
  for (const [{ path, isInverse = false }, ...values] of steps) {
    for (const value of values) {
      if (shrinks ? pages <= goal : !(pages < goal)) return { changes, pages, before };
      const current = Number(getIn(format, path) ?? 0);
      // Skips values that push the wrong way. With 54 lines a page and a draft too long, 53 is
      // passed over and 55 taken; a scene space of 2 goes to 1.5, since there less saves pages.
      if (shrinks === isInverse ? value >= current : value <= current) continue;
      format = setIn(format, path, value);
      pages = lastPageWith(format);
      changes = put(changes, path, value);
    }
  }
  return { changes, pages, before };
}
