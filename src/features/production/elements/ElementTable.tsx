import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { usePlaceName } from "@client/ui/kept-places";
import { staysInside } from "@client/ui/lists/drags";
import { classes } from "@client/ui/styles/colors";
import type { TaggingSort } from "@model/production/breakdown";
import { taggingTitle } from "@model/production/taggings";
import { tagName } from "@model/production/tags";
import type { Tagging } from "@model/production/types";
import { type DragEvent, type KeyboardEvent, useState } from "react";
import { useScenesText } from "../breakdown/TaggingDialogs";
import { WindowedTable } from "../parts/WindowedTable";
import type { ElementsView } from "./state";

const [DRAG_TYPE, DRAG_KIND] = ["kst-kind", "breakdown-tagging"];

/** Makes an element take the rows that are dragged out of the table. */
export function useTaggingDrop(isAccepting: boolean, onDrop: () => void) {
  const [isOver, setIsOver] = useState(false);
  const handlers = {
    onDragOver(drag: DragEvent) {
      if (!isAccepting || !drag.dataTransfer.types.includes(DRAG_TYPE)) return;
      drag.preventDefault();
      drag.dataTransfer.dropEffect = "move";
      setIsOver(true);
    },
    onDragLeave: (drag: DragEvent) => staysInside(drag) || setIsOver(false),
    onDrop(drop: DragEvent) {
      setIsOver(false);
      if (!isAccepting || drop.dataTransfer.getData(DRAG_TYPE) !== DRAG_KIND) return;
      drop.preventDefault();
      drop.stopPropagation();
      onDrop();
    },
  };
  return { isOver, handlers };
}

function SortableHeader({
  label,
  column,
  sort,
}: {
  readonly label: string;
  readonly column: TaggingSort["column"];
  readonly sort: TaggingSort;
}) {
  const { dispatch } = useApp();
  const isAscending = sort.direction === ":asc";
  return (
    <th
      aria-sort={sort.column !== column ? undefined : isAscending ? "ascending" : "descending"}
      className={column === ":name" ? "element-name-head" : undefined}
    >
      <button
        type="button"
        className="production-row"
        onClick={() => dispatch(event(":breakdown-taggings/set-sort", { column }))}
      >
        {label}
        {sort.column === column && <Icon icon={isAscending ? ":arrow/up" : ":arrow/down"} size={10} />}
      </button>
    </th>
  );
}

const rowId = (id: string) => `element-${id}`;

function ElementRow({
  tagging,
  index,
  view,
}: {
  readonly tagging: Tagging;
  readonly index: number;
  readonly view: ElementsView;
}) {
  const { dispatch, text } = useApp();
  const own = { "tagging-id": tagging.id };
  const isSelected = view.selected.includes(tagging.id);
  const { isOver, handlers } = useTaggingDrop(!isSelected, () =>
    dispatch(event(":breakdown-taggings/drop-on-tagging", own)),
  );
  const scenes = useScenesText()(tagging.id);
  const open = event(":breakdown-taggings/set-active-tagging", own);
  return (
    <tr
      id={rowId(tagging.id)}
      aria-rowindex={index + 2}
      aria-selected={isSelected}
      className={classes(isOver && "is-drop-target", view.focusId === tagging.id && "is-focused")}
      draggable={Boolean(useQuery(":write-access?")) && (isSelected || view.selected.length <= 1)}
      onClick={(click) =>
        dispatch(
          event(":breakdown-taggings/select-tagging", {
            ...own,
            "shift?": click.shiftKey,
            "mod?": click.metaKey || click.ctrlKey,
          }),
        )
      }
      onDoubleClick={() => dispatch(open)}
      onDragStart={(drag) => {
        if (!isSelected) dispatch(event(":breakdown-taggings/select-tagging", own));
        drag.dataTransfer.setData(DRAG_TYPE, DRAG_KIND);
      }}
      {...handlers}
    >
      <td>
        <div className="production-row">
          <span className="clamped element-name" title={taggingTitle(tagging)}>
            {taggingTitle(tagging)}
          </span>
          <IconButton
            icon=":arrow/expand"
            size={14}
            small
            className="on-hover"
            aria-label={text("open", "Open")}
            onClick={open}
          />
        </div>
      </td>
      <td title={scenes}>
        <span className="clamped">{scenes}</span>
      </td>
    </tr>
  );
}

export function ElementTable({ view }: { readonly view: ElementsView }) {
  const { dispatch, text } = useApp();
  const { rows, focusId, sort } = view;
  const at = rows.findIndex(({ id }) => id === focusId);
  const keyDown = (pressed: KeyboardEvent) => {
    if (pressed.target !== pressed.currentTarget) return;
    const next =
      rows[{ ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: rows.length - 1 }[pressed.key] ?? -1];
    if (next)
      dispatch(
        event(":breakdown-taggings/select-tagging", { "tagging-id": next.id, "shift?": pressed.shiftKey }),
      );
    else if (pressed.key === "Enter" && focusId)
      dispatch(event(":breakdown-taggings/set-active-tagging", { "tagging-id": focusId }));
    else return;
    pressed.preventDefault();
  };
  return (
    <WindowedTable
      role="grid"
      tabIndex={0}
      className="is-clickable"
      aria-label={tagName(text, view.tag)}
      aria-multiselectable
      aria-activedescendant={focusId && rowId(focusId)}
      onKeyDown={keyDown}
      rows={rows}
      rowHeight={44}
      shownIndex={at}
      placeName={usePlaceName(`elements ${view.tag?.id}`)}
      head={
        <thead>
          <tr>
            <SortableHeader label={text("name", "Name")} column=":name" sort={sort} />
            <SortableHeader
              label={text("breakdown/scene-numbers", "Scene Numbers [Unassigned Scenes]")}
              column=":scene-ids"
              sort={sort}
            />
          </tr>
        </thead>
      }
      rowView={(tagging, index) => (
        <ElementRow key={tagging.id} tagging={tagging} index={index} view={view} />
      )}
    />
  );
}
