import { getIn, hashValue, type Keyword } from "@model/data";
import type { CSSProperties, ReactNode } from "react";

export type Column<Data = unknown> = {
  readonly "column-header": string | ((data: Data) => string);
  readonly unit?: (data: Data) => string | null | undefined;
  /** The key of the children at each level, from the top down to this column. */
  readonly path?: readonly Keyword[];
  /** Whose rows fill the column; else the length of the path says it. */
  readonly level?: number;
  /** Gets an item of the column's level. */
  readonly "data-fn": (item: never) => ReactNode;
  readonly "data-cell-classes"?: string;
  readonly "data-cell-style"?: CSSProperties;
  readonly "header-cell-classes"?: string;
  readonly "header-cell-style"?: CSSProperties;
};

/** How a tree of items becomes a table. */
export type TableSpec<Data = unknown> = {
  readonly "columns-descriptor": readonly Column<Data>[];
  /** An item shares its row with its first descendants. */
  readonly "compact-rows?"?: boolean;
  /** Headers are plain text. */
  readonly "csv?"?: boolean;
  readonly "row-classes"?: string;
  readonly "row-style"?: CSSProperties;
};

type TreeRow = { readonly data: unknown; readonly level: number };
/** Equal rows have equal keys. */
export type TableRow = { readonly key: string; readonly cells: readonly ReactNode[] };

const isEmpty = (cell: ReactNode) => cell === undefined || cell === null || cell === "";

/** For each level that a column names, the keys under which its items keep their children. */
function dataTableLevelKeys<Data>(spec: TableSpec<Data>): readonly (readonly Keyword[])[] {
  const levels: Keyword[][] = [];
  for (const { path = [] } of spec["columns-descriptor"]) {
    path.forEach((key, level) => {
      levels[level] = [...(levels[level] ?? []), key];
    });
  }
  return levels;
}

function childrenOf(item: unknown, keys: readonly Keyword[] = [":children"]): readonly unknown[] {
  for (const key of keys) {
    // Safe: a path names collections.
    const children = [...((getIn(item, [key]) ?? []) as Iterable<unknown>)];
    if (children.length > 0) return children;
  }
  return [];
}

const dataTableRowCells = <Data,>(spec: TableSpec<Data>, row: TreeRow): TableRow => ({
  key: String(hashValue(row)),
  cells: spec["columns-descriptor"].map((column) =>
    // Safe: the column was written for the items of its level.
    (column.level ?? column.path?.length ?? 0) === row.level ? column["data-fn"](row.data as never) : null,
  ),
});

/** A row for each item, followed by those of its descendants. */
export function dataTableRows<Data>(spec: TableSpec<Data>, items: readonly unknown[]): readonly TableRow[] {
  const levelKeys = dataTableLevelKeys(spec);
  const rows: TableRow[] = [];
  let previousLevel = 0;
  const visit = (data: unknown, level: number) => {
    const row = dataTableRowCells(spec, { data, level });
    const above = spec["compact-rows?"] && level > previousLevel ? rows.pop() : undefined;
    rows.push(
      above
        ? {
            key: above.key + row.key,
            cells: above.cells.map((cell, column) => (isEmpty(cell) ? row.cells[column] : cell)),
          }
        : row,
    );
    previousLevel = level;
    for (const child of childrenOf(data, levelKeys[level])) visit(child, level + 1);
  };
  for (const item of items) visit(item, 0);
  return rows;
}

export const dataTableHeaders = <Data,>(
  spec: TableSpec<Data>,
  data: Data,
  translate: (header: string) => string = (header) => header,
): readonly ReactNode[] =>
  spec["columns-descriptor"].map(({ "column-header": named, unit: unitOf }) => {
    const header = translate(typeof named === "function" ? named(data) : named);
    const unit = unitOf?.(data);
    if (!unit) return header;
    if (spec["csv?"]) return `${header} (${unit})`;
    return (
      <span key={header}>
        {header}
        <small> ({unit})</small>
      </span>
    );
  });

const DataTableRow = <Data,>({ spec, row }: { readonly spec: TableSpec<Data>; readonly row: TableRow }) => (
  <tr className={spec["row-classes"]} style={spec["row-style"]}>
    {spec["columns-descriptor"].map((column, position) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by its position
      <td key={position} className={column["data-cell-classes"]} style={column["data-cell-style"]}>
        {row.cells[position]}
      </td>
    ))}
  </tr>
);

type DataTableProps<Data> = {
  readonly spec: TableSpec<Data>;
  /** What headers and units are made from. */
  readonly data: Data;
  readonly items: readonly unknown[];
  readonly translate?: (header: string) => string;
};

export function DataTable<Data>({ spec, data, items, translate }: DataTableProps<Data>) {
  const headers = dataTableHeaders(spec, data, translate);
  return (
    <table className="data-table">
      <thead>
        <tr>
          {spec["columns-descriptor"].map((column, position) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by its position
            <th key={position} className={column["header-cell-classes"]} style={column["header-cell-style"]}>
              {headers[position]}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {dataTableRows(spec, items).map((row, position) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two rows may be equal
          <DataTableRow key={`${position} ${row.key}`} spec={spec} row={row} />
        ))}
      </tbody>
    </table>
  );
}
