import { getIn, type Keyword } from "@model/data";
import { monthNames } from "../dates";
import { newParagraph } from "../new-paragraph";
import type { Paragraph } from "../paragraph";
import type { RichText } from "../rich-text";
import {
  type Alike,
  type CitationItem,
  citedYear,
  initials,
  type Person,
  peopleAt,
  readSource,
  type Source,
  textAt,
  titleIn,
} from "./citations";
import { closed, joined, slanted, titleKey, withoutTags, withSlantedMarks, workKey } from "./wording";

type Work = Source & {
  /** Of an article or a page. */
  readonly month: string;
  readonly day: string;
  /** Whether its day tells more than a volume. */
  readonly isDaily: boolean;
  /** The journal, book or site that it stands in. */
  readonly container: string;
  /** Of a book. */
  readonly isChapter: boolean;
  /** What kind of thesis it is. */
  readonly thesis: string;
  readonly volume: string;
  readonly issue: string;
  readonly pages: string;
  readonly publisher: string;
  readonly address: string;
  /** Of the book, or of the one that the chapter stands in. */
  readonly editors: readonly Person[];
  readonly edition: string;
  readonly translators: readonly Person[];
};

const chapterTypes = new Set([
  "chapter",
  "paper-conference",
  "entry",
  "entry-dictionary",
  "entry-encyclopedia",
]);
const dailyTypes = new Set(["webpage", "post", "post-weblog", "article-newspaper", "article-magazine"]);

function editionOf(item: unknown): string {
  const text = textAt(item, ":edition");
  const number = /^(\d+)(st|nd|rd|th)?$/.exec(text)?.[1];
  if (!number) return text;
  const ending = /1\d$/.test(number) ? "th" : (["th", "st", "nd", "rd"][Number(number) % 10] ?? "th");
  return number === "1" ? "" : `${number}${ending} ed.`;
}

function readWork(item: unknown, year: string, hasInitials = false): Work {
  const source = readSource(item);
  const { form, people, areEditors } = source;
  const shown = (all: readonly Person[]) =>
    hasInitials ? all.map((person) => ({ ...person, given: initials(person.given) })) : all;
  // An odd list of those who only helped must not take the work with it.
  const helpersAt = (key: Keyword) => (Array.isArray(getIn(item, [key])) ? shown(peopleAt(item, key)) : []);
  const type = textAt(item, ":type");
  const container = withoutTags(textAt(item, ":container-title"));
  const isChapter = form === ":part" && chapterTypes.has(type);
  const isDaily = dailyTypes.has(type);
  const partOfDate = (part: number) => textAt(item, ":issued", ":date-parts", 0, part);
  const hasMonth = isDaily || (form === ":part" && !isChapter);
  const doi = textAt(item, ":DOI").replace(/^(?:https?:\/\/(?:dx\.)?doi\.org\/|doi:\s*)/i, "");
  return {
    ...source,
    people: shown(people),
    title: withoutTags(textAt(item, ":title")) || source.title,
    year,
    month: (hasMonth && monthNames[Number(partOfDate(1)) - 1]) || "",
    day: isDaily ? partOfDate(2) : "",
    isDaily,
    container,
    isChapter,
    thesis: form === ":thesis" ? textAt(item, ":genre") || "Thesis" : "",
    volume: textAt(item, ":volume"),
    issue: textAt(item, ":issue"),
    pages: textAt(item, ":page").replace(/-+/g, "–"),
    publisher: textAt(item, ":publisher"),
    address: doi ? `https://doi.org/${doi}` : textAt(item, ":URL"),
    // Those of a journal go without saying.
    editors: areEditors || (form === ":part" && !isChapter) ? [] : helpersAt(":editor"),
    edition: editionOf(item),
    translators: helpersAt(":translator"),
  };
}

const sentences = (...parts: readonly (string | false)[]): string =>
  joined(" ", ...parts.map((part) => part && closed(part)));
const labelled = (label: string, value: string): string => value && `${label} ${value}`;
const pagesOf = ({ pages }: Work): string => labelled(/[–,]/.test(pages) ? "pp." : "p.", pages);
const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

function listed(names: readonly string[], and: string): string {
  const [first = "", ...others] = names;
  const last = others.pop();
  if (!last) return first;
  // "Ash, Ann, and Ben Birch", but "Ann Ash and Ben Birch"
  const comma = others.length > 0 || first.includes(",") ? "," : "";
  return `${[first, ...others].join(", ")}${comma} ${and} ${last}`;
}

const inList = ({ family, given, suffix }: Person): string => joined(", ", family, given, suffix);
const inText = ({ family, given, suffix }: Person): string => joined(" ", given, family, suffix);
/** The first one has the family name in front, since the list is sorted by it. */
const fullNames = ([first, ...others]: readonly Person[]): readonly string[] =>
  first ? [inList(first), ...others.map(inText)] : [];

/** "edited by Ann Reed and Ben Hale" */
const helpers = ({ editors, translators }: Work): string =>
  joined(
    ", ",
    labelled("edited by", listed(editors.map(inText), "and")),
    labelled("translated by", listed(translators.map(inText), "and")),
  );

function apa(work: Work): string {
  const { people, areEditors, editors, translators, volume, issue, publisher } = work;
  const editorsAre = ({ length }: readonly Person[]) => (length > 1 ? "Eds." : "Ed.");
  const names = people.map(inList);
  const all = names.length > 20 ? `${names.slice(0, 19).join(", ")}, … ${names.at(-1)}` : listed(names, "&");
  const who = joined(" ", all, areEditors && `(${editorsAre(people)})`);

  const isWhole = work.form !== ":part";
  const container = isWhole ? work.container : slanted(work.container);
  const editedBy = listed(editors.map(inText), "&");
  const translatedBy = joined(", ", listed(translators.map(inText), "&"), translators.length > 0 && "Trans.");
  const place = joined(", ", work.edition, labelled("Vol.", volume), pagesOf(work));
  const more = isWhole
    ? joined("; ", editedBy && `${editedBy}, ${editorsAre(editors)}`, translatedBy, place)
    : translatedBy;
  const title = joined(
    " ",
    isWhole ? slanted(work.title) : work.title,
    more && `(${more})`,
    work.thesis && `[${work.thesis}]`,
  );
  const book = joined(", ", editedBy && `${editedBy} (${editorsAre(editors)})`, container);
  const where = work.isChapter
    ? joined(" ", "In", book, place && `(${place})`)
    : joined(", ", container, !isWhole && slanted(volume) + (issue && `(${issue})`), !isWhole && work.pages);
  const when = `(${joined(", ", work.year, work.isDaily && joined(" ", work.month, work.day))})`;
  return joined(" ", sentences(who || title, when, who && title, where, publisher), work.address);
}

function chicago(work: Work): string {
  const { people, areEditors, year, month, edition, volume, issue, pages } = work;
  const container = work.form === ":page" ? work.container : slanted(work.container);
  const names = fullNames(people);
  const all = names.length > 10 ? `${names.slice(0, 7).join(", ")}, et al.` : listed(names, "and");
  const who = joined(", ", all, areEditors && (names.length > 1 ? "eds." : "ed."));
  const title = titleIn(":chicago", work);
  // The year without its letter.
  const date = month && `${joined(" ", month, work.day)}, ${Number.parseInt(year, 10)}`;
  const details = work.isChapter
    ? [`In ${joined(", ", container, edition, labelled("vol.", volume), helpers(work), pages)}`]
    : [
        capitalised(helpers(work)),
        edition,
        work.isDaily
          ? joined(work.form === ":page" ? ". " : ", ", container, date)
          : container
            ? joined(issue ? ": " : ":", joined(" ", container, volume, issue && `(${issue})`), pages)
            : labelled("Vol.", volume),
      ];
  const publisher = joined(", ", work.thesis, work.publisher);
  return sentences(who || title, year, who && title, ...details, publisher, work.address);
}

function mla(work: Work): string {
  const { people, areEditors, month, publisher, thesis } = work;
  const container = slanted(work.container);
  const names = fullNames(people);
  const all = names.length > 2 ? `${names[0]}, et al.` : listed(names, "and");
  const who = joined(", ", all, areEditors && (names.length > 1 ? "editors" : "editor"));
  const title = titleIn(":mla", work);
  const year = work.year === "n.d." ? "" : work.year;
  if (thesis) return sentences(who, title, year, joined(", ", publisher, thesis, work.address));
  const shortMonth = month.length > 4 ? `${month.slice(0, month === "September" ? 4 : 3)}.` : month;
  const where = joined(
    ", ",
    container,
    container ? helpers(work) : capitalised(helpers(work)),
    work.edition,
    labelled("vol.", work.volume),
    labelled("no.", work.issue),
    publisher,
    joined(" ", work.day, shortMonth, year),
    pagesOf(work),
    work.address,
  );
  return sentences(who, title, where);
}

type ListStyle = {
  readonly hasInitials?: boolean;
  readonly entry: (work: Work) => string;
  /** What the works of the same people are sorted by. */
  readonly order: (work: Work) => readonly string[];
};

const byTitle = ({ title }: Work) => [titleKey(title)];
const byYear = (work: Work) => [work.year, ...byTitle(work)];

const listStyles: Readonly<Record<string, ListStyle>> = {
  ":apa": { entry: apa, order: byYear, hasInitials: true },
  ":chicago": { entry: chicago, order: byYear },
  ":mla": { entry: mla, order: byTitle },
};

const { compare } = new Intl.Collator("en-US", { ignorePunctuation: true });

/** Name by name, so that "Smith" comes before "Smith-Jones". */
function compareAll(a: readonly string[], b: readonly string[]): number {
  for (let k = 0; k < Math.max(a.length, b.length); k++) {
    const order = compare(a[k] ?? "", b[k] ?? "");
    if (order !== 0) return order;
  }
  return 0;
}

/** The cited works: sorted, each once. Throws as `formatCitations` does. */
export function formatBibliography(
  items: readonly CitationItem[],
  styleName?: string | null,
  alike?: Alike,
): readonly RichText[] {
  const style = listStyles[styleName ?? ":apa"];
  if (!style) throw new RangeError(`No citation style ${styleName}`);
  const works = new Map<string, readonly [entry: string, order: readonly string[]]>();
  for (const { csljson } of items) {
    const work = readWork(csljson, citedYear(csljson, styleName, alike), style.hasInitials);
    const entry = style.entry(work);
    // The chapters of a book may share its DOI.
    const key = workKey(work.address.includes("doi.org/") ? `${work.address} ${work.title}` : entry);
    if (works.has(key)) continue;
    const names = work.people.flatMap(({ family, given }) => [family, given]);
    // What is empty comes first: a work of one author before those with others.
    works.set(key, [entry, [...(names.length > 0 ? names : byTitle(work)), "", ...style.order(work)]]);
  }
  return [...works.values()]
    .sort(([, a], [, b]) => compareAll(a, b))
    .map(([entry]) => withSlantedMarks(entry));
}

/** All lines but the first are set in, whatever is chosen for the text. */
export const entryParagraph = (content: RichText): Paragraph =>
  newParagraph(":general", { content, format: { "indent-first": -1.27 } });
