/** Families of document text that are measured, beside those of scripts. */
export const extraFontFamilies = ["soehne-mono", "Inter", "ptserif"] as const;

export const fontUrl = (assetUrl: (path: string) => string, name: string, isBold: boolean): string =>
  assetUrl(`/fonts/${name}${isBold ? "_bold" : ""}.woff2`);

/** The fonts that the analyzer loads, by family, before it measures the text of documents. */
export const analyzerFonts = (
  assetUrl: (path: string) => string,
  flavor: string | null | undefined,
  analyzer: { readonly "offscreen-canvas?"?: boolean; readonly "fonts?"?: boolean },
): readonly { readonly family: string; readonly url: string }[] =>
  flavor === "plumetta" && analyzer["offscreen-canvas?"] && analyzer["fonts?"]
    ? extraFontFamilies.flatMap((family) => [
        { family, url: fontUrl(assetUrl, family, false) },
        { family: `${family}-bold`, url: fontUrl(assetUrl, family, true) },
      ])
    : [];

export const pdfFallbackFonts = [
  "fonts/NotoSans-Regular.ttf",
  "fonts/NotoSansKR-Regular.ttf",
  "fonts/KlokanTechNotoSansCJK-Regular.otf",
  "fonts/NotoSerifThai-Regular.ttf",
  "fonts/NotoSansTamil-Regular.ttf",
  "fonts/NotoEmoji-Bold.ttf",
] as const;

/** The fonts to try in turn for a text that the usual one may not cover; nothing for plain ASCII. */
export function pdfFontFallbacks(text: string, font?: string): readonly string[] | undefined {
  if (!/[^\P{L}\p{ASCII}]|[^\P{M}\p{ASCII}]|[^\P{So}\p{ASCII}]/u.test(text)) return undefined;
  if (font === undefined) return pdfFallbackFonts;
  return [font, font.replace(/prime_sans|prime/, "primecyrillic"), ...pdfFallbackFonts];
}
