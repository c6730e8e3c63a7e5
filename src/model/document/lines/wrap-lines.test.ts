import { expect, test } from "vitest";
import { defaultFormat, fillFromPage, formatForFlavor } from "../document-format";
import { newParagraph } from "../new-paragraph";
import { paragraphLines } from "./paragraph-lines";
import { splitWords, wrapByChars } from "./wrap-lines";

test.each([
  ["☺hello world", ["☺hello ", "world"]],
  ["☺☺x", ["☺", "☺x"]],
  ["well-known", ["well-", "known"]],
  ["word--next", ["word--", "next"]],
  ["Wow!☺", ["Wow!", "☺"]],
  ["  led by spaces", ["  ", "led ", "by ", "spaces"]],
  ["Il a dit : « Quoi ?! Toi ! » hier", ["Il ", "a ", "dit : ", "« Quoi ?! ", "Toi ! » ", "hier"]],
  ["»Komm!« Er ging.", ["»Komm!« ", "Er ", "ging."]],
  ["", [""]],
])("words of %j", (text, words) => {
  expect(splitWords(text)).toEqual(words);
});

const long = "x".repeat(59);

test.each<[string, string, number, number, string[]]>([
  ["an emoji counts for two", `${long} a😀`, 60, 0, [`${long} `, "a😀"]],
  ["a word as long as the line stays whole", "a bcdef g", 5, 0, ["a ", "bcdef ", "g"]],
  [
    "a longer one starts a line and breaks at its end",
    "a bcdefghijklm n",
    5,
    0,
    ["a ", "bcdef", "ghijk", "lm n"],
  ],
  ["an accent takes no room and stays with its letter", "abcde\u0301f", 5, 0, ["abcde\u0301", "f"]],
  ["three wide characters fill five cells", "一二三四𠮷六七", 5, 0, ["一二三", "四𠮷六", "七"]],
  ["a stop starts no line and a bracket ends none", "一二三。四「五」", 5, 0, ["一二", "三。四", "「五」"]],
  ["a Latin word among them stays whole", "一二abc三", 5, 0, ["一二", "abc三"]],
  ["a dash run breaks inside", "He said word--next", 13, 0, ["He said word-", "-next"]],
  ["spaces at the end take no room", "abcde   fgh", 5, 0, ["abcde   ", "fgh"]],
  ["a line break is kept", "ab\ncd ef", 60, 0, ["ab\n", "cd ef"]],
  ["empty lines count", "ab\n\n  cd\n", 60, 0, ["ab\n", "\n", "  cd\n", ""]],
  ["a hanging first line holds more", "abc def ghi jkl", 6, -1, ["abc def ", "ghi ", "jkl"]],
])("%s", (_, text, chars, indent, lines) => {
  expect(wrapByChars(text, chars, indent)).toEqual(lines);
  expect(lines.join("")).toBe(text);
});

const script = { ...defaultFormat, elements: fillFromPage(defaultFormat.elements, defaultFormat.page) };
const linesOf = (kind: `:${string}`, t: string, fields = {}) =>
  paragraphLines(newParagraph(kind, { content: { t }, ...fields }), script);

test("dialogue and parentheticals wrap in their own columns", () => {
  expect(linesOf(":dialogue", "Watch out! The quick brown fox jumps over the lazy dog!")).toEqual([
    "Watch out! The quick brown fox ",
    "jumps over the lazy dog!",
  ]);
  expect(linesOf(":dialogue", "語".repeat(22))).toEqual(["語".repeat(21), "語"]);
  expect(linesOf(":parens", "(looking at her shoe now)")).toHaveLength(1);
  expect(linesOf(":parens", "(looking at her shoes now)")).toHaveLength(2);
});

test("capitals write some letters with two", () => {
  const street = "Die Elfte Straße führt zur großen Brücke";
  expect(linesOf(":character", street.slice(0, 38))).toHaveLength(2);
  expect(linesOf(":action", `${"a".repeat(59)}ß`)).toHaveLength(1);
});

test("dual dialogue is as tall as its taller column", () => {
  const t = "one two three four five six seven eight";
  const both = { character: { t: "ANN" }, "right-character": { t: "BOB" } };
  expect(linesOf(":dual", t, { ...both, "right-content": { t } })[0]).toBe("ANN");
  expect(linesOf(":dual", "yes", { ...both, "right-content": { t } })).toHaveLength(3);
});

test("text in proportional fonts is measured", () => {
  const format = {
    ...formatForFlavor("plumetta"),
    "editor-info": { font: "Inter", "measure?": true, width: 200 },
  };
  const lines = (t: string) => paragraphLines(newParagraph(":general", { content: { t } }), format);
  expect(lines("i".repeat(40))).toHaveLength(1);
  expect(lines("語".repeat(30)).map(({ length }) => length)).toEqual([12, 12, 6]);
  expect(lines("W".repeat(30))).toHaveLength(3);
  expect(lines("")).toEqual([""]);
  expect(lines("😀".repeat(20))).toHaveLength(2);
  expect(lines("WWWWWWWWWW WWWWWWWWWW")).toEqual(["WWWWWWWWWW ", "WWWWWWWWWW"]);
});
