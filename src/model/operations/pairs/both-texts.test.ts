import type { RichText } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { stretchesBeside } from "../text/text-change";
import { bothTexts } from "./both-texts";

test("long texts that share ever longer rows of words are put together in a moment, with every word", () => {
  let count = 0;
  const newWord = () => (count++).toString(36);
  const rows = Array.from({ length: 600 }, (_, k) => Array.from({ length: k / 2 + 3 }, newWord).join(" "));
  const text = (): RichText => {
    const t = rows.map((row) => `${row} ${newWord()}`).join(" ");
    return { t, ms: rows.map((_, k) => ({ start: 2 * k, end: 2 * k + 1, marks: { b: true } })) };
  };
  const texts = [text(), text()] as const;
  const start = process.cpuUsage();
  const both = bothTexts(...texts).t.split(" ");
  expect(process.cpuUsage(start).user).toBeLessThan(5_000_000);
  for (const { t } of texts) expect(stretchesBeside(t.split(" "), both)).toBeDefined();
});
