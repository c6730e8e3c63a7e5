import { lookup } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { type AnalysedPlaces, pageBreaks, pageEntriesOf } from "./analysis-readers";

/** What is printed at the top of a page, given by its index: among locked pages that is "3A", not its position. */
export function pageLabelAt(analysis: AnalysedPlaces, page: number, format: Document["format"]): string {
  const start = pageBreaks(analysis)[page];
  const entry = start && pageEntriesOf(analysis, start).find((each) => each.page === page);
  return formatSceneNumber(
    { ...(entry?.["page*"] ?? { base: page }), "inc-base?": true },
    lookup(format?.elements, ":scene"),
  );
}
