declare module "fontkit" {
  export type Font = {
    readonly unitsPerEm: number;
    readonly characterSet: readonly number[];
    glyphForCodePoint(code: number): { readonly advanceWidth: number };
    layout(text: string): { readonly advanceWidth: number };
  };
  export function create(data: Uint8Array): Font;
}
