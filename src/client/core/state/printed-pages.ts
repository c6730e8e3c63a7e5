import type { Analysis } from "@model/document/analysis/analysis";
import type { HoldsFormat } from "@model/document/document-format";
import { printAnalysis } from "@model/production/print-analysis";
import { isDocumentFlavour, isNarrowWindow } from "./accessors";
import type { State } from "./state";

/** The pages as they print. The window's own serve once they are all there, if it has any. */
export const printedAnalysis = (
  holder: HoldsFormat,
  shown: Partial<Analysis> | null | undefined,
  hasPages: boolean,
): Analysis =>
  // Safe: the total comes last.
  shown?.["total-lines"] !== undefined && hasPages ? (shown as Analysis) : printAnalysis(holder);

/** For who asks once. A narrow window, and a document on the screen, have no pages. */
export const printedPages = (state: State): Analysis | undefined =>
  state.document &&
  printedAnalysis(
    { document: state.document, "env-info": state["env-info"] },
    state.edit?.analysis,
    !isNarrowWindow(state) && !isDocumentFlavour(state),
  );
