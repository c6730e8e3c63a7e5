/**
 * Types the part of fontkit needed for measuring: `create` turns a font file's bytes into a
 * `Font`, whose advance widths count in `unitsPerEm`.
 */
declare module "fontkit" {
  export type Font = {
    readonly unitsPerEm: number;
    readonly characterSet: readonly number[];
    glyphForCodePoint(code: number): { readonly advanceWidth: number };
    hasGlyphForCodePoint(code: number): boolean;
    layout(
      text: string,
      features?: readonly string[] | Readonly<Record<string, boolean>>,
    ): { readonly advanceWidth: number; readonly glyphs: readonly unknown[] };
  };
  export function create(data: Uint8Array): Font;
}
