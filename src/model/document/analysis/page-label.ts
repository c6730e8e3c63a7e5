import { lookup } from "@model/data";
import type { PageSettings } from "@model/document/lines/headers-footers";
import { seamNumbers } from "@model/document/lines/page-seams";
import type { Document } from "@model/document/paragraph";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { type AnalysedPlaces, firstPageLabel, pageBreaks, pageEntriesOf } from "./analysis-readers";

/**
 * What is printed at the top of a page, given by its index: among locked pages that is "3A", not its position. Intro
 * pages have no number.
 */
export function pageLabelAt(
  analysis: AnalysedPlaces,
  page: number,
  format: Document["format"],
  settings: PageSettings | null | undefined,
): string | undefined {
  if (page < (settings?.offset ?? 0)) return undefined;
  const start = pageBreaks(analysis)[page];
  const entry = start && pageEntriesOf(analysis, start).find((each) => each.page === page);
  const seam = entry ?? { page, "page*": page === 0 ? firstPageLabel(analysis) : undefined };
  const { beginning } = seamNumbers(seam, settings, false);
  return formatSceneNumber({ ...beginning, "inc-base?": true }, lookup(format?.elements, ":scene"));
}
