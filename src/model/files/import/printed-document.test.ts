/*
 * Lays pieces of text on pages, each with a place, a width and a size, and compares the paragraphs
 * that readPrintedDocument makes of them. In these pages y grows downwards, and lines of size 12
 * mostly stand 14 apart. The first tests place their pieces by hand to single out one sign, such
 * as a hyphen, a bullet or a gutter. Later ones let a small typesetter break random paragraphs
 * into lines and pages, and expect the same paragraphs back. The random words come from one shared
 * sequence, so a draw that is added or moved changes the texts drawn after it.
 */
import { SeededRandom } from "@model/document/fixtures/random";
import { capitalised } from "@model/document/text-patterns";
import { expect, test } from "vitest";
import { joinedLines } from "./joined-lines";
import { readPrintedDocument } from "./printed-document";
import type { PrintedPage, TextPiece } from "./printed-rows";

// In the second case "national" is a word of the text, but "inter" occurs just as half of a broken
// word, so the hyphen goes. In the fourth both "well" and "known" stand there by themselves, and
// it stays.
test.each([
  ["a broken word is whole again", ["It was aban-", "doned at last."], "It was abandoned at last."],
  [
    "the parts of other broken words don't make it a compound",
    ["A national interv-", "ention, and inter-", "national law."],
    "A national intervention, and international law.",
  ],
  ["a soft hyphen goes", ["They co\u00ad", "operated."], "They cooperated."],
  [
    "a compound keeps its hyphen where the text has its parts",
    ["Well known, as is well-", "known."],
    "Well known, as is well-known.",
  ],
  [
    "so does one before a capital or a number",
    ["Anglo-", "Saxon law, 1914-", "18 and on."],
    "Anglo-Saxon law, 1914-18 and on.",
  ],
])("%s", (_, lines, text) => {
  // The lines all claim a width of 300, whatever they hold, so none looks like the short last line
  // of a paragraph.
  const pieces = lines.map((line, k) => ({ text: line, x: 72, y: 100 + 14 * k, width: 300, size: 12 }));
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual([text]);
});

// A part is its words, its size and how far it is lowered; less than 0 is raised. The raised 1 and
// 6 come back as superscripts, while the 2 that is lowered by 1 stays a plain digit.
test.each([
  [
    "the number of a footnote is no digit of the year before it",
    [["Built in 1788"], ["1", 7, -4]],
    "Built in 1788¹",
  ],
  [
    "raised and lowered numbers stay in their line",
    [["Of H"], ["2", 9, 1], ["O, and 10"], ["6", 9, -4.5], [" of them"]],
    "Of H2O, and 10⁶ of them",
  ],
] as const)("%s", (_, parts, text) => {
  const pieces: TextPiece[] = [];
  for (const [part, size = 12, lower = 0] of parts) {
    // A part begins exactly where the one before it ends, so no gap hints at a new word: "1788"
    // and "1" must be told apart by size and height.
    const { x, width } = pieces.at(-1) ?? { x: 72, width: 0 };
    pieces.push({ text: part, x: x + width, y: 100 + lower, width: part.length * 6, size });
  }
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual([text]);
});

test("the lines beside an initial stay apart", () => {
  const lines = ["he boats lay still", "in the grey water", "and nobody came"];
  const beside = lines.map((text, k) => ({ text, x: 104, y: 100 + 14 * k, width: 100, size: 12 }));
  // The big T stands at 128, the height of the third line, and ends at 102, just before the lines
  // that begin at 104.
  const pieces = [{ text: "T", x: 72, y: 128, width: 30, size: 52 }, ...beside];
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  const read = paragraphs.map(({ content }) => content?.t).join("|");
  // Either a blank or the stroke between two paragraphs may part the two lines; they just must not
  // run into one word.
  expect(read).toMatch(/in the grey water\W+and nobody came/);
});

test("an empty line between scenes is kept as space, whether or not others part the paragraphs", () => {
  for (const between of [14, 28]) {
    let y = 100;
    const pieces = ["Rain fell.", "Ann ran.", "Years went by.", "Ben came."].flatMap((start, index) => {
      // With 14 the lines are evenly spaced, and 28 stands above the third paragraph alone. With
      // 28 that is the usual distance between paragraphs, and the third has 42 above it. Both must
      // give a space of 2 there and none elsewhere.
      y += between + (index === 2 ? 14 : 0) - 14;
      return [`${start} ${"and all the boats lay still ".repeat(2)}`, "in the harbour."].map((text) => {
        y += 14;
        return { text, x: 72, y, width: 7 * text.length, size: 12 };
      });
    });
    const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
    expect(paragraphs.map(({ format }) => format?.top)).toEqual([undefined, undefined, 2, undefined]);
  }
});

// The 12 goes on with a sentence, and 4 doesn't follow 2, so both stay in the words. "2.Tee"
// counts on from 1 and is an item even without a blank after its point.
test("a number that begins a line stays, unless it counts the items of a list", () => {
  const lines = [
    "Sie wartete den Winter über bis zum",
    "12. Mai auf das Boot.",
    "1. Salz",
    "2.Tee",
    "4. Ebbe",
  ];
  // Gives the page a body of plain lines, set apart by an empty line; the comparison ends before
  // it.
  const filler = Array.from({ length: 12 }, () => "und alle Boote waren noch im Hafen");
  const pieces = [...lines, ...filler].map((text, k) => ({
    text,
    x: 72,
    y: 100 + 14 * k + (k > 4 ? 14 : 0),
    width: 8 * text.length,
    size: 12,
  }));
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.slice(0, 4).map(({ kind, content }) => `${kind} ${content?.t}`)).toEqual([
    ":general Sie wartete den Winter über bis zum 12. Mai auf das Boot.",
    ":list-numbered Salz",
    ":list-numbered Tee",
    ":general 4. Ebbe",
  ]);
});

test("printed bullets make a list, also those of a font of signs", () => {
  // The second sign is from the private use area of Unicode, where the bullets of symbol fonts
  // often end up. Both kinds must be taken off and make items alike.
  const lines = ["• A lamp", "\uf0b7 Two ropes", "\uf0b7 Tea"];
  const pieces = lines.map((text, k) => ({ text, x: 72, y: 100 + 14 * k, width: 60, size: 12 }));
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  const read = paragraphs.map(({ kind, content }) => `${kind} ${content?.t}`);
  expect(read).toEqual([":list A lamp", ":list Two ropes", ":list Tea"]);
});

// The second line decides. At 72 it returns to the margin below the dash, as prose does; at 84 it
// hangs below the words, as in a list.
test.each([
  [
    "what is said",
    72,
    [":general – I saw the lamp go out twice, before the boats came in, he said.", ":general – No."],
  ],
  [
    "an item of a list",
    84,
    [":list I saw the lamp go out twice, before the boats came in, he said.", ":list No."],
  ],
])("a dash begins %s by where the next line begins", (_, start, expected) => {
  const lines = ["– I saw the lamp go out twice, before", "the boats came in, he said.", "– No."];
  const filler = Array.from({ length: 12 }, () => "and all the boats were in the harbour");
  const pieces = [...lines, "* * *", ...filler].map((text, k) => ({
    text,
    x: k === 1 ? start : 72,
    y: 100 + 14 * k + (k > 2 ? 14 : 0) + (k > 3 ? 14 : 0),
    width: 8 * text.length,
    size: 12,
  }));
  const read = readPrintedDocument([{ pieces, width: 612, height: 792 }]).paragraphs;
  expect(read.slice(0, 3).map(({ kind, content }) => `${kind} ${content?.t}`)).toEqual([
    ...expected,
    ":general * * *",
  ]);
  // The stars are printed at 72 like the rest, so it is not their place on the paper that centres
  // them.
  expect(read.find(({ content }) => content?.t === "* * *")?.format).toEqual({ align: ":center" });
});

test.each(["", "Part – "])("the numbers of chapters at the top of pages stay (%j)", (name) => {
  // Every second page has a title, so the titles count 1 to 6 while the pages count 1 to 12: the
  // third page bears the title 2. Without a name such a title is a bare number, told from a page's
  // by its size of 16 and its place at the top.
  const pages = Array.from({ length: 12 }, (_, index): PrintedPage => {
    const lines = Array.from({ length: 24 }, () => "and all the boats were in the harbour");
    const title = { text: `${name}${index / 2 + 1}`, x: 250, y: 72, width: 40, size: 16 };
    const texts = lines.map((text, k) => ({ text, x: 72, y: 120 + 14 * k, width: 440, size: 12 }));
    const number = { text: `${index + 1}`, x: 300, y: 740, width: 12, size: 12 };
    return { pieces: [...(index % 2 === 0 ? [title] : []), ...texts, number], width: 612, height: 792 };
  });
  const { paragraphs, unprinted } = readPrintedDocument(pages);
  const headings = paragraphs.filter(({ kind }) => kind === ":heading-1").map(({ content }) => content?.t);
  expect([headings, unprinted]).toEqual([[1, 2, 3, 4, 5, 6].map((number) => `${name}${number}`), []]);
});

test("below a full item of a list a paragraph begins where the text does", () => {
  const lines = ["The keeper has", "• a lamp, two ropes and tea.", "He sleeps by day and", "wakes at night."];
  // Since all lines are equally wide, none ends early. Just the step from 90 back to 72 tells that
  // the item is over.
  const pieces = lines.map((text, k) => ({
    text,
    x: k === 1 ? 90 : 72,
    y: 100 + 14 * k,
    width: 440,
    size: 12,
  }));
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual([
    "The keeper has",
    "a lamp, two ropes and tea.",
    "He sleeps by day and wakes at night.",
  ]);
});

// The left column ends at 316 less the gutter, and the right one begins at 316. In the size of the
// words, 10, the gaps are 2.4, 0.99 and 0.7. The second is barely above WIDEST_SPACE; the third is
// below it and counts as a gutter because it is above 0.6 and many lines begin at 316, near the
// middle of the page.
test.each([
  ["", 24],
  [" that are close to each other", 9.9],
  [" no further apart than two spaces", 7],
])("a paper in columns%s is read column by column, under what spans them", (_, gutter) => {
  const line = (text: string, x: number, y: number, width: number) => ({ text, x, y, width, size: 10 });
  const column = (name: string, x: number, top: number) =>
    Array.from({ length: 5 }, (_each, k) =>
      line(k < 4 ? `${name} ${k}` : `${name} end.`, x, top + 12 * k, 244 - gutter),
    );
  // The title and the figure's words cross the gutter, so they part the page: both columns above
  // the figure are read before it, and the lower two after it.
  const pieces = [
    line("A title over both.", 100, 60, 400),
    ...column("left", 72, 100),
    // Columns needn't stand on the same lines.
    ...column("right", 316, 105),
    line("A figure's words.", 90, 200, 420),
    ...column("lower", 72, 240),
    ...column("last", 316, 240),
  ];
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual([
    "A title over both.",
    "left 0 left 1 left 2 left 3 left end.",
    "right 0 right 1 right 2 right 3 right end.",
    "A figure's words.",
    "lower 0 lower 1 lower 2 lower 3 lower end.",
    "last 0 last 1 last 2 last 3 last end.",
  ]);
});

test("a page in three columns is read from the first to the last, and then what stands below them", () => {
  // The gaps are 15 wide. Lines of 145 don't fill the space to the right of the first gutter,
  // about 319, so gutterOf accepts it because it finds another gutter in there. The last two
  // columns are then parted in a second round.
  const columns = ["left", "middle", "right"].flatMap((name, column) =>
    Array.from({ length: 6 }, (_, k) => ({
      text: `${name} ${k}`,
      x: 72 + 160 * column,
      y: 100 + 12 * k,
      width: 145,
      size: 10,
    })),
  );
  // At 172 this line follows the columns at their own line distance, and its width of 460 takes it
  // across both gutters.
  const pieces = [...columns, { text: "and below", x: 72, y: 172, width: 460, size: 10 }];
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual([
    "left 0 left 1 left 2 left 3 left 4 left 5 middle 0 middle 1 middle 2 middle 3 middle 4 middle 5 right 0 right 1 right 2 right 3 right 4 right 5",
    "and below",
  ]);
});

test("the wide spaces of a few full lines are no gaps between columns", () => {
  const lines = ["So the", "boats", "lie on", "the sand", "till", "noon,", "and then", "they lift."];
  const pieces = [72, 316].flatMap((left) =>
    lines.flatMap((text, k) => {
      // Two lines in eight have their words 20 apart, twice their size and nearly as far as the 24
      // between the columns. The last word still ends at 220 like a full line.
      const words = k % 4 === 1 ? ["one", "by", "one", text] : [text];
      const width = words.length > 1 ? 40 : 220;
      return words.map((word, at) => ({ text: word, x: left + 60 * at, y: 100 + 12 * k, width, size: 10 }));
    }),
  );
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  const text = "So the one by one boats lie on the sand till one by one noon, and then they lift.";
  expect(paragraphs.map(({ content }) => content?.t)).toEqual([text, text]);
});

/**
 * How a program might set its paragraphs. What is left out falls back to the defaults in printed:
 * no gap, no indent, 14 from line to line and margins of 72.
 */
type Look = {
  /** Between the paragraphs. */
  readonly gap?: number;
  /**
   * For the first line of a paragraph; a quotation has none.
   */
  readonly indent?: number;
  readonly leading?: number;
  /**
   * Stretches the lines to the full width, except the last of a paragraph.
   */
  readonly isJustified?: boolean;
  readonly isCentred?: boolean;
  /**
   * Mirrors the page, as for a script that runs from right to left: lines end at the right margin
   * and are ragged at the left.
   */
  readonly isReversed?: boolean;
  readonly left?: number;
  readonly right?: number;
};

/** Sets paragraphs on paper as any program would. A quotation begins with ">" and is set in from both sides. */
function printed(paragraphs: readonly string[], look: Look): PrintedPage[] {
  const { gap = 0, indent = 0, leading = 14, left: margin = 72, right = 72 } = look;
  const [size, width, height] = [12, 612, 792];
  const pages: TextPiece[][] = [[]];
  let y = 72;
  // A rough font in which blanks, points, commas, i and l are half as wide as other signs: "sea
  // gull" takes 18 + 3 + 24 = 45.
  const widthOf = (text: string) => Array.from(text, (sign) => (/[ .,il]/.test(sign) ? 3 : 6)).reduce(sum, 0);
  for (const paragraph of paragraphs) {
    const inset = paragraph.startsWith(">") ? 36 : 0;
    // The indent counts for the first line alone, as place sets left back to the margin for those
    // that follow.
    let [left, line] = [margin + inset + (inset ? 0 : indent), ""];
    const place = (isLast: boolean) => {
      // Checked before a line is set, so that no page stays empty at the end. Both happen in one
      // assignment: y returns to 72, and a new page is pushed, whose count is dropped.
      if (y > height - 72) [y] = [72, pages.push([])];
      const most = width - right - inset - left;
      const taken = look.isJustified && !isLast ? most : widthOf(line);
      const x = look.isCentred ? left + (most - taken) / 2 : look.isReversed ? width - left - taken : left;
      pages.at(-1)!.push({ text: line, x, y, width: taken, size, isReversed: look.isReversed ?? false });
      [y, left, line] = [y + leading, margin + inset, ""];
    };
    for (const word of paragraph.replace(">", "").split(" ")) {
      // A word that would cross the right margin goes to the next line. Without the check for an
      // empty line, a word wider than the paper would first set a line without words.
      if (line && left + widthOf(`${line} ${word}`) > width - right - inset) place(false);
      line += line ? ` ${word}` : word;
    }
    place(true);
    y += gap;
  }
  return pages.map((pieces) => ({ pieces, width, height }));
}

/**
 * Stands below its use in printed, which works because printed first runs inside a test, when the
 * whole module has been loaded.
 */
const sum = (a: number, b: number) => a + b;
/**
 * The seed makes the texts the same on each full run. Tables draw from it while the file loads,
 * other tests while they run, so a test that runs alone may get other words.
 */
const random = new SeededRandom(3);
/**
 * Lower case throughout, so a capital at the start of a line appears just where a test puts one.
 */
const vocabulary =
  "the a of and sea gull harbour clock under keeper lamp tide stone quiet remember considerable in light".split(
    " ",
  );
const some = (least: number, most: number) =>
  Array.from({ length: random.between(least, most) }, () => random.pick(vocabulary)).join(" ");
const many = <Made>(count: number, make: () => Made) => Array.from({ length: count }, make);
const prose = () => `${some(20, 90)}.`;
/**
 * Has no point at its end, unlike prose, so nothing but its shortness tells that the line is over.
 */
const verse = () => some(3, 7);

test.each<readonly [string, readonly string[]]>([
  ["prose", many(25, prose)],
  ["a poem", many(60, verse)],
  ["a short poem", many(5, verse)],
  ["names", many(50, () => some(2, 3))],
  ["a talk", many(50, () => (random.chance(0.6) ? `${some(2, 8)}.` : prose()))],
  ["verses in prose", [...many(5, prose), ...many(20, verse), ...many(5, prose)]],
  ["prose with quotations", many(30, () => (random.chance(0.3) ? `>${prose()}` : prose()))],
  ["prose in capitals", many(25, () => prose().toUpperCase())],
  ["French prose", many(25, () => prose().replace(/(sea|clock|considerable) /g, "«\u00a0$1\u00a0»\u00a0; "))],
  [
    "a talk in other languages",
    many(80, (): string => random.pick([`„${prose()}“`, `»${prose()}«`, `«\u00a0${prose()}\u00a0»`])),
  ],
])("%s keeps its paragraphs, whatever program has set it", (_, paragraphs) => {
  // Each look leaves other signs of where a paragraph begins. With a leading of 28 and no gap,
  // paragraphs are no further apart than lines, and the indent has to tell.
  const looks: readonly Look[] = [
    { gap: 6 },
    { gap: 6, isJustified: true },
    { indent: 24 },
    { indent: 24, leading: 28 },
    { gap: 8, right: 130 },
    { gap: 8, isReversed: true },
  ];
  const texts = looks.map((look) =>
    readPrintedDocument(printed(paragraphs, look)).paragraphs.map(({ content }) => content?.t),
  );
  // The sign of a quotation is an order to printed and never reaches the paper, so it is taken off
  // here, too.
  expect(texts).toEqual(looks.map(() => paragraphs.map((text) => text.replace(">", ""))));
});

// The documents are read one by one, so there is little to judge by: a letter is one paragraph in
// a column of 344, and a poem has twelve verses without a gap or an indent.
test.each<readonly [string, string[][], Look]>([
  [
    "the few lines of a letter with wide margins are no verses",
    many(10, () => [prose()]),
    { left: 134, right: 134 },
  ],
  ["the few verses of a poem are no prose", many(50, () => many(12, () => capitalised(verse()))), {}],
])("%s", (_, documents, look) => {
  const read = documents.map((texts) => readPrintedDocument(printed(texts, look)).paragraphs);
  expect(read.map((paragraphs) => paragraphs.map(({ content }) => content?.t))).toEqual(documents);
});

test("Chinese lines are joined without a space", () => {
  expect(joinedLines("海上的夜很", "长。")).toBe("海上的夜很长。");
});

test("words that stand far outside of the paper don't hold up the reading", () => {
  // gutterOf walks across the width in steps. Here it needs about a hundred, since a step is at
  // least a 200th of the width; steps of 3 would be lost in rounding at such a size, and the loop
  // would never end.
  const pieces = [72, 1e20].map((x) => ({ text: "Far", x, y: 100, width: 20, size: 12 }));
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual(["Far Far"]);
});

test("what returns above the text of each page is no part of it, but a numbered heading is", () => {
  const texts = many(4, () => many(8, prose)).flatMap((chapter, index) => [
    `Chapter ${index + 1}`,
    ...chapter,
  ]);
  // Left and right pages have different titles, and the number changes sides with them, so no two
  // headers are the same text.
  const title = (page: number) => (page % 2 ? `${page + 1} | PEN` : `THE TIDE / ${page + 1}`);
  const pages = printed(texts, { gap: 6 }).map((page, index) => {
    // At 58 the header is 14 above the first line, as near as any line of the text, so distance
    // can't give it away.
    const header = { text: title(index), x: 400, y: 58, width: 100, size: 12 };
    return { ...page, pieces: [header, ...page.pieces] };
  });
  const { paragraphs, unprinted } = readPrintedDocument(pages);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual(texts);
  // One example of each of the two titles is reported, from the first page that has it.
  expect(unprinted).toEqual([title(0), title(1)]);

  const chapters = [...many(4, () => `${some(20, 30)}.`), "So.", "No.", "Yes."].map((text, index) => [
    `Chapter ${index + 1}`,
    text,
  ]);
  // Setting the chapters one at a time puts each heading at the top of a page, where it counts up
  // with the pages just as a header would. It still has to stay.
  const onOwnPages = chapters.flatMap((chapter) => printed(chapter, { gap: 6 }));
  expect(readPrintedDocument(onOwnPages).paragraphs.map(({ content }) => content?.t)).toEqual(
    chapters.flat(),
  );
});

// Some of these lines hold a second number that doesn't change, so the reader has to find the one
// that counts with the pages.
test.each([
  [738, "Page 1 of 9", (page: number) => `Page ${page} of 9`],
  [738, "Draft of 4 May, page 1", (page: number) => `Draft of 4 May, page ${page}`],
  [738, "Rivers 2 and fields 1", (page: number) => `Rivers 2 and fields ${page}`],
  [58, "Rivers 2 and fields 1", (page: number) => `Rivers 2 and fields ${page}`],
])("a line at %i such as %j cuts no paragraph, however far it stands from the edge", (y, _, lineOf) => {
  const texts = many(16, prose);
  const pages = printed(texts, { gap: 6 }).map((page, index) => {
    const line = { text: lineOf(index + 1), x: 250, y, width: 100, size: 12 };
    // The line is the last piece even where it stands at 58, above the text: its place counts, not
    // its order.
    return { ...page, pieces: [...page.pieces, line] };
  });
  expect(readPrintedDocument(pages).paragraphs.map(({ content }) => content?.t)).toEqual(texts);
});

test("a refrain that begins each page is text", () => {
  // The same words begin all three pages like a header, but they also return four times further
  // down on each.
  const page = () => many(5, () => ["The bell rings.", `${some(3, 5)}.`]).flat();
  const pages = many(3, page);
  const printedPages = pages.map((lines) => ({
    pieces: lines.map((text, k) => ({ text, x: 72, y: 72 + 28 * k, width: 6 * text.length, size: 12 })),
    width: 612,
    height: 792,
  }));
  const { paragraphs } = readPrintedDocument(printedPages);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual(pages.flat());
});

test("the name of a section goes with the number of the page beside it, on either side of a book", () => {
  const texts = many(24, prose);
  const pages = printed(texts, { indent: 24, right: 130 }).map((page, index) => {
    // Moves the whole of every second page by 40, header included, as the inner margin of a book
    // does. Places therefore differ between neighbouring pages.
    const inner = index % 2 ? 40 : 0;
    const at = (text: string, x: number) => ({ text, x, y: 40, width: 60, size: 12 });
    // The name is drawn anew for each page, so it doesn't return as a header would; the number
    // beside it, from 9 on, is what gives it away.
    const header = [at(`The ${some(2, 2)}`, 72), at(String(index + 9), 400)];
    return {
      ...page,
      pieces: [...header, ...page.pieces].map((piece) => ({ ...piece, x: piece.x + inner })),
    };
  });
  expect(readPrintedDocument(pages).paragraphs.map(({ content }) => content?.t)).toEqual(texts);
});

test("what stands below a note in the size of the text is no part of it", () => {
  const lines = [
    "The tide turns.¹",
    "¹Twice a day, but for the",
    "days after a storm.",
    "The boats lift one",
    "by one.",
  ];
  // Size and width are the same throughout. Below the note the distance is 22 in place of 14, and
  // that alone ends it.
  const pieces = lines.map((text, k) => ({
    text,
    x: 72,
    y: 100 + 14 * k + (k > 2 ? 8 : 0),
    width: 440,
    size: 12,
  }));
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.at(-1)!.content?.t).toBe("The boats lift one by one.");
});

test("footnotes follow the paragraph that goes on overleaf, and their numbers part no lines", () => {
  const line = (text: string, y: number, size = 12, x = 72) => ({ text, x, y, width: 440, size });
  const small = (text: string, x: number, y: number) => ({ text, x, y, width: 4, size: 6 });
  // The first line is cut in three around its raised 1, yet ends at 512 like the full line below
  // it. At the foot the 1 stands 3.5 above its note, whose words have a size of 9. The paragraph
  // goes on at the top of the second page, so the note has to wait until that is read.
  const pages = [
    [
      { ...line("The tide", 100), width: 50 },
      small("1", 122, 96),
      { ...line("turns, and the boats that lay", 100, 12, 128), width: 384 },
      line("on the sand all morning lift one after the other and", 114),
      small("1", 78, 690.5),
      line("Twice a day, as everywhere on this coast, but for", 694, 9, 82),
      line("the days after a storm.", 705, 9),
    ],
    [{ ...line("swing round.", 72), width: 70 }, line("Nobody sees it.", 100)],
  ].map((pieces) => ({ pieces, width: 612, height: 792 }));
  expect(readPrintedDocument(pages).paragraphs.map(({ content }) => content?.t)).toEqual([
    "The tide¹ turns, and the boats that lay on the sand all morning lift one after the other and swing round.",
    "¹Twice a day, as everywhere on this coast, but for the days after a storm.",
    "Nobody sees it.",
  ]);
});

/** Each second page becomes the right column of the one before it. */
const inColumns = (pages: readonly PrintedPage[]): PrintedPage[] =>
  pages.flatMap(({ pieces, ...page }, index) => {
    // An uneven last page has nothing beside it and stays a single column.
    const beside = pages[index + 1]?.pieces.map((piece) => ({ ...piece, x: piece.x + 250 })) ?? [];
    // Pages at odd places are left out, as the one before has already taken them in.
    return index % 2 ? [] : [{ ...page, pieces: [...pieces, ...beside] }];
  });

test.each<readonly [string, Look, typeof inColumns]>([
  ["page", { indent: 12 }, (pages) => [...pages]],
  ["column", { indent: 12, isJustified: true, right: 310 }, inColumns],
])("where paragraphs are indented, a sentence may end with its %s", (_, look, onPaper) => {
  // So many sentences make it likely that some end just where a page or column does. The next line
  // then has no indent, and that alone tells that the paragraph goes on.
  const texts = many(200, () => many(random.between(1, 7), () => `${capitalised(some(4, 22))}.`).join(" "));
  const { paragraphs } = readPrintedDocument(onPaper(printed(texts, look)));
  expect(paragraphs.map(({ content }) => content?.t)).toEqual(texts);
});
