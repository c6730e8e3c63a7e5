/*
 * Turns the links of a draft around: it walks the items of the outline and the paragraphs of
 * notes, and files each link under the paragraph it points to. What nothing links to gets no
 * entry, and links inside source contents are not gathered.
 */
import { type Dict, dict, setOf, type ValueSet } from "@model/data";
import { outlineParagraphs, setKeys } from "@model/document/analysis/analyse-notes";
import { childOrder, type HoldsDocument, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { BackReference } from "../messages";

const linkTargets = ({ content }: Paragraph): readonly ParagraphId[] =>
  (content?.ms ?? []).flatMap(({ marks }) => marks["paragraph-link"] || []);

/** Without the contents of sources, which are as long as books. */
export const notesOf = (state: HoldsDocument): readonly Paragraph[] =>
  orderParagraphs(state, null, state.document?.notes ?? []).filter(
    (note) => note["note-type"] !== ":source-content",
  );

/** For everything that is linked to, the items of the board and the paragraphs of notes that link to it. */
export function noteReferences(state: HoldsDocument): Dict<ParagraphId, ValueSet<BackReference>> {
  const found = new Map<ParagraphId, ValueSet<BackReference>>();
  const add = (targets: readonly ParagraphId[], reference: BackReference) => {
    for (const id of targets) found.set(id, (found.get(id) ?? setOf<BackReference>()).add(reference));
  };
  for (const item of outlineParagraphs(state)) {
    const reference = { "backref-id": item.id, "paragraph-id": item.id, kind: item.kind, title: item.title };
    add(linkTargets(item), reference);
    // References kept beside the text are marked, so an item that also links to the same target in
    // its text adds a second entry.
    add(setKeys(item.refs), { ...reference, "not-inline?": true });
  }
  for (const { id, kind, title, "pinned?": isPinned } of notesOf(state)) {
    for (const paragraph of orderParagraphs(state, childOrder(id))) {
      // Two paragraphs of one note that link to the same target give two references, with the same
      // backref-id but different paragraph ids.
      const reference = { "backref-id": id, "paragraph-id": paragraph.id, kind, title, "pinned?": isPinned };
      add(linkTargets(paragraph), reference);
    }
  }
  return dict(found);
}
