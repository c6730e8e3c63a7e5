import type { CallSheetData } from "@model/call-sheets/data";
import { customizedItemIds } from "@model/call-sheets/palette";
import type { SheetNode, Tree } from "@model/call-sheets/tree";
import { type Dict, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { Day, IsoDate } from "@model/schedule/types";
import { createContext, type ReactNode, useContext } from "react";
import { useEditor } from "../queries";

/** What every element reads. A template that is shown by itself has neither day nor data. */
export type Sheet = {
  readonly day?: Day | undefined;
  readonly data?: CallSheetData | undefined;
  /** For rows that were customized on another version of the schedule. */
  readonly "present-ids"?: Dict<ParagraphId, ParagraphId> | undefined;
  readonly date?: IsoDate | null | undefined;
  readonly projectName: string;
  readonly isEditable: boolean;
  /** On paper; else the tree is the editor's. */
  readonly printedTree?: Tree;
};

export type ElementProps = {
  readonly node: SheetNode;
  /** Draws one of its children. */
  readonly child: (id: string) => ReactNode;
};

export const SheetContext = createContext<Sheet>({ projectName: "", isEditable: false });

export const useSheet = (): Sheet => useContext(SheetContext);

/** Under which the day's data have the item of a row. */
export const presentId = (sheet: Sheet, id: ParagraphId): ParagraphId =>
  lookup(sheet["present-ids"], id) ?? id;

/** Of the rows of a table that have nodes. */
export function useCustomizedIds(tableId: string): readonly ParagraphId[] {
  const sheet = useSheet();
  const ids = useTree((tree) => customizedItemIds(tree, tableId).join(" "));
  return ids ? ids.split(" ").map((id) => presentId(sheet, id)) : [];
}

/** The view is drawn again only when this part of the tree is another value. */
export function useTree<Part>(partOf: (tree: Tree | undefined) => Part): Part {
  const { printedTree } = useSheet();
  return useEditor((editor) => partOf(printedTree ?? editor?.layout?.tree));
}
