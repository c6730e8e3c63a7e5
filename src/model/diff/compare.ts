/*
 * Compares two versions in three steps, each fed by the one before: `withLaterCuts` prepares the
 * base, `diffInfoBetween` finds what differs, and `buildDiffDoc` merges both into one marked
 * document. From the first step on, only the prepared base is used.
 */
import { lookup, putAll } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { buildDiffDoc } from "./diff-document";
import type { DiffInfo, DisplayOptions } from "./diff-info";
import { diffInfoBetween } from "./fold";
import { withLaterCuts } from "./later-cuts";

/** The diff document of two versions for a page; what left for the stash or a note reads as deleted. */
export function compareDocuments(
  given: Document,
  current: Document,
  known: Partial<DiffInfo> | null,
  display: DisplayOptions = {},
): { readonly document: Document; readonly info: DiffInfo } | ":error" {
  const base = withLaterCuts(given, current);
  const info = diffInfoBetween(base, current, known);
  const built = buildDiffDoc({ document: base }, { document: current }, { ...info, ...display });
  if (built === ":error") return built;
  const { document } = built;
  // Only paragraphs that carry `mov-out` get `del` as well. With `hide-del?` the list stays empty,
  // so nothing is added.
  const movedOut = (display["hide-del?"] ? [] : [...info.moved]).flatMap((id) => {
    const paragraph = lookup(document.paragraphs, id);
    return paragraph?.["mov-out"] ? [[id, { ...paragraph, del: true as const }] as const] : [];
  });
  return { info, document: { ...document, paragraphs: putAll(document.paragraphs, movedOut) } };
}
