/*
 * Gives an element the handlers and the highlight flag for taking dropped files and citations.
 * While something hovers, its types alone decide whether it is wanted; the same test runs again on
 * the drop, which then becomes an event. A caller with an order path accepts citations too, placed
 * after the given paragraph or at the end.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { keepDrag, staysInside } from "@client/ui/lists/drags";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type DragEvent, useState } from "react";

const CITATION = "kst-citation";

type Target = {
  readonly takesFiles: boolean;
  /** Of a note's body, which takes citations too: after a paragraph, or without one at its end. */
  readonly orderPath?: OrderPath;
  readonly afterId?: ParagraphId;
};

export function useDrops({ takesFiles, orderPath, afterId }: Target) {
  const { dispatch } = useApp();
  const [isOver, setIsOver] = useState(false);
  // The third step of the order path tells which note's citation is being dragged, so a note does
  // not take its own.
  const isOwnCitation = useQuery(":ui/toggled?", [":child-citation-drag", orderPath?.[2]]);
  // The browser hides the data until the drop, so only types can be checked. A citation is judged
  // as one even if files come with it, and takesFiles false refuses both.
  const isWanted = ({ dataTransfer: { types } }: DragEvent) =>
    takesFiles && (types.includes(CITATION) ? Boolean(orderPath) && !isOwnCitation : types.includes("Files"));
  const over = (drag: DragEvent) => {
    if (!isWanted(drag)) return;
    keepDrag(drag);
    setIsOver(true);
  };
  const drop = (drag: DragEvent) => {
    // Cleared before the test, or a refused drop would leave the highlight on.
    setIsOver(false);
    if (!isWanted(drag)) return;
    keepDrag(drag);
    const files = [...drag.dataTransfer.files];
    // Only the first file is dropped into the note; the full list goes to the second event.
    const [file] = files;
    const place = { "order-path": orderPath, "at-end?": !afterId };
    dispatch(
      orderPath && drag.dataTransfer.types.includes(CITATION)
        ? event(":footnotes/copy-citation", {
            ...place,
            "order-path": orderPath,
            "after-paragraph-id": afterId,
          })
        : event(":notes/drop-file", { ...place, file, "mime-type": file?.type, "paragraph-id": afterId }),
    );
    dispatch(event(":image/others-left-out", { files }));
  };
  // The browser also fires dragleave on moving onto a child element, which must not end the
  // highlight.
  const leave = (drag: DragEvent) => staysInside(drag) || setIsOver(false);
  // Before the editor of a paragraph, which would take the drop for text.
  return {
    isOver,
    handlers: { onDragEnter: over, onDragOver: over, onDragLeave: leave, onDropCapture: drop },
  };
}
