import { eventList } from "@client/core/loop/event-list";
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { offsetAtPoint } from "@client/richtext/text-offsets";
import { keepDrag, staysInside } from "@client/ui/lists/drags";
import { isUuid } from "@model/data";
import { type DragEvent, useState } from "react";
import type { AtParagraph } from "../places";
import { uploadEvent } from "./ImageParagraph";

export const STASH_DRAG_TYPE = "kst-stash";

/** What hovers over a paragraph; a citation with the place in the text where it would land. */
type Hovering = { readonly kind: ":beat" | ":stash" | ":file" | ":citation"; readonly offset?: number };

function kindOf(types: readonly string[], isDocument: boolean): Hovering["kind"] | undefined {
  if (types.includes("kst-kind") || types.includes("kst-nav-beat")) return ":beat";
  if (types.includes(STASH_DRAG_TYPE)) return ":stash";
  if (types.includes("Files")) return ":file";
  return isDocument && types.includes("kst-citation") ? ":citation" : undefined;
}

/** Lets a paragraph take beats, stash items, pictures and citations. */
export function useParagraphDrops({ id, orderPath }: AtParagraph, isDocument: boolean) {
  const { dispatch } = useApp();
  const [hovering, setHovering] = useState<Hovering>();
  const over = (drag: DragEvent) => {
    const { types, items } = drag.dataTransfer;
    const kind = kindOf(types, isDocument);
    // A picture from a web page comes behind its address.
    const file = [...items].find((item) => item.kind === "file");
    // Other files are scripts to import, which the window takes.
    if (!kind || (kind === ":file" && !file?.type.startsWith("image/"))) return;
    keepDrag(drag);
    if (types.includes("kst-nav-beat") || types.includes("kst-beat-marker"))
      drag.dataTransfer.dropEffect = "link";
    const offset = kind === ":citation" ? offsetAtPoint(drag.clientX, drag.clientY, id) : undefined;
    if (kind !== hovering?.kind || offset !== hovering.offset) setHovering({ kind, offset });
  };
  const drop = (drag: DragEvent) => {
    if (!hovering) return;
    keepDrag(drag);
    setHovering(undefined);
    const data = drag.dataTransfer;
    const [file] = data.files;
    const stashId = data.getData(STASH_DRAG_TYPE);
    const isFromOutline = data.types.includes("kst-nav-beat");
    const dropped = eventList(
      isDocument &&
        data.getData("kst-citation") !== "" &&
        event(":citations/drop", { "paragraph-id": id, offset: hovering.offset }),
      file && uploadEvent(orderPath, id, file),
      file && event(":image/others-left-out", { files: [...data.files] }),
      isUuid(stashId) &&
        event(":stash/return", { "stash-id": stashId, "order-path": orderPath, "after-paragraph-id": id }),
      (isFromOutline || data.getData("kst-kind") === "beat") &&
        event(":beats/drop-on-paragraph", { "paragraph-id": id, "nav-beat?": isFromOutline }),
    );
    for (const each of dropped) dispatch(each);
  };
  const handlers = {
    onDragEnter: over,
    onDragOver: over,
    onDragLeave: (drag: DragEvent) => staysInside(drag) || setHovering(undefined),
    onDragEnd: () => setHovering(undefined),
    onDrop: drop,
  };
  return { hovering, handlers };
}
