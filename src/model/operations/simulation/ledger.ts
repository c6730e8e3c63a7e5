import { dict, has, InvariantError, values } from "@model/data";
import { childOrder, mainOrder, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isArranging, rearrangementOf } from "../pairs/arrange-paragraphs";
import type { OperationList } from "../squash";
import { isDelete } from "../text/text-change";
import type { DocumentOperation, OperationKind } from "../types";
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

/** Where a letter stands: in which paragraph, and between which letters. */
type Spot = { readonly id: ParagraphId; readonly before: string; readonly after: string };

type Link = readonly [ParagraphId, ParagraphId];

/** One edit of one writer. It knew the changes up to `base`, and became part of the change `ordered`. */
export type Entry = {
  readonly number: number;
  readonly writer: number;
  readonly base: number;
  ordered: number;
  /** The letters that the writer had before the edit. */
  readonly seen: string;
  /** What was typed, or brought back by undoing. */
  readonly added: ReadonlyMap<string, Spot>;
  readonly deleted: readonly string[];
  /** Paragraphs that were removed, or whose text was replaced as a whole. */
  readonly removed: readonly ParagraphId[];
  /** Those of them that are gone from the document. */
  readonly taken: readonly ParagraphId[];
  /** Paragraphs that were added or brought back. */
  readonly brought: readonly ParagraphId[];
  readonly removedNotes: readonly ParagraphId[];
  /** Paragraphs in which text was deleted, and that text, which the same edit may have typed. */
  readonly shortened: readonly ParagraphId[];
  readonly erased: readonly string[];
  /** Paragraphs that share their text by a split or merge. */
  readonly links: readonly Link[];
  readonly kinds: readonly OperationKind[];
  /** Paragraphs with the note that they were put into, and with the one before them, which may take them there. */
  readonly placings: readonly Link[];
};

const knows = (entry: Entry, other: Entry): boolean =>
  entry.writer === other.writer ? other.number <= entry.number : other.ordered <= entry.base;

const countIn = (text: string, letter: string): number => text.split(letter).length - 1;

const moreIn = (text: string, other: string): readonly string[] =>
  text === other ? [] : [...text].filter((letter) => countIn(text, letter) > countIn(other, letter));

function spotsOf(state: Holder, letters: readonly string[]): ReadonlyMap<string, Spot> {
  const spots = new Map<string, Spot>();
  for (const id of letters.length > 0 ? shownIds(state) : []) {
    const text = textOf(paragraphById(state, id));
    for (const letter of letters) {
      const at = text.indexOf(letter);
      if (at >= 0) spots.set(letter, { id, before: text.slice(0, at), after: text.slice(at + 1) });
    }
  }
  return spots;
}

function removedBy([kind, params]: DocumentOperation, before: Holder): readonly ParagraphId[] {
  if (kind === ":cards/remove") return [params.paragraph.id];
  if (kind === ":set-fields") return has(params.to, ":content") ? [params["paragraph-id"]!] : [];
  if (kind !== ":remove-paragraphs-after") return [];
  return params.paragraphs.flatMap(({ id }) => [id, ...orderIds(before, childOrder(id))]);
}

const shortenedBy = ([kind, params]: DocumentOperation): readonly ParagraphId[] =>
  kind === ":change-content" && params.change.some(isDelete) ? [params["paragraph-id"]] : [];

const erasedBy = ([kind, params]: DocumentOperation): readonly string[] =>
  kind === ":change-content" ? params.change.filter(isDelete).flatMap(({ d }) => [...d]) : [];

function linksOf([kind, params]: DocumentOperation): readonly Link[] {
  if (kind === ":split") return [[params["paragraph-id"], params.paragraph.id]];
  return kind === ":merge" ? [[params["base-id"], params.paragraph.id]] : [];
}

function placingsOf(operation: DocumentOperation): readonly Link[] {
  if (!isArranging(operation)) return [];
  const { ids, from, to } = rearrangementOf(operation);
  const others = [from, to].flatMap((place) =>
    place ? [String(place.path[2] ?? ""), place.after ?? place.path.join()] : [],
  );
  return others.flatMap((other) => (other ? ids.map((id): Link => [other, id]) : []));
}

/** Notes who typed and who deleted each letter, to account for every one of them in the end. */
export class Ledger {
  private readonly entries: Entry[] = [];

  constructor(start: Holder) {
    this.note(-1, 0, { document: { paragraphs: dict(), "paragraph-order": [] } }, start, []).ordered = 0;
  }

  note(writer: number, base: number, before: Holder, after: Holder, change: OperationList): Entry {
    const [seen, now] = [shownLetters(before), shownLetters(after)];
    const removed = change.flatMap((operation) => removedBy(operation, before));
    const entry: Entry = {
      number: this.entries.length,
      writer,
      base,
      ordered: Number.POSITIVE_INFINITY,
      seen,
      added: spotsOf(after, moreIn(now, seen)),
      deleted: moreIn(seen, now),
      removed,
      taken: removed.filter((id) => !paragraphById(after, id)),
      brought: shownIds(after).filter((id) => !paragraphById(before, id)),
      removedNotes: removed.filter((id) => before.document.notes?.includes(id)),
      shortened: change.flatMap(shortenedBy),
      erased: change.flatMap(erasedBy),
      links: change.flatMap(linksOf),
      kinds: change.map(([kind]) => kind),
      placings: change.flatMap(placingsOf),
    };
    this.entries.push(entry);
    return entry;
  }

  /** The paragraph, and those that it was linked to by edits that crossed one of the two. */
  private kinOf(
    id: ParagraphId,
    [a, b]: readonly [Entry, Entry],
    linksIn: (entry: Entry) => readonly Link[],
  ) {
    const linking = this.entries.filter(
      (entry) => entry.links.length + entry.placings.length > 0 && !(knows(entry, a) && knows(entry, b)),
    );
    const involved = [a, b];
    for (const member of involved)
      involved.push(...linking.filter((entry) => !involved.includes(entry) && !knows(member, entry)));
    const links = involved.flatMap(linksIn);
    const kin = new Set([id]);
    for (const member of kin) {
      for (const link of links) if (link.includes(member)) kin.add(link[0]).add(link[1]);
    }
    return kin;
  }

  /** Whether a co-writer's move or merge may have needed the removed note, and so brought it back as it was. */
  private wasKeptAlive(id: ParagraphId): boolean {
    return this.entries
      .filter(({ removedNotes }) => removedNotes.includes(id))
      .flatMap((removal) => this.crossing(removal).flatMap(({ kinds }) => kinds))
      .some((kind) => kind === ":paragraphs/move" || kind === ":merge");
  }

  private cutsMeanwhile(entry: Entry, id: ParagraphId): readonly OperationKind[] {
    return this.crossing(entry).flatMap(({ links, kinds }) => (links.flat().includes(id) ? kinds : []));
  }

  /** The edits that were made without knowing of this one, nor this one of them. */
  private crossing(entry: Entry): readonly Entry[] {
    return this.entries.filter((other) => !knows(entry, other) && !knows(other, entry));
  }

  /**
   * Two removals of the same paragraph count as one. Once the one who types has brought it back, the other one's
   * takes nothing more, unless a split or merge made them remove different text.
   */
  private isSpent(removal: Entry, id: ParagraphId, typing: Entry): boolean {
    if (!removal.taken.includes(id)) return false;
    const own = this.crossing(removal).find(
      ({ writer, taken }) => writer === typing.writer && taken.includes(id),
    );
    if (!own) return false;
    const shaping = this.entries.filter(({ brought, links }) => [...brought, ...links.flat()].includes(id));
    const back = shaping.find((entry) => entry.writer === own.writer && knows(entry, own));
    if (!back || !knows(typing, back)) return false;
    // Removed once more, a note that is there all the same was not brought back by the one who types.
    const last = this.entries.findLast(
      (entry) =>
        entry.writer === own.writer &&
        knows(typing, entry) &&
        [...entry.taken, ...entry.brought].includes(id),
    );
    if (last?.taken.includes(id) && this.wasKeptAlive(id)) return false;
    return shaping.every(
      (entry) =>
        knows(own, entry) === knows(removal, entry) &&
        (knows(own, entry) || knows(entry, back) || entry.links.length === 0),
    );
  }

  /** The edit that typed the letter, then those that brought it back. */
  private addingsOf(letter: string): readonly Entry[] {
    return this.entries.filter(({ added }) => added.has(letter));
  }

  /**
   * Somebody deleted the letter, or without knowing of it deleted its paragraph, the note that holds it, or the
   * text on both its sides.
   */
  private isAccountedFor(typing: Entry, letter: string, spot: Spot, end: Holder): boolean {
    const later = this.entries.filter((entry) => !knows(typing, entry));
    if (later.some((entry) => entry.deleted.includes(letter) || entry.erased.includes(letter))) return true;
    // A letter that undoing brings back is a new one to those who still had the old.
    const isRestored = this.addingsOf(letter)[0] !== typing;
    const unaware = later.filter(
      (entry) => !entry.seen.includes(letter) || (isRestored && !knows(entry, typing)),
    );
    const reaches = (entry: Entry, ids: readonly ParagraphId[], linksIn = ({ links }: Entry) => links) =>
      ids.length > 0 && [...this.kinOf(spot.id, [typing, entry], linksIn)].some((id) => ids.includes(id));
    const placed = ({ links, placings }: Entry) => [...links, ...placings];
    // What a removed note held stays in the document, for undo.
    const isHidden = Array.from(values(end.document.paragraphs), textOf).join("").includes(letter);
    if (isHidden && this.entries.some((entry) => reaches(entry, entry.removedNotes, placed))) return true;
    return unaware.some((entry) => {
      const removed = entry.removed.filter((id) => !this.isSpent(entry, id, typing));
      if (reaches(entry, removed)) return true;
      if (!reaches(entry, entry.shortened)) return false;
      const deleted = unaware
        .filter((other) => other.writer === entry.writer && reaches(other, other.shortened))
        .flatMap((other) => other.erased);
      const isAllOn = (side: string) =>
        // Text that was deleted and brought back may come to stand on either side.
        deleted.every((other) => side.includes(other) && this.addingsOf(other).length < 2);
      return deleted.length > 1 && !isAllOn(spot.before) && !isAllOn(spot.after);
    });
  }

  /** Each writer who kept a removed note alive brings it back with the title in their own wording. */
  private wordingsOf(id: ParagraphId): number {
    if (!this.wasKeptAlive(id)) return 0;
    const rewordings = this.entries
      .filter(({ removedNotes }) => removedNotes.includes(id))
      .flatMap((removal) => this.crossing(removal))
      .filter(({ added, shortened }) =>
        [...shortened, ...Array.from(added.values(), (spot) => spot.id)].includes(id),
      );
    return new Set(rewordings.map(({ writer }) => writer)).size;
  }

  /** The paragraph, and the one that the entry's writer split it from. */
  private withOrigin(id: ParagraphId, { writer }: Entry): readonly ParagraphId[] {
    const splits = this.entries.filter((entry) => entry.writer === writer && entry.kinds.includes(":split"));
    return [id, ...splits.flatMap(({ links }) => links.flatMap(([from, to]) => (to === id ? [from] : [])))];
  }

  /**
   * Apart from such titles only undoing a deletion doubles: two who deleted the same text both get it back, and so
   * does one whose text a co-writer's merge had taken into another paragraph, also by way of the paragraph that they
   * had cut theirs from. A note that was kept alive has come
   * back once more.
   */
  private mostCopies(letter: string): number {
    const restorings = this.addingsOf(letter).slice(1);
    const hasStrayed = this.addingsOf(letter).some((entry) =>
      this.withOrigin(entry.added.get(letter)!.id, entry).some((id) =>
        this.cutsMeanwhile(entry, id).includes(":merge"),
      ),
    );
    const isKept = restorings.some(({ added }) => this.wasKeptAlive(added.get(letter)!.id));
    const restored = new Set(restorings.map(({ writer }) => writer)).size + (hasStrayed || isKept ? 1 : 0);
    return Math.max(restored, this.wordingsOf(this.addingsOf(letter)[0]!.added.get(letter)!.id));
  }

  /** Undoing takes out nobody else's text. */
  checkUndoing(undoing: Entry): void {
    const isOwn = (letter: string) =>
      this.entries.some(({ writer, added }) => writer === undoing.writer && added.has(letter));
    const others = undoing.deleted.filter((letter) => !isOwn(letter));
    if (others.length > 0) throw new InvariantError("Undoing took a co-writer's letters", { others });
  }

  check(end: Holder): void {
    const letters = shownLetters(end);
    for (const letter of letters) {
      const count = countIn(letters, letter);
      if (count > 1 && count > this.mostCopies(letter))
        throw new InvariantError("A letter is doubled", { letter, letters });
    }
    for (const entry of this.entries) {
      for (const [letter, spot] of entry.added) {
        if (!letters.includes(letter) && !this.isAccountedFor(entry, letter, spot, end))
          throw new InvariantError("A letter is lost", { letter, letters, edit: entry.number });
      }
    }
  }
}
