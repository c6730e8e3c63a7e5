import {
  joinRichTexts,
  type Marks,
  markSegments,
  normaliseRichText,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";

/** A text with the same marks all over. */
export const markedText = (t: string, marks: Marks): RichText =>
  normaliseRichText(t, [{ start: 0, end: t.length, marks }]);

/** Only before a sign: the backslashes of "C:\scripts" are text. */
const unescaped = (text: string): string =>
  text.replace(/\\([*_@<>#[\]()`!.+=~^&-]|\\(?=\\*[*_@<>#[\]()`!.+=~^&-]))/g, "$1");

const between = (marker: string) => String.raw`(?<!\\)${marker}(?![\s*])(.+?)(?<!\\)${marker}`;

const spanMarks: Readonly<Record<string, Marks>> = { underline: { u: true }, mark: { highlight: "yellow" } };

type Rule = readonly [pattern: RegExp, marks: (found: RegExpExecArray) => Marks];

/** Of two that begin at one place the first holds. The first group is the text inside. */
const inlineRules: readonly Rule[] = [
  // An address may hold brackets in pairs.
  [/(?<!\\)\[([^[\]]+)\]\(((?:[^\s()]|\([^\s()]*\))+|[^\s)]+)\)/, (found) => ({ link: found[2] })],
  [
    /(?<!\\)\[([^[\]]*)\]\{\.?([^\s{}]+)\}/,
    ([, , name = ""]) => (Object.hasOwn(spanMarks, name) ? spanMarks[name]! : {}),
  ],
  [new RegExp(between(String.raw`\*\*\*`)), () => ({ b: true, i: true })],
  [new RegExp(`${between(String.raw`\*\*`)}(?!\\*)`), () => ({ b: true })],
  // Not between digits: "2*3*4" is a product.
  [/(?<![\\*])(?!(?<=\d)\*\d)\*(?![\s*])((?:\*\*|\\\*|[^*])+)\*(?!\*)/, () => ({ i: true })],
  // Not inside a word: "file_name_here" is no markup.
  [/(?<![\p{L}\p{N}\\_])_(?![\s_])(.+?)(?<!\\)_(?![\p{L}\p{N}_])/u, () => ({ u: true })],
  [/(?<!\\)==(?![\s=])(.+?)(?<!\\)==/, () => ({ highlight: "yellow" })],
];

const markdownRules: readonly Rule[] = [...inlineRules, [new RegExp(between("~~")), () => ({ s: true })]];

/** A screenplay's file may underline a part of a word. */
const screenplayRules: readonly Rule[] = [
  ...inlineRules,
  [/(?<![\\_])_(?![\s_])(.+?)(?<!\\)_/, () => ({ u: true })],
];

function readInline(text: string, marks: Marks, rules: readonly Rule[]): RichText {
  let result: RichText = { t: "" };
  let rest = text;
  for (;;) {
    const matches = rules.flatMap(([pattern, marksOf]) => {
      const found = pattern.exec(rest);
      return found ? [{ found, marksOf }] : [];
    });
    const [next] = matches.sort((a, b) => a.found.index - b.found.index);
    result = joinRichTexts(result, markedText(unescaped(rest.slice(0, next?.found.index)), marks));
    if (!next) return result;
    const { found, marksOf } = next;
    result = joinRichTexts(result, readInline(found[1]!, { ...marks, ...marksOf(found) }, rules));
    rest = rest.slice(found.index + found[0].length);
  }
}

/** Beyond this a line is no writing with markup, and looking for that would take long. */
const LONGEST_MARKED_LINE = 20_000;

const readLine = (line: string, rules: readonly Rule[]): RichText =>
  line.length <= LONGEST_MARKED_LINE && /[_*]|~~|\{\.mark\}|\{\.underline\}|\{dir="rtl"\}|\]\(/.test(line)
    ? readInline(line, {}, rules)
    : { t: unescaped(line) };

/** Links come as they are written; whoever shows or stores them checks them. */
export const markdownToRichText = (line: string): RichText => readLine(line, markdownRules);
export const fountainToRichText = (line: string): RichText => readLine(line, screenplayRules);

/** Stands for a footnote in a text that is written without its footnotes. */
export const FOOTNOTE_MARKER = "[__footnote__]";

const markers = [
  ["u", "_"],
  ["i", "*"],
  ["b", "**"],
  ["s", "~~"],
] as const;

/** Underscores at the edge of a word, and whatever else begins a markup. */
const SIGNS = /[@*`]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|\[(?=\[|[^[\]]*\][({])|=(?==)|~(?=~)/gu;

const escaped = (text: string): string =>
  text
    .replace(/\\(?=\\*[*_@<>#[\]()`!.+=~^&-])/g, "\\\\")
    .replace(/<(?!\/?(?:selection|paragraph))([^>]*)>/g, "\\<$1\\>")
    .replace(SIGNS, "\\$&");

export const escapedInScreenplay = (text: string): string =>
  escaped(text).replace(/(?<=[\p{L}\p{N}])_/gu, "\\_");

const escapedInDocument = (text: string): string => escaped(text).replace(/&(?=#?\w+;)/g, "\\&");

/** An address may hold what would end it here. */
const linkAddress = (link: string): string =>
  link.replace(/[()\s]/g, (sign) => `%${sign.charCodeAt(0).toString(16).padStart(2, "0")}`);

/** A reader takes markers for text where they part a letter from a sign: the sign goes to the other side. */
const SIGNS_AFTER_WORD = /(?<=[\p{L}\p{N}])(?:(?![\\*_~])[\p{P}\p{S}])+$/u;
const SIGNS_BEFORE_WORD = /^(?:(?![\\*_~[])[\p{P}\p{S}])+\s*/u;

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
  let open: readonly string[] = [];
  /** Markers hug their words and nest, or no reader takes them for markup. */
  const closeFrom = (kept: number, next = "") => {
    const isInWord = !isScreenplay && /^[\p{L}\p{N}]/u.test(next) && written === written.trimEnd();
    const text = isInWord ? written.replace(SIGNS_AFTER_WORD, "") : written.trimEnd();
    written = text + open.slice(kept).reverse().join("") + written.slice(text.length);
    open = open.slice(0, kept);
  };
  markSegments((text, marks) => {
    const words = text.trimStart();
    if (words === "") {
      written += text;
      return;
    }
    const wanted: readonly string[] = markers.flatMap(([key, marker]) =>
      (implied[key] || marks[key]) && !(isScreenplay && key === "s") ? [marker] : [],
    );
    const ended = open.findIndex((marker) => !wanted.includes(marker));
    if (ended >= 0) closeFrom(ended, text);
    const shown = (isScreenplay ? escapedInScreenplay : escapedInDocument)(
      marks["upper-case"] ? words.toUpperCase() : words,
    );
    const isInWord = !isScreenplay && text === words && /[\p{L}\p{N}]$/u.test(written);
    const signs = (isInWord && SIGNS_BEFORE_WORD.exec(shown)?.[0]) || "";
    const added = signs === shown ? [] : wanted.filter((marker) => !open.includes(marker));
    open = [...open, ...added];
    const title = marks["paragraph-link"] && titleOf(marks["paragraph-link"]);
    const body = marks.footnote
      ? footnoteText(marks.footnote)
      : title
        ? `[[${title === words ? words : `${title}|${words}`}]]`
        : marks.link
          ? `[${shown.replace(/(?<!\\)[[\]]/g, "\\$&")}](${linkAddress(marks.link)})`
          : shown;
    const start = body === shown && added.length > 0 ? signs : "";
    written += text.slice(0, text.length - words.length) + start + added.join("") + body.slice(start.length);
  }, value);
  closeFrom(0);
  return written;
}
