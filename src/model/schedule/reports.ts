import type { Keyword } from "@model/data";
import { monthNames } from "@model/document/dates";
import type { Text } from "@model/texts/texts";
import { calendarDateOf } from "./dates";
import type { IsoDate } from "./types";

/** What a distribution holds; without a kind it is the script. */
export function kindText(text: Text, kind: Keyword | null | undefined): string {
  switch (kind) {
    case undefined:
      return text("script", "Script");
    case ":oneliner":
      return text("schedule/one-line-schedule", "One Line Schedule");
    case ":shot-list":
      return text("schedule/shot-list", "Shot List");
    case ":storyboard":
      return text("schedule/storyboard", "Storyboard");
    case ":sides":
      return text("schedule/scene-sides", "Scene Sides");
    case ":dood":
      return "DOOD";
    default:
      return text("schedule/call-sheet", "Call Sheet");
  }
}

export const reportKindLabel = (kind: Keyword | null | undefined): string =>
  kindText((_, english) => english, kind ?? ":call-sheet");

/** "Pilot - Call Sheet March 15, 2027": in figures, others would read another day. */
export function reportTitle(title: string, kind: Keyword | null | undefined, date?: IsoDate | null): string {
  const { year, month, day } = (date && calendarDateOf(date)) || {};
  return `${title} - ${reportKindLabel(kind)}${month ? ` ${monthNames[month - 1]} ${day}, ${year}` : ""}`;
}
