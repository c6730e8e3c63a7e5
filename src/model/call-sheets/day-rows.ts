// The rows of one shooting day, as the call sheet and the one-line schedule tell them.
import type { Contact } from "@model/contacts/contacts";
import { type Dict, lookup } from "@model/data";
import { clockText, formatMinutes12h } from "@model/document/dates";
import type { ParagraphId } from "@model/document/rich-text";
import { titleCase } from "@model/document/text-patterns";
import { derivedOf, type ScheduleAnalysis } from "@model/schedule/derivation/result";
import {
  boardById,
  boardDayGroups,
  boardSettings,
  isStrip,
  itemsOf,
  resourceById,
  rowById,
} from "@model/schedule/document";
import { type DayHeading, dashIfBlank, dayHeading } from "@model/schedule/lookups";
import { type RowValues, rowValues, sceneOf } from "@model/schedule/row-values";
import { type HoldsScripts, numberInSeries } from "@model/schedule/strip-lists";
import type { Banner, Resource, Strip } from "@model/schedule/types";

/** What the papers of a schedule are made from. */
export type ReportSource = HoldsScripts & {
  readonly analysis: ScheduleAnalysis | undefined;
  readonly contacts: Dict<string, Partial<Contact> | null> | undefined;
  readonly projectName: string;
  /** Tells minutes after midnight in the writer's language. */
  readonly clock?: (minutes: number) => string;
};

export const contactOf = ({ contacts }: ReportSource, resource: Resource | undefined): Partial<Contact> =>
  lookup(contacts, resource?.["contact-id"] ?? "") ?? {};

type ShotStrip = {
  readonly strip: Strip;
  readonly values: RowValues;
  readonly set: Resource | undefined;
  /** Only where the set first comes up in the day. */
  readonly address: string;
};

/** Omitted strips aren't shot, so no paper has them. */
function dayItems(source: ReportSource, ids: readonly ParagraphId[]): readonly (Banner | ShotStrip)[] {
  const seen = new Set<Resource | undefined>();
  return itemsOf(source, ids, rowById).flatMap((row): (Banner | ShotStrip)[] => {
    if (row.kind === ":schedule/banner") return [row];
    if (!isStrip(row) || row["omitted?"]) return [];
    const scene = sceneOf(source, source.analysis, row);
    const set = resourceById(
      source,
      scene.derived["set-resource-id"] ?? scene.sheetDerived["set-resource-id"],
    );
    const address = seen.has(set) ? "" : (set?.address ?? "");
    seen.add(set);
    const settings = boardSettings(source, row["board-id"]);
    return [{ strip: row, values: rowValues(settings, scene), set, address }];
  });
}

export type ShootRow = {
  readonly id: ParagraphId;
  readonly type: ":shoot";
  readonly scene: string;
  readonly time: string;
  /** Minutes of shooting and setup. */
  readonly duration: number;
  readonly cast: string;
  readonly location: string;
  readonly "location-phone": string | undefined;
  readonly "location-contact": string | undefined;
  readonly "location-email": string | undefined;
  /** What was typed for the strip, else its synopsis. */
  readonly notes: string;
  readonly "own-notes": string;
  readonly episode: number | undefined;
};

/** A banner, or the move to another set. */
export type BannerRow = {
  /** Of the banner, or of the strip that is shot after the move. */
  readonly id: ParagraphId;
  readonly type: ":banner";
  /** The scene that it comes before, if one follows. */
  readonly "before-id"?: ParagraphId | undefined;
  /** Between which the company moves. */
  readonly sets?: readonly [from: string, to: string];
  readonly synopsis: string;
  readonly duration?: number | null;
  readonly time?: string;
  readonly notes?: string;
};

function shootRow(source: ReportSource, { strip, values, set, address }: ShotStrip): ShootRow {
  const { "start-time": start, "travel-part": travel = 0 } = derivedOf(source.analysis, strip.id);
  const contact = contactOf(source, set);
  return {
    id: strip.id,
    type: ":shoot",
    scene: numberInSeries(source, values["strip-number"], values["episode-number"]),
    time: start === undefined ? "" : (source.clock ?? formatMinutes12h)(start + travel),
    duration: values["shoot-duration"] + values["setup-time"],
    cast: dashIfBlank(values.cast),
    location: [titleCase(values.set ?? ""), address].filter(Boolean).join("\n\n"),
    "location-phone": contact["phone-number"],
    "location-contact": contact.name,
    "location-email": contact.email,
    notes: strip.notes?.t || values.synopsis || "",
    "own-notes": strip.notes?.t ?? "",
    episode: values["episode-number"],
  };
}

/** "Lunch (60 min)": beside times of day "01:00" would be read as one. */
export const withMinutes = (words: string, minutes: number | null | undefined): string =>
  minutes ? `${words} (${minutes} min)` : words;

export function scheduleRows(
  source: ReportSource,
  ids: readonly ParagraphId[],
): readonly (ShootRow | BannerRow)[] {
  const rows: (ShootRow | BannerRow)[] = [];
  let previousSet = "";
  for (const item of dayItems(source, ids)) {
    if (!("strip" in item)) {
      const { id, content, "shoot-duration": duration } = item;
      rows.push({ id, type: ":banner", synopsis: content?.t ?? "", duration });
      continue;
    }
    const set = titleCase(item.values.set ?? "");
    const travel = derivedOf(source.analysis, item.strip.id)["travel-part"] ?? 0;
    const synopsis = `Move from ${previousSet} to ${set}`;
    if (travel > 0)
      rows.push({
        id: item.strip.id,
        type: ":banner",
        time: clockText(travel),
        duration: travel,
        sets: [dashIfBlank(previousSet), dashIfBlank(set)],
        synopsis,
        notes: item.strip.notes?.t,
      });
    rows.push(shootRow(source, item));
    previousSet = set;
  }
  return rows.map((row, index) =>
    row.type === ":banner"
      ? { ...row, "before-id": rows.slice(index).find(({ type }) => type === ":shoot")?.id }
      : row,
  );
}

/** A banner has its text and its length as `synopsis`: the day's total leaves it out. */
export type OnelinerRow = Partial<
  Pick<RowValues, "strip-number" | "ie" | "set" | "synopsis" | "time" | "pages" | "script-day" | "cast">
> & { readonly id: ParagraphId; readonly "shoot-duration": string; readonly address?: string };

export type OnelinerDay = {
  readonly id: ParagraphId;
  readonly "day-label": DayHeading;
  readonly "total-line-count": number;
  readonly "shoot-duration": string;
  readonly "board-order": readonly OnelinerRow[];
};

export type OnelinerData = {
  readonly project: { readonly name: string };
  readonly "oneliner-days": readonly OnelinerDay[];
};

const clockOrBlank = (minutes: number | null | undefined): string =>
  typeof minutes === "number" ? clockText(minutes) : "";

function onelinerRow(source: ReportSource, item: Banner | ShotStrip): OnelinerRow {
  if (!("strip" in item))
    return {
      id: item.id,
      synopsis: withMinutes(item.content?.t ?? "", item["shoot-duration"]),
      "shoot-duration": "",
    };
  const { values, strip, address } = item;
  const { ie, set, synopsis, time, pages, cast } = values;
  return {
    id: strip.id,
    ie,
    set,
    synopsis,
    time,
    pages,
    cast,
    address,
    "strip-number": numberInSeries(source, values["strip-number"], values["episode-number"]),
    "script-day": values["script-day"],
    // With setup and the way there, as in the day's total.
    "shoot-duration": clockOrBlank(derivedOf(source.analysis, strip.id)["total-duration"]),
  };
}

export function onelinerData(source: ReportSource, boardId: ParagraphId | undefined): OnelinerData {
  const days = boardDayGroups(source, boardId).map(({ "day-id": id, "board-order": ids }): OnelinerDay => {
    const derived = derivedOf(source.analysis, id);
    return {
      id,
      "day-label": dayHeading(derived),
      "total-line-count": derived["total-line-count"] ?? 0,
      "shoot-duration": clockOrBlank(derived["shoot-duration"]),
      "board-order": dayItems(source, ids).map((item) => onelinerRow(source, item)),
    };
  });
  const board = boardById(source, boardId);
  const version = board?.["main?"] ? undefined : board?.label?.t.trim();
  return {
    project: { name: [source.projectName, version].filter(Boolean).join(" – ") },
    "oneliner-days": days.filter((day) => day["board-order"].length > 0),
  };
}
