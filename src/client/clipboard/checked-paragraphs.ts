import type { State } from "@client/core/state/state";
import { isKeyword, isRecord, isUuid, newId } from "@model/data";
import { isFlag } from "@model/data/shapes";
import { normalizeHexColor } from "@model/document/colors";
import { MOST_INDENT } from "@model/document/keys/paragraph-keys";
import { imagePrintSize } from "@model/document/lines/image-size";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import {
  isValidMarkRange,
  type MarkRange,
  normaliseRichText,
  type RichText,
} from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import type { ReadParagraph } from "@model/files/markdown-reader";
import { checkedSource } from "./quotations";

// Any page can put anything on the clipboard under any type. What is pasted is built anew from the keys known here.

type Tests = Readonly<Record<string, (value: unknown) => unknown>>;

const passing = (value: unknown, tests: Tests): Record<string, unknown> =>
  isRecord(value)
    ? Object.fromEntries(
        Object.entries(tests).flatMap(([key, test]) => (test(value[key]) ? [[key, value[key]]] : [])),
      )
    : {};

const isTrue = (value: unknown) => value === true;
/** The service's ids, of accounts and images, are no UUIDs. */
const isRecordId = (value: unknown) => typeof value === "string" && /^[\w-]{1,100}$/.test(value);
const upTo = (most: number) => (value: unknown) => typeof value === "number" && value >= 0 && value <= most;
const isColor = (value: unknown) =>
  typeof value === "string" && (/^:?[a-z]+$/.test(value) || normalizeHexColor(value));

function markTests(state: State): Tests {
  const isHere = (id: unknown) => isUuid(id) && paragraphById(state, id);
  return {
    b: isTrue,
    i: isTrue,
    u: isTrue,
    s: isTrue,
    "upper-case": isTrue,
    highlight: isColor,
    "text-color": isColor,
    link: safeLink,
    mention: isRecordId,
    footnote: isHere,
    "paragraph-link": isHere,
    "production-tagging": isHere,
  };
}

const formatTests: Tests = {
  align: (value) => value === ":left" || value === ":center" || value === ":right",
  top: upTo(20),
  "page-break?": isFlag,
  "upper-case?": isFlag,
  "bold?": isFlag,
  "italic?": isFlag,
  "underline?": isFlag,
  "strike?": isFlag,
};

const isWebAddress = (value: unknown) => typeof value === "string" && /^https?:\/\//.test(value);

const fieldTests: Tests = {
  "indent-level": (value) => Number.isInteger(value) && upTo(Number.MAX_SAFE_INTEGER)(value),
  "checked?": isFlag,
  "formatted?": isFlag,
  "image-id": isRecordId,
  "__image-src": isWebAddress,
  "source-url": isWebAddress,
  "dims-px": (value) =>
    Array.isArray(value) && value.length === 2 && value.every((side) => upTo(1e5)(side) && side > 0),
};

function checkedText(value: unknown, tests: Tests, keepsLines: boolean): RichText | undefined {
  if (!isRecord(value) || typeof value["t"] !== "string") return undefined;
  // One character for one, so that the marks stay in place.
  const t = value["t"].replace(/[\0\r\n\u2028\u2029]/g, (found) =>
    found === "\n" && keepsLines ? found : " ",
  );
  const given: unknown[] = Array.isArray(value["ms"]) ? value["ms"] : [];
  // Safe: the range is checked right away, and the marks have passed their tests.
  const ranges = given
    .filter(isRecord)
    .map(({ start, end, marks }) => ({ start, end, marks: passing(marks, tests) }) as MarkRange);
  return normaliseRichText(
    t,
    ranges.filter((range) => isValidMarkRange(range, t.length)),
  );
}

function checkedNumber(value: unknown) {
  const input = isRecord(value) ? value["input"] : undefined;
  const number = typeof input === "string" ? parseNumberText(input) : undefined;
  return number && !number["invalid?"] ? number : undefined;
}

function checkedQuotation(
  state: State,
  value: Readonly<Record<string, unknown>>,
  tests: Tests,
): Partial<Paragraph> {
  const { quoted, "source-content-id": source } = value;
  const words: unknown[] = Array.isArray(quoted) ? quoted.slice(0, 1000) : [];
  return {
    ...checkedSource(value),
    quoted: words.flatMap((each) => checkedText(each, tests, false) ?? []),
    ...(isUuid(source) && paragraphById(state, source) && { "source-content-id": source }),
  };
}

/** Sound paragraphs under new ids. `trusted` marks are those of a text that never left this draft. */
export function checkedParagraphs(
  state: State,
  values: readonly unknown[],
  trusted: readonly string[] = [],
): readonly ReadParagraph[] {
  const tests = { ...markTests(state), ...Object.fromEntries(trusted.map((key) => [key, Boolean])) };
  return values.filter(isRecord).flatMap((value) => {
    const { kind } = value;
    if (!isKeyword(kind)) return [];
    const texts = ["content", "character", "right-content", "right-character"].flatMap((key) => {
      const text = checkedText(value[key], tests, kind === ":dual");
      return text ? [[key, text]] : [];
    });
    const fields: Partial<ReadParagraph> = { ...passing(value, fieldTests), ...Object.fromEntries(texts) };
    const { "dims-px": pixels, "indent-level": level } = fields;
    const format = passing(value["format"], formatTests);
    const number = checkedNumber(value["scene-number"]);
    return {
      content: { t: "" },
      ...fields,
      id: newId(),
      kind,
      ...(level && { "indent-level": Math.min(MOST_INDENT, level) }),
      ...(pixels && { "dims-printed": imagePrintSize(pixels) }),
      ...(number && { "scene-number": number }),
      ...(Object.keys(format).length > 0 && { format }),
      ...(kind === ":citation" && checkedQuotation(state, value, tests)),
    };
  });
}
