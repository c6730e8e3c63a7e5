/*
 * Checks how Markdown becomes rich text and paragraphs, and how these are written back. Tests of
 * single lines go through `markdownToRichText` and `richTextToMarkdown`, those of whole texts
 * through `markdownToParagraphs` and `paragraphsToMarkdown`. Several make the round trip, so a
 * change to the writer's escapes or blank lines must be matched in the reader. Screenplays have
 * their own expectations, as capitals, forcing signs and the lines around them decide the kind
 * there. The tests share helpers but no state.
 */
import { dict, newId } from "@model/data";
import { SeededRandom } from "@model/document/fixtures/random";
import { newParagraph } from "@model/document/new-paragraph";
import { footnoteIds } from "@model/document/paragraph-text";
import { markSegments, normaliseRichText, type ParagraphId } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { richTextToMarkdown } from "./inline-writer";
import { fountainToRichText, markdownToRichText } from "./markdown-inline";
import { markdownToParagraphs } from "./markdown-reader";
import { paragraphsToMarkdown } from "./markdown-writer";
import { quotedMarkdownToParagraphs } from "./quoted-markdown";
import { line } from "./test-script";

/**
 * Puts the sorted names of the marks before each piece, so the order in which they were set
 * doesn't matter. Unmarked text has nothing before its bracket: `*run*` gives `i<run>`, "Ann"
 * gives `<Ann>`. Of a link only the name shows, not the address.
 */
const runs = (line: string) =>
  markSegments(
    (text, marks) => `${Object.keys(marks).sort().join("+")}<${text}>`,
    markdownToRichText(line),
  ).join("");

// Underscores inside words, stars between spaces and markers without a partner stay text. In the
// last row the first closing bracket belongs to the address and the second ends the link, which
// leaves ", (f)".
test.each([
  ["Ann & Ben *run*", "<Ann & Ben >i<run>"],
  ["***all*** **b *bi*** _u_", "b+i<all>< >b<b >b+i<bi>< >u<u>"],
  ["***bi** i* ***bi* b** *****", "b+i<bi>i< i>< >b+i<bi>b< b>< *****>"],
  ["***bi*****, b**", "b+i<bi>b<, b>"],
  ["[word]{.underline} [site](https://example.com/a_b_c)", "u<word>< >link<site>"],
  [
    "file_name_here, 2 * 3 * 4, \\*star\\* and C:\\scripts",
    "<file_name_here, 2 * 3 * 4, *star* and C:\\scripts>",
  ],
  ["a ==b== c", "<a ==b== c>"],
  ["[a](https://b.c/d_(e)), (f)", "link<a><, (f)>"],
])("reading %s", (line, expected) => expect(runs(line)).toBe(expected));

test("whatever is bold, italic and underlined in a screenplay, its file gives back the same words", () => {
  // A fixed seed makes a failing turn come back on the next run.
  const random = new SeededRandom(5);
  for (let turn = 0; turn < 2000; turn++) {
    const t = Array.from({ length: random.between(2, 5) }, () =>
      random.pick(["ab", "c", "Go, ", "we "]),
    ).join("");
    // Marks are drawn for each character, so their borders also fall inside words and beside
    // commas and spaces, where markers are hardest to place.
    const ms = Array.from({ length: t.length }, (_, start) => ({
      start,
      end: start + 1,
      marks: random.pick([{}, { b: true }, { i: true }, { b: true, i: true }, { u: true }] as const),
    }));
    // `String` stands in for the function that names linked cards; nothing is linked here.
    const written = richTextToMarkdown(normaliseRichText(t, ms), {}, String, { isScreenplay: true });
    // Only the words are compared, not the marks. `written` is on both sides so that a failure
    // shows the Markdown that caused it.
    expect([written, fountainToRichText(written).t]).toEqual([written, t]);
  }
});

test("italics that begin in bold words of a screenplay go on behind them", () => {
  // Bold covers "The tide" and italics "tide, again.". The italics must close inside the bold and
  // open anew, which leaves the comma and the space between them unmarked.
  const value = normaliseRichText("The tide, again.", [
    { start: 0, end: 8, marks: { b: true } },
    { start: 4, end: 16, marks: { i: true } },
  ]);
  expect(richTextToMarkdown(value, {}, String, { isScreenplay: true })).toBe("**The *tide***, *again.*");
});

test("a line full of markers doesn't hold up the reading", () => {
  // 18,000 characters here and 200,000 below: a reader that searches the rest of the line again
  // for each unclosed marker would take quadratic time.
  expect(markdownToRichText("_a*".repeat(6000)).t).toMatch(/^_a/);
  expect(markdownToParagraphs("![".repeat(100_000), ":general")).toHaveLength(1);
});

test("a link's address keeps the brackets in it", () => {
  const link = "https://b.c/d_(e)_f";
  // The outer bracket is at 0, so the link's text is at 1 to 2. A single mark also shows that the
  // underscores in the address underline nothing.
  expect(markdownToRichText(`([a](${link}))`).ms).toEqual([{ start: 1, end: 2, marks: { link } }]);
});

test("markers are written around words, not around their spaces", () => {
  // The mark covers " bold " with both spaces, 1 to 7, but the markers go to 2 and 6, since
  // Markdown opens no bold before a space. The star of the text gets a backslash.
  const value = { t: "a bold * end", ms: [{ start: 1, end: 7, marks: { b: true as const } }] };
  expect(richTextToMarkdown(value, {}, String)).toBe("a **bold** \\* end");
});

// Markdown doesn't close bold between a punctuation mark and a letter, nor open it between a
// letter and a punctuation mark. So the marker moves inwards past the sign: behind 好 in the first
// row, behind the apostrophe in the second. Where only a sign was marked, as in "wow!", nothing is
// left to mark.
test.each([
  ["“你好。”他说", [0, 5], "**“你好**。”他说"],
  ["Ann's", [3, 5], "Ann'**s**"],
  ["wow! no", [3, 4], "wow! no"],
  ["“No!” she said", [0, 6], "**“No!”** she said"],
  ["she said “No”", [8, 13], "she said **“No”**"],
] as const)("%s is marked so that every reader of Markdown sees it", (t, [start, end], expected) => {
  expect(richTextToMarkdown({ t, ms: [{ start, end, marks: { b: true } }] }, {}, String)).toBe(expected);
});

test("a link's text and address may hold brackets", () => {
  // Brackets in the text get backslashes, those in the address become %28 and %29, so neither can
  // end the link early.
  const value = { t: "see [1]", ms: [{ start: 4, end: 7, marks: { link: "https://a.b/c_(d)" } }] };
  expect(richTextToMarkdown(value, {}, String)).toBe("see [\\[1\\]](https://a.b/c_%28d%29)");
});

// Unescaped, the "!" before the link would turn it into a picture.
test.each([
  ["a struck word right before a bold one", ":general", "oldnew", [{ s: true }, { b: true }]],
  ["a linked word right after an exclamation mark", ":general", "No!see", [{}, { link: "https://a.b" }]],
  ["a backslash before any sign", ":general", "\\$5 \\{x\\}", []],
  ["a picture whose description holds brackets", ":image", "Map [detail] of <A>]", []],
] as const)("%s comes back from Markdown", (_, kind, t, [first, second]) => {
  // The marks fall on the first and the second three characters, "old" and "new" for instance.
  // Rows without marks get empty ones.
  const ms = [
    { start: 0, end: 3, marks: first ?? {} },
    { start: 3, end: 6, marks: second ?? {} },
  ];
  const content = normaliseRichText(t, ms);
  const written = paragraphsToMarkdown({}, [newParagraph(kind, { content })]);
  // The default kind is `:general`, so the picture must be recognised by its Markdown alone.
  expect(markdownToParagraphs(written, ":general")).toEqual([expect.objectContaining({ kind, content })]);
});

test("words that lead to a card stay in the text of a screenplay, where double brackets would hide them", () => {
  // The mark covers "barn", 7 to 11. The card's name comes from the third argument, and the words
  // of the text follow the bar.
  const value = { t: "In the barn.", ms: [{ start: 7, end: 11, marks: { "paragraph-link": newId() } }] };
  expect(richTextToMarkdown(value, {}, () => "Barn")).toBe("In the [[Barn|barn]].");
  expect(richTextToMarkdown(value, {}, () => "Barn", { isScreenplay: true })).toBe("In the barn.");
});

// "!" keeps BANG from being read as a cue or a shot. The speeches of BOB and "ANN ^" become one
// dual paragraph, and "===" makes no paragraph of its own.
test.each([
  [
    ":action",
    "\nINT. HALL - DAY #2A#\n\nShe *runs*.\n\n!BANG\n\nANN\n(low)\nHello.\n\nBOB\nNo.\n\nANN ^\nYes.\n\nCLOSE ON\n\n>The end<\n\nCUT TO:\n\n===\n\n.FLASHBACK\n\n> THE END",
    "scene action action character parens dialogue dual shot action transition scene transition",
  ],
  [
    ":general",
    // An indented item that isn't number 1 would belong to the text above it.
    "\n## Title\n\nSome **words** ~~gone~~\n\n- one\n    - [x] done\n1. first\n    1. a\n    2. b\n2. second\n\n> quoted",
    "heading-2 general list list-check list-numbered list-numbered list-numbered list-numbered quote",
  ],
] as const)("text read with the default kind %s is written as it was", (kind, text, kinds) => {
  const paragraphs = markdownToParagraphs(text, kind);
  expect(paragraphs.map((paragraph) => paragraph.kind.slice(1)).join(" ")).toBe(kinds);
  // Holds only for text that already has the writer's form, which includes the empty line at the
  // top.
  expect(paragraphsToMarkdown({}, paragraphs)).toBe(text);
});

test("a speech goes on in the lines right under it, and only capitals make a transition", () => {
  const text = "MARA\n(softly)\nHello there.\nSecond line.\n(beat)\nMore.\n\nHe points to:\n\nCUT TO:";
  // "He points to:" ends as a transition does, but its small letters leave it action.
  expect(markdownToParagraphs(text, ":action").map(({ kind }) => kind)).toEqual(
    ":character :parens :dialogue :dialogue :parens :dialogue :action :transition".split(" "),
  );
});

test("in a script without empty lines action follows a speech", () => {
  const text = `ANN
Where is he? I have waited for
Ben and for you,
and for Tom, since seven o'clock.
I can go.
She goes to the window.
BOB
No
He sits down.
BANG
INT. HALL - DAY`;
  expect(markdownToParagraphs(text, ":action").map(({ kind }) => kind)).toEqual(
    ":character :dialogue :dialogue :dialogue :dialogue :action :character :dialogue :action :character :scene".split(
      " ",
    ),
  );
});

test("nor does it matter that its title page has some", () => {
  // The empty lines around "by Ann Berg" mustn't make the rest count as a script with empty lines.
  // The first two paragraphs are skipped below.
  const text =
    "LOW WATER\n\nby Ann Berg\n\nINT. BAR - DAY\nBen waits.\nANN\nHere.\nShe sits down.\nINT. HALL - DAY\nFog.\nINT. MILL - DAY";
  expect(
    markdownToParagraphs(text, ":action")
      .slice(2)
      .map(({ kind }) => kind),
  ).toEqual([
    ...[":scene", ":action", ":character", ":dialogue", ":action"],
    ...[":scene", ":action", ":scene"],
  ]);
});

test("a heading that is pasted with its number has that as its scene number", () => {
  // The number is taken off both ends of the first heading. Behind a forcing dot, "12" belongs to
  // the words.
  const [scene, forced] = markdownToParagraphs("12 INT. HALL - DAY 12\n\n.12 MONKEYS", ":action");
  expect([scene?.content?.t, scene?.["scene-number"]?.input]).toEqual(["INT. HALL - DAY", "12"]);
  expect([forced?.content?.t, forced?.["scene-number"]]).toEqual(["12 MONKEYS", undefined]);
  // No number that a scene can have.
  const [part] = markdownToParagraphs("12.1 INT. HALL - DAY", ":action");
  expect([part?.content?.t, part?.["scene-number"]]).toEqual(["12.1 INT. HALL - DAY", undefined]);
});

test("what has no capital letters is no shot and no speaker", () => {
  // The last stars stand right above a line, where a name would make "He waits." a speech.
  const text = "הגלים נשברים.\n\n彼は走る。\n\n* * *\n\n41\n\n* * *\nHe waits.";
  expect(markdownToParagraphs(text, ":action").map(({ kind }) => kind)).toEqual(Array(6).fill(":action"));
});

test("a speech keeps the sign that it begins with", () => {
  // Elsewhere "." would force a scene and "!" an action; below a name they are part of what is
  // said.
  const paragraphs = markdownToParagraphs("MARA\n.45 calibre.\n\nBEN\n!Hola!", ":action");
  expect(paragraphs.map(({ content }) => content?.t)).toEqual(["MARA", ".45 calibre.", "BEN", "!Hola!"]);
});

test("a row of stars stays between two scenes", () => {
  // Markdown would otherwise read this as a rule or as list items, and the stars would be lost.
  const [stars] = markdownToParagraphs("* * *", ":general");
  expect([stars?.kind, stars?.content?.t]).toEqual([":general", "* * *"]);
});

test("stars between digits stay", () => {
  // Stars, unlike underscores, may mark part of a word in Markdown, so "3" would become italic.
  expect(markdownToRichText("2*3*4")).toEqual({ t: "2*3*4" });
});

test("lines without a word at the end of a script leave no sign", () => {
  const kinds = [":character", ":action", ":scene"] as const;
  const script = [line(":action", "She goes."), ...kinds.map((kind) => line(kind, ""))];
  expect(paragraphsToMarkdown({}, script)).toBe("\nShe goes.");
});

test("an empty scene that was numbered leaves no sign at the end of a script, and keeps its place before others", () => {
  const numbered = { ...line(":scene", ""), "scene-number": { base: 57 } };
  const script = [line(":transition", "FADE OUT."), numbered];
  expect(paragraphsToMarkdown({}, script)).toBe("\n> FADE OUT.");
  // Once a scene follows, the empty one is written as a forced heading with its number.
  expect(paragraphsToMarkdown({}, [...script, line(":scene", "INT. HALL")])).toContain("\n. #57#\n");
});

test("a scene of which nothing is written leaves no sign between two others", () => {
  const script = ["INT. HALL", "", "INT. PIER"].map((heading) => line(":scene", heading));
  expect(paragraphsToMarkdown({}, script)).toBe("\nINT. HALL\n\nINT. PIER");
  // Here the empty scene holds an action. Without the lone dot "She goes." would stand in no
  // scene.
  const written = [line(":scene", ""), line(":action", "She goes."), line(":scene", "INT. PIER")];
  expect(paragraphsToMarkdown({}, written)).toBe("\n.\n\nShe goes.\n\nINT. PIER");
});

test("quoted words get the footnotes of their numbers", () => {
  const text = 'He wrote <quotation id="2">at *sea*</quotation>, and <quotation id=1>home</quotation>.';
  // The text names 2 before 1, so the footnotes come out as g, then f. Ids are read with and
  // without quotation marks.
  const footnotes = dict([[1, "f" as ParagraphId] as const, [2, "g" as ParagraphId] as const]);
  const [paragraph] = quotedMarkdownToParagraphs(text, ":general", { "quotation-map": footnotes });
  // The stars here are footnote signs, put in after the Markdown was read; those around "sea"
  // became italics.
  expect(paragraph?.content?.t).toBe("He wrote “at sea”*, and “home”*.");
  expect(footnoteIds([paragraph!])).toEqual(["g", "f"]);
});
