// The sheet in the editor. Presses, keys and drags on all its elements are handled here, once.
import { event } from "@client/core/loop/events";
import { answerNow, useApp } from "@client/core/views/view";
import { keepDrag, staysInside } from "@client/ui/lists/drags";
import { type Direction, isFixed, lineage, ROOT } from "@model/call-sheets/tree";
import { type DragEvent, type KeyboardEvent, type SyntheticEvent, useState } from "react";
import { NodeView } from "../elements/NodeView";
import { useSheet } from "../elements/sheet-context";
import { beginDrag, type Drop, draggedNow, dropAt, elementOf, endDrag, nodeIdAt } from "./dragging";

const directions: Readonly<Record<string, Direction>> = {
  ArrowUp: "up",
  ArrowDown: "down",
  ArrowLeft: "left",
  ArrowRight: "right",
};

/** Delete and Alt with an arrow act on the selected element, from the page and from the palette. */
export function useElementKeys(): (key: KeyboardEvent) => void {
  const app = useApp();
  return (key) => {
    // Read at the press and not at render, so the handler acts on the selection of that moment.
    const id = answerNow(app, ":schedule.call-sheet/editor")?.["selected-id"];
    // Alt with ArrowUp gives "up"; an arrow without Alt gives undefined and keeps its usual
    // effect.
    const direction = key.altKey ? directions[key.key] : undefined;
    const deletes = key.key === "Delete" || key.key === "Backspace";
    const { target } = key;
    // Inside a field the keys belong to the text: Backspace there must remove a letter and not the
    // element.
    if (
      !id ||
      !(direction || deletes) ||
      !(target instanceof HTMLElement) ||
      target.matches("textarea, input")
    )
      return;
    key.preventDefault();
    key.stopPropagation();
    // Settled before the dispatch, because the target may be gone from the page afterwards. A
    // press in the palette leaves the focus where it is.
    const isOnPage = nodeIdAt(target) !== undefined;
    app.dispatch(
      direction
        ? event(":schedule.call-sheet/step-node", { "node-id": id, direction })
        : event(":schedule.call-sheet/delete-node", { "node-id": id }),
    );
    // An element that has moved is drawn anew.
    if (isOnPage)
      requestAnimationFrame(() => (elementOf(document, id) ?? document.getElementById(BOX_ID))?.focus());
  };
}

/**
 * The box with this id takes the focus when the selected element can't be found after a key, as
 * after a delete.
 */
export const BOX_ID = "call-sheet-box";

export function DesignerPage() {
  const app = useApp();
  const { isEditable } = useSheet();
  const [line, setLine] = useState<Drop["line"]>();
  const onKeyDown = useElementKeys();
  const tree = () => answerNow(app, ":schedule.call-sheet/editor")?.layout?.tree;
  // The lineage runs from the innermost node outwards, so a press on a fixed node counts for its
  // nearest ancestor that isn't fixed. Where there is none, select sends an undefined id.
  const elementAt = ({ target }: SyntheticEvent) =>
    lineage(tree(), nodeIdAt(target)).find((node) => !isFixed(node));
  const select = (press: SyntheticEvent) =>
    app.dispatch(event(":schedule.call-sheet/select", { "node-id": elementAt(press)?.id }));

  const start = (drag: DragEvent) => {
    const node = elementAt(drag);
    // Text that is dragged out of a field is the browser's.
    if (!node || !(drag.target instanceof HTMLElement) || !drag.target.draggable) return;
    beginDrag(drag, { nodeId: node.id });
    // Shows the whole element under the pointer, even when the draggable part is only a piece of
    // it.
    drag.dataTransfer.setDragImage(elementOf(drag.currentTarget, node.id) ?? drag.target, 0, 0);
  };
  // Gives nothing for drags that didn't begin with beginDrag, and leaves those events untouched.
  const dropOf = (drag: DragEvent) => {
    const [what, shown] = [draggedNow(), tree()];
    if (!what || !shown) return undefined;
    keepDrag(drag);
    return dropAt(drag, shown, what);
  };
  const hover = (drag: DragEvent) => {
    const next = dropOf(drag)?.line;
    if (draggedNow()) drag.dataTransfer.dropEffect = next ? "move" : "none";
    // Drag-over events come in quick succession and each makes a new line object, so the positions
    // are compared to avoid a render for every one.
    if (next?.top !== line?.top || next?.left !== line?.left) setLine(next);
  };
  const drop = (drag: DragEvent) => {
    // Both have to be read before endDrag, which empties the variable they rest on. The place is
    // worked out again from the drop itself, not taken from the last line shown.
    const [what, place] = [draggedNow(), dropOf(drag)?.place];
    endDrag();
    setLine(undefined);
    if (!what || !place) return;
    app.dispatch(
      "sketch" in what
        ? event(":schedule.call-sheet/add-node", { sketch: what.sketch, place })
        : event(":schedule.call-sheet/move-node", { "node-id": what.nodeId, place }),
    );
  };

  // The capture listeners run before those of the elements inside, so the page sees a drag first
  // wherever the pointer is.
  const listeners = {
    onPointerDown: select,
    onFocus: select,
    onKeyDown,
    onDragStart: start,
    onDragEnterCapture: hover,
    onDragOverCapture: hover,
    onDragLeaveCapture: (drag: DragEvent) => staysInside(drag) || setLine(undefined),
    onDropCapture: drop,
  };
  // A sheet that can't be edited gets none of the listeners, so nothing on it can be selected
  // either.
  return (
    <div {...(isEditable && listeners)}>
      <NodeView id={ROOT} />
      {line && <div className="call-drop-line" style={line} />}
    </div>
  );
}
