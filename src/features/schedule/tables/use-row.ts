import { useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { use } from "react";
import type { RowFlags } from "../board/drag-events";
import { useMayWrite } from "../views/use-item";
import type { Column } from "../views/view-queries";
import { CHOSEN_ID, IsPrint } from "./Table";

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
  readonly attributes: {
    readonly "data-row": ParagraphId;
    readonly id: string | undefined;
    readonly "aria-selected": boolean;
  };
};

/** With its columns, if they can be chosen singly. */
export function useRow(id: ParagraphId, columns: readonly Column[] = []): RowState {
  const isPrint = use(IsPrint);
  const onScreen = useQuery(":schedule/row-flags", id);
  const flags = isPrint ? onPaper : onScreen;
  const className = classes(
    flags.isInspected && "is-inspected",
    flags.isSelected && "is-selected",
    flags.isDragged && "is-dragged",
    flags.drop === "after" && "is-drop-target",
  );
  const hasChosenCell = columns.some(({ key }) => key === flags.column);
  const attributes = {
    "data-row": id,
    id: flags.isInspected && !hasChosenCell ? CHOSEN_ID : undefined,
    "aria-selected": flags.isInspected || flags.isSelected,
  };
  return { ...flags, isPrint, className, attributes, isLive: useMayWrite() && flags.isInspected };
}
