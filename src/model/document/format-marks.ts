import { InvariantError, isTruthy, type Keyword } from "@model/data";
import type { ElementFormat } from "./element-kinds";
import type { MarkKey, Marks } from "./rich-text";

/** A style of a whole paragraph, and the mark that gives a range of text the same look. */
export const markByFormatKey = {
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

type FormatKey = keyof typeof markByFormatKey;

export const formatKeyByMark = (mark: MarkKey): FormatKey | undefined =>
  (Object.keys(markByFormatKey) as FormatKey[]).find((key) => markByFormatKey[key] === mark);

const markByFlag: { readonly [Flag in Keyword]?: `:${MarkKey}` } = {
  ":bold?": ":b",
  ":italic?": ":i",
  ":underline?": ":u",
  ":strike?": ":s",
  ":upper-case": ":upper-case",
  ":forcemark": ":forcemark",
};

/** The mark that a button of the text format menu sets. */
export function formatFlagToMark(flag: Keyword): `:${MarkKey}` {
  const mark = markByFlag[flag];
  if (!mark) throw new InvariantError(`No matching clause: ${flag}`, { flag });
  return mark;
}
