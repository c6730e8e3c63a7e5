import { handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { type Keyword, setOf } from "@model/data";
import type { PlainDate } from "@model/document/dates";
import type { ParagraphId } from "@model/document/rich-text";
import {
  isInRanges,
  mergeDateRanges,
  nthShootingDate,
  subtractDateRange,
  toIsoDate,
} from "@model/schedule/dates";
import { boardDayIds, boardSettings, resourceById } from "@model/schedule/document";
import { unplannedStrips } from "@model/schedule/operations/auto-schedule";
import { setFieldsOps } from "@model/schedule/operations/basics";
import type { AvailabilityStatus, DateRange, IsoDate, Resource } from "@model/schedule/types";
import { editing, inSchedule, shownBoardId } from "../state";

type OfResource = { readonly "resource-id": ParagraphId };
type Picked = IsoDate | PlainDate;

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule/set-availability": OfResource & { readonly status: AvailabilityStatus };
    ":schedule.resource/toggle-held-day": OfResource & { readonly date?: Picked | null };
    ":schedule.resource/set-available-whole-shoot": OfResource;
    ":schedule.resource/set-always-available": OfResource;
    ":schedule.resource/clear-availability": OfResource;
    /**
     * One click in the calendar, with the day or the picker's range. Two clicks add the dates between them, or cut
     * them out when both lie in one window.
     */
    ":schedule.resource/edit-date-col": OfResource & {
      readonly col?: Keyword;
      readonly date?: Picked | { readonly from: Picked; readonly to?: Picked } | null;
    };
  }
}

const changing = (state: State, id: ParagraphId, fields: Partial<Resource>) =>
  editing(setFieldsOps(resourceById(state, id), fields));

handle(":schedule/set-availability", ({ state }, { "resource-id": id, status }) =>
  changing(state, id, { "availability-status": status }),
);

handle(":schedule.resource/set-always-available", ({ state }, { "resource-id": id }) =>
  changing(state, id, { "available-dates": null }),
);

handle(":schedule.resource/clear-availability", ({ state }, { "resource-id": id }) =>
  changing(state, id, { "availability-status": ":unknown", "available-dates": [] }),
);

handle(":schedule.resource/toggle-held-day", ({ state }, { "resource-id": id, date }) => {
  const day = toIsoDate(date);
  const held = resourceById(state, id)?.["held-days"] ?? setOf<IsoDate>();
  return day
    ? changing(state, id, { "held-days": held.has(day) ? held.delete(day) : held.add(day) })
    : undefined;
});

handle(":schedule.resource/set-available-whole-shoot", ({ state }, { "resource-id": id }) => {
  const boardId = shownBoardId(state);
  const settings = boardSettings(state, boardId);
  const from = settings["shooting-date"];
  // Strips without a day get some that aren't there yet: as many as automatic scheduling may add.
  const added = boardId ? 2 * unplannedStrips(state, boardId).length : 0;
  const to = nthShootingDate(settings, boardDayIds(state, boardId).length + added - 1);
  return from && to && from <= to ? changing(state, id, { "available-dates": [{ from, to }] }) : undefined;
});

function withPicked(ranges: readonly DateRange[], picked: DateRange, mayCut: boolean): readonly DateRange[] {
  const target = mayCut && ranges.find(({ from, to }) => from <= picked.from && picked.to <= to);
  return mergeDateRanges(target ? subtractDateRange(ranges, target, picked) : [...ranges, picked]);
}

const resetPicker = { "apply-ops": [{ p: inSchedule(":day-picker"), set: null }] };

handle(":schedule.resource/edit-date-col", ({ state }, { "resource-id": id, date }) => {
  const ends = date && typeof date === "object" && "from" in date ? [date.from, date.to] : [date];
  const days = ends.flatMap((end) => toIsoDate(end) ?? []);
  const ranges = resourceById(state, id)?.["available-dates"] ?? [];
  const first = state.edit?.schedule?.["day-picker"];
  if (first?.["resource-id"] !== id) {
    const [selected] = days;
    const picking = selected
      ? { "resource-id": id, selected, "remove?": isInRanges(ranges, selected) }
      : null;
    return { "apply-ops": [{ p: inSchedule(":day-picker"), set: picking }] };
  }
  const all = [first.selected, ...days].sort();
  const picked = { from: all[0]!, to: all.at(-1)! };
  return {
    ...changing(state, id, { "available-dates": withPicked(ranges, picked, first["remove?"]) }),
    ...resetPicker,
  };
});
