import { speaksWithDashes } from "@model/document/script-language";

const DASHED = /^\s*-\s/;
const ENDS_SENTENCE = /[.?!…»][”"’)*_]*$/;

/** Not the name of an author, below a motto. */
export const isSpoken = (text: string): boolean =>
  /^[-–—]\s/.test(text) && ENDS_SENTENCE.test(text.trimEnd());

/**
 * In many languages a dash begins what somebody says, and is no sign of a list: among such lines one asks or exclaims,
 * and those that follow each other all end with a sentence.
 */
export function withSpokenDashes(given: readonly string[]): readonly string[] {
  const asks = given.some((line) => DASHED.test(line) && /[?!]/.test(line));
  if (!asks || !speaksWithDashes(given.join("\n"))) return given;
  const lines = [...given];
  let row: number[] = [];
  const closeRow = () => {
    if (row.every((index) => ENDS_SENTENCE.test(given[index]!.trimEnd())))
      for (const index of row) lines[index] = given[index]!.replace("-", "\\-");
    row = [];
  };
  for (const [index, line] of given.entries()) {
    if (DASHED.test(line)) row.push(index);
    else closeRow();
  }
  closeRow();
  return lines;
}
