import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { type OrderPath, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldTextLength, isSameField } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { isDelete, isInsert } from "@model/operations/text/text-change";
import type { OperationParams, TextChange } from "@model/operations/types";
import {
  caretEffects,
  currentOrder,
  fieldFor,
  focusedId,
  focusOps,
  focusPosition,
  hasSelectedParagraphs,
  writableBeside,
} from "./focus-ops";

/** What is selected in this field, if it has the caret. */
export function rangeIn(
  state: State,
  id: ParagraphId,
  field?: Field,
): readonly [start: number, end: number] | undefined {
  const position = focusedId(state) === id ? focusPosition(state, id) : undefined;
  if (!position || !isSameField(position.field, field)) return undefined;
  const { anchor, head, offset, length = 0 } = position;
  if (anchor !== undefined && head !== undefined) return [Math.min(anchor, head), Math.max(anchor, head)];
  const start = typeof offset === "number" ? offset : fieldTextLength(paragraphById(state, id), field);
  return [start, start + length];
}

/** Where an offset stands after the change. Text inserted right there pushes it only when the writer typed it. */
export function offsetAfter(offset: number, change: TextChange, isTyped: boolean): number {
  let moved = offset;
  for (const edit of change) {
    if (isInsert(edit) && (edit.p < moved || (isTyped && edit.p === moved))) moved += edit.i.length;
    else if (isDelete(edit) && edit.p < moved) moved = Math.max(edit.p, moved - edit.d.length);
  }
  return moved;
}

/** A writer whose caret stood in the tail goes on writing there. */
export function followSplit(state: State, split: OperationParams[":split"]): Effects | undefined {
  const range = rangeIn(state, split["paragraph-id"]);
  const cut = split.deletion[0]?.p;
  if (!range || cut === undefined || range[1] <= cut) return undefined;
  const [start, end] = range;
  return start < cut
    ? { "apply-ops": focusOps(state, null, split["paragraph-id"], { offset: start, length: cut - start }) }
    : caretEffects(state, split["order-path"], split.paragraph.id, {
        offset: start - cut,
        length: end - start,
      });
}

export function followMerge(state: State, merge: OperationParams[":merge"]): Effects | undefined {
  const range = rangeIn(state, merge.paragraph.id);
  const base = merge["base-id"];
  const seam = merge.insertion?.[0]?.p ?? fieldTextLength(paragraphById(state, base));
  if (range)
    return caretEffects(state, merge["order-path"], base, {
      offset: seam + range[0],
      length: range[1] - range[0],
    });
  const kept = rangeIn(state, base);
  if (!kept) return undefined;
  const offset = offsetAfter(kept[0], merge.insertion ?? [], false);
  return { "apply-ops": focusOps(state, null, base, { offset, length: kept[1] - kept[0] }) };
}

/** Cards have no neighbours to go on in: the next one may be closed, and is about something else. */
const holdsCards = (path: OrderPath): boolean => path[1] === ":outline";

/** To the end of what stays above the removed paragraphs, else to the start of what stays below. */
export function caretBeside(
  state: State,
  path: OrderPath,
  removed: readonly Pick<Paragraph, "id">[],
  field?: Field,
): Effects {
  if (holdsCards(path)) return { "apply-ops": focusOps(state, null, null) };
  const gone = new Set(removed.map(({ id }) => id));
  const ids = orderIds(state, path);
  const first = ids.find((id) => gone.has(id));
  const last = ids.findLast((id) => gone.has(id));
  const above = first && writableBeside(state, path, first, ":up");
  if (above)
    return caretEffects(state, path, above.id, { field: fieldFor(above, field, ":up"), offset: ":end" });
  const below = last && writableBeside(state, path, last, ":down");
  return below
    ? caretEffects(state, path, below.id, { field: fieldFor(below, field), offset: 0 })
    : { "apply-ops": focusOps(state, null, null) };
}

/** For edits that may leave the caret no place until all of them are through, such as replacing the whole text. */
export function regainCaretEvents(state: State): readonly AppEvent[] {
  const id = hasSelectedParagraphs(state) ? state.edit?.selection?.["head-id"] : focusedId(state);
  const path = currentOrder(state);
  const index = id && !holdsCards(path) ? orderIds(state, path).indexOf(id) : -1;
  return index < 0 ? [] : [event(":focus/regain", { "order-path": path, index })];
}
