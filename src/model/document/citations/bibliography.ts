import { getIn } from "@model/data";
import { monthNames } from "../dates";
import { type Alike, type CitationItem, citedYear, joined, readSource, textAt } from "./citations";

type Person = { readonly family: string; readonly given: string };

type Work = {
  readonly people: readonly Person[];
  readonly title: string;
  readonly year: string;
  /** The journal, book or site that it stands in. */
  readonly container: string;
  readonly volume: string;
  readonly issue: string;
  readonly pages: string;
  readonly publisher: string;
  readonly address: string;
  /** Of the book that a chapter stands in. */
  readonly editors: readonly Person[];
  /** Of the book, or of the one that the chapter stands in. */
  readonly edition: string;
  readonly isChapter: boolean;
  /** Of a web page, such as "March 4". */
  readonly day: string;
};

function peopleOf(item: unknown): readonly Person[] {
  const { names, givenNames } = readSource(item);
  return names.map((family, index) => ({ family, given: givenNames[index] ?? "" }));
}

function editionOf(item: unknown): string {
  const text = textAt(item, ":edition");
  const number = /^(\d+)(st|nd|rd|th)?$/.exec(text)?.[1];
  if (!number) return text;
  const ending = /1\d$/.test(number) ? "th" : (["th", "st", "nd", "rd"][Number(number) % 10] ?? "th");
  return number === "1" ? "" : `${number}${ending} ed.`;
}

function dayOf(item: unknown): string {
  const [month, day] = [1, 2].map((part) => textAt(item, ":issued", ":date-parts", 0, part));
  const name = monthNames[Number(month) - 1];
  return name ? joined(" ", name, day) : "";
}

function readWork(item: unknown, year: string): Work {
  const { title } = readSource(item);
  const type = textAt(item, ":type");
  const isChapter = type === "chapter";
  const doi = textAt(item, ":DOI");
  return {
    people: peopleOf(item),
    editors: isChapter ? peopleOf({ author: getIn(item, [":editor"]) }) : [],
    edition: editionOf(item),
    isChapter,
    day: type === "webpage" || type === "post-weblog" ? dayOf(item) : "",
    title: textAt(item, ":title") || title,
    year,
    container: textAt(item, ":container-title"),
    volume: textAt(item, ":volume"),
    issue: textAt(item, ":issue"),
    pages: textAt(item, ":page").replace(/-+/g, "–"),
    publisher: textAt(item, ":publisher"),
    address: doi ? `https://doi.org/${doi}` : textAt(item, ":URL"),
  };
}

const closed = (text: string): string => (text === "" || /[.?!]”?$/.test(text) ? text : `${text}.`);
const sentences = (...parts: readonly string[]): string => joined(" ", ...parts.map(closed));
const labelled = (label: string, value: string): string => value && `${label} ${value}`;

const listed = (names: readonly string[], and: string): string =>
  names.length < 2 ? (names[0] ?? "") : `${names.slice(0, -1).join(", ")}, ${and} ${names.at(-1)}`;

const initials = (given: string): string => given.replace(/(\p{L})[\p{L}\p{M}'’]*\.?/gu, "$1.");
const withInitials = ({ family, given }: Person): string => joined(", ", family, initials(given));

/** The first one has the family name in front, since the list is sorted by it. */
const fullNames = (people: readonly Person[]): readonly string[] =>
  people.map(({ family, given }, index) =>
    index === 0 ? joined(", ", family, given) : joined(" ", given, family),
  );

/** "edited by Ann Reed and Ben Hale" */
const editedBy = ({ editors }: Work): string =>
  labelled(
    "edited by",
    listed(
      editors.map(({ family, given }) => joined(" ", given, family)),
      "and",
    ),
  );

const quotedInContainer = ({ title, container }: Work): string =>
  container && title ? `“${closed(title)}”` : title;

/** "In A. Reed & B. Hale (Eds.), Rivers (2nd ed., pp. 3–9)" */
function apaBook({ editors, container, edition, pages }: Work): string {
  const names = editors.map(({ family, given }) => joined(" ", initials(given), family));
  const who = names.length === 2 ? names.join(" & ") : listed(names, "&");
  const role = who && `${who} (${names.length > 1 ? "Eds." : "Ed."})`;
  const place = joined(", ", edition, labelled(pages.includes("–") ? "pp." : "p.", pages));
  return joined(" ", "In", joined(", ", role, container), place && `(${place})`);
}

function apa(work: Work): string {
  const { people, year, day, container, volume, issue, pages, publisher, address } = work;
  const title = joined(" ", work.title, !work.isChapter && work.edition && `(${work.edition})`);
  const who = listed(people.map(withInitials), "&");
  const where =
    work.isChapter && container
      ? apaBook(work)
      : joined(", ", container, volume + (issue && `(${issue})`), pages);
  const when = `(${joined(", ", year, day)})`;
  return joined(" ", sentences(who || title, when, who && title, where, publisher), address);
}

function chicago(work: Work): string {
  const { people, year, container, edition, volume, issue, pages, publisher, address } = work;
  const who = listed(fullNames(people), "and");
  const title = quotedInContainer(work);
  const where =
    work.isChapter && container
      ? `In ${joined(", ", container, edition, editedBy(work), pages)}`
      : joined(": ", joined(" ", container, volume, issue && `(${issue})`), pages);
  const editionAlone = work.isChapter ? "" : edition;
  return sentences(who || title, year, who && title, editionAlone, where, publisher, address);
}

function mla(work: Work): string {
  const { people, year, container, edition, volume, issue, pages, publisher, address } = work;
  const names = fullNames(people);
  const where = joined(
    ", ",
    container,
    editedBy(work),
    edition,
    labelled("vol.", volume),
    labelled("no.", issue),
    publisher,
    year === "n.d." ? "" : year,
    labelled(pages.includes("–") ? "pp." : "p.", pages),
    address,
  );
  const who = names.length > 2 ? `${names[0]}, et al.` : listed(names, "and");
  return sentences(who, quotedInContainer(work), where);
}

const entryByStyle: Readonly<Record<string, (work: Work) => string>> = {
  ":apa": apa,
  ":chicago": chicago,
  ":mla": mla,
};

/** The cited works in plain text: sorted, each once, a line for each. Throws as `formatCitations` does. */
export function formatBibliography(
  items: readonly CitationItem[],
  styleName?: string | null,
  alike: Alike = new Map(),
): string {
  const entryOf = entryByStyle[styleName ?? ":apa"];
  if (!entryOf) throw new RangeError(`No citation style ${styleName}`);
  const entries = new Set(
    items.map(({ csljson }) => entryOf(readWork(csljson, citedYear(csljson, styleName, alike)))),
  );
  return [...entries].sort(new Intl.Collator("en-US", { ignorePunctuation: true }).compare).join("\n");
}
