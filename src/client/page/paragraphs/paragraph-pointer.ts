import { useApp, useQuery } from "@client/core/views/view";
import { isMainPress, pressOnParagraph } from "@client/selection/pointer";
import type { MouseEvent } from "react";
import type { AtParagraph } from "../places";

/** Makes a paragraph, with the space above and beside it, take part in selections. */
export function useParagraphPointer({ id, orderPath }: AtParagraph) {
  const { dispatch } = useApp();
  const selected = useQuery(":selected?", id);
  const { isNarrow, isTouch } = useQuery(":page/surface");
  const clickSelects = Boolean(useQuery(":selection/click-selects?")) && (isNarrow || isTouch);
  const reachesEnd = typeof selected === "object" ? selected.direction === ":up" : selected;
  return {
    "data-break-selected": reachesEnd || undefined,
    // Before the editor, which leaves a press alone that is dealt with.
    onMouseDownCapture({ nativeEvent: press, currentTarget }: MouseEvent) {
      // React brings presses on menus here as well.
      if (!(press.target instanceof Node) || !currentTarget.contains(press.target)) return;
      // The context menu must not take the keyboard from the selection.
      if (selected && !isMainPress(press)) press.preventDefault();
      pressOnParagraph(dispatch, press, {
        id,
        path: orderPath,
        extendsSelection: press.shiftKey || clickSelects,
      });
    },
  };
}
