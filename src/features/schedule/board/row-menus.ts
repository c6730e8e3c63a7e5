/*
 * Builds the menu entries for rows, sheets and the inbox as plain data, in which each choice
 * carries the event to dispatch. A row's menu joins entries that move it with entries that change
 * it, picked by its kind and by the list it stands in. Moves send the same drop event as the
 * pointer does, so both follow the same landing rules. The state is read with `answerNow` during
 * the call, so a menu shows how things stood when it was built and has to be built anew for each
 * opening.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { longDayText } from "@client/core/views/time-text";
import { type App, answerNow } from "@client/core/views/view";
import type { IconId } from "@client/ui/icons/Icon";
import { type MenuItem, type MenuItems, menuEntries } from "@client/ui/overlays/menu-item";
import { moveEntries } from "@client/ui/overlays/move-entries";
import { lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { calendarDateOf } from "@model/schedule/dates";
import { boardDayIds, dayById, itemsOf, placeOfRow, rowById, sheetById } from "@model/schedule/document";
import { dayHoldsMore } from "@model/schedule/lookups";
import { countMoves, travelSets } from "@model/schedule/operations/fields";
import { travelMinutes } from "@model/schedule/resources";
import { resourceName } from "@model/schedule/row-values";
import { movingUnits } from "@model/schedule/strip-lists";
import type { Row, Strip } from "@model/schedule/types";
import { stripSetupMinutes } from "@model/schedule/values";
import { INSPECTOR_FLAG } from "../state";
import { rowsKindOf } from "../views/view-state";
import type { Target } from "./drag-events";

export const separator: MenuItem = { label: ":separator" };
/** Days that are found faster by typing their number. */
const MANY = 10;
const [add, remove] = [":phosphor/plus", ":phosphor/minus"] as const;

const entry = (label: string, icon: IconId, click: AppEvent): MenuItem => ({
  label,
  icon,
  "on-click": click,
});
/**
 * The model's functions take a state. This one holds only the document, so it suits only those
 * that read nothing else.
 */
const heldBy = (app: App) => ({ document: answerNow(app, ":document") });

const omitEntry = ({ text }: App, { id, "omitted?": isOmitted }: Strip): MenuItem =>
  isOmitted
    ? entry(
        text("schedule/un-omit-strip", "Un-omit Strip"),
        ":phosphor/eye",
        event(":schedule/un-omit-strip", { "strip-id": id }),
      )
    : entry(
        text("schedule/omit-strip", "Omit Strip"),
        ":phosphor/eye-closed",
        event(":schedule/omit-strip", { "strip-id": id }),
      );

function groupEntry(app: App, { id, "group-id": groupId }: Strip): MenuItem {
  // A grouped strip is offered only the way out, and for itself alone, whatever else is selected.
  if (groupId)
    return entry(
      app.text("schedule/ungroup", "Ungroup"),
      remove,
      event(":schedule/remove-from-group", { "strip-id": id }),
    );
  const selected = answerNow(app, ":schedule/selected-ids");
  // A selection becomes the group only if this strip is part of it. Otherwise the group starts
  // with the one strip.
  const ids = selected?.includes(id) ? selected : [id];
  return entry(
    app.text("schedule/create-group", "Create group"),
    ":phosphor/unite",
    event(":schedule/create-group", { "strip-ids": ids }),
  );
}

function timeEntries(app: App, strip: Strip): readonly MenuItem[] {
  const { text } = app;
  const state = heldBy(app);
  const sets = travelSets(state, strip.id);
  const toggleTravel = event(":schedule/toggle-travel-time", { "strip-id": strip.id });
  const toggleSetup = event(":schedule/toggle-setup-time", { "strip-id": strip.id });
  // Both ends being the same set means there is no travel, so nothing is counted.
  const moves = sets && sets.left.id !== sets.reached.id ? countMoves(state, sets) : 0;
  const names = [sets?.left, sets?.reached].map(resourceName);
  // Travel time is kept between two sets, not on one strip, so the toggle reaches each move
  // between them. The description says so once there is more than one: with 3 moves it reads "A →
  // B (3 moves)". With 0 or 1 it is false.
  const reach = moves > 1 && text("schedule/all-moves", "%1 → %2 (%3 moves)", [...names, moves]);
  // Minutes above zero offer removal, otherwise adding. Travel can't be added without two
  // different sets, and the entry then stays in the menu but is disabled.
  return [
    sets && travelMinutes(sets.left, sets.reached) > 0
      ? {
          ...entry(text("schedule/remove-travel-time", "Remove travel time"), remove, toggleTravel),
          description: reach,
        }
      : {
          ...entry(text("schedule/add-travel-banner-above", "Add travel banner above"), add, toggleTravel),
          description: reach,
          "disabled?": !sets || sets.left.id === sets.reached.id,
        },
    stripSetupMinutes(sheetById(state, strip["sheet-id"]), strip) > 0
      ? entry(text("schedule/remove-setup-time", "Remove setup time"), remove, toggleSetup)
      : entry(text("schedule/add-setup-time", "Add setup time"), add, toggleSetup),
  ];
}

/** What a drag does: a day moves past days, a group or a selection as one, and nothing lands inside a group. */
function placeEntries(app: App, row: Row): readonly (MenuItem | false)[] {
  const state = heldBy(app);
  const place = placeOfRow(state, row.id);
  // A row that stands in no list can't be moved, so it gets no entries here.
  if (!place) return [];
  const { list, board } = place;
  const isDay = row.kind === ":schedule/day";
  // Steps up and down follow the rows as they are shown, not the stored order, so that one step is
  // one that the user can see.
  const shown =
    list === ":inbox-order"
      ? answerNow(app, ":schedule/inbox-rows")
      : answerNow(app, ":schedule/board-rows", rowsKindOf(answerNow(app, ":schedule/mode")));
  // For a day only the days are kept, so its neighbours are days and one step passes a whole day.
  const rows = itemsOf(state, shown, isDay ? dayById : rowById);
  // Rows that share a unit, such as the strips of a group, are passed or moved as one.
  const units = movingUnits(state, board.id);
  const unitOf = (each: Row | undefined) => each && units.get(each.id);
  const selected = answerNow(app, ":schedule/selected-ids");
  // The same choice as in a drag: the selection if this row is in it, otherwise the row alone.
  const moving = new Set(
    itemsOf(state, selected?.includes(row.id) ? selected : [row.id], rowById).map(unitOf),
  );
  const first = rows.findIndex((each) => moving.has(unitOf(each)));
  // A drop lands after its target, so moving up means landing after the last row before the
  // neighbouring unit. In [A, B1, B2, C] with B1 and B2 as one unit, C has B2 above it, skips the
  // unit and finds A, which gives [A, C, B1, B2].
  const above = rows.slice(0, first).findLast((each) => unitOf(each) !== unitOf(rows[first - 1]));
  // The next row is enough here. If it opens a group, the drop handler carries the landing on to
  // the end of that group.
  const below = rows[rows.findLastIndex((each) => moving.has(unitOf(each))) + 1];
  // Naming the row lets the drop work with no drag under way. What moves along is worked out again
  // when the event is handled.
  const drop = (target: Target) => event(":schedule/drop-strip", { ...target, "row-id": row.id });
  // Only a day stands before the first day.
  const mayLead = first > 0 && (isDay || list === ":inbox-order");
  // Days are numbered by their order on the board, starting at 1. `append?` places the row at the
  // end of the day rather than right after its bar.
  const days = boardDayIds(state, board.id).map((id, index) =>
    entry(
      app.text("schedule/day-number", "Day %1", [index + 1]),
      ":phosphor/calendar-blank",
      drop({ list: ":board-order", "to-id": id, "append?": true }),
    ),
  );
  // When no unit is left to land after but the list may be led, a null `to-id` stands for its
  // start.
  return [
    ...moveEntries(
      app.text,
      above || mayLead ? drop({ list, "to-id": above?.id ?? null }) : undefined,
      below && drop({ list, "to-id": below.id }),
    ),
    !isDay &&
      days.length > 0 && {
        label: app.text("move-to", "Move to"),
        icon: ":arrow/right",
        popover: { items: days, "menu-opts": { fuzzySearch: days.length > MANY } },
      },
    separator,
  ];
}

function changeEntries(app: App, row: Row): readonly (MenuItem | false | null | undefined)[] {
  const { text } = app;
  const of = { "strip-id": row.id };
  if (row.kind === ":schedule/day") {
    // The derived values may not be there, and a day may have no date. Either way the entry for a
    // day off is left out.
    const { date } = answerNow(app, ":schedule/derived", row.id) ?? {};
    return [
      date !== undefined && {
        label: text("schedule/mark-as-day-off", "Mark as Day Off"),
        icon: ":phosphor/calendar-blank",
        "on-click": event(":schedule/toggle-day-off", { "board-id": row["board-id"] ?? "", date }),
        description: longDayText(calendarDateOf(date)),
      },
      {
        label: text("schedule/delete-day", "Delete day"),
        icon: ":phosphor/trash",
        "on-click": event(":schedule/delete-day", { "day-id": row.id }),
        description:
          dayHoldsMore(heldBy(app), row.id) &&
          text("schedule/with-all-of-day", "With its banners, notes and call sheet"),
      },
    ];
  }
  const banner = entry(
    text("schedule/add-banner-above", "Add banner above"),
    add,
    event(":schedule/add-banner", { "next-id": row.id }),
  );
  const dayBreak = entry(
    text("schedule/add-day-break-below", "Add day break below"),
    ":phosphor/calendar-plus",
    event(":schedule/add-day-break", of),
  );
  // Banners and strips leave the board by the same event, and only the label differs.
  const unschedule = (label: string) =>
    entry(label, ":phosphor/clock-counter-clockwise", event(":schedule/unschedule-strip", of));
  if (row.kind === ":schedule/banner")
    return [
      banner,
      dayBreak,
      separator,
      unschedule(text("schedule/remove-banner-strip", "Remove banner strip")),
    ];
  return [
    banner,
    ...timeEntries(app, row),
    dayBreak,
    separator,
    omitEntry(app, row),
    entry(
      text("schedule/split-strip", "Split strip"),
      ":phosphor/split-vertical",
      event(":schedule/split-strip", of),
    ),
    unschedule(text("schedule/unschedule-strip", "Unschedule strip")),
    Boolean(row["split-from"]) &&
      entry(
        text("schedule/delete-split", "Delete split"),
        ":phosphor/trash",
        event(":schedule/delete-split", of),
      ),
    separator,
    groupEntry(app, row),
  ];
}

function rowEntries(app: App, row: Row): MenuItems {
  if (!answerNow(app, ":write-access?")) return [];
  // A strip in the inbox has no place on the board yet, so the entries for banners, day breaks,
  // travel, setup, splitting and unscheduling are left out.
  if (row.kind === ":schedule/strip" && placeOfRow(heldBy(app), row.id)?.list === ":inbox-order")
    return [...placeEntries(app, row), omitEntry(app, row), separator, groupEntry(app, row)];
  return [...placeEntries(app, row), ...changeEntries(app, row)];
}

export function rowMenu(app: App, row: Row): MenuItems {
  // This entry stays for those who may only read. In a narrow window selecting the row isn't
  // enough, so the inspector's flag is turned on as well.
  const inspect: MenuItem = {
    label: app.text("schedule/inspect", "Show in inspector"),
    icon: ":phosphor/eye",
    "on-click": [
      event(":schedule/select-row", { "row-id": row.id }),
      ...(answerNow(app, ":window/narrow?") ? [event(":ui/toggle-on", { flag: INSPECTOR_FLAG })] : []),
    ],
  };
  const entries = menuEntries(rowEntries(app, row));
  return entries.length > 0 ? [inspect, separator, ...entries] : [inspect];
}

export function sheetMenu(app: App, sheetId: ParagraphId): MenuItems {
  const boardId = answerNow(app, ":schedule/board-id");
  if (!boardId || !answerNow(app, ":write-access?")) return [];
  const board = lookup(answerNow(app, ":schedule/analysis")?.boards, boardId);
  const of = { "sheet-id": sheetId };
  // The omission belongs to the shown board. While the analysis has no such board the sheet counts
  // as not omitted.
  if (board?.["omitted-sheet-ids"].includes(sheetId))
    return [
      entry(
        app.text("schedule/un-omit-sheet", "Un-omit Sheet"),
        ":phosphor/eye",
        event(":schedule/un-omit-sheet", { ...of, "board-id": boardId }),
      ),
    ];
  // Omitting a sheet goes through a confirmation, while taking it back is dispatched directly with
  // its board.
  const omit = entry(
    app.text("schedule/omit-sheet-entry", "Omit Sheet"),
    ":phosphor/eye-closed",
    event(":schedule/confirm-omit-sheet", of),
  );
  // With no strips counted for the sheet on this board there is nothing to omit, so the entry is
  // disabled.
  return [{ ...omit, "disabled?": !lookup(board?.["sheet-strip-counts"], sheetId) }];
}

/** What the inspector offers for the row or sheet that it shows. */
export function inspectorMenu(app: App, id: ParagraphId): MenuItems {
  // An id that belongs to no row is taken for a sheet. The entry that opens the inspector isn't
  // offered from within it.
  const row = rowById(heldBy(app), id);
  return row ? rowEntries(app, row) : sheetMenu(app, id);
}

/** What can be done with all unscheduled strips at once. */
export const inboxEntries = (app: App): readonly (MenuItem | false)[] => [
  Boolean(answerNow(app, ":system/dev?")) && {
    label: app.text("schedule/unschedule-all", "Unschedule all"),
    "on-click": event(":schedule/unschedule-all!"),
  },
  { label: app.text("schedule/auto-sort", "Auto-sort strips"), "on-click": event(":schedule/sort-strips") },
  {
    label: app.text("schedule/group-by-location", "Group by Location"),
    "on-click": event(":schedule/group-inbox-by-location"),
  },
  {
    label: app.text("schedule/move-to-board", "Move to board"),
    "on-click": event(":schedule/auto-schedule"),
  },
];
