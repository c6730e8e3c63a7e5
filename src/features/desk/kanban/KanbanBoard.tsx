/*
 * Shows the scripts of the desk as columns, one for each status of the project plus one for the
 * rest. Dragging a card stores its script id in the app's state; a column that it passes over
 * makes itself the target there, and dropping it sends `:scripts/set-status`. The drag's own data
 * tells only what kind of thing is moving, so a column reacts only once the start of the drag has
 * stored the id.
 */
import { event } from "@client/core/loop/events";
import type { Script } from "@client/core/records/script-records";
import { answerNow, useApp, useQuery } from "@client/core/views/view";
import { staysInside } from "@client/ui/lists/drags";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { classes } from "@client/ui/styles/colors";
import { StatusDot } from "@features/statuses/StatusLabel";
import { roleAllows } from "@model/sharing/rights";
import { type Status, statusList, statusName } from "@model/statuses/statuses";
import { type DragEvent, use } from "react";
import { DRAG_KIND } from "../projects/folder-drags";
import { ScriptCard } from "../scripts/ScriptCard";
import { BoardScripts } from "./board-scripts";

/**
 * Compared by identity in `drop` and used as a map key, so this one object must be shared rather
 * than copied.
 */
const noStatus: Status = { status: ":no-status", label: [":status/none", "No status"], color: ":gray" };

const endDrag = event(":desk.kanban/drag-script-id", { "script-id": null });

/**
 * A card can be dragged only if the role may set a status and the script isn't archived.
 */
function KanbanCard({ script }: { readonly script: Script }) {
  const { dispatch } = useApp();
  const isDragged = useQuery(":desk.kanban/drag-script-id") === script.id;
  const start = (drag: DragEvent) => {
    drag.stopPropagation();
    drag.dataTransfer.effectAllowed = "move";
    drag.dataTransfer.setData(DRAG_KIND, "script");
    dispatch(event(":desk.kanban/drag-script-id", { "script-id": script.id ?? null }));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the card's status button does the same
    <div
      className={classes("kanban-card", isDragged && "is-dragged")}
      draggable={roleAllows(script.role, ":scripts/set-status") && !script["archived?"]}
      onDragStart={start}
      onDragEnd={() => dispatch(endDrag)}
    >
      <ScriptCard script={script} kanban />
    </div>
  );
}

const keyOf = (script: Script) => script.id ?? "";
const cardOf = (_: number, script: Script) => <KanbanCard script={script} />;

function KanbanColumn({ status, scripts }: { readonly status: Status; readonly scripts: readonly Script[] }) {
  const app = useApp();
  const isTarget = useQuery(":desk.kanban/drag-target-status") === status.status;
  const name = statusName(status, app.text);
  const aimAt = (isHere: boolean) =>
    app.dispatch(event(":desk.kanban/drag-target-status", { "status-key": isHere ? status.status : null }));
  // Files, folders and the cards of another window go on to what lies around the board.
  const draggedId = (drag: DragEvent) =>
    drag.dataTransfer.types.includes(DRAG_KIND) ? answerNow(app, ":desk.kanban/drag-script-id") : null;
  // Browsers allow a drop only where the drag event is cancelled, so the early return leaves a
  // foreign drag to the surroundings. Dragover keeps firing, so the target is set only when it
  // isn't this column already.
  const reach = (drag: DragEvent) => {
    if (!draggedId(drag)) return;
    drag.preventDefault();
    drag.stopPropagation();
    drag.dataTransfer.dropEffect = "move";
    if (!isTarget) aimAt(true);
  };
  const leave = (drag: DragEvent) => {
    // The next column has been entered by now.
    const isStillTarget = answerNow(app, ":desk.kanban/drag-target-status") === status.status;
    // Clearing the target regardless would wipe out the claim of the column just entered; moving
    // between parts of this column is no leaving either.
    if (isStillTarget && !staysInside(drag)) aimAt(false);
  };
  const drop = (drag: DragEvent) => {
    const id = draggedId(drag);
    // The value can be read only on drop; until then browsers reveal just the types, which is why
    // `draggedId` looks at those.
    if (!id || drag.dataTransfer.getData(DRAG_KIND) !== "script") return;
    drag.preventDefault();
    drag.stopPropagation();
    // The card leaves its column, and so never hears that its drag has ended.
    app.dispatch(endDrag);
    // The column for no status sends null, as its own key is not one of the project's statuses.
    const step = status === noStatus ? null : status.status;
    app.dispatch(event(":scripts/set-status", { "script-id": id, "status-id": step }));
  };
  return (
    <section
      className="kanban-column"
      aria-label={name}
      onDragEnter={reach}
      onDragOver={reach}
      onDragLeave={leave}
      onDrop={drop}
    >
      <header>
        <StatusDot color={status.color} />
        <h3 className="truncate">{name}</h3>
        <span className="strong-muted">{scripts.length}</span>
      </header>
      <div className="kanban-cards">
        <WindowedList items={scripts} itemKey={keyOf} itemView={cardOf} estimatedHeight={114} />
        {isTarget && <p className="kanban-overlay">{app.text("desk/sorted-by-date", "Sorted by date")}</p>}
      </div>
    </section>
  );
}

export function KanbanBoard() {
  const { scripts, listId } = use(BoardScripts);
  const statuses = statusList(
    useQuery(":statuses/of-project", useQuery(":desk/project")?.id ?? ""),
    ":script",
  );
  // Each column gets its list up front, so empty ones are drawn too, in order of insertion with
  // "No status" first. The statuses found in the loop are the same objects as these keys, which
  // `get` needs.
  const groups = new Map([noStatus, ...statuses].map((status) => [status, [] as Script[]]));
  for (const script of scripts) {
    // Its status may have been removed, or be one of the project that it came from.
    const status = statuses.find((each) => each.status === script["current-status"]?.step) ?? noStatus;
    groups.get(status)?.push(script);
  }
  return (
    <div id={listId} className="kanban">
      {Array.from(groups, ([status, group]) => (
        <KanbanColumn key={status.status} status={status} scripts={group} />
      ))}
    </div>
  );
}
