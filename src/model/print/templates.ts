import type { Script } from "@client/core/records/script-records";
import { remembered } from "@model/data";
import type { CollatedRevision } from "@model/document/analysis/analysis";
import {
  headerFooterPlaceholders,
  type NamedRevision,
  revisionLabel,
  templateParts,
} from "@model/document/lines/headers-footers";
import { type ExportRequest, fileWords } from "@model/files/export-form";
import { pageRevision } from "@model/snapshots/snapshots";

/** All that a print says about the draft beside its paragraphs. */
export type PrintFacts = {
  readonly script: Pick<Script, "title" | "subtitle" | "written-by" | "info">;
  readonly settings: ExportRequest;
  readonly now: Date;
  readonly draft?: { readonly description?: string; readonly "last-edited-at"?: Date };
  /** The snapshot that is printed, if it is one. */
  readonly revision?: { readonly description?: string; readonly date?: Date };
  /** What the pages belong to: see `revisionOf`. */
  readonly "revision-name": NamedRevision;
  /** By the index of a page, the revision that has changed it. */
  readonly "page-revisions"?: ReadonlyMap<number, CollatedRevision> | undefined;
};

type PageFacts = { readonly number: string; readonly revision: CollatedRevision | undefined };

const datesFor = remembered(({ locale = "en-US" }: ExportRequest) => ({
  long: new Intl.DateTimeFormat(locale, { dateStyle: "long", timeZone: "UTC" }),
  short: new Intl.DateTimeFormat(locale, {
    month: "2-digit",
    day: "2-digit",
    year: "numeric",
    timeZone: "UTC",
  }),
}));

const onWritersClock = (date: Date, settings: ExportRequest): number =>
  date.getTime() + (settings["utc-offset"] ?? 0) * 60_000;

export const longDate = (date: Date, settings: ExportRequest): string =>
  datesFor(settings).long.format(onWritersClock(date, settings));

function collatedText(facts: PrintFacts, collated: CollatedRevision | undefined, hasDate: boolean): string {
  if (!collated) return "";
  const revision = pageRevision(facts.script.info?.production, collated, facts["revision-name"]);
  const date = datesFor(facts.settings).short.format(
    onWritersClock(revision["filed-at"] ?? facts.revision?.date ?? facts.now, facts.settings),
  );
  return hasDate ? `${revisionLabel(revision)} (${date})` : revisionLabel(revision);
}

const editDate = ({ revision, draft, now, settings }: PrintFacts): string =>
  longDate(revision?.date ?? draft?.["last-edited-at"] ?? now, settings);

type Value = (facts: PrintFacts, page: PageFacts | undefined) => string;

/** The title page has no number, and belongs to the revision that is printed. */
const revisionOn = (page: PageFacts | undefined) => (page ? page.revision : true);

const values: Readonly<Record<string, Value>> = {
  "{{ pg }}": (_, page) => (page ? `${page.number}.` : ""),
  "{{ script.title }}": ({ script }) => script.title ?? "",
  "{{ script.subtitle }}": ({ script }) => script.subtitle ?? "",
  "{{ revision.revision-color }}": (facts) => revisionLabel(facts["revision-name"]),
  "{{ revision.description }}": ({ revision }) => revision?.description ?? "",
  "{{ collated-revision }}": (facts, page) => collatedText(facts, revisionOn(page), false),
  "{{ collated-revision-with-date }}": (facts, page) => collatedText(facts, revisionOn(page), true),
  "{{ draft.description }}": ({ draft }) => draft?.description ?? "",
  "{{ current-date }}": ({ now, settings }) => longDate(now, settings),
  "{{ last-edit-date }}": editDate,
  "{{ snapshot.date }}": editDate,
  "{{ revision.date }}": editDate,
};

const typedAs = new Map(Array.from(headerFooterPlaceholders, ([typed, placeholder]) => [placeholder, typed]));

/** Replaces once: what a value itself holds in braces stays. */
export const fillTemplate = (
  template: string | null | undefined,
  facts: PrintFacts,
  page?: PageFacts,
): string =>
  templateParts(template)
    .map((part) => {
      if (typeof part === "string") return part;
      const typed = typedAs.get(part) ?? "";
      return values[typed]?.(facts, page) ?? typed;
    })
    .join("");

/** How a text file gets what stands around its script. */
export type Front = {
  readonly words: typeof fileWords;
  readonly fill: (template: string | null | undefined) => string;
};

export const frontOf = (facts: PrintFacts): Front => ({
  words: facts.settings.words ?? fileWords,
  fill: (template) => fillTemplate(template, facts),
});

/** For a copy that may be read back. */
export const frontAsTyped: Front = { words: fileWords, fill: (template) => template ?? "" };
