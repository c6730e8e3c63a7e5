import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Setting } from "@client/ui/interface-state";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { type Dict, lookup, type Path } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { sortProductionTags } from "@model/production/tags";
import type { ProductionTag } from "@model/production/types";
import type { ScheduleAnalysis } from "@model/schedule/derivation/result";
import { boardToShow } from "@model/schedule/document";
import type { Ops } from "@model/schedule/operations/basics";
import type { Edit, Expected } from "@model/schedule/operations/fields";
import type { StripSort } from "@model/schedule/tables";
import type { IsoDate } from "@model/schedule/types";

/** What a window has chosen on one board. It lies under that board, so that no other one can act on it. */
export interface BoardState {
  readonly "inbox-sort"?: StripSort;
}

/** What a window holds beside an open schedule. Whatever follows from the document is a query instead. */
export interface ScheduleState {
  readonly "on-board"?: Dict<ParagraphId, BoardState>;
  /** The board that was opened last. It may be gone: ask `shownBoardId`. */
  readonly "board-id"?: ParagraphId;
  /** What took that board's place, as far as this window has been told. */
  readonly "known-upgrade"?: ParagraphId | null;
  /** The board that opened by itself in a copy from this device, which the service may have newer. */
  readonly "arrived-on"?: ParagraphId | null;
  /** How many steps could be undone then. */
  readonly "arrived-with"?: number;
  /** The fields of the newest edit, and whether a newer version had them when the writer began there. */
  readonly "writing-in"?: { readonly places: string; readonly "replaced?": boolean };
  /** The analyzer's last result. It lags behind the document. */
  readonly analysis?: ScheduleAnalysis;
  readonly "rendered?"?: boolean;
  readonly wizard?: { readonly "open?": boolean } | null;
  /** Between the two clicks that pick a range of dates for a resource. */
  readonly "day-picker"?: {
    readonly "resource-id": ParagraphId;
    readonly selected: IsoDate;
    /** The first click fell on an available date. */
    readonly "remove?": boolean;
  } | null;
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "schedule?"?: boolean;
    readonly schedule?: ScheduleState;
  }
}

export const inSchedule = (key: `:${keyof ScheduleState}`): Path => [":edit", ":schedule", key];

export const shownBoardId = (state: State): ParagraphId | undefined =>
  boardToShow(state, state.edit?.schedule?.["board-id"])?.id;

/**
 * Whether a call sheet is open on what was the newest version until now. Its writer goes along with an update, and until
 * that can be shown, what they write stands in both.
 */
export function isInSheet(state: State): boolean {
  return Boolean(state["call-sheet"]) && !state.edit?.schedule?.["known-upgrade"];
}

/** Sheets and resources can be selected before there is a board. */
const keyOfBoard = (boardId: ParagraphId | undefined): ParagraphId => boardId ?? "";

const nothingChosen: BoardState = {};

export const chosenOn = (boards: ScheduleState["on-board"], boardId: ParagraphId | undefined): BoardState =>
  lookup(boards, keyOfBoard(boardId)) ?? nothingChosen;

/** What is chosen on the board that is shown. */
export const chosen = (state: State): BoardState =>
  chosenOn(state.edit?.schedule?.["on-board"], shownBoardId(state));

export const choosingOn = (boardId: ParagraphId | undefined, changes: Partial<BoardState>) =>
  setKeysAt([":edit", ":schedule", ":on-board", keyOfBoard(boardId)], changes);

export const inboxCollapsedFlag = ":schedule/inbox-view-collapsed?";
/** Opens the inspector over a narrow window. */
export const INSPECTOR_FLAG = closesWithScreen(":schedule/narrow-inspector");

/** The categories of the schedule's project, in their order. */
export const scheduleTags = (state: State): readonly ProductionTag[] =>
  sortProductionTags(editedScript(state)?.["project-production"]);

/** A value that an event brings along, or that a field holds under its `ui-key`. */
export type Typed = { readonly value?: unknown; readonly "ui-key"?: Setting };

export const typedValue = (state: State, { value, "ui-key": key }: Typed): unknown =>
  value !== undefined || !key ? value : lookup(state.edit?.ui?.settings, key);

/** The operations as effects; without any, nothing happens at all. */
export const editing = (ops: Ops | undefined, ...after: readonly AppEvent[]): Effects | undefined =>
  ops?.length ? { "document-ops": ops, "dispatch-after": after } : undefined;

export const telling = (kind: ":error" | ":warn", message: string, milliseconds = 3000): Effects => ({
  dispatch: [event(":notifications/show", { kind, message, "disappear-after": milliseconds })],
});

/** It says that a newer version has taken the place of the shown one. */
export const upgradeNotice = ":schedule/board-upgraded";
export const endUpgradeNotice = event(":notifications/dismiss", { "notification-id": upgradeNotice });

export const flash = (message: string): AppEvent =>
  event(":notifications/flash", { message, "disappear-after": 3000 });

export function formatHint({ text }: HandlerContext, expected: Expected): Effects {
  const hints = {
    pages: text("schedule/bad-pages", "Unsupported format, please use 1, 1.5, 1/8, or 1 1/4."),
    duration: text(
      "schedule/bad-duration",
      "Unsupported format, please use hours and minutes, such as 1:30.",
    ),
    number: text("schedule/bad-number", "Unsupported format, please enter a number."),
    date: text("schedule/bad-date", "There is no such date."),
  };
  return telling(":warn", hints[expected], 5000);
}

/** Stores a typed value, or says how it should have been typed. */
export const storing = (context: HandlerContext, edit: Edit): Effects | undefined =>
  "ops" in edit ? editing(edit.ops) : formatHint(context, edit.expected);

export type ViewMode = ":board" | ":unscheduled" | ":sheet" | ":resource" | ":dood" | ":calendar";
