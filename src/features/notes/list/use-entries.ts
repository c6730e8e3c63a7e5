/*
 * Gathers the notes, their cards, the linked cards, the Bible and the categories from queries and
 * has `entriesOf` turn them into the entries of the list.
 */
import { useApp, useQuery } from "@client/core/views/view";
import { useAnswers } from "@client/ui/use-answers";
import { keys, lookup } from "@model/data";
import { orderParagraphs } from "@model/document/paragraph";
import { notesPath } from "@model/notes/note-ops";
import { useMemo } from "react";
import { noIds } from "../parts";
import { type Entry, entriesOf, isBareCard } from "./arrange";

/** Watches the notes and their cards one by one, so that no letter typed into a text wakes the list. */
export function useEntries(): readonly Entry[] {
  const { text } = useApp();
  const notes = useAnswers(":paragraph-raw", useQuery(":notes/ids") ?? noIds);
  const bible = useQuery(":drafts/bible");
  const references = useQuery(":notes.refs/all");
  const listsCards = useQuery(":feature-enabled?", ":notes-refs");
  const categories = useQuery(":notes/shown-categories");
  // Memoized because the array is a dependency of the entries below; a new one on each render
  // would rebuild them every time.
  const linkedIds = useMemo(() => (listsCards ? [...keys(references)] : []), [listsCards, references]);
  // An id may come twice, when a note's card is also linked. The map below keeps one card for each
  // id.
  const cards = useAnswers(":paragraph-raw", [
    ...notes.flatMap((note) => note?.["card-id"] ?? []),
    ...linkedIds,
  ]);
  return useMemo(() => {
    // Cards that have no answer are left out, so looking them up gives undefined.
    const known = new Map(cards.flatMap((card) => (card ? [[card.id, card]] : [])));
    return entriesOf(text, {
      notes: notes.flatMap((note) => note ?? []),
      bibleNotes: orderParagraphs({ document: bible?.document }, notesPath),
      linkedCards: linkedIds.flatMap((id) => known.get(id) ?? []).filter(isBareCard),
      // The map holds only cards of the script's own notes and linked ones, so the card of a Bible
      // note is looked up in the Bible's paragraphs.
      cardOf: ({ "card-id": id }) =>
        id ? (known.get(id) ?? lookup(bible?.document?.paragraphs, id)) : undefined,
      categories,
    });
  }, [text, notes, cards, linkedIds, bible, categories]);
}
