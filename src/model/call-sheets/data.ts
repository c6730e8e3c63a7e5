// All that the elements of a call sheet read of one day. None of it is stored.
import { type Dict, dictById, entries, lookup } from "@model/data";
import { clockText, formatDateShort } from "@model/document/dates";
import type { ParagraphId } from "@model/document/rich-text";
import { groupBy } from "@model/production/group-by";
import { calendarDateOf, dateAt } from "@model/schedule/dates";
import { derivedOf, resourceUse } from "@model/schedule/derivation/result";
import {
  boardDayGroups,
  boardDays,
  boardSettings,
  dayById,
  entryById,
  idsOf,
  itemsOf,
  placeOfRow,
  resourceById,
  scheduleBoards,
} from "@model/schedule/document";
import {
  type DayHeading,
  dashIfBlank,
  dayDepartmentNotes,
  dayHeading,
  dayKeyContacts,
  dayNotice,
  daySettingOrDefault,
} from "@model/schedule/lookups";
import { idsMeaning } from "@model/schedule/resources";
import { resourceName } from "@model/schedule/row-values";
import { scriptTitle } from "@model/schedule/strip-lists";
import type { Board, CastCall, Day, DayNotice, IsoDate, KeyContact, Resource } from "@model/schedule/types";
import { dayStart } from "@model/schedule/values";
import { type BannerRow, contactOf, type ReportSource, type ShootRow, scheduleRows } from "./day-rows";
import { crewDepartments, departmentOfKey } from "./departments";

type Rows<Name extends string, Row> = { readonly [Key in Name]: Dict<ParagraphId, Row> } & {
  readonly [Key in `${Name}-order`]: readonly ParagraphId[];
};

export type CallSheetData = Rows<"shoot-schedule" | "advance-schedule", ShootRow> &
  Rows<"talent", ReturnType<typeof talentRow>> &
  Rows<"crew", ReturnType<typeof crewRow>> &
  Rows<"background", ReturnType<typeof backgroundRow>> & {
    readonly info: {
      readonly "crew-call-at": string;
      readonly "day-number": number | undefined;
      readonly "day-label": string | undefined;
      readonly "total-days": number | undefined;
      readonly date: IsoDate | undefined;
      readonly note: string | null | undefined;
    };
    readonly project: { readonly name: string };
    readonly "script-info": { readonly "revision-name"?: string };
    readonly schedule: readonly (ShootRow | BannerRow)[];
    readonly "advance-schedule-title": DayHeading | undefined;
    readonly departments: readonly string[];
    readonly "department-notes": readonly { readonly name: string; readonly note: string }[];
    readonly "key-contacts": readonly KeyContact[];
    readonly notice: DayNotice;
    readonly "day-setting": unknown;
  };

/** S on the first working day on this board, F on the last. */
function workStatus({ analysis }: ReportSource, board: Board, day: Day, resource: Resource): string {
  const dayIds = resourceUse(analysis, board.id, resource.id)["day-ids"];
  return `${dayIds[0] === day.id ? "S" : ""}W${dayIds.at(-1) === day.id ? "F" : ""}`;
}

/** What was typed for somebody on this day, else what holds for all days. */
function callOf(source: ReportSource, day: Day, resource: Resource) {
  const call = idsMeaning(source, resource).flatMap((id) => lookup(day["cast-calls"], id) ?? [])[0];
  return (field: keyof CastCall) => call?.[field] ?? resource[field]?.t;
}

function talentRow(source: ReportSource, day: Day, resource: Resource, status: string) {
  const { name, email, "phone-number": phone } = contactOf(source, resource);
  const told = callOf(source, day, resource);
  return {
    id: resource.id,
    "int-id": resource["int-id"],
    role: dashIfBlank(resourceName(resource)),
    name: dashIfBlank(name),
    contact: dashIfBlank([phone, email].filter((each) => each?.trim()).join(" - ")),
    status,
    remarks: told("remarks"),
    "hmw-at": told("hmw-at"),
    "call-at": told("call-at"),
    "blk-rhs-at": told("blk-rhs-at"),
    "pickup-at": told("pickup-at"),
  };
}

/** Whoever has no call of their own comes with the crew. */
function crewRow(source: ReportSource, day: Day, resource: Resource, crewCall: string) {
  const ownCall = callOf(source, day, resource)("call-at") ?? "";
  return {
    id: resource.id,
    department: dashIfBlank(resource.department),
    role: dashIfBlank(resource.content?.t),
    name: dashIfBlank(contactOf(source, resource).name),
    "call-at": ownCall || crewCall,
    "own-call-at": ownCall,
  };
}

const backgroundRow = ({ id, quantity, content }: Resource) => ({
  id,
  qty: quantity,
  category: content?.t,
  "arrive-at": "",
  "ready-at": "",
});

function revisionName(source: ReportSource, board: Board): string | undefined {
  const [scriptId, entryId] = Array.from(entries(board["script-entries"]))[0] ?? [];
  const entry = entryById(source, entryId);
  if (!scriptId || !entry) return undefined;
  const pushedAt = entry["pushed-at"];
  const name =
    entry.description || (pushedAt ? formatDateShort(calendarDateOf(dateAt(pushedAt.getTime()))) : "");
  return `${scriptTitle(source, scriptId)} - ${name}`;
}

const shootRows = (rows: readonly (ShootRow | BannerRow)[]) => rows.filter((row) => row.type === ":shoot");

/** Nothing for a day that stands on no board. */
export function buildCallSheetData(
  source: ReportSource,
  dayId: ParagraphId | undefined,
): CallSheetData | undefined {
  const day = dayById(source, dayId);
  const board = placeOfRow(source, dayId)?.board;
  const groups = boardDayGroups(source, board?.id);
  const position = groups.findIndex((group) => group["day-id"] === dayId);
  if (!day || !board || position < 0) return undefined;

  const derived = derivedOf(source.analysis, day.id);
  const next = groups[position + 1];
  const schedule = scheduleRows(source, groups[position]!["board-order"]);
  const [shot, advance] = [shootRows(schedule), shootRows(scheduleRows(source, next?.["board-order"] ?? []))];
  const resources = itemsOf(source, derived["resource-ids"], resourceById);
  const ofKind = (kind: Resource["tag-kind"]) =>
    resources
      .filter((each) => each["tag-kind"] === kind)
      .sort((a, b) => (a["int-id"] ?? 0) - (b["int-id"] ?? 0));
  const talent = ofKind(":tag/cast").map((each) =>
    talentRow(source, day, each, workStatus(source, board, day, each)),
  );
  const crewCall = clockText(day["crew-call"] ?? dayStart(boardSettings(source, board.id), day));
  const byDepartment = groupBy(ofKind(":tag/crew"), ({ department }) => department ?? "");
  const crew = [...byDepartment.values()].flat().map((each) => crewRow(source, day, each, crewCall));
  const background = ofKind(":tag/extra").map(backgroundRow);
  const notes = dayDepartmentNotes(source, day.id).map(({ name, note }) => ({
    name: departmentOfKey(name),
    note,
  }));
  return {
    info: {
      ...source.document?.format?.schedule?.info,
      "crew-call-at": crewCall,
      "day-number": derived["day-number"],
      "day-label": derived["day-label"],
      "total-days": derived["total-days"],
      date: derived.date,
      note: day.note,
    },
    project: { name: source.projectName },
    "script-info": { "revision-name": revisionName(source, board) },
    schedule,
    "shoot-schedule": dictById(shot),
    "shoot-schedule-order": idsOf(shot),
    talent: dictById(talent),
    "talent-order": idsOf(talent),
    crew: dictById(crew),
    "crew-order": idsOf(crew),
    background: dictById(background),
    "background-order": idsOf(background),
    "advance-schedule": dictById(advance),
    "advance-schedule-order": idsOf(advance),
    "advance-schedule-title": next && dayHeading(derivedOf(source.analysis, next["day-id"])),
    // A note stays when its department has got another name since.
    departments: [...new Set([...crewDepartments(source), ...notes.map(({ name }) => name)])],
    "department-notes": notes,
    "key-contacts": dayKeyContacts(source, day.id),
    notice: dayNotice(source, day.id),
    "day-setting": daySettingOrDefault(source, day.id),
  };
}

/** Of all boards. */
export const daysWithCallSheets = (source: ReportSource): readonly (readonly [label: string, day: Day])[] =>
  scheduleBoards(source)
    .flatMap((board) => boardDays(source, board.id))
    .filter((day) => day["call-sheet-template-id"])
    .map((day) => [derivedOf(source.analysis, day.id)["day-label"] ?? day.label?.t ?? day.id, day]);
