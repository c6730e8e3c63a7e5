import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { getIn } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { useState } from "react";
import { inboxCollapsedFlag } from "../state";
import { HeaderCell, Table } from "../tables/Table";
import { useResize } from "../tables/use-resize";
import { columnHeader } from "../views/table-texts";
import { useMayWrite } from "../views/use-item";
import type { Column } from "../views/view-queries";
import { dropProps, leaveProps } from "./gestures";
import { inboxEntries } from "./row-menus";
import { BoardRow } from "./rows";

const USUAL_HEIGHT = 256;

function SortHeader({ column }: { readonly column: Column }) {
  const { dispatch, text } = useApp();
  const sort = useQuery(":schedule/inbox-sort") ?? [];
  const rank = sort.findIndex(([key]) => key === column.key);
  return (
    <HeaderCell kind=":board" column={column}>
      <button
        type="button"
        className="sort-button"
        disabled={!useMayWrite()}
        onClick={() => dispatch(event(":schedule.views/sort-by-column", { column: column.key }))}
      >
        {columnHeader(text, column.header)}
        {rank >= 0 && <span>{`${rank + 1}${sort[rank]![1] === ":asc" ? "↑" : "↓"}`}</span>}
      </button>
    </HeaderCell>
  );
}

function InboxTable({ ids }: { readonly ids: readonly ParagraphId[] }) {
  const { text } = useApp();
  const columns = useQuery(":schedule/columns", ":board");
  if (ids.length === 0)
    return <p className="schedule-note i">{text("schedule/inbox-empty", "No unscheduled strips")}</p>;
  return (
    <Table
      label={text("schedule/unscheduled", "Unscheduled")}
      columns={columns}
      ids={ids}
      rowsOf={(id) => <BoardRow id={id} columns={columns} list=":inbox-order" />}
      header={
        <tr>
          {columns.map((column) => (
            <SortHeader key={column.key} column={column} />
          ))}
        </tr>
      }
    />
  );
}

type InboxProps = {
  readonly boardId: ParagraphId;
  /** It is the whole view, not a panel below one. */
  readonly isAlone?: boolean;
};

export function Inbox({ boardId, isAlone }: InboxProps) {
  const app = useApp();
  const { dispatch, text } = app;
  const ids = useQuery(":schedule/inbox-rows");
  const isCollapsed = useOpen(inboxCollapsedFlag) && !isAlone;
  const isOver = useQuery(":schedule/drag-over-inbox?");
  const stored = getIn(useQuery(":schedule/device-settings"), [":inbox-height"]);
  const height = typeof stored === "number" ? stored : USUAL_HEIGHT;
  const [liveHeight, setLiveHeight] = useState<number>();
  const handle = useResize({
    axis: "y",
    size: height,
    least: 96,
    most: window.innerHeight / 2,
    onLive: setLiveHeight,
    onEnd: (last) => dispatch(event(":schedule.views/resize-inbox-end", { height: last })),
  });
  const isPanel = !isAlone && !isCollapsed;
  const title = text("schedule/inbox-title", "Unscheduled Strips (%1)", [ids.length]);
  return (
    <>
      {isPanel && (
        <div
          {...handle}
          {...{ tabIndex: 0, "aria-label": text("schedule/inbox-height", "Height of the inbox") }}
          className="inbox-handle"
        />
      )}
      <section
        {...dropProps(app, { list: ":inbox-order", "append?": true })}
        {...leaveProps(app)}
        className={classes(
          "schedule-inbox",
          isAlone && "is-alone",
          isCollapsed && "is-collapsed",
          isOver && "is-over",
        )}
        style={isPanel ? { height: liveHeight ?? height } : undefined}
      >
        <header>
          {isAlone ? (
            <h2 className="inbox-title">{title}</h2>
          ) : (
            <button
              type="button"
              className="inbox-title"
              aria-expanded={!isCollapsed}
              onClick={() => dispatch(event(":ui/toggle", { flag: inboxCollapsedFlag }))}
            >
              {title}
              <Icon icon={isCollapsed ? ":caret/up" : ":caret/down"} size={12} />
            </button>
          )}
          {useMayWrite() && (
            <>
              <SecondaryButton small onClick={event(":schedule/create-strip", { "board-id": boardId })}>
                {text("schedule/create-strip", "Create Strip")}
              </SecondaryButton>
              {!isAlone && (
                <MenuButton
                  aria-label={text("schedule/inbox-actions", "Inbox actions")}
                  anchorCorner="top right"
                  menuCorner="bottom right"
                  items={inboxEntries(app)}
                />
              )}
            </>
          )}
        </header>
        {!isCollapsed && <InboxTable ids={ids} />}
      </section>
    </>
  );
}
