import { defineJob } from "@engines/jobs/define-job";
import { decode } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { printAnalysis } from "@model/production/print-analysis";
import { scriptReport, seriesReport } from "@model/production/reports";

type Episode = { readonly title: string; readonly encoded: string };

function reportOf({ encoded }: Episode) {
  // Safe: the service has just encoded a document.
  const document = decode(encoded) as Document;
  return scriptReport(document, printAnalysis({ document }));
}

export default defineJob((episodes: readonly Episode[]) =>
  seriesReport(episodes.map((episode) => [episode.title, reportOf(episode)])),
);
