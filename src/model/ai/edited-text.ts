// A model sees plain text. Its answer becomes small changes, so that all marks outside the changed words stay.
import { retextKeepMarksOps } from "@model/diff/text-diff";
import { markSegments, type RichText, splitRichText } from "@model/document/rich-text";
import { FOOTNOTE_MARKER } from "@model/files/inline-writer";
import type { TextChange } from "@model/operations/types";
import { UNCHANGED } from "./edit-prompts";

export const textForModel = (value: RichText): string =>
  markSegments((text, { footnote }) => (footnote ? FOOTNOTE_MARKER : text), value).join("");

const footnoteCount = (text: string): number => text.split(FOOTNOTE_MARKER).length - 1;

/** Without the fences of code and the "Here is the text:" that some models put around what was asked for. */
export function withoutFrame(answer: string, given = ""): string {
  const [, lead = "", rest = ""] = /^\s*(\S[^\n]*:)[*_]*[^\S\n]*\n([\s\S]+)$/.exec(answer) ?? [];
  const lineCount = (text: string) => text.trim().split(/\n\s*/).length;
  // In a translation the paragraph's own first line has other words.
  const isOwn = !lead || given.includes(lead.split(/\s/).at(-1)!) || lineCount(answer) <= lineCount(given);
  const text = isOwn ? answer : rest;
  const fenced = /^\s*```\w*\n([\s\S]*?)\n?```\s*$/.exec(text)?.[1] ?? text;
  return fenced.replace(/^\s*<paragraph>|<\/paragraph>\s*$/g, "").trim();
}

const plain = (text: string): string => text.toLowerCase().replaceAll("’", "'");

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });
const wordsOf = (text: string): ReadonlySet<string> =>
  new Set(
    Array.from(segmenter.segment(plain(text)))
      .filter(({ isWordLike }) => isWordLike)
      .map(({ segment }) => segment),
  );

/** How models speak about the text and about what they were asked to do. */
const ABOUT_THE_TASK =
  /\b((no|any) (\w+ )?(changes?|corrections?|errors?|mistakes?|edits?|revisions?|jargon|clichés)|(a|the|this|your) (\w+ )?(text|paragraph|sentence|passage)|already (correct|concise|clear)|(assist|help) with (this|that)|(this|that) request|(can't|cannot|able to) (create|edit|generate|provide|rewrite)|like me to (change|do|edit|use))\b/gu;

/** Words of most English paragraphs that are rare in other languages. */
const ENGLISH =
  "the and you it it's she they my your his this that is are not for with to what there but".split(" ");

/** Of so many different words, some stay in any rewording, and few remarks have more. */
const SEVERAL = 12;

/**
 * Whether it is a remark such as "No changes needed." in place of the paragraph. The writer's own text may speak of a
 * text, too, but then most of its words stay.
 */
function isRemark(given: string, answer: string, mayTranslate: boolean): boolean {
  const [before, after] = [wordsOf(given), wordsOf(answer)];
  const known = [...after].filter((word) => before.has(word)).length;
  const paragraph = plain(given);
  const isAboutTask = plain(answer)
    .match(ABOUT_THE_TASK)
    ?.some((words) => !paragraph.includes(words));
  // In a translation into English, all words are new, and it may speak of a text as well.
  const mayBeTranslated =
    mayTranslate &&
    answer.length * 4 > given.length &&
    (after.size > SEVERAL || !ENGLISH.some((word) => before.has(word)));
  if (isAboutTask && known * 2 < after.size && !mayBeTranslated) return true;
  // Remarks in other languages.
  return !mayTranslate && known === 0 && before.size >= SEVERAL;
}

/** The paragraph after this answer; nothing when the answer can't be used. */
export function textAfter(given: string, answer: string, mayTranslate = false): string | undefined {
  const whole = withoutFrame(answer, given);
  // Some models put their answer into quotation marks.
  const bare = given.trim().startsWith('"') ? whole : whole.replace(/^"([^"]*)"$/, "$1").trim();
  if (bare.replace(/[\s"'`“”‘’]|\.$/g, "").replace(/\.$/, "") === UNCHANGED) return given;
  if (!bare || bare.includes(UNCHANGED) || footnoteCount(bare) !== footnoteCount(given)) return undefined;
  if (isRemark(given, bare, mayTranslate)) return undefined;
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
