import { editedScript } from "@client/core/records/script-records";
import { isDocumentFlavour } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { App } from "@client/core/views/view";
import { fold } from "@client/ui/lists/fuzzy";
import type { Keyword } from "@model/data";
import { nameKey } from "@model/document/letter-case";
import { sortedCategories } from "@model/document/note-categories";
import { type OrderPath, orderIds, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { isSourceContent } from "@model/notes/note-ops";
import { isElementKind, listPath } from "@model/outline/cards";
import { beatAndInboxOrder } from "@model/outline/outline";
import { knownCard } from "../season/season-state";

export type Choice = {
  readonly label: string;
  /** Stands over the first choice of each group. */
  readonly group: string;
  readonly kind: Keyword;
  /** Without it, choosing makes one that is named as the query. */
  readonly card?: Paragraph;
  readonly "category-id"?: string;
};

export type SearchMode = {
  /** The card that it works on; none for the filter. */
  readonly "paragraph-id"?: ParagraphId | undefined;
  readonly "filter?"?: boolean | undefined;
  readonly "note-link?"?: boolean | undefined;
  /** Where the card stands, or the line of a note that gets a link. */
  readonly "order-path"?: OrderPath | undefined;
};

const noteCategories = (state: State) => sortedCategories(editedScript(state)?.info?.notes?.categories);

/** Storylines, characters, locations, beats, and the notes by their categories. */
function linkable(state: State, text: App["text"], withBible: boolean): readonly Choice[] {
  const sources = withBible && state.edit?.bible ? [state.edit.bible, state] : [state];
  const elements = (list: Parameters<typeof listPath>[0]) =>
    [...new Set(sources.flatMap((source) => orderIds(source, listPath(list))))].flatMap(
      (id) => knownCard(state, id) ?? [],
    );
  const categories = noteCategories(state);
  const notes = orderParagraphs(state, [":document", ":notes"]).filter(
    (note) => !note["card-id"] && note.title?.t !== "Untitled" && !isSourceContent(note),
  );
  const groups: readonly (readonly [string, readonly Paragraph[]])[] = [
    [text("board/storylines", "Storylines"), elements("plots")],
    [text("board/characters", "Characters"), elements("characters")],
    [text("board/locations", "Locations"), elements("locations")],
    [text("board/beats", "Beats"), orderParagraphs(state, null, beatAndInboxOrder(state))],
    [
      text("notes", "Notes"),
      notes.filter((note) => !categories.some(({ id }) => id === note["category-id"])),
    ],
    ...categories.map(
      ({ id, name = "" }) => [name, notes.filter((note) => note["category-id"] === id)] as const,
    ),
  ];
  return groups.flatMap(([group, cards]) =>
    cards.flatMap((card) => {
      const label = nameOfBeat(card);
      return label ? [{ label, group, kind: card.kind, card }] : [];
    }),
  );
}

function elementsToCreate(text: App["text"], query: string): readonly Choice[] {
  const label = (key: string, english: string) => text(key, english, [query]);
  return [
    {
      kind: ":outline/plot",
      group: text("board/storylines", "Storylines"),
      label: label("board/create-plot", "Create storyline '%1'"),
    },
    {
      kind: ":outline/character",
      group: text("board/characters", "Characters"),
      label: label("board/create-character", "Create character '%1'"),
    },
    {
      kind: ":outline/location",
      group: text("board/locations", "Locations"),
      label: label("board/create-location", "Create location '%1'"),
    },
  ];
}

function notesToCreate(state: State, text: App["text"], query: string): readonly Choice[] {
  const note = { kind: ":document/note", group: "" } as const;
  return [
    { ...note, label: text("board/create-note", "Create note '%1'", [query]) },
    ...noteCategories(state).map(({ id, name }) => ({
      ...note,
      label: text("board/create-note-in", "Create '%1' in %2", [query, name]),
      "category-id": id,
    })),
  ];
}

const isCalled = ({ card, label }: Choice, name: string): boolean =>
  card !== undefined && nameKey(label.trim()) === nameKey(name.trim());

/** The one that Enter takes: who types a whole name means nothing longer. */
export const firstChoice = (choices: readonly Choice[], query: string): number =>
  Math.max(
    0,
    choices.findIndex((choice) => isCalled(choice, query)),
  );

/** What the panel offers for a typed text. */
export function choicesFor(
  state: State,
  text: App["text"],
  mode: SearchMode,
  query: string,
): readonly Choice[] {
  const isDocument = isDocumentFlavour(state);
  const own: readonly unknown[] = [mode["paragraph-id"], mode["order-path"]?.[2]];
  const all = linkable(state, text, !mode["note-link?"]).filter(
    ({ card, kind }) => !(card && own.includes(card.id)) && !(isDocument && isElementKind(kind)),
  );
  const isMatch = (choice: Choice) =>
    fold(nameKey(choice.label)).includes(fold(nameKey(query))) || isCalled(choice, query);
  if (mode["filter?"]) return all.filter((choice) => choice.kind !== ":document/note" && isMatch(choice));
  if (query === "")
    return mode["note-link?"] || isDocument ? all : all.filter(({ kind }) => isElementKind(kind));
  const matches = all.filter(isMatch);
  if (query.trim() === "") return matches;
  if (mode["note-link?"]) return [...matches, ...notesToCreate(state, text, query)];
  if (isDocument || matches.some((choice) => isElementKind(choice.kind) && isCalled(choice, query)))
    return matches;
  const created = elementsToCreate(text, query);
  return matches.length > 0 ? [...matches, ...created.map((choice) => ({ ...choice, group: "" }))] : created;
}
