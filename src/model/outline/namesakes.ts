// In a document a block and its heading have one name, wherever it is typed.

import { type HoldsDocument, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { opsParagraphIds } from "@model/operations/document-operations";
import { isDelete, isInsert } from "@model/operations/text/text-change";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import { type HoldsOutline, hasBlockColumns, isHeadingKind, type Operations } from "./beat-ops";
import { isBeat, nameOfBeat } from "./cards";
import { beatHeadedBy, linkedParagraph } from "./outline";

type Name = { readonly "paragraph-id": ParagraphId; readonly field: Field };

/** Where else this name stands; nothing once the writer has made two of it. */
function namesakeOf(state: HoldsOutline, id: ParagraphId, field: Field | undefined): Name | undefined {
  const paragraph = paragraphById(state, id);
  if (field === ":title" && isBeat(paragraph)) {
    const heading = linkedParagraph(state, id);
    const isSame = isHeadingKind(heading?.kind) && (heading?.content?.t ?? "") === (paragraph.title?.t ?? "");
    return heading && isSame ? { "paragraph-id": heading.id, field: ":content" } : undefined;
  }
  if (field !== ":content" || !paragraph?.["beat-id"] || !isHeadingKind(paragraph.kind)) return undefined;
  const beat = beatHeadedBy(state, id);
  const isSame = beat && (beat.title?.t ?? "") === (paragraph.content?.t ?? "");
  return isSame ? { "paragraph-id": beat.id, field: ":title" } : undefined;
}

/** The text that an operation changes where it stands; a split takes from it, a join adds to it. */
function changedText([kind, params]: DocumentOperation) {
  switch (kind) {
    case ":change-content":
      return {
        id: params["paragraph-id"],
        field: params.field ?? ":content",
        change: params.change,
      } as const;
    case ":split":
      return { id: params["paragraph-id"], field: ":content", change: params.deletion } as const;
    case ":merge":
      return { id: params["base-id"], field: ":content", change: params.insertion ?? [] } as const;
    default:
      return undefined;
  }
}

/** What an edit of a heading changes in its block, and the other way round: the words, not their look. */
export function namesakeOps(state: HoldsOutline, operations: Operations): Operations {
  if (!hasBlockColumns(state)) return [];
  const changed = opsParagraphIds(operations);
  return operations.flatMap((operation): Operations => {
    const { id, field, change: edits = [] } = changedText(operation) ?? {};
    const other = id && namesakeOf(state, id, field);
    // Whoever replaces a word everywhere changes both. And a footnote belongs to one place of the text.
    if (!other || changed.has(other["paragraph-id"]) || edits.some(({ m }) => m?.footnote)) return [];
    const change = edits.flatMap(
      (edit): TextChange =>
        isInsert(edit) ? [{ p: edit.p, i: edit.i }] : isDelete(edit) ? [{ p: edit.p, d: edit.d }] : [],
    );
    return change.length > 0 ? [[":change-content", { ...other, change }]] : [];
  });
}

/** An empty heading with the name of its block, which the page shows there. Older documents have many. */
export const withShownNames = (
  state: HoldsDocument,
  paragraphs: readonly Paragraph[],
): readonly Paragraph[] =>
  paragraphs.map((paragraph) => {
    const { kind, content, del } = paragraph;
    if (content?.t || del || !(isHeadingKind(kind) || kind === ":general")) return paragraph;
    const beat = paragraphById(state, paragraph["beat-id"]);
    const name = beat && nameOfBeat(beat);
    return name ? { ...paragraph, content: { t: name } } : paragraph;
  });
