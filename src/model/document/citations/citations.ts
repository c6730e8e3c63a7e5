import { changedKeys, type Dict, dict, equal, getIn, isRecord, type Keyword, lookup } from "@model/data";
import { childOrder, type Document, type HoldsDocument, orderParagraphs, type Paragraph } from "../paragraph";
import { footnoteIds } from "../paragraph-text";
import type { ParagraphId, RichText } from "../rich-text";
import { joined, withoutTags } from "./wording";

declare module "../paragraph" {
  interface Paragraph {
    /** Cited sources: the place in the source, and the words before and after the citation. */
    readonly locator?: RichText;
    readonly prefix?: RichText;
    readonly suffix?: RichText;
  }
}

export type CitationItem = {
  /** The source as a CSL-JSON item, just as it came from outside. */
  readonly csljson: unknown;
  readonly locator?: string;
  /** What the locator counts; pages without it. */
  readonly label?: string;
  readonly prefix?: string;
  readonly suffix?: string;
};

export type Person = {
  readonly family: string;
  /** Empty for institutions, as is what follows. */
  readonly given: string;
  /** Such as "Jr." */
  readonly suffix: string;
};

/** What a citation in the text says of its source. */
type Source = {
  readonly people: readonly Person[];
  /** Of a work that has no authors. */
  readonly areEditors: boolean;
  readonly title: string;
  readonly year: string;
};

type Style = {
  readonly and: string;
  /** With more names only the first one stands. */
  readonly mostNames: number;
  /** The label of a page goes without saying in some styles. */
  readonly labelsPages: boolean;
  readonly hasYear: boolean;
  readonly cite: (who: string, year: string, place: string, hasLabel: boolean) => string;
};

const styles: Readonly<Record<string, Style>> = {
  ":apa": {
    and: "&",
    mostNames: 2,
    labelsPages: true,
    hasYear: true,
    cite: (who, year, place) => joined(", ", who, year, place),
  },
  ":chicago": {
    and: "and",
    mostNames: 3,
    labelsPages: false,
    hasYear: true,
    cite: (who, year, place) => joined(", ", joined(year.startsWith("n.d.") ? ", " : " ", who, year), place),
  },
  ":mla": {
    and: "and",
    mostNames: 2,
    labelsPages: false,
    hasYear: false,
    cite: (who, _, place, hasLabel) => joined(hasLabel ? ", " : " ", who, place),
  },
};

const shortLabels: Readonly<Record<string, readonly [one: string, several: string]>> = {
  page: ["p.", "pp."],
  chapter: ["chap.", "chaps."],
  figure: ["fig.", "figs."],
  paragraph: ["para.", "paras."],
  section: ["sec.", "secs."],
  volume: ["vol.", "vols."],
};

export const textAt = (value: unknown, ...path: readonly (Keyword | number)[]): string => {
  const text = getIn(value, path);
  return typeof text === "string" || typeof text === "number" ? String(text).trim() : "";
};

export function peopleAt(item: unknown, key: Keyword): readonly Person[] {
  const people = getIn(item, [key]) ?? [];
  if (!Array.isArray(people)) throw new TypeError("The people of a cited source are no list");
  return people
    .map((person): Person => {
      const family = joined(" ", textAt(person, ":non-dropping-particle"), textAt(person, ":family"));
      const given = joined(" ", textAt(person, ":given"), textAt(person, ":dropping-particle"));
      return textAt(person, ":family")
        ? { family, given, suffix: textAt(person, ":suffix") }
        : { family: textAt(person, ":literal") || given, given: "", suffix: "" };
    })
    .filter(({ family }) => family);
}

export function readSource(item: unknown): Source {
  if (!isRecord(item)) throw new TypeError("A cited source is no CSL-JSON item");
  const authors = peopleAt(item, ":author");
  const people = authors.length > 0 ? authors : peopleAt(item, ":editor");
  const date = textAt(item, ":issued", ":raw") || textAt(item, ":issued", ":literal");
  return {
    people,
    areEditors: authors.length === 0 && people.length > 0,
    title: withoutTags(textAt(item, ":title-short") || textAt(item, ":title")),
    year: textAt(item, ":issued", ":date-parts", 0, 0) || (/\d{4}/.exec(date)?.[0] ?? "n.d."),
  };
}

function readable({ csljson }: CitationItem): Source[] {
  try {
    return [readSource(csljson)];
  } catch {
    // Whoever formats it says so.
    return [];
  }
}

function whoOf({ people, title }: Source, { and, mostNames }: Style): string {
  const names = people.map(({ family }) => family);
  if (names.length === 0) return title || "Anonymous";
  if (names.length > mostNames) return `${names[0]} et al.`;
  if (names.length <= 2) return names.join(` ${and} `);
  return `${names.slice(0, -1).join(", ")}, ${and} ${names.at(-1)}`;
}

/** The titles of works that would read alike, in their order, by what a citation says of each of them. */
export type Alike = ReadonlyMap<string, readonly string[]>;

const wordingOf = (source: Source, style: Style): string =>
  joined(" ", whoOf(source, style), style.hasYear ? source.year : "");

function alikeAmong(sources: readonly Source[], style: Style): Alike {
  const titles = new Map<string, Set<string>>();
  for (const source of sources) {
    const wording = wordingOf(source, style);
    titles.set(wording, (titles.get(wording) ?? new Set()).add(source.title));
  }
  for (const [wording, { size }] of titles) if (size < 2) titles.delete(wording);
  return new Map(Array.from(titles, ([wording, all]) => [wording, [...all].sort()]));
}

/** Who and when. Works that would read alike get a letter after the year, or where no year stands, their title. */
function distinctNames(source: Source, alike: Alike, style: Style): readonly [string, string] {
  const who = whoOf(source, style);
  const index = alike.get(wordingOf(source, style))?.indexOf(source.title) ?? -1;
  if (index < 0) return [who, source.year];
  if (!style.hasYear) return [joined(", ", who, source.title), source.year];
  const letter = String.fromCharCode(97 + index);
  return [who, source.year === "n.d." ? `n.d.-${letter}` : source.year + letter];
}

function cite(item: CitationItem, alike: Alike, style: Style) {
  const { csljson, locator = "", label = "page", prefix, suffix = "" } = item;
  const [who, year] = distinctNames(readSource(csljson), alike, style);
  const number = locator.trim().replace(/(?<=\d)-(?=\d)/g, "–");
  const hasLabel = number !== "" && (style.labelsPages || label !== "page");
  const word = hasLabel ? (shortLabels[label]?.[/[–,&]/.test(number) ? 1 : 0] ?? label) : "";
  const citation = style.cite(who, year, joined(" ", word, number), hasLabel);
  const after = suffix.trim();
  return joined(/^[,.;:]/.test(after) ? "" : " ", joined(" ", prefix?.trim(), citation), after);
}

function styleNamed(name: string | null | undefined): Style {
  const style = styles[name ?? ":apa"];
  if (!style) throw new RangeError(`No citation style ${name}`);
  return style;
}

/**
 * The citation of the items as it stands in the text. Throws for a style or a source that it can't read. Works are
 * told apart from those beside them, or from all that are given.
 */
export function formatCitations(
  items: readonly CitationItem[],
  styleName?: string | null,
  alike?: Alike,
): string {
  const style = styleNamed(styleName);
  const others =
    alike ??
    alikeAmong(
      items.map(({ csljson }) => readSource(csljson)),
      style,
    );
  return `(${items.map((item) => cite(item, others, style)).join("; ")})`;
}

/** The year of a work as the citations of its text have it, with the letter that tells it from others. */
export const citedYear = (csljson: unknown, styleName?: string | null, alike = noneAlike): string =>
  distinctNames(readSource(csljson), alike, styleNamed(styleName))[1];

/** What a child of a footnote cites, if anything. */
export function citationItem(paragraph: Paragraph): CitationItem[] {
  const csljson = getIn(paragraph["zotero-item"], [":csljson"]) ?? getIn(paragraph.metadata, [":csljson"]);
  const { locator, prefix, suffix } = paragraph;
  return csljson ? [{ csljson, locator: locator?.t, prefix: prefix?.t, suffix: suffix?.t }] : [];
}

const citationPageRange = (from: string | undefined, to: string | undefined): string =>
  !from ? "" : !to || to === from ? `p. ${from}` : `pp. ${from}-${to}`;

/** What stands under a quotation: its source as the text would cite it, and its pages. Either may be missing. */
export function citationReference(
  items: readonly CitationItem[],
  pages: unknown,
  styleName?: string,
): string {
  const range = citationPageRange(textAt(pages, 0), textAt(pages, 1));
  try {
    return joined(" ", items.length > 0 ? formatCitations(items, styleName) : "", range);
  } catch {
    // Sources come from outside; one that can't be read must not take the quotation with it.
    return range;
  }
}

const noneAlike: Alike = new Map();

type AlikeWorks = {
  readonly document: Document;
  readonly style: string | null | undefined;
  /** Among all footnotes, also those without a marker. */
  readonly anywhere: Alike;
  readonly inText: Alike;
};

/** By the list of footnotes, which stays while the text changes. */
const known = new WeakMap<readonly ParagraphId[], AlikeWorks>();

const isOfCitations = (paragraph: Paragraph | undefined): boolean =>
  Boolean(paragraph?.kind === ":footnote" || paragraph?.["zotero-item"] || paragraph?.metadata);

/** The works that the text cites and that would read alike. Asked with every key, so it reads what has changed. */
export function alikeInText(state: HoldsDocument, styleName?: string | null): Alike {
  const { document } = state;
  const style = styles[styleName ?? ":apa"];
  if (!document?.footnotes?.length || !style) return noneAlike;
  const found = known.get(document.footnotes);
  const last = found?.style === styleName ? found : undefined;
  if (last?.document === document) return last.inText;

  const before = last?.document;
  const changes = (before ? changedKeys(before.paragraphs, document.paragraphs) : []).map(
    (id) => [lookup(before?.paragraphs, id), lookup(document.paragraphs, id)] as const,
  );
  const worksOf = (footnotes: readonly ParagraphId[]) =>
    footnotes.flatMap((id) => orderParagraphs(state, childOrder(id)).flatMap(citationItem).flatMap(readable));
  const areWorksSame = last && !changes.some((pair) => pair.some(isOfCitations));
  const anywhere = areWorksSame ? last.anywhere : alikeAmong(worksOf(document.footnotes), style);

  const markersOf = (paragraph: Paragraph | undefined) => footnoteIds(paragraph ? [paragraph] : []);
  const areMarkersSame =
    before?.["paragraph-order"] === document["paragraph-order"] &&
    changes.every(([old, now]) => equal(markersOf(old), markersOf(now)));
  const isTextSame = areWorksSame && (anywhere.size === 0 || areMarkersSame);
  const inText = isTextSame
    ? last.inText
    : anywhere.size > 0
      ? alikeAmong(worksOf(footnoteIds(orderParagraphs(state))), style)
      : noneAlike;
  known.set(document.footnotes, { document, style: styleName, anywhere, inText });
  return inText;
}

export type CitationFailure = (footnoteId: ParagraphId, error: unknown) => void;

/** What stands in place of a footnote's marker. One that cites nothing, or can't be formatted, keeps its marker. */
export function footnoteCitation(
  state: HoldsDocument,
  id: ParagraphId,
  style: string | null | undefined,
  onFailure?: CitationFailure,
): string | undefined {
  const items = orderParagraphs(state, childOrder(id)).flatMap(citationItem);
  try {
    return items.length > 0 ? formatCitations(items, style, alikeInText(state, style)) : undefined;
  } catch (error) {
    onFailure?.(id, error);
    return undefined;
  }
}

export function footnoteCitations(
  state: HoldsDocument,
  style: string | null | undefined,
  onFailure?: CitationFailure,
): Dict<ParagraphId, string> | undefined {
  const citations: [ParagraphId, string][] = [];
  for (const id of state.document?.footnotes ?? []) {
    const citation = footnoteCitation(state, id, style, onFailure);
    if (citation) citations.push([id, citation]);
  }
  return citations.length > 0 ? dict(citations) : undefined;
}
