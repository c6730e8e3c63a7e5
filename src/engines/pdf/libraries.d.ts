declare module "bidi-js" {
  type Levels = { readonly levels: Uint8Array };
  export default function bidiFactory(): {
    getEmbeddingLevels(text: string, direction?: "ltr" | "rtl"): Levels;
    getMirroredCharacter(character: string): string | null;
  };
}
