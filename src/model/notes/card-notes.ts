import { type HoldsDocument, paragraphById } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import { applyDocumentOperations, opsParagraphIds } from "@model/operations/applying/document-operations";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { respellingOf } from "@model/operations/text/text-change";
import type { Operations } from "@model/outline/beat-ops";
import type { Text } from "@model/texts/texts";
import { noteById } from "./note-ops";

const inEnglish: Text = (_, english) => english;

/** What the note of a card is called until somebody gives it a name of its own. */
export const cardNoteTitle = (cardName: string, text: Text): string =>
  `${text("notes/note-on", "Note on")} '${cardName || text("untitled", "Untitled")}'`;

/** The note of a card that an edit renames follows with the name that it was given by itself. */
export function cardNoteNameOps(state: HoldsDocument, operations: Operations, text: Text): Operations {
  const cards = [...opsParagraphIds(operations)].flatMap((id) => {
    const card = paragraphById(state, id);
    return card && noteById(state, card["note-id"])?.["card-id"] === id ? [card] : [];
  });
  if (cards.length === 0) return [];
  const after = applyDocumentOperations(state, operations);
  return cards.flatMap((card): Operations => {
    const [now, note] = [paragraphById(after, card.id), noteById(after, card["note-id"])];
    const [old, name] = [card, now ?? card].map(nameOfBeat) as [string, string];
    const language = [text, inEnglish].find((each) => note?.title?.t === cardNoteTitle(old, each));
    if (!note?.title || !language || old === name) return [];
    const change = respellingOf(note.title, { t: cardNoteTitle(name, language) });
    return doneEverywhere([[":change-content", { "paragraph-id": note.id, field: ":title", change }]]);
  });
}
