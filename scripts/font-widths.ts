/**
 * Writes the width tables that line measuring uses, from the font files that the page loads:
 * `npx tsx scripts/font-widths.ts`. Run it again after updating a font package.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { create, type Font } from "fontkit";
import { KNOWN } from "../src/model/document/lines/text-width";

const root = fileURLToPath(new URL("..", import.meta.url));
const fonts = ["inter", "noto-serif"];
const faces = { regular: "400-normal", italic: "400-italic", bold: "700-normal", boldItalic: "700-italic" };
/**
 * Latin must stay first: `kerning` gets only the first file, and `advances` keeps the first width
 * it meets for a character.
 */
const subsets = ["latin", "latin-ext", "cyrillic", "cyrillic-ext", "greek", "greek-ext", "vietnamese"];

/**
 * Both ends are included: `range(0x20, 0x7e)` gives 95 codes.
 */
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => from + i);
/** Kerning matters where most text is: letters and punctuation of western languages. */
const kerned = [
  ...range(0x20, 0x7e),
  ...range(0xa0, 0xff).filter((code) => code !== 0xad),
  ...[0x2013, 0x2014, 0x2018, 0x2019, 0x201c, 0x201d, 0x2026],
];

function openFont(font: string, face: string): Font[] {
  return subsets.map((subset) => {
    const file = `${root}node_modules/@fontsource/${font}/files/${font}-${subset}-${face}.woff2`;
    return create(readFileSync(file));
  });
}

/** Runs of neighbouring characters: the first code, then one width after the other, all in base 36. */
function advances(files: readonly Font[]): string {
  const widths = new Map<number, number>();
  for (const file of files) {
    for (const code of file.characterSet) {
      // Leaves out control characters, codes from `KNOWN` upwards and those that an earlier subset
      // has already given.
      if (code < 0x20 || code >= KNOWN || widths.has(code)) continue;
      widths.set(code, Math.round(file.glyphForCodePoint(code).advanceWidth));
    }
  }
  const runs: string[] = [];
  // No code equals -2 + 1, so the first character opens a run.
  let previous = -2;
  // Runs need ascending codes. Codes 65, 66 and 68 with widths 1000, 1100 and 1000 become "1t rs
  // uk;1w rs": 66 continues the run, while the gap before 68 starts another.
  for (const [code, width] of [...widths].sort(([a], [b]) => a - b)) {
    if (code === previous + 1) runs[runs.length - 1] += ` ${width.toString(36)}`;
    else runs.push(`${code.toString(36)} ${width.toString(36)}`);
    previous = code;
  }
  return runs.join(";");
}

/** Characters that kern alike share a class: left classes, right classes and the rows of the table. */
function kerning(latin: Font): { left: string; right: string; rows: string } {
  const rows = kerned.map((first) =>
    kerned.map((second) => {
      const run = latin.layout(String.fromCodePoint(first, second));
      // The pair's width without kerning. Laid out at 1200 against 1250 apart, the pair kerns by
      // -50.
      const apart = [first, second].reduce(
        (sum, code) => sum + latin.glyphForCodePoint(code).advanceWidth,
        0,
      );
      return Math.round(run.advanceWidth - apart);
    }),
  );
  // Equal lines share a number, given in the order of first appearance. Lines [0,-50], [0,0],
  // [0,-50] get classes 0, 1, 0, and `firsts` is 0, 1: the index of one line to stand for each
  // class.
  const classesOf = (lines: readonly (readonly number[])[]) => {
    const known = new Map<string, number>();
    const classes = lines.map((line) => {
      const key = line.join();
      if (!known.has(key)) known.set(key, known.size);
      return known.get(key)!;
    });
    return { classes, firsts: [...known.values()].map((id) => classes.indexOf(id)) };
  };
  const left = classesOf(rows);
  // Turns the table on its side, so that second characters are compared by their columns.
  const right = classesOf(kerned.map((_, column) => rows.map((row) => row[column]!)));
  const write = (classes: readonly number[]) => classes.map((id) => id.toString(36)).join(" ");
  // One row for each left class, one cell for each right class. Zero is written as nothing, so 0,
  // -50, 0 becomes " -1e "; a reader must split at single spaces to keep the columns.
  return {
    left: write(left.classes),
    right: write(right.classes),
    rows: left.firsts
      .map((row) =>
        right.firsts.map((column) => rows[row]![column]!.toString(36).replace(/^0$/, "")).join(" "),
      )
      .join(";"),
  };
}

for (const font of fonts) {
  const tables = Object.entries(faces).map(([name, face]) => {
    const files = openFont(font, face);
    return [name, { advances: advances(files), kerning: kerning(files[0]!) }] as const;
  });
  const unitsPerEm = openFont(font, faces.regular)[0]!.unitsPerEm;
  // Position in `kerned` links a character to its entry in `left` and `right`, so these must share
  // one order. Widths and kerning are in font units, which `unitsPerEm` scales to a font size.
  const table = { unitsPerEm, kerned: String.fromCodePoint(...kerned), ...Object.fromEntries(tables) };
  const path = `${root}src/model/document/lines/font-widths/${font}.json`;
  writeFileSync(path, `${JSON.stringify(table, null, 2)}\n`);
  console.log(`${path}: ${Math.round(JSON.stringify(table).length / 1000)} kB`);
}
