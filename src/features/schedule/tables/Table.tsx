// The frame of all tables. Each id is one group of rows, such as a strip with its travel and setup.
import { event } from "@client/core/loop/events";
import { type App, answerNow, useApp, useQuery } from "@client/core/views/view";
import { writesSign } from "@client/core/window/pressed-key";
import { usePlaceName } from "@client/ui/kept-places";
import { useListInPlace } from "@client/ui/lists/use-list-in-place";
import { classes } from "@client/ui/styles/colors";
import type { Keyword } from "@model/data";
import { columnSpec } from "@model/schedule/row-fields";
import type { ViewKind } from "@model/schedule/views/views";
import { defaultRangeExtractor, type Range } from "@tanstack/react-virtual";
import {
  type CSSProperties,
  createContext,
  type DragEvent,
  Fragment,
  type HTMLAttributes,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  use,
  useCallback,
  useEffect,
  useRef,
  useState,
} from "react";
import { isRowDrag, leaveProps } from "../board/gestures";
import { columnHeader } from "../views/table-texts";
import type { Column } from "../views/view-queries";
import { DaysInSight, useDaysInSight } from "./days-in-sight";
import { leaveCell, OPENED_BY_LETTER } from "./leave-cell";
import { useResize } from "./use-resize";

/** On paper a table has all its rows, and nothing in it is selected, pinned or edited. */
export const IsPrint = createContext(false);

type LiveWidth = { readonly key: Keyword; readonly width: number } | undefined;
const SetLiveWidth = createContext<(live: LiveWidth) => void>(() => {});

/** Of the row or cell that the arrows have come to, which the table tells of while it has the keyboard. */
export const CHOSEN_ID = "schedule-chosen";

export const pinStyle = (column: Column | undefined): CSSProperties | undefined =>
  column?.left === undefined ? undefined : { position: "sticky", left: column.left, zIndex: 1 };

type HeaderCellProps = { readonly kind: ViewKind; readonly column: Column; readonly children?: ReactNode };

export function HeaderCell({ kind, column, children }: HeaderCellProps) {
  const { dispatch, text } = useApp();
  const header = columnHeader(text, column.header);
  const setLive = use(SetLiveWidth);
  const { key } = column;
  const handle = useResize({
    axis: "x",
    size: column.width,
    least: 40,
    most: 800,
    onLive: (width) => setLive(width === undefined ? undefined : { key, width }),
    onEnd: (width) => dispatch(event(":schedule.views/resize-col-end", { kind, col: key, width })),
  });
  return (
    <th
      scope="col"
      title={header}
      style={pinStyle(column)}
      className={classes(column.left !== undefined && "is-pinned")}
    >
      {children ?? header}
      <span {...handle} aria-hidden className="column-handle" />
    </th>
  );
}

type TableProps = {
  readonly label: string;
  readonly columns: readonly Column[];
  /** Narrow columns after the others. With them every column keeps its width, and an empty one takes the rest. */
  readonly days?: { readonly count: number; readonly width: number };
  readonly header?: ReactNode;
  readonly ids: readonly string[];
  readonly rowsOf: (id: string) => ReactNode;
  readonly className?: string;
  /** Below the rows, on screen. */
  readonly footer?: ReactNode;
  /** For the element that scrolls. */
  readonly around?: HTMLAttributes<HTMLElement>;
};

type FrameProps = TableProps & {
  readonly children: ReactNode;
  /** On paper there are none. */
  readonly forKeys?: HTMLAttributes<HTMLElement>;
};

function Frame({ label, columns, days, header, className, children, forKeys }: FrameProps) {
  const isPrint = use(IsPrint);
  const [live, setLive] = useState<LiveWidth>();
  const widths = columns.map(({ key, width }) => (key === live?.key ? live.width : width));
  const total = widths.reduce((sum, width) => sum + width, days ? days.count * days.width : 0);
  const length = (width: number) => (isPrint && !days ? `${(100 * width) / total}%` : width);
  return (
    <SetLiveWidth value={setLive}>
      <table
        {...forKeys}
        aria-label={label}
        className={classes("schedule-table", className)}
        // Paper can't be scrolled: a column is at least as wide as its words.
        style={isPrint ? { tableLayout: days ? "fixed" : "auto" } : { minWidth: total }}
      >
        <colgroup>
          {columns.map(({ key }, k) => (
            <col
              key={key}
              style={days || k < columns.length - 1 ? { width: length(widths[k]!) } : undefined}
            />
          ))}
          {days && days.count > 0 && <col span={days.count} style={{ width: days.width }} />}
          {days && <col />}
        </colgroup>
        {header && <thead>{header}</thead>}
        {children}
      </table>
    </SetLiveWidth>
  );
}

const ROW_HEIGHT = 28;
const EDGE = 56;

function scrollNearEdges(drag: DragEvent): void {
  if (!isRowDrag(drag)) return;
  const { top, bottom } = drag.currentTarget.getBoundingClientRect();
  const depth = Math.max(0, drag.clientY - bottom + EDGE / 2) - Math.max(0, top + EDGE - drag.clientY);
  if (depth !== 0) drag.currentTarget.scrollBy({ top: depth });
}

const selectedRowIn = (table: Element) => table.querySelector<HTMLElement>(".is-inspected[data-row]");

/** Also one that needs Option on a Mac, as in "Łódź". */
const isLetter = ({ key, nativeEvent }: KeyboardEvent) =>
  [...key].length === 1 && key.trim() !== "" && writesSign(nativeEvent);

const widthOf = (columns: readonly Column[]): number => columns.reduce((sum, { width }) => sum + width, 0);

/** Scrolls a column into sight, beside those that are pinned. */
function showColumn(scroller: HTMLElement, columns: readonly Column[], index: number): void {
  const column = columns[index];
  if (!column || column.left !== undefined) return;
  const start = widthOf(columns.slice(0, index));
  const most = start - widthOf(columns.filter(({ left }) => left !== undefined));
  const least = Math.min(start + column.width - scroller.clientWidth, most);
  scroller.scrollLeft = Math.min(Math.max(scroller.scrollLeft, least), most);
}

function isEditable({ key }: Column): boolean {
  const spec = columnSpec(":strip", key);
  return Boolean(spec?.["edit-type"] && !spec["readonly?"]);
}

/** The field of the selected cell, if Tab is pressed in it. */
const fieldLeftByTab = ({ key, target }: KeyboardEvent): HTMLElement | undefined =>
  key === "Tab" && target instanceof HTMLInputElement && target.closest(`#${CHOSEN_ID}`) ? target : undefined;

/**
 * The keys of a table that has the focus itself: the arrows move the selection, Enter edits it, and what is typed
 * takes the place of its value. Tab leads from a cell that is edited to the next one that can be.
 */
function moveSelection(app: App, { ids, columns }: TableProps, key: KeyboardEvent<HTMLElement>): void {
  const left = fieldLeftByTab(key);
  if (key.target !== key.currentTarget && !left) return;
  const rows = ids.filter((id) => answerNow(app, ":schedule/item", id));
  const selection = answerNow(app, ":schedule/selection");
  const row = rows.indexOf(selection?.["row-id"] ?? "");
  const column = columns.findIndex((each) => each.key === selection?.col);
  const select = (toRow: number, toColumn: number) => {
    const id = rows[Math.min(Math.max(toRow, 0), rows.length - 1)];
    if (!id) return;
    app.dispatch(event(":schedule/select-row", { "row-id": id, column: columns[toColumn]?.key }));
    showColumn(key.currentTarget.parentElement!, columns, toColumn);
  };
  if (left) {
    const next = key.shiftKey
      ? columns.findLastIndex((each, k) => k < column && isEditable(each))
      : columns.findIndex((each, k) => k > column && isEditable(each));
    if (next < 0) return;
    key.preventDefault();
    leaveCell(left);
    select(row, next);
    return;
  }
  const edit = () => {
    const row = selectedRowIn(key.currentTarget);
    const field = row?.querySelector<HTMLElement>("input, [contenteditable=true]");
    field?.focus();
    return field;
  };
  // The letter itself goes to the field that has the focus by then, in which all is selected.
  if (isLetter(key)) {
    const field = edit();
    if (field?.isContentEditable) document.getSelection()?.selectAllChildren(field);
    else field?.setAttribute(OPENED_BY_LETTER, "");
    return;
  }
  const moves: Readonly<Record<string, () => void>> = {
    ArrowUp: () => select(row - 1, column),
    ArrowDown: () => select(row + 1, column),
    ArrowLeft: () => select(row, Math.max(column - 1, 0)),
    ArrowRight: () => select(row, Math.min(column + 1, columns.length - 1)),
    Home: () => select(0, column),
    End: () => select(rows.length, column),
    Enter: edit,
  };
  const move = moves[key.key];
  if (!move) return;
  key.preventDefault();
  move();
}

/** The menu key is pressed on the table, and means its selected row. */
function handOnMenu({ target, currentTarget, nativeEvent, button }: MouseEvent): void {
  const row = target === currentTarget && button !== 2 && selectedRowIn(currentTarget);
  if (!row) return;
  nativeEvent.preventDefault();
  const clientX = currentTarget.getBoundingClientRect().left + EDGE;
  const clientY = row.getBoundingClientRect().bottom;
  row.dispatchEvent(
    new window.MouseEvent("contextmenu", { bubbles: true, cancelable: true, clientX, clientY }),
  );
}

/** What was selected as a table was left, by the table's place. */
const leftSelections = new Map<string, unknown>();

function WindowedTable(props: TableProps) {
  const { ids, label, rowsOf } = props;
  const app = useApp();
  const scroller = useRef<HTMLDivElement>(null);
  const selectedId = useQuery(":schedule/inspected")?.id;
  const selection = useQuery(":schedule/selection");
  // Scrolled out of sight these two stay, or the drag would never end and what is typed would be cut short.
  const selected = ids.indexOf(selectedId ?? "");
  const dragged = ids.indexOf(useQuery(":schedule/dragged-id") ?? "");
  const placeName = usePlaceName(`${useQuery(":schedule/board-id")} ${label}`);
  const list = useListInPlace(placeName, {
    count: ids.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    getItemKey: useCallback((index: number) => ids[index]!, [ids]),
    rangeExtractor: useCallback(
      (range: Range) =>
        [...new Set([...defaultRangeExtractor(range), selected, dragged])]
          .filter((k) => k >= 0)
          .sort((a, b) => a - b),
      [selected, dragged],
    ),
    scrollPaddingEnd: scroller.current?.querySelector("thead")?.offsetHeight ?? 0,
    overscan: 6,
    useFlushSync: false,
  });
  const isMade = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a co-writer who moves the row must not scroll this table
  useEffect(() => {
    // Whoever comes back to the table is where they were. An undo or a comment may have selected another row since.
    const isKnown = !isMade.current && selection === leftSelections.get(placeName);
    isMade.current = true;
    if (selected >= 0 && !isKnown) list.scrollToIndex(selected);
  }, [selectedId, selection]);
  useEffect(() => () => void leftSelections.set(placeName, selection), [placeName, selection]);

  const lead = widthOf(props.columns);
  const daysInSight = useDaysInSight(scroller, lead, props.days?.width);
  const items = list.getVirtualItems();
  const gap = (height: number) =>
    height > 0 && (
      <tbody aria-hidden>
        <tr style={{ height }} />
      </tbody>
    );
  const forKeys: HTMLAttributes<HTMLElement> = {
    role: "grid",
    tabIndex: 0,
    "aria-activedescendant": selected < 0 ? undefined : CHOSEN_ID,
    onKeyDown: (key) => moveSelection(app, props, key),
    onContextMenu: handOnMenu,
  };
  return (
    <div
      {...props.around}
      {...leaveProps(app)}
      ref={scroller}
      className="schedule-scroller"
      onDragOverCapture={scrollNearEdges}
    >
      <DaysInSight value={daysInSight}>
        <Frame {...props} forKeys={forKeys}>
          {items.map(({ key, index, start }, k) => (
            <Fragment key={key}>
              {gap(start - (items[k - 1]?.end ?? 0))}
              <tbody ref={list.measureElement} data-index={index}>
                {rowsOf(ids[index]!)}
              </tbody>
            </Fragment>
          ))}
          {gap(list.getTotalSize() - (items.at(-1)?.end ?? 0))}
        </Frame>
      </DaysInSight>
      {props.footer}
    </div>
  );
}

export function Table(props: TableProps) {
  if (!use(IsPrint)) return <WindowedTable {...props} />;
  return (
    <Frame {...props}>
      <tbody>
        {props.ids.map((id) => (
          <Fragment key={id}>{props.rowsOf(id)}</Fragment>
        ))}
      </tbody>
    </Frame>
  );
}
