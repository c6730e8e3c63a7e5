import { randomInt } from "node:crypto";

const LETTERS = "abcdefghijkmnpqrstuvwxyz23456789";

/**
 * An id of a stored record: a text that nobody can guess and that has not the form of a UUID, by which
 * clients tell records that aren't stored yet.
 */
export const newId = (): string =>
  Array.from({ length: 16 }, () => LETTERS[randomInt(LETTERS.length)]!).join("");
