import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isInRanges, shootingDates } from "../dates";
import { boardDays, boardOrder, boardPath, boardSettings, boardStrips, sheetById } from "../document";
import { commonAvailability, needsOf, resourceIndexOf, travelMinutes } from "../resources";
import type { DateRange, Day, IsoDate, Resource, Strip } from "../types";
import { stripSetupMinutes, stripShootDuration } from "../values";
import { insertOps, type Ops, setFieldsOps } from "./basics";
import { newDayParagraph, placeRowsOps } from "./rows";

/** A day of the board, or one that may be added to it. */
type Candidate = {
  readonly day: Day | undefined;
  readonly date: IsoDate | undefined;
  readonly minutes: number;
};

type Task = {
  readonly strip: Strip;
  readonly set: Resource | undefined;
  readonly setup: number;
  readonly shoot: number;
  /** When all its resources can come; without any limit, always. */
  readonly available: readonly DateRange[] | undefined;
};

type PlannedDay = { readonly day: Day | undefined; readonly tasks: readonly Task[] };

function autoScheduleInput(state: HoldsDocument, boardId: ParagraphId) {
  const settings = boardSettings(state, boardId);
  const index = resourceIndexOf(state);
  const tasks = boardStrips(state, boardId)
    .filter((strip) => !strip["omitted?"])
    .map((strip): Task => {
      const sheet = sheetById(state, strip["sheet-id"]);
      const { resources, set } = needsOf(state, strip.id, index);
      const shoot = stripShootDuration(settings, sheet, strip);
      return {
        strip,
        set,
        setup: stripSetupMinutes(sheet, strip),
        shoot,
        available: commonAvailability(resources),
      };
    });
  const existing = boardDays(state, boardId);
  const dates = shootingDates(settings, 2 * tasks.length);
  const days = Array.from({ length: 2 * tasks.length }, (_, k): Candidate => {
    const day = existing[k];
    return { day, date: dates[k], minutes: day?.length ?? settings["day-length"] ?? 0 };
  });
  return { days, tasks };
}

/** The minutes that the strip takes of the day, if it can be shot on it after the previous one. */
function fitsInDay(
  day: Candidate,
  minutesLeft: number,
  previous: Task | undefined,
  task: Task,
): number | undefined {
  if (task.available && !isInRanges(task.available, day.date)) return undefined;
  const minutes = task.shoot + task.setup + (previous ? travelMinutes(previous.set, task.set) : 0);
  return minutes <= minutesLeft ? minutes : undefined;
}

/** Fills day after day with the strips in their order, never looking ahead. Nothing when the days run out. */
export function autoSchedule(state: HoldsDocument, boardId: ParagraphId): readonly PlannedDay[] | undefined {
  const { days, tasks } = autoScheduleInput(state, boardId);
  const plan: PlannedDay[] = [];
  let next = 0;
  for (const candidate of days) {
    if (next === tasks.length) break;
    const placed: Task[] = [];
    for (let left = candidate.minutes; next < tasks.length; next++) {
      const minutes = fitsInDay(candidate, left, placed.at(-1), tasks[next]!);
      if (minutes === undefined) break;
      placed.push(tasks[next]!);
      left -= minutes;
    }
    plan.push({ day: candidate.day, tasks: placed });
  }
  return next === tasks.length ? plan : undefined;
}

/** New days go to the end of the board. Each strip keeps the duration that it was planned with. */
export function autoScheduleOps(
  state: HoldsDocument,
  plan: readonly PlannedDay[],
  boardId: ParagraphId,
): Ops {
  const days = plan.map(({ day }) => day ?? newDayParagraph(boardId));
  const added = days.filter((_, k) => !plan[k]!.day);
  return [
    ...insertOps(boardPath(boardId, ":board-order"), boardOrder(state, boardId).at(-1), added),
    ...plan.flatMap(({ tasks }, k) =>
      placeRowsOps(
        state,
        boardId,
        tasks.map(({ strip }) => strip.id),
        ":board-order",
        days[k]!.id,
      ),
    ),
    ...plan.flatMap(({ tasks }) =>
      tasks.flatMap(({ strip, shoot }) => setFieldsOps(strip, { "shoot-duration": shoot })),
    ),
  ];
}
