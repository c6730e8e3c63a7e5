import { RIGHT_TO_LEFT } from "@model/document/direction";
import type { Run } from "@model/print/sheets";
import bidiFactory from "bidi-js";

const bidi = bidiFactory();

type DirectedRun = Run & { readonly isReversed?: boolean };

/** The runs of a line from left to right, cut where the direction changes. Each keeps its own characters as typed. */
export function inVisualOrder(runs: readonly Run[], isReversed: boolean): readonly DirectedRun[] {
  const whole = runs.map(({ text }) => text).join("");
  if (!isReversed && !RIGHT_TO_LEFT.test(whole)) return runs;
  const { levels } = bidi.getEmbeddingLevels(whole, isReversed ? "rtl" : "ltr");
  const parts: { run: Run; text: string; level: number }[] = [];
  let at = 0;
  for (const run of runs)
    for (const character of run.text) {
      const level = levels[at] ?? 0;
      const last = parts.at(-1);
      const shown = level % 2 === 1 ? (bidi.getMirroredCharacter(character) ?? character) : character;
      // The font turns letters around by itself, but not the signs between them.
      const joins =
        level % 2 === 0 || (RIGHT_TO_LEFT.test(character) && RIGHT_TO_LEFT.test(last?.text ?? ""));
      if (last?.run === run && last.level === level && joins) last.text += shown;
      else parts.push({ run, text: shown, level });
      at += character.length;
    }
  for (let level = Math.max(...parts.map((part) => part.level)); level > 0; level--)
    for (let start = 0; start < parts.length; start++) {
      let end = start;
      while ((parts[end]?.level ?? 0) >= level) end++;
      parts.splice(start, end - start, ...parts.slice(start, end).reverse());
      start = end;
    }
  return parts.map(({ run, text, level }) => ({ ...run, text, isReversed: level % 2 === 1 }));
}
