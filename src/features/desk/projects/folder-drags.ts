import { event } from "@client/core/loop/events";
import type { FolderId, ScriptId } from "@client/core/records/script-records";
import type { App } from "@client/core/views/view";
import { dragCloneHandler } from "@client/ui/displays/small-views";
import type { DragEvent } from "react";

type Drag = DragEvent<HTMLElement>;

/** Under this type a drag on the desk tells what it carries. */
export const DRAG_KIND = "kst-kind";
const HIGHLIGHT = "is-drop-target";

function start(drag: Drag, kind: string, idType: string, id: string): void {
  drag.stopPropagation();
  drag.dataTransfer.effectAllowed = "move";
  drag.dataTransfer.setData(DRAG_KIND, kind);
  drag.dataTransfer.setData(idType, id);
  dragCloneHandler(".desk-row-name")(drag);
}

export const scriptDrag = (drag: Drag, id: ScriptId): void => start(drag, "script-folder", "script-id", id);
export const folderDrag = (drag: Drag, id: FolderId): void => start(drag, "folder", "folder-id", id);

/** Makes an element take the scripts and folders that are dropped on it; null is the project's root. */
export function folderDropHandlers(dispatch: App["dispatch"], target: FolderId | null) {
  // Files go on to the window, and the cards of the board have their columns.
  const onDragOver = (drag: Drag) => {
    if (!drag.dataTransfer.types.some((type) => type === "script-id" || type === "folder-id")) return;
    drag.preventDefault();
    drag.stopPropagation();
    drag.dataTransfer.dropEffect = "move";
    drag.currentTarget.classList.add(HIGHLIGHT);
  };
  const onDragLeave = (drag: Drag) => drag.currentTarget.classList.remove(HIGHLIGHT);
  const onDrop = (drop: Drag) => {
    onDragLeave(drop);
    const read = (type: string) => drop.dataTransfer.getData(type);
    const kind = read(DRAG_KIND);
    if (kind !== "script-folder" && kind !== "folder") return;
    drop.preventDefault();
    drop.stopPropagation();
    // Safe: the handlers look the ids up and do nothing for unknown ones.
    dispatch(
      kind === "folder"
        ? event(":folders/move", { "folder-id": read("folder-id") as FolderId, "parent-id": target })
        : event(":scripts/set-folder", { "script-id": read("script-id") as ScriptId, "folder-id": target }),
    );
  };
  return { onDragEnter: onDragOver, onDragOver, onDragLeave, onDrop };
}
