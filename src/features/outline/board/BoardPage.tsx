import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { useKeptPlace, usePlaceName } from "@client/ui/kept-places";
import { classes } from "@client/ui/styles/colors";
import { getIn } from "@model/data";
import type { BoardColumn } from "@model/outline/season";
import { type CSSProperties, type DragEvent, type MouseEvent, useEffect, useRef } from "react";
import { ArcView } from "../arc/ArcView";
import { dropZone, isOutlineDrag } from "../drags";
import { Treatment } from "../treatment/Treatment";
import { BoardToolbar } from "./BoardToolbar";
import { COLUMN_WIDTH } from "./board-events";
import { Column } from "./Column";
import { Inbox } from "./Inbox";
import { Starter } from "./Starter";

/** Takes a column to the front. While one is dragged, that reaches over half of the first column. */
function FirstPlace() {
  const { dispatch } = useApp();
  const isDropPlace = useQuery(":outline/drop-place?", ":column", null);
  const isWide = useQuery(":outline/drag")?.kind === ":act";
  const toFront = dropZone(
    dispatch,
    "act",
    event(":board/drag-act-over", { "target-id": null }),
    event(":board/drop-act", { "to-id": null }),
  );
  return (
    <div
      className={classes("first-column-zone", isWide && "is-wide", isDropPlace && "is-drop-place")}
      {...toFront}
    />
  );
}

/** A column is called by its first beat. It stays the same one, with the keyboard in it, when that beat changes. */
function useColumnKeys(columns: readonly BoardColumn[]): readonly number[] {
  const { current: known } = useRef({ next: 0, byBeat: new Map<string, number>() });
  const taken = new Set<number>();
  const keys = columns.map(({ id, "beat-ids": beats }) => {
    const key = [id, ...beats]
      .map((beat) => known.byBeat.get(beat))
      .find((each) => each !== undefined && !taken.has(each));
    taken.add(key ?? known.next);
    return key ?? known.next++;
  });
  known.byBeat = new Map(
    columns.flatMap(({ id, "beat-ids": beats }, index) => [id, ...beats].map((beat) => [beat, keys[index]!])),
  );
  return keys;
}

function Columns({ columns }: { readonly columns: readonly BoardColumn[] }) {
  const { dispatch, text } = useApp();
  const isEditable = useQuery(":outline/editable?");
  const isBirdsEye = useQuery(":board/birds-eye?");
  const width = useQuery(":board/column-width") ?? COLUMN_WIDTH;
  const size = useQuery(":board/card-size");
  const isSeason = useQuery(":drafts/bible?");
  const isRenumbering = Boolean(
    getIn(useQuery(":mutation-status", ":scripts/set-episode-order"), [":pending?"]),
  );
  const keys = useColumnKeys(columns);
  const count = columns.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the width follows the number of columns
  useEffect(() => dispatch(event(":board/recalc-column-width")), [dispatch, count]);
  return (
    <>
      <div
        ref={useKeptPlace(usePlaceName("board"))}
        className={classes(
          "board-columns",
          size && "is-small",
          size === ":xs" && "is-tiny",
          isBirdsEye && "is-birds-eye",
          isRenumbering && "is-faded",
        )}
        // Safe: React sets custom properties, which its types don't know.
        style={{ "--column-width": `${width}px` } as CSSProperties}
      >
        <FirstPlace />
        {columns.map((column, index) => (
          <Column key={keys[index]} column={column} index={index} />
        ))}
        {isEditable && !isBirdsEye && (
          <IconButton
            icon=":ui/plus"
            size={20}
            className="new-act"
            tooltip={isSeason ? text("board/new-episode", "New Episode") : text("board/new-act", "New Act")}
            onClick={event(":outline.beats/add-act")}
          />
        )}
      </div>
      {isRenumbering && (
        <div className="board-message is-over">
          <LoadingDots size={16} color=":primary" />
        </div>
      )}
      <Inbox />
    </>
  );
}

function Content() {
  const { text } = useApp();
  const columns = useQuery(":outline/columns");
  const layout = useQuery(":board/layout");
  const hasAccess = useQuery(":outline-access?");
  const isEditable = useQuery(":outline/editable?");
  const isOpening = useQuery(":loading-state") !== ":done";
  const isDraft = useQuery(":topic/draft?");
  const hasDocument = useQuery(":document/loaded?");
  const isSeason = useQuery(":drafts/bible?");
  const hasEpisodes = useQuery(":outline/known-episodes") !== undefined;
  const hasInbox = useQuery(":outline/inbox-order").length > 0;
  if (!hasAccess)
    return (
      <div className="board-message">
        <b>{text("board/no-access", "This draft doesn't have access to beats")}</b>
        <SecondaryButton onClick={event(":outline/hide-board")}>
          {text("board/open-script", "Open Script")}
        </SecondaryButton>
      </div>
    );
  // An outline under review has no text when none of its beats has a scene yet.
  if ((!hasDocument && isOpening) || (isDraft && (isOpening || (isSeason && !hasEpisodes))))
    return (
      <div className="pt4 tc">
        <LoadingDots />
      </div>
    );
  if (columns.length === 0)
    return (
      <>
        {isEditable ? (
          <Starter />
        ) : (
          <div className="board-message i muted">{text("board/no-beats", "No beats present")}</div>
        )}
        {hasInbox && <Inbox />}
      </>
    );
  if (layout === ":arc") return <ArcView />;
  return layout === ":treatment" ? <Treatment /> : <Columns columns={columns} />;
}

/** The outline in place of the page. */
export function BoardPage() {
  const { dispatch } = useApp();
  const hasAccess = useQuery(":outline-access?");
  const press = ({ currentTarget, target }: MouseEvent) => {
    const isOnBoard = target instanceof Element && currentTarget.contains(target);
    if (isOnBoard && !target.closest(".beat-card, .treatment-card, .arc-editor, button"))
      dispatch(event(":focus/unset"));
  };
  const release = ({ shiftKey, button, currentTarget, target }: MouseEvent) => {
    const isOnBoard = target instanceof Element && currentTarget.contains(target);
    if (isOnBoard && !shiftKey && button === 0 && !target.closest("button"))
      dispatch(event(":board/clear-beat-selection"));
  };
  const leaveTargets = (drag: DragEvent) => {
    if (isOutlineDrag(drag) && !drag.isDefaultPrevented()) dispatch(event(":board/drag-beat-over"));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does what a press on the bare desk does
    <div
      id="board-page"
      className="board-page"
      onMouseDown={press}
      onMouseUp={release}
      onDragEnter={leaveTargets}
    >
      <Content />
      {hasAccess && <BoardToolbar />}
    </div>
  );
}
