import { InvariantError, values } from "../../data";
import { childOrder, mainOrder, orderIds, type Paragraph, paragraphById } from "../../document/paragraph";
import type { Holder } from "./random-edits";

const textOf = (paragraph: Paragraph | undefined): string =>
  (paragraph?.content ?? paragraph?.title)?.t ?? "";

const shownIds = (state: Holder) => {
  const { notes = [], cards = [] } = state.document;
  return [mainOrder, ...notes.map((id) => childOrder(id))]
    .flatMap((path) => orderIds(state, path))
    .concat(notes, [...cards]);
};

/** The letters that a writer can get to: what a removed note held is as good as gone. */
export const shownLetters = (state: Holder): string =>
  shownIds(state)
    .map((id) => textOf(paragraphById(state, id)))
    .join("");

/** Throws unless every paragraph stands in at most one place, and every id in an order has its paragraph. */
export function checkOrders(state: Holder): void {
  const ids = shownIds(state);
  if (new Set(ids).size < ids.length) throw new InvariantError("A paragraph stands twice", { ids });
  if (ids.some((id) => !paragraphById(state, id)))
    throw new InvariantError("A paragraph is missing", { ids });
  for (const paragraph of values(state.document.paragraphs)) {
    if (!paragraph.id) throw new InvariantError("A paragraph has no id", { paragraph });
  }
}

/** One edit of one writer. It knew the changes up to `base`, and became part of the change `ordered`. */
export type Entry = {
  readonly writer: number;
  readonly base: number;
  ordered: number;
  readonly typed: readonly string[];
  readonly deleted: readonly string[];
  /** Also true where only empty paragraphs went. */
  readonly isDeletion: boolean;
};

/** Whether two writers made their edits without knowing of each other's. */
const cross = (a: Entry, b: Entry): boolean =>
  a.writer !== b.writer && a.base < b.ordered && b.base < a.ordered;

const lettersOnlyIn = (text: string, other: string) => [...text].filter((letter) => !other.includes(letter));

/** Notes who typed and who deleted each letter, to tell in the end whether the right ones are there. */
export class Ledger {
  private readonly entries: Entry[] = [];

  constructor(start: Holder) {
    const typed = [...shownLetters(start)];
    this.entries.push({ writer: -1, base: 0, ordered: 0, typed, deleted: [], isDeletion: false });
  }

  note(writer: number, base: number, before: Holder, after: Holder, isDeletion: boolean): Entry {
    const [old, now] = [shownLetters(before), shownLetters(after)];
    const [typed, deleted] = [lettersOnlyIn(now, old), lettersOnlyIn(old, now)];
    const entry = { writer, base, ordered: Number.POSITIVE_INFINITY, typed, deleted, isDeletion };
    this.entries.push(entry);
    return entry;
  }

  /**
   * No letter stands twice, and none is gone unless somebody deleted it, or deleted something without knowing of
   * it while it was typed: it may have been typed into the very text or paragraph that went.
   */
  check(end: Holder): void {
    const letters = shownLetters(end);
    if (new Set(letters).size < letters.length) throw new InvariantError("A letter is doubled", { letters });
    const deleted = new Set(this.entries.flatMap((entry) => entry.deleted));
    for (const entry of this.entries) {
      const lost = entry.typed.filter((letter) => !letters.includes(letter) && !deleted.has(letter));
      if (lost.length > 0 && !this.entries.some((other) => other.isDeletion && cross(entry, other))) {
        throw new InvariantError("Letters are lost", { lost, letters });
      }
    }
  }
}
