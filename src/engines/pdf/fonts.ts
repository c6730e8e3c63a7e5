// The library draws a character that its font lacks as nothing and says nothing, so each is given a font that has it.
import { existsSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { FontId } from "@model/files/export-form";
import type { RunStyle } from "@model/print/sheets";
import { create, type Font } from "fontkit";
import { inArabicForms, shapingOf } from "./arabic-forms";

type Family = {
  /** The files of the regular, bold, italic and bold italic face; the first stands in for those left out. */
  readonly files: readonly string[];
  /** Added to each character, in ems, to bring it onto the grid of ten to the inch. */
  readonly spacing?: number;
  /** Every character takes one cell of the grid. */
  readonly isMonospaced?: boolean;
};

const expoFiles = (folder: string, name: string): readonly string[] =>
  ["400Regular", "700Bold", "400Regular_Italic", "700Bold_Italic"].map(
    (face) => `@expo-google-fonts/${folder}/${face}/${name}_${face}.ttf`,
  );

const noto = (family: string, subset: string, faces = ["400-normal", "700-normal"]): Family => ({
  files: faces.map((face) => `@fontsource/${family}/files/${family}-${subset}-${face}.woff`),
});

const courierPrime: Family = { files: expoFiles("courier-prime", "CourierPrime"), isMonospaced: true };
const cousine: Family = { files: expoFiles("cousine", "Cousine"), isMonospaced: true };
const typewriter: Family = {
  files: ["500-roman", "700-roman", "500-italic", "700-italic"].map(
    (face) => `computer-modern/fonts/cmu-typewriter-text-${face}.ttf`,
  ),
  spacing: 0.075,
  isMonospaced: true,
};
const notoSans = ["latin", "latin-ext", "cyrillic", "greek", "vietnamese"].map((subset) =>
  noto("noto-sans", subset, ["400-normal", "700-normal", "400-italic", "700-italic"]),
);

const fallbacks: readonly Family[] = [
  cousine,
  { files: ["./noto-sans-sc-chinese-simplified-400-normal.woff"] },
  { files: ["./noto-sans-kr-korean-400-normal.woff"] },
  noto("noto-sans-arabic", "arabic"),
  noto("noto-sans", "devanagari"),
  noto("noto-sans-thai", "thai"),
  noto("noto-sans-tamil", "tamil"),
  { files: ["@expo-google-fonts/noto-emoji/400Regular/NotoEmoji_400Regular.ttf"] },
  {
    files: ["", "-Bold", "-Oblique", "-BoldOblique"].map(
      (face) => `dejavu-fonts-ttf/ttf/DejaVuSans${face}.ttf`,
    ),
  },
];

const families: Readonly<Record<FontId, readonly Family[]>> = {
  courier_prime: [courierPrime, ...fallbacks],
  courier_prime_sans: fallbacks,
  lmm: [typewriter, ...fallbacks],
  noto_cjk: [...notoSans, ...fallbacks],
};

/** From the source as well as from a bundle, which lies somewhere inside the project. */
function pathOf(file: string): string {
  const here = fileURLToPath(import.meta.url);
  if (!file.startsWith("./")) {
    const folders = createRequire(here).resolve.paths(file) ?? [];
    return folders.map((folder) => join(folder, file)).find(existsSync) ?? file;
  }
  for (let folder = dirname(here); dirname(folder) !== folder; folder = dirname(folder)) {
    const path = join(folder, "src/engines/pdf/fonts", file);
    if (existsSync(path)) return path;
  }
  return file;
}

export type Face = Omit<Family, "files"> & {
  readonly name: string;
  readonly bytes: Buffer;
  readonly font: Font;
};

const loaded = new Map<string, Face>();

function faceOf({ files, ...family }: Family, { bold, italic }: RunStyle): Face {
  const name = files[(bold ? 1 : 0) + (italic ? 2 : 0)] ?? files[bold ? 1 : 0] ?? files[0]!;
  const known = loaded.get(name);
  if (known) return known;
  const bytes = readFileSync(pathOf(name));
  const face = { ...family, name, bytes, font: create(bytes) };
  loaded.set(name, face);
  return face;
}

export type Piece = { readonly text: string; readonly face: Face };

const BOX = "□";
const isPlain = (text: string): boolean => /^[ -~]*$/.test(text);
/** Joiners and the like, which only say how their neighbours look. */
const UNSEEN = /[\p{Cf}\p{Cc}\p{Variation_Selector}]/u;

/** Cuts a text by the first font that has each character. One that none has becomes a box and is added to `missing`. */
export function cutByFont(text: string, style: RunStyle, fontId: FontId, missing: Set<string>): Piece[] {
  const choices = families[fontId];
  if (isPlain(text)) return [{ text, face: faceOf(choices[0]!, style) }];
  const has = (face: Face, character: string) => face.font.hasGlyphForCodePoint(character.codePointAt(0)!);
  const pieces: { text: string; face: Face }[] = [];
  // Our Japanese font has the wave dash only under the code of its look-alike.
  for (const typed of inArabicForms(text.normalize("NFC")).replace(/\s/g, " ").replaceAll("〜", "～")) {
    const last = pieces.at(-1);
    // An accent belongs to the font of its letter, and what joins a family to that of its first head.
    const belongs = /\u200d|(?!\p{Variation_Selector})\p{M}/u.test(typed);
    if (last && belongs && has(last.face, typed)) {
      last.text += typed;
      continue;
    }
    if (UNSEEN.test(typed)) continue;
    const family = choices.find((each) => has(faceOf(each, style), typed));
    if (!family) missing.add(typed);
    const [character, face] = family ? [typed, faceOf(family, style)] : [BOX, faceOf(cousine, {})];
    if (last?.face === face) last.text += character;
    else pieces.push({ text: character, face });
  }
  return pieces;
}

export function widthOf({ text, face }: Piece, size: number): number {
  if (face.isMonospaced && isPlain(text)) return text.length * size * 0.6;
  const { advanceWidth, glyphs } = face.font.layout(text, shapingOf(text));
  return (advanceWidth / face.font.unitsPerEm + glyphs.length * (face.spacing ?? 0)) * size;
}
