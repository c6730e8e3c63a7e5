// The one way from a draft to a PDF. It knows no store and no window, so the service and the desktop host share it.
import { InvariantError } from "@model/data";
import { buildDiffDoc } from "@model/diff/diff-document";
import type { DiffInfo } from "@model/diff/diff-info";
import { diffInfoBetween } from "@model/diff/fold";
import type { Document } from "@model/document/paragraph";
import { printComments } from "@model/print/comment-pages";
import { layOutPages } from "@model/print/lay-out-pages";
import { printOutline } from "@model/print/print-outline";
import { printScript, type ScriptToPrint } from "@model/print/print-script";
import type { Print } from "@model/print/sheets";
import { type DrawnPdf, drawPdf, type PictureLoader } from "./draw-pdf";

export type PdfSource = Omit<ScriptToPrint, "marked"> & {
  /** Tells the revision of each change, and which of two paragraphs was moved. */
  readonly "diff-info"?: Partial<DiffInfo> | null | undefined;
};

/** Deleted text is hidden unless the settings ask for it, since it would shift the pages. */
function markedDocument({ document, base, settings, "diff-info": known }: PdfSource): Document | undefined {
  const isRevised = settings["export-area"] === "revisions";
  if (!base || !(settings["revision-indicators?"] || settings["change-colors-blue?"] || isRevised))
    return undefined;
  const hidesDeleted = isRevised || settings["hide-del?"] !== false;
  const result = buildDiffDoc(
    { document: base },
    { document },
    {
      ...diffInfoBetween(base, document, known),
      "hide-del?": hidesDeleted,
      "hide-omitted?": hidesDeleted,
      "unmark-ins?": Boolean(settings["unmark-ins?"]),
    },
  );
  if (result === ":error") throw new InvariantError("The two versions could not be compared", {});
  return result.document;
}

function printOf(source: PdfSource): Print {
  const { document, app, settings, threads = [] } = source;
  if (settings["outline?"]) return printOutline(document, app, source);
  if (settings["export-area"] === "comments")
    return printComments(layOutPages(document, app, {}), threads, source);
  return printScript({ ...source, marked: markedDocument(source) });
}

/** Fails with a `NoPagesError` when what the settings ask for is empty. */
export const scriptPdf = async (source: PdfSource, loadPicture: PictureLoader): Promise<DrawnPdf> =>
  drawPdf({ ...printOf(source), author: source.script["written-by"]?.trim() }, source.settings, loadPicture);
