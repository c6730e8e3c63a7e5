/*
 * Turns the board's drags, selections and panel switches into effects. A drag first stores the ids
 * it carries; while it lasts, the over events store where the gap is to open; the drop reads the
 * drag again, builds the operations for the document and ends the drag. The selection feeds into
 * this, as it decides what a grabbed card takes along, and a drop that changes something clears
 * it. Selection, panel flags and column width share one path in the edit state.
 */
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isDocumentFlavour, windowDimensions } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { isPinned, sidebarOf } from "@client/shell/layout/layout-state";
import { toggleAtPath } from "@client/ui/interface-state";
import { equal, orderRange } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { hasBlockColumns, type Operations } from "@model/outline/beat-ops";
import { dropBeatsOps, dropColumnOps, landingOf } from "@model/outline/board-drops";
import {
  beatOrder,
  columnOf,
  type Ids,
  inboxOrder,
  isOnBoard,
  sequenceIds,
  subBeatIds,
} from "@model/outline/outline";
import { reorderedColumns } from "@model/outline/season";
import { hiddenUnder } from "../beats/sub-beat-events";
import { dragOf, dragOver, endDrag, startDrag } from "../drags";
import { outlineEdit } from "../edits";
import { hiddenBeats } from "../queries";
import { allColumns, boardColumns, plansSeason } from "../season/season-state";
import { type BeatSelection, editInfo, editInfoOps } from "../state";
import { selectedBeats, shownBeats } from "./shown-beats";

type OpenOrClose = { readonly "open?"?: boolean; readonly "close?"?: boolean };

type Drop = {
  readonly "to-id"?: ParagraphId | null;
  readonly "new-column?"?: boolean;
  readonly "inbox?"?: boolean | undefined;
  /** In place of what is dragged. */
  readonly "from-id"?: ParagraphId;
};

declare module "@client/core/loop/events" {
  interface Events {
    ":board/drag-beat": { readonly "beat-id": ParagraphId; readonly "sequence?"?: boolean };
    /** Over a card, or the title or list of the column that it heads. Without a payload over nothing. */
    ":board/drag-beat-over": {
      readonly "target-id"?: ParagraphId;
      readonly "act-title?"?: boolean;
      readonly "new-column?"?: boolean;
      readonly "inbox?"?: boolean;
    };
    ":board/drop-beat": Drop;
    ":board/drop-beat-in-column": Pick<Drop, "from-id"> & { readonly "column-index": number };
    /** A column goes by its first beat, an episode with a script by its draft. */
    ":board/drag-act": { readonly "act-id": ParagraphId };
    ":board/drag-act-over": { readonly "target-id": ParagraphId | null };
    ":board/drop-act": Pick<Drop, "from-id"> & { readonly "to-id": ParagraphId | null };
    ":board/select": { readonly "beat-id": ParagraphId; readonly "with-sub-beats?"?: boolean };
    ":board/clear-beat-selection": null;
    ":board/toggle-act-minimized": { readonly "beat-id": ParagraphId };
    ":board/toggle-birds-eye": null;
    ":board/toggle-inbox-panel": OpenOrClose;
    ":board/toggle-world-panel": OpenOrClose;
    /** From the tools for a card's text back to those of the board. */
    ":board/show-menu": null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":board/inbox-open?": () => boolean | undefined;
  }
}

const boardPath = [":edit", ":outline", ":board"] as const;
const inboxPath = [...boardPath, ":inbox-open?"];

pathQueries({ ":board/inbox-open?": inboxPath });

const selectionOf = (state: State) => state.edit?.outline?.board?.["beat-selection"];
const select = (selection: BeatSelection | null): Effects => ({
  "apply-ops": [setAt([...boardPath, ":beat-selection"], selection)],
});

/** A card takes the blocks under it along. A selected one takes the selection, and what hides under that. */
function carriedBeats(state: State, id: ParagraphId): Ids {
  // A beat in the inbox goes alone, whatever is selected on the board.
  if (!isOnBoard(state, id)) return [id];
  const selected = selectedBeats(state);
  // The selection counts only if the grabbed card belongs to it; otherwise it is ignored and stays
  // as it is.
  const grabbed = selected.includes(id) ? selected : [id, ...subBeatIds(state, id)];
  const carried = new Set(grabbed.flatMap((each) => [each, ...hiddenUnder(state, each)]));
  // Filtering the board's order sorts the ids and drops duplicates. If the order is A B X C, X
  // hides under B, and C and B are selected in that order, the drag carries B X C.
  return beatOrder(state).filter((each) => carried.has(each));
}

handle(":board/drag-beat", ({ state }, { "beat-id": id, "sequence?": isSequence }) =>
  startDrag({
    kind: ":beats",
    ids: isSequence ? sequenceIds(state, id) : carriedBeats(state, id),
    "sequence?": isSequence,
  }),
);

/** What hides under a card stays under it. */
const lastUnder = (state: State, id: ParagraphId): ParagraphId => hiddenUnder(state, id).at(-1) ?? id;

// Stores the place for the gap, which is not always the card under the pointer: the model may let
// the beats land further down, and the gap has to show there.
handle(":board/drag-beat-over", ({ state }, payload) => {
  const { "target-id": id, ...where } = payload ?? {};
  // Without a card there are two cases: over the inbox itself, or over nothing, which removes the
  // gap.
  if (!id) return dragOver(state, ":beats", where["inbox?"] ? { at: ":inbox", id: null } : null);
  if (where["new-column?"]) return dragOver(state, ":beats", { at: ":list", id });
  const drag = dragOf(state, ":beats");
  // Stays falsy without a drag of beats or over one of the dragged cards, and then the gap falls
  // back to the hovered card. A column title asks for a new column unless the columns are blocks.
  const landing =
    drag &&
    !drag.ids.includes(id) &&
    landingOf(state, {
      "beat-ids": drag.ids,
      "to-id": lastUnder(state, id),
      "new-column?": where["act-title?"] && !hasBlockColumns(state),
      "sequence?": drag["sequence?"],
    });
  // Behind what hides there is only the card that hides it.
  const hidden = hiddenBeats(state.edit?.paragraphs, state.document);
  const column = columnOf(state, id);
  // The landing beat may itself be hidden, so this walks back to the nearest card that shows. In a
  // column A B X with X hidden under B, landing on X opens the gap under B.
  const shown =
    landing && column.slice(0, column.indexOf(landing) + 1).findLast((each) => !hidden.includes(each));
  // Over a title the gap opens right below it if no visible card precedes the landing place, or if
  // the column is a block and its first beat, which is the title, is that card.
  const isUnderTitle = where["act-title?"] && (!shown || (hasBlockColumns(state) && shown === id));
  return dragOver(state, ":beats", { at: isUnderTitle ? ":title" : ":card", id: shown || id });
});

const stashPath = [":document", ":stash"];

/**
 * Paths are arrays, so they are compared by content; === would compare references.
 */
const stashesText = (operations: Operations): boolean =>
  operations.some(([name, payload]) => name === ":insert-paragraphs-after" && equal(payload.path, stashPath));

/**
 * Serves both drop events. A named beat takes precedence over the drag and brings its sub-beats;
 * with neither there are no ids to move.
 */
function dropBeats(context: HandlerContext, { "from-id": named, "to-id": to, ...how }: Drop): Effects {
  const { state, now } = context;
  const drag = dragOf(state, ":beats");
  const ids = named ? [named, ...subBeatIds(state, named)] : (drag?.ids ?? []);
  // Goes behind what hides under the target, so that the dropped beats do not come between a card
  // and its hidden ones. A new column keeps the target as given.
  const after = to && !how["new-column?"] ? lastUnder(state, to) : to;
  // Without a target, the inbox flag means the end of the inbox, and otherwise the target is null.
  // The sequence flag belongs to the drag, so a named beat does not inherit it.
  const operations = dropBeatsOps(state, {
    ...how,
    "beat-ids": ids,
    "to-id": after ?? (how["inbox?"] ? inboxOrder(state).at(-1) : null),
    "sequence?": !named && drag?.["sequence?"],
    now: new Date(now),
  });
  const message = context.text("stash/moved", "The text is in the stash");
  return mergeEffects(
    endDrag,
    outlineEdit(state, operations),
    operations.length > 0 ? select(null) : {},
    // "Move beat to inbox" leaves the text where it is, so nobody expects this one to go.
    { dispatch: eventList(stashesText(operations) && event(":notifications/flash", { message })) },
  );
}

handle(":board/drop-beat", dropBeats);

handle(":board/drop-beat-in-column", (context, { "column-index": index, ...what }) => {
  // An index outside the columns gives undefined and just ends the drag, as does a column that
  // stands for an episode.
  const column = boardColumns(context.state)[index];
  return column && !column.episode
    ? dropBeats(context, { ...what, "to-id": column["beat-ids"].at(-1) })
    : endDrag;
});

handle(":board/drag-act", (_, { "act-id": id }) => startDrag({ kind: ":act", ids: [id] }));

handle(":board/drag-act-over", ({ state }, { "target-id": id }) =>
  dragOver(state, ":act", { at: ":column", id }),
);

// Moves a column in two respects: the beats in this document and the order of the season, which
// also holds episodes. The first is an edit, the second an event sent after it.
handle(":board/drop-act", ({ state }, { "from-id": named, "to-id": toId }) => {
  const id = named ?? dragOf(state, ":act")?.ids[0];
  // The move is tried on the board's columns first. If that or the reordering of the full list
  // gives nothing, the drag ends without an edit.
  const isMoving = id && reorderedColumns(boardColumns(state), id, toId);
  const columns = isMoving && reorderedColumns(allColumns(state), id, toId);
  if (!id || !columns) return endDrag;
  const index = columns.findIndex((column) => column.id === id);
  // Episodes have no beats here to anchor to, so the nearest column before that is not an episode
  // serves. With P, an episode and then the moved Q, the anchor is P; with only episodes before,
  // it is null.
  const ownBefore = columns.slice(0, index).findLast(({ episode }) => !episode);
  // Takes the edit's own follow-up out, as the one built below stands in its place.
  const { "dispatch-after": _, ...edit } = outlineEdit(
    state,
    dropColumnOps(state, id, ownBefore?.id ?? null),
  );
  const isOrdered = columns[index]?.episode ? state.edit?.["bible?"] : plansSeason(state);
  // The order event is told whether the edit also changed the document, so that undo can treat the
  // two as one step or the order on its own.
  return mergeEffects(endDrag, edit, {
    "dispatch-after": isOrdered
      ? [
          event(":outline/order-season", {
            columns,
            before: allColumns(state),
            undone: edit["document-ops"] ? ":with-step" : ":alone",
          }),
        ]
      : [],
  });
});

// The first click sets an anchor, and later ones stretch a range from it within the clicked card's
// column. The anchor stays put: with B as anchor in A B C D, a click on D spans B to D, and a
// click on A after that spans A to B.
handle(":board/select", ({ state }, { "beat-id": id, "with-sub-beats?": withSubBeats }) => {
  const { "anchor-id": anchor, selected = [] } = selectionOf(state) ?? {};
  const subBeats = withSubBeats && isDocumentFlavour(state) ? subBeatIds(state, id) : [];
  const column = columnOf(state, id);
  if (!anchor) return select({ "anchor-id": id, selected: [id, ...subBeats] });
  // A second click on the sole selected card clears the selection.
  if (anchor === id && selected.length === 1) return select(null);
  const isBelow = column.indexOf(id) > column.indexOf(anchor);
  // Downwards the range reaches to the last sub-beat, if those were asked for. Upwards it starts
  // at the card, so its sub-beats already lie inside.
  const selection = orderRange(column, anchor, isBelow ? (subBeats.at(-1) ?? id) : id);
  // Hidden and filtered cards drop out of the range. Without a range, the clicked card becomes the
  // new anchor.
  return select(
    selection
      ? { "anchor-id": anchor, selected: shownBeats(state, selection) }
      : { "anchor-id": id, selected: [id] },
  );
});

handle(":board/clear-beat-selection", ({ state }) => (selectionOf(state) ? select(null) : undefined));

handle(":board/toggle-act-minimized", ({ state }, { "beat-id": id }) => ({
  "apply-ops": editInfoOps(id, { "act-minimized?": !editInfo(state, id)?.["act-minimized?"] }),
}));

// The width is calculated afterwards because that handler reads the flag that is switched here.
handle(":board/toggle-birds-eye", ({ state }) => ({
  ...toggleAtPath([...boardPath, ":birds-eye-on?"], state),
  "dispatch-after": [event(":board/recalc-column-width")],
}));

export const COLUMN_WIDTH = 280;

/** So wide that all columns fit the window. */
function birdsEyeWidth(state: State): number | null {
  const count = boardColumns(state).length;
  // An unpinned sidebar takes no room from the board and counts as 0.
  const widthOf = (side: "sidebar" | "sidebar-right") =>
    (isPinned(state, side) && sidebarOf(state, side).width) || 0;
  const [left, right] = [widthOf("sidebar"), widthOf("sidebar-right")];
  const aux = (state.edit?.["aux-view"]?.["show?"] && state.edit["aux-view"].width) || 0;
  const margins =
    (left > 0 ? 17 : 42) + (aux > 0 ? 1 : 0) + (right > 0 ? 1 : 0) + (aux + right > 0 ? 10 : 36);
  const free = (windowDimensions(state)?.[0] ?? 0) - left - right - aux - margins;
  // With a window of 1440, no side panels and 6 columns, the margins are 42 + 36 = 78, which
  // leaves 1362 / 6 - 26 = 201. Two columns would get 655 and are held to 280; twenty would get
  // about 42 and are raised to 80. No columns give null, which also avoids dividing by zero.
  return count === 0 ? null : Math.max(80, Math.min(COLUMN_WIDTH, free / count - 26));
}

handle(":board/recalc-column-width", ({ state }) => {
  const width = state.edit?.outline?.board?.["birds-eye-on?"] ? birdsEyeWidth(state) : COLUMN_WIDTH;
  // A width of 201 keeps the normal card size, 164 gives ":sm" and 110 gives ":xs". The regular
  // width resets the size to null.
  const size = width === null || width > 164 ? null : width > 110 ? ":sm" : ":xs";
  return {
    "apply-ops": [setAt([...boardPath, ":column-width"], width), setAt([...boardPath, ":card-size"], size)],
  };
});

handle(":board/toggle-inbox-panel", ({ state }, how) => toggleAtPath(inboxPath, state, how));

handle(":board/toggle-world-panel", ({ state }, how = {}) => {
  const { tab, tabs = [] } = sidebarOf(state, "sidebar-right");
  if (!tabs.includes(":story-elements")) return;
  // A sidebar without a chosen tab shows its first one. If another tab is in front, the panel
  // counts as not shown, so toggling brings it forward instead of closing the sidebar.
  const isShown = isPinned(state, "sidebar-right") && (tab ?? tabs[0]) === ":story-elements";
  // A request to open wins over one to close; with neither, the panel flips.
  const opens = how["open?"] || (!how["close?"] && !isShown);
  return {
    dispatch: [
      opens
        ? event(":sidebar-right/open", { tab: ":story-elements", "pin?": true })
        : event(":sidebar-right/close", { "unpin?": true }),
    ],
  };
});

handle(":board/show-menu", () => ({ dispatch: [event(":focus/blur")] }));
