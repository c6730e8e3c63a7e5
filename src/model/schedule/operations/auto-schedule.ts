import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isInRanges, shootingDates } from "../dates";
import {
  boardDayGroups,
  boardDays,
  boardOrder,
  boardPath,
  boardSettings,
  boardStrips,
  sheetById,
  shotStrips,
} from "../document";
import { commonAvailability, needsOf, resourceIndexOf, travelMinutes } from "../resources";
import type { DateRange, Day, IsoDate, Resource, Strip } from "../types";
import { stripSetupMinutes, stripShootDuration } from "../values";
import { insertOps, type Ops, setFieldsOps } from "./basics";
import { newDayParagraph, placeRowsOps } from "./rows";

/** A day of the board, or one that may be added to it. */
type Candidate = {
  readonly day: Day | undefined;
  readonly date: IsoDate | undefined;
  /** What its own strips leave of it. */
  readonly minutes: number;
  /** The last of its own strips. */
  readonly last: Task | undefined;
};

type Task = {
  readonly strip: Strip;
  readonly set: Resource | undefined;
  readonly setup: number;
  readonly shoot: number;
  /** When all its resources can come; without any limit, always. */
  readonly available: readonly DateRange[] | undefined;
};

/** The tasks follow the day's own strips, of which `after` is the last. */
type PlannedDay = {
  readonly day: Day | undefined;
  readonly after: Strip | undefined;
  readonly tasks: readonly Task[];
};

/** Those that are shot and have no day yet, the inbox first. */
export function unplannedStrips(state: HoldsDocument, boardId: ParagraphId): readonly Strip[] {
  const planned = new Set(boardDayGroups(state, boardId).flatMap((group) => group["board-order"]));
  return boardStrips(state, boardId).filter((strip) => !strip["omitted?"] && !planned.has(strip.id));
}

const minutesAfter = (previous: Task | undefined, { shoot, setup, set }: Task): number =>
  shoot + setup + (previous ? travelMinutes(previous.set, set) : 0);

function autoScheduleInput(state: HoldsDocument, boardId: ParagraphId, today: IsoDate | undefined) {
  const settings = boardSettings(state, boardId);
  const index = resourceIndexOf(state);
  const taskOf = (strip: Strip): Task => {
    const sheet = sheetById(state, strip["sheet-id"]);
    const { resources, set } = needsOf(state, strip.id, index);
    const shoot = stripShootDuration(settings, sheet, strip);
    const setup = stripSetupMinutes(sheet, strip);
    return { strip, set, setup, shoot, available: commonAvailability(resources) };
  };
  const tasks = unplannedStrips(state, boardId).map(taskOf);
  const existing = boardDays(state, boardId);
  const count = existing.length + 2 * tasks.length;
  const dates = shootingDates(settings, count);
  const isPast = (k: number) => today !== undefined && dates[k] !== undefined && dates[k] < today;
  // Until a past day has scenes, each has room: people also plan before they set the dates right.
  const hasBegun = existing.some((day, k) => isPast(k) && shotStrips(state, day.id).length > 0);
  const days = Array.from({ length: count }, (_, k): Candidate => {
    const day = existing[k];
    const own = shotStrips(state, day?.id).map(taskOf);
    const taken = own.reduce((sum, task, at) => sum + minutesAfter(own[at - 1], task), 0);
    const length = day?.length ?? settings["day-length"] ?? 0;
    // Scenes that come after the last day get a new one, whatever its date.
    const isOver = hasBegun && day !== undefined && isPast(k);
    const minutes = isOver ? Number.NEGATIVE_INFINITY : length - taken;
    return { day, date: dates[k], minutes, last: own.at(-1) };
  });
  return { days, tasks };
}

const canComeOn = (day: Candidate, { available }: Task): boolean =>
  !available || isInRanges(available, day.date);

type Plan = {
  readonly days: readonly PlannedDay[];
  /** Those for which no day has room while all their resources can come. */
  readonly left: readonly Strip[];
};

/** In order, a strip that finds no room ends the day. One whose people can't come that day steps aside. */
function fillDays(days: readonly Candidate[], tasks: readonly Task[], isInOrder: boolean): Plan {
  const waiting = [...tasks];
  const plan: PlannedDay[] = [];
  for (const candidate of days) {
    if (waiting.length === 0) break;
    const placed: Task[] = [];
    let left = candidate.minutes;
    for (let next = 0; next < waiting.length; ) {
      const task = waiting[next]!;
      const minutes = minutesAfter(placed.at(-1) ?? candidate.last, task);
      const canCome = canComeOn(candidate, task);
      if (canCome && minutes <= left) {
        placed.push(...waiting.splice(next, 1));
        left -= minutes;
      } else if (canCome && isInOrder) break;
      else next++;
    }
    plan.push({ day: candidate.day, after: candidate.last?.strip, tasks: placed });
  }
  return { days: plan, left: waiting.map(({ strip }) => strip) };
}

const lastDate = ({ available }: Task): IsoDate =>
  available
    ?.map(({ to }) => to)
    .sort()
    .at(-1) ?? "9999-12-31";

/**
 * Strips that have a day stay there, and none joins them on a day before `today`. Keeps the others' order if it can.
 * Otherwise those go first whose actors have to leave first.
 */
export function autoSchedule(state: HoldsDocument, boardId: ParagraphId, today?: IsoDate): Plan {
  const { days, tasks } = autoScheduleInput(state, boardId, today);
  const byLastDate = (a: Task, b: Task) => lastDate(a).localeCompare(lastDate(b));
  const inOrder = fillDays(days, tasks, true);
  return inOrder.left.length > 0 ? fillDays(days, tasks.toSorted(byLastDate), false) : inOrder;
}

/** New days go to the end of the board. Each strip keeps the duration that it was planned with. */
export function autoScheduleOps(state: HoldsDocument, { days: plan }: Plan, boardId: ParagraphId): Ops {
  const days = plan.map(({ day }) => day ?? newDayParagraph(boardId));
  const added = days.filter((_, k) => !plan[k]!.day);
  return [
    ...insertOps(boardPath(boardId, ":board-order"), boardOrder(state, boardId).at(-1), added),
    ...plan.flatMap(({ tasks, after }, k) =>
      placeRowsOps(
        state,
        boardId,
        tasks.map(({ strip }) => strip.id),
        ":board-order",
        after?.id ?? days[k]!.id,
      ),
    ),
    ...plan.flatMap(({ tasks }) =>
      tasks.flatMap(({ strip, shoot }) => setFieldsOps(strip, { "shoot-duration": shoot })),
    ),
  ];
}
