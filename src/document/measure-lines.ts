import { InvariantError } from "../data";
import type { ElementFormat } from "./element-kinds";
import { markSegments, type RichText } from "./rich-text";
import { textMeasure } from "./text-width";
import { splitWords } from "./wrap-lines";

export type MeasuringOptions = {
  readonly "font-size-px": number;
  readonly font: string;
  /** The whole format of the paragraph. */
  readonly "p-format"?: ElementFormat;
  readonly "indent-first-px"?: number;
};

type MeasuredWord = {
  readonly text: string;
  readonly width: number;
  /** Without the spaces after the word. */
  readonly inkWidth: number;
};

function measureWords(value: RichText, options: MeasuringOptions): MeasuredWord[] {
  const { font, "font-size-px": size, "p-format": format } = options;
  const words: MeasuredWord[] = [];
  markSegments((run, marks) => {
    const measure = textMeasure(
      font,
      Boolean(format?.["bold?"] || marks.b),
      Boolean(format?.["italic?"] || marks.i),
    );
    for (const [index, text] of splitWords(run).entries()) {
      const ink = text.trimEnd();
      const inkWidth = measure(ink) * size;
      const width = ink === text ? inkWidth : measure(text) * size;
      const before = words.at(-1);
      // A change of style inside a word is no place to break.
      if (index === 0 && before && /[^\s-]$/.test(before.text) && /^[^\s-]/.test(text)) {
        words[words.length - 1] = {
          text: before.text + text,
          width: before.width + width,
          inkWidth: before.width + inkWidth,
        };
      } else words.push({ text, width, inkWidth });
    }
  }, value);
  return words;
}

/** Wraps at a width in pixels by the widths of the characters in the page's own fonts. */
export function measureLineWords(value: RichText, widthPx: number, options: MeasuringOptions): string[] {
  if (!options["font-size-px"]) throw new InvariantError("no font size in: ", options);
  const lines: string[] = [];
  let line = "";
  let x = options["indent-first-px"] ?? 0;
  for (const word of measureWords(value, options)) {
    if (!line.endsWith("\n") && x + word.inkWidth <= widthPx) {
      line += word.text;
      x += word.width;
    } else {
      if (line !== "") lines.push(line);
      line = word.text;
      x = word.width;
    }
  }
  lines.push(line);
  if (line.endsWith("\n")) lines.push("");
  return lines;
}
