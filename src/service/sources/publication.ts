// Who wrote a printed paper and when it was published, as its first pages say it. The file itself knows better only
// when it was made, which is no year to cite.
import {
  commonest,
  type PrintedPage,
  type PrintedRow,
  rowsOf,
  rowText,
} from "@model/files/import/printed-rows";
import { AND, authorsOf, BY, isInstitution, issuedOf } from "@model/notes/source-work";

type Line = { readonly text: string; readonly size: number };

const YEAR = "((?:19|20)\\d\\d)";
const ENDS_WITH_YEAR = new RegExp(`[\\s,(]+${YEAR}\\)?\\.?$`);
const IS_NOTICE = new RegExp(
  `(?:©|\\(c\\)|^\\W*(?:copyright|(?:first )?published|publication date)\\b).*?\\b${YEAR}\\b`,
  "i",
);
/** "Vol. 12, No. 3, 2019" or "12 (2019) 44-61". */
const IS_VOLUME = new RegExp(`\\bvol(?:ume)?\\b.*?\\b${YEAR}\\b|\\b\\d+ ?\\(${YEAR}\\),? ?\\w*\\d`, "i");

const NAME = "\\p{Lu}[\\p{L}'’-]+";
const IS_PERSON = new RegExp(
  `^(?:${NAME}|(?:\\p{Lu}\\.-?)+)(?: (?:${NAME}|(?:\\p{Lu}\\.-?)+|v[ao]n|de[rnl]?|d[aiu]|l[ae]|bin|ibn|al))* ${NAME}$`,
  "u",
);
const IS_PLACE =
  /@|\b(?:universit|institut|department|facult|school|college|academ|laborator|cent(?:er|re)\b|hospital|museum)/i;
/** In the name of an institution, and seldom in a subtitle. */
const IS_OFFICE =
  /\b(?:agency|association|authority|bank|bureau|commission|committee|council|foundation|group|minist\p{L}+|nations|office|organi[sz]ation|services?|society|team|trust|union)\b/iu;
const IS_TITLE =
  /\b(?:journal|review|stud(?:y|ies)|thesis|essay|paper|draft|overview|research|sciences?|proceedings|conference|society|press|report|letters|volume|issue|january|february|march|april|may|june|july|august|september|october|november|december)\b/i;

/** Or a season. */
const MONTH =
  "(?:(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)\\p{Ll}*\\.?|spring|summer|autumn|fall|winter)";
/** A line that is nothing but a date: "12 March 2019", "March 12, 2019", "Spring 2019", "2019". */
const IS_DATE = new RegExp(`^(?:\\d{1,2}\\.? )?(?:${MONTH},? )?(?:\\d{1,2}, )?${YEAR}$`, "iu");

/** Each word has a capital, but for the small ones between them. */
const IS_NAME_OF_INSTITUTION =
  /^\p{Lu}[\p{L}\p{N}.'’-]*(?:,? (?:\p{Lu}[\p{L}\p{N}.'’-]*|&|and|of|for|the|on|und|für|de[rsl]?|et|l[ae]s?|di|del?la))*$/u;

/** They lead to the institution of whoever has the name. */
const MARKS_BEHIND_NAME = /(?<=\p{L})[\d*†‡§⁰¹²³⁴-⁹]+(?:, ?[\d*†‡§⁰¹²³⁴-⁹]+)*/gu;

/** The people whom a line names, if it says nothing else. The institution right below the title is an author, too. */
function peopleIn(line: string, isBelowTitle: boolean): readonly object[] {
  const names = line.replace(MARKS_BEHIND_NAME, "").replace(BY, "");
  if (IS_TITLE.test(names) || (IS_PLACE.test(names) && !isBelowTitle)) return [];
  if (isInstitution(names)) {
    // "Maria Jones, University of Bern" isn't the name of one.
    const isOne = isInstitution(names.split(",")[0]!) && IS_NAME_OF_INSTITUTION.test(names);
    return isOne ? authorsOf(names) : [];
  }
  const each = names
    .split(AND)
    .flatMap((part) => part.split(/\s*[,;]\s*/))
    .filter(Boolean);
  return each.every((name) => IS_PERSON.test(name)) ? authorsOf(each.join("; ")) : [];
}

/** The line below the title, or one that says itself that it names the authors. */
function bylineOf(lines: readonly Line[]) {
  const largest = Math.max(...lines.map(({ size }) => size));
  for (const [index, { text, size }] of lines.entries()) {
    const year = ENDS_WITH_YEAR.exec(text)?.[1];
    const isBelowTitle = size < largest && lines[index - 1]?.size === largest;
    const people = index > 0 ? peopleIn(text.replace(ENDS_WITH_YEAR, ""), isBelowTitle) : [];
    const below = lines.slice(index + 1, index + 4).map((line) => line.text);
    const date = below
      .map((line) => (IS_DATE.exec(line) ?? ((IS_PLACE.test(line) && ENDS_WITH_YEAR.exec(line)) || []))[1])
      .find(Boolean);
    const isSigned = isInstitution(text)
      ? date && (IS_PLACE.test(text) || IS_OFFICE.test(text))
      : people.length > 1 || IS_PLACE.test(below[0] ?? "") || date;
    if (people.length > 0 && (year || BY.test(text) || (isBelowTitle && isSigned)))
      return { people, year: year ?? date };
  }
  const titleEnd = lines.findIndex(({ size }, index) => size < largest && lines[index - 1]?.size === largest);
  const dates = lines.slice(titleEnd, titleEnd + 4).map(({ text }) => IS_DATE.exec(text)?.[1]);
  return { people: [], year: titleEnd > 0 ? dates.find(Boolean) : undefined };
}

const FIRST_LINES = 24;

/** A program's own name for the file tells nothing of the work, nor does a publisher's number for it. */
const IS_FILE_NAME =
  /\.(?:docx?|odt|rtf|pages|pdf|indd|tex|dvi|qxd|pptx?|html?)$|^(?:untitled|layout \d+|document\d*|slide \d+)$|^(?:pii|doi):|^\S+ \d+\.\.\d+$|^[!-~]*[\d_][!-~]*$/i;

/** What the file calls the work, or else the largest lines of its first page. */
export function titleOf(pages: readonly PrintedPage[], given: string): string {
  const named = given.replace(/^Microsoft (?:Office )?\w+ - /, "").trim();
  if (named && !IS_FILE_NAME.test(named)) return named;
  const rows = pages[0] ? rowsOf(pages[0]) : [];
  const sizes = rows.map(({ size }) => size);
  const largest = Math.max(...sizes);
  const start = sizes.indexOf(largest);
  const end = sizes.findIndex((size, index) => index > start && size < largest);
  const isHeading = largest > 1.1 * (commonest(sizes) ?? largest) && end - start < 5;
  return isHeading ? rows.slice(start, end).map(rowText).join(" ").trim() : "";
}

/** `subject` is what publishers write into a file: the journal, its volume and the year. */
export function publicationOf(pages: readonly PrintedPage[], subject = "") {
  // Authors may stand side by side.
  const lineOf = ({ cells, size }: PrintedRow): Line => ({
    text: cells.map(({ text }) => text.trim()).join("; "),
    size,
  });
  const [first = [], ...more] = pages.slice(0, 4).map((page) => rowsOf(page).map(lineOf));
  const byline = bylineOf(first.slice(0, FIRST_LINES));
  const found = (pattern: RegExp, lines: readonly string[]) => {
    const [, ...years] = lines.map((line) => pattern.exec(line)).find(Boolean) ?? [];
    return years.find(Boolean);
  };
  const textOf = ({ text }: Line) => text;
  const year =
    byline.year ??
    found(IS_VOLUME, [subject, ...first.slice(0, 6).map(textOf)]) ??
    found(IS_NOTICE, [first, ...more].flat().map(textOf));
  return { people: byline.people, ...issuedOf(year) };
}
