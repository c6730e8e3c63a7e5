import { type RichText, splitRichText } from "@model/document/rich-text";
import { capitalised } from "@model/document/text-patterns";

type Nothing = null | undefined;

export const capitalizedName = (name: string | Nothing): string | undefined =>
  name === null || name === undefined ? undefined : capitalised(name.trim());

export const capitalizeWords = (text: string): string =>
  text
    .split(" ")
    .map((word) => capitalised(word.trim()))
    .join(" ");

/** The text without the characters that break lines, fields or searches unseen. */
export const cleanText = (text: string): string =>
  text
    .replace(/[\0\u2028]/g, "")
    .replaceAll("\u00a0", " ")
    .normalize("NFC");

export const needsCleaning = (text: string | Nothing): boolean =>
  text !== null && text !== undefined && cleanText(text) !== text;

/**
 * Cuts after every ".", also one inside a number or an abbreviation: the pieces are joined again by their
 * highlights. Where sentences are meant for readers, use the function of the document's analysis.
 */
export function splitAtPeriods(value: RichText): readonly RichText[] {
  const pieces: RichText[] = [];
  let rest = value;
  for (;;) {
    const end = rest.t.indexOf(".") + 1;
    if (end === 0 || end === rest.t.length) return [...pieces, rest];
    const [piece, after] = splitRichText(rest, end);
    pieces.push(piece);
    rest = after.t.startsWith(" ") ? splitRichText(after, 1)[1] : after;
  }
}

function versionOf(text: unknown): readonly number[] | undefined {
  const [found] = (typeof text === "string" && /\d+(?:\.\d+){0,2}/.exec(text)) || [];
  return found?.split(".").map(Number);
}

/** Whether the first version comes before the second; nothing when one of them is no version. */
export function isVersionOlder(a: unknown, b: unknown): boolean | undefined {
  const [left, right] = [versionOf(a), versionOf(b)];
  if (!left || !right) return undefined;
  for (let part = 0; part < 3; part++) {
    const difference = (left[part] ?? 0) - (right[part] ?? 0);
    if (difference !== 0) return difference < 0;
  }
  return false;
}

/** The first five pieces of a text such as "&one && two". */
export const ampersandItems = (text: string): readonly string[] =>
  text
    .replace(/^&+/, "")
    .split("&&")
    .filter((piece) => piece.trim() !== "")
    .slice(0, 5);

const printable = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 .,;:!?'\"()-";

/** For the developer tools, which edit at random. */
export function randomText({ "max-len": maxLength = 10, characters = printable } = {}): string {
  const any = (count: number) => Math.floor(Math.random() * count);
  return Array.from({ length: 1 + any(maxLength) }, () => characters.charAt(any(characters.length))).join("");
}
