import { capitalised } from "@model/document/text-patterns";

type Nothing = null | undefined;

export const capitalizedName = (name: string | Nothing): string | undefined =>
  name === null || name === undefined ? undefined : capitalised(name.trim());

export const capitalizeWords = (text: string): string => text.split(" ").map(capitalizedName).join(" ");

/** The text without the characters that break lines, fields or searches unseen. */
export const cleanText = (text: string): string =>
  text
    .replace(/[\0\u2028]/g, "")
    .replaceAll("\u00a0", " ")
    .normalize("NFC");

export const needsCleaning = (text: string | Nothing): boolean =>
  text !== null && text !== undefined && cleanText(text) !== text;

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
