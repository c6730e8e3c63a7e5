import { useApp, useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { Sheet } from "@model/schedule/types";
import { memo } from "react";
import { menuOnClick, selectOnClick } from "../board/gestures";
import { sheetMenu } from "../board/row-menus";
import { SceneCells } from "../board/SceneCells";
import { slugStyle, useItem, useScene } from "../views/use-item";
import type { Column } from "../views/view-queries";
import { HeaderCell, Table } from "./Table";
import { useRow } from "./use-row";

type RowProps = {
  readonly columns: readonly Column[];
  /** One of its strips on the shown board is. */
  readonly isOmitted: boolean;
};

function KnownSheetRow({ sheet, columns, isOmitted }: RowProps & { readonly sheet: Sheet }) {
  const app = useApp();
  const row = useRow(sheet.id, columns);
  const scene = useScene(sheet);
  const view = useQuery(":schedule/view", ":sheet");
  return (
    <tr
      {...row.attributes}
      className={classes("strip-row", row.className, isOmitted && "is-omitted")}
      style={row.isInspected ? undefined : slugStyle(view, scene.values)}
      onClick={selectOnClick(app, sheet.id, false)}
      onContextMenu={menuOnClick(app, () => sheetMenu(app, sheet.id))}
    >
      <SceneCells
        id={sheet.id}
        scene={scene}
        columns={columns}
        row={row}
        showsLocation={view["show-set-location?"]}
      />
    </tr>
  );
}

const SheetRow = memo(function SheetRow({ id, ...props }: RowProps & { readonly id: ParagraphId }) {
  const sheet = useItem(id, ":schedule/sheet");
  return sheet ? <KnownSheetRow sheet={sheet} {...props} /> : null;
});

export function SheetTable() {
  const { text } = useApp();
  const columns = useQuery(":schedule/columns", ":sheet");
  const board = lookup(useQuery(":schedule/analysis")?.boards, useQuery(":schedule/board-id") ?? "");
  return (
    <Table
      label={text("schedule/sheets", "Sheets")}
      columns={columns}
      ids={useQuery(":schedule/sheet-rows")}
      rowsOf={(id) => (
        <SheetRow id={id} columns={columns} isOmitted={board?.["omitted-sheet-ids"].includes(id) ?? false} />
      )}
      header={
        <tr>
          {columns.map((column) => (
            <HeaderCell key={column.key} kind=":sheet" column={column} />
          ))}
        </tr>
      }
    />
  );
}
