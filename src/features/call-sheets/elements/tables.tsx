import { event } from "@client/core/loop/events";
import { longDayText } from "@client/core/views/time-text";
import { useApp } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { dayOfText } from "@features/schedule/views/table-texts";
import { type BannerRow, withMinutes } from "@model/call-sheets/day-rows";
import {
  callSheetTableConfig,
  cellPlace,
  type TableColumn,
  type TableRowData,
  tableRow,
  tableRowIds,
} from "@model/call-sheets/tables";
import { lineage, nodeById, type SheetNode, type TableKind, typedText } from "@model/call-sheets/tree";
import { lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { calendarDateOf } from "@model/schedule/dates";
import { useEditor } from "../queries";
import { Block, Grip, NodeField, SheetField, useNodeAttributes } from "./parts";
import { type ElementProps, presentId, useCustomizedIds, useSheet, useTree } from "./sheet-context";

type RowProps = {
  readonly kind: TableKind;
  readonly itemId: ParagraphId;
  /** A generated row has none. */
  readonly node?: SheetNode;
};

type CellProps = RowProps & {
  readonly column: TableColumn;
  readonly row: TableRowData | undefined;
};

function CellField({ kind, column: { name, header, "editable?": isBound }, itemId, node, row }: CellProps) {
  const { dispatch, text } = useApp();
  const { day, isEditable } = useSheet();
  const label = text(`call-sheet.column/${header}`, header);
  const known = String(row?.[name] ?? "");
  if (isBound && row) {
    // A scene without notes of its own shows its synopsis, and crew without a call of their own that of all.
    const typed = String(row[`own-${name}`] ?? known);
    // A synopsis can be worked over, but a time is typed anew: the common one must not stay behind it.
    const isHint = isEditable && kind === "crew";
    return (
      <SheetField
        label={label}
        value={typed}
        fallback={typedText(node?.props.custom, name) || (isHint ? "" : known)}
        {...(isHint && { placeholder: known })}
        onType={
          day &&
          ((value) =>
            dispatch(
              event(":schedule.call-sheet/edit-schedule", {
                ...cellPlace(kind, itemId, name, day.id),
                value,
              }),
            ))
        }
      />
    );
  }
  if (node) return <NodeField node={node} name={name} label={label} fallback={known} />;
  const [place, address] = name === "location" ? known.split("\n\n") : [known];
  return (
    <>
      <SheetField value={place} />
      {address && <div className="sheet-muted">{address}</div>}
    </>
  );
}

function DataRow({ kind, itemId, node }: RowProps) {
  const { data } = useSheet();
  const attributes = useNodeAttributes(node);
  const { columns } = callSheetTableConfig[kind];
  const row = tableRow(data, kind, itemId);
  const hasLeft = data && !row;
  if (hasLeft && !columns.some(({ name }) => typedText(node?.props.custom, name))) return null;
  return (
    <tr {...attributes}>
      {columns.map((column, index) => (
        <td
          key={column.name}
          className={classes(column["centered?"] && "is-centered", column["strong?"] && "is-strong")}
        >
          <CellField kind={kind} column={column} itemId={itemId} node={node} row={row} />
          {node && index === 0 && <Grip />}
        </td>
      ))}
    </tr>
  );
}

// Reading a template has checked that tables and their rows have these.
const kindOf = (node: SheetNode) => node.props["data-key"]!;

/** Lunch, or the way to the next set. */
function BannerLine({ sets, synopsis, duration }: BannerRow) {
  const { text } = useApp();
  const words = sets ? text("call-sheet/move", "Move from %1 to %2", sets) : synopsis;
  return (
    <tr>
      <td colSpan={callSheetTableConfig.schedule.columns.length} className="is-centered is-strong">
        {withMinutes(words, duration)}
      </td>
    </tr>
  );
}

/** Lunch and moves stay in front of their scene, wherever its row goes. */
export function TableRow({ node }: ElementProps) {
  const sheet = useSheet();
  const kind = kindOf(node);
  const itemId = presentId(sheet, node.props["item-id"]!);
  const rows = kind === "schedule" ? (sheet.data?.schedule ?? []) : [];
  return (
    <>
      {rows.map(
        (row) =>
          row.type === ":banner" &&
          row["before-id"] === itemId && <BannerLine key={`${row.type} ${row.id}`} {...row} />,
      )}
      <DataRow kind={kind} itemId={itemId} node={node} />
    </>
  );
}

export const TableBody = ({ node, child }: ElementProps) => (
  <tbody data-node-id={node.id}>{node.nodes.map(child)}</tbody>
);

/** The day's rows that have no node come after those that have one. */
export function Table({ node, child }: ElementProps) {
  const { text } = useApp();
  const { data, printedTree } = useSheet();
  const kind = kindOf(node);
  const isCustomized = node.props.custom?.customized;
  const customizedIds = useCustomizedIds(node.id);
  const firstStrips = useEditor((editor) => editor?.["first-strips"]);
  const withNodes = isCustomized ? customizedIds : [];
  const title = text(`call-sheet.palette/${node.props.title}`, node.props.title ?? "");
  const next = kind === "advance-schedule" ? data?.["advance-schedule-title"] : undefined;
  const ownTitle = next?.date && [title, dayOfText(text, next), longDayText(calendarDateOf(next.date))];
  const ids = tableRowIds(data, kind);
  const all = kind === "schedule" ? (data?.schedule ?? []) : ids.map((id) => ({ type: ":row", id }) as const);
  const rows = all.filter(
    (row) => !withNodes.includes((row.type === ":banner" && row["before-id"]) || row.id),
  );
  if (printedTree && ids.length === 0 && withNodes.length === 0) return null;
  return (
    <Block node={node}>
      <NodeField
        node={node}
        name="title"
        className="sheet-title"
        placeholder={text("call-sheet/table", "Table")}
        fallback={ownTitle ? ownTitle.join(" - ") : title}
      />
      <table>
        <thead>
          <tr>
            {callSheetTableConfig[kind].columns.map(({ name, header, width }) => (
              <th key={name} scope="col" style={{ width }}>
                <span>{text(`call-sheet.column/${header}`, header)}</span>
              </th>
            ))}
          </tr>
        </thead>
        {isCustomized && node.nodes.map(child)}
        <tbody>
          {rows.map((row) =>
            row.type === ":banner" ? (
              <BannerLine key={`${row.type} ${row.id}`} {...row} />
            ) : (
              <DataRow key={lookup(firstStrips, row.id) ?? row.id} kind={kind} itemId={row.id} />
            ),
          )}
        </tbody>
      </table>
    </Block>
  );
}

export function CustomTableRow({ node }: ElementProps) {
  const { text } = useApp();
  const columnIds = useTree((tree) => lineage(tree, node.id)[2]?.props.custom?.["col-order"]);
  return (
    <tr {...useNodeAttributes(node)}>
      {columnIds?.map((id, index) => (
        <td key={id}>
          <NodeField node={node} name={id} label={text("call-sheet/column", "Column %1", [index + 1])} />
          {index === 0 && <Grip />}
        </td>
      ))}
    </tr>
  );
}

export function CustomTable({ node, child }: ElementProps) {
  const { text, dispatch } = useApp();
  const { printedTree } = useSheet();
  const {
    "hide-title?": hidesTitle,
    "hide-headers?": hidesHeaders,
    "col-order": columnIds,
    cols,
  } = node.props.custom ?? {};
  const bodyId = node.linked["custom-table-body"]!;
  const hasRows = useTree((tree) => Boolean(nodeById(tree, bodyId)?.nodes.length));
  return (
    <Block node={node}>
      {!hidesTitle && (
        <NodeField
          node={node}
          name="title"
          className="sheet-title"
          placeholder={text("call-sheet/table", "Table")}
        />
      )}
      {hidesTitle && hidesHeaders && !hasRows && !printedTree && (
        <span className="sheet-muted">{text("call-sheet/custom-table", "Custom Table")}</span>
      )}
      <table>
        {!hidesHeaders && (
          <thead>
            <tr>
              {columnIds?.map((key) => (
                <th key={key} scope="col">
                  <SheetField
                    value={cols?.[key]?.header?.t}
                    placeholder={text("call-sheet/header", "header")}
                    onType={(t) =>
                      dispatch(
                        event(":schedule.call-sheet/type", { "node-id": node.id, key, "header?": true, t }),
                      )
                    }
                  />
                </th>
              ))}
            </tr>
          </thead>
        )}
        {child(bodyId)}
      </table>
    </Block>
  );
}
