import type { Keyword } from "@model/data";
import { monthNames } from "@model/document/dates";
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

/** "Pilot - Call Sheet March 15, 2027": in figures, others would read another day. */
export function reportTitle(title: string, kind: Keyword | null | undefined, date?: IsoDate | null): string {
  const { year, month, day } = (date && calendarDateOf(date)) || {};
  return `${title} - ${reportKindLabel(kind)}${month ? ` ${monthNames[month - 1]} ${day}, ${year}` : ""}`;
}
