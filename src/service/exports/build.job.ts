import { defineJob } from "@engines/jobs/define-job";
import { type DrawnPdf, drawPdf } from "@engines/pdf/draw-pdf";
import { type PdfSource, scriptPdf, withPageRevisions } from "@engines/pdf/script-pdf";
import { decode } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { inTranslation } from "@model/modes/translations";
import { printSceneSides } from "@model/print/print-script";
import { NoPagesError } from "@model/print/sheets";
import { frontOf } from "@model/print/templates";
import { readKeptFile } from "@service/storage/files";
import { bookOf } from "./book";
import { epubFile } from "./epub-writer";
import { wordFile } from "./word-writer";

export type BuildOrder = {
  readonly dataDir: string;
  /** Each an encoded `PdfSource`. Only sides have several. */
  readonly sources: readonly string[];
  /** Of sides: each scene with the index of its source. */
  readonly scenes?: readonly (readonly [source: number, id: ParagraphId])[];
  /** Of a book. */
  readonly language: string;
};

async function build({ dataDir, sources: encoded, scenes, language }: BuildOrder): Promise<DrawnPdf> {
  // Safe: the service has encoded them for this job.
  const sources = encoded.map((text) => decode(text) as PdfSource);
  const source = sources[0]!;
  const { document, script, settings, now } = source;
  const loadPicture = (id: string) => readKeptFile(dataDir, id);
  if (scenes) {
    const scripts = sources.map(withPageRevisions);
    const sides = printSceneSides(
      settings.title ?? "",
      scenes.map(([index, id]) => [scripts[index]!, id]),
    );
    return drawPdf(sides, settings, loadPicture);
  }
  if (settings.format === ":pdf") return scriptPdf(source, loadPicture);
  if (settings.format === ":fdx") {
    const shown = inTranslation({ document }, settings["translation-id"]);
    return { bytes: Buffer.from(fdxXml(shown.document, script, frontOf(source))), missing: [] };
  }
  const book = await bookOf(document, { ...script, language }, loadPicture, settings);
  const isEpub = settings.format === ":epub";
  return { bytes: isEpub ? epubFile(book, now) : await wordFile(book, settings.locale), missing: [] };
}

export default defineJob((order: BuildOrder) =>
  build(order).catch((error: unknown) => {
    if (error instanceof NoPagesError) return { refusal: error.message };
    throw error;
  }),
);
