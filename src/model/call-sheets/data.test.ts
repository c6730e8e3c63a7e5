import { dict, lookup, newId, setOf, values } from "@model/data";
import type { Field } from "@model/document/rich-text";
import { scheduleTargets } from "@model/production/shot-targets";
import { scheduleAnalysis } from "@model/schedule/derivation/derive";
import {
  boardDayIds,
  boardPath,
  dayById,
  inboxOrder,
  resourceById,
  schedulePath,
  scheduleResources,
  stripById,
} from "@model/schedule/document";
import { appendOps, moveOps, type Ops, setFieldsOps } from "@model/schedule/operations/basics";
import { editField } from "@model/schedule/operations/fields";
import { linkResourcesOps, newResource } from "@model/schedule/operations/resource-links";
import { addBannerOps, dayBreakOps, manualStripOps, omitStripOps } from "@model/schedule/operations/rows";
import { duplicateBoardOps, upgradeBoardOps } from "@model/schedule/operations/versions";
import {
  after,
  type Held,
  published,
  scheduleOf,
  taggedScript,
  testTags,
} from "@model/schedule/test-schedule";
import { expect, test } from "vitest";
import { buildCallSheetData } from "./data";
import { onelinerData } from "./day-rows";
import { cellPlace, presentRowIds, tableRow } from "./tables";

const script = taggedScript([
  ["INT. PIER - DAY", "MARA", "JON"],
  ["INT. PIER - DAY", "MARA"],
  ["EXT. BOAT - NIGHT", "MARA"],
  ["EXT. BOAT - DAY", "EVE"],
  ["INT. CHAPEL - DAY", "MARA"],
  ["INT. CHAPEL - NIGHT", "MARA"],
]);
const made = scheduleOf(script);
const { boardId } = made;
let { state } = made;
const strips = inboxOrder(state, boardId);
const named = (name: string) =>
  scheduleResources(state).find(({ content }) => content?.t.toUpperCase().startsWith(name))!.id;

function type(id: string, field: Field, value: string): void {
  const edit = editField(state, id, field, value);
  state = after(state, "ops" in edit ? edit.ops : []);
}

const [inbox, board] = [boardPath(boardId, ":inbox-order"), boardPath(boardId, ":board-order")];
state = after(state, moveOps(strips, inbox, board, boardDayIds(state, boardId)[0]));
for (const id of [strips[3]!, strips[4]!]) state = after(state, dayBreakOps(state, id));
state = after(state, omitStripOps(stripById(state, strips[3]), true));
const days = boardDayIds(state, boardId);
for (const id of strips) type(id, ":shoot-duration", "1:00");
type(strips[2]!, ":travel-time", "45");
type(days[0]!, ":start", "23:00");
type(named("PIER"), ":address", "Pier 7");
type(named("MARA"), ":contact-id", "c1");

const contacts = dict([["c1", { id: "c1", name: "Edith Marr", email: "edith@example.com" }]]);
const source = { ...state, analysis: scheduleAnalysis(state), contacts, projectName: "Harbor" };
const sheets = days.map((id) => buildCallSheetData(source, id)!);

test("a day's rows count the move, go on past midnight, give an address once and leave omitted scenes out", () => {
  expect(sheets[0]!.schedule).toMatchObject([
    { scene: "1", time: "11:00 PM", location: "Pier\n\nPier 7", cast: "1, 2" },
    { scene: "2", time: "12:00 AM", location: "Pier", cast: "1" },
    { time: "00:45", synopsis: "Move from Pier to Boat" },
    { scene: "3", time: "1:45 AM", location: "Boat" },
  ]);
  const [day] = onelinerData(source, boardId)["oneliner-days"];
  expect(day?.["day-label"]).toEqual({ "day-number": 1, "total-days": 3, date: "2027-03-15" });
  expect(day?.["board-order"].map(({ address }) => address)).toEqual(["Pier 7", "", ""]);
});

test("in the one-line schedule the lengths of a day's rows add up to its total, and a banner tells its own", () => {
  const banner = newId();
  let now = after(state, addBannerOps(state, strips[1]!, banner));
  now = after(now, (editField(now, banner, ":shoot-duration", "1:00") as { ops: Ops }).ops);
  now = after(now, setFieldsOps(stripById(now, strips[1]), { "setup-time": 30 }));
  const report = onelinerData({ ...source, ...now, analysis: scheduleAnalysis(now) }, boardId);
  const minutesOf = (row: { readonly "shoot-duration": string }) => {
    const [hours, minutes] = row["shoot-duration"].split(":").map(Number);
    return (hours ?? 0) * 60 + (minutes ?? 0);
  };
  const days = report["oneliner-days"];
  expect(days.map((day) => day["board-order"].reduce((sum, row) => sum + minutesOf(row), 0))).toEqual(
    days.map(minutesOf),
  );
  expect(days[0]!["board-order"][1]!.synopsis).toBe("Banner (60 min)");
});

test("a move from or to a scene without a set has a dash for its name", () => {
  const { ops, "strip-id": added } = manualStripOps(state, boardId, undefined)!;
  const now = after(state, ops);
  const placed = after(now, moveOps([added], inbox, board, strips[1]));
  const sheet = buildCallSheetData({ ...source, ...placed, analysis: scheduleAnalysis(placed) }, days[0])!;
  expect(sheet.schedule.flatMap((row) => ("sets" in row ? [row.sets] : []))).toEqual([
    ["Pier", "-"],
    ["-", "Boat"],
  ]);
});

test("a number that two episodes have is told with the episode", () => {
  const scripts = dict([
    ["pilot", { info: { episode: 1 } }],
    ["second", { info: { episode: 2 } }],
  ]);
  const numbersOf = (held: Held) =>
    onelinerData({ ...source, ...held, scripts }, boardId)["oneliner-days"][0]?.["board-order"].map(
      (row) => row["strip-number"],
    );
  const second = published(state, taggedScript([["INT. ATTIC - DAY", "MARA"]]), {}, "second");
  expect(numbersOf(state)).toEqual(["1", "2", "3"]);
  expect(numbersOf(second)).toEqual(["1-1", "1-2", "1-3"]);
  const shots = scheduleTargets({ ...second, scripts }, boardId, String);
  expect(shots.map(({ heading }) => heading)).toContain("2-1 - INT. ATTIC - DAY");
});

test("the cast has its status and contact, and the next day follows", () => {
  const talent = sheets.map((sheet) =>
    [...values(sheet.talent)].map((row) => `${row.role} ${row.status} ${row.contact}`).sort(),
  );
  expect(talent).toEqual([
    ["Jon SWF -", "Mara SW edith@example.com"],
    ["Mara W edith@example.com"],
    ["Mara WF edith@example.com"],
  ]);
  expect(sheets[0]!["advance-schedule-title"]).toMatchObject({ "day-number": 2, date: "2027-03-16" });
  expect(sheets[0]!["advance-schedule-order"]).toEqual([strips[4]]);
  expect(sheets[2]).toMatchObject({ "advance-schedule-title": undefined, "advance-schedule-order": [] });
});

test("a cast member is called anew every day, and by what stood on the resource where a day says nothing", () => {
  const mara = named("MARA");
  type(mara, ":call-at", "6:00");
  for (const [day, time] of [
    [days[0]!, "7:00"],
    [days[1]!, ""],
  ] as const) {
    const { "item-id": id, field } = cellPlace("talents", mara, "call-at", day);
    type(id, field, time);
  }
  const calls = days.map((id) => lookup(buildCallSheetData({ ...source, ...state }, id)?.talent, mara));
  expect(calls.map((row) => row?.["call-at"])).toEqual(["7:00", "", "6:00"]);
});

test("the crew stands by departments, and a note stays when its department has got another name", () => {
  const tag = testTags.find(({ kind }) => kind === ":tag/crew")!;
  let now = state;
  for (const department of ["Camera", "Grip", "Camera"]) {
    const member = { ...newResource(scheduleResources(now), tag, department), department };
    now = after(now, appendOps(now, schedulePath(":resources"), [member]));
    now = after(now, linkResourcesOps(now, strips[0]!, [member.id]));
  }
  const notes = dict([["Electric", "Rain covers"]]);
  now = after(now, setFieldsOps(dayById(now, days[0]), { "department-notes": notes }));
  const sheet = buildCallSheetData({ ...source, ...now, analysis: scheduleAnalysis(now) }, days[0])!;
  expect(sheet["crew-order"].map((id) => lookup(sheet.crew, id)?.department)).toEqual([
    "Camera",
    "Camera",
    "Grip",
  ]);
  expect(sheet.departments).toEqual(["Camera", "Grip", "Electric"]);
});

test("crew come with all others, or when the day's sheet calls them", () => {
  const tag = testTags.find(({ kind }) => kind === ":tag/crew")!;
  const gaffer = newResource(scheduleResources(state), tag, "Gaffer");
  let now = after(state, appendOps(state, schedulePath(":resources"), [gaffer]));
  for (const day of days) now = after(now, linkResourcesOps(now, day, [gaffer.id]));
  const { "item-id": id, field } = cellPlace("crew", gaffer.id, "call-at", days[1]!);
  now = after(now, (editField(now, id, field, "6:15") as { ops: Ops }).ops);
  const analysis = scheduleAnalysis(now);
  const calls = days.map((day) => {
    const { crew, info } = buildCallSheetData({ ...source, ...now, analysis }, day)!;
    return [info["crew-call-at"], lookup(crew, gaffer.id)?.["call-at"]];
  });
  expect(calls).toEqual([
    ["23:00", "23:00"],
    ["08:00", "6:15"],
    ["08:00", "08:00"],
  ]);
});

test("a customized row finds its scene after an update and on a copy, but not on another day", () => {
  const update = (boards: Held, id: string) => {
    const next = published(boards, script);
    const { ops, "board-id": made } = upgradeBoardOps(next, { "board-id": id }, new Date(0), "2027-01-05")!;
    return { state: after(next, ops), made };
  };
  const copy = duplicateBoardOps(state, boardId, new Date(0))!;
  const copied = after(state, copy.ops);
  const rows = [strips[1]!, strips[4]!, strips[0]!];
  for (const { state: now, made } of [
    { state: copied, made: copy["board-id"] },
    update(state, boardId),
    update(copied, copy["board-id"]),
  ]) {
    const [day] = boardDayIds(now, made);
    const data = buildCallSheetData({ ...source, ...now, analysis: scheduleAnalysis(now) }, day)!;
    const present = presentRowIds(now, day, rows);
    const scenes = rows.map((id) => tableRow(data, "schedule", lookup(present, id)!)?.["scene"]);
    expect(scenes).toEqual(["2", undefined, "1"]);
  }
});

test("a call that is typed for somebody while they are merged into another one is that one's", () => {
  const [jon, gone] = [named("JON"), newId()];
  state = after(state, setFieldsOps(resourceById(state, jon), { "merged-ids": setOf([gone]) }));
  const { "item-id": id, field } = cellPlace("talents", gone, "call-at", days[0]!);
  type(id, field, "8:00");
  const { talent } = buildCallSheetData({ ...source, ...state }, days[0])!;
  expect(lookup(talent, jon)?.["call-at"]).toBe("8:00");
});
