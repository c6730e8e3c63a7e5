/*
 * Decodes and analyses each episode on its own, makes its report, and joins the reports under
 * their titles, in the order given, into one for the series.
 */
import { defineJob } from "@engines/jobs/define-job";
import { decode } from "@model/data";
import type { PageSettings } from "@model/document/lines/headers-footers";
import type { Document } from "@model/document/paragraph";
import { printAnalysis } from "@model/production/print-analysis";
import { scriptReport, seriesReport } from "@model/production/reports";

/**
 * The document travels as encoded text and is decoded only inside the job.
 */
export type Episode = {
  readonly title: string;
  readonly encoded: string;
  readonly pages: PageSettings | null | undefined;
};

function reportOf({ encoded, pages }: Episode) {
  // Safe: the service has just encoded a document.
  const document = decode(encoded) as Document;
  return scriptReport(document, printAnalysis({ document }), pages);
}

export default defineJob((episodes: readonly Episode[]) =>
  seriesReport(episodes.map((episode) => [episode.title, reportOf(episode)])),
);
