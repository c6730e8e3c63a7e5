/*
 * Reads short texts as plain text and compares the paragraphs as strings of kind, list level or
 * alignment, and words. The first tests ask which signs are markup and which are words; later
 * ones, whether lines broken at a margin are joined while those that their writer ended stay
 * apart. The last test leaves the plain reader aside and gives paragraphs read from markdown to
 * withoutRows.
 */
import { expect, test } from "vitest";
import { markdownToParagraphs } from "../markdown-reader";
import { shown } from "../test-script";
import { readPlainText } from "./plain-text";
import { withoutRows } from "./wrapped-lines";

/**
 * Marks a paragraph that has no space above it. plainParagraphs sets that on lines after the first
 * of a block, but not where the text is a single block, so such texts show no "(close)".
 */
const read = (text: string) => {
  const { paragraphs } = readPlainText(text);
  return shown(paragraphs).map(
    (line, index) => line + (paragraphs[index]?.format?.top === 0 ? " (close)" : ""),
  );
};

test("each line is a paragraph, and what only looks like markup stays", () => {
  // 1984 is neither 1 nor the next number of a list, so its point is escaped and it stays a word;
  // the 1 of the last line begins a list. The rule is centred before its space could be set to 0,
  // hence no "(close)".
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

// Blanks are compared with those of the items above, not counted in steps. In the first text 4, 8,
// 12 and 4 give the levels 0, 1, 2 and 0; in the third a tab counts as 4.
test.each([
  "To do:\n    1. Mix\n        - Salt\n            - Sea\n    2. Bake",
  "To do:\n1. Mix\n  - Salt\n    - Sea\n2. Bake",
  "To do:\n1.\tMix\n\t- Salt\n\t\t- Sea\n2.\tBake",
])("a list keeps its levels, whatever sets it in: %j", (text) => {
  expect(read(text)).toEqual([
    "general: To do:",
    ...["list-numbered: Mix", "list 1: Salt", "list 2: Sea", "list-numbered: Bake"],
  ]);
});

test("items that were broken at a margin are whole again", () => {
  const words = "the boats wait in the harbour for the tide that comes twice a day";
  const text = `- Today ${words}\n  and goes again.\n- Tomorrow ${words}\n  and takes them out to the sea.`;
  expect(read(text)).toEqual([
    `list: Today ${words} and goes again.`,
    `list: Tomorrow ${words} and takes them out to the sea.`,
  ]);
});

test("an empty line at the end parts nothing, and the dashes above a mail's signature no scenes", () => {
  // The empty end is dropped before blocks are counted; as a second block it would make the eggs
  // "(close)".
  expect(read("Milk.\nEggs.\n\n")).toEqual(["general: Milk.", "general: Eggs."]);
  expect(read("Yours, Ben\n\n-- \nBen Birch")[1]).toBe("general: --");
});

// Below "Il note :" a dash begins an item, and even the question after it stays in the list, until
// an empty line ends that.
test("a dash that begins a speech stays, and one that begins an item doesn't", () => {
  const text =
    "Elle entre.\n- Tu viens ? dit-elle.\n\n- Non.\nIl note :\n- du pain\n- Et du sel ?\n\n- Assez !";
  expect(read(text)).toEqual([
    "general: Elle entre.",
    "general: - Tu viens ? dit-elle. (close)",
    "general: - Non.",
    "general: Il note : (close)",
    "list: du pain",
    "list: Et du sel ?",
    "general: - Assez !",
  ]);
});

test.each([
  ["Before we start:\n- What is the goal?\n- Who decides that?", "list"],
  ["- Buy milk.\n- Call Ann!", "list"],
  ["Offen:\n- Was ist das Ziel?\n- Wer entscheidet es, und mit wem?", "list"],
  ["- Vienes?\n- No, hoy no.\nElla se va por la puerta y no dice nada.", "general"],
  [
    "- Ты идёшь?\n- Нет.\nОн молча смотрел в окно, а за окном шёл снег, и никто больше не говорил ни слова, пока не стемнело совсем.",
    "general",
  ],
  ["- Tu viens ?\n- Non.", "general"],
])("whether a dash begins a speech follows the language: %j", (text, kind) => {
  // Two is the number of dashed lines in each text; a line without a dash may come on top as a
  // general one.
  expect(read(text).filter((line) => line.startsWith(kind)).length).toBeGreaterThanOrEqual(2);
});

// Blanks at the start mark a paragraph here, and the dash that happens to begin a line of prose
// must not become an item.
test("lines that were broken at a margin are joined again", () => {
  const text = `THE TIDE

    Forty clocks tick in the harbour house, and none of them
agrees with any other. Nobody has wound them since the har-
bour was closed.
    The keeper says that the tide does it. She has kept a list
- not a long one - of the hours.

On Sundays all of them strike at once, and then the gulls
leave the roof.`;
  expect(read(text)).toEqual([
    "general: THE TIDE",
    "general: Forty clocks tick in the harbour house, and none of them agrees with any other. Nobody has wound them since the harbour was closed.",
    "general: The keeper says that the tide does it. She has kept a list - not a long one - of the hours. (close)",
    "general: On Sundays all of them strike at once, and then the gulls leave the roof.",
  ]);
});

test("so are those of a narrow page", () => {
  const text = `Forty clocks tick in the harbour house, and none of
them agrees with any other. Nobody has wound them since
the harbour was closed. The keeper says that the tide
does it, and that she has heard them strike.`;
  expect(read(text)).toEqual([`general: ${text.replaceAll("\n", " ")}`]);
});

test.each([
  "“You were late again, and the boat had long gone by then.”\n“The clocks were wrong, all forty of them, as you know.”\n“Then wind them.”",
  "The tide comes in by night and leaves no word for anyone,\nAnd all the clocks of harbour house strike one, and one, and one;\nThe keeper sleeps.",
  "- bread, and some of that cheese from the market by the pier\n- salt\n- rope, as long as they have it",
  "the scene at the lake is too long (why?) and the talk drags on\ncut the dog\nmaybe the keeper finds the letter, since she knows the house",
])("lines that end where their writer ended them stay: %s", (text) => {
  // Each text has three lines of uneven length. The count alone is compared, not words or kinds.
  expect(read(text)).toHaveLength(3);
});

test("a list may stand in another's item, or below a full line", () => {
  const kinds = (text: string) => read(text).map((line) => line.split(/[ :]/)[0]);
  // The last numbers of the open lists go from [1] to [1, 1], [1, 2], [2], [2, 1] and [3]. An
  // inner list thus doesn't keep the outer one from counting on; otherwise "2. Noon" would be
  // escaped into a general line.
  expect(new Set(kinds("1. Morning\n   1. Walk\n   2. Swim\n2. Noon\n   1. Eat\n3. Night"))).toEqual(
    new Set(["list-numbered"]),
  );
  const text = `These are the things that the keeper of the harbour house asked for
- tea
- a new lamp for the stairs, and another one for the long room that
  nobody uses`;
  expect(kinds(text).slice(0, 3)).toEqual(["general", "list", "list"]);
});

// These are more than a million characters in one paragraph, so joining must not copy or search
// the whole again for each line.
test("a long text without any end of a paragraph is joined at once", () => {
  const line = "and she went on with the long way home, which was of course. the end";
  expect(read(`${line}\n`.repeat(20_000))).toEqual([`general: ${`${line} `.repeat(20_000).trim()}`]);
});

// Both \s and trim() take this sign for a blank, so careless trimming would lose it.
test("the wide space that begins a Japanese paragraph stays", () => {
  expect(read("\u3000\u6d77\u3000\u98a8\u3002\n\u3000\u6ce2\u3002")).toEqual([
    "general: \u3000\u6d77\u3000\u98a8\u3002",
    "general: \u3000\u6ce2\u3002",
  ]);
});

const brokenAsOnPaper = `INT. HALL - DAY
Mara stands by the window and looks at the sea, which is
grey and so still that one might take it for a floor of
stone.

MARA
I always thought that we would
leave this house before the
winter came back.

She turns around. Behind her the lamp is burning, although
it is day, and nobody has thought of putting it out since
yesterday.`;

test("lines of a script that were broken as on paper become whole again, and others stay", () => {
  const texts = (text: string) =>
    withoutRows(markdownToParagraphs(text, ":action")).map(({ kind, content }) => `${kind} ${content?.t}`);
  expect(texts(brokenAsOnPaper)).toEqual([
    ":scene INT. HALL - DAY",
    ":action Mara stands by the window and looks at the sea, which is grey and so still that one might take it for a floor of stone.",
    ":character MARA",
    ":dialogue I always thought that we would leave this house before the winter came back.",
    ":action She turns around. Behind her the lamp is burning, although it is day, and nobody has thought of putting it out since yesterday.",
  ]);
  // Uneven lines that each end a sentence show no margin, so nothing is joined.
  const typed = ["Rain falls.", "Lamps glow on the pier.", "A dog barks.", "Nobody comes."];
  expect(texts(typed.join("\n"))).toEqual(typed.map((line) => `:action ${line}`));
});
