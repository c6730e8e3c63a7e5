import { dict, has, InvariantError, values } from "@model/data";
import { childOrder, mainOrder, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { dualFields } from "@model/document/screenplay/dual-dialogue";
import { isDelete } from "../text/text-change";
import type { DocumentOperation } from "../types";
import type { OperationList } from "../undoing/squash";
import type { Holder } from "./random-edits";

const textOf = (paragraph: Paragraph | undefined): string => {
  const translated = Array.from(values(paragraph?.translations), (text) => text?.t ?? "").join("");
  if (paragraph?.kind !== ":dual")
    return ((paragraph?.content ?? paragraph?.title)?.t ?? "") + (paragraph?.["act-name"] ?? "") + translated;
  return dualFields.map((field) => fieldValue(paragraph, field).t).join("") + translated;
};

const shownIds = (state: Holder) => {
  const { notes = [], cards = [] } = state.document;
  const ids = [mainOrder, ...notes.map((id) => childOrder(id))].flatMap((path) => orderIds(state, path));
  return ids.flatMap((id) => [id, ...(paragraphById(state, id)?.alts ?? [])]).concat(notes, [...cards]);
};

/** The letters that a writer can get to: what a removed note held is as good as gone. */
export const shownLetters = (state: Holder): string =>
  shownIds(state)
    .map((id) => textOf(paragraphById(state, id)))
    .join("");

/** Without the spaces and line breaks that come with putting texts together. */
const typedLetters = (state: Holder): string => shownLetters(state).replace(/\s/g, "");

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
  readonly number: number;
  readonly writer: number;
  readonly base: number;
  ordered: number;
  /** What was typed, or brought back by undoing. */
  readonly added: readonly string[];
  readonly deleted: readonly string[];
  readonly removedHolders: readonly ParagraphId[];
  /** Paragraphs whose text was set as a whole. */
  readonly set: readonly ParagraphId[];
  /** Deleted text, which the same edit may have typed. */
  erased: readonly string[];
  /** All letters as its writer read them then. */
  readonly read: string;
};

const knows = (entry: Entry, other: Entry): boolean =>
  entry.writer === other.writer ? other.number <= entry.number : other.ordered <= entry.base;

const countIn = (text: string, letter: string): number => text.split(letter).length - 1;

const moreIn = (text: string, other: string): readonly string[] =>
  text === other ? [] : [...text].filter((letter) => countIn(text, letter) > countIn(other, letter));

const removedBy = ([kind, params]: DocumentOperation): readonly ParagraphId[] =>
  kind === ":remove-paragraphs-after" ? params.paragraphs.map(({ id }) => id) : [];

const setBy = ([kind, params]: DocumentOperation): readonly ParagraphId[] =>
  kind === ":set-fields" && params["paragraph-id"] && has(params.to, ":content")
    ? [params["paragraph-id"]]
    : [];

/** Also out of sight, in a note that a co-writer has removed. */
function erasedBy([kind, params]: DocumentOperation): readonly string[] {
  if (kind === ":change-content" && params["other-id"]) return [];
  if (kind === ":change-content") return params.change.filter(isDelete).flatMap(({ d }) => [...d]);
  // What comes back without its other parts takes those from nobody.
  const isRemoval = kind === ":remove-paragraphs-after" && !params["dual-texts"] && !params["revived?"];
  return isRemoval ? params.paragraphs.flatMap((each) => [...textOf(each)]) : [];
}

/** What the writer had deleted in a paragraph that comes back with this edit is deleted once more. */
export function noteOrder(entry: Entry, ordered: number, operations: OperationList): void {
  entry.ordered = ordered;
  const again = operations.flatMap((each) =>
    each[0] === ":change-content" && each[1]["revived?"] ? erasedBy(each) : [],
  );
  entry.erased = [...entry.erased, ...again];
}

/** Notes who typed and who deleted each letter, to account for every one of them in the end. */
export class Ledger {
  private readonly entries: Entry[] = [];

  constructor(start: Holder) {
    this.note(-1, 0, { document: { paragraphs: dict(), "paragraph-order": [] } }, start, []).ordered = 0;
  }

  note(writer: number, base: number, before: Holder, after: Holder, change: OperationList): Entry {
    const [seen, now] = [typedLetters(before), typedLetters(after)];
    const entry: Entry = {
      number: this.entries.length,
      writer,
      base,
      ordered: Number.POSITIVE_INFINITY,
      added: moreIn(now, seen),
      deleted: moreIn(seen, now),
      removedHolders: change
        .flatMap(removedBy)
        .filter((id) => before.document.notes?.includes(id) || paragraphById(before, id)?.alts?.length),
      set: change.flatMap(setBy),
      erased: change.flatMap(erasedBy),
      read: now,
    };
    this.entries.push(entry);
    return entry;
  }

  /** The edit that typed the letter, then those that brought it back. */
  private addingsOf(letter: string): readonly Entry[] {
    return this.entries.filter(({ added }) => added.includes(letter));
  }

  /** A letter goes only when somebody deletes it who has seen it, or when two set a whole text at once. */
  private isAccountedFor(typing: Entry, letter: string): boolean {
    return this.entries.some(
      (entry) =>
        !knows(typing, entry) &&
        (entry.deleted.includes(letter) ||
          entry.erased.includes(letter) ||
          entry.set.some((id) => this.addingsOf(letter).some(({ set }) => set.includes(id)))),
    );
  }

  /** Two who deleted the same text before they knew of each other may both get it back. */
  private mostCopies(letter: string): number {
    const [, ...restorings] = this.addingsOf(letter);
    return Math.max(1, new Set(restorings.map(({ writer }) => writer)).size);
  }

  /** Undoing takes out nobody else's text. */
  checkUndoing(undoing: Entry): void {
    const isOwn = (letter: string) =>
      this.entries.some(({ writer, added }) => writer === undoing.writer && added.includes(letter));
    const others = undoing.deleted.filter((letter) => !isOwn(letter));
    if (others.length > 0) throw new InvariantError("Undoing took a co-writer's letters", { others });
  }

  /** Where nobody puts one text before another. */
  checkReading(end: Holder): void {
    const letters = typedLetters(end);
    for (const { read, number } of this.entries) {
      const before = [...read].filter((letter) => letters.includes(letter)).join("");
      const after = [...letters].filter((letter) => read.includes(letter)).join("");
      if (before !== after)
        throw new InvariantError("Letters are out of order", { before, after, edit: number });
    }
  }

  check(end: Holder): void {
    const letters = typedLetters(end);
    for (const letter of letters) {
      const count = countIn(letters, letter);
      if (count > 1 && count > this.mostCopies(letter))
        throw new InvariantError("A letter is doubled", { letter, letters });
    }
    for (const entry of this.entries) {
      for (const letter of entry.added) {
        if (!letters.includes(letter) && !this.isAccountedFor(entry, letter))
          throw new InvariantError("A letter is lost", { letter, letters, edit: entry.number });
      }
    }
  }
}
