import { useKeptPlace } from "@client/ui/kept-places";
import { classes } from "@client/ui/styles/colors";
import { type ComponentProps, type ReactNode, useLayoutEffect, useRef, useState } from "react";

type Props<Row> = Omit<ComponentProps<"table">, "children"> & {
  /** Columns and head. */
  readonly head: ReactNode;
  readonly rows: readonly Row[];
  /** In pixels; every row has it. */
  readonly rowHeight: number;
  readonly rowView: (row: Row, index: number) => ReactNode;
  /** The position of a row to keep in view. */
  readonly shownIndex?: number;
  /** A table that is made anew under the same name begins where it was left (`usePlaceName`). */
  readonly placeName: string;
};

const SPARE_ROWS = 10;

/** A scrolling table that draws only the rows in view, under a head that stays. */
export function WindowedTable<Row>({
  head,
  rows,
  rowHeight,
  rowView,
  shownIndex = -1,
  placeName,
  className,
  ...table
}: Props<Row>) {
  const scroller = useRef<HTMLDivElement>(null);
  const [topRow, setTopRow] = useState(0);
  const place = useKeptPlace(placeName);
  useLayoutEffect(() => place(scroller.current), [place]);
  useLayoutEffect(() => {
    const view = scroller.current;
    if (!view || shownIndex < 0) return;
    const top = shownIndex * rowHeight;
    view.scrollTop = Math.min(top, Math.max(view.scrollTop, top + 2 * rowHeight - view.clientHeight));
  }, [shownIndex, rowHeight]);
  const count = Math.ceil(window.innerHeight / rowHeight) + 2 * SPARE_ROWS;
  // An even first row, so that stripes stay on their rows.
  const first = Math.max(0, Math.min(topRow - SPARE_ROWS, rows.length - count + 2)) & ~1;
  const shown = rows.slice(first, first + count + 1);
  const space = (rowCount: number) => (
    <tbody aria-hidden style={{ display: "block", height: rowCount * rowHeight }} />
  );
  return (
    <div
      ref={scroller}
      className="windowed-table"
      onScroll={({ currentTarget }) => setTopRow(Math.floor(currentTarget.scrollTop / rowHeight))}
    >
      <table
        {...table}
        className={classes("production-table", className)}
        aria-rowcount={rows.length + 1}
        style={{ "--row-height": `${rowHeight}px` } as object}
      >
        {head}
        {space(first)}
        <tbody>{shown.map((row, index) => rowView(row, first + index))}</tbody>
        {space(rows.length - first - shown.length)}
      </table>
    </div>
  );
}
