import type { CallSheetData } from "@model/call-sheets/data";
import type { SheetNode, Tree } from "@model/call-sheets/tree";
import type { Day, IsoDate } from "@model/schedule/types";
import { createContext, type ReactNode, useContext } from "react";
import { useEditor } from "../queries";

/** What every element reads. A template that is shown by itself has neither day nor data. */
export type Sheet = {
  readonly day?: Day | undefined;
  readonly data?: CallSheetData | undefined;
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

/** The view is drawn again only when this part of the tree is another value. */
export function useTree<Part>(partOf: (tree: Tree | undefined) => Part): Part {
  const { printedTree } = useSheet();
  return useEditor((editor) => partOf(printedTree ?? editor?.layout?.tree));
}
