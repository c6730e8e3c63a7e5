import type { MouseEvent } from "react";
import { event } from "../core/events";
import { useApp } from "../core/view";
import type { Keyword } from "../data";
import type { FocusPosition } from "../editing/state";
import { offsetAtDomPosition, offsetAtPoint, textBoxOf } from "../richtext/text-offsets";
import type { AtParagraph } from "./places";

/** The field that a part of a paragraph belongs to; only paragraphs with columns have more than one. */
export const fieldAt = (target: Element): Keyword =>
  // Safe: the views write keywords there.
  (target.closest<HTMLElement>("[data-field-area]")?.dataset["fieldArea"] as Keyword | undefined) ??
  ":content";

/** What the browser has selected in static text, when all of it lies in this field. */
function selectionIn(box: HTMLElement | undefined): FocusPosition | undefined {
  const selection = getSelection();
  if (!box || !selection || selection.isCollapsed) return undefined;
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
  if (!anchorNode || !focusNode || !box.contains(anchorNode) || !box.contains(focusNode)) return undefined;
  const anchor = offsetAtDomPosition(box, anchorNode, anchorOffset);
  const head = offsetAtDomPosition(box, focusNode, focusOffset);
  return { anchor, head, offset: Math.min(anchor, head), length: Math.abs(head - anchor) };
}

/** The pointer's handlers of a paragraph with the space above and beside it. */
export function useParagraphPointer({ id, orderPath }: AtParagraph) {
  const { dispatch } = useApp();
  return {
    // On release: an editor that came in at the press would end the drag that selects.
    onMouseUp({ target, currentTarget, button, clientX, clientY, metaKey, ctrlKey }: MouseEvent) {
      if (button !== 0 || !(target instanceof Element) || !currentTarget.contains(target)) return;
      if (target.closest("[contenteditable=true], .page-break, button, input, label")) return;
      const field = fieldAt(target);
      const box = textBoxOf(id, field);
      // A drag that began in the editor and ended beside it has selected what it should.
      if (document.activeElement?.hasAttribute("data-text-of") && !getSelection()?.isCollapsed) return;
      const position: FocusPosition = selectionIn(box) ?? {
        offset: offsetAtPoint(clientX, clientY, id, { field }),
      };
      dispatch(event(":focus/set", { ...position, "paragraph-id": id, "order-path": orderPath, field }));
      if (position.length || typeof position.offset !== "number") return;
      const click = { "paragraph-id": id, "order-path": orderPath, offset: position.offset };
      dispatch(event(":focus/click", { ...click, "mod?": metaKey || ctrlKey }));
    },
  };
}
