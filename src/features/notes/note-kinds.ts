/*
 * Works out the kind that labels a note or card and decides its group: an id, a name and an icon.
 * The `kinds` table serves both as the look-up and as the order. An id outside it has rank -1, and
 * that is how categories are recognised and why they sort ahead of the rest. `noteKind` gets the
 * id from `kindIdOf` and then its name and icon from the table or the categories; `useNoteKind`
 * does the same for a component.
 */
import { isStyleTitle } from "@client/core/state/accessors";
import { type App, useApp, useQuery } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import type { NoteCategory } from "@model/document/note-categories";
import type { Paragraph } from "@model/document/paragraph";

/** What labels and groups a note. A category's id is its own. */
export type NoteKind = { readonly id: string; readonly name: string; readonly icon: Keyword };

/** In the order of the chips and the groups. */
const kinds = [
  [":style", "Style Note", ":things/pen"],
  [":source", "Source", ":phosphor/file"],
  [":ai-draft", "First draft", ":ui/page"],
  [":outline/character", "Character", ":beats/character"],
  [":outline/plot", "Storyline", ":beats/storylines"],
  [":outline/location", "Location", ":beats/location"],
  [":outline/beat", "Beat", ":beats/beat"],
  [":document/note", "Note", ":sidebar/note"],
] as const;

export const categoryIcons: readonly Keyword[] = [
  ":sidebar/note",
  ":phosphor/tag",
  ":things/lightbulb",
  ":things/microphone-stage",
  ":phosphor/quotes",
  ":beats/book-open",
  ":beats/world",
  ":beats/beat",
  ":beats/board",
  ":beats/character",
  ":things/confetti",
];

/**
 * A stored icon counts only if it is in the list above. Any other, or a missing category, gives
 * the tag.
 */
export const categoryIcon = (category: NoteCategory | undefined): Keyword =>
  categoryIcons.find((icon) => icon === category?.icon) ?? ":phosphor/tag";

/** Categories come first. */
export const kindRank = (id: string): number => kinds.findIndex(([kindId]) => kindId === id);

export const isCategory = ({ id }: NoteKind): boolean => kindRank(id) < 0;

/**
 * The order of the checks is the rule. A card goes by its own kind; for a note the style title
 * beats the category, the category beats the note type, and the card comes last.
 */
function kindIdOf(item: Paragraph | undefined, card: Paragraph | undefined): string {
  // A card kind that the table lacks is treated as a beat; otherwise its rank of -1 would pass it
  // off as a category.
  if (item && item.kind !== ":document/note") return kindRank(item.kind) < 0 ? ":outline/beat" : item.kind;
  if (isStyleTitle(item?.title?.t ?? "")) return ":style";
  if (item?.["category-id"]) return item["category-id"];
  const type = item?.["note-type"];
  if (type === ":source" || type === ":source-content") return ":source";
  if (type === ":ai-draft") return type;
  // Goes one level down at most, since the card is passed on without a card of its own. A plain
  // note on an `:outline/plot` card is thus a "Storyline".
  return card ? kindIdOf(card, undefined) : ":document/note";
}

/** Of a note with the card that it belongs to, or of a card itself. */
export function noteKind(
  text: App["text"],
  item: Paragraph | undefined,
  card: Paragraph | undefined,
  categories: readonly NoteCategory[],
): NoteKind {
  const id = kindIdOf(item, card);
  // For a category the rank is -1, and `kinds[-1]` is undefined, which leads into the branch
  // below.
  const row = kinds[kindRank(id)];
  if (!row) {
    // A note can still carry the id of a category that isn't in the list. It keeps that id, and so
    // its own group, with the tag as its icon.
    const category = categories.find((each) => each.id === id);
    const name = category ? category.name || text("untitled", "Untitled") : "";
    return { id, name, icon: categoryIcon(category) };
  }
  const [, label, icon] = row;
  // Reached only by kinds from the table, so a web source in a category keeps the category's icon.
  const isLink = item?.source?.["source-type"] === ":url";
  // The slice drops the colon: `:source` is looked up as `notes.kind/source`.
  return { id, name: text(`notes.kind/${id.slice(1)}`, label), icon: isLink ? ":ui/link" : icon };
}

export function useNoteKind(note: Paragraph | undefined): NoteKind {
  const card = useQuery(":cards/known", note?.["card-id"] ?? "");
  return noteKind(useApp().text, note, card, useQuery(":notes/shown-categories"));
}

export const BIBLE_ICON = ":beats/bible";

export const useDevelopIcon = (): Keyword => (useQuery(":plumetta?") ? ":things/lightbulb" : ":arrow/expand");
