/*
 * Checks the counts of who appears and speaks in a script, and the round trip of two speeches into
 * one dual dialogue and back. Paragraphs are built with fixed ids, so that results can be traced
 * to their source. The counting tests give characterStats either a small analysis written out here
 * or one that analyseDocument makes. The later tests join speeches with makeDualDialogue, in some
 * cases change the joined text, and split it with breakDualDialogue to see which ids and
 * translations come through.
 */
import { dict, dictById, type Keyword, lookup } from "@model/data";
import { wordsIn } from "@model/journal/word-count";
import { expect, test } from "vitest";
import { analyseDocument } from "../analysis/analyse-document";
import { mergeAnalysis } from "../analysis/merge-analysis";
import { nameFinder } from "../names-in-text";
import { newParagraph } from "../new-paragraph";
import type { Paragraph } from "../paragraph";
import type { RichText } from "../rich-text";
import { countWords } from "../text-patterns";
import { characterStats } from "./characters";
import { breakDualDialogue, joinDialogueContent, makeDualDialogue } from "./dual-dialogue";

const line = (id: string, kind: Keyword, t: string) => newParagraph(kind, { "force-id": id, content: { t } });

test("who appears in which scene, and how much each says", () => {
  const paragraphs = [
    line("0", ":dialogue", "Nobody's words."),
    line("1", ":character", "Émile (V.O.)"),
    line("2", ":dialogue", "Two words."),
    line("3", ":action", "ÉMILE and Mary Ann wait. Émiles do not count."),
    line("4", ":character", "émile"),
    line("5", ":dialogue", "One."),
  ];
  // Ids are compared as strings: "0" to "2" fall in s1, "3" to "5" in s2. No "word-count" is
  // given, so the words come from the fallback that counts the text itself.
  const scenes = dict(paragraphs.map(({ id }) => [id, { "scene-id": id < "3" ? "s1" : "s2" }] as const));
  const lines = dict(paragraphs.map(({ id, content }) => [id, [content!.t]] as const));
  const state = { edit: { analysis: { paragraphs: scenes, lines } } };
  const { cast } = characterStats(state, paragraphs, nameFinder(["émile", "mary", "mary ann"]));
  const figures = (name: string) => {
    const found = lookup(cast, name);
    return (
      found && [[...found.scenes].sort(), [...found["dialogue-scenes"]].sort(), found.lines, found.words]
    );
  };
  // Both scenes have a cue and a speech of his; the words are 2 from "Two words." and 1 from
  // "One.". The speech before the first cue adds nothing.
  expect(figures("émile")).toEqual([["s1", "s2"], ["s1", "s2"], 2, 3]);
  expect(figures("mary ann")).toEqual([["s2"], [], 0, 0]);
  // "Mary Ann" matches as the longer name, so "mary" gets no entry at all rather than one with
  // zeros.
  expect(figures("mary")).toBeUndefined();
});

test("both speakers of a dual dialogue count", () => {
  const dual = newParagraph(":dual", {
    "force-id": "d",
    character: { t: "ANN (V.O.)" },
    content: { t: "    (softly)\nGo now." },
    "right-character": { t: "BOB" },
    "right-content": { t: "No." },
  });
  const paragraphs = [line("s", ":scene", "INT. HALL - DAY"), dual];
  const document = { paragraphs: dictById(paragraphs), "paragraph-order": ["s", "d"] };
  const analysis = mergeAnalysis(undefined, analyseDocument({ document }, { "analyzer?": true }));
  expect([...lookup(analysis.characters, "bob")!["scene-ids"]]).toEqual(["s"]);
  const { cast } = characterStats({ edit: { analysis } }, paragraphs, nameFinder([]));
  // The indented "(softly)" is left out of the speech, which leaves "Go now.": one line, two
  // words.
  expect(lookup(cast, "ann")).toMatchObject({ lines: 1, words: 2 });
});

// Hyphens and both kinds of apostrophe hold a word together, while a long dash parts two. Digits
// count as a word, dashes alone do not, and a combining accent doesn't split "cafés".
test.each([
  ["rock-'n'-roll isn’t 42", 3],
  ["- -", 0],
  ["a", 1],
  ["-- fin --", 1],
  ["so naïve, cafe\u0301s—да", 4],
])("%j has %i words", (text, count) => {
  expect(countWords(text)).toBe(count);
});

test("two speeches stand side by side", () => {
  const [cue, speech, parens, more, second, answer, action] = [
    line("1", ":character", "A"),
    line("2", ":dialogue", "one"),
    line("3", ":parens", "(two)"),
    line("4", ":dialogue", "three"),
    line("5", ":character", "B"),
    line("6", ":dialogue", "four"),
    line("7", ":action", "five"),
  ] as const;
  const all = [cue, speech, parens, more, second, answer, action];
  const [dual, replaced] = makeDualDialogue(all)!;
  expect([dual.character?.t, dual.content?.t, dual["right-character"]?.t, dual["right-content"]?.t]).toEqual([
    "A",
    "one\n    (two)\nthree",
    "B",
    "four",
  ]);
  // The action after the second speech ends it and is not replaced.
  expect(replaced).toEqual(all.slice(0, 6));
  // They have as many words as before.
  const words = [replaced, [dual]].map((paragraphs) => {
    const order = paragraphs.map(({ id }) => id);
    const document = { paragraphs: dictById(paragraphs), "paragraph-order": order };
    // Counted in two ways, by the analysis and by the journal, which must agree. Cues and
    // parentheticals count too: A, one, two, three, B, four make 6.
    return [mergeAnalysis(undefined, analyseDocument({ document }))["word-count"], wordsIn(document)];
  });
  expect(words).toEqual([
    [6, 6],
    [6, 6],
  ]);
  // Without a speech of its own the first cue stays alone.
  expect(makeDualDialogue([cue, second, answer])?.[1]).toEqual([cue]);
  expect(makeDualDialogue([speech])).toBeUndefined();
  // Compared by identity: a single part comes back as the very same text object, not a copy.
  expect(joinDialogueContent([speech])).toBe(speech.content);
});

test("speeches have their translations again after they stood side by side", () => {
  const translated = (id: string, kind: Keyword, fr?: RichText) => ({
    ...line(id, kind, kind === ":parens" ? "(x)" : "x"),
    ...(fr && { translations: dict([["fr", fr]]) }),
  });
  // The marks show that a translation comes back as rich text, not just as its plain words.
  const bold: RichText = { t: "Reste ici", ms: [{ start: 0, end: 5, marks: { b: true } }] };
  const speeches = [
    translated("1", ":character"),
    translated("2", ":parens", { t: "(bas)" }),
    translated("3", ":dialogue", bold),
    translated("4", ":character"),
    translated("5", ":dialogue", { t: "Non" }),
  ];
  const french = (paragraphs: readonly Paragraph[]) =>
    paragraphs.map(({ translations }) => lookup(translations, "fr"));
  // The two cues have no translation and must come back with none, so undefined is compared at
  // their places as well.
  expect(french(breakDualDialogue(makeDualDialogue(speeches)![0]))).toEqual(french(speeches));
});

// Each row gives the left speech after an edit, with "/" for a line break, and the translations
// expected for its lines. An empty place is a line that has none. In "A/BC" the changed line takes
// the place of B, and C, which finds no line left, joins it: "b c".
test.each([
  ["a line above them", "New/A/B/C", "/a/b/c"],
  ["lines between them", "A/New/B/C/New", "a//b/c/"],
  ["a line and another wording", "New/A/Be/C", "/a/b/c"],
  ["one line less", "A/C", "a/c"],
  ["one line for another", "New/A/B", "/a/b"],
  ["two lines joined", "A/BC", "a/b c"],
  ["a line cut", "A/B/C/D", "a/b/c/"],
  ["nothing left of the last line", "A/B/", "a/b/c"],
  ["lines in another order", "C/A/B", "c/a/b"],
  ["other wordings of all", "D/E/F", "a/b/c"],
])(
  "lines keep their ids and translations when their dual dialogue is broken up with %s",
  (_, now, expected) => {
    const spoken = ["A", "B", "C"].map((t) => ({
      ...line(t, ":dialogue", t),
      translations: dict([["fr", { t: t.toLowerCase() }]]),
    }));
    // The right speech says "A" as well, under another id, which shows that each side is matched
    // only with its own paragraphs.
    const other = [line("2", ":character", "IVO"), { ...spoken[0]!, id: "right" }];
    const [dual] = makeDualDialogue([line("1", ":character", "NORA"), ...spoken, ...other])!;
    const speeches = breakDualDialogue({ ...dual, content: { t: now.replaceAll("/", "\n") } });
    const french = speeches.map(({ translations }) => lookup(translations, "fr")?.t ?? "");
    // The empty places around the expected lines are the two cues, which have no translation; the
    // last "a" belongs to the right speech.
    expect(french.join("/")).toBe(`/${expected}//a`);
    // A line with a translation must also have the id of the paragraph it came from. For joined
    // lines that is the first one: "b c" has the id "B".
    for (const [k, { id }] of speeches.entries())
      if (french[k] && id !== "right") expect(id).toBe(french[k][0]!.toUpperCase());
  },
);

// With equal wording only the position can tell the lines apart. They are matched from both ends
// first: in "No/Be/No" the outer two keep 1 and 3, and the changed one between them takes 2.
test.each([
  ["Be/No/No", "1/2/3"],
  ["No/Be/No", "1/2/3"],
  ["New/No/No/No", "/1/2/3"],
])("lines that say the same keep their own translations when they have become %s", (now, expected) => {
  const spoken = ["1", "2", "3"].map((t) => ({
    ...line(t, ":dialogue", "No"),
    translations: dict([["fr", { t }]]),
  }));
  const [dual] = makeDualDialogue([line("0", ":character", "NORA"), ...spoken])!;
  const speeches = breakDualDialogue({ ...dual, content: { t: now.replaceAll("/", "\n") } });
  // Leaves out the left cue and the last two paragraphs: the empty right cue and right speech
  // still give one empty paragraph each.
  const french = speeches.slice(1, -2).map(({ translations }) => lookup(translations, "fr")?.t ?? "");
  expect(french.join("/")).toBe(expected);
});
