import { joinRichTexts, type Marks, normaliseRichText, type RichText } from "@model/document/rich-text";

/** A text with the same marks all over. */
export const markedText = (t: string, marks: Marks): RichText =>
  normaliseRichText(t, [{ start: 0, end: t.length, marks }]);

/** What a backslash before it makes text. The backslashes of "C:\scripts" are text themselves. */
const SIGNS_OF_MARKUP = "*_@<>#[]()`!.+=~^&-\\";
const ESCAPED_IN_SCREENPLAY = /\\([*_@<>#[\]()`!.+=~^&-]|\\(?=\\*[*_@<>#[\]()`!.+=~^&-]))/g;
/** A document's file also doubles the backslash of "\$", since other readers would drop it. */
const ESCAPED_IN_DOCUMENT = /\\([*_@<>#[\]()`!.+=~^&-]|\\(?=[!-/:-@[-`{-~]))/g;

/** The first of 32 characters that no text holds: they stand for escaped signs while markup is looked for. */
const FIRST_STAND_IN = 0xfdd0;

export const standInFor = (sign: string): string =>
  String.fromCharCode(FIRST_STAND_IN + SIGNS_OF_MARKUP.indexOf(sign));

const withStandIns = (line: string, escapedSigns: RegExp): string =>
  line.replace(escapedSigns, (_, sign: string) => standInFor(sign));

export const withSigns = (text: string): string =>
  text.replace(
    /[\ufdd0-\ufdef]/g,
    (standIn) => SIGNS_OF_MARKUP[standIn.charCodeAt(0) - FIRST_STAND_IN] ?? standIn,
  );

const spanMarks: Readonly<Record<string, Marks>> = { underline: { u: true }, mark: { highlight: "yellow" } };

type Marked = {
  readonly start: number;
  readonly end: number;
  readonly inside: string;
  readonly marks: Marks;
};

/** Finds the first marked words from a place on. */
type Rule = (text: string, from: number) => Marked | undefined;

/** The first group of the pattern is the text inside. */
const rule =
  (pattern: RegExp, marksOf: (found: RegExpExecArray) => Marks): Rule =>
  (text, from) => {
    const found = pattern.exec(text.slice(from));
    if (!found) return undefined;
    const start = from + found.index;
    return { start, end: start + found[0].length, inside: found[1] ?? "", marks: marksOf(found) };
  };

/** Stars that may both end and begin something do what makes pairs, which their number tells. */
const starred: Rule = (text, from) => {
  const open: { readonly start: number; readonly mayEnd: boolean; left: number }[] = [];
  let first: Marked | undefined;
  for (const { 0: stars, 1: before = "", 2: after = "", index } of text
    .slice(from)
    .matchAll(/(?<=(.?))\*+(?=(.?))/gs)) {
    const end = from + index + stars.length;
    const mayEnd = /\S/.test(before);
    // "2*3*4" is a product.
    const mayBegin = /\S/.test(after) && !/^\d\*\d/.test(before + stars + after);
    let left = stars.length;
    while (mayEnd && left > 0) {
      const at = open.findLastIndex(
        (other) => !(other.mayEnd || mayBegin) || (other.left + left) % 3 > 0 || left % 3 === 0,
      );
      const begun = open[at];
      if (!begun) break;
      const size = Math.min(2, left, begun.left);
      begun.left -= size;
      const start = begun.start + begun.left;
      if (!first || start < first.start) {
        const inside = text.slice(start + size, end - left);
        first = { start, end: end - left + size, inside, marks: size === 2 ? { b: true } : { i: true } };
      }
      left -= size;
      open.length = begun.left > 0 ? at + 1 : at;
    }
    if (first && open.length === 0) return first;
    if (mayBegin && left > 0) open.push({ start: end - left, mayEnd, left });
  }
  return first;
};

/** The address may hold brackets in pairs. */
const LINK = /\[([^[\]]+)\]\(((?:[^\s()]|\([^\s()]*\))+|[^\s)]+)\)/;
const LINKS = new RegExp(LINK, "g");

/** Of two that begin at one place the first holds. */
const inlineRules: readonly Rule[] = [
  rule(LINK, ([, , address = ""]) => ({ link: withSigns(address) })),
  rule(/\[([^[\]]*)\]\{\.?([^\s{}]+)\}/, ([, , name = ""]) =>
    Object.hasOwn(spanMarks, name) ? spanMarks[name]! : {},
  ),
  starred,
  rule(/==(?![\s=])(.+?)==/, () => ({ highlight: "yellow" })),
];

const markdownRules: readonly Rule[] = [
  ...inlineRules,
  rule(/~~(?!\s|$)(.+?)~~/, () => ({ s: true })),
  // Not inside a word: "file_name_here" is no markup.
  rule(/(?<![\p{L}\p{N}_])_(?![\s_])(.+?)_(?![\p{L}\p{N}_])/u, () => ({ u: true })),
];

/** A screenplay's file may underline a part of a word. */
const screenplayRules: readonly Rule[] = [
  ...inlineRules,
  rule(/(?<!_)_(?![\s_])(.+?)_/, () => ({ u: true })),
];

function readInline(text: string, marks: Marks, rules: readonly Rule[]): RichText {
  let result: RichText = { t: "" };
  let at = 0;
  let ahead = rules.map((find) => ({ find, found: find(text, 0) }));
  for (;;) {
    const [next] = ahead.flatMap(({ found }) => found ?? []).sort((a, b) => a.start - b.start);
    result = joinRichTexts(result, markedText(withSigns(text.slice(at, next?.start)), marks));
    if (!next) return result;
    result = joinRichTexts(result, readInline(next.inside, { ...marks, ...next.marks }, rules));
    at = next.end;
    ahead = ahead.map(({ find, found }) => ({
      find,
      found: found && found.start < at ? find(text, at) : found,
    }));
  }
}

/** Beyond this a line is no writing with markup, and looking for that would take long. */
const LONGEST_MARKED_LINE = 20_000;

/** What an address holds ends nothing that began before it. */
const withPlainAddresses = (text: string): string =>
  text.replace(
    LINKS,
    (_, words: string, address: string) => `[${words}](${address.replace(/[*_=~]/g, standInFor)})`,
  );

function readLine(line: string, rules: readonly Rule[], escapedSigns: RegExp): RichText {
  const text = withStandIns(line, escapedSigns);
  const isMarked =
    line.length <= LONGEST_MARKED_LINE && /[_*]|~~|\{\.mark\}|\{\.underline\}|\{dir="rtl"\}|\]\(/.test(text);
  return isMarked ? readInline(withPlainAddresses(text), {}, rules) : { t: withSigns(text) };
}

/** Links come as they are written; whoever shows or stores them checks them. */
export const markdownToRichText = (line: string): RichText =>
  readLine(line, markdownRules, ESCAPED_IN_DOCUMENT);
export const fountainToRichText = (line: string): RichText =>
  readLine(line, screenplayRules, ESCAPED_IN_SCREENPLAY);

/** What a picture shows, as it stands in the brackets before its address. */
export const readDescription = (written: string): string =>
  withSigns(withStandIns(written, ESCAPED_IN_DOCUMENT));
