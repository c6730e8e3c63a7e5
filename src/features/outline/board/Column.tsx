import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { resting } from "@client/core/views/resting";
import { useApp, useQuery } from "@client/core/views/view";
import { CountBubble } from "@client/ui/displays/small-views";
import { Icon } from "@client/ui/icons/Icon";
import { useKeptPlace, usePlaceName } from "@client/ui/kept-places";
import { classes } from "@client/ui/styles/colors";
import { nameOf } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { pendingChange } from "@model/outline/cards";
import type { BoardColumn } from "@model/outline/season";
import type { DragEvent } from "react";
import { kindIcon, menuOpener } from "../beats/beat-menus";
import { BeatCard, useHeadingKind } from "../cards/BeatCard";
import { CardField } from "../cards/CardField";
import { cardElementId } from "../cards/card-events";
import { CardButton, DropGap, HiddenBeats, NoteButton, SuggestionButtons } from "../cards/card-parts";
import { NameInput } from "../cards/NameInput";
import { useFirstScreen } from "../cards/use-first-screen";
import { carry, dropZone, isOutlineDrag, KIND_TYPE } from "../drags";
import { nameFieldId } from "../edits";
import { MoveSlot } from "../season/move-controls";
import { columnName, columnPlaceholder } from "./column-name";

type Props = { readonly column: BoardColumn; readonly index: number };

/** In a document a column's first beat is its title, not one of its cards. */
function useIsBlock({ episode }: BoardColumn): boolean {
  const isDocument = useQuery(":plumetta?");
  const isSeason = useQuery(":drafts/bible?");
  return isDocument && !isSeason && !episode;
}

const useKind = (column: BoardColumn) => ({
  "season?": Boolean(useQuery(":drafts/bible?")),
  "block?": useIsBlock(column),
});

const usePlaceholder = (column: BoardColumn, head: Paragraph | undefined) =>
  columnPlaceholder(useApp().text, column, head, useKind(column));

const useName = (column: BoardColumn, head: Paragraph | undefined) =>
  columnName(useApp().text, column, head, useKind(column));

/** Beats that are dropped on a column and on none of its cards come to its end. */
function useColumnDrops({ column: { id, episode }, index }: Props) {
  const { dispatch } = useApp();
  const isEditable = useQuery(":outline/editable?") && !episode;
  const drops = dropZone(
    dispatch,
    "beat",
    event(":board/drag-beat-over", { "target-id": id, "new-column?": true }),
    event(":board/drop-beat-in-column", { "column-index": index }),
  );
  return isEditable ? drops : undefined;
}

function Minimized(props: Props) {
  const { column } = props;
  const { dispatch } = useApp();
  const drops = useColumnDrops(props);
  const head = useQuery(":paragraph-raw", column.id);
  const count = column["beat-ids"].length - (useIsBlock(column) ? 1 : 0);
  const restore = () => dispatch(event(":board/toggle-act-minimized", { "beat-id": column.id }));
  return (
    <button type="button" className="minimized-column" aria-expanded={false} onClick={restore} {...drops}>
      <span className="truncate">{useName(column, head)}</span>
      <CountBubble count={count} color=":gray" />
    </button>
  );
}

function Name({
  column,
  head,
  isEditable,
}: Pick<Props, "column"> & { readonly head: Paragraph; readonly isEditable: boolean }) {
  const kind = useHeadingKind(head.id);
  const placeholder = usePlaceholder(column, head);
  if (useIsBlock(column))
    return (
      <>
        <Icon icon={kindIcon(kind)} size={16} color=":muted" className="column-kind" />
        <CardField
          card={head}
          field=":title"
          className="column-name"
          placeholder={placeholder}
          isEditable={isEditable}
          isAlone
        />
      </>
    );
  return (
    <NameInput
      id={nameFieldId("act", head.id)}
      className="column-name"
      value={head["act-name"] ?? ""}
      placeholder={placeholder}
      isEditable={isEditable}
      cardId={head.id}
      change={(name) => event(":outline/set-act-name", { "beat-id": head.id, "act-name": name })}
    />
  );
}

function Header({ column }: Props) {
  const { dispatch, text } = useApp();
  const { id, episode } = column;
  const head = useQuery(":paragraph-raw", id);
  const name = useName(column, head);
  const isBlock = useIsBlock(column);
  const isEditable = useQuery(":outline/editable?") && !episode;
  const isDropPlace = useQuery(":outline/drop-place?", ":title", id);
  const isSuggested = isEditable && isBlock && pendingChange(head);
  const drops = dropZone(
    dispatch,
    "beat",
    event(":board/drag-beat-over", { "target-id": id, "act-title?": true }),
    event(":board/drop-beat", { "to-id": id, "new-column?": !isBlock }),
  );
  const add = event(":outline/add-beat", {
    "beat-id": column["beat-ids"].at(-1),
    "scene-kind": isBlock ? ":heading-2" : null,
  });
  return (
    <div id={isBlock ? cardElementId(id) : undefined} {...(isEditable && drops)}>
      <header className={classes("column-header", isSuggested && `is-suggested is-${nameOf(isSuggested)}`)}>
        <CardButton
          icon=":caret/down"
          size={14}
          label={text("board/minimize", "Minimize")}
          hasTooltip={false}
          onClick={event(":board/toggle-act-minimized", { "beat-id": id })}
        />
        {head ? (
          <Name column={column} head={head} isEditable={isEditable} />
        ) : (
          <h2 className="column-name muted truncate">{name}</h2>
        )}
        {episode && (
          <CardButton
            icon=":phosphor/arrow-up-right"
            label={text("board/open-episode", "Open episode")}
            onClick={event(":transition", {
              topic: topic(":drafts", episode["draft-id"]),
              dispatch: [event(":outline/show-board")],
            })}
          />
        )}
        {isSuggested && <SuggestionButtons beatId={id} />}
        <span className="column-tools">
          {isBlock && head && !isSuggested && <NoteButton card={head} />}
          {isEditable && !isSuggested && (
            <CardButton
              icon=":ui/more"
              label={text("board/column-menu", "Column menu")}
              hasTooltip={false}
              aria-haspopup="menu"
              onClick={menuOpener(dispatch, id, ":column")}
            />
          )}
          {isEditable && (
            <CardButton icon=":ui/plus" label={text("board/add-beat", "Add beat")} onClick={add} />
          )}
        </span>
      </header>
      <DropGap isOpen={isDropPlace} />
    </div>
  );
}

const CARD_ROWS = ".beat-view";

function Beats(props: Props) {
  const { column, index } = props;
  const { id, episode } = column;
  const drops = useColumnDrops(props);
  const hidden = useQuery(":outline/hidden-beats");
  const selected = useQuery(":board/beat-selection")?.selected;
  const isDropPlace = useQuery(":outline/drop-place?", ":list", id);
  const isBlock = useIsBlock(column);
  const cards = column["beat-ids"].slice(isBlock ? 1 : 0);
  const placeName = usePlaceName(id);
  const listed = useFirstScreen(
    cards.filter((beat) => !hidden.includes(beat)),
    placeName,
  );
  const draftId = episode?.["draft-id"];
  return (
    <div ref={useKeptPlace(placeName, CARD_ROWS)} className="column-beats" {...drops}>
      {isBlock && <HiddenBeats under={id} />}
      {listed.map((beat) => (
        <BeatCard
          key={beat}
          id={beat}
          columnIndex={index}
          draftId={draftId}
          isSelected={selected?.includes(beat)}
        />
      ))}
      {draftId && listed.length === 0 && <MoveSlot draftId={draftId} columnIndex={index} />}
      <DropGap isOpen={isDropPlace} />
    </div>
  );
}

/** An act of the open draft, or an episode of a season outline. */
export const Column = resting<Props>(function Column({ viewRef, ...props }) {
  const { id, episode } = props.column;
  const { dispatch } = useApp();
  const isMinimized = useQuery(":paragraph/edit-info", id)?.["act-minimized?"];
  const isTouch = useQuery(":page/surface").isTouch;
  const isMovable = useQuery(":outline/editable?") && !isTouch;
  const isDragged = useQuery(":outline/dragged?", ":act", id);
  const isDropPlace = useQuery(":outline/drop-place?", ":column", id);
  const isChanged = useQuery(":merge/change-kind", id) !== undefined;
  const over = event(":board/drag-act-over", { "target-id": id });
  const start = (drag: DragEvent) => {
    drag.dataTransfer.setData(KIND_TYPE, "act");
    carry(drag, [
      ...(drag.currentTarget.parentElement?.querySelectorAll(".column-header, .beat-card") ?? []),
    ]);
    dispatch(event(":board/drag-act", { "act-id": id }));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: dragging is the pointer's way
    <div
      ref={viewRef}
      className={classes(
        "board-column",
        isMinimized && "is-minimized",
        episode && "is-locked",
        isChanged && "is-changed",
        isDragged && "is-faded",
        isDropPlace && "is-drop-place",
      )}
      {...dropZone(dispatch, "act", over, event(":board/drop-act", { "to-id": id }))}
      // Also where a zone for beats lies on top.
      onDragEnter={(drag) => isOutlineDrag(drag) && dispatch(over)}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: dragging is the pointer's way */}
      <div className="act-handle" draggable={isMovable} onDragStart={start} />
      {isMinimized ? (
        <Minimized {...props} />
      ) : (
        <>
          <Header key={id} {...props} />
          <Beats {...props} />
        </>
      )}
    </div>
  );
});
