import { type Dict, dict, type Keyword, lookup, remembered } from "@model/data";
import type { PageEntry } from "../lines/paginate-paragraph";
import type { NumberRecord, Paragraph } from "../paragraph";
import type { ParagraphId } from "../rich-text";
import { assignSceneNumbers } from "../screenplay/scene-number";
import type {
  Analysis,
  CollatedRevision,
  NavigationContent,
  NavigationHead,
  PagePlace,
  Section,
  SectionId,
  StoredPageEntry,
} from "./analysis";

/** What tells pages, numbers and headings. Lines and counts, which change with every letter, aren't among it. */
export type AnalysedPlaces = Pick<
  Analysis,
  | "paragraphs"
  | "sections"
  | "pages"
  | "first-pid"
  | "first-page-lock"
  | "last-page-revision"
  | "nav-items"
  | "nav-items-order"
  | "temp-numbers?"
  | "scene-numbers"
>;

type Known = AnalysedPlaces | null | undefined;

/** What stands before a section. */
type Start = { readonly page: number; readonly scenes: number; readonly headings: number };

const begin: Start = { page: 0, scenes: 0, headings: 0 };

type Sections = readonly Section[];

const startsOf = remembered((sections: Sections) => {
  const starts = new Map<SectionId, Start>();
  let { page, scenes, headings } = begin;
  for (const section of sections) {
    starts.set(section.id, { page, scenes, headings });
    page += section.pages;
    scenes += section.scenes;
    headings = section["headings-restarted?"] ? section.headings : headings + section.headings;
  }
  return starts;
});

const startOf = (analysis: AnalysedPlaces, section: SectionId | undefined): Start =>
  (section === undefined ? undefined : startsOf(analysis.sections).get(section)) ?? begin;

const pageAt = (analysis: AnalysedPlaces, [section, page]: PagePlace): number =>
  startOf(analysis, section).page + page;

/** The index of the page that a paragraph belongs to; pages count from 0. */
export function pageOf(analysis: Known, id: ParagraphId): number | undefined {
  const record = lookup(analysis?.paragraphs, id);
  if (!analysis || record?.page === undefined) return undefined;
  return pageAt(analysis, [record.section ?? 0, record.page]);
}

/** The indexes of all pages that a paragraph covers. */
export function pagesOf(analysis: Known, id: ParagraphId): readonly number[] {
  const page = pageOf(analysis, id);
  if (page === undefined) return [];
  const entries = pageEntriesOf(analysis, id);
  const covered = entries.map((entry) => entry.page);
  return entries[0]?.offset === 0 ? covered : [page, ...covered];
}

/** The label of a page as the page breaks have stored it; nothing without locked pages. */
function storedLabelAt(analysis: AnalysedPlaces, page: number): NumberRecord | undefined {
  const record = lookup(analysis.paragraphs, pageBreaks(analysis)[page] ?? "");
  if (!record?.["page-entries"]) return undefined;
  const { page: start } = startOf(analysis, record.section);
  return record["page-entries"].find((entry) => entry.page + start === page)?.["page*"];
}

/** The last page before a gap in the locked numbers also stands for those that no page has any more. */
function withGap(label: NumberRecord, next: NumberRecord | undefined): NumberRecord {
  const missing = next?.["locked?"] ? (next.base ?? 0) - (label.base ?? -1) - 1 : 0;
  return missing > 0 ? { ...label, missing } : label;
}

/** What the first page is numbered by in a script with locked pages. */
export function firstPageLabel(analysis: AnalysedPlaces): NumberRecord | undefined {
  const label = analysis["first-page-lock"];
  return label ? withGap(label, storedLabelAt(analysis, 1)) : undefined;
}

const entryAt = (
  analysis: AnalysedPlaces,
  entry: StoredPageEntry,
  start: number,
  before?: PageEntry,
): PageEntry => {
  const { "current-scene-id": sceneId, ...rest } = entry;
  const page = entry.page + start;
  const previousPage = entry["prev-page"] + start;
  const label = entry["page*"];
  const previousLabel = entry["prev-page*"] ?? before?.["page*"];
  return {
    ...rest,
    page,
    "prev-page": previousPage,
    "page*": label ? withGap(label, storedLabelAt(analysis, page + 1)) : { base: page },
    "prev-page*": previousLabel ? withGap(previousLabel, label) : { base: previousPage },
    "current-scene-number":
      entry["current-scene-number"] ??
      (sceneId && lookup(tempSceneNumbersOf(analysis), sceneId)) ??
      undefined,
  };
};

/** The page breaks that a paragraph causes, in order; none while it stays on its page. */
export function pageEntriesOf(analysis: Known, id: ParagraphId): readonly PageEntry[] {
  const record = lookup(analysis?.paragraphs, id);
  if (!analysis || !record?.["page-entries"]) return [];
  const { page } = startOf(analysis, record.section);
  const entries: PageEntry[] = [];
  for (const entry of record["page-entries"]) entries.push(entryAt(analysis, entry, page, entries.at(-1)));
  return entries;
}

/** The position of a scene heading among the scenes, from 1. */
export function sceneIndexOf(analysis: Known, id: ParagraphId): number | undefined {
  const record = lookup(analysis?.paragraphs, id);
  if (!analysis || record?.["scene-index"] === undefined) return undefined;
  return startOf(analysis, record.section).scenes + record["scene-index"];
}

/** The paragraphs of a kind, in the order of the text. */
export const kindOrder = (
  analysis: Pick<AnalysedPlaces, "sections">,
  kind: Keyword,
): readonly ParagraphId[] =>
  analysis.sections.flatMap(({ kinds }) => kinds.find(([key]) => key === kind)?.[1] ?? []);

const breaksIn = remembered((sections: Sections, first: ParagraphId | undefined) =>
  first ? [first, ...sections.flatMap((section) => section["page-starts"])] : [],
);

/** For each page the paragraph in which it begins. */
export const pageBreaks = (analysis: AnalysedPlaces): readonly ParagraphId[] =>
  breaksIn(analysis.sections, analysis["first-pid"]);

/** The revision that colours each page; pages without changes are left out. */
export function pageRevisions(analysis: AnalysedPlaces): ReadonlyMap<number, CollatedRevision> {
  const found = new Map<number, CollatedRevision>();
  for (const section of analysis.sections)
    for (const [page, revision] of section["page-revisions"])
      found.set(pageAt(analysis, [section.id, page]), revision);
  const last = analysis["last-page-revision"];
  if (last) found.set(analysis.pages ?? 0, last);
  return found;
}

/** The pages on which a character speaks, by the name in lower case. */
export function characterPages(analysis: AnalysedPlaces, name: string): readonly number[] {
  const pages = new Set<number>();
  for (const section of analysis.sections) {
    const report = section.characters.find(([key]) => key === name)?.[1];
    for (const page of report?.pages ?? []) pages.add(pageAt(analysis, [section.id, page]));
  }
  return [...pages];
}

const tempNumbersIn = remembered((sections: Sections, options: AnalysedPlaces["scene-numbers"]) => {
  const scenes = sections.flatMap(({ numbers }) =>
    numbers.map(([id, number]): Paragraph => ({ id, kind: ":scene", "scene-number": number ?? undefined })),
  );
  return assignSceneNumbers(scenes, options);
});

/** Numbers for the scenes that have no locked one, while such numbers are shown. */
export const tempSceneNumbersOf = (analysis: AnalysedPlaces): Dict<ParagraphId, NumberRecord> =>
  analysis["temp-numbers?"] ? tempNumbersIn(analysis.sections, analysis["scene-numbers"]) : dict();

export type NavigationItem = Omit<NavigationHead, "page" | "heading-restarted?"> &
  Omit<NavigationContent, "breaks-to"> & { readonly page: number; readonly "breaks-to"?: number };

export function navigationItem(analysis: Known, id: ParagraphId): NavigationItem | undefined {
  const stored = lookup(analysis?.["nav-items"], id);
  if (!analysis || !stored) return undefined;
  const { "heading-restarted?": isRestarted, "heading-path": path, "breaks-to": breaksTo, ...item } = stored;
  const first = isRestarted ? 0 : startOf(analysis, stored.page[0]).headings;
  const number = item["scene-number"] ?? lookup(tempSceneNumbersOf(analysis), item["paragraph-id"]);
  return {
    ...item,
    page: pageAt(analysis, stored.page),
    ...(number && { "scene-number": number }),
    ...(path && { "heading-path": [first + path[0]!, ...path.slice(1)] }),
    ...(breaksTo && { "breaks-to": pageAt(analysis, breaksTo) }),
  };
}

/** All items of the navigation in the order of the document. */
export const navigationItems = (analysis: AnalysedPlaces): readonly NavigationItem[] =>
  analysis["nav-items-order"].flatMap((id) => navigationItem(analysis, id) ?? []);
