import { capitalised } from "@model/document/text-patterns";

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

const printable = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 .,;:!?'\"()-";

/** For the developer tools, which edit at random. */
export function randomText({ "max-len": maxLength = 10, characters = printable } = {}): string {
  const any = (count: number) => Math.floor(Math.random() * count);
  return Array.from({ length: 1 + any(maxLength) }, () => characters.charAt(any(characters.length))).join("");
}
