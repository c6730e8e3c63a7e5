import { InvariantError } from "@model/data";
import { isUnmarked, type Marks, markSegments, type RichText } from "@model/document/rich-text";
import { applyTextChange, exactMarkChange, exchangeOf } from "@model/operations/text/text-change";
import type { TextChange, TextEdit } from "@model/operations/types";
import { AddMarkStep, RemoveMarkStep, ReplaceStep, type Step } from "prosemirror-transform";
import type { Authorship } from "../field-props";
import { richTextOf, storedMarks } from "./editor-document";

/** Text that is typed into the middle of a commented stretch belongs to it. */
function commentAround({ ms = [] }: RichText, from: number, to: number): Marks {
  const at = (offset: number) => ms.find(({ start, end }) => start <= offset && offset < end)?.marks.comment;
  const comment = at(from - 1);
  return comment && comment === at(to) ? { comment } : {};
}

function editsOf(step: Step, value: RichText, author: Authorship): TextChange {
  if (step instanceof ReplaceStep) {
    const { from, to, slice } = step;
    const by = author["track?"] && author["author-id"] !== "owner" && author["author-id"];
    const inserts = markSegments((i, marks, [start]): TextEdit => {
      const m = { ...commentAround(value, from, to), ...marks, ...(by && { by }) };
      return isUnmarked(m) ? { p: from + start, i } : { p: from + start, i, m };
    }, richTextOf(slice.content));
    return exchangeOf(value, from, to, inserts);
  }
  if (step instanceof AddMarkStep || step instanceof RemoveMarkStep) {
    const m = storedMarks([step.mark], step instanceof RemoveMarkStep);
    return exactMarkChange(value, { p: step.from, l: step.to - step.from, m });
  }
  throw new InvariantError(`No matching clause: ${step.toJSON().stepType}`);
}

/**
 * What the editor's steps do to the field's value. The value has marks that the editor doesn't, such as authors
 * and comments; a deletion records them, so that undo brings them back.
 */
export function changeOfSteps(
  steps: readonly Step[],
  before: RichText,
  author: Authorship,
): { readonly change: TextChange; readonly after: RichText } {
  const change: TextEdit[] = [];
  let after = before;
  for (const step of steps) {
    const edits = editsOf(step, after, author);
    change.push(...edits);
    after = applyTextChange(after, edits);
  }
  return { change, after };
}
