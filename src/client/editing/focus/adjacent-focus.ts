import { command } from "@client/core/loop/commands";
import { handle } from "@client/core/loop/events";
import { caretLinePosition } from "@client/richtext/editor/caret-moves";
import { fieldOffsetAtPoint } from "@client/richtext/text-offsets";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldPath, fieldTextLength } from "@model/document/paragraph-text";
import type { Field } from "@model/document/rich-text";
import { isTranslatable } from "@model/modes/translations";
import type { Vertical } from "../state";
import { clearSelection } from "./focus-events";
import { currentOrder, fieldFor, focusedId, focusOps, selectionOps, writableBeside } from "./focus-ops";

const dualFields: readonly Field[] = [":character", ":content", ":right-character", ":right-content"];

/** The next field of two speeches side by side: up and down stay in their column, left and right go as one reads. */
function nextInDual(field: Field, direction: Vertical, isAsRead: boolean): Field | undefined {
  const index = dualFields.indexOf(field);
  const next = index + (direction === ":up" ? -1 : 1);
  return isAsRead || Math.floor(next / 2) === Math.floor(index / 2) ? dualFields[next] : undefined;
}

/** Two speeches side by side are entered in their left column, or at the end that reading reaches last. */
function enteredField(target: Paragraph, field: Field, direction: Vertical, isAsRead: boolean): Field {
  if (target.kind !== ":dual") return fieldFor(target, field, direction);
  return direction === ":down" ? ":character" : isAsRead ? ":right-content" : ":content";
}

handle(":focus/move-to-adjacent", ({ state }, payload) => {
  const { direction, "order-path": path = currentOrder(state), field: from = ":content", pos } = payload;
  const selection = state.edit?.selection;
  const start = paragraphById(
    state,
    payload["paragraph-id"] ?? (selection?.["macro?"] ? selection["head-id"] : focusedId(state)),
  );
  if (!start) return;
  const isAsRead = payload.offset === (direction === ":down" ? ":start" : ":end");
  const inner = start.kind === ":dual" ? nextInDual(from, direction, isAsRead) : undefined;
  let target = inner ? start : writableBeside(state, path, start.id, direction);
  // Whoever translates stays in that column.
  const isTranslating = fieldPath(from)[0] === ":translations";
  while (target && isTranslating && !isTranslatable(target))
    target = writableBeside(state, path, target.id, direction);
  if (!target) return;
  const { id } = target;
  const field = inner ?? enteredField(target, from, direction, isAsRead);
  const x = selection?.["x-anchor"] ?? pos?.[0] ?? 0;
  const edge = direction === ":down" ? 0 : fieldTextLength(target, field);
  const offset = isAsRead ? edge : fieldOffsetAtPoint(x, pos?.[1] ?? 0, id, { field, direction });
  return {
    "dispatch-first": clearSelection(state),
    "apply-ops": [
      ...focusOps(state, path, id, { field, offset }),
      ...selectionOps(state, {
        caret: caretLinePosition(state, id, offset),
        "last-offset": offset,
        "x-anchor": isAsRead ? null : x,
      }),
    ],
    "send-commands": [{ "paragraph-id": id, field, command: command(":quill/focus", offset, 0) }],
  };
});
