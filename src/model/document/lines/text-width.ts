import inter from "./font-widths/inter.json";
import notoSerif from "./font-widths/noto-serif.json";
import { WIDE } from "./wide-characters";

type Face = { readonly advances: string; readonly kerning: { left: string; right: string; rows: string } };
type FontTable = {
  readonly unitsPerEm: number;
  readonly kerned: string;
  readonly regular: Face;
  readonly italic: Face;
  readonly bold: Face;
  readonly boldItalic: Face;
};

/** The width of a text in pixels at a font size of 1. */
export type MeasureText = (text: string) => number;

/** Fonts that people can choose for their text and whose characters differ in width. */
const tables: Readonly<Record<string, FontTable>> = { Inter: inter, ptserif: notoSerif };

/** The tables end before this code. */
export const KNOWN = 0x2200;
const isMark = /^[\p{Mn}\p{Me}\p{Cf}\p{Sk}]$/u;
const isWide = new RegExp(String.raw`^[\p{So}${WIDE}]$`, "u");

const guessWidth: MeasureText = (text) => {
  let width = 0;
  for (const character of text) width += isMark.test(character) ? 0 : isWide.test(character) ? 1 : 0.6;
  return width;
};

/** Measures in the fonts of the system that stand in for a family. */
export type SystemMeasure = (family: string, isBold: boolean, isItalic: boolean) => MeasureText;

let systemMeasure: SystemMeasure = () => guessWidth;
const measures = new Map<string, MeasureText>();

/** Characters that the tables lack are drawn in a font of the system. Where none can be asked, they are guessed. */
export function measureOthersWith(measure: SystemMeasure): void {
  systemMeasure = measure;
  measures.clear();
}

/** In Chinese every character is a word of its own, and asking the system takes long. */
function rememberingShort(measure: MeasureText): MeasureText {
  const known = new Map<string, number>();
  return (text) => {
    const width = known.get(text) ?? measure(text);
    if (text.length <= 2) known.set(text, width);
    return width;
  };
}

function faceMeasure(
  { unitsPerEm, kerned }: FontTable,
  { advances, kerning }: Face,
  measureOthers: MeasureText,
): MeasureText {
  const widths = new Float64Array(KNOWN).fill(-1);
  for (const run of advances.split(";")) {
    const [start, ...values] = run.split(" ").map((value) => Number.parseInt(value, 36));
    values.forEach((value, i) => {
      widths[start! + i] = value / unitsPerEm;
    });
  }
  const rows = kerning.rows.split(";").map((row) => row.split(" "));
  const columns = rows[0]!.length;
  const pairs = new Float64Array(rows.length * columns);
  rows.forEach((row, i) => {
    row.forEach((value, j) => {
      if (value) pairs[i * columns + j] = Number.parseInt(value, 36) / unitsPerEm;
    });
  });
  const classes = (text: string) => {
    const found = new Int16Array(KNOWN).fill(-1);
    text.split(" ").forEach((value, i) => {
      found[kerned.charCodeAt(i)] = Number.parseInt(value, 36);
    });
    return found;
  };
  const left = classes(kerning.left);
  const right = classes(kerning.right);

  const isKnown = (code: number) => code < KNOWN && widths[code]! >= 0;

  return (text) => {
    let width = 0;
    let before = -1;
    for (let i = 0; i < text.length; i++) {
      const code = text.charCodeAt(i);
      if (isKnown(code)) {
        width += widths[code]!;
        if (before >= 0 && right[code]! >= 0) width += pairs[before * columns + right[code]!]!;
        before = left[code]!;
      } else {
        // Together, since letters of many scripts join, and so do emoji.
        const start = i;
        while (i + 1 < text.length && !isKnown(text.charCodeAt(i + 1))) i++;
        width += measureOthers(text.slice(start, i + 1));
        before = -1;
      }
    }
    return width;
  };
}

/** Fixed-pitch fonts: ten characters to the inch at 12 points. */
const measureFixed: MeasureText = (text) => {
  let count = 0;
  for (const character of text) count += isMark.test(character) ? 0 : isWide.test(character) ? 1.667 : 1;
  return count * 0.6;
};

export function textMeasure(family: string, isBold: boolean, isItalic: boolean): MeasureText {
  const table = tables[family];
  if (!table) return measureFixed;
  const face = isBold ? (isItalic ? "boldItalic" : "bold") : isItalic ? "italic" : "regular";
  const key = `${family} ${face}`;
  const measure =
    measures.get(key) ??
    faceMeasure(table, table[face], rememberingShort(systemMeasure(family, isBold, isItalic)));
  measures.set(key, measure);
  return measure;
}
