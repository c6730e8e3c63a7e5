import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { plainLabel } from "@model/schedule/document";
import { HeaderCell, Table } from "../tables/Table";
import { useItem, useMayWrite } from "../views/use-item";
import { dropProps, GROUP_GHOST_ID } from "./gestures";
import { BoardRow } from "./rows";

/** What the hand holds while a whole group is dragged. The browser takes its picture, so it lies out of sight. */
export function GroupGhost() {
  const group = useItem(useQuery(":schedule/hovered-group-id"), ":schedule/group");
  return group ? (
    <div id={GROUP_GHOST_ID} aria-hidden>
      {plainLabel(group)}
    </div>
  ) : null;
}

export function BoardTable() {
  const app = useApp();
  const columns = useQuery(":schedule/columns", ":board");
  const ids = useQuery(":schedule/board-rows", ":board");
  const mayWrite = useMayWrite();
  const last = ids.at(-1);
  return (
    <Table
      label={app.text("schedule/boards", "Board")}
      columns={columns}
      ids={ids}
      rowsOf={(id) => <BoardRow id={id} columns={columns} list=":board-order" />}
      header={
        <tr {...dropProps(app, null)}>
          {columns.map((column) => (
            <HeaderCell key={column.key} kind=":board" column={column} />
          ))}
        </tr>
      }
      around={dropProps(app, { list: ":board-order", "to-id": last, "append?": !last })}
      footer={
        mayWrite && (
          <div className="add-day">
            <IconButton
              icon=":phosphor/plus"
              size={14}
              small
              color=":strong-muted"
              hoverColor=":muted"
              caption={app.text("schedule/add-day-break", "Add day break")}
              onClick={event(":schedule/append-day", {})}
            />
          </div>
        )
      }
    />
  );
}
