import { type Keyword, lookup } from "@model/data";
import { bannerRowColumns, dayRowColumns } from "../tables";

/** A cell of a day or banner. One without a field only fills a column. */
type RowCell = { readonly col?: Keyword; readonly "src-cols": readonly Keyword[] };

/**
 * A column without a field widens the cell to its left; the first such column opens the main cell. A cell that is
 * partly pinned keeps its pinned columns, so that it can stick.
 */
export function bannerRowCells(
  columns: readonly Keyword[],
  kind: ":day" | ":banner",
  pinned: readonly Keyword[] = [],
): readonly RowCell[] {
  const [fields, main] =
    kind === ":day" ? [dayRowColumns, ":label" as const] : [bannerRowColumns, ":content" as const];
  const cells: { col: Keyword; "src-cols": Keyword[] }[] = [];
  for (const column of columns) {
    const field = lookup(fields, column) ?? (cells.some(({ col }) => col === main) ? undefined : main);
    if (field) cells.push({ col: field, "src-cols": [column] });
    else cells.at(-1)?.["src-cols"].push(column);
  }
  return cells.flatMap((cell): readonly RowCell[] => {
    const sticking = cell["src-cols"].filter((column) => pinned.includes(column));
    if (sticking.length === 0) return [cell];
    const rest = cell["src-cols"].filter((column) => !pinned.includes(column));
    return [{ ...cell, "src-cols": sticking }, ...rest.map((column) => ({ "src-cols": [column] }))];
  });
}
