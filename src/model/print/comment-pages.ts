/*
 * Numbers comment threads by their place in the script, and prints them as sheets with the same
 * numbers in the script's margin. `numberThreads` has to run first, on the pages of the layout in
 * use, since `threadNumberItems` and `threadSheets` both take its numbers and anchors.
 * `printComments` goes the whole way for a print of the comments alone.
 */
import { pageLabelAt } from "@model/document/analysis/page-label";
import type { ParagraphId } from "@model/document/rich-text";
import { Flow } from "./flow";
import type { LaidPage, Layout, PlacedRow } from "./lay-out-pages";
import { CHAR, NoPagesError, type Print, type PrintedItem, type Sheet } from "./sheets";
import { longDate, type PrintFacts } from "./templates";

type PrintedMessage = { readonly author: string; readonly date: Date; readonly text: string };

export type PrintedThread = {
  readonly id: string;
  readonly "paragraph-id": ParagraphId | undefined;
  readonly quote: string;
  readonly tags: readonly string[];
  readonly messages: readonly PrintedMessage[];
};

type Anchor = { readonly page: LaidPage; readonly row: PlacedRow };
type NumberedThread = PrintedThread & {
  readonly number: number;
  readonly anchor?: Anchor | undefined;
};

const GREY = "#616973";
const NUMBER_INDENT = 5;

/** In the order of the text: each at the row with its mark, else at its paragraph. Those without a place come last. */
export function numberThreads(
  pages: readonly LaidPage[],
  threads: readonly PrintedThread[],
): NumberedThread[] {
  // Holds ids of threads and of paragraphs alike. The first row met wins, so a comment over
  // several rows stands at its first.
  const anchors = new Map<string, Anchor>();
  for (const page of pages)
    for (const row of page.rows) {
      const marked = row.cells
        .flatMap(({ text }) => text.ms ?? [])
        .flatMap(({ marks }) => marks.comment ?? []);
      for (const key of [...marked, row.paragraph.id]) if (!anchors.has(key)) anchors.set(key, { page, row });
    }
  // The page outweighs the height on it: index 1 at y 700 gives 100700, index 2 at y 100 gives
  // 200100. Threads at the same row keep the order they came in, as the sort is stable.
  const place = (anchor: Anchor | undefined) => (anchor ? anchor.page.index * 1e5 + anchor.row.y : 1e12);
  return threads
    .map((thread) => ({
      ...thread,
      anchor: anchors.get(thread.id) ?? anchors.get(thread["paragraph-id"] ?? ""),
    }))
    .sort((a, b) => place(a.anchor) - place(b.anchor))
    .map((thread, index) => ({ ...thread, number: index + 1 }));
}

/** The numbers of a page's threads in its right margin. */
export function threadNumberItems({ paper }: Layout, page: LaidPage, threads: readonly NumberedThread[]) {
  return page.rows.flatMap((row): PrintedItem[] => {
    // Rows are compared by identity, so anchors from another run of `layOutPages` would match
    // nothing.
    const numbers = threads.filter(({ anchor }) => anchor?.row === row).map(({ number }) => number);
    const runs = [{ text: `[${numbers.join(",")}]`, color: GREY }];
    // Before the stars, unless a scene number may stand there.
    const x = paper.right + (row.paragraph["scene-number"] ? 6.5 : 1) * CHAR;
    // From 1 character out this ends at 4, short of the revision mark at 5. A scene number of four
    // characters fills 1 to 5 and a star follows it, hence the 6.5.
    const width = 3 * CHAR;
    return numbers.length > 0 ? [{ kind: "line", x, y: row.y, width, runs, size: 8 }] : [];
  });
}

function placeOf({ analysis, format }: Layout, { index }: LaidPage, { script }: PrintFacts): string {
  const label = pageLabelAt(analysis, index, format, script.info?.page);
  return label ? `Page ${label}` : "Intro page";
}

export function threadSheets(
  layout: Layout,
  threads: readonly NumberedThread[],
  facts: PrintFacts,
): readonly Sheet[] {
  if (threads.length === 0) return [];
  const flow = new Flow(layout.paper);
  const indent = NUMBER_INDENT;
  flow.text(`${facts.script.title?.trim() || "Untitled"} - Comments`, { bold: true, underline: true });
  for (const { number, anchor, quote, tags, messages } of threads) {
    flow.skip(2);
    // Heading, a line of quote, half a line, author and a line of text come to 4.5, so a heading
    // is not left alone at the foot. Called after `skip`, so that the gap counts too and is
    // dropped on a new sheet.
    flow.keep(5);
    const place = anchor ? placeOf(layout, anchor.page, facts) : "Not in the script";
    // Padded to 4, and the joining space makes 5: the place begins where the quote and messages
    // are indented.
    const heading = [`[${number}]`.padEnd(indent - 1), place, ...tags.map((tag) => `#${tag}`)];
    flow.text(heading.join(" "), { bold: true });
    if (quote.trim()) flow.text(`“${quote.trim()}”`, { indent, italic: true });
    for (const { author, date, text } of messages) {
      flow.skip(0.5);
      // Keeps the author with the first line of the message.
      flow.keep(2);
      flow.text(`${author}, ${longDate(date, facts.settings)}`, { indent, color: GREY });
      flow.text(text, { indent });
    }
  }
  return flow.sheets;
}

export function printComments(layout: Layout, threads: readonly PrintedThread[], facts: PrintFacts): Print {
  if (threads.length === 0) throw new NoPagesError("no comment matches.");
  const sheets = threadSheets(layout, numberThreads(layout.pages, threads), facts);
  return { title: facts.script.title ?? "", paper: layout.paper, sheets };
}
