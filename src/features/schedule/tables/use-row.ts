import { useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { use } from "react";
import type { RowFlags } from "../board/drag-events";
import { useMayWrite } from "../views/use-item";
import { IsPrint } from "./Table";

const onPaper: RowFlags = {
  isInspected: false,
  column: null,
  isSelected: false,
  isDragged: false,
  drop: null,
};

export type RowState = RowFlags & {
  readonly isPrint: boolean;
  /** Its cells may be editors. */
  readonly isLive: boolean;
  readonly className: string | undefined;
};

export function useRow(id: ParagraphId): RowState {
  const isPrint = use(IsPrint);
  const onScreen = useQuery(":schedule/row-flags", id);
  const flags = isPrint ? onPaper : onScreen;
  const className = classes(
    flags.isInspected && "is-inspected",
    flags.isSelected && "is-selected",
    flags.isDragged && "is-dragged",
    flags.drop === "after" && "is-drop-target",
  );
  return { ...flags, isPrint, className, isLive: useMayWrite() && flags.isInspected };
}
