import { expect, test } from "vitest";
import { shown } from "../test-script";
import { readPlainText } from "./plain-text";

const read = (text: string) => {
  const { paragraphs } = readPlainText(text);
  return shown(paragraphs).map(
    (line, index) => line + (paragraphs[index]?.format?.top === 0 ? " (close)" : ""),
  );
};

test("each line is a paragraph, and what only looks like markup stays", () => {
  const text =
    "He left.\n---\n1984. A year.\n#tag\n-- No --\n\n\tRoses are *red*,\n\tviolets blue.\n\n#\n\n- one\n1. two";
  expect(read(text)).toEqual([
    "general: He left.",
    "general center: ---",
    "general: 1984. A year. (close)",
    "general: #tag (close)",
    "general: -- No -- (close)",
    "general: Roses are i<red>,",
    "general: violets blue. (close)",
    "general center: #",
    "list: one",
    "list-numbered: two",
  ]);
});

test("lines that were broken at a margin are joined again", () => {
  const words = "Forty clocks tick in the harbour house, and none of them agrees";
  const text = `THE TIDE\n\n    ${words}\n${words}\nat all.\n    ${words}\n${words}\n\n${words}\n${words}`;
  expect(read(text)).toEqual([
    "general: THE TIDE",
    `general: ${words} ${words} at all.`,
    `general: ${words} ${words} (close)`,
    `general: ${words} ${words}`,
  ]);
});
