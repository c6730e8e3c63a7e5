// A source, its text and the citations of it have one name: the one that a writer gives it last.
import { getIn, isRecord, values } from "@model/data";
import { textAt } from "@model/document/citations/citations";
import { type HoldsDocument, type Paragraph, paragraphById } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { applyTextChange } from "@model/operations/text/text-change";
import type { Operations } from "@model/outline/beat-ops";
import { changeFields } from "@model/production/set-fields";
import { isSourceContent } from "./note-ops";

const sourceIdOf = (note: Paragraph | undefined): ParagraphId | null | undefined =>
  isSourceContent(note) ? note?.["source-id"] : note?.source && note.id;

/** What the new name of a source changes where it is cited. A work of the reference manager keeps its own. */
export function sourceNameOps(state: HoldsDocument, operations: Operations): Operations {
  const names = operations.flatMap(([kind, params]): Operations => {
    if (kind !== ":change-content" || params.field !== ":title") return [];
    const note = paragraphById(state, params["paragraph-id"]);
    const id = sourceIdOf(note);
    const name = id && applyTextChange(note?.title ?? emptyRichText, params.change).t.trim();
    if (!name) return [];
    return [...values(state.document?.paragraphs)].flatMap((paragraph) => {
      const work = getIn(paragraph.metadata, [":csljson"]);
      if (!isRecord(work) || textAt(work, ":id") !== id) return [];
      return changeFields(paragraph, {
        metadata: { csljson: { ...work, title: name } },
        ...(isSourceContent(paragraph) && paragraph !== note && { title: { t: name } }),
      });
    });
  });
  return doneEverywhere(names);
}
