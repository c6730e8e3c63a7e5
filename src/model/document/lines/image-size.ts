import { maxImageHeightPx, maxImageWidthPx } from "../document-format";
import type { PrintedSize } from "../paragraph";

export type Pixels = readonly [width: number, height: number];

/** In files: as wide as their text, and as high as on the screen. */
const [MOST_WIDTH_PX, MOST_HEIGHT_PX] = [600, 432];
const PRINTED_WIDTH_PX = 576;
const PX_PER_LINE = 16;
const MOST_LINES = 27;
const MOST_CHARACTERS = 60;
const CHARACTER_PER_LINE_HEIGHT = 0.6;

/** By how much a picture must shrink to fit a page; nothing when it fits as it is. */
export function imageScaleFactor([width, height]: Pixels): number | undefined {
  if (width <= maxImageWidthPx && height <= maxImageHeightPx) return undefined;
  return 1 / Math.max(width / maxImageWidthPx, height / maxImageHeightPx);
}

/** In files and in what is copied a picture is as large as on the screen. */
export function imageSizeInFiles([width, height]: Pixels): Pixels {
  const scale = Math.min(1, MOST_WIDTH_PX / width, MOST_HEIGHT_PX / height);
  return [Math.round(width * scale) || 1, Math.round(height * scale) || 1];
}

/** The space that a picture takes on paper. */
export function imagePrintSize([width, height]: Pixels): Required<PrintedSize> {
  const ratio = height / width;
  const printedWidth = Math.min(width, PRINTED_WIDTH_PX);
  const printedHeight = Math.floor(printedWidth * ratio);
  const lines = Math.min(MOST_LINES, Math.max(1, Math.floor(printedHeight / PX_PER_LINE)));
  const characters = Math.min(MOST_CHARACTERS, lines / ratio / CHARACTER_PER_LINE_HEIGHT);
  return { px: [printedWidth, printedHeight], lines, characters };
}
