import type { ScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { lookup } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import {
  type AnalysedPlaces,
  firstPageLabel,
  pageEntriesOf,
  pageOf,
} from "@model/document/analysis/analysis-readers";
import { pageLabelAt } from "@model/document/analysis/page-label";
import type { PageSettings } from "@model/document/lines/headers-footers";
import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import type { Document, NumberRecord } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { analysisPath, type DraftAnalysis, type ParagraphRecord } from "./state";

export type DraftPlaces = Pick<DraftAnalysis, keyof AnalysedPlaces>;

declare module "@client/core/views/queries" {
  interface Queries {
    /** Changes with every edit: ask for a part where one will do. */
    ":analysis/characters": () => Analysis["characters"] | undefined;
    ":analysis": () => DraftAnalysis | null | undefined;
    ":analysis/part": <Key extends keyof DraftAnalysis>(key: `:${Key}`) => DraftAnalysis[Key] | undefined;
    /** The analysis as far as pages, numbers and headings need it. It rests while letters are typed. */
    ":analysis/places": () => DraftPlaces | undefined;
    ":analysis/paragraph": (id: ParagraphId) => ParagraphRecord | undefined;
    ":analysis/lines": (id: ParagraphId) => readonly string[] | undefined;
    ":analysis/edited-lines": (id: ParagraphId) => readonly boolean[] | undefined;
    /** The index of the last page. */
    ":analysis/pages": () => number | undefined;
    ":analysis/word-count": () => number | undefined;
    /** What the first page is numbered by in a script with locked pages. */
    ":analysis/first-page-lock": () => NumberRecord | undefined;
    /** The page that a paragraph belongs to as it is printed, such as "3A" among locked pages. Intro pages have none. */
    ":analysis/page-label": (id: ParagraphId) => string | undefined;
    /** The script's, for the numbers of its pages. */
    ":page/settings": () => PageSettings | null | undefined;
    /** The page breaks in or before a paragraph, with their numbers as they are printed. */
    ":analysis/page-entries": (id: ParagraphId) => readonly PageEntry[];
  }
}

pathQueries({
  ":analysis": analysisPath,
  ":analysis/part": (key) => [...analysisPath, key],
  ":analysis/paragraph": (id) => [...analysisPath, ":paragraphs", id],
  ":analysis/lines": (id) => [...analysisPath, ":lines", id],
  ":analysis/edited-lines": (id) => [...analysisPath, ":edited-lines", id],
  ":analysis/pages": [...analysisPath, ":pages"],
  ":analysis/characters": [...analysisPath, ":characters"],
  ":analysis/word-count": [...analysisPath, ":word-count"],
});

const placeKeys = [
  "paragraphs",
  "sections",
  "pages",
  "first-pid",
  "first-page-lock",
  "last-page-revision",
  "nav-items",
  "nav-items-order",
  "temp-numbers?",
  "scene-numbers",
] as const satisfies readonly (keyof AnalysedPlaces)[];

query(":analysis/places", () => ({
  inputs: placeKeys.map((key) => question(":analysis/part", `:${key}`)),
  derive: (...parts: readonly unknown[]) =>
    // Safe: each key has its own part. Before the first result there are no sections.
    parts[placeKeys.indexOf("sections")]
      ? (Object.fromEntries(placeKeys.map((key, index) => [key, parts[index]])) as unknown as DraftPlaces)
      : undefined,
}));

query(":analysis/first-page-lock", () => ({
  inputs: [question(":analysis/places")],
  derive: (analysis: DraftPlaces | undefined) => analysis && firstPageLabel(analysis),
  "check-equals?": true,
}));

query(":page/settings", () => ({
  inputs: [question(":scripts/all"), question(":edited-script-id")],
  derive: (scripts: State["scripts"], id: ScriptId | undefined) => lookup(scripts, id ?? "")?.info?.page,
}));

query(":analysis/page-label", (id) => ({
  inputs: [question(":analysis/places"), question(":document/stored-format"), question(":page/settings")],
  derive(analysis: DraftPlaces | undefined, format: Document["format"], settings?: PageSettings | null) {
    const page = pageOf(analysis, id);
    return analysis && page !== undefined ? pageLabelAt(analysis, page, format, settings) : undefined;
  },
  "check-equals?": true,
}));

query(":analysis/page-entries", (id) => ({
  inputs: [question(":analysis/places")],
  derive: (analysis: DraftPlaces | undefined) => pageEntriesOf(analysis, id),
  "check-equals?": true,
}));
