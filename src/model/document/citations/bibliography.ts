import { type CitationItem, joined, readSource, textAt } from "./citations";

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
};

function readWork(item: unknown): Work {
  const { names, givenNames, title, year } = readSource(item);
  const doi = textAt(item, ":DOI");
  return {
    people: names.map((family, index) => ({ family, given: givenNames[index] ?? "" })),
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

const withInitials = ({ family, given }: Person): string =>
  joined(", ", family, given.replace(/(\p{L})[\p{L}\p{M}'’]*\.?/gu, "$1."));

/** The first one has the family name in front, since the list is sorted by it. */
const fullNames = (people: readonly Person[]): readonly string[] =>
  people.map(({ family, given }, index) =>
    index === 0 ? joined(", ", family, given) : joined(" ", given, family),
  );

const quotedInContainer = ({ title, container }: Work): string =>
  container && title ? `“${closed(title)}”` : title;

function apa({ people, title, year, container, volume, issue, pages, publisher, address }: Work): string {
  const who = listed(people.map(withInitials), "&");
  const where = joined(", ", container, volume + (issue && `(${issue})`), pages);
  return joined(" ", sentences(who || title, `(${year})`, who && title, where, publisher), address);
}

function chicago(work: Work): string {
  const { people, year, container, volume, issue, pages, publisher, address } = work;
  const who = listed(fullNames(people), "and");
  const title = quotedInContainer(work);
  const where = joined(": ", joined(" ", container, volume, issue && `(${issue})`), pages);
  return sentences(who || title, year, who && title, where, publisher, address);
}

function mla(work: Work): string {
  const { people, year, container, volume, issue, pages, publisher, address } = work;
  const names = fullNames(people);
  const where = joined(
    ", ",
    container,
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
export function formatBibliography(items: readonly CitationItem[], styleName?: string | null): string {
  const entryOf = entryByStyle[styleName ?? ":apa"];
  if (!entryOf) throw new RangeError(`No citation style ${styleName}`);
  const entries = new Set(items.map(({ csljson }) => entryOf(readWork(csljson))));
  return [...entries].sort(new Intl.Collator("en-US", { ignorePunctuation: true }).compare).join("\n");
}
