/*
 * Works out the cards of the board and the values of the notes from the draft and an optional
 * bible, then returns only what differs from the run before. Each run computes everything anew;
 * the one state kept is the last full result, against which cards are compared one by one and the
 * other entries as wholes.
 */
import { type Dict, dict, entries, equal, keys, lookup, merge, setOf, type ValueSet } from "@model/data";
import { analyseNotes, type Cards } from "@model/document/analysis/analyse-notes";
import { caseLanguage } from "@model/document/case-language";
import {
  childOrder,
  type Document,
  type HoldsDocument,
  orderParagraphs,
  type Paragraph,
} from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { NotesResult } from "../messages";
import { noteReferences, notesOf } from "./note-references";

type Whole = Required<Omit<NotesResult, "cards">> & { readonly cards: Cards["paragraphs"] };

/** What the bible says of a card or a character wins; the names of both are offered. */
function withBible(own: Cards, bible: Cards): Cards {
  let { paragraphs } = own;
  // Merged field by field: a card keeps its own fields where the bible has none, and an id that
  // only the bible knows is added.
  for (const [id, card] of entries(bible.paragraphs))
    paragraphs = merge(paragraphs, dict([[id, { ...lookup(paragraphs, id), ...card }]]));
  return {
    paragraphs,
    parts: {
      "scene/location": own.parts["scene/location"].with(bible.parts["scene/location"]),
      "character/name": own.parts["character/name"].with(bible.parts["character/name"]),
    },
    "character-colors": merge(own["character-colors"], bible["character-colors"]),
  };
}

/** For each note, the values that its paragraphs have. */
const byNote = <Value>(
  state: HoldsDocument,
  read: (paragraph: Paragraph) => Value | null | undefined,
): Dict<ParagraphId, ValueSet<Value>> =>
  dict(
    notesOf(state).map(({ id }) => {
      const values = orderParagraphs(state, childOrder(id)).map(read);
      return [id, setOf(values.filter((value): value is Value => value !== null && value !== undefined))];
    }),
  );

function cardChanges(before: Whole["cards"] | undefined, after: Whole["cards"]): NotesResult {
  // Ids from both sides are needed to see additions and removals. If before holds a and b, and
  // after holds an equal b and a new c, the result is a as null and c with its card.
  const changed = [...new Set([...keys(before), ...keys(after)])]
    .filter((id) => !equal(lookup(before, id), lookup(after, id)))
    .map((id) => [id, lookup(after, id) ?? null] as const);
  return changed.length > 0 ? { cards: dict(changed) } : {};
}

/** What the client has been told about the board and the notes. */
export class NotesAnalysis {
  private known: Whole | undefined;

  /** The entries that have changed since the last run, if any. */
  run(
    state: HoldsDocument,
    bible: Document | undefined,
    beatOrder: readonly ParagraphId[],
  ): NotesResult | undefined {
    const own = analyseNotes(state, bible);
    const cards = bible ? withBible(own, analyseNotes({ document: bible }, null, caseLanguage(state))) : own;
    // Beats of the outline that the given order lacks go to the inbox: with a, b and c in the
    // outline and a and c placed, b is left.
    const placed = new Set(beatOrder);
    const rest: Omit<Whole, "cards"> = {
      "card-parts": cards.parts,
      "character-colors": cards["character-colors"],
      "inbox-order": (state.document?.outline?.beats ?? []).filter((id) => !placed.has(id)),
      "notes/refs": noteReferences(state),
      "notes-kinds": byNote(state, ({ kind }) => kind),
      "notes-prompts": byNote(state, (paragraph) => paragraph["prompt-key"]),
    };
    const before: Readonly<Record<string, unknown>> = this.known ?? {};
    const changes: NotesResult = {
      ...Object.fromEntries(Object.entries(rest).filter(([key, value]) => !equal(before[key], value))),
      ...cardChanges(this.known?.cards, cards.paragraphs),
    };
    // Replaced on every run, so the caller has to pass on what is returned: the next run won't
    // repeat it.
    this.known = { ...rest, cards: cards.paragraphs };
    return Object.keys(changes).length > 0 ? changes : undefined;
  }
}
