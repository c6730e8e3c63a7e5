import { entries, type Keyword, lookup } from "@model/data";
import { bannerRowColumns, bannerRowFields, dayRowColumns, dayRowFields } from "../row-fields";

/** A cell of a day or banner. One without a field only fills a column. */
type RowCell = { readonly col?: Keyword; readonly "src-cols": readonly Keyword[] };

const mainFieldOf = (kind: ":day" | ":banner"): Keyword =>
  // Safe: both tables have one, and it is no path.
  Array.from(entries(kind === ":day" ? dayRowFields : bannerRowFields)).find(
    ([, spec]) => spec["main-col?"],
  )![0] as Keyword;

/**
 * A column without a field widens the cell to its left; the first such column opens the main cell. A cell that is
 * partly pinned keeps its pinned columns, so that it can stick.
 */
export function bannerRowCells(
  columns: readonly Keyword[],
  kind: ":day" | ":banner",
  pinned: readonly Keyword[] = [],
): readonly RowCell[] {
  const fields = kind === ":day" ? dayRowColumns : bannerRowColumns;
  const main = mainFieldOf(kind);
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
