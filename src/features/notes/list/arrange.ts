// The list is worked out from the notes whenever it is needed, so it follows co-writers and undo by itself.
import type { App } from "@client/core/views/view";
import { fuzzySearch } from "@client/ui/lists/fuzzy";
import type { NoteCategory } from "@model/document/note-categories";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isSourceContent } from "@model/notes/note-ops";
import { kindRank, type NoteKind, noteKind } from "../note-kinds";

/**
 * One row for a note or a linked card. `arrange` tells it from a group heading by its `item`
 * field, so a `Group` must not get a field of that name.
 */
export type Entry = {
  readonly item: Paragraph;
  readonly title: string;
  readonly kind: NoteKind;
  readonly color: string | undefined;
  readonly isBible: boolean;
  /** The letters that a search has matched. */
  readonly indexes?: readonly number[];
};

export type Group = { readonly kind: NoteKind; readonly isOpen: boolean };

/**
 * What the callers gather for `entriesOf`. Events read it from the state and the component from
 * queries, and sharing this shape gives both the same list.
 */
type Shelf = {
  readonly notes: readonly Paragraph[];
  readonly bibleNotes: readonly Paragraph[];
  /** Cards without a note that something links to; only a search shows them. */
  readonly linkedCards: readonly Paragraph[];
  readonly cardOf: (note: Paragraph) => Paragraph | undefined;
  readonly categories: readonly NoteCategory[];
};

type ListFilter = {
  readonly query: string;
  readonly chip: string;
  readonly collapsed: readonly string[];
  readonly briefId: ParagraphId | undefined;
};

export function entriesOf(text: App["text"], shelf: Shelf): readonly Entry[] {
  const entry = (item: Paragraph, isBible: boolean): Entry => {
    const card = shelf.cardOf(item);
    // A Bible note goes by its card's title if that has one, and then by its own. Other items use
    // their own title, though the card still decides their kind and comes first for their colour.
    const title = (isBible && card?.title?.t) || item.title?.t || "";
    return {
      item,
      title,
      kind: noteKind(text, item, card, shelf.categories),
      color: card?.color ?? item.color,
      isBible,
    };
  };
  // The order here matters: the sorts further on are stable, so entries that tie keep it.
  return [
    ...shelf.bibleNotes.map((note) => entry(note, true)),
    ...[...shelf.notes, ...shelf.linkedCards].map((item) => entry(item, false)),
  ].filter(({ item }) => !isSourceContent(item));
}

export const isNoteEntry = ({ item }: Entry): boolean => item.kind === ":document/note";

/**
 * A blank query leaves out the linked cards, while a real one searches them too and adds the
 * matched positions to a copy of each entry.
 */
export const matching = (query: string, entries: readonly Entry[]): readonly Entry[] =>
  query.trim() === ""
    ? entries.filter(isNoteEntry)
    : fuzzySearch(query, entries, ({ title }) => title).map(({ item, indexes }) => ({ ...item, indexes }));

/** Categories, the newest first, and then the kinds. */
function grouped(
  entries: readonly Entry[],
  categories: readonly NoteCategory[],
  collapsed: readonly string[],
) {
  // Only breaks ties of `kindRank`, which happen between categories. With three categories their
  // indexes 0, 1 and 2 become 0, -1 and -2, so the last one in the list sorts first. An id that
  // isn't listed gives 1 and goes behind them.
  const age = ({ id }: NoteKind) => -categories.findIndex((category) => category.id === id);
  // Keeps one kind for each id, so a group appears once, and only if it has entries.
  const kinds = [...new Map(entries.map(({ kind }) => [kind.id, kind])).values()];
  return kinds
    .sort((a, b) => kindRank(a.id) - kindRank(b.id) || age(a) - age(b))
    .flatMap((kind) => {
      const isOpen = !collapsed.includes(kind.id);
      const members = isOpen ? entries.filter((entry) => entry.kind.id === kind.id) : [];
      // A collapsed group still gets its heading, or there would be nothing to open it with.
      // `members` is a fresh array, so sorting in place leaves `entries` alone; Bible notes go
      // first and the rest keep the order that `arrange` gave them.
      return [{ kind, isOpen }, ...members.sort((a, b) => Number(b.isBible) - Number(a.isBible))];
    });
}

export function arrange(entries: readonly Entry[], categories: readonly NoteCategory[], filter: ListFilter) {
  const { query, collapsed, briefId } = filter;
  // It may have been chosen in another script, and no chip here would take it back.
  const chip = entries.some(({ kind }) => kind.id === filter.chip) && filter.chip;
  // The brief comes before pinned notes, even if it is pinned itself, and linked cards come last.
  const rank = (entry: Entry) =>
    !isNoteEntry(entry) ? 3 : entry.item.id === briefId ? 0 : entry.item["pinned?"] ? 1 : 2;
  const found = matching(query, entries)
    .filter(({ kind }) => !chip || kind.id === chip)
    .sort((a, b) => rank(a) - rank(b));
  // Search results are one flat list, so collapsed groups hide nothing from a search.
  // `hiddenCount` goes by `found`, which means that notes in a collapsed group don't count as
  // hidden.
  const rows: readonly (Entry | Group)[] = query.trim() ? found : grouped(found, categories, collapsed);
  return {
    rows,
    /** What the arrow keys walk. */
    shown: rows.filter((row) => "item" in row),
    hiddenCount: entries.filter(isNoteEntry).length - found.filter(isNoteEntry).length,
  };
}

/** The cursor runs round at both ends. */
export const entryAt = (shown: readonly Entry[], cursor: unknown): Entry | undefined =>
  shown.at((typeof cursor === "number" ? cursor : 0) % shown.length);

/**
 * A card that has a note is left out, as its note already stands for it in the list.
 */
export const isBareCard = (item: Paragraph): boolean => item.kind.startsWith(":outline/") && !item["note-id"];
