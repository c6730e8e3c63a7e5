import { keepDrag, staysInside } from "@client/ui/lists/drags";
import { type DragEvent, useState } from "react";

/** Makes an element take the files that are dropped on it. */
export function useImageDrop(isAccepting: boolean, onFile: (file: File) => void) {
  const [isOver, setIsOver] = useState(false);
  const reach = (drag: DragEvent) => {
    if (!drag.dataTransfer.types.includes("Files")) return;
    keepDrag(drag);
    drag.dataTransfer.dropEffect = isAccepting ? "copy" : "none";
    setIsOver(isAccepting);
  };
  const handlers = {
    onDragEnter: reach,
    onDragOver: reach,
    onDragLeave: (drag: DragEvent) => staysInside(drag) || setIsOver(false),
    onDrop(drop: DragEvent) {
      const files = [...drop.dataTransfer.files];
      setIsOver(false);
      if (files.length === 0) return;
      keepDrag(drop);
      if (isAccepting) files.forEach(onFile);
    },
  };
  return { isOver, handlers };
}
