import type { Alignment } from "./element-kinds";

/** Hebrew, Arabic and their neighbours. */
export const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;

/** A text goes the way of its first letter. */
export const isRightToLeft = (text = ""): boolean => RIGHT_TO_LEFT.test(/\p{L}/u.exec(text)?.[0] ?? "");

/** What an element must say for its signs to stand where its text begins, inside one with another text or in the page. */
export function directionWithin(around: string | undefined, text: string | undefined) {
  const isReversed = isRightToLeft(text);
  if (isReversed === isRightToLeft(around)) return undefined;
  return isReversed ? "rtl" : "ltr";
}

/** Whether a paragraph's indents count from the right. What stands on the right in any language stays in its place. */
export const isMirrored = (text: string | undefined, align: Alignment | null | undefined): boolean =>
  align !== ":right" && isRightToLeft(text);
