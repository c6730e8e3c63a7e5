import type { SystemMeasure } from "@model/document/lines/text-width";

/** Large, so that widths aren't rounded to the pixel. */
const SIZE = 100;

/** What the page's style sheet names after each of its own fonts. */
const standIns: Readonly<Record<string, string>> = {
  Inter: 'ui-sans-serif, system-ui, -apple-system, "Segoe UI", "Helvetica Neue", Arial, sans-serif',
  ptserif: "serif",
};

export const measureInSystemFonts: SystemMeasure = (family, isBold, isItalic) => {
  // Safe: asked for only on a thread that has made a canvas before.
  const context = new OffscreenCanvas(0, 0).getContext("2d")!;
  context.font = `${isItalic ? "italic " : ""}${isBold ? "bold " : ""}${SIZE}px ${standIns[family] ?? "serif"}`;
  return (text) => context.measureText(text).width / SIZE;
};
