import { dictById, lookup } from "@model/data";
import { describe, expect, test } from "vitest";
import { analyseDocument } from "../analysis/analyse-document";
import type { Analysis } from "../analysis/analysis";
import {
  firstPageLabel,
  navigationItems,
  pageBreaks,
  pageEntriesOf,
  pageOf,
} from "../analysis/analysis-readers";
import { mergeAnalysis } from "../analysis/merge-analysis";
import { defaultFormat } from "../document-format";
import { newParagraph } from "../new-paragraph";
import type { Document, NumberRecord, Paragraph } from "../paragraph";
import { formatSceneNumber } from "../screenplay/scene-number";
import { columnBreaks } from "./break-rows";
import { splitSentences } from "./paginate-paragraph";
import { paragraphLines } from "./paragraph-lines";

type Written = { readonly paragraphs: readonly Paragraph[]; readonly analysis: Analysis };

/**
 * The extra beat is in the dictionary but not in the order, so a scene can name it by its id
 * without it taking room in the text. The paragraphs and their order override whatever the
 * document argument holds.
 */
function analyse(
  paragraphs: readonly Paragraph[],
  document: Partial<Document> = {},
  app = "kestranepro",
): Written {
  const state = {
    document: {
      ...document,
      paragraphs: dictById<Paragraph>([...paragraphs, { id: "beat", kind: ":outline/beat" }]),
      "paragraph-order": paragraphs.map(({ id }) => id),
    },
  };
  return { paragraphs, analysis: mergeAnalysis(null, analyseDocument(state, { app })) };
}

const p = (kind: Paragraph["kind"], t: string, fields = {}) =>
  newParagraph(kind, { content: { t }, ...fields });
/**
 * Takes a function because each place in the script needs a paragraph of its own; a repeated one
 * would collapse in the dictionary.
 */
const many = (count: number, make: () => Paragraph) => Array.from({ length: count }, make);

const action = () => p(":action", "He waits.");
/** Sixty characters, which is a line. */
const sentence = `${"He waits and looks at the old clock on the wall of the room".slice(0, 58)}. `;
/** Thirty-five characters: a line of dialogue. */
const spoken = "I never said that it was my house. ";

/** The number of the paragraph, from 1, in which each page begins. */
const starts = ({ paragraphs, analysis }: Written) =>
  pageBreaks(analysis).map((id) => 1 + paragraphs.findIndex((paragraph) => paragraph.id === id));

/**
 * Reads the first page that begins in the paragraph, and gives undefined if none does. An offset
 * of 0 means that the paragraph moved whole. Negative indexes count from the end of the script.
 */
const breakOf = ({ paragraphs, analysis }: Written, index: number) => {
  const [entry] = pageEntriesOf(analysis, paragraphs.at(index)!.id);
  return entry && { offset: entry.offset, lost: entry["lost-lines"] };
};

describe("pages of a screenplay", () => {
  test("short paragraphs fill the page", () => {
    // Twenty-seven one-line paragraphs with 26 blank lines between them take 53 lines. The next
    // would need two more, so it begins the second page.
    expect(starts(analyse(many(60, action)))).toEqual([1, 28, 55]);
  });

  test("prose fills the page also where the text ends soon after it", () => {
    expect(starts(analyse(many(26, () => p(":general", "He waits."))))).toEqual([1, 25]);
  });

  test("a heading moves on with its scene, but stays at the end of the script", () => {
    const heading = p(":scene", "INT. HOUSE - DAY");
    expect(starts(analyse([...many(26, action), heading]))).toEqual([1]);
    // The same heading moves as soon as an action follows it.
    expect(starts(analyse([...many(26, action), heading, action()]))).toEqual([1, 27]);
  });

  const cue = () => p(":character", "JOHN");
  // Twenty times seven characters make four lines of dialogue.
  const speech = () => p(":dialogue", "and on ".repeat(20).trim());
  const heading = () => p(":scene", "INT. HOUSE - NIGHT");
  // Each row gives the number of actions before the tested paragraphs, those paragraphs, and the
  // number of the paragraph that should begin the second page. After 24 actions the heading is
  // number 25, so an expected 25 means that it moved along with its cue. Undefined means that
  // everything stayed on one page.
  test.each([
    ["a heading whose scene opens with a cue", 24, [heading(), cue(), speech()], 25],
    ["a shot before a cue", 24, [p(":shot", "CLOSE ON THE DOOR"), cue(), speech()], 25],
    ["a heading before another one", 25, [heading(), heading(), action()], 26],
    ["with a parenthetical, too", 24, [heading(), cue(), p(":parens", "(low)"), speech()], 25],
    ["what fits stays", 23, [heading(), cue(), p(":dialogue", "Yes.")], undefined],
    ["a row of headings fills its pages", 0, many(60, heading), 27],
  ])("nothing that belongs to the next page is left behind: %s", (_, before, paragraphs, start) => {
    // The two actions at the end keep a tested heading from being the last paragraph, which is
    // allowed to stay at the foot of a page.
    const written = analyse([...many(before, action), ...paragraphs, ...many(2, action)]);
    expect(starts(written)[1]).toBe(start);
  });

  test("a speech that no page can hold begins under its cue", () => {
    const written = analyse([...many(20, action), cue(), p(":dialogue", "and on ".repeat(400).trim())]);
    // The speech has 80 lines, so both later pages begin inside it, while its cue, number 21,
    // stays on the first.
    expect(starts(written)).toEqual([1, 22, 22]);
    // The actions, a blank line and the cue take 41 lines, which leaves 13 for the speech. The
    // offset is that of the space that closes the thirteenth line.
    expect(breakOf(written, -1)).toEqual({ offset: 13 * 35 - 1, lost: 0 });
  });

  test("a paragraph breaks after a sentence, and two lines move on", () => {
    const written = analyse([...many(25, action), p(":action", sentence.repeat(5))]);
    // Four lines are left after the 25 actions and a blank line. Filling them would send a single
    // line overleaf, so three stay, one is lost, and the break is at 3 * 60 - 1 = 179.
    expect(breakOf(written, -1)).toEqual({ offset: 179, lost: 1 });
    expect(starts(written)).toEqual([1, 26]);
  });

  test("three lines are never parted", () => {
    const written = analyse([...many(25, action), p(":action", `${sentence.repeat(2)}He waits.`), action()]);
    expect(breakOf(written, 25)).toBeUndefined();
    const later = analyse([...many(26, action), p(":action", sentence.repeat(3))]);
    // Two lines of text would still fit here, but that would part the three, so the paragraph
    // moves whole and three lines of the page stay empty.
    expect(breakOf(later, 26)).toEqual({ offset: 0, lost: 3 });
  });

  test("a speech keeps its cue and a line for the continuation", () => {
    const written = analyse([
      ...many(23, action),
      p(":character", "JOHN"),
      p(":dialogue", spoken.repeat(10)),
    ]);
    expect(breakOf(written, -1)).toEqual({ offset: 244, lost: 0 });
    const speech = written.paragraphs.at(-1)!.id;
    // Three lines of speech and the line for the repeated cue take four of the 54.
    expect(lookup(written.analysis.paragraphs, speech)?.["num-lines-remaining"]).toBe(50);
    expect(pageEntriesOf(written.analysis, speech)[0]?.["character-name"]).toBe("john");
  });

  test("a text without sentences begins on the first page", () => {
    // Twelve words of five characters fill a line, so 720 words make 60 lines without the end of a
    // sentence anywhere.
    const written = analyse([p(":action", "word ".repeat(720).trim())]);
    expect(pageOf(written.analysis, written.paragraphs[0]!.id)).toBe(0);
    expect(breakOf(written, 0)?.offset).toBe(53 * 60 - 1);
    // Pages count from 0 and the first has no entry, which leaves page 1 alone.
    expect(pageEntriesOf(written.analysis, written.paragraphs[0]!.id).map(({ page }) => page)).toEqual([1]);
  });

  const columnLine = "word word word word words. ";

  test.each([":dual", ":advert"] as const)("%s, longer than a page, begins on the first one", (kind) => {
    const columns = {
      ...p(kind, "Yes."),
      "right-content": { t: columnLine.repeat(kind === ":dual" ? 59 : 60) },
    };
    const { analysis } = analyse([columns]);
    expect(pageOf(analysis, columns.id)).toBe(0);
    expect(analysis.pages).toBe(1);
    expect(lookup(analysis.paragraphs, columns.id)?.["num-lines-remaining"]).toBe(54 - (60 - 53));
  });

  test.each([":dual", ":advert"] as const)("the columns of a %s go on overleaf with the same row", (kind) => {
    // Each row holds its own number, so the text after a break tells which row begins the page.
    const rows = (count: number) => Array.from({ length: count }, (_, row) => `${row + 1}.`).join("\n");
    const speeches = { ...p(kind, rows(60)), "right-content": { t: rows(120) } };
    const { analysis } = analyse([speeches]);
    const lines = lookup(analysis.lines, speeches.id)!;
    const starts = columnBreaks(speeches, lines, pageEntriesOf(analysis, speeches.id)).map((breaks, side) =>
      breaks.map(({ offset }) =>
        Number.parseInt(speeches[side ? "right-content" : "content"]!.t.slice(offset + 1), 10),
      ),
    );
    // A cue takes the first row of its page.
    const first = kind === ":dual" ? 53 : 54;
    // The left column has 60 rows and ends on the second page. The right one has 120, so it breaks
    // again one full page of 54 rows later.
    expect(starts).toEqual([[first], [first, first + 54]]);
  });

  test("Japanese fills the page up to the end of a sentence", () => {
    const written = analyse([...many(24, action), p(":action", `「${"あ".repeat(47)}。」`.repeat(6))]);
    // A sentence with its brackets has 50 characters and no space after it. Four of them stay,
    // which puts the break at 4 * 50 - 1.
    expect(breakOf(written, -1)).toEqual({ offset: 199, lost: 0 });
  });

  test("the break in a paragraph that moved whole and fills a page lies at the end of a line", () => {
    const written = analyse([action(), p(":action", "word ".repeat(720).trim())]);
    const offsets = pageEntriesOf(written.analysis, written.paragraphs[1]!.id).map(({ offset }) => offset);
    // The first entry is the move of the whole paragraph, the second the break after the 54 lines
    // that fill its new page.
    expect(offsets).toEqual([0, 54 * 60 - 1]);
  });

  test("a long heading is not left at the foot of a page where sentences may be parted", () => {
    const paragraphs = [...many(25, action), p(":scene", sentence.repeat(4)), action()];
    // The heading is four lines long, and an offset of 0 shows that none of them stayed behind.
    expect(breakOf(analyse(paragraphs, { format: { "partial-sentences?": true } }), 25)?.offset).toBe(0);
  });

  test("two columns take the lines of the longer one onto the next page", () => {
    const advert = { ...p(":advert", columnLine.repeat(5)), "right-content": { t: columnLine.repeat(9) } };
    const written = analyse([...many(25, action), advert]);
    expect(breakOf(written, -1)?.offset).toBe(0);
    // The columns have five and nine lines, and the nine are what the new page loses.
    expect(lookup(written.analysis.paragraphs, advert.id)?.["num-lines-remaining"]).toBe(54 - 9);
  });

  test("a page breaks in the left column at the end of one of that column's lines", () => {
    const advert = { ...p(":advert", columnLine.repeat(9)), "right-content": { t: "Yes." } };
    const written = analyse([...many(25, action), advert]);
    // Four lines of the left column stay and five move on. The offset counts characters of the
    // left text, although the right column ends after one line.
    expect(breakOf(written, -1)?.offset).toBe(4 * columnLine.length - 1);
    expect(lookup(written.analysis.paragraphs, advert.id)?.["num-lines-remaining"]).toBe(54 - 5);
  });

  test("of two columns the taller one counts, though its text is shorter", () => {
    const advert = {
      ...p(":advert", "Incomprehensible ".repeat(4)),
      "right-content": { t: columnLine.repeat(3) },
    };
    // Two of the long words don't fit on one line of a column, so 68 characters take four lines
    // while the 81 on the right take three.
    expect(paragraphLines(advert, defaultFormat)).toHaveLength(4);
  });

  test("a picture that moves to the next page keeps its height", () => {
    const image = p(":image", "", { "dims-printed": { lines: 20 } });
    const { analysis } = analyse([...many(25, action), image]);
    expect(lookup(analysis.heights, image.id)).toBe(5 + 12 + 20 + 1.5);
  });

  test("acts begin on new pages, though not on a second first one", () => {
    const act = () => p(":start-act", "ACT ONE");
    // The first act already stands at the top of a page and must not leave an empty one before it.
    expect(starts(analyse([act(), action(), act(), action()]))).toEqual([1, 3]);
  });

  test("between locked pages the numbers get letters", () => {
    const lock = (base: number) => ({ "locked-page": { base } });
    const written = analyse(
      [p(":action", "One.", lock(12)), ...many(70, action), p(":action", "Two.", lock(13)), action()],
      { production: { "page-lock-level": 1 } },
    );
    const labels = written.paragraphs.flatMap(({ id }) =>
      pageEntriesOf(written.analysis, id).map((entry) => [
        entry["page*"].base,
        ...(entry["page*"].sub ?? []),
      ]),
    );
    // The 71 paragraphs before the second lock need three pages at 27 to a page. The first keeps
    // the number 12 and has no entry, and the other two get the sub-numbers 0 and 1.
    expect(labels).toEqual([[12, 0], [12, 1], [13]]);
    expect(written.analysis["page-lock"]).toEqual({ locked: 1, unlocked: 2 });
  });
});

// The locks are the page numbers as people read them, each held by 26 paragraphs, which fit on one
// page. A repeated number makes 52 or 78 paragraphs, and so the extra pages with letters.
test.each([
  ["the page itself", [1, 3], ["1-2", "3"]],
  ["the last of its pages", [1, 1, 3], ["1", "1A-2", "3"]],
  ["of several", [1, 2, 2, 2, 4], ["1", "2", "2A", "2B-3", "4"]],
])("a locked page that is gone is told by the one before the gap: %s", (_, locks, labels) => {
  const paragraphs = locks.flatMap((number) =>
    many(26, () => p(":action", "He waits.", { "locked-page": { base: number - 1 } })),
  );
  const { analysis } = analyse(paragraphs, { production: { "page-lock-level": 1 } });
  const label = (number: NumberRecord | undefined) =>
    formatSceneNumber({ ...number, "inc-base?": true }, null);
  const entries = paragraphs.flatMap(({ id }) => pageEntriesOf(analysis, id));
  expect([label(firstPageLabel(analysis)), ...entries.map((entry) => label(entry["page*"]))]).toEqual(labels);
  // Each entry also knows the page before it, so these labels are the same list without its last.
  expect(entries.map((entry) => label(entry["prev-page*"]))).toEqual(labels.slice(0, -1));
});

describe("navigation", () => {
  test("headings are numbered by their levels, and anew with an act", () => {
    const act = newParagraph(":outline/beat", { "act-name": "Two" });
    const headings = [1, 3, 2, 1].map((level) => p(`:heading-${level}`, "Title"));
    const paragraphs = [...headings, p(":heading-1", "Act", { "beat-id": act.id })];
    const document = {
      paragraphs: dictById([...paragraphs, act]),
      "paragraph-order": paragraphs.map(({ id }) => id),
    };
    const analysis = mergeAnalysis(null, analyseDocument({ document }, { app: "plumetta" }));
    // A skipped level counts as 0, so a third-level heading right under the first gets 1, 0, 1.
    // The last heading belongs to the act, which starts the numbering again.
    expect(navigationItems(analysis).map((item) => item["heading-path"])).toEqual([
      [1],
      [1, 0, 1],
      [1, 1],
      [2],
      [1],
    ]);
  });

  test("the first heading is of the first level, whatever its kind", () => {
    const { analysis } = analyse([p(":heading-2", "One"), p(":heading-3", "Two")], {}, "plumetta");
    // The second heading keeps level 3, so the first is raised by itself and the rest don't shift
    // with it.
    expect(navigationItems(analysis).map((item) => item["heading-level"])).toEqual([1, 3]);
  });

  // The larger count puts several pages between the two scenes, so the result must not depend on
  // their being close together.
  test.each([1, 150])("a beat's second scene, %i paragraphs on, makes both its children", (count) => {
    const first = p(":scene", "INT. HOUSE - DAY", { "beat-id": "beat" });
    const second = p(":scene", "EXT. ROAD - DAY");
    const items = (...paragraphs: Paragraph[]) =>
      navigationItems(analyse(paragraphs).analysis).map((item) => [
        item.id,
        item.kind,
        item["child-ids"],
        item["paragraph-ids"].length,
      ]);
    // With a single scene, beat and scene share one item without children. The action before the
    // scene is not among its paragraphs.
    expect(items(action(), first, ...many(count, action))).toEqual([["beat", ":combo", [], count + 1]]);
    // A second scene turns the item into a beat that holds both, and its count covers the
    // paragraphs of the two together.
    expect(items(first, ...many(count, action), second)).toEqual([
      ["beat", ":beat", [first.id, second.id], count + 2],
      [first.id, ":scene", [], count + 1],
      [second.id, ":scene", [], 1],
    ]);
  });
});

test("a cue goes on only within its scene, and a list is numbered until something interrupts it", () => {
  const cue = () => p(":character", "ANNA");
  const item = (level = 0) => p(":list-numbered", "Item", { "indent-level": level });
  const { paragraphs, analysis } = analyse([
    ...[cue(), action(), cue(), p(":scene", "INT. HOUSE"), cue()],
    ...[item(), item(1), item(), item(1), action(), item()],
  ]);
  const records = paragraphs.map(({ id }) => lookup(analysis.paragraphs, id)!);
  // The cue at index 2 follows the same name across an action. The one at index 4 has a new scene
  // before it and starts afresh.
  expect(records.flatMap((record, index) => (record["contd?"] ? [index] : []))).toEqual([2]);
  // Nested items don't interrupt the outer list, which goes on to 2, but their own numbering
  // restarts under each outer item. The action resets the last item to 1.
  expect(records.flatMap((record) => record["list-order"] ?? [])).toEqual([1, 1, 2, 1, 1]);
});

test("sentences end with their spaces", () => {
  // The pieces join up to the original text again, so their lengths can be added to get offsets.
  expect(splitSentences("Why?  Because... it is. So")).toEqual(["Why?  ", "Because... ", "it is. ", "So"]);
  // A closing quotation mark and the space before it stay with the sentence they end.
  expect(splitSentences("« Quoi ? » dit-il. « Toi ! »")).toEqual(["« Quoi ? » ", "dit-il. ", "« Toi ! »"]);
});
