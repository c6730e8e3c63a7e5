import {
  joinRichTexts,
  type MarkKey,
  type Marks,
  markSegments,
  mergeMarkRanges,
  normaliseRichText,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";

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

const withStandIns = (line: string, escapedSigns: RegExp): string =>
  line.replace(escapedSigns, (_, sign: string) =>
    String.fromCharCode(FIRST_STAND_IN + SIGNS_OF_MARKUP.indexOf(sign)),
  );

const withSigns = (text: string): string =>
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

/** Of two that begin at one place the first holds. */
const inlineRules: readonly Rule[] = [
  // An address may hold brackets in pairs.
  rule(/\[([^[\]]+)\]\(((?:[^\s()]|\([^\s()]*\))+|[^\s)]+)\)/, ([, , address = ""]) => ({
    link: withSigns(address),
  })),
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

function readLine(line: string, rules: readonly Rule[], escapedSigns: RegExp): RichText {
  const text = withStandIns(line, escapedSigns);
  const isMarked =
    line.length <= LONGEST_MARKED_LINE && /[_*]|~~|\{\.mark\}|\{\.underline\}|\{dir="rtl"\}|\]\(/.test(text);
  return isMarked ? readInline(text, {}, rules) : { t: withSigns(text) };
}

/** Links come as they are written; whoever shows or stores them checks them. */
export const markdownToRichText = (line: string): RichText =>
  readLine(line, markdownRules, ESCAPED_IN_DOCUMENT);
export const fountainToRichText = (line: string): RichText =>
  readLine(line, screenplayRules, ESCAPED_IN_SCREENPLAY);

/** Stands for a footnote in a text that is written without its footnotes. */
export const FOOTNOTE_MARKER = "[__footnote__]";

const markers = [
  ["u", "_"],
  ["i", "*"],
  ["b", "**"],
  ["s", "~~"],
] as const;

/** Underscores at the edge of a word, and whatever else begins a markup. */
const SIGNS = /[@*`]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|\[(?=\[)|\](?=[({])|=(?==)|~(?=~)/gu;

/** Footnotes, comments and characters that are written by name begin with these. */
const SIGNS_IN_DOCUMENT = new RegExp(
  String.raw`${SIGNS.source}|\[(?=\^)|^~|(?<!\\)<(?=!--)|&(?=#?\w+;)`,
  "gu",
);

/** Whether a backslash of the text needs another one only shows with what is written behind it, such as a marker. */
const BACKSLASH = String.fromCharCode(FIRST_STAND_IN + SIGNS_OF_MARKUP.indexOf("\\"));
const BEFORE_SIGN_IN_SCREENPLAY = new RegExp(
  String.raw`${BACKSLASH}(?=[${BACKSLASH}\\]*[*_@<>#[\]()\x60!.+=~^&-])`,
  "g",
);
/** In Markdown a backslash escapes whatever sign follows, another one too. */
const BEFORE_SIGN_IN_DOCUMENT = new RegExp(String.raw`${BACKSLASH}(?=[${BACKSLASH}!-/:-@[-\x60{-~])`, "g");

const withBackslashes = (written: string, beforeSign: RegExp): string =>
  written.replace(beforeSign, "\\\\").replaceAll(BACKSLASH, "\\");

const escaped = (text: string, signs: RegExp): string =>
  text
    .replaceAll("\\", BACKSLASH)
    .replace(/<(?!\/?(?:selection|paragraph))([^>]*)>/g, "\\<$1\\>")
    .replace(signs, "\\$&");

const escapedInScreenplay = (text: string): string =>
  escaped(text, SIGNS).replace(/(?<=[\p{L}\p{N}])_/gu, "\\_");

const escapedInDocument = (text: string): string => escaped(text, SIGNS_IN_DOCUMENT);

/** An address may hold what would end it here. */
export const linkAddress = (link: string): string =>
  link.replace(/[()\s]/g, (sign) => `%${sign.charCodeAt(0).toString(16).padStart(2, "0")}`);

const SIGN = String.raw`(?:\\.|(?!\\)[${BACKSLASH}\p{P}\p{S}\s])`;
/** A reader takes markers for text where they part a letter from a sign: the sign goes to the other side. */
const SIGNS_AFTER_WORD = new RegExp(String.raw`(?<=[\p{L}\p{N}])${SIGN}+$`, "u");
const SIGNS_BEFORE_WORD = new RegExp(`^${SIGN}+`, "u");

/** These would make something else of a marker, and the last one a picture of a link. Two tildes end one. */
const beforeMarker = (text: string, isLink: boolean): string =>
  text.replace(isLink ? /(?<!\\)[[!]$|(?<!\\|(?<!\\)~)~$/ : /(?<!\\)\[$|(?<!\\|(?<!\\)~)~$/, "\\$&");

const escapedInLink = (text: string): string =>
  beforeMarker(text, false).replace(/\\.|^\^|[[\]]/g, (sign) => (sign.startsWith("\\") ? sign : `\\${sign}`));

/** What a picture shows, in the brackets before its address. */
export const writtenDescription = (text: string): string =>
  withBackslashes(`[${escapedInLink(escapedInDocument(text))}]`, BEFORE_SIGN_IN_DOCUMENT);
export const readDescription = (written: string): string =>
  withSigns(withStandIns(written, ESCAPED_IN_DOCUMENT));

const keysInScreenplay = [
  "b",
  "i",
  "u",
  "link",
  "footnote",
  "upper-case",
] as const satisfies readonly MarkKey[];
const keysInDocument = [...keysInScreenplay, "s", "paragraph-link"] as const;

/** Markdown can't underline a part of a word: there its underscores would be letters. */
function withWholeWordsUnderlined({ t, ms = [] }: RichText): RichText {
  const parted = (mergeMarkRanges(ms, { "keep-ms": ["u"] }) ?? []).filter(({ start, end }) =>
    [start, end].some((at) => /^[\p{L}\p{N}]{2}$/u.test(t.slice(at - 1, at + 1))),
  );
  return normaliseRichText(t, [...ms, ...parted.map((range) => ({ ...range, marks: { u: null } }))]);
}

type Writing = {
  readonly footnoteText?: (id: ParagraphId) => string;
  readonly isScreenplay?: boolean;
};

/** `implied` holds for the whole text; `titleOf` names what a link to a note or card leads to. */
export function richTextToMarkdown(
  value: RichText,
  implied: Marks,
  titleOf: (id: string) => string,
  { footnoteText = () => FOOTNOTE_MARKER, isScreenplay }: Writing = {},
): string {
  let written = "";
  /** Of that the last text without markers. */
  let plain = "";
  let open: readonly string[] = [];
  /** Adds markers in front of the last signs that are written. */
  const mark = (added: string, last = "") => {
    const text = written.slice(0, written.length - last.length);
    // Together with a star they would begin a cut passage.
    const slashes = (isScreenplay && added.startsWith("*") && /\/+$/.exec(text)?.[0]) || "";
    written =
      beforeMarker(text.slice(0, text.length - slashes.length), added === "") + added + slashes + last;
  };
  /** Markers hug their words and nest, or no reader takes them for markup. */
  const closeFrom = (kept: number, next = "") => {
    if (kept === open.length) return;
    const isInWord = !isScreenplay && /^[\p{L}\p{N}]/u.test(next) && /\S$/.test(written);
    const added = open.slice(kept).reverse().join("");
    // Behind a space a star ends nothing, so it doesn't come between that and a slash.
    const end = isScreenplay && added.startsWith("*") ? /[\s/]+$/ : /\s+$/;
    const last = isInWord ? SIGNS_AFTER_WORD.exec(plain) : end.exec(written);
    mark(added, last?.[0]);
    open = open.slice(0, kept);
  };
  // Who wrote a sign and the like parts it from no other that makes a markup with it.
  const keys = isScreenplay ? keysInScreenplay : keysInDocument;
  const shownMarks = { t: value.t, ms: mergeMarkRanges(value.ms, { "keep-ms": keys }) ?? [] };
  const segments = markSegments(
    (text, marks) => ({ text, marks }),
    isScreenplay ? shownMarks : withWholeWordsUnderlined(shownMarks),
  );
  for (const [index, { text, marks }] of segments.entries()) {
    const words = text.trimStart();
    if (words === "") {
      written += text;
      plain += text;
      continue;
    }
    const wanted: readonly string[] = markers.flatMap(([key, marker]) =>
      (implied[key] || marks[key]) && !(isScreenplay && key === "s") ? [marker] : [],
    );
    const ended = open.findIndex((marker) => !wanted.includes(marker));
    if (ended >= 0) closeFrom(ended, text);
    const shown = (isScreenplay ? escapedInScreenplay : escapedInDocument)(
      marks["upper-case"] ? words.toUpperCase() : words,
    );
    const isInWord = !isScreenplay && text === words && /[\p{L}\p{N}]$/u.test(plain);
    const signs = SIGNS_BEFORE_WORD.exec(shown)?.[0] ?? "";
    const isBeforeWord = !isScreenplay && /^[\p{L}\p{N}]/u.test(segments[index + 1]?.text ?? "");
    // Beside a letter signs alone can't be marked.
    const isSign = isScreenplay ? /^[\s/]+$/.test(words) : signs === shown && (isInWord || isBeforeWord);
    const added = isSign ? [] : wanted.filter((marker) => !open.includes(marker));
    open = [...open, ...added];
    // In a screenplay's file double brackets would make a note of the words.
    const title = !isScreenplay && marks["paragraph-link"] && titleOf(marks["paragraph-link"]);
    const body = marks.footnote
      ? footnoteText(marks.footnote)
      : title
        ? `[[${title === words ? words : `${title}|${words}`}]]`
        : marks.link
          ? `[${escapedInLink(shown)}](${linkAddress(marks.link)})`
          : shown;
    const start = isInWord && body === shown && added.length > 0 ? signs : "";
    written += text.slice(0, text.length - words.length) + start;
    if (added.length > 0 || (body !== shown && !marks.footnote)) mark(added.join(""));
    written += body.slice(start.length);
    plain = body === shown ? body.slice(start.length) : "";
  }
  closeFrom(0);
  return withBackslashes(written, isScreenplay ? BEFORE_SIGN_IN_SCREENPLAY : BEFORE_SIGN_IN_DOCUMENT);
}
