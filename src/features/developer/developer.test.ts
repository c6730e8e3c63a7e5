/*
 * Tests the developer tools' own logic: cleaning texts, random edits, the counted console key and
 * the making of stash items. The random cases take a fixed seed, so a failure comes back at the
 * next run. Importing `./always-events` registers the handlers that the console test dispatches
 * to.
 */
import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type Document, orderParagraphs } from "@model/document/paragraph";
import type { RichText } from "@model/document/rich-text";
import { isSoundParagraph } from "@model/document/sound-document";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { randomOf } from "@model/operations/random";
import { applyTextChange, invertTextChange } from "@model/operations/text/text-change";
import { expect, test } from "vitest";
import "./always-events";
import { cleaningOf } from "./clean-text";
import { randomTextOp } from "./random-edits";
import { randomStashOps } from "./test-data";

/**
 * The end is exclusive: in "a b", which has three characters, 1 to 3 covers the blank and the "b".
 */
const bold = (start: number, end: number) => [{ start, end, marks: { b: true } }] as const;

test.each<[string, RichText, RichText]>([
  ["a bold no-break space stays bold", { t: "a\u00a0b", ms: bold(1, 3) }, { t: "a b", ms: bold(1, 3) }],
  ["two in one text", { t: "\u00a0a\u2028b\0" }, { t: " ab" }],
  ["letters and accents that stand apart", { t: "Cafe\u0301 👩‍🚀" }, { t: "Café 👩‍🚀" }],
])("%s, and undo brings the old text back", (_, text, clean) => {
  // In the second case the change deletes at 4, then at 2, and last replaces the character at 0.
  // Working from the end keeps the earlier places valid.
  const change = cleaningOf(text);
  expect(applyTextChange(text, change)).toEqual(clean);
  expect(applyTextChange(clean, invertTextChange(change))).toEqual(text);
  // Cleaning a clean text must change nothing, or the tool would report the same paragraphs again
  // and again.
  expect(cleaningOf(clean)).toEqual([]);
});

test("random edits cut no character in half, and an empty text only grows", () => {
  const random = randomOf(7);
  const whole = ["👩‍🚀", "é", "x", "🇫🇷"];
  for (let k = 0; k < 300; k++) {
    const text = { t: Array.from({ length: 4 }, () => random.pick(whole)).join("") };
    const { t } = applyTextChange(text, [randomTextOp(random, text, { alphabet: "x" })]);
    // Taking out all whole characters must leave nothing; half an emoji or a lone accent would
    // remain. Inserted letters are "x", which is in the list too.
    expect(whole.reduce((rest, sign) => rest.replaceAll(sign, ""), t)).toBe("");
    expect(randomTextOp(random, { t: "" }, { "max-len": 1 })).toMatchObject({
      p: 0,
      i: expect.stringMatching(/^.$/),
    });
  }
});

test("the console opens at the sixth request in a row, or when it is asked for by name", () => {
  const system = testSystem({ state: { "env-info": { "desktop?": true } } });
  const open = (payload = {}) => {
    // Forgets the effects of earlier requests, so that the answer is about this one alone.
    system.effects.length = 0;
    system.dispatch(event(":dev/open-console", payload));
    return system.effects.some(([name]) => name === "host/events");
  };
  // The first five find counts of 0 to 4 and raise them; the sixth finds 5 and gets through.
  expect(Array.from({ length: 6 }, () => open())).toEqual([false, false, false, false, false, true]);
  system.dispatch(event(":dev/reset-console-count"));
  // After the reset the first request merely counts again, while the forced one passes at a count
  // of 1.
  expect([open(), open({ "force?": true })]).toEqual([false, true]);
});

test("stash items are made of few beats as well, and hold what a page can draw", () => {
  // Two beats are fewer than the five copies expected below, so beats have to be used more than
  // once.
  const beats = ["Arrival", "Storm"].map((t) => newParagraph(":outline/beat", { title: { t } }));
  const scenes = beats.map((beat) => newParagraph(":scene", { "beat-id": beat.id }));
  const document: Document = {
    paragraphs: dictById([...beats, ...scenes]),
    "paragraph-order": scenes.map(({ id }) => id),
    outline: { beats: beats.map(({ id }) => id) },
  };
  const operations = randomStashOps({ document }, randomOf(3), new Date(0));
  const after = applyDocumentOperations({ document }, operations);
  const [item] = after.document.stash ?? [];
  const copies = orderParagraphs(after, childOrder(item!));
  // The scenes have no text of their own, so the copies must have taken theirs from the beats'
  // titles.
  expect(new Set(copies.map(({ content }) => content?.t))).toEqual(new Set(["Arrival", "Storm"]));
  expect(copies).toHaveLength(5);
  expect(copies.every(isSoundParagraph)).toBe(true);
});
