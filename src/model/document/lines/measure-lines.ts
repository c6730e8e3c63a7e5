import { InvariantError } from "@model/data";
import type { ElementFormat } from "../element-kinds";
import { markSegments, type RichText } from "../rich-text";
import { type MeasureText, textMeasure } from "./text-width";
import { splitLetters, wordEnds } from "./wrap-lines";

type MeasuringOptions = {
  readonly "font-size-px": number;
  readonly font: string;
  /** The whole format of the paragraph. */
  readonly "p-format"?: ElementFormat;
  readonly "indent-first-px"?: number;
};

type Measured = {
  readonly text: string;
  readonly width: number;
  /** Without the spaces after the text. */
  readonly inkWidth: number;
};

/** A word in one style, or in several. */
type MeasuredWord = Measured &
  ({ readonly measure: MeasureText } | { readonly parts: readonly MeasuredWord[] });

function measureWord(text: string, measure: MeasureText, size: number): MeasuredWord {
  const ink = text.trimEnd();
  const inkWidth = measure(ink) * size;
  return { text, width: ink === text ? inkWidth : measure(text) * size, inkWidth, measure };
}

function measureWords(value: RichText, options: MeasuringOptions): MeasuredWord[] {
  const { font, "font-size-px": size, "p-format": format } = options;
  const words: MeasuredWord[] = [];
  const ends = wordEnds(value.t);
  let next = 0;
  markSegments((_, marks, [start, runEnd]) => {
    const measure = textMeasure(
      font,
      Boolean(format?.["bold?"] || marks.b),
      Boolean(format?.["italic?"] || marks.i),
    );
    for (let from = start; from < runEnd; ) {
      const to = Math.min(ends[next]!, runEnd);
      const word = measureWord(value.t.slice(from, to), measure, size);
      // A change of style inside a word is no place to break.
      const before = from > (ends[next - 1] ?? 0) ? words.at(-1) : undefined;
      from = to;
      if (to === ends[next]) next++;
      if (before) {
        words[words.length - 1] = {
          text: before.text + word.text,
          width: before.width + word.width,
          inkWidth: word.inkWidth > 0 ? before.width + word.inkWidth : before.inkWidth,
          parts: "parts" in before ? [...before.parts, word] : [before, word],
        };
      } else words.push(word);
    }
  }, value);
  return words;
}

function measureLetters(word: MeasuredWord, size: number): readonly Measured[] {
  if ("parts" in word) return word.parts.flatMap((part) => measureLetters(part, size));
  const { measure } = word;
  return splitLetters(word.text).map((text, index, letters) => {
    // With the letter before it, since pairs are set closer.
    const before = letters[index - 1] ?? "";
    const pair = measureWord(before + text, measure, size);
    const start = measure(before) * size;
    return { text, width: pair.width - start, inkWidth: pair.inkWidth - start };
  });
}

/** Wraps at a width in pixels by the widths of the characters in the page's own fonts. */
export function measureLineWords(value: RichText, widthPx: number, options: MeasuringOptions): string[] {
  const size = options["font-size-px"];
  if (!size) throw new InvariantError("no font size in: ", options);
  const lines: string[] = [];
  let line = "";
  let x = options["indent-first-px"] ?? 0;
  const makeRoomFor = ({ inkWidth }: Measured) => {
    if (line === "" || (!line.endsWith("\n") && x + inkWidth <= widthPx)) return;
    lines.push(line);
    line = "";
    x = 0;
  };
  const add = ({ text, width }: Measured) => {
    line += text;
    x += width;
  };
  for (const word of measureWords(value, options)) {
    makeRoomFor(word);
    if (x + word.inkWidth <= widthPx) add(word);
    else {
      for (const letter of measureLetters(word, size)) {
        makeRoomFor(letter);
        add(letter);
      }
    }
  }
  lines.push(line);
  if (line.endsWith("\n")) lines.push("");
  return lines;
}
