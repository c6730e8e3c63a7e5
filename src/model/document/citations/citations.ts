import { changedKeys, type Dict, dict, equal, getIn, isRecord, type Keyword, lookup } from "@model/data";
import { childOrder, type Document, type HoldsDocument, orderParagraphs, type Paragraph } from "../paragraph";
import { footnoteIds } from "../paragraph-text";
import type { ParagraphId, RichText } from "../rich-text";
import { joined, quoted, slanted, withoutTags, withSlantedMarks, workKey } from "./wording";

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

/** A title is quoted or slanted by this and by the style. A part stands in a journal or book. */
type WorkForm = ":part" | ":page" | ":thesis" | ":whole";

/** What a citation in the text says of its source. */
export type Source = {
  readonly form: WorkForm;
  readonly people: readonly Person[];
  /** Of a work that has no authors. */
  readonly areEditors: boolean;
  readonly title: string;
  /** Or "in press", as the work has it. */
  readonly year: string;
};

type Style = {
  readonly and: string;
  /** With more names only the first one stands. */
  readonly mostNames: number;
  /** The label of a page goes without saying in some styles. */
  readonly labelsPages: boolean;
  readonly hasYear: boolean;
  /** Other titles are slanted. */
  readonly quotes: readonly WorkForm[];
  readonly cite: (who: string, year: string, place: string, hasLabel: boolean) => string;
};

const styles: Readonly<Record<string, Style>> = {
  ":apa": {
    and: "&",
    mostNames: 2,
    labelsPages: true,
    hasYear: true,
    quotes: [":part"],
    cite: (who, year, place) => joined(", ", who, year, place),
  },
  ":chicago": {
    and: "and",
    mostNames: 3,
    labelsPages: false,
    hasYear: true,
    quotes: [":part", ":page", ":thesis"],
    cite: (who, year, place) => joined(", ", joined(/^\d/.test(year) ? " " : ", ", who, year), place),
  },
  ":mla": {
    and: "and",
    mostNames: 2,
    labelsPages: false,
    hasYear: false,
    quotes: [":part", ":page"],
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

export const initials = (given: string): string => given.replace(/(\p{Lu})[\p{L}\p{M}'’]*\.?/gu, "$1.");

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

const pageTypes = new Set(["webpage", "post"]);

export function readSource(item: unknown): Source {
  if (!isRecord(item)) throw new TypeError("A cited source is no CSL-JSON item");
  const authors = peopleAt(item, ":author");
  const people = authors.length > 0 ? authors : peopleAt(item, ":editor");
  const date = textAt(item, ":issued", ":raw") || textAt(item, ":issued", ":literal");
  const type = textAt(item, ":type");
  const isPart = textAt(item, ":container-title") !== "";
  return {
    form: type === "thesis" ? ":thesis" : pageTypes.has(type) ? ":page" : isPart ? ":part" : ":whole",
    people,
    areEditors: authors.length === 0 && people.length > 0,
    title: withoutTags(textAt(item, ":title-short") || textAt(item, ":title")),
    year: textAt(item, ":issued", ":date-parts", 0, 0) || /\d{4}/.exec(date)?.[0] || date || "n.d.",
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

/** What tells the works of a text apart that a citation alone would not. */
export type Alike = {
  /** Several first authors have them, who get their initials. */
  readonly familyNames: ReadonlySet<string>;
  /** The keys of those of works that would still read alike, in their order, by what a citation says of each of them. */
  readonly titles: ReadonlyMap<string, readonly string[]>;
};

const noneAlike: Alike = { familyNames: new Set(), titles: new Map() };

type Titled = Pick<Source, "form" | "title">;

const citedTitle = ({ form, title }: Titled, { quotes }: Style): string =>
  quotes.includes(form) ? quoted(title) : slanted(title);

/** As the styles of the text have it, in the list of references, too. */
export const titleIn = (styleName: string, work: Titled): string => citedTitle(work, styleNamed(styleName));

function whoOf(source: Source, style: Style, familyNames: Alike["familyNames"]): string {
  const { and, mostNames } = style;
  const [first, ...others] = source.people;
  if (!first) return citedTitle(source, style) || "Anonymous";
  const { family, given } = first;
  const names = [
    familyNames.has(family) ? joined(" ", initials(given), family) : family,
    ...others.map((person) => person.family),
  ];
  if (names.length > mostNames) return `${names[0]} et al.`;
  if (names.length <= 2) return names.join(` ${and} `);
  return `${names.slice(0, -1).join(", ")}, ${and} ${names.at(-1)}`;
}

const wordingOf = (source: Source, style: Style, familyNames: Alike["familyNames"]): string =>
  joined(" ", whoOf(source, style, familyNames), style.hasYear ? source.year : "");

/** What stands several times under one key. */
function severalBy<Item>(
  items: readonly Item[],
  entryOf: (item: Item) => readonly [key: string, value: string],
) {
  const found = new Map<string, Set<string>>();
  for (const [key, value] of items.map(entryOf)) found.set(key, (found.get(key) ?? new Set()).add(value));
  return [...found].filter(([, { size }]) => size > 1);
}

function alikeAmong(sources: readonly Source[], style: Style): Alike {
  // Libraries are at odds about further initials of one person.
  const people = sources.flatMap(({ people: [first] }) => (first?.given ? [first] : []));
  const namesakes = severalBy(people, ({ family, given }) => [family, given.charAt(0)]);
  const familyNames = new Set(namesakes.map(([name]) => name));
  const titles = severalBy(sources, (source) => [
    wordingOf(source, style, familyNames),
    workKey(source.title),
  ]);
  if (familyNames.size + titles.length === 0) return noneAlike;
  return { familyNames, titles: new Map(titles.map(([wording, all]) => [wording, [...all].sort()])) };
}

/** Who and when. Works that would read alike get a letter after the year, or where no year stands, their title. */
function distinctNames(source: Source, alike: Alike, style: Style): readonly [string, string] {
  const who = whoOf(source, style, alike.familyNames);
  const titles = alike.titles.get(wordingOf(source, style, alike.familyNames));
  const index = titles?.indexOf(workKey(source.title)) ?? -1;
  if (index < 0) return [who, source.year];
  if (!style.hasYear) return [joined(", ", who, citedTitle(source, style)), source.year];
  const letter = String.fromCharCode(97 + index);
  return [who, joined(/\d$/.test(source.year) ? "" : "-", source.year, letter)];
}

/** "12", "A3" or "xii", but not "chap. 3". */
const PAGE_NUMBER = /^(?:\p{L}?\d|[ivxlcdm]+(?![\p{L}.]))/iu;

function cite(item: CitationItem, alike: Alike, style: Style): string {
  const { csljson, locator = "", label = "page", prefix, suffix = "" } = item;
  const [who, year] = distinctNames(readSource(csljson), alike, style);
  const number = locator
    .trim()
    .replace(/^pp?\.\s*/, "")
    .replace(/(?<=\d|\b[ivxlcdm]+)-(?=\d|[ivxlcdm]+\b)/gi, "–");
  const isPage = label === "page" && PAGE_NUMBER.test(number);
  const isLabelled = isPage ? style.labelsPages : label !== "page" && number !== "";
  const word = isLabelled ? (shortLabels[label]?.[/[–,&]/.test(number) ? 1 : 0] ?? label) : "";
  const citation = style.cite(who, year, joined(" ", word, number), !isPage).replaceAll("”,", ",”");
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
export function citationOf(
  items: readonly CitationItem[],
  styleName?: string | null,
  alike?: Alike,
): RichText {
  const style = styleNamed(styleName);
  const others =
    alike ??
    alikeAmong(
      items.map(({ csljson }) => readSource(csljson)),
      style,
    );
  return withSlantedMarks(`(${items.map((item) => cite(item, others, style)).join("; ")})`);
}

/** For places that show plain text. */
export const formatCitations = (...given: Parameters<typeof citationOf>): string => citationOf(...given).t;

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
  const isTextSame = areWorksSame && (anywhere === noneAlike || areMarkersSame);
  const inText = isTextSame
    ? last.inText
    : anywhere === noneAlike
      ? noneAlike
      : alikeAmong(worksOf(footnoteIds(orderParagraphs(state))), style);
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
): RichText | undefined {
  const items = orderParagraphs(state, childOrder(id)).flatMap(citationItem);
  try {
    return items.length > 0 ? citationOf(items, style, alikeInText(state, style)) : undefined;
  } catch (error) {
    onFailure?.(id, error);
    return undefined;
  }
}

/** As plain text: on the page all of it is slanted. */
export function footnoteCitations(
  state: HoldsDocument,
  style: string | null | undefined,
  onFailure?: CitationFailure,
): Dict<ParagraphId, string> | undefined {
  const citations: [ParagraphId, string][] = [];
  for (const id of state.document?.footnotes ?? []) {
    const citation = footnoteCitation(state, id, style, onFailure);
    if (citation) citations.push([id, citation.t]);
  }
  return citations.length > 0 ? dict(citations) : undefined;
}
