import type { State } from "@client/core/state/state";
import type { Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { TagId } from "@model/production/types";
import type { IsoDate } from "@model/schedule/types";
import {
  type View,
  type ViewEdits,
  type ViewKind,
  type ViewPlace,
  viewInForce,
} from "@model/schedule/views/views";
import { inSchedule, shownBoardId, type ViewMode } from "../state";

/** Which part of its rows a mode shows. */
export type ViewSubject = {
  /** The category of the resources, also in day out of days; all without one. */
  readonly "tag-id"?: TagId | null;
  /** The script and the version of it whose sheets are shown. */
  readonly "script-id"?: string | null;
  readonly "entry-id"?: ParagraphId | null;
  /** Only the resources of this strip. */
  readonly "limit-item-id"?: ParagraphId | null;
  /** A day of the month that the calendar shows. */
  readonly date?: IsoDate | null;
};

export type ActiveView = ViewSubject & {
  readonly mode: ViewMode;
  /** The saved view; "Default" without one, or when it is gone. */
  readonly id?: ParagraphId | null;
  readonly edits?: ViewEdits | null;
};

export type Selection = { readonly "row-id": ParagraphId | null; readonly col: Keyword | null };

declare module "../state" {
  interface BoardState {
    /** The row in the inspector. It may be gone: ask `:schedule/inspected`. */
    readonly selection?: Selection;
    readonly "selected-ids"?: readonly ParagraphId[] | null;
    readonly "resource-anchor-id"?: ParagraphId | null;
  }
  interface ScheduleState {
    readonly "active-view"?: ActiveView;
    /** While the name of a view is typed. Without `rename-id` it is that of a new one. */
    readonly naming?: { readonly "edit-name": string; readonly "rename-id"?: ParagraphId } | null;
  }
}

export const firstView: ActiveView = { mode: ":board" };

export const activeView = (state: State): ActiveView => state.edit?.schedule?.["active-view"] ?? firstView;

/** The inbox has the board's columns. */
export const kindOfMode = (mode: ViewMode): ViewKind => (mode === ":unscheduled" ? ":board" : mode);

/** The rows that are looked at: those of the calendar, or those of the board, which stands beside all else. */
export const rowsKindOf = (mode: ViewMode) => (mode === ":calendar" ? ":calendar" : ":board");

export function activePlace(state: State): ViewPlace {
  const { mode, id } = activeView(state);
  return { kind: kindOfMode(mode), boardId: shownBoardId(state), id };
}

export const shownView = (state: State): View =>
  viewInForce(state, activePlace(state), activeView(state).edits);

export const changingView = (state: State, changes: Partial<ActiveView>) => ({
  "apply-ops": [{ p: inSchedule(":active-view"), set: { ...activeView(state), ...changes } }],
});

export const editingView = (state: State, edits: ViewEdits) =>
  changingView(state, { edits: { ...activeView(state).edits, ...edits } });
