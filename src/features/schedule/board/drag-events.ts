// A drag writes once, on the drop. Until then each row asks for its own flags, and is drawn when they change.
import { handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { equal, type Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { dayById, placeOfRow, rowById, stripById } from "@model/schedule/document";
import { type DropTarget, dropRowsOps } from "@model/schedule/operations/rows";
import { chosen, editing, inSchedule, shownBoardId } from "../state";
import { withGroups } from "../views/selection-events";
import { selectedInSight, viewingOf } from "../views/shown-rows";
import type { Selection } from "../views/view-state";

type Ids = readonly ParagraphId[];
/**
 * The board is left out because a row knows only the list that it stands in. The drop handler adds
 * the id of the shown board before it asks for the operations.
 */
export type Target = Omit<DropTarget, "board-id">;

type Drag = {
  /** The row under the hand; `ids` are all that move with it. */
  readonly "row-id": ParagraphId;
  readonly ids: Ids;
  /**
   * Missing until the first drag-over event. Null means that the pointer is over nothing that can
   * take the drop.
   */
  readonly over?: Target | null;
};

export type RowFlags = {
  readonly isInspected: boolean;
  /** The selected cell. */
  readonly column: Keyword | null;
  readonly isSelected: boolean;
  readonly isDragged: boolean;
  /** What is dragged would land right after this row, or at the end of this day. */
  readonly drop: "after" | "end" | null;
};

declare module "../state" {
  interface ScheduleState {
    readonly drag?: Drag | null;
    /**
     * Written by the pointer on a row of the group and by a drag over one. The end of a drag
     * clears it.
     */
    readonly "hovered-group-id"?: ParagraphId | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Null ends the drag. With `solo?` a strip leaves its group behind. */
    ":schedule/set-dragged-strip": { readonly "strip-id": ParagraphId | null; readonly "solo?"?: boolean };
    ":schedule/drag-over": { readonly target: Target | null };
    /** `row-id` names a row in place of what is dragged. */
    ":schedule/drop-strip": Target & { readonly "row-id"?: ParagraphId };
    ":schedule/hover-group": { readonly "group-id": ParagraphId | null };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":schedule/drag": () => Drag | null | undefined;
    ":schedule/dragged-id": () => ParagraphId | undefined;
    ":schedule/drag-over-inbox?": () => boolean;
    ":schedule/hovered-group-id": () => ParagraphId | null | undefined;
    ":schedule/group-lit?": (groupId: ParagraphId | null | undefined) => boolean;
    ":schedule/row-flags": (id: ParagraphId) => RowFlags;
  }
}

pathQueries({
  ":schedule/drag": inSchedule(":drag"),
  ":schedule/hovered-group-id": inSchedule(":hovered-group-id"),
});

type MaybeDrag = Drag | null | undefined;

query(":schedule/dragged-id", () => ({
  inputs: [question(":schedule/drag")],
  derive: (drag: MaybeDrag) => drag?.["row-id"],
}));

query(":schedule/drag-over-inbox?", () => ({
  inputs: [question(":schedule/drag")],
  // `over` holds what `landing` has let through, so a day or banner held over the inbox answers
  // false.
  derive: (drag: MaybeDrag) => drag?.over?.list === ":inbox-order",
}));

query(":schedule/group-lit?", (groupId) => ({
  inputs: [question(":schedule/hovered-group-id")],
  // Without the check on `groupId`, a row with no group would be lit whenever no group is hovered,
  // as null equals null.
  derive: (hovered: ParagraphId | null | undefined) => Boolean(groupId) && hovered === groupId,
}));

// All rows share these inputs, so one step of a drag derives the flags of each row anew, as a new
// object. Comparing by value keeps the rows whose flags came out the same from being drawn again.
query(":schedule/row-flags", (id) => ({
  inputs: [question(":schedule/selection"), question(":schedule/selected-ids"), question(":schedule/drag")],
  // With `ids` [A, B] and `over` at C, rows A and B are dragged, C gets "after", and the others
  // get a null `drop`. With `append?` set, C gets "end".
  derive: (
    selection: Selection | undefined,
    selectedIds: Ids | null | undefined,
    drag: MaybeDrag,
  ): RowFlags => ({
    isInspected: selection?.["row-id"] === id,
    column: selection?.["row-id"] === id ? selection.col : null,
    isSelected: selectedIds?.includes(id) ?? false,
    isDragged: drag?.ids.includes(id) ?? false,
    drop: drag?.over?.["to-id"] !== id ? null : drag.over["append?"] ? "end" : "after",
  }),
  "check-equals?": true,
}));

const litGroup = (id: ParagraphId | null | undefined) => ({
  p: inSchedule(":hovered-group-id"),
  set: id ?? null,
});
/**
 * Shared by every way in which a drag ends, so the line and the lit group go together.
 */
const ending = { "apply-ops": [{ p: inSchedule(":drag"), set: null }, litGroup(null)] };

function draggedIds(state: State, id: ParagraphId, isSolo: boolean | undefined): Ids {
  // A day goes alone, even when it is part of a selection.
  if (dayById(state, id)) return [id];
  // The selection moves along only if the row under the hand belongs to it. Otherwise that row is
  // dragged without the selected ones.
  const selected = selectedInSight(viewingOf(state), chosen(state)["selected-ids"]);
  // A range may run over a day's bar, which stays where it is.
  const ids = selected?.includes(id) ? selected.filter((each) => !dayById(state, each)) : [id];
  // Solo leaves out only the group members that aren't selected. With A and B selected and C in
  // the group of A, it moves A and B.
  return isSolo ? ids : withGroups(state, ids);
}

const dragOf = (state: State, id: ParagraphId, isSolo?: boolean): Drag => ({
  "row-id": id,
  ids: draggedIds(state, id, isSolo),
});

handle(":schedule/set-dragged-strip", ({ state }, { "strip-id": id, "solo?": isSolo }) => {
  if (!id) return ending;
  return { "apply-ops": [{ p: inSchedule(":drag"), set: dragOf(state, id, isSolo) }] };
});

/** Nothing lands in the middle of a group that it doesn't belong to. */
function landing(state: State, drag: Drag, target: Target): Target | null {
  const id = target["to-id"];
  // Rows can't land after one of themselves.
  if (id && drag.ids.includes(id)) return null;
  if (target.list === ":inbox-order" && !stripById(state, drag["row-id"])) return null;
  const groupId = stripById(state, id)?.["group-id"];
  // A place is looked up only when the target row is in a group that the dragged row is not in.
  // Within its own group a strip can therefore land between the others.
  const place =
    groupId && groupId !== stripById(state, drag["row-id"])?.["group-id"] && placeOfRow(state, id);
  if (!place) return target;
  // In the order [A, B, C, D] with B and C grouped, a target of B finds D at 3, and the drop goes
  // after C at 2. A group that runs to the end of the list gives -1, and the last row is taken.
  const end = place.order.findIndex(
    (each, k) => k > place.index && stripById(state, each)?.["group-id"] !== groupId,
  );
  return { ...target, "to-id": place.order.at(end < 0 ? -1 : end - 1) };
}

handle(":schedule/drag-over", ({ state }, { target }) => {
  const drag = state.edit?.schedule?.drag;
  const over = drag && target && landing(state, drag, target);
  // The browser repeats dragover while the pointer rests, so an unchanged landing must write
  // nothing. A missing `over` counts as null here.
  if (!drag || equal(over, drag.over ?? null)) return;
  const groupId = stripById(state, over?.["to-id"])?.["group-id"];
  return { "apply-ops": [{ p: inSchedule(":drag"), set: { ...drag, over } }, litGroup(groupId)] };
});

handle(":schedule/drop-strip", ({ state }, { "row-id": named, ...target }) => {
  // A named row comes from a menu. It takes its selection and group along just as a drag would,
  // without a stored drag.
  const drag = named ? dragOf(state, named) : state.edit?.schedule?.drag;
  const boardId = shownBoardId(state);
  // The event carries the raw target of the element, not the stored `over`, so the landing is
  // worked out again. The row may also have been deleted since the drag began.
  const place = drag && rowById(state, drag["row-id"]) && landing(state, drag, target);
  // A refused drop still ends the drag.
  if (!place || !boardId) return ending;
  return { ...editing(dropRowsOps(state, drag.ids, { ...place, "board-id": boardId })), ...ending };
});

handle(":schedule/hover-group", (_, { "group-id": id }) => ({ "apply-ops": [litGroup(id)] }));
