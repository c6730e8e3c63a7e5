import { InvariantError } from "@model/data";
import type { ElementFormat } from "./element-kinds";
import type { MarkKey } from "./rich-text";

/** A style of a whole paragraph, and the mark that gives a range of text the same look. */
export const markByFormatKey = {
  "bold?": "b",
  "italic?": "i",
  "underline?": "u",
  "strike?": "s",
  "upper-case?": "upper-case",
  "text-color": "text-color",
} as const satisfies { readonly [Key in keyof ElementFormat]?: MarkKey };

export type MarkingFormatKey = keyof typeof markByFormatKey;

export const formatKeyByMark = {
  b: "bold?",
  i: "italic?",
  u: "underline?",
  s: "strike?",
  "upper-case": "upper-case?",
  "text-color": "text-color",
} as const satisfies { readonly [Mark in MarkKey]?: MarkingFormatKey };

/** The mark that a button of the text format menu sets. */
export function formatFlagToMark(flag: string): ":b" | ":i" | ":u" | ":s" | ":upper-case" | ":forcemark" {
  switch (flag) {
    case ":bold?":
      return ":b";
    case ":italic?":
      return ":i";
    case ":underline?":
      return ":u";
    case ":strike?":
      return ":s";
    case ":upper-case":
      return ":upper-case";
    case ":forcemark":
      return ":forcemark";
    default:
      throw new InvariantError(`No matching clause: ${flag}`, { flag });
  }
}
