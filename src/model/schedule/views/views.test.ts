import { dict, type Keyword, setOf } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import { isSoundParagraph } from "@model/document/sound-document";
import { describe, expect, test } from "vitest";
import { scheduleAnalysis } from "../derivation/derive";
import { boardStrips, plainLabel, scheduleResources, stripById } from "../document";
import { setFieldsOps } from "../operations/basics";
import { changeCategoryOps } from "../operations/categories";
import { appendDayOps } from "../operations/rows";
import { rowValues, sceneOf } from "../row-values";
import {
  after as edited,
  type Held,
  scheduleOf,
  taggedScript,
  testSettings,
  testTags,
} from "../test-schedule";
import type { Strip, ViewFilter } from "../types";
import { boardCalendarDates, dayMark, inSegments } from "./calendar";
import { cycledSort, sortedInbox } from "./column-sort";
import { rowTest } from "./filters";
import { bannerRowCells } from "./row-cells";
import { defaultSlugColors, slugColorOf } from "./slug-colors";
import { newViewOps, setLooksOps, viewInForce } from "./views";

const { state: start, boardId } = scheduleOf(
  taggedScript([
    ["INT. PIER - DAY", "MARA", "JON"],
    ["EXT. BOAT - NIGHT", "MARA"],
    ["INT. CHAPEL - DUSK"],
    ["EXT. BOAT - DAY", "JON"],
    ["INT. PIER - NIGHT"],
  ]),
);
const strips = boardStrips(start, boardId);
const named = (name: string) =>
  scheduleResources(start).find((each) => plainLabel(each)?.toUpperCase() === name)!;
const typedOn = (fields: readonly Partial<Strip>[]): Held =>
  edited(
    start,
    fields.flatMap((each, k) => setFieldsOps(strips[k], each)),
  );
const numbersOf = (ids: readonly string[]) =>
  ids.map((id) => strips.findIndex((strip) => strip.id === id) + 1).join("");

describe("filters", () => {
  const state = typedOn([{ "unassigned-resource-ids": setOf([named("JON").id]) }, { time: "Dawn" }]);
  const withCast = (name: string, op: Keyword = ":contains"): ViewFilter => ({
    "filter-kind": ":resource",
    op,
    "resource-ids": setOf([named(name).id]),
  });
  const has = (column: Keyword): ViewFilter => ({ "filter-kind": ":column", op: ":has", column });

  test.each<[string, readonly ViewFilter[], ":and" | ":or", string]>([
    ["an actor who was taken off a strip doesn't count", [withCast("JON")], ":and", "4"],
    ["without an actor", [withCast("MARA", ":contains-not")], ":and", "345"],
    ["all of two", [withCast("MARA"), withCast("JON")], ":and", ""],
    ["any of two", [withCast("MARA"), withCast("JON")], ":or", "124"],
    ["a typed column asks for the strip's own value", [has(":time")], ":and", "2"],
    ["another for what it shows", [has(":cast")], ":and", "124"],
    ["one of an unknown kind is skipped", [{ "filter-kind": ":mood" }, has(":time")], ":and", "2"],
    [
      "so is one whose resource is gone",
      [{ ...withCast("JON"), "resource-ids": setOf(["gone"]) }],
      ":and",
      "12345",
    ],
  ])("%s", (_, filters, connector, expected) => {
    const order = filters.map((_filter, k) => String(k));
    const ground = { ...state, analysis: scheduleAnalysis(state), settings: testSettings };
    const passes = rowTest(ground, {
      order,
      filters: dict(filters.map((each, k) => [String(k), each] as const)),
      connector,
    });
    expect(
      numbersOf(
        boardStrips(state, boardId)
          .filter(passes)
          .map(({ id }) => id),
      ),
    ).toBe(expected);
  });
});

test.each<[string, readonly Partial<Strip>[], readonly Keyword[], string]>([
  [
    "numbers by size, then their letters, then what has none",
    ["A1", "10a", "", "10", "2"].map((n) => ({ "strip-number": n })),
    [":strip-number"],
    "54231",
  ],
  [
    "script days by number, too",
    ["10", "2", undefined, "1", "Flashback"].map((day) => ({ "script-day": day })),
    [":script-day"],
    "34215",
  ],
  ["2 pages before 10", [540, 108, 7, 8, 9].map((n) => ({ "page-lines": n })), [":pages"], "34521"],
  ["a second click reverses a column, which keeps its rank", [], [":ie", ":time", ":ie"], "13542"],
  ["a third takes it out", [], [":ie", ":ie", ":ie"], "12345"],
])("sorting the inbox: %s", (_, fields, clicks, expected) => {
  expect(numbersOf(sortedInbox(typedOn(fields), boardId, clicks.reduce(cycledSort, [])))).toBe(expected);
});

test("a typed INT. is inside, in whatever case", () => {
  const state = typedOn([{}, { ie: "INT." }]);
  const scene = sceneOf(state, scheduleAnalysis(state), stripById(state, strips[1]!.id)!);
  expect(rowValues(testSettings, scene)).toMatchObject({
    ie: "Int.",
    "slug-key": [":int", ":night"],
    set: "Boat",
  });
});

test.each<[":day" | ":banner", string, string, string]>([
  [":banner", "ie set shoot-duration pages", "", "content*2 shoot-duration*2"],
  [":banner", "strip-number ie set shoot-duration", "strip-number", "content*1 -*1 -*1 shoot-duration*1"],
  [":banner", "shoot-duration pages", "", "shoot-duration*1 content*1"],
  [
    ":day",
    "episode-number strip-number set shoot-duration synopsis",
    "",
    "label*2 length*1 shoot-duration*1 synopsis*1",
  ],
])("the cells of a %s under %s, pinned: %s", (kind, columns, pinned, expected) => {
  const keysOf = (names: string) => names.split(" ").map((name): Keyword => `:${name}`);
  const cells = bannerRowCells(keysOf(columns), kind, keysOf(pinned));
  expect(cells.map((cell) => `${cell.col?.slice(1) ?? "-"}*${cell["src-cols"].length}`).join(" ")).toBe(
    expected,
  );
});

test("five weeks have their weekends, print on three pages, and mark who works and is held", () => {
  const state = Array.from({ length: 24 }).reduce<Held>(
    (held) => edited(held, appendDayOps(held, boardId)),
    start,
  );
  const dates = boardCalendarDates(state, boardId);
  expect(inSegments(dates).map((segment) => segment.length)).toEqual([14, 14, 5]);
  const week = dates.slice(0, 5);
  const use = {
    "day-ids": [0, 1, 4].map((k) => week[k]!.day!.id),
    "strip-ids": [],
    "unavailable-day-ids": [],
  };
  const actor = { ...named("JON"), "held-days": setOf(["2027-03-17"]) };
  expect(week.map((entry) => dayMark(actor, use, entry))).toEqual(["SW", "W", "H", "", "WF"]);
});

describe("saved views", () => {
  const place = { kind: ":board", boardId } as const;

  test("one takes the colours along, and does without columns that this build doesn't know", () => {
    const coloured = edited(start, setLooksOps(start, place, { "slug-colors": defaultSlugColors }));
    const like = { ...viewInForce(coloured, place), "col-order": [":mood", ":cast"] as const };
    const made = newViewOps(coloured, place, "Nights", like)!;
    const state = edited(coloured, made.ops);
    expect([boardId, made.id].map((id) => isSoundParagraph(paragraphById(state, id)))).toEqual([true, true]);
    const view = viewInForce(state, { ...place, id: made.id });
    expect(view).toMatchObject({ name: "Nights", "slug-colors": defaultSlugColors });
    expect(view["col-order"].slice(0, 2)).toEqual([":cast", ":strip-number"]);
    expect(viewInForce(coloured, { ...place, id: made.id }).id).toBeUndefined();
  });

  test("a colour that is more than six digits is refused", () => {
    const colors = dict([[[":int", ":day"], slugColorOf("#000000;background:url(x)")] as const]);
    const state = edited(start, setLooksOps(start, place, { "slug-colors": colors }));
    expect(isSoundParagraph(paragraphById(state, boardId))).toBe(false);
  });
});

test("resources that change their category get its next numbers, unless a name is taken there", () => {
  const sets = testTags.find(({ kind }) => kind === ":tag/set")!;
  const ids = [named("MARA").id, named("JON").id];
  const moved = scheduleResources(edited(start, changeCategoryOps(start, ids, sets))).filter(({ id }) =>
    ids.includes(id),
  );
  expect(moved.map((each) => [each["tag-kind"], each["int-id"]]).sort()).toEqual([
    [":tag/set", 4],
    [":tag/set", 5],
  ]);
  const renamed = edited(start, setFieldsOps(named("JON"), { content: { t: "pier" } }));
  expect(changeCategoryOps(renamed, ids, sets)).toBeUndefined();
});
