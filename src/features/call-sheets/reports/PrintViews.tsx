import { type PrintViewProps, placePrintView } from "@features/export/print-view/print-views";
import { ROOT } from "@model/call-sheets/tree";
import { useMemo } from "react";
import { NodeView } from "../elements/NodeView";
import { SheetContext } from "../elements/sheet-context";
import { OnelinerPage } from "./Oneliner";
import type { CallSheetPrint } from "./print-events";

/** The sheet brings its side margins along; those above and below must come on every page. */
const PaperMargins = () => <style>{"@page { margin: 0.25in 0 }"}</style>;

function PrintedCallSheet({ data: print }: PrintViewProps<CallSheetPrint>) {
  const sheet = useMemo(() => {
    const { day, tree, "call-sheet-data": data, "present-ids": presentIds } = print;
    return {
      day,
      data,
      "present-ids": presentIds,
      date: data.info.date,
      projectName: data.project.name,
      printedTree: tree,
      isEditable: false,
    };
  }, [print]);
  return (
    <SheetContext value={sheet}>
      <PaperMargins />
      <NodeView id={ROOT} />
    </SheetContext>
  );
}

placePrintView(":call-sheet", PrintedCallSheet);

placePrintView(":oneliner", ({ data }) => (
  <>
    <PaperMargins />
    <OnelinerPage data={data["oneliner-data"]} createdAt={data["created-at"]} isPrinted />
  </>
));
