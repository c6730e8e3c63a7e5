import { dict } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { linesOfPageCount, pageCountOfLines } from "@model/document/screenplay/page-eighths";
import { isInRanges, shootingDates, weekdayOf } from "../dates";
import { idsOf, plainLabel } from "../document";
import { stripNumber } from "../lookups";
import {
  castNumbers,
  commonAvailability,
  isLocated,
  type Needs,
  ownResources,
  type ResourceIndex,
  resourcesOfItem,
  stripNeeds,
  travelMinutes,
} from "../resources";
import type { Banner, Board, Day, IsoDate, Resource, ScheduleSettings, Sheet, Strip } from "../types";
import {
  complexityWithPages,
  dayStart,
  estimatedMinutes,
  stripLineCount,
  stripSetupMinutes,
  stripShootDuration,
  stripShotCount,
} from "../values";
import type { BoardSummary, Derived, DerivedBoard, DerivedDay, DerivedStrip, ResourceUse } from "./result";

/** A sheet with what holds for it on every board. */
export type KnownSheet = { readonly sheet: Sheet; readonly index: number; readonly needs: Needs };

export type StripInput = {
  readonly kind: "strip";
  readonly strip: Strip;
  readonly known: KnownSheet | undefined;
  readonly depth: number;
};

export type BoardInput = {
  readonly board: Board;
  readonly settings: ScheduleSettings;
  readonly resources: ResourceIndex;
  /** The inbox, and what stands before the first day. */
  readonly unplaced: readonly (StripInput | Banner)[];
  readonly days: readonly { readonly day: Day; readonly items: readonly (StripInput | Banner)[] }[];
};

/** What a sheet learns from one of its strips. */
export type SheetUse = {
  readonly "strip-id": ParagraphId;
  readonly "day-id": ParagraphId | undefined;
  readonly needs: Needs;
  readonly unavailable: readonly ParagraphId[];
  readonly isUnschedulable: boolean;
};

export type BoardResult = {
  readonly paragraphs: ReadonlyMap<ParagraphId, Derived>;
  readonly summary: BoardSummary;
  readonly dates: readonly (readonly [IsoDate, { readonly "day-id": ParagraphId }])[];
  readonly resources: ReadonlyMap<ParagraphId, ResourceUse>;
  readonly sheets: ReadonlyMap<ParagraphId, readonly SheetUse[]>;
};

export const needsFields = ({ resources, sets, set }: Needs) => ({
  "resource-ids": idsOf(resources),
  "cast-ids": castNumbers(resources),
  "set-resource-ids": idsOf(sets),
  "set-resource-id": set?.id,
  "set-name": plainLabel(set),
});

const unavailableOn = (date: IsoDate | undefined, resources: readonly Resource[]): readonly ParagraphId[] =>
  idsOf(resources.filter(({ "available-dates": ranges }) => ranges?.length && !isInRanges(ranges, date)));

function labelFields({ strip, known, depth }: StripInput) {
  const index = known?.index ?? 1;
  const { number, letter } = stripNumber(strip, known?.sheet, index, depth);
  return { "strip-label": number + letter, "strip-index": index, "split-letter": letter || undefined };
}

/** A day while its strips are gone through. */
type OpenDay = {
  readonly id: ParagraphId;
  readonly date: IsoDate | undefined;
  readonly length: number | undefined;
  readonly shot: Needs[];
  previous?: { readonly id: ParagraphId; readonly set: Resource | undefined };
  /** When the next strip begins. Banners move it, too. */
  clock: number;
  minutes: number;
  /** In the eighths that its strips show, so that their column adds up. */
  pages: number;
  shots: number;
};

type Use = { [Key in keyof ResourceUse]: ParagraphId[] };

/** One walk over one board. */
class BoardWalk {
  private readonly paragraphs = new Map<ParagraphId, Derived>();
  private readonly uses = new Map<ParagraphId, Use>();
  private readonly sheets = new Map<ParagraphId, SheetUse[]>();
  private readonly stripIds: ParagraphId[] = [];
  private readonly omittedSheetIds = new Set<ParagraphId>();
  private readonly tooLarge: ParagraphId[] = [];
  private readonly longestDay: number | undefined;
  private isUnschedulable = false;

  constructor(private readonly input: BoardInput) {
    const lengths = [input.settings["day-length"], ...input.days.map(({ day }) => day.length)];
    const given = lengths.filter((length) => typeof length === "number");
    this.longestDay = given.length > 0 ? Math.max(...given) : undefined;
  }

  run(): BoardResult {
    const { board, settings, unplaced, days } = this.input;
    for (const item of unplaced) this.place(item);
    const dates = shootingDates(settings, days.length);
    for (const [index, { day, items }] of days.entries()) this.walkDay(day, items, index, dates[index]);
    this.paragraphs.set(board.id, {
      "longest-day-length": this.longestDay,
      "unschedulable-strip?": this.isUnschedulable,
      "too-large-strips?": this.tooLarge.length > 0,
      "too-large-strip-ids": this.tooLarge,
    } satisfies DerivedBoard);
    return {
      paragraphs: this.paragraphs,
      resources: this.uses,
      sheets: this.sheets,
      dates: dates.map((date, index) => [date, { "day-id": days[index]!.day.id }]),
      summary: {
        "strip-ids": this.stripIds,
        "sheet-strip-counts": dict(Array.from(this.sheets, ([id, uses]) => [id, uses.length])),
        "omitted-sheet-ids": [...this.omittedSheetIds],
      },
    };
  }

  private recordOf(resourceId: ParagraphId): Use {
    const known = this.uses.get(resourceId);
    if (known) return known;
    const use: Use = { "strip-ids": [], "day-ids": [], "unavailable-day-ids": [] };
    this.uses.set(resourceId, use);
    return use;
  }

  private walkDay(day: Day, items: BoardInput["unplaced"], index: number, date: IsoDate | undefined): void {
    const { board, settings, days, resources: known } = this.input;
    const length = day.length ?? settings["day-length"] ?? undefined;
    const clock = dayStart(settings, day);
    const open: OpenDay = { id: day.id, date, length, clock, shot: [], minutes: 0, pages: 0, shots: 0 };
    for (const item of items) this.place(item, open);

    const ofStrips = [...new Set(open.shot.flatMap((needs) => needs.resources))];
    const resources = resourcesOfItem(known, day, ofStrips, ownResources(known, day));
    const unavailable = unavailableOn(date, resources);
    for (const { id } of resources) this.recordOf(id)["day-ids"].push(day.id);
    for (const id of unavailable) this.recordOf(id)["unavailable-day-ids"].push(day.id);
    const location = [...open.shot.flatMap(({ set }) => set ?? []), ...resources].find(isLocated);
    this.paragraphs.set(day.id, {
      "board-id": board.id,
      date,
      "day-of-week": date === undefined ? undefined : weekdayOf(date),
      "day-index": index,
      "day-number": index + 1,
      "total-days": days.length,
      "day-label": `Day ${index + 1} of ${days.length}`,
      "day-short-label": `Day ${index + 1}`,
      "day-length": length,
      "location-resource-id": location?.id,
      "resource-ids": idsOf(resources),
      "cast-ids": castNumbers(resources),
      "unavailable-resource-ids": unavailable,
      "shoot-duration": open.minutes,
      "total-line-count": linesOfPageCount(open.pages),
      shots: day.shots ?? open.shots,
      "overscheduled?": (length ?? 0) < open.minutes,
    } satisfies DerivedDay);
  }

  private place(item: StripInput | Banner, day?: OpenDay): void {
    const boardId = this.input.board.id;
    if (item.kind !== "strip") {
      this.paragraphs.set(item.id, { "board-id": boardId, "day-id": day?.id });
      // Lunch delays what follows. Whether it is part of the working day differs from country to country.
      if (day) day.clock += item["shoot-duration"] ?? 0;
      return;
    }
    const { strip, known } = item;
    const needs = stripNeeds(this.input.resources, strip, known?.sheet, known?.needs);
    const isShot = !strip["omitted?"];
    const derived: DerivedStrip = Object.assign(
      { "board-id": boardId },
      needsFields(needs),
      this.timeOn(isShot ? day : undefined, item, needs),
      isShot && day && commonAvailability(needs.resources)?.length === 0
        ? { "unschedulable-resources?": true }
        : {},
      isShot ? labelFields(item) : {},
    );
    this.paragraphs.set(strip.id, derived);
    if (isShot) this.count(item, needs, derived);
    else if (known) this.omittedSheetIds.add(known.sheet.id);
  }

  /** The times of a strip, which move the day's clock on. */
  private timeOn(day: OpenDay | undefined, { strip, known }: StripInput, needs: Needs) {
    const sheet = known?.sheet;
    const previous = day?.previous;
    const travel = previous ? travelMinutes(previous.set, needs.set) : 0;
    const { settings } = this.input;
    const shoot = stripShootDuration(settings, sheet, strip);
    const total = stripSetupMinutes(sheet, strip) + travel + shoot;
    const times = {
      "total-duration": total,
      "travel-part": travel,
      "shoot-part": shoot,
      "estimated-duration": estimatedMinutes(settings, complexityWithPages(sheet, strip)),
      "too-large?": (this.longestDay ?? 0) < total,
    };
    if (!day) return times;
    const onDay = {
      "day-id": day.id,
      "prev-strip-id": previous?.id,
      "prev-set-resource-id": previous?.set?.id,
      "unavailable-resource-ids": unavailableOn(day.date, needs.resources),
      "wont-fit?": (day.length ?? 0) < day.minutes + shoot,
      "start-time": day.clock,
      "end-time": day.clock + total,
    };
    day.previous = { id: strip.id, set: needs.set };
    day.shot.push(needs);
    day.clock += total;
    day.minutes += total;
    day.pages += pageCountOfLines(stripLineCount(sheet, strip));
    day.shots += stripShotCount(sheet, strip);
    return Object.assign(times, onDay);
  }

  private count({ strip, known }: StripInput, needs: Needs, derived: DerivedStrip): void {
    this.stripIds.push(strip.id);
    if (derived["too-large?"]) this.tooLarge.push(strip.id);
    for (const { id } of needs.resources) this.recordOf(id)["strip-ids"].push(strip.id);
    const dayId = derived["day-id"];
    const isUnschedulable = Boolean(derived["unschedulable-resources?"]);
    this.isUnschedulable ||= isUnschedulable;
    if (!known) return;
    const unavailable = derived["unavailable-resource-ids"] ?? [];
    const use = { "strip-id": strip.id, "day-id": dayId, needs, unavailable, isUnschedulable };
    this.sheets.set(known.sheet.id, [...(this.sheets.get(known.sheet.id) ?? []), use]);
  }
}

/** Days, dates, places, resources and times of one board. */
export const boardDerivation = (input: BoardInput): BoardResult => new BoardWalk(input).run();
