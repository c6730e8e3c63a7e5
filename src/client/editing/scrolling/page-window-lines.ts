import { underMask } from "@client/core/state/page-mask";
import type { State } from "@client/core/state/state";
import { equal, lookup } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import { effectiveFormat } from "@model/document/document-format";
import { paragraphHeightLines } from "@model/document/lines/page-geometry";
import { mainOrder, type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

export const analysisOf = (state: State): Analysis | undefined =>
  state.edit?.analysis?.sections ? state.edit.analysis : undefined;

export const isMasked = (state: State): boolean => Boolean(state.edit?.["page/mask"]?.["active?"]);

/** The paragraphs that the keyboard reaches. Nobody may change what a mask hides. */
export function reachableIds(
  state: State,
  path?: OrderPath | null,
  ids = orderIds(state, path),
): readonly ParagraphId[] {
  const mask = state.edit?.["page/mask"];
  return mask?.["active?"] && equal(path ?? mainOrder, mainOrder) ? underMask(ids, mask).shown : ids;
}

/** The paragraphs that the page shows for an order: comparisons add some, a mask hides some. */
export function displayedIds(state: State, path: OrderPath = mainOrder): readonly ParagraphId[] {
  const withDeleted = equal(path, mainOrder) && state.edit?.diff?.document?.["paragraph-order"];
  return reachableIds(state, path, withDeleted || undefined);
}

/** The lines that a paragraph takes on the page; one that the analysis hasn't seen yet is measured here. */
export function linesOf(state: State, id: ParagraphId): number {
  const known = lookup(analysisOf(state)?.heights, id);
  if (known !== undefined) return known;
  const paragraph = paragraphById(state, id);
  return paragraph ? paragraphHeightLines(paragraph, effectiveFormat(state)) : 0;
}

/** The lines above the paragraph at an index. In the main order the sums of the sections spare most of the walk. */
export function linesAbove(state: State, ids: readonly ParagraphId[], index: number): number {
  const analysis = ids === state.document?.["paragraph-order"] ? analysisOf(state) : undefined;
  const sectionAt = (at: number) => lookup(analysis?.paragraphs, ids[at] ?? "")?.section;
  let lines = 0;
  let section = sectionAt(index);
  for (let at = index - 1; at >= 0; at--) {
    const own = sectionAt(at);
    if (analysis && own !== undefined && section !== undefined && own !== section) {
      const last = analysis.sections.findIndex(({ id }) => id === own);
      // A paragraph that was moved still names its old section.
      if (analysis.sections[last + 1]?.id === section)
        return analysis.sections.slice(0, last + 1).reduce((sum, each) => sum + each.lines, lines);
    }
    section = own ?? section;
    lines += linesOf(state, ids[at]!);
  }
  return lines;
}
