// `JSON.parse` reads a long text in one go, during which nobody else is answered. Here its long arrays are read bit by
// bit.

const BRACKET = 91;
const CLOSING = 93;
const BRACE = 123;
const COMMA = 44;
const QUOTE = 34;
const BACKSLASH = 92;

/** An array that takes less is read whole. */
const LONG = 64 * 1024;
const LENGTH_PER_STEP = 1024 * 1024;
/** A text is read in one step. No paragraph holds as much, but a whole document may come as a text. */
const LONGEST_TEXT = 32 * 1024 * 1024;
/** A level of values takes up to two brackets, and what is stored has 60 at most. */
const MOST_BRACKETS = 130;

/** The place of the quote that ends the text after the one at `at`. */
function endOfString(text: string, at: number): number {
  for (let end = text.indexOf('"', at + 1); end >= 0; end = text.indexOf('"', end + 1)) {
    let escapes = 0;
    while (text.charCodeAt(end - 1 - escapes) === BACKSLASH) escapes++;
    if (escapes % 2 === 0) return end;
  }
  throw new SyntaxError("A text without its end");
}

/**
 * Where the long arrays begin and end. It counts what the text holds before anything is built from it, which costs far
 * more than to read it through.
 */
function* longArrays(text: string, mostValues: number): Generator<undefined, ReadonlyMap<number, number>> {
  const found = new Map<number, number>();
  const open: number[] = [];
  let values = 0;
  let next = LENGTH_PER_STEP;
  for (let at = 0; at < text.length; at++) {
    const sign = text.charCodeAt(at);
    if (sign === QUOTE) {
      const end = endOfString(text, at);
      if (end - at > LONGEST_TEXT) throw new SyntaxError("A text is too long");
      at = end;
    } else if (sign === COMMA) values++;
    else if (sign === BRACKET) {
      values++;
      if (open.push(at) > MOST_BRACKETS) throw new SyntaxError("Nested too deeply");
    } else if (sign === CLOSING) {
      const start = open.pop();
      if (start === undefined) throw new SyntaxError("An array without its start");
      if (at - start > LONG) found.set(start, at);
      // Nothing is ever written as an object.
    } else if (sign === BRACE) throw new SyntaxError("An object");
    if (values > mostValues) throw new SyntaxError("Too many values");
    if (at > next) {
      next = at + LENGTH_PER_STEP;
      yield;
    }
  }
  return found;
}

/** What `JSON.parse` gives for a text of arrays and plain values, in steps. */
export function* parseInSteps(text: string, mostValues: number): Generator<undefined, unknown> {
  const long = yield* longArrays(text, mostValues);

  function* arrayFrom(start: number, end: number): Generator<undefined, unknown[]> {
    const items: unknown[] = [];
    let from = start + 1;
    /** Reads the items up to a place, without the commas before and, in front of a long array, behind them. */
    const readUpTo = (to: number, isBeforeLong: boolean): void => {
      const piece = text.slice(from, to).trim();
      const isFirst = items.length === 0;
      from = to;
      if (piece === (isBeforeLong && !isFirst ? "," : "")) return;
      const own = piece.slice(isFirst ? 0 : 1, isBeforeLong ? -1 : undefined);
      const hasCommas = (isFirst || piece[0] === ",") && (!isBeforeLong || piece.at(-1) === ",");
      if (!hasCommas || own === "") throw new SyntaxError("A comma too much or too few");
      for (const item of JSON.parse(`[${own}]`) as unknown[]) items.push(item);
    };
    let depth = 0;
    for (let at = from; at < end; at++) {
      const sign = text.charCodeAt(at);
      if (sign === QUOTE) at = endOfString(text, at);
      else if (sign === CLOSING) depth--;
      else if (sign === BRACKET) {
        const last = depth === 0 ? long.get(at) : undefined;
        if (last === undefined) depth++;
        else {
          readUpTo(at, true);
          items.push(yield* arrayFrom(at, last));
          at = last;
          from = last + 1;
        }
      } else if (sign === COMMA && depth === 0 && at - from > LONG) {
        readUpTo(at, false);
        yield;
      }
    }
    readUpTo(end, false);
    yield;
    return items;
  }

  const end = long.get(0);
  return end === text.length - 1 ? yield* arrayFrom(0, end) : JSON.parse(text);
}
