// Who made a source and when: as it says itself, and as a writer corrects that.
import { getIn, isRecord } from "@model/data";
import { peopleAt, readSource } from "@model/document/citations/citations";
import { joined } from "@model/document/citations/wording";

/** Words that offices, companies and societies have in their names, and people hardly ever: first their beginnings. */
const IS_INSTITUTION = new RegExp(
  String.raw`(?<!\p{L})(?:(?:
academ|administrat|agenc|akadem|alliance|assembl|associa|authorit|bundes|charit|coalition|commission|committee|communit|
compan|confederat|conference|consort|consult|cooperat|department|development|direction|directorat|editor|education|
enterprise|environment|europ|facult|federal|federation|financ|foundation|fundaci|gesellschaft|government|heritage|
hospital|industr|initiativ|institut|internation|laborator|librar|minist|museum|nation|natural|network|observator|office|
organi[sz]|parliament|partner|police|program|project|region|research|scien|secretariat|service|societ|statisti|stiftung|
studio|survey|system|technolog|transport|universi|verein
)|(?:
action|amnesty|bank|board|bureau|business|cent(?:er|re)|chamber|city|climate|college|corp(?:oration)?|council|county|
court|economics?|energy|forum|fund|gmbh|groupe?|health|historic|inc|limited|llc|ltd|media|news|party|public|rail(?:ways?)?|
rights|royal|school|staff|states?|team|treasury|trust|union|united|watch|world
)(?!\p{L}))|\p{L}(?:akademie|amt|gesellschaft|institut|muse(?:et|um)|verband)(?!\p{L})|
\s(?:of|for|the|without|für|pour|para)\s`.replaceAll("\n", ""),
  "iu",
);

/** The forms of companies, which stand last. */
const IS_COMPANY = /\s(?:AB|AG|ASA?|BV|KG|NV|Oyj?|PLC|plc|SA|SAS|SE|SpA)$/;

/** In doubt it is one, so that its whole name stands in a citation. */
export const isInstitution = (name: string): boolean => IS_INSTITUTION.test(name) || IS_COMPANY.test(name);

/** What a line that names authors may begin with. "Von" begins names, too. */
export const BY = /^\s*(?:by|par)\s+/i;

/** What joins the last two of several, with the blanks around it. */
export const AND = /,?\s*(?:&|(?<!\p{L})(?:and|und|et(?!\s+al))(?!\p{L}))\s*/u;

/** The authors of a line such as "By Ada Harrow and Tom Reed". A single word is taken for an institution. */
export function authorsOf(byline: string | null | undefined): readonly object[] {
  const line = (byline ?? "").replace(BY, "").slice(0, 1000);
  return line
    .split(/\s*;\s*/)
    .flatMap((part) => (isInstitution(part) ? [part] : part.split(AND)))
    .flatMap((part) => {
      const names = part.split(",");
      return names.every((name) => /\S \S/.test(name)) ? names : [part];
    })
    .map((name) => name.replace(/\s+/g, " ").trim())
    .filter(Boolean)
    .map((name) => {
      if (isInstitution(name)) return { literal: name };
      const [, family, given] = /^([^,]+), ?(.+)$/.exec(name) ?? [];
      if (family) return { family, given };
      const words = name.split(" ");
      return words.length > 1 && !/ et al\.?$/.test(name)
        ? { family: words.at(-1), given: words.slice(0, -1).join(" ") }
        : { literal: name };
    });
}

/** From a date that begins with its year. */
export function issuedOf(date: string | null | undefined): { readonly issued?: object } {
  const [, ...parts] = /^(\d{4})(?:-?(\d\d)(?:-?(\d\d))?)?/.exec(date ?? "") ?? [];
  const numbers = parts.filter(Boolean).map(Number);
  return numbers.length > 0 ? { issued: { "date-parts": [numbers] } } : {};
}

const authorsIn = (work: unknown): readonly unknown[] => {
  const authors = getIn(work, [":author"]);
  return Array.isArray(authors) ? authors : [];
};

const shownAuthor = (author: unknown): string => {
  const [{ family, given } = { family: "", given: "" }] = peopleAt({ author: [author] }, ":author");
  return joined(", ", family, given);
};

/** In the form "Harrow, Ada; Reed, Tom". */
export const shownAuthors = (work: unknown): string => authorsIn(work).map(shownAuthor).join("; ");

/** Empty for a work without a year. */
export const shownYear = (work: unknown): string => readSource(work).year.replace("n.d.", "");

/** Lists of references have commas between "Harrow, A." and "Reed, T.", too. */
const BEHIND_INITIAL = /(?<=\p{Lu}\.),(?!\s*(?:$|(?:[JS]r|I{2,3}|IV|et al|Ph\.?D)(?!\p{L})))/u;

/** Several in the form of a byline. A comma at its end keeps a name whole. */
function namedAuthors(name: string): readonly object[] {
  const [, family = "", given] = /^([^,]+),\s*([^,]*)$/.exec(name.trim()) ?? [];
  if (!family) return authorsOf(name);
  if (!given) return [{ literal: family }];
  // A family may be called Court or Bank.
  const isOther = AND.test(name) || isInstitution(/\s/.test(family) ? name : ` ${given}`);
  return isOther ? authorsOf(name) : [{ family, given }];
}

/** From the form that is shown, or as others write it. */
const writtenAuthors = (typed: string, known: readonly unknown[]): readonly unknown[] =>
  typed.split(";").flatMap((part) => {
    const same = known.find((author) => shownAuthor(author) === part.trim());
    return same ?? part.split(BEHIND_INITIAL).flatMap(namedAuthors);
  });

/** The work with what a writer has typed. */
export function correctedWork(
  work: unknown,
  { author, year }: { readonly author?: string; readonly year?: string },
): Readonly<Record<string, unknown>> {
  const date = year?.trim();
  return {
    ...(isRecord(work) && work),
    ...(author !== undefined && { author: writtenAuthors(author, authorsIn(work)) }),
    ...(date !== undefined && { issued: issuedOf(date).issued ?? (date ? { literal: date } : null) }),
  };
}
