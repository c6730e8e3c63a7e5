import { isTruthy } from "@model/data";
import type { ElementFormat } from "./element-kinds";
import type { MarkKey, Marks } from "./rich-text";

/** A style of a whole paragraph, and the mark that gives a range of text the same look. */
const markByFormatKey = {
  "bold?": "b",
  "italic?": "i",
  "underline?": "u",
  "strike?": "s",
  "upper-case?": "upper-case",
  "text-color": "text-color",
} as const satisfies { readonly [Key in keyof ElementFormat]?: MarkKey };

/** The marks that an element's format stands for. */
export const marksOfFormat = (format: object | undefined): Marks =>
  Object.fromEntries(
    Object.entries(markByFormatKey)
      .map(([key, mark]) => [mark, (format as Record<string, unknown> | undefined)?.[key]])
      .filter(([, value]) => isTruthy(value)),
  );
