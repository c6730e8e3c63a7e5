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
