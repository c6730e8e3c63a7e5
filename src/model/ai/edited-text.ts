// A model sees plain text. Its answer becomes small changes, so that all marks outside the changed words stay.
import { retextKeepMarksOps } from "@model/diff/text-diff";
import { markSegments, type RichText, splitRichText } from "@model/document/rich-text";
import { FOOTNOTE_MARKER } from "@model/files/inline-writer";
import type { TextChange } from "@model/operations/types";
import { UNCHANGED } from "./edit-prompts";

export const textForModel = (value: RichText): string =>
  markSegments((text, { footnote }) => (footnote ? FOOTNOTE_MARKER : text), value).join("");

const footnoteCount = (text: string): number => text.split(FOOTNOTE_MARKER).length - 1;

/** The paragraph after this answer; nothing when the answer can't be used. */
export function textAfter(given: string, answer: string): string | undefined {
  const whole = answer.replace(/^\s*<paragraph>|<\/paragraph>\s*$/g, "").trim();
  // Some models put their answer into quotation marks.
  const bare = given.trim().startsWith('"') ? whole : whole.replace(/^"([^"]*)"$/, "$1").trim();
  if (bare.replace(/[\s"'`“”‘’]|\.$/g, "").replace(/\.$/, "") === UNCHANGED) return given;
  if (!bare || bare.includes(UNCHANGED) || footnoteCount(bare) !== footnoteCount(given)) return undefined;
  // Far more than any rewording: the model has gone on writing.
  if (bare.length > 5 * given.length + 2000) return undefined;
  const words = given.includes("\n") ? bare : bare.replace(/\s*\n\s*/g, " ");
  return (
    given.slice(0, given.length - given.trimStart().length) + words + given.slice(given.trimEnd().length)
  );
}

/** The text has the value's footnotes as markers. Each stretch between two is retyped by itself, the last first. */
export function editChange(value: RichText, text: string): TextChange {
  const footnotes = (value.ms ?? []).filter(({ marks }) => marks.footnote);
  const changes = text.split(FOOTNOTE_MARKER).map((wanted, index) => {
    const start = footnotes[index - 1]?.end ?? 0;
    const [upToEnd] = splitRichText(value, footnotes[index]?.start ?? value.t.length);
    const [, stretch] = splitRichText(upToEnd, start);
    return retextKeepMarksOps(stretch, wanted).map((edit) => ({ ...edit, p: edit.p + start }));
  });
  return changes.reverse().flat();
}
