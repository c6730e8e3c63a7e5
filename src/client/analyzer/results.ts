/*
 * Turns the analyzer's messages into operations on the client state, nearly all of them under
 * `analysisPath`. First pages may fill the analysis before any result has come; a first result
 * then replaces it, and later ones are written as the differences from it. Messages about a single
 * paragraph write lines and word count ahead of the next result, but leave `reported` alone, so
 * `mergeResult` still builds on what the analyzer itself sent.
 */
import { handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { changedKeys, type Dict, equal, getIn, keywordOf, lookup } from "@model/data";
import { emptyAnalysis, mergeAnalysis } from "@model/document/analysis/merge-analysis";
import type { ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import { mergeResult } from "./merge-result";
import { analysisPath, type DraftAnalysis } from "./state";

const byParagraph: ReadonlySet<string> = new Set(["paragraphs", "lines", "edited-lines", "heights"]);
const MOST_SINGLE_CHANGES = 100;

/** Writes paragraph by paragraph: setting a whole dictionary looks at every paragraph that was ever on screen. */
function changeOps(before: DraftAnalysis, after: DraftAnalysis): readonly PathOperation[] {
  return Object.entries(after).flatMap(([key, value]): PathOperation[] => {
    const p = [...analysisPath, keywordOf(key)];
    const old = getIn(before, [keywordOf(key)]);
    // Identity is enough here, because `mergeResult` keeps the old object wherever nothing
    // changed.
    if (old === value) return [];
    // Safe: these keys hold dictionaries by paragraph.
    const ids = byParagraph.has(key) ? changedKeys(old as Dict<ParagraphId, unknown>, value) : undefined;
    // With 100 changed paragraphs this gives 100 small operations, with 101 a single one for the
    // whole dictionary.
    if (!ids || ids.length > MOST_SINGLE_CHANGES) return [{ p, set: value }];
    return ids.map((id) => ({ p: [...p, id], set: lookup(value, id) }));
  });
}

handle(":analyzer/setup", (_, abilities) => ({
  "apply-ops": [setAt([":env-info", ":analyzer"], abilities)],
}));

handle(":analyzer/first-pages", ({ state }, changes) => {
  const known = state.edit?.analysis;
  // Pages that come after a result, or that begin with another paragraph than the open document,
  // are dropped.
  if (known?.reported || !state.document || changes["first-pid"] !== state.document["paragraph-order"][0])
    return;
  // Counts, names and the outline of a part would be taken for those of the whole.
  const { paragraphs, lines, "edited-lines": flags, heights, sections } = mergeAnalysis(null, changes);
  const first = { ...emptyAnalysis, ...known, paragraphs, lines, "edited-lines": flags, heights, sections };
  return { "apply-ops": [setAt(analysisPath, first)] };
});

handle(":analyzer/result", ({ state }, result) => {
  const known = state.edit?.analysis;
  const analysis = state.document && mergeResult(known, result);
  if (!analysis) return;
  // A load's own analysis skips this branch even when its serial is above 0, so that `then` is
  // still looked at below.
  if (known && result.serial > 0 && !result["init?"]) return { "apply-ops": changeOps(known, analysis) };
  // Leaving `then` out of the stored analysis is what makes it run once.
  const { then, ...rest } = analysis;
  const isAwaited = then && result["init?"];
  return {
    "apply-ops": [setAt(analysisPath, isAwaited ? rest : analysis)],
    "dispatch-after": isAwaited ? [then] : [],
  };
});

handle(":analyzer/paragraph", ({ state }, message) => {
  const { "paragraph-id": id, "word-count-change": change, lines, "edited-lines": flags } = message;
  const analysis = state.edit?.analysis;
  if (!analysis || !lookup(analysis.lines, id)) return;
  const operations: PathOperation[] = [];
  if (!equal(lookup(analysis.lines, id), lines))
    operations.push(setAt([...analysisPath, ":lines", id], lines));
  // Flags that are gone are overwritten with an empty list, or the old ones would stay.
  if (!equal(lookup(analysis["edited-lines"], id), flags))
    operations.push(setAt([...analysisPath, ":edited-lines", id], flags ?? []));
  // A count of 1200 with a change of -2 becomes 1198; the next result of the main order sets its
  // own count, so these sums don't pile up.
  if (change)
    operations.push(setAt([...analysisPath, ":word-count"], (analysis["word-count"] ?? 0) + change));
  return { "apply-ops": operations };
});

handle(":analyzer.cheat/result", (_, tweak) => ({
  "apply-ops": [setAt([...analysisPath, ":cheats"], tweak)],
}));
