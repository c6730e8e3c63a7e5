import { lookup, setIn } from "@model/data";
import { fieldPath, fieldValue } from "@model/document/paragraph-text";
import { emptyRichText, isRichText } from "@model/document/rich-text";
import { opOrderPath } from "../applying/document-operations";
import { deletionOf, isInsert, replacementOf } from "../text/text-change";
import type { DocumentOperation } from "../types";
import type { TransformedPair } from "./arrange-paragraphs";
import { fieldOf, fieldsAndFields, withoutField } from "./field-pairs";
import {
  type FieldsOperation,
  isKind,
  type Of,
  type Split,
  type TextOperation,
  textAndText,
} from "./pair-basics";
import { containerOf, removedParagraphs, sparing, withChanges } from "./removal-pairs";

type Removal = Of<":remove-paragraphs-after"> | Of<":cards/remove">;

/** Who undoes a removal wants the words, also when others have brought the paragraph back for somebody else's sake. */
const forItsOwnWords = (operation: DocumentOperation): DocumentOperation =>
  isKind(operation, ":insert-paragraphs-after")
    ? [operation[0], { ...operation[1], "undo?": true }]
    : operation;

/** Two removals of one paragraph count as one, also when the first was taken back before they met. */
export function restoredAndRemoval(restored: Of<":no-op">, removal: Removal): TransformedPair | undefined {
  const paragraph = removedParagraphs(removal).find(({ id }) => id === restored[1]["restored-id"]);
  if (!paragraph) return undefined;
  const [returning, others] = sparing(removal, paragraph);
  return [restored[1]["undo?"] ? returning.map(forItsOwnWords) : returning, others];
}

/** Who has brought a paragraph back wants both parts of it. */
export const restoredAndSplit = (restored: Of<":no-op">, split: Split): TransformedPair | undefined =>
  restored[1]["restored-id"] === split[1]["paragraph-id"]
    ? [[restored, [":no-op", { "restored-id": split[1].paragraph.id }]], [split]]
    : undefined;

/** Of a new paragraph or card that somebody else has written in, only the writer's own text goes. */
function textAndRemoval(text: TextOperation, removal: Removal): TransformedPair | undefined {
  const { "paragraph-id": id, field } = text[1];
  const paragraph = removedParagraphs(removal).find((removed) => removed.id === id);
  if (!paragraph) return undefined;
  // Safe: a field that is typed into holds a text.
  const own = fieldValue(paragraph, field);
  const erasing: TextOperation = [text[0], { "paragraph-id": id, field, change: deletionOf(own, 0) }];
  const [typed, erased] = textAndText(text, erasing, undefined);
  const [added, others] = sparing(removal, setIn(paragraph, fieldPath(field), emptyRichText));
  return [
    [...added, ...typed],
    [...others, ...erased],
  ];
}

/** A text that is set as a whole counts as typed, beside the other fields. Nothing where it doesn't set this one. */
export function typingOf(
  fields: FieldsOperation,
  field: TextOperation[1]["field"],
): TextOperation | undefined {
  const key = fieldOf(fieldPath(field));
  const [old, wanted] = [lookup(fields[1].from, key), lookup(fields[1].to, key) ?? emptyRichText];
  const id = fields[1]["paragraph-id"];
  if (!id || !isRichText(old) || !isRichText(wanted)) return undefined;
  return [":change-content", { "paragraph-id": id, field, change: replacementOf(old, wanted) }];
}

/** What is typed meanwhile into a text that is set as a whole stays. */
export function textAndFields(text: TextOperation, fields: FieldsOperation): TransformedPair | undefined {
  const { "paragraph-id": id, field } = text[1];
  const retyping = fields[1]["paragraph-id"] === id ? typingOf(fields, field) : undefined;
  if (!retyping) return undefined;
  const [typed, retyped] = textAndText(text, retyping, undefined);
  return [typed, [...withoutField(fields, fieldOf(fieldPath(field))), ...retyped]];
}

/** Where undoing would take away what a co-writer has written since. Nothing when the usual rules hold. */
export function writingAndUndoing(
  writing: DocumentOperation,
  undoing: DocumentOperation,
): TransformedPair | undefined {
  // What a co-writer has set since is the later value.
  if (isKind(writing, ":set-fields") && isKind(undoing, ":set-fields")) {
    if ((writing[1]["paragraph-id"] ?? null) !== (undoing[1]["paragraph-id"] ?? null)) return undefined;
    const [undone, kept] = fieldsAndFields(undoing, writing);
    return [kept, undone];
  }
  const isTyping = isKind(writing, ":change-content") && writing[1].change.some(isInsert);
  if (isTyping && isKind(undoing, ":set-fields")) return textAndFields(writing, undoing);
  if (writing[1]["everywhere?"]) return undefined;
  if (isTyping && (isKind(undoing, ":remove-paragraphs-after") || isKind(undoing, ":cards/remove")))
    return textAndRemoval(writing, undoing);
  if (isKind(writing, ":set-fields") && isKind(undoing, ":remove-paragraphs-after")) {
    const typing = typingOf(writing, ":content");
    if (!typing?.[1].change.some(isInsert)) return undefined;
    const id = typing[1]["paragraph-id"];
    const others = withoutField(writing, ":content");
    return textAndRemoval(
      typing,
      others.reduce((removal, each) => withChanges(removal, id, each), undoing),
    );
  }
  if (!isKind(writing, ":insert-paragraphs-after") || !isKind(undoing, ":remove-paragraphs-after"))
    return undefined;
  // A new note that others have put paragraphs into stays.
  const removed = removedParagraphs(undoing);
  const id = containerOf(opOrderPath(writing[1]), removed);
  const note = removed.find((paragraph) => paragraph.id === id);
  if (!note) return undefined;
  const [added, others] = sparing(undoing, note);
  return [[...added, writing], others];
}
