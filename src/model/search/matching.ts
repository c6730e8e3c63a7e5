import type { Keyword } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { type RichTextKey, richTextKeys } from "@model/document/paragraph-parts";
import type { Marks, RichText } from "@model/document/rich-text";
import { escapeForPattern } from "@model/document/text-patterns";

export type TermOptions = {
  readonly term: string;
  readonly "match-case?"?: boolean;
  readonly "whole-word?"?: boolean;
  readonly "skip-elements"?: readonly Keyword[];
  /** Texts in which the term isn't found, since it was replaced by them: "cats" holds "cat". */
  readonly written?: readonly string[];
};

/** Where hits start, ascending. A field without hits is absent. */
export type OffsetsByKey = { readonly [Key in RichTextKey]?: readonly number[] };

/** A paragraph, or a comment under the kind `:comment`. */
export type Searched = Pick<Paragraph, "kind" | RichTextKey>;

const WORD = String.raw`[\p{L}\p{M}\p{N}_]`;
const beginsWord = new RegExp(`^${WORD}`, "u");
const endsWord = new RegExp(`${WORD}$`, "u");

/** What is typed with straight quotes, plain hyphens and plain spaces may stand in the text with others, and the other way round. */
const alikeSigns = (pattern: string): string =>
  pattern
    .replace(/['‘’]/g, "['‘’]")
    .replace(/["“”„]/g, '["“”„]')
    .replace(/[-\u2010\u2011]/g, "[-\u2010\u2011]")
    .replace(/[^\S\n]/g, "[^\\S\\n]");

/** In the order in which Vietnamese letters take two of them. The last three are Arabic. */
const ACCENTS =
  "\u0302\u0306\u031b\u0308\u0300\u0301\u0303\u0304\u0307\u0309\u030a\u030b\u030c\u0323\u0327\u0328\u0653\u0654\u0655";
const known = new Map<string, string>();

function formsOf(letter: string): string {
  let forms = known.get(letter) ?? letter;
  if (!known.has(letter))
    for (const accent of ACCENTS)
      forms += Array.from(forms, (form) => (form + accent).normalize("NFC"))
        .filter(({ length }) => length === 1)
        .join("");
  known.set(letter, forms);
  return forms;
}

/** Of the Turkish letters, which no pattern takes for the same. */
const otherCase: { readonly [letter: string]: string } = { i: "İ", İ: "i", ı: "I" };

/** Who types "jose" also finds "José", but not the other way round. So it is with the three Arabic letters that take a hamza. */
const withAccents = (pattern: string): string =>
  pattern.replace(
    /[a-zıİ\u0627\u0648\u064a]/gi,
    (letter) => `[${formsOf(letter)}${otherCase[letter] ?? ""}]`,
  );

/** Case is ignored by the pattern: lower-casing the text would change its length, and so every later offset. */
function patternOf({ term, "match-case?": matchesCase, "whole-word?": isWhole }: TermOptions): RegExp {
  const before = isWhole && beginsWord.test(term) ? `(?<!${WORD})` : "";
  const after = isWhole && endsWord.test(term) ? `(?!${WORD})` : "";
  const letters = escapeForPattern(term);
  return new RegExp(
    before + alikeSigns(matchesCase ? letters : withAccents(letters)) + after,
    matchesCase ? "gu" : "giu",
  );
}

const isReference = (marks: Marks): boolean =>
  Boolean(marks.footnote || marks.mention || marks.tag || marks["container-ref"]);

/** The letters under a footnote, mention, tag or reference only hold its place; readers see something else. */
export const touchesReference = ({ ms }: RichText, start: number, end: number): boolean =>
  ms?.some((range) => range.start < end && range.end > start && isReference(range.marks)) ?? false;

/** Gives the function that tells whether what stands at an offset may be a hit. */
function hitChecker({ term, written = [] }: TermOptions, pattern: RegExp) {
  const texts = written.filter((text) => text.search(pattern) >= 0);
  return (value: RichText, offset: number): boolean => {
    const end = offset + term.length;
    const isWritten = (text: string) => {
      for (let start = Math.max(0, end - text.length); start <= offset; start++)
        if (value.t.startsWith(text, start)) return true;
      return false;
    };
    return !touchesReference(value, offset, end) && !texts.some(isWritten);
  };
}

/** A dual dialogue has no kind of its own among those that can be left out. */
function kindOf({ kind }: Searched, key: RichTextKey): Keyword {
  if (kind !== ":dual") return kind;
  return key === "character" || key === "right-character" ? ":character" : ":dialogue";
}

/** Gives the function that finds the hits of one paragraph; it answers nothing when there are none. */
export function termFinder(options: TermOptions): (child: Searched | undefined) => OffsetsByKey | undefined {
  const { term, "skip-elements": skipped = [] } = options;
  if (term === "") return () => undefined;
  const pattern = patternOf(options);
  const isHit = hitChecker(options, pattern);
  const offsetsIn = (value: RichText): readonly number[] =>
    Array.from(value.t.matchAll(pattern), ({ index }) => index).filter((offset) => isHit(value, offset));
  return (child) => {
    if (!child) return undefined;
    const found = richTextKeys(child).flatMap((key) => {
      const offsets = child[key] && !skipped.includes(kindOf(child, key)) ? offsetsIn(child[key]) : [];
      return offsets.length > 0 ? [[key, offsets] as const] : [];
    });
    return found.length > 0 ? Object.fromEntries(found) : undefined;
  };
}
