import { type Dict, dict, lookup } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { placeOfRow, scheduleResources, stripById } from "@model/schedule/document";
import { keyPath } from "@model/schedule/operations/basics";
import { stripOnBoard } from "@model/schedule/operations/versions";
import { idsMeaning } from "@model/schedule/resources";
import type { CallSheetData } from "./data";
import type { TableKind } from "./tree";

export type TableColumn = {
  readonly name: string;
  readonly header: string;
  readonly width?: string;
  /** What is typed goes into the schedule (`cellPlace`). */
  readonly "editable?"?: boolean;
  readonly "centered?"?: boolean;
  readonly "strong?"?: boolean;
};

export type TableRowData = { readonly [column: string]: unknown };

type TableConfig = {
  readonly columns: readonly TableColumn[];
  readonly rows: "talent" | "crew" | "shoot-schedule" | "advance-schedule" | "background";
};

const centered = { "centered?": true };
const strong = { "centered?": true, "strong?": true };
const time = { width: "10%", "editable?": true, ...centered };

const sceneColumns: readonly TableColumn[] = [
  { name: "scene", header: "#", width: "4ch", ...strong },
  { name: "time", header: "Time", ...strong },
  { name: "location", header: "Location" },
  { name: "cast", header: "Cast", width: "10%", ...centered },
  { name: "notes", header: "Synopsis", width: "50%", "editable?": true },
];

export const callSheetTableConfig: Readonly<Record<TableKind, TableConfig>> = {
  schedule: { columns: sceneColumns, rows: "shoot-schedule" },
  "advance-schedule": { columns: sceneColumns, rows: "advance-schedule" },
  talents: {
    rows: "talent",
    columns: [
      { name: "int-id", header: "#", width: "4ch", ...strong },
      { name: "name", header: "Name" },
      // A role is one long word more often than a name, and always there.
      { name: "role", header: "Role", width: "14.5%" },
      { name: "status", header: "Status", width: "5%", ...centered },
      { name: "pickup-at", header: "PU", ...time },
      { name: "hmw-at", header: "H/M/W", ...time },
      { name: "blk-rhs-at", header: "BLK/RHS", ...time },
      { name: "call-at", header: "Call", ...time, ...strong },
      { name: "remarks", header: "Remarks", width: "26%", "editable?": true },
    ],
  },
  crew: {
    rows: "crew",
    columns: [
      { name: "department", header: "Department" },
      { name: "role", header: "Role" },
      { name: "name", header: "Name" },
      { name: "call-at", header: "Call", "editable?": true, ...strong },
    ],
  },
  background: {
    rows: "background",
    columns: [
      { name: "category", header: "Category" },
      { name: "qty", header: "Qty", ...centered },
      { name: "arrive-at", header: "Arrive", ...centered },
      { name: "ready-at", header: "Rdy @", ...strong },
    ],
  },
};

export const tableKinds = Object.keys(callSheetTableConfig);

export const tableRowIds = (data: CallSheetData | undefined, kind: TableKind): readonly ParagraphId[] =>
  data?.[`${callSheetTableConfig[kind].rows}-order`] ?? [];

/** Nothing for an item that isn't on this day. */
export const tableRow = (
  data: CallSheetData | undefined,
  kind: TableKind,
  id: ParagraphId,
): TableRowData | undefined => lookup<ParagraphId, TableRowData>(data?.[callSheetTableConfig[kind].rows], id);

/**
 * By what the day's data know the rows that were customized on another version of the schedule, or before two resources
 * were merged. Those that kept their ids are left out.
 */
export function presentRowIds(
  state: HoldsDocument,
  dayId: ParagraphId | undefined,
  rowIds: readonly ParagraphId[],
): Dict<ParagraphId, ParagraphId> {
  const boardId = placeOfRow(state, dayId)?.board.id;
  const resources = scheduleResources(state);
  const presentId = (id: ParagraphId) =>
    boardId && stripById(state, id)
      ? stripOnBoard(state, boardId, id)
      : resources.find((each) => idsMeaning(state, each).includes(id))?.id;
  return dict(
    rowIds.flatMap((id): (readonly [ParagraphId, ParagraphId])[] => {
      const present = presentId(id);
      return present && present !== id ? [[id, present]] : [];
    }),
  );
}

/** Where the schedule keeps the text of an editable cell: on the row's strip, and of cast and crew on the day. */
export const cellPlace = (
  kind: TableKind,
  rowId: ParagraphId,
  column: string,
  dayId: ParagraphId,
): { readonly "item-id": ParagraphId; readonly field: Field } =>
  kind === "talents" || kind === "crew"
    ? { "item-id": dayId, field: keyPath(":cast-calls", rowId, `:${column}`) }
    : { "item-id": rowId, field: keyPath(`:${column}`, ":t") };
