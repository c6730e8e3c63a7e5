import { analyseDocument } from "@model/document/analysis/analyse-document";
import type { Analysis } from "@model/document/analysis/analysis";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import type { HoldsFormat } from "@model/document/document-format";

/** The pages as they print. A window's own analysis lags behind typing, and may be that of a narrow screen. */
export const printAnalysis = ({ document, "env-info": info }: HoldsFormat): Analysis =>
  mergeAnalysis(undefined, analyseDocument({ document, "env-info": info }));
