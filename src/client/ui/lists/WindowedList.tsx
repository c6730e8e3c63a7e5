import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import {
  type ComponentType,
  type CSSProperties,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { classes } from "../styles/colors";
import { useListInPlace } from "./use-list-in-place";

type RowsProps = { readonly style: CSSProperties; readonly children: ReactNode };

type WindowedListProps<Item> = {
  readonly items: readonly Item[];
  readonly itemView: (index: number, item: Item) => ReactNode;
  /** Keeps a row's state and measured height when rows come before it; else its position does. */
  readonly itemKey?: ((item: Item) => string | number) | undefined;
  /** The height of a row that was never in view. */
  readonly estimatedHeight?: number | undefined;
  readonly header?: ReactNode;
  readonly footer?: ReactNode;
  /** Empty room in place of the header or the footer. */
  readonly paddingTop?: number | string | undefined;
  readonly paddingBottom?: number | string | undefined;
  readonly style?: CSSProperties | undefined;
  readonly className?: string | undefined;
  /** Rows that don't fill the list stand at its bottom. */
  readonly alignToBottom?: boolean | undefined;
  /** The element around the rows. */
  readonly listView?: ComponentType<RowsProps> | undefined;
  /** By it events scroll the list and learn whether it shows its end. */
  readonly refId?: string | undefined;
  /** A list that is made anew under the same name begins where it was left (`usePlaceName`). */
  readonly placeName?: string | undefined;
};

const END_SLACK = 4;

const orSpacer = (height: number | string | undefined, content: ReactNode) =>
  height === undefined ? content : <div className="o-0 pe-n" style={{ height }} />;

/** A scrolling list, as high as its parent, that draws only the rows in view. */
export function WindowedList<Item>(props: WindowedListProps<Item>) {
  const { estimatedHeight = 40, itemKey, items, listView: Rows = "div", refId, placeName } = props;
  const { dispatch } = useApp();
  const scroller = useRef<HTMLDivElement>(null);
  const header = useRef<HTMLDivElement>(null);
  const [headerHeight, setHeaderHeight] = useState(0);
  const list = useListInPlace(placeName, {
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => estimatedHeight,
    getItemKey: useCallback((index: number) => itemKey?.(items[index]!) ?? index, [itemKey, items]),
    scrollMargin: headerHeight,
    overscan: 8,
  });

  useLayoutEffect(() => {
    const element = header.current!;
    const sizes = new ResizeObserver(() => setHeaderHeight(element.offsetHeight));
    sizes.observe(element);
    return () => sizes.disconnect();
  }, []);

  useEffect(() => {
    if (refId === undefined) return;
    const scrollToIndex = (index: number, align?: "center") => list.scrollToIndex(index, { align });
    dispatch(event(":ui.virtuoso/set-ref", { id: refId, virtuoso: { scrollToIndex } }));
    return () => dispatch(event(":ui.virtuoso/set-ref", { id: refId, virtuoso: null }));
  }, [dispatch, list, refId]);

  const wasAtEnd = useRef<boolean>(undefined);
  const reportEnd = () => {
    const element = scroller.current;
    if (refId === undefined || !element) return;
    // A control in the last row may reach beyond it, so that a finger meets it.
    const end = element.lastElementChild!.getBoundingClientRect().bottom;
    const isAtEnd = end - element.getBoundingClientRect().bottom <= END_SLACK;
    if (isAtEnd !== wasAtEnd.current)
      dispatch(event(":ui.virtuoso/at-bottom", { id: refId, "at-bottom?": isAtEnd }));
    wasAtEnd.current = isAtEnd;
  };
  const rows = list.getVirtualItems();
  const height = list.getTotalSize();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end moves when the rows grow
  useEffect(reportEnd, [height, refId]);

  return (
    <div
      ref={scroller}
      className={classes("windowed-list", props.className)}
      style={props.style}
      onScroll={reportEnd}
    >
      <div ref={header} className={classes(props.alignToBottom && "mt-auto")}>
        {orSpacer(props.paddingTop, props.header)}
      </div>
      <Rows style={{ height, paddingTop: rows[0] ? rows[0].start - headerHeight : 0 }}>
        {rows.map(({ index, key }) => (
          <div key={key} ref={list.measureElement} data-index={index} style={{ display: "flow-root" }}>
            {props.itemView(index, items[index]!)}
          </div>
        ))}
      </Rows>
      {orSpacer(props.paddingBottom, props.footer)}
    </div>
  );
}
