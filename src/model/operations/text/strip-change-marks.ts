// Change marks are drawn into the open document, and must never get out of it: not into an edit, not into storage.
import { type Dict, entries, entriesOf, isMap, mapValues, put, putAll, remembered } from "@model/data";
import type { Document, Paragraph } from "@model/document/paragraph";
import { isRichText, isUnmarked, type Marks, stripRevisionMarks } from "@model/document/rich-text";
import type { DocumentOperation, TextChange, TextEdit } from "../types";
import { isMarkChange, squashEdits } from "./text-change";

const paragraphMarks: ReadonlySet<string> = new Set<keyof Paragraph>([
  "ins",
  "ins-revision-id",
  "del",
  "del-after?",
  "edited?",
  "mov",
  "mov-in",
  "mov-out",
]);

/** Translations are texts in a dictionary. */
function plainValue(value: unknown): unknown {
  if (isRichText(value)) return stripRevisionMarks(value);
  if (!isMap(value)) return value;
  return [...entriesOf(value)].reduce((plain: unknown, [key, text]) => {
    const unmarked = isRichText(text) ? stripRevisionMarks(text) : text;
    // Safe: whatever has entries takes them.
    return unmarked === text ? plain : put(plain as Dict<unknown, unknown>, key, unmarked);
  }, value);
}

/** The very same paragraph when it has no marks, and the same plain one each time when it has. */
export const plainParagraph = remembered((paragraph: Paragraph): Paragraph => {
  const fields = Object.entries(paragraph);
  const isMarked = fields.some(([key, value]) => paragraphMarks.has(key) || plainValue(value) !== value);
  const kept = fields
    .filter(([key]) => !paragraphMarks.has(key))
    .map(([key, value]) => [key, plainValue(value)]);
  // Safe: only optional keys are gone.
  return isMarked ? (Object.fromEntries(kept) as Paragraph) : paragraph;
});

/** For a document that shows no deleted text. */
export function plainDocument(document: Document): Document {
  const { "revision-color": _color, "revisions-info": _revisions, ...rest } = document;
  const changed = [...entries(document.paragraphs)].flatMap(([id, paragraph]) =>
    !paragraph || plainParagraph(paragraph) === paragraph ? [] : [[id, plainParagraph(paragraph)] as const],
  );
  return { ...rest, paragraphs: putAll(document.paragraphs, changed) };
}

const hasChangeMarks = (marks: Marks | undefined): marks is Marks =>
  Boolean(marks && ("ins" in marks || "del" in marks || "ins-revision-id" in marks));

const plainMarks = ({ ins: _ins, del: _del, "ins-revision-id": _id, ...marks }: Marks): Marks => marks;

function plainEdit(edit: TextEdit): readonly TextEdit[] {
  if (!hasChangeMarks(edit.m)) return [edit];
  const m = plainMarks(edit.m);
  if (!isMarkChange(edit)) return [{ ...edit, m: isUnmarked(m) ? undefined : m }];
  // A mark change that names no mark would take all away.
  return isUnmarked(m) ? [] : [{ ...edit, m, was: edit.was && plainMarks(edit.was) }];
}

/** What only the change marks have parted is one edit again, as undo and co-writers expect of a run of letters. */
function plainChange(change: TextChange): TextChange {
  if (!change.some(({ m }) => hasChangeMarks(m))) return change;
  return change.flatMap(plainEdit).reduce<TextEdit[]>((edits, edit) => {
    const last = edits.at(-1);
    const joined = last ? squashEdits(last, edit) : null;
    if (joined !== null) edits.pop();
    edits.push(...(joined === null ? [edit] : joined ? [joined] : []));
    return edits;
  }, []);
}

export function plainOperation(operation: DocumentOperation): DocumentOperation {
  const [kind, params] = operation;
  switch (kind) {
    case ":change-content": {
      const change = plainChange(params.change);
      return change === params.change ? operation : [kind, { ...params, change }];
    }
    case ":insert-paragraphs-after":
    case ":remove-paragraphs-after":
      return [kind, { ...params, paragraphs: params.paragraphs.map(plainParagraph) }];
    case ":split":
      return [
        kind,
        { ...params, paragraph: plainParagraph(params.paragraph), deletion: plainChange(params.deletion) },
      ];
    case ":merge": {
      const insertion = params.insertion && plainChange(params.insertion);
      return [kind, { ...params, paragraph: plainParagraph(params.paragraph), insertion }];
    }
    case ":set-fields": {
      const [to, from] = [params.to, params.from].map((fields) => fields && mapValues(fields, plainValue));
      return [kind, { ...params, to, from }];
    }
    case ":cards/add":
    case ":cards/remove":
      return [kind, { ...params, paragraph: plainParagraph(params.paragraph) }];
    default:
      return operation;
  }
}
