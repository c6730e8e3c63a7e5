/*
 * Feeds small made-up screenplays to the reader of printed pages and checks which paragraphs come
 * back. Most cases lay out a text with spaces, let laidOutPages turn it into pages and hand these
 * to readPrintedScreenplay; later ones build the placed pieces of a page themselves and skip the
 * first step. Two cases stop after laidOutPages, which gives undefined for a text that was not
 * laid out for print. Results are compared through `shown`, as lines of a kind and its words. Many
 * cases share `text` and `rest`, one script cut in the middle of a sentence, and change it by
 * search and replace.
 */
import { expect, test } from "vitest";
import { shown } from "../test-script";
import { laidOutPages } from "./laid-out-text";
import { readPrintedScreenplay } from "./printed-screenplay";

/**
 * Action stands at column 15, speech at 25, asides at 30 and names at 35. One speech is cut by the
 * page's end with (MORE) and (CONT'D), and the last sentence breaks off without any sign. The
 * cases look for the five line ends above FADE IN and the four above "2."; if these change here,
 * their replacements find nothing and the cases silently test the plain text.
 */
const text = `
                              LOW WATER

                              Written by

                              Ines Maar




               FADE IN:

      12       INT. MILL - DAY                                            12

               Forty clocks tick in the harbour house, and none of them
               agrees with any other.

                                   ANN
                              (low)
                         Nobody visits the tidal mills
                                   (MORE)



                                                                       2.

                                   ANN (CONT'D)
                         in winter.
                                   Dr. McBOB
                         I do.

               She goes, and the clocks tick on behind her until the door
`;
/**
 * The end of the last sentence in `text`, at the column of the action, so both halves have to
 * become one paragraph across a page break.
 */
const rest = "               falls shut.\n";

// Five ways to print the same script, all with one expected result. The form feed case turns each
// run of four line ends into a feed, so the title page and the first page both end in one. The
// last case puts a tab for the first 15 spaces, which leaves the scene line alone, as its number
// stands at column 6.
test.each([
  ["with numbers alone", `${text}\n\n\n                                       3.\n\n${rest}`],
  [
    "with numbers alone, right below its title page",
    `${text.replace(/\n{5}(?= +FADE IN)/, "\n\n")}\n\n\n                                       3.\n\n${rest}`,
  ],
  ["with form feeds", `${text.replaceAll("\n\n\n\n", "\f")}\f                      3.\n\n${rest}`],
  [
    "with the numbers of scenes in their lines",
    `${text.replace(/ +12 +INT\. MILL - DAY.*/, `${" ".repeat(15)}12. INT. MILL - DAY`)}\n\n\n                                       3.\n\n${rest}`,
  ],
  [
    "set in otherwise",
    `${text}\n\n\n                                       3.\n\n${rest}`.replaceAll(/^ {15}(?=.*\S)/gm, "\t"),
  ],
])("a screenplay that was printed into a text %s has its paragraphs again", (_, printed) => {
  const file = readPrintedScreenplay(laidOutPages(printed)!);
  expect(file.fields).toEqual({ title: "LOW WATER", subtitle: "", "written-by": "Ines Maar" });
  // Page numbers, (MORE) and (CONT'D) are gone, and ANN is not named again for the second half of
  // her speech. "Dr. McBOB" is a name in spite of its small letters.
  expect(shown(file.paragraphs)).toEqual([
    "action: FADE IN:",
    "scene 12: INT. MILL - DAY",
    "action: Forty clocks tick in the harbour house, and none of them agrees with any other.",
    "character: ANN",
    "parens: (low)",
    "dialogue: Nobody visits the tidal mills in winter.",
    "character: Dr. McBOB",
    "dialogue: I do.",
    "action: She goes, and the clocks tick on behind her until the door falls shut.",
  ]);
});

// Each row gives the expected paragraph, the last line of a page and the first line of the next.
// Column 25 goes on with the speech even after a full stop, while column 15 is an action of its
// own.
test.each([
  [
    "dialogue: I wait. I always wait.",
    "                         I wait.",
    "                         I always wait.",
  ],
  [
    "dialogue: I always wait.",
    "                              (low)",
    "                         I always wait.",
  ],
  ["action: He always waits.", "                         I wait.", "               He always waits."],
])("what stands overleaf without a sign is told by its column: %s", (last, before, after) => {
  const file = readPrintedScreenplay(
    laidOutPages(
      `${text}${rest}\n                                   ANN\n${before}\f                      3.\n\n${after}\f\n.`,
    )!,
  );
  expect(shown(file.paragraphs)).toContain(last);
});

test("words that tell elsewhere that something goes on are text within a page", () => {
  const between = "               SUITE:\n\n               (SEGUE)\n\n";
  const file = readPrintedScreenplay(
    laidOutPages(
      `${text.replace("               She goes", `${between}               She goes`)}${rest}\f\n.`,
    )!,
  );
  // Both have to survive as paragraphs of their own; the pattern leaves open of which kind.
  expect(shown(file.paragraphs).join("\n")).toMatch(/SUITE:\n.*\(SEGUE\)\n/);
});

test.each(["\f", ""])("a numbered scene may begin the first page, and a footer is no speech (%j)", (feed) => {
  const page = (number: number, scene: string, spoken: string) => `${scene}

               Forty clocks tick in the harbour house, and none of them
               agrees with any other.

                                   ANN
                         ${spoken}



               Do not copy                              Page ${number}
`;
  // The number at the right of scene 1 stands only 4 spaces behind its name, that of scene 2 far
  // out: "INT. MILL - DAY" has 15 letters, so 37 spaces follow.
  const heading = (name: string, number: number) =>
    `      ${number}        ${name}${" ".repeat(number === 1 ? 4 : 52 - name.length)}${number}`;
  const printed = [
    page(1, heading("EXT. QUAY - NIGHT", 1), "Nobody visits the tidal"),
    page(2, "                         mills in winter.", "I wait."),
    page(3, heading("INT. MILL - DAY", 2), "I always wait."),
  ].join(`${feed}               LOW WATER                                           2.\n\n`);
  // The join puts the same header, with "2.", above the second and the third page. The one right
  // above scene 2 has to say "3.".
  const numbered = printed.replace(/2\.(?=\n\n {6}2)/, "3.");
  const file = readPrintedScreenplay(laidOutPages(numbered)!);
  // "mills in winter." opens the second page, so ANN's first speech has to be joined across a
  // footer and a header.
  expect(shown(file.paragraphs).filter((line) => !line.startsWith("action"))).toEqual([
    "scene 1: EXT. QUAY - NIGHT",
    "character: ANN",
    "dialogue: Nobody visits the tidal mills in winter.",
    "character: ANN",
    "dialogue: I wait.",
    "scene 2: INT. MILL - DAY",
    "character: ANN",
    "dialogue: I always wait.",
  ]);
  // The footer stands on three pages and the header on two, but each is told once: the footer as
  // it first appears, the header without its page number.
  expect(file.unprinted).toEqual(["Do not copy Page 1", "LOW WATER"]);
});

// The lines of speech are longer than those of the action, so their width can't tell the two
// apart. Every heading begins with a number, as in "1. INT. MILL - DAY".
test("speeches as wide as the action stay speeches where all headings have numbers", () => {
  const speech = "I have told you that nobody ever visits the mills in winter.";
  const scene = (number: number) =>
    `${number}. INT. MILL - DAY\n\nThe clocks tick on and on.\n\n                    ANN\n          ${speech}\n          ${speech}\n`;
  const pages = laidOutPages([1, 2, 3, 4, 5].map(scene).join("\n"));
  const kinds = readPrintedScreenplay(pages!).paragraphs.map(({ kind }) => kind);
  expect(kinds.slice(0, 4)).toEqual([":scene", ":action", ":character", ":dialogue"]);
});

test("a page that begins where its first words stand has its columns, too", () => {
  // The last page is moved 25 columns to the left: the name goes from 35 to 10 and the speech from
  // 25 to 0. Only the distance of 10 between them is the same as before.
  const moved = `${text.replaceAll("\n\n\n\n", "\f")}${rest}\f                      3.\n\n          ANN\nI wait.\n`;
  expect(shown(readPrintedScreenplay(laidOutPages(moved)!).paragraphs).slice(-2)).toEqual([
    "character: ANN",
    "dialogue: I wait.",
  ]);
});

test.each([
  { what: "names and page numbers", name: 20, aside: 10, speech: 0, number: 60 },
  { what: "nothing", name: 0, aside: 0, speech: 0, number: 0 },
  { what: "names and speeches", name: 20, aside: 15, speech: 10, number: 0 },
])("a printed screenplay that sets in $what has whole paragraphs and no page numbers", (columns) => {
  const { name, aside, speech } = columns;
  const at = (column: number, line: string) => " ".repeat(column) + line;
  // Each page gives six paragraphs besides the "He waits." lines, which fill it up and are
  // filtered out below. The transition stands at twice the column of the names, so at 40 or at the
  // margin.
  const page = (number: number, heading: string) =>
    [
      ...(number > 1 ? [at(columns.number, `${number}.`), ""] : []),
      heading,
      "",
      "Forty clocks tick in the harbour house, and none of them",
      "agrees with any other.",
      "",
      at(name, "ANN"),
      at(aside, "(low)"),
      at(speech, "Nobody visits the tidal mills in winter, because they lie"),
      at(speech, "under the ice."),
      "",
      at(2 * name, "CUT TO:"),
      ...Array.from({ length: 6 }, () => ["", "He waits."]).flat(),
      "",
    ].join("\n");
  const printed = [page(1, "INT. MILL - DAY"), page(2, "EXTERIOR - QUAY"), page(3, "INT. HALL - DAY")];
  const file = readPrintedScreenplay(laidOutPages(printed.join("\n"))!);
  const lines = shown(file.paragraphs).filter((line) => !line.includes("He waits."));
  // Three pages with six paragraphs each; a page number left as a paragraph would make more. The
  // slice from 6 to 12 is the second page, the first one with a number above its heading.
  expect(lines).toHaveLength(18);
  expect(lines.slice(6, 12)).toEqual([
    "scene: EXTERIOR - QUAY",
    "action: Forty clocks tick in the harbour house, and none of them agrees with any other.",
    "character: ANN",
    "parens: (low)",
    "dialogue: Nobody visits the tidal mills in winter, because they lie under the ice.",
    "transition: CUT TO:",
  ]);
});

test("a script whose lines its writer has ended keeps them", () => {
  const speech = "ANN\nI came by the last boat of the year.\nNobody else was on it.";
  const action = "She looks at the clocks of the harbour house.\nForty of them tick.\nThey don't agree.";
  // No line is set in, and the lines end where their sentences do, so joining them would lose
  // breaks that were meant.
  expect(laidOutPages(`INT. MILL - DAY\n\n${speech}\n\n${action}\n\n${speech}\n`)).toBeUndefined();
});

// Names stand at column 10 and speeches at 5, but no sentence runs over into a second line.
test("a script whose writer has only set in the speeches is no printed one", () => {
  const speech = "\n\n          ANN\n     So.\n\n          BOB\n     No.";
  expect(laidOutPages(`INT. MILL - DAY\n\nForty clocks tick in the harbour house.${speech}`)).toBeUndefined();
});

// With 0 the address stands right above the heading, so no gap tells where the title page ends.
// The heading in turn has its action right below it in the same column, and the two must not be
// joined.
test.each([0, 3])(
  "a heading ends above the words of its scene, and a title page %i empty lines above the first heading",
  (gap) => {
    const address = "               12 Quay Street";
    const first =
      "               EXT. QUAY - NIGHT\n               Boats lie in the mud, and nobody looks at them.\n";
    const close = text.replace(/\n{5}(?= +FADE IN)/, `\n\n\n\n\n${address}\n${"\n".repeat(gap)}${first}\n`);
    const file = readPrintedScreenplay(laidOutPages(`${close}${rest}`)!);
    expect(shown(file.paragraphs).slice(0, 3)).toEqual([
      "scene: EXT. QUAY - NIGHT",
      "action: Boats lie in the mud, and nobody looks at them.",
      "action: FADE IN:",
    ]);
    expect(file.fields?.["written-by"]).toBe("Ines Maar");
    expect(file.info?.["title-page"]?.["contact-left"]?.t).toBe("12 Quay Street");
  },
);

test("the words above the first heading are no title page without a gap below them", () => {
  const [, page] = text.split(/\n{5}(?= +FADE IN)/);
  const file = readPrintedScreenplay(laidOutPages(`               Waves.\n\n${page}${rest}`)!);
  // "Waves." has one empty line below it. It has to stay in the script and must not become a
  // title.
  expect([file.fields, shown(file.paragraphs)[0]]).toEqual([undefined, "action: Waves."]);
});

test("a speech may begin with words in brackets, a page with a speech after a transition or with what follows a shot", () => {
  const [, page] = text.split(/\n{5}(?= +FADE IN)/);
  // Puts the aside into the first line of the speech and drops all from (MORE) on, so the speech
  // ends with its page's words and no sign.
  const speech = page!
    .replace(/ +\(low\)\n +Nobody/, `${" ".repeat(25)}(low) Nobody`)
    .split(/\n +\(MORE\)/)[0]!;
  const cut = `${speech}\n\n${" ".repeat(60)}CUT TO:\f                      3.\n\n`;
  // Two capital lines end a page here. "THE CLOCKS" is followed by a capital letter overleaf and
  // stays alone; "THE LAMP AND" is followed by a small one and goes on.
  const file = readPrintedScreenplay(
    laidOutPages(
      `${cut}${" ".repeat(35)}BOB\n${" ".repeat(25)}I do.\n\n               INT. HALL - DAY\n\n               THE CLOCKS\f               All of them strike.\n\n               THE LAMP AND\f               the boat are gone.`,
    )!,
  );
  expect(shown(file.paragraphs).slice(3)).toEqual([
    "character: ANN",
    "dialogue: (low) Nobody visits the tidal mills",
    "transition: CUT TO:",
    "character: BOB",
    "dialogue: I do.",
    "scene: INT. HALL - DAY",
    "action: THE CLOCKS",
    "action: All of them strike.",
    "action: THE LAMP AND the boat are gone.",
  ]);
});

const written = [
  ["scene", "INT. MILL - DAY"],
  ["action", "Forty clocks tick."],
  ["action", "Ann looks up."],
  ["character", "ANN"],
  ["parens", "(low)"],
  ["dialogue", "Nobody has visited any of the tidal", "mills in winter."],
  ["character", "BEN"],
  ["dialogue", "I do."],
  ["action", "She goes."],
  ["character", "BEN"],
  ["dialogue", "Wait, Ann."],
] as const;
/**
 * Distances from the left margin, which is at 108 below. Kinds that are not listed stand at the
 * margin.
 */
const columns: Readonly<Record<string, number>> = { character: 160, parens: 110, dialogue: 70 };
const inColumns = (kind: string) => columns[kind] ?? 0;
/**
 * A letter is 7.2 wide, so 3.6 for each is half the line, and every such line has its middle at
 * 108 + 216 = 324. "ANN" begins at 313.2 and ends at 334.8.
 */
const inMiddle = (kind: string, line: string) => (columns[kind] ? 216 - 3.6 * line.length : 0);

// The second value is the space above each paragraph; 0 means typed empty lines instead. In the
// last row `k` counts the lines of a paragraph, so "mills in winter." stands at the margin like an
// action and still belongs to the speech.
test.each([
  ["in columns", 0, inColumns],
  ["in columns, with a space below each paragraph", 8, inColumns],
  ["in the middle", 0, inMiddle],
  ["in the middle, with a space below each paragraph", 10, inMiddle],
  ["with all else at the margin", 0, () => 0],
  [
    "behind tabs, with their next lines at the margin",
    0,
    (kind: string, _: string, k: number) => (k ? 0 : inColumns(kind)),
  ],
])("speeches that somebody has typed %s are found", (_, space, placeOf) => {
  let y = 72;
  const pieces = written.flatMap(([kind, ...lines]) => {
    // Who has no space below each paragraph types empty lines, but none in a speech.
    y += space || (kind === "parens" || kind === "dialogue" ? 0 : 12);
    return lines.map((text, k) => {
      y += 12;
      return { text, x: 108 + placeOf(kind, text, k), y, width: 7.2 * text.length, size: 12 };
    });
  });
  const { paragraphs } = readPrintedScreenplay([{ width: 612, height: 792, pieces }]);
  expect(shown(paragraphs)).toEqual(written.map(([kind, ...lines]) => `${kind}: ${lines.join(" ")}`));
});

test("speeches of a sitcom, with an empty line between their own, end above a transition", () => {
  // All rows are 24 apart, within a speech as well as between two, so only the columns can tell
  // where one ends.
  const rows = [
    [108, "INT. MILL - DAY"],
    [108, "THE CLOCKS TICK."],
    [288, "BEN"],
    [180, "Nobody visits"],
    [180, "the mills."],
    [288, "ANN"],
    [180, "I do."],
    [446, "CUT TO:"],
    [108, "EXT. SEA - DAY"],
  ] as const;
  const pieces = rows.map(([x, text], k) => ({
    text,
    x,
    y: 72 + 24 * k,
    width: 7.2 * text.length,
    size: 12,
  }));
  expect(shown(readPrintedScreenplay([{ width: 612, height: 792, pieces }]).paragraphs)).toEqual([
    "scene: INT. MILL - DAY",
    "action: THE CLOCKS TICK.",
    "character: BEN",
    "dialogue: Nobody visits the mills.",
    "character: ANN",
    "dialogue: I do.",
    "transition: CUT TO:",
    "scene: EXT. SEA - DAY",
  ]);
});

test.each([0, 1])(
  "a play has its speeches at the margin and its directions set in, %i lines below a name",
  (space) => {
    // Each row has its column, the empty lines above it and its words. Where `space` is 1, a
    // speech is as far from its name as from the next one.
    const rows = [
      [20, 1, "(A mill. Forty clocks tick.)"],
      [30, 1, "BEN"],
      [0, space, "Nobody has visited any of the tidal mills in winter."],
      [30, 1, "ANN"],
      [0, space, "I do."],
      [20, 1, "(She goes.)"],
      [30, 1, "BEN"],
      [0, space, "Wait."],
      [30, 1, "ANN"],
      [0, space, "No."],
    ] as const;
    let y = 72;
    const pieces = rows.map(([place, gap, text]) => {
      y += 12 + 12 * gap;
      return { text, x: 108 + 7.2 * place, y, width: 7.2 * text.length, size: 12 };
    });
    const { paragraphs } = readPrintedScreenplay([{ width: 612, height: 792, pieces }]);
    // The kind of the directions is left open, but none of them may turn up as a name or a speech.
    expect(shown(paragraphs).filter((each) => /^(?:character|dialogue)/.test(each))).toEqual([
      "character: BEN",
      "dialogue: Nobody has visited any of the tidal mills in winter.",
      "character: ANN",
      "dialogue: I do.",
      "character: BEN",
      "dialogue: Wait.",
      "character: ANN",
      "dialogue: No.",
    ]);
  },
);

test("what stands beside the names of a radio play goes on in the next line", () => {
  // Each row has its column, its line on the page and its words. A name and its words share a
  // line, so they have the same y, and the next line begins at column 15, below the words and not
  // below the name.
  const rows = [
    [0, 0, "SOUND:"],
    [15, 0, "FORTY CLOCKS TICK, AND NONE OF THEM"],
    [15, 1, "AGREES."],
    [0, 3, "BEN:"],
    [15, 3, "Nobody has visited any of the mills"],
    [15, 4, "in winter."],
    [0, 6, "ANN:"],
    [15, 6, "I do."],
  ] as const;
  const pieces = rows.map(([place, row, text]) => {
    return { text, x: 108 + 7.2 * place, y: 72 + 12 * row, width: 7.2 * text.length, size: 12 };
  });
  const { paragraphs } = readPrintedScreenplay([{ width: 612, height: 792, pieces }]);
  // Names with a colon become no characters here: each stays in front of its words in one action.
  expect(shown(paragraphs)).toEqual([
    "action: SOUND: FORTY CLOCKS TICK, AND NONE OF THEM AGREES.",
    "action: BEN: Nobody has visited any of the mills in winter.",
    "action: ANN: I do.",
  ]);
});
