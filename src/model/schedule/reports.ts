import type { Keyword } from "@model/data";
import { formatDateMdy } from "@model/document/dates";
import { calendarDateOf } from "./dates";
import type { IsoDate } from "./types";

const reportLabels = new Map<Keyword, string>([
  [":call-sheet", "Call Sheet"],
  [":oneliner", "One Line Schedule"],
  [":shot-list", "Shot List"],
  [":storyboard", "Storyboard"],
  [":sides", "Scene Sides"],
  [":dood", "DOOD"],
]);

export const reportKindLabel = (kind: Keyword | null | undefined): string =>
  reportLabels.get(kind ?? ":call-sheet") ?? "Call Sheet";

/** "Pilot - Call Sheet 03/15/2027" */
export const reportTitle = (title: string, kind: Keyword | null | undefined, date?: IsoDate | null): string =>
  `${title} - ${reportKindLabel(kind)}${date ? ` ${formatDateMdy(calendarDateOf(date))}` : ""}`;
