import { nameKey } from "./letter-case";

/** Where a name stands in a text. `name` is as it was given. */
type NamePlace = { readonly name: string; readonly start: number; readonly end: number };

export type NameFinder = (text: string) => Iterable<NamePlace>;

/** What names go on with after the same words and signs. */
type Branch = { name?: string; readonly next: Map<string, Branch> };

const PIECE = /([\p{L}\p{M}\p{N}_]+)|./gsuy;

function pieceAt(text: string, place: number) {
  PIECE.lastIndex = place;
  const found = PIECE.exec(text);
  return found && { text: found[0], isWord: found[1] !== undefined };
}

/** Nobody is called by more, and each place of a text is compared with so much. */
const LONGEST_NAME = 200;

function branchesOf(names: Iterable<string>): Branch {
  const root: Branch = { next: new Map() };
  for (const name of names) {
    if (!name.trim() || name.length > LONGEST_NAME) continue;
    let branch = root;
    for (const piece of nameKey(name).match(PIECE)!) {
      const next: Branch = branch.next.get(piece) ?? { next: new Map() };
      branch.next.set(piece, next);
      branch = next;
    }
    branch.name = name;
  }
  return root;
}

/**
 * Gives the function that finds the names as whole words, in capitals or not. Where several begin, the longest is meant:
 * Mary Ann, not Mary. A text takes hardly longer for thousands of names than for one.
 */
export function nameFinder(names: Iterable<string>): NameFinder {
  const root = branchesOf(names);

  function longestAt(text: string, start: number): NamePlace | undefined {
    let found: NamePlace | undefined;
    let end = start;
    let piece = pieceAt(text, start);
    for (let branch: Branch | undefined = root; piece; ) {
      branch = branch.next.get(nameKey(piece.text));
      if (!branch) break;
      end += piece.text.length;
      piece = pieceAt(text, end);
      if (branch.name !== undefined && !piece?.isWord) found = { name: branch.name, start, end };
    }
    return found;
  }

  return function* (text) {
    let free = 0;
    let isAfterWord = false;
    for (let place = 0, piece = pieceAt(text, 0); piece; piece = pieceAt(text, place)) {
      const found = isAfterWord || place < free ? undefined : longestAt(text, place);
      if (found) yield found;
      free = found?.end ?? free;
      place += piece.text.length;
      isAfterWord = piece.isWord;
    }
  };
}
