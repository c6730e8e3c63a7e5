/*
 * Offers the page label of a paragraph as a query, worked out from the analysed document together
 * with the analysis.
 */
import { query, question } from "@client/core/views/queries";
import type { Analysis } from "@model/document/analysis/analysis";
import { pageOf } from "@model/document/analysis/analysis-readers";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { pageLabel } from "@model/production/reports";

declare module "@client/core/views/queries" {
  interface Queries {
    /** As it is printed: among locked pages that is "3A", not the page's position. */
    ":production/page-label": (id: ParagraphId) => string | undefined;
  }
}

query(":production/page-label", (id) => ({
  inputs: [question(":breakdown-mode/analysed"), question(":analysis")],
  // Gives undefined until both inputs are there, and for an id without a page. Comparing with
  // undefined rather than testing for truth lets a page of 0 count.
  derive: (document: Document | undefined, analysis: Analysis | undefined) =>
    document && analysis && pageOf(analysis, id) !== undefined
      ? pageLabel(document, analysis, id)
      : undefined,
  "check-equals?": true,
}));
