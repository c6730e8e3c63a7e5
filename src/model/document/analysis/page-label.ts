import { lookup } from "@model/data";
import type { PageSettings } from "@model/document/lines/headers-footers";
import { seamNumbers } from "@model/document/lines/page-seams";
import type { Document, NumberRecord } from "@model/document/paragraph";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { type AnalysedPlaces, firstPageLabel, pageBreaks, pageEntriesOf } from "./analysis-readers";

function numberAt(
  analysis: AnalysedPlaces,
  page: number,
  settings: PageSettings | null | undefined,
): NumberRecord | undefined {
  if (page < (settings?.offset ?? 0)) return undefined;
  const start = pageBreaks(analysis)[page];
  const entry = start && pageEntriesOf(analysis, start).find((each) => each.page === page);
  const seam = entry ?? { page, "page*": page === 0 ? firstPageLabel(analysis) : undefined };
  return seamNumbers(seam, settings, false).beginning;
}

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
  const number = numberAt(analysis, page, settings);
  return number && formatSceneNumber({ ...number, "inc-base?": true }, lookup(format?.elements, ":scene"));
}

/** The whole numbers that a page stands for: 3 for page 3A, and 5 to 7 when the two behind page 5 are gone. */
export function pageNumbersAt(
  analysis: AnalysedPlaces,
  page: number,
  settings: PageSettings | null | undefined,
): readonly [first: number, last: number] | undefined {
  const number = numberAt(analysis, page, settings);
  const first = (number?.base ?? 0) + 1;
  return number && [first, first + (number.missing ?? 0)];
}

/** The number that the last page stands for; intro pages alone are offered as page 1. */
export const lastPageNumber = (analysis: AnalysedPlaces, settings: PageSettings | null | undefined): number =>
  pageNumbersAt(analysis, analysis.pages ?? 0, settings)?.[1] ?? 1;
