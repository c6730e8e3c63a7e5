// A long text while many edits go through it. It lies in pieces, so that an edit copies a few thousand characters and
// not all of them.
import { InvariantError } from "@model/data";
import { type MarkRange, mergeMarkRanges, type RichText } from "@model/document/rich-text";
import type { MarkChange, TextChange, TextDelete, TextEdit, TextInsert } from "../types";

type ApplyEdit = (value: RichText, edit: TextEdit) => RichText;

const SHORTEST_PIECE = 2000;
const MOST_RANGES = 30;
/** Takes some two seconds. Nobody marks a novel from end to end a thousand times between two answers. */
const MOST_TOUCHED = 2_000_000;

function piecesOf({ t, ms = [] }: RichText, length: number): RichText[] {
  const pieces: RichText[] = [];
  let next = 0;
  for (let from = 0; from < t.length; ) {
    let to = Math.min(t.length, from + length);
    const own: MarkRange[] = [];
    for (; next < ms.length && ms[next]!.start < to; next++) {
      const { start, end, marks } = ms[next]!;
      if (own.length === MOST_RANGES) {
        to = start;
        break;
      }
      own.push({ start: Math.max(0, start - from), end: Math.min(end, to) - from, marks });
      // The next piece has the rest of it.
      if (end > to) break;
    }
    const text = t.slice(from, to);
    pieces.push(own.length > 0 ? { t: text, ms: own } : { t: text });
    from = to;
  }
  return pieces;
}

function joined(pieces: readonly RichText[]): RichText {
  const ranges: MarkRange[] = [];
  let at = 0;
  for (const { t, ms = [] } of pieces) {
    for (const { start, end, marks } of ms) ranges.push({ start: start + at, end: end + at, marks });
    at += t.length;
  }
  const t = pieces.map((piece) => piece.t).join("");
  const ms = mergeMarkRanges(ranges);
  return ms ? { t, ms } : { t };
}

/** The same as edit by edit with `applyEdit`, which gets each edit in parts, with the piece that a part falls into. */
export function editLongText(value: RichText, change: TextChange, applyEdit: ApplyEdit): RichText {
  const length = Math.max(SHORTEST_PIECE, Math.ceil(2 * Math.sqrt(value.t.length)));
  const pieces = piecesOf(value, length);
  let index = 0;
  /** Where the piece at the index begins. */
  let start = 0;
  let touched = 0;
  const pieceLength = (): number => pieces[index]?.t.length ?? 0;
  const goOn = (): boolean => {
    if (index >= pieces.length - 1) return false;
    start += pieceLength();
    index++;
    return true;
  };
  const apply = (part: TextEdit): void => {
    if (++touched > MOST_TOUCHED) throw new InvariantError("The edits would take too long");
    const piece = applyEdit(pieces[index] ?? { t: "" }, part);
    const isLarge = piece.t.length > 2 * length || (piece.ms?.length ?? 0) > 2 * MOST_RANGES;
    if (isLarge) pieces.splice(index, 1, ...piecesOf(piece, length));
    else pieces[index] = piece;
  };
  for (const edit of change) {
    while (edit.p < start) {
      index--;
      start -= pieceLength();
    }
    while (edit.p > start + pieceLength() && goOn());
    const { i, d, l = 0 }: Partial<TextInsert & TextDelete & MarkChange> = edit;
    if (i !== undefined) {
      apply({ ...edit, p: edit.p - start });
      continue;
    }
    for (let done = 0, whole = d?.length ?? l; done < whole; ) {
      const p = edit.p - start + (d === undefined ? done : 0);
      const size = Math.min(whole - done, pieceLength() - p);
      if (size > 0) {
        apply(d === undefined ? { ...edit, p, l: size } : { ...edit, p, d: d.slice(done, done + size) });
        done += size;
      } else if (!goOn()) {
        if (d === undefined) break;
        throw new InvariantError("Invalid delete", { operation: edit });
      }
    }
  }
  return joined(pieces);
}
