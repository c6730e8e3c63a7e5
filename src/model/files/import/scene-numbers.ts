import { dict, lookup, put } from "@model/data";
import type { StoredFormat } from "@model/document/document-format";
import type { NumberRecord } from "@model/document/paragraph";
import type { RichText } from "@model/document/rich-text";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import { type ReadFile, sliceRichText, trimRichText } from "./read-file";

type Style = { readonly prefix: string; readonly "min-digits": number };

/** One number with a zero in front shows how all of them are written. */
function styleOf({ paragraphs }: Pick<ReadFile, "paragraphs">): Style | undefined {
  for (const { "scene-number": number } of paragraphs) {
    const [, prefix = "", digits] = /^([A-Z]*)(0\d+)/.exec(number?.input ?? "") ?? [];
    if (digits) return { prefix, "min-digits": digits.length };
  }
  return undefined;
}

/** A file numbered from "A001" has a prefix and three digits, and "A014" is no scene before the fourteenth. */
export function withPaddedNumbers(file: ReadFile): Pick<ReadFile, "paragraphs" | "format"> {
  const style = styleOf(file);
  if (!style) return file;
  const number = new RegExp(`^${style.prefix}(\\d{${style["min-digits"]},})([A-Z]*)$`);
  const restyled = (given: NumberRecord): NumberRecord => {
    const [, digits, letters = ""] = number.exec(given.input ?? "") ?? [];
    return digits ? { ...parseNumberText(Number(digits) + letters), ...style } : given;
  };
  const elements: NonNullable<StoredFormat["elements"]> = file.format?.elements ?? dict();
  return {
    paragraphs: file.paragraphs.map((each) =>
      each["scene-number"] ? { ...each, "scene-number": restyled(each["scene-number"]) } : each,
    ),
    format: {
      ...file.format,
      elements: put(elements, ":scene", { ...lookup(elements, ":scene"), numbers: style }),
    },
  };
}

/** A heading that was typed with its number before it, and perhaps again at the end of the line. */
export function withoutNumber(content: RichText) {
  const { t } = content;
  const [before, number] = /^(\d+(?:\.\d+)?[A-Z]{0,2})[.)]?\s+/.exec(t) ?? [];
  if (!before || !number) return { content };
  const after = new RegExp(`\\s+${number}\\.?$`).exec(t);
  return {
    content: trimRichText(sliceRichText(content, before.length, after?.index ?? t.length)),
    "scene-number": parseNumberText(number),
  };
}
