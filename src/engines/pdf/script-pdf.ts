// The one way from a draft to a PDF. It knows no store and no window, so the service and the desktop host share it.
import { InvariantError } from "@model/data";
import { buildDiffDoc } from "@model/diff/diff-document";
import type { DiffInfo } from "@model/diff/diff-info";
import { diffInfoBetween } from "@model/diff/fold";
import { withLaterCuts } from "@model/diff/later-cuts";
import { pageRevisions } from "@model/document/analysis/analysis-readers";
import { namesPageRevision } from "@model/document/lines/headers-footers";
import type { Document } from "@model/document/paragraph";
import { printComments } from "@model/print/comment-pages";
import { layOutPages, printAnalysis } from "@model/print/lay-out-pages";
import { printOutline } from "@model/print/print-outline";
import { printScript, type ScriptToPrint } from "@model/print/print-script";
import { printedDocument } from "@model/print/printed-document";
import type { Print } from "@model/print/sheets";
import { type DrawnPdf, drawPdf, type PictureLoader } from "./draw-pdf";

/** What the document was before, and what is known of the changes since. */
type Before = {
  readonly base?: Document | undefined;
  /** Tells the revision of each change, and which of two paragraphs was moved. */
  readonly "diff-info"?: Partial<DiffInfo> | null | undefined;
};

export type PdfSource = Omit<ScriptToPrint, "marked" | "page-revisions"> &
  Before & {
    /** For the revisions that header and footer name, where they don't follow from the marked changes. */
    readonly "revised-since"?: Before | undefined;
  };

/** Deleted text is hidden unless the settings ask for it, since it would shift the pages. */
function markedDocument({ document, settings }: PdfSource, before: Before, unmarksInsertions = false) {
  if (!before.base) return undefined;
  const hidesDeleted = settings["export-area"] === "revisions" || settings["hide-del?"] !== false;
  const base = withLaterCuts(before.base, document);
  const result = buildDiffDoc(
    { document: base },
    { document },
    {
      ...diffInfoBetween(base, document, before["diff-info"]),
      "hide-del?": hidesDeleted,
      "hide-omitted?": hidesDeleted,
      "unmark-ins?": unmarksInsertions,
    },
  );
  if (result === ":error") throw new InvariantError("The two versions could not be compared", {});
  return result.document;
}

/** Pages name their revision also where its changes aren't marked. */
export function withPageRevisions(source: PdfSource): ScriptToPrint {
  const { app, script, settings } = source;
  const revised = namesPageRevision(script.info?.page)
    ? markedDocument(source, source["revised-since"] ?? source)
    : undefined;
  if (!revised) return source;
  const analysis = printAnalysis(printedDocument(revised, settings), app);
  return { ...source, "page-revisions": pageRevisions(analysis) };
}

function printOf(source: PdfSource): Print {
  const { document, app, settings, threads = [] } = source;
  if (settings["outline?"]) return printOutline(document, app, source);
  if (settings["export-area"] === "comments")
    return printComments(layOutPages(document, app, {}), threads, source);
  const showsMarks =
    settings["revision-indicators?"] ||
    settings["change-colors-blue?"] ||
    settings["export-area"] === "revisions";
  const marked = showsMarks ? markedDocument(source, source, settings["unmark-ins?"]) : undefined;
  return printScript({ ...withPageRevisions(source), marked });
}

/** Fails with a `NoPagesError` when what the settings ask for is empty. */
export const scriptPdf = async (source: PdfSource, loadPicture: PictureLoader): Promise<DrawnPdf> => {
  // Who leaves the title page out may have to stay unknown.
  const author = source.settings["title-page?"] ? source.script["written-by"]?.trim() : undefined;
  return drawPdf({ ...printOf(source), author }, source.settings, loadPicture);
};
