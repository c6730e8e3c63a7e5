// Which lines of printed prose were broken because they were full. A PDF only knows where they end.
import { firstWord } from "./joined-lines";
import { endsSentence, type PrintedRow, rowText } from "./printed-rows";

export type PrintedLine = PrintedRow & {
  /** Measured from the side where reading begins. */
  readonly start: number;
  readonly end: number;
  readonly isColumn: boolean;
  /** A capital follows, or nothing: a sentence or a verse may end here. A word all in capitals tells nothing. */
  readonly mayEnd: boolean;
};

/** So many of the lines may be wider: a table, a formula. */
const SHARE_OF_WIDER = 0.1;

/** So many of the lines that are full go on with a small letter. Each verse of a poem may begin with a capital. */
const SHARE_GOING_ON = 0.2;

/** In points. What stands further in than any margin is set in or centred. */
const WIDEST_MARGIN = 144;

/** A line with a hyphen at its end was broken there. */
const HYPHEN_AT_END = /[^\s-][-\u2010\u00ad]$/;

function widthOfFirstWord({ cells: [first] }: PrintedRow): number {
  const { text = "", x = 0, right = 0 } = first ?? {};
  return ((right - x) * firstWord(text).length) / text.length;
}

/**
 * The place where lines are broken: many end within a word before it, and few within the word before that. Verses and
 * names have no such place. `least` is how many more it takes to tell.
 */
function breakingEdge(lines: readonly PrintedLine[], size: number, least: number): number | undefined {
  const word = 3 * size;
  const ordered = lines.toSorted((a, b) => b.end - a.end);
  const goingOn = [0];
  for (const { mayEnd } of ordered) goingOn.push(goingOn.at(-1)! + (mayEnd ? 0 : 1));
  let [edge, most]: [number | undefined, number] = [undefined, least];
  let [near, far] = [0, 0];
  for (const [wider, { start, end }] of ordered.entries()) {
    if (wider > SHARE_OF_WIDER * ordered.length) break;
    while (ordered[near]! && ordered[near]!.end >= end - word) near++;
    while (ordered[far]! && ordered[far]!.end >= end - 2 * word) far++;
    const excess = near - wider - 2 * (far - near);
    if (goingOn[near]! - goingOn[wider]! < SHARE_GOING_ON * (near - wider)) continue;
    // A full line holds more than a few words.
    if (excess > most && end - start > 6 * word)
      [edge, most] = [ordered[wider + Math.floor((near - wider) / 6)]!.end, excess];
  }
  return edge;
}

/** For each line whether its first word would have fitted into the line above. The `size` is that of most words, the `width` that of the paper. */
export function linesWithRoomAbove(
  lines: readonly PrintedLine[],
  { size, width }: { readonly size: number; readonly width: number },
): readonly boolean[] {
  const body = lines.filter((line) => Math.abs(line.size - size) < 1);
  const columnEnds = body.flatMap((line) => (line.isColumn ? [line.end] : [])).sort((a, b) => b - a);
  const columnEdge = columnEnds[Math.floor(SHARE_OF_WIDER * columnEnds.length)] ?? 0;
  const isRagged =
    columnEnds.filter((end) => Math.abs(end - columnEdge) < 1).length < 0.3 * columnEnds.length;

  const prose = new Set(body.filter((line) => !line.isColumn));
  const margin = body.reduce((least, { start }) => Math.min(least, start), WIDEST_MARGIN);
  const edge = breakingEdge([...prose], size, 2) ?? width - margin - size;

  // What is set in on one side may be so on the other, and the two sides of a book differ.
  const placeOf = ({ start }: PrintedLine) => Math.round(start / size);
  const blocks = new Map<number, PrintedLine[]>();
  for (const [index, line] of lines.entries()) {
    const next = lines[index + 1];
    if (!prose.has(line) || !next || Math.abs(next.start - line.start) >= 1) continue;
    const block = blocks.get(placeOf(line));
    if (block) block.push(line);
    else blocks.set(placeOf(line), [line]);
  }
  const edges = new Map(
    Array.from(blocks, ([place, block]) => [place, breakingEdge(block, size, Math.max(2, block.length / 3))]),
  );

  return lines.map((line, index) => {
    const above = lines[index - 1];
    if (above?.isColumn !== line.isColumn || HYPHEN_AT_END.test(rowText(above).slice(-2))) return false;
    const own = edges.get(placeOf(above)) ?? edges.get(placeOf(line)) ?? edge;
    const needed = above.end + widthOfFirstWord(line) + 0.6 * size;
    if (!line.isColumn) return needed < own;
    // Ragged lines may end before a word that would fit.
    const goesOn = isRagged && /^\p{Ll}/u.test(rowText(line)) && !endsSentence(rowText(above));
    return needed < columnEdge - (goesOn ? 4 * size : 0);
  });
}
