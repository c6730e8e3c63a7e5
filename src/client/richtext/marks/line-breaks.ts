import { WIDE } from "@model/document/lines/wide-characters";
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

const spanAt = (start: number, className: string): DecoratedSpan => ({ start, end: start + 1, className });

/** "word--" may take its last hyphens to the next line; a run with a space on either side stays together. */
const insideHyphenRuns = (text: string): readonly DecoratedSpan[] =>
  Array.from(text.matchAll(/--+/g)).flatMap(({ 0: run, index }) => {
    const isLongDash = /\S/.test(text[index - 1] ?? "") && !/\s/.test(text[index + run.length] ?? "");
    return Array.from(run.slice(1), (_, at) =>
      spanAt(index + at, isLongDash ? "in-long-dash" : "joins-next"),
    );
  });

/** The signs of a text beside which a browser has to be told whether a line may end. */
export const lineBreakSpans = (text: string): readonly DecoratedSpan[] => [
  ...rules.flatMap(([name, sign]) => Array.from(text.matchAll(sign), ({ index }) => spanAt(index, name))),
  ...insideHyphenRuns(text),
];
