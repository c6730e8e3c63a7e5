// Writes the text of a paragraph as Markdown, or as it stands in a screenplay's file. Signs of the text that a reader
// would take for markup have stand-ins until all markers are placed: so each letter keeps its place, and what is written
// behind a sign can still tell whether that needs a backslash.
import {
  layMarks,
  type MarkKey,
  type MarkRange,
  type Marks,
  markSegments,
  mergeMarkRanges,
  normaliseRichText,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import { standInFor, withSigns } from "./markdown-inline";

/** Stands for a footnote in a text that is written without its footnotes. */
export const FOOTNOTE_MARKER = "[__footnote__]";

const markers = [
  ["u", "_"],
  ["i", "*"],
  ["b", "**"],
  ["s", "~~"],
] as const;

/** Underscores at the edge of a word, what begins a markup, and the "@" before a name that begins a line. */
const SIGNS =
  /@(?<=(?:^|\n)\s*@)|[*`]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|\[(?=\[)|\](?=[({])|=(?==)|~(?=~)/gu;
const SIGNS_IN_SCREENPLAY = new RegExp(`${SIGNS.source}|_`, "gu");
/** Footnotes, comments and characters that are written by name begin with these. */
const SIGNS_IN_DOCUMENT = new RegExp(String.raw`${SIGNS.source}|\[(?=\^)|<(?=!--)|&(?=#?\w+;)`, "gu");

/** Has stand-ins for backslashes and for what would be markup. */
function withoutMarkup(text: string, signs: RegExp): string {
  // Behind it no tag ends, and looking for that from each "<" on would take long.
  const end = text.lastIndexOf(">") + 1;
  const tagged = text
    .slice(0, end)
    .replace(/<(?!\/?(?:selection|paragraph))([^>]*)>/g, `${standInFor("<")}$1${standInFor(">")}`);
  return (tagged + text.slice(end)).replace(signs, standInFor).replace(/\\/g, standInFor);
}

const BACKSLASH = standInFor("\\");
/** Whether a backslash of the text needs another one only shows with what is written behind it, such as a marker. */
const BEFORE_SIGN_IN_SCREENPLAY = new RegExp(
  String.raw`(?<!${BACKSLASH})${BACKSLASH}+(?!${BACKSLASH})(?=[\ufdd0-\ufdef*_@<>#[\]()\x60!.+=~^&-])`,
  "g",
);
/** In Markdown a backslash escapes whatever sign follows, another one too. */
const BEFORE_SIGN_IN_DOCUMENT = new RegExp(String.raw`${BACKSLASH}(?=[\ufdd0-\ufdef!-/:-@[-\x60{-~])`, "g");

const withBackslashes = (written: string, beforeSign: RegExp): string =>
  written
    .replace(beforeSign, (row) => "\\\\".repeat(row.length))
    .replaceAll(BACKSLASH, "\\")
    .replace(/[\ufdd0-\ufdef]/g, (standIn) => `\\${withSigns(standIn)}`);

/** An address may hold what would end it here. */
export const linkAddress = (link: string): string =>
  link.replace(/[()\s]/g, (sign) => `%${sign.charCodeAt(0).toString(16).padStart(2, "0")}`);

/** A part of the text between two markers. */
type Stretch = {
  readonly start: number;
  readonly end: number;
  readonly before: string;
  readonly behind: string;
};

/** What markers leave outside: behind the place where they would begin, and before the one where they would end. */
type Edges = readonly [start: RegExp, end: RegExp];

const SIGN = String.raw`[\ufdd0-\ufdef\p{P}\p{S}\s]`;
const LETTER = String.raw`[^\ufdd0-\ufdef\p{P}\p{S}\s]`;
const IN_WORD = new RegExp(`(?<=${LETTER})(${LETTER})`, "uy");

const spaces: Edges = [/(\s*)/y, /(?<=(\s*))/y];
/** Readers take markers for text where they part a letter from a sign, so the sign stays outside. */
const edgesOfWords = (inWord = ""): Edges => [
  new RegExp(`((?<=${LETTER})(?!\\s)(?:${SIGN}+|${inWord})|\\s*)`, "uy"),
  new RegExp(`(?<=((?:${SIGN}+|${inWord})(?<!\\s)(?=${LETTER})|\\s*))`, "uy"),
];
/** By the first sign of the marker. An underscore inside a word would be a letter, so all of its stretch is left out. */
const edgesInDocument = new Map([
  ["*", edgesOfWords()],
  ["~", edgesOfWords()],
  ["_", edgesOfWords("[^]*")],
]);
/** Between digits a star multiplies, and before a slash it ends a cut passage. */
const edgesInScreenplay = new Map<string, Edges>([["*", [/((?:\s|(?<=\d)\d)*)/y, /(?<=([\s/]*))/y]]]);

function lengthAt(pattern: RegExp, text: string, at: number): number {
  pattern.lastIndex = at;
  return pattern.exec(text)?.[1]?.length ?? 0;
}

/** Cuts stretches where they overlap, so that each lies in another or beside it. The outer ones come first. */
function nested(
  t: string,
  stretches: readonly Stretch[],
  placed: (stretch: Stretch) => readonly Stretch[],
): readonly Stretch[] {
  const byPlace = (a: Stretch, b: Stretch) => a.start - b.start || b.end - a.end;
  const waiting = stretches.flatMap(placed).sort(byPlace);
  const found: Stretch[] = [];
  const open: Stretch[] = [];
  for (let next = waiting.shift(); next; next = waiting.shift()) {
    while (open.length > 0 && open.at(-1)!.end <= next.start) open.pop();
    const cut = open.at(-1)?.end ?? next.end;
    if (cut < next.end) {
      // Stars right behind others would tell no reader which of them end something: they wait for the next word.
      const rest = placed({ ...next, start: cut }).flatMap((each) =>
        each.start === cut && each.before.startsWith("*")
          ? placed({ ...each, start: cut + lengthAt(/(\S*)/y, t, cut) })
          : each,
      );
      waiting.push(...placed({ ...next, end: cut }), ...rest);
      waiting.sort(byPlace);
    } else {
      found.push(next);
      open.push(next);
    }
  }
  return found;
}

const rangesWith = ({ ms }: RichText, ...keys: readonly MarkKey[]): readonly MarkRange[] =>
  mergeMarkRanges(ms, { "keep-ms": keys }) ?? [];

/** What to write before each place of the text, which is without markup. */
function markersIn(
  t: string,
  value: RichText,
  implied: Marks,
  titleOf: (id: string) => string,
  isScreenplay: boolean,
): ReadonlyMap<number, string> {
  // Readers take no link with a footnote in it.
  const withoutFootnotes = rangesWith(value, "footnote").reduce(
    (text, { start, end }) => layMarks(text, [start, end], { link: null, "paragraph-link": null }),
    value,
  );
  // In a screenplay's file double brackets would make a note of the words, and nothing strikes them.
  const links = rangesWith(withoutFootnotes, "link", ...(isScreenplay ? [] : ["paragraph-link" as const]));
  const struck = isScreenplay ? [] : rangesWith(value, "s");
  /** What begins in a line ends in it. */
  const stretchesOf = ({ start, end }: MarkRange, before: string, behind: string): readonly Stretch[] =>
    Array.from(t.slice(start, end).matchAll(/.+/g), ({ 0: line, index }) => {
      const first = start + index;
      return { start: first, end: first + line.length, before, behind };
    });
  /** Behind a slash a star would begin a cut passage, so the slash is marked, too. */
  const withSlash = (range: MarkRange): MarkRange => ({
    ...range,
    start: range.start - lengthAt(/(?<=(\/*))/y, t, range.start),
  });
  const marked = markers.flatMap(([key, marker]) => {
    if (implied[key]) return stretchesOf({ start: 0, end: t.length, marks: {} }, marker, marker);
    const own = key === "s" ? struck : rangesWith(value, key);
    const isStar = isScreenplay && marker.startsWith("*");
    const ranges = isStar ? (normaliseRichText(t, own.map(withSlash)).ms ?? []) : own;
    return ranges.flatMap((range) => stretchesOf(range, marker, marker));
  });
  const linked = links.flatMap((range) => {
    const { link, "paragraph-link": id } = range.marks;
    const title = id && titleOf(id);
    const isShown = title === value.t.slice(range.start, range.end);
    if (title) return stretchesOf(range, isShown ? "[[" : `[[${title}|`, "]]");
    return link ? stretchesOf(range, "[", `](${linkAddress(link)})`) : [];
  });
  const isInWord = (at: number) => lengthAt(IN_WORD, t, at) > 0;
  /** Moves the markers to where readers see them as such. Where there is no such place, nothing is marked. */
  const placed = (stretch: Stretch): readonly Stretch[] => {
    const sign = stretch.before.charAt(0);
    const [startEdge, endEdge] = (isScreenplay ? edgesInScreenplay : edgesInDocument).get(sign) ?? spaces;
    const start = stretch.start + lengthAt(startEdge, t, stretch.start);
    const end = stretch.end - lengthAt(endEdge, t, stretch.end);
    // Beside a letter there is no place for two kinds of markers.
    const others = isScreenplay ? [] : sign === "*" ? [...links, ...struck] : sign === "~" ? links : [];
    const isCrowded = others.some(
      (other) => (other.start === start && isInWord(start)) || (other.end === end && isInWord(end)),
    );
    return start < end && !isCrowded ? [{ ...stretch, start, end }] : [];
  };
  const markersAt = new Map<number, string>();
  for (const { start, end, before, behind } of nested(t, [...marked, ...linked], placed)) {
    markersAt.set(start, (markersAt.get(start) ?? "") + before);
    markersAt.set(end, behind + (markersAt.get(end) ?? ""));
  }
  return markersAt;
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
  { footnoteText = () => FOOTNOTE_MARKER, isScreenplay = false }: Writing = {},
): string {
  const t = withoutMarkup(value.t, isScreenplay ? SIGNS_IN_SCREENPLAY : SIGNS_IN_DOCUMENT);
  const markersAt = markersIn(t, value, implied, titleOf, isScreenplay);
  const written = markSegments(
    (text, marks, [start]) => {
      if (marks.footnote) return (markersAt.get(start) ?? "") + footnoteText(marks.footnote);
      // So most texts are written at once, also when a whole book is copied.
      if (markersAt.size === 0) return marks["upper-case"] ? text.toUpperCase() : text;
      return text.replace(/./gsu, (letter, at: number) => {
        const before = markersAt.get(start + at) ?? "";
        const behind = markersAt.get(start + at + letter.length) ?? "";
        // These would make something else of a marker, and the last two a picture of a link.
        const isMarkup =
          ((before || behind) && /[_~]/.test(letter)) ||
          (before.endsWith("[") && letter === "^") ||
          (marks.link && /[[\]]/.test(letter)) ||
          (behind.startsWith("[") && /[![]/.test(letter));
        return before + (isMarkup ? standInFor(letter) : marks["upper-case"] ? letter.toUpperCase() : letter);
      });
    },
    { t, ms: rangesWith(value, "footnote", "link", "upper-case") },
  ).join("");
  // Before a footnote and a bracket an exclamation mark would begin a picture.
  const apart = written.replace(/!(?=\[\^\d+\]\()/g, standInFor);
  return withBackslashes(
    apart + (markersAt.get(t.length) ?? ""),
    isScreenplay ? BEFORE_SIGN_IN_SCREENPLAY : BEFORE_SIGN_IN_DOCUMENT,
  );
}

/** What a picture shows, in the brackets before its address. */
export function writtenDescription(value: RichText, footnoteText: (id: ParagraphId) => string): string {
  const t = withoutMarkup(value.t, SIGNS_IN_DOCUMENT).replace(/^\^|[[\]]/g, standInFor);
  const written = markSegments((text, { footnote }) => (footnote ? footnoteText(footnote) : text), {
    ...value,
    t,
  });
  return withBackslashes(`[${written.join("")}]`, BEFORE_SIGN_IN_DOCUMENT);
}
