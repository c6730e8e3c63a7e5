import type { Alignment } from "./element-kinds";

/** Hebrew, Arabic and their neighbours. */
export const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;

/** A text goes the way of its first letter. */
export const isRightToLeft = (text = ""): boolean => RIGHT_TO_LEFT.test(/\p{L}/u.exec(text)?.[0] ?? "");

/** Whether a paragraph's indents count from the right. What stands on the right in any language stays in its place. */
export const isMirrored = (text: string | undefined, align: Alignment | null | undefined): boolean =>
  align !== ":right" && isRightToLeft(text);
