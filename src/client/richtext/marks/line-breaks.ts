import { WIDE } from "@model/document/lines/wide-characters";
import { heldSpaces } from "@model/document/lines/wrap-lines";
import type { DecoratedSpan } from "../editor/edit-decorations";

// The model breaks lines after spaces and hyphens only; a browser has rules of its own for punctuation. Where the
// two differ, a sign gets a class by which the style sheet forbids or allows a break beside it. That leaves
// the text alone, and holds at every width. In words longer than a line and beside wide characters
// the model follows the browser.

/** Scripts that put no spaces between words have to break as the browser knows. */
const spaced = String.raw`[^\s${WIDE}\p{sc=Thai}\p{So}]`;

const rules: readonly (readonly [className: string, sign: RegExp])[] = [
  ["joins-next", new RegExp(String.raw`[?!/|})\]…–—‐‒](?=${spaced})(?![.,!?;:)'"’”])`, "gu")],
  ["joins-previous", new RegExp(String.raw`(?<=${spaced})(?<!-)—|(?<=[^\s\p{L}\p{N}${WIDE}-])[(<[{]`, "gu")],
  ["breaks-next", /-(?=[^\sa-z-])/gi],
];

/** Firefox stops the caret at what a style sheet adds, so there the signs and their neighbours get a span together. */
const isFirefox = typeof CSS !== "undefined" && CSS.supports("-moz-appearance", "none");

const LETTER_AFTER = /(.\p{M}*)/suy;
const LETTER_BEFORE = /(?<=(.\p{M}*))/suy;

/** The signs with the whole letters beside them, accents included. */
function joined(text: string, signs: readonly DecoratedSpan[]): readonly DecoratedSpan[] {
  const spans = signs.map(({ start, end, className }) => {
    const isAfter = className !== "joins-previous";
    const letter = isAfter ? LETTER_AFTER : LETTER_BEFORE;
    letter.lastIndex = isAfter ? end : start;
    const length = letter.exec(text)?.[1]?.length ?? 0;
    return isAfter ? { start, end: end + length } : { start: start - length, end };
  });
  const result: DecoratedSpan[] = [];
  for (const { start, end } of spans.sort((one, other) => one.start - other.start)) {
    const last = result.at(-1);
    if (last && start < last.end) result[result.length - 1] = { ...last, end: Math.max(last.end, end) };
    else result.push({ start, end, className: "is-joined" });
  }
  return result;
}

const spanAt = (start: number, className: string): DecoratedSpan => ({ start, end: start + 1, className });

/** "word--" may take its last hyphens to the next line; a run with a space on either side stays together. */
const insideHyphenRuns = (text: string): readonly DecoratedSpan[] =>
  Array.from(text.matchAll(/--+/g)).flatMap(({ 0: run, index }) => {
    const isLongDash = /\S/.test(text[index - 1] ?? "") && !/\s/.test(text[index + run.length] ?? "");
    return Array.from(run.slice(1), (_, at) =>
      spanAt(index + at, isLongDash ? "in-long-dash" : "joins-next"),
    );
  });

/** Longer than any line, so the browser breaks it as it likes. Each sign of a long row of them would get a span. */
const ENDLESS_WORD = new RegExp(String.raw`(?<![^\s${WIDE}])[^\s${WIDE}]{1000,}`, "gu");

/** The signs of a text beside which a browser has to be told whether a line may end. */
export function lineBreakSpans(written: string): readonly DecoratedSpan[] {
  const text = written.replace(ENDLESS_WORD, (word) => "a".repeat(word.length));
  const spans = [
    ...rules.flatMap(([name, sign]) => Array.from(text.matchAll(sign), ({ index }) => spanAt(index, name))),
    ...insideHyphenRuns(text),
  ];
  const held = heldSpaces(text).map((at) => spanAt(at, "holds-words"));
  if (!isFirefox) return [...spans, ...held];
  const named = (...names: readonly string[]) => spans.filter(({ className }) => names.includes(className));
  return [
    ...held,
    ...named("breaks-next"),
    ...joined(text, named("joins-next", "joins-previous")),
    ...joined(text, named("in-long-dash")).map((span) => ({ ...span, className: "is-long-dash" })),
  ];
}
