import { dict, lookup, newId, setOf, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isSoundParagraph } from "@model/document/sound-document";
import { titleCase } from "@model/document/text-patterns";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { rebaseEnvelope } from "@model/operations/transform";
import { inverseOf } from "@model/operations/undoing/inverse";
import { undoStep } from "@model/operations/undoing/undo";
import { taggingsByScene } from "@model/production/breakdown";
import { changeFields } from "@model/production/set-fields";
import { createShotOps, deleteShotOps, moveShotOps, sheetShots, shotById } from "@model/production/shots";
import {
  changeCategoryOps as changeElementCategoryOps,
  mergeTaggingsOps,
} from "@model/production/tagging-ops";
import { documentTaggings } from "@model/production/taggings";
import { type ProductionTag, shotListsOrder } from "@model/production/types";
import { describe, expect, test } from "vitest";
import { mergeDateRanges, shootingDates, subtractDateRange } from "./dates";
import { mergeScheduleChanges, ScheduleDerivation, scheduleAnalysis } from "./derivation/derive";
import { derivedOf, emptyScheduleAnalysis, resourceUse } from "./derivation/result";
import {
  boardById,
  boardDayIds,
  boardOrder,
  boardSettings,
  boardStripIds,
  boardStrips,
  dayById,
  idsOf,
  inboxOrder,
  itemsOf,
  mainBoard,
  plainLabel,
  resourceById,
  scheduleBoards,
  scheduleItem,
  schedulePath,
  scheduleResources,
  scriptVersions,
  sheetById,
  stripById,
  withoutOldBoards,
} from "./document";
import { dayWeather } from "./lookups";
import { autoSchedule, autoScheduleOps } from "./operations/auto-schedule";
import { appendOps, keyPath, type Ops, setFieldsOps } from "./operations/basics";
import { undoneOnSuccessors } from "./operations/carry-over";
import { changeCategoryOps } from "./operations/categories";
import { countMoves, editField, editSetting, toggleTravelOps, travelSets } from "./operations/fields";
import { createGroupOps, groupInboxByLocationOps } from "./operations/groups";
import { mergeResourcesOps } from "./operations/merge-resources";
import {
  deleteResourceOps,
  linkNewResourcesOps,
  linkResourcesOps,
  linkToAllSheetsOps,
  mainSetOps,
  movingTimeOps,
  newResource,
  swapSetOps,
  unlinkResourcesOps,
} from "./operations/resource-links";
import {
  addBannerOps,
  appendDayOps,
  dayBreakOps,
  deleteDayOps,
  deleteSplitOps,
  dropRowsOps,
  manualStripOps,
  omitStripOps,
  splitStripOps,
  unscheduleOps,
} from "./operations/rows";
import { reorderInboxOps, sortInboxOps } from "./operations/sorting";
import {
  appendBoardOps,
  duplicateBoardOps,
  earlierIds,
  latestId,
  type MadeBoard,
  stripOnBoard,
  upgradeBoardOps,
} from "./operations/versions";
import { emptySchedule } from "./publishing/publish";
import { type ScriptStatus, suggestedEpisode } from "./publishing/status";
import { needsOf, travelMinutes } from "./resources";
import {
  after,
  type Held,
  published,
  type SceneSketch,
  sceneParagraphs,
  scheduleOf,
  taggedScript,
  testSettings,
  testTags,
} from "./test-schedule";
import { simulateSchedule, simulateUpdate } from "./test-simulation";
import type { Resource, Sheet, Strip } from "./types";
import { parseClock, parseCount, parseDuration, parsePageCount, typedShootDuration } from "./values";
import { viewInForce } from "./views/views";

const scenes: readonly SceneSketch[] = [
  ["INT. KITCHEN - DAY", "MARY"],
  ["EXT. RANCH - BARN - NIGHT", "JOHN", "MARY"],
  ["INT. KITCHEN - NIGHT", "MARY"],
  ["EXT. RANCH - HOUSE - DAY", "JOHN", "ANN"],
];

/** A schedule that a test edits step by step; every step is checked as the service and the analyzer would see it. */
function bench(sketches = scenes, settings = testSettings) {
  const script = taggedScript(sketches);
  const made = scheduleOf(script, settings);
  const derivation = new ScheduleDerivation();
  let told = emptyScheduleAnalysis;
  const it = {
    script,
    state: made.state,
    boardId: made.boardId,
    strips: inboxOrder(made.state, made.boardId),
    become(state: Held) {
      it.state = state;
      expect([...values(state.document.paragraphs)].filter((each) => !isSoundParagraph(each))).toEqual([]);
      told = mergeScheduleChanges(told, derivation.run(state));
      const fresh = new ScheduleDerivation();
      fresh.run(withoutOldBoards(state));
      fresh.run(state);
      for (const { id } of values(state.document.paragraphs))
        expect(derivedOf(told, id)).toEqual(derivedOf(fresh.analysis, id));
    },
    run: (build: (state: Held) => Ops | undefined) => it.become(after(it.state, build(it.state))),
    type: (id: string, column: `:${string}`, typed: string) =>
      it.run((state) => (editField(state, id, column, typed) as { ops: Ops }).ops),
    day: (index: number) => boardDayIds(it.state, it.boardId)[index]!,
    drop: (ids: readonly string[], toId: string, append = false) =>
      it.run((state) =>
        dropRowsOps(state, ids, {
          "board-id": it.boardId,
          list: ":board-order",
          "to-id": toId,
          "append?": append,
        }),
      ),
    derived: (id: string) => derivedOf(told, id),
    resource: (name: string) => scheduleResources(it.state).find((each) => plainLabel(each) === name)!,
    names: (id: string) => needsOf(it.state, id).resources.map(plainLabel).sort(),
    /** "D 1 2 b D 3 | 4": days, banners and strips by their labels, then the inbox. */
    picture() {
      const sign = (id: string) =>
        dayById(it.state, id) ? "D" : stripById(it.state, id) ? (it.derived(id)["strip-label"] ?? "x") : "b";
      return [
        ...boardOrder(it.state, it.boardId).map(sign),
        "|",
        ...inboxOrder(it.state, it.boardId).map(sign),
      ].join(" ");
    },
  };
  it.become(made.state);
  return it;
}

const march = (from: number, to: number) => {
  const date = (day: number) => `2027-03-${String(day).padStart(2, "0")}`;
  return { from: date(from), to: date(to) };
};

describe("values", () => {
  test.each([
    ["1:30", 90],
    ["90", 90],
    ["3", 180],
    ["130", 90],
    ["0245", 165],
    ["175", undefined],
    [":45", 45],
    ["1h30", 90],
    ["2 h", 120],
    ["abc", undefined],
    ["-5", undefined],
    ["1:2:3", undefined],
    ["1.5", 90],
    ["0,75", 45],
    ["1.30", 90],
  ])("the duration %j is %j", (typed, minutes) => expect(parseDuration(typed)).toBe(minutes));

  test.each([
    ["7", 420],
    ["0730", 450],
    ["23:59", 1439],
    ["7:30 PM", 1170],
    ["12 a.m.", 0],
    ["7h30", 450],
    ["19 h", 1140],
    ["7.30", 450],
    ["7.5", undefined],
    ["13 PM", undefined],
    ["25:00", undefined],
    ["8:70", undefined],
    ["90", undefined],
  ])("the time of day %j is %j", (typed, minutes) => expect(parseClock(typed)).toBe(minutes));

  test.each([
    ["1,5", 1.5],
    ["0.25", 0.25],
    ["1,000", undefined],
  ])("the number %j is %j", (typed, number) => expect(parseCount(typed)).toBe(number));

  test.each([
    [" 2 ", 108],
    ["1 1/4", 67],
    ["1.5", 81],
    ["1,5", 81],
    ["0.00", ":clear"],
    ["", ":clear"],
    ["1/0", ":invalid"],
    ["0/0", ":invalid"],
    ["-1", ":invalid"],
  ])("the pages %j are %j", (typed, expected) => {
    const count = parsePageCount(typed);
    expect(count.status === ":ok" ? count["line-count"] : count.status).toBe(expected);
  });

  test("shooting dates skip weekends and days off, and there are none without a working weekday", () => {
    expect(shootingDates({ ...testSettings, "day-offs": setOf(["2027-03-16"]) }, 3)).toEqual([
      "2027-03-15",
      "2027-03-17",
      "2027-03-18",
    ]);
    expect(shootingDates({ ...testSettings, "working-days": setOf<number>() }, 3)).toEqual([]);
  });

  test("ranges that touch become one, and a cut leaves both ends", () => {
    expect(mergeDateRanges([march(12, 13), march(6, 10), march(1, 5)])).toEqual([
      march(1, 10),
      march(12, 13),
    ]);
    expect(subtractDateRange([march(1, 10)], march(1, 10), march(3, 4))).toEqual([march(1, 2), march(5, 10)]);
  });
});

test("names are written as in a list, not as in a script", () => {
  const names = [
    "DET. O'HARA",
    "NORA'S VOLVO (MOVING)",
    "JOSÉ-LUIS",
    "VW garage",
    "san francisco",
    "A.P. NEWSROOM",
  ];
  const written = [
    "Det. O'Hara",
    "Nora's Volvo (Moving)",
    "José-Luis",
    "VW Garage",
    "San Francisco",
    "A.P. Newsroom",
  ];
  expect(names.map((name) => titleCase(name))).toEqual(written);
  expect(titleCase('CAFÉ «OÙ ÇA», "THE PIT"')).toBe('Café «Où Ça», "The Pit"');
});

describe("a board", () => {
  test("leaves the estimated time for a scene until one is typed, also after a move to another set", () => {
    const it = bench();
    const [a, b, c] = it.strips as [string, string, string];
    it.drop([a, b, c], it.day(0));
    const [first, second, third] = [a, b, c].map((id) => it.derived(id));
    const travel = second!["travel-part"]!;
    expect(travel).toBeGreaterThan(0);
    expect(second!["start-time"]).toBe(480 + first!["estimated-duration"]!);
    expect(third!["start-time"]).toBe(second!["start-time"]! + travel + second!["estimated-duration"]!);
    expect(second!["estimated-duration"]).toBeGreaterThan(0);
    expect(it.derived(it.day(0))["shoot-duration"]).toBe(third!["end-time"]! - 480);
  });

  test("a planned time that nobody typed follows the scene, its pages and the hours for a page", () => {
    const it = bench();
    const [a, b, c] = it.strips as [string, string, string];
    it.run((state) => autoScheduleOps(state, autoSchedule(state, it.boardId), it.boardId));
    const minutes = (id: string) => stripById(it.state, latestId(it.state, id))?.["shoot-duration"];
    const planned = [a, b, c].map(minutes);
    it.type(b, ":shoot-duration", "5:00");
    const sheetId = stripById(it.state, a)!["sheet-id"]!;
    it.type(sheetId, ":pages", "1");
    expect(minutes(a)).toBe(120);
    it.type(sheetId, ":shoot-duration", "1:00");
    expect(minutes(a)).toBe(60);
    it.type(sheetId, ":shoot-duration", "");
    it.type(a, ":pages", "2");
    expect(minutes(a)).toBeGreaterThan(planned[0]!);
    const atTwoPages = minutes(a)!;
    it.run((state) => {
      const edit = editSetting(state, it.boardId, ":base-minutes-per-page", "4:00");
      return "ops" in edit ? edit.ops : [];
    });
    expect([a, b].map(minutes)).toEqual([2 * atTwoPages, 300]);
    const before = minutes(c)!;
    const lines = Array.from({ length: 60 }, () => newParagraph(":action", { content: { t: "Rain." } }));
    const heading = [...values(it.script.paragraphs)].find((each) => each.content?.t === scenes[2]![0])!;
    const longer = after({ document: it.script }, [
      [":insert-paragraphs-after", { paragraphs: lines, "after-paragraph-id": heading.id }],
    ]);
    it.become(published(it.state, longer.document, { "update-board-id": it.boardId }));
    expect([a, b].map(minutes)).toEqual([2 * atTwoPages, 300]);
    expect(minutes(c)).toBeGreaterThan(before);
  });

  test("a sheet takes what is typed on its strip, and its corrections, unless another piece leans on it", () => {
    const it = bench();
    const id = it.strips[0]!;
    const sheet = () => sheetById(it.state, stripById(it.state, id)?.["sheet-id"]);
    for (const [column, typed, stored] of [
      [":ie", "EXT.", "EXT."],
      [":ie", "INT.", "INT."],
      [":shoot-duration", "1:15", 75],
      [":shoot-duration", "", undefined],
      [":shoot-duration", "2:00", 120],
    ] as const) {
      it.type(id, column, typed);
      expect(lookup(sheet(), column) ?? undefined, `${column} ${typed}`).toBe(stored);
    }
    it.run((state) => splitStripOps(state, id));
    it.type(id, ":shoot-duration", "0:45");
    expect(sheet()?.["shoot-duration"]).toBe(120);
  });

  test("what is tried out on a copy stays there, and the main schedule's values reach the sheet", () => {
    const it = bench();
    const copy = duplicateBoardOps(it.state, it.boardId, new Date(0))!;
    it.run(() => copy.ops);
    const [own] = it.strips as [string];
    const [tried] = inboxOrder(it.state, copy["board-id"]) as [string];
    const shots = () => [own, tried].map((id) => stripById(it.state, id)?.shots);
    const sheet = () => sheetById(it.state, stripById(it.state, own)?.["sheet-id"])?.shots;
    it.type(tried, ":shots", "12");
    expect([...shots(), sheet()]).toEqual([undefined, 12, undefined]);
    it.type(own, ":shots", "3");
    it.type(tried, ":shots", "");
    expect([...shots(), sheet()]).toEqual([3, undefined, 3]);
  });

  test("the duration of a piece can be emptied, and the other piece keeps its own", () => {
    const it = bench();
    const [first] = it.strips as [string];
    it.run((state) => splitStripOps(state, first));
    const second = inboxOrder(it.state, it.boardId)[1]!;
    const durations = () =>
      [first, second].map((id) => {
        const strip = stripById(it.state, id);
        return typedShootDuration(sheetById(it.state, strip?.["sheet-id"]), strip) || "estimated";
      });
    it.type(second, ":shoot-duration", "2:00");
    for (const _ of ["once", "twice"]) {
      it.type(second, ":shoot-duration", "");
      expect(durations()).toEqual([120, "estimated"]);
    }
    it.type(first, ":shoot-duration", "");
    expect(durations()).toEqual(["estimated", "estimated"]);
  });

  test("times its strips, with travel between sets, and totals its days", () => {
    const it = bench();
    const [a, b, c] = it.strips as [string, string, string];
    it.drop([a, b, c], it.day(0));
    for (const [id, typed] of [
      [a, "5:00"],
      [b, "2:20"],
      [c, "1:30"],
    ] as const)
      it.type(id, ":shoot-duration", typed);
    const lunch = newId();
    it.run((state) => addBannerOps(state, b, lunch));
    it.type(lunch, ":shoot-duration", "0:30");
    it.type(b, ":travel-time", "0:25");
    expect([a, b, c].map((id) => it.derived(id))).toMatchObject([
      { "start-time": 480, "end-time": 780, "travel-part": 0, "set-name": "Kitchen" },
      { "start-time": 810, "travel-part": 25, "prev-strip-id": a, "cast-ids": [1, 2] },
      { "travel-part": 60, "total-duration": 150, "wont-fit?": false },
    ]);
    expect(it.derived(it.day(0))).toMatchObject({
      date: "2027-03-15",
      "day-label": "Day 1 of 1",
      "shoot-duration": 615,
      "overscheduled?": true,
    });
    it.run((state) => toggleTravelOps(state, c));
    it.run((state) => omitStripOps(stripById(state, a), true));
    expect(it.derived(it.day(0))).toMatchObject({ "shoot-duration": 230, "overscheduled?": false });
    it.run((state) => unscheduleOps(state, c));
    expect(it.derived(c)["start-time"]).toBeUndefined();
    expect(sheetById(it.state, stripById(it.state, c)?.["sheet-id"])?.["shoot-duration"]).toBe(90);
  });

  test("a forecast is for one date, and what is typed takes the place of another's", () => {
    const it = bench();
    const weather = () => dayWeather(dayById(it.state, it.day(0)), it.derived(it.day(0)).date);
    it.run(() =>
      setFieldsOps(dayById(it.state, it.day(0)), { weather: { high: 50, sunrise: 400, date: "2027-03-15" } }),
    );
    expect(weather().high).toBe(50);
    it.run(() =>
      setFieldsOps(boardById(it.state, it.boardId), {
        settings: { ...testSettings, "shooting-date": "2027-10-29" },
      }),
    );
    expect(weather()).toEqual({});
    it.run((state) => (editField(state, it.day(0), keyPath(":weather", ":low"), "12") as { ops: Ops }).ops);
    expect(weather()).toMatchObject({ low: "12", high: null, sunrise: null });
  });

  test("rows move, days take their items along, and nothing but strips enters the inbox", () => {
    const it = bench();
    const [a, b, c] = it.strips as [string, string, string];
    it.drop([c, a, b], it.day(0));
    it.run((state) => dayBreakOps(state, b));
    it.run((state) => addBannerOps(state, b));
    it.run((state) => splitStripOps(state, c));
    expect(it.picture()).toBe("D 1 b 2 D 3 3b | 4");
    it.drop([it.day(0)], c);
    expect(it.picture()).toBe("D 3 3b D 1 b 2 | 4");
    it.drop([a, b], a);
    it.run((state) => dropRowsOps(state, [it.day(0)], { "board-id": it.boardId, list: ":inbox-order" }));
    it.drop([c], it.day(1), true);
    expect(it.picture()).toBe("D 3b D 1 b 2 3 | 4");
    it.run((state) => deleteDayOps(state, it.day(1)));
    expect(it.picture()).toBe("D 3b 1 2 3 | 4");
    it.run((state) => deleteDayOps(state, it.day(0)));
    expect(it.picture()).toBe("| 4 3b 1 2 3");
  });

  test("an omitted piece of a split can be deleted, and all of it undone", () => {
    const it = bench();
    it.drop(it.strips, it.day(0));
    const steps: Ops[] = [];
    const piece = () => boardOrder(it.state, it.boardId)[2]!;
    for (const build of [
      (state: Held) => splitStripOps(state, it.strips[0]!),
      (state: Held) => omitStripOps(stripById(state, piece()), true),
      (state: Held) => deleteSplitOps(state, piece()),
    ]) {
      steps.push(exactOperations(it.state, build(it.state)));
      it.run(() => steps.at(-1));
    }
    const pictures = steps.toReversed().map((step) => {
      it.run(() => inverseOf(step));
      return it.picture();
    });
    expect(pictures).toEqual(["D 1 x 2 3 4 |", "D 1 1b 2 3 4 |", "D 1 2 3 4 |"]);
  });

  test("a scene that is whole again has the pages and the time of its pieces", () => {
    const it = bench();
    const [first] = it.strips as [string];
    it.run((state) => splitStripOps(state, first));
    const second = inboxOrder(it.state, it.boardId)[1]!;
    for (const [id, pages, time] of [
      [first, "1", "1:00"],
      [second, "1/2", "0:45"],
    ] as const) {
      it.type(id, ":pages", pages);
      it.type(id, ":shoot-duration", time);
    }
    it.run((state) => deleteSplitOps(state, second));
    expect(stripById(it.state, first)).toMatchObject({ "page-lines": 81, "shoot-duration": 105 });
  });

  test.each([
    ["planned", "has its planned time again, and no piece's beside it", 15],
    ["typed", "has that of both pieces, also when it was the estimate", 60],
  ])("a scene whose time was %s before its split was deleted %s", (how, _, joined) => {
    const it = bench();
    const [first] = it.strips as [string];
    if (how === "planned")
      it.run((state) => autoScheduleOps(state, autoSchedule(state, it.boardId), it.boardId));
    it.run((state) => splitStripOps(state, first));
    const second = boardStrips(it.state, it.boardId).find((each) => each["split-from"] === first)!.id;
    if (how === "typed") it.type(first, ":shoot-duration", "0:15");
    it.type(second, ":shoot-duration", "0:45");
    it.run((state) => deleteSplitOps(state, second));
    expect(stripById(it.state, first)?.["shoot-duration"]).toBe(joined);
  });

  test("the time of a way holds for each time that the company goes it", () => {
    const it = bench();
    const [a, b, c] = it.strips as [string, string, string];
    it.drop([a, b], it.day(0));
    it.run((state) => appendDayOps(state, it.boardId));
    it.drop([c], it.day(1));
    it.run((state) => splitStripOps(state, b));
    it.drop([boardOrder(it.state, it.boardId)[3]!], c);
    it.run((state) => duplicateBoardOps(state, it.boardId, new Date(0))?.ops);
    expect(countMoves(it.state, travelSets(it.state, b)!)).toBe(4);
  });

  test("rooms of one house and sets of one address are no way apart, unless a time is typed", () => {
    const it = bench([
      ["INT. RANCH - BARN - DAY"],
      ["INT. RANCH - HOUSE - DAY"],
      ["INT. PIER - DAY"],
      ["INT. BOAT - DAY"],
    ]);
    const ways = () =>
      [
        ["Ranch - Barn", "Ranch - House"],
        ["Ranch - House", "Pier"],
        ["Pier", "Boat"],
      ].map(([from, to]) => travelMinutes(it.resource(from!), it.resource(to!)));
    expect(ways()).toEqual([0, 60, 60]);
    for (const name of ["Pier", "Boat"]) it.run(() => setFieldsOps(it.resource(name), { address: "Pier 7" }));
    expect(ways()).toEqual([0, 60, 0]);
    it.run(() => movingTimeOps(it.resource("Ranch - House"), it.resource("Ranch - Barn").id, 20));
    expect(ways()).toEqual([20, 60, 0]);
  });

  test("the inbox sorts by location, and groups by it", () => {
    const it = bench();
    it.run((state) => reorderInboxOps(state, it.boardId, it.strips.toReversed()));
    it.run((state) => sortInboxOps(state, it.boardId));
    expect(it.picture()).toBe("D | 1 3 2 4");
    it.run((state) => groupInboxByLocationOps(state, it.boardId));
    expect(new Set(boardStrips(it.state, it.boardId).map((strip) => strip["group-id"])).size).toBe(2);
  });
});

describe("resources", () => {
  test("a strip's own link reaches neither its sheet nor the other piece, and counts for availability", () => {
    const it = bench();
    const [a] = it.strips as [string];
    const ann = it.resource("Ann");
    it.drop([a], it.day(0));
    it.run((state) => splitStripOps(state, a));
    it.run((state) => linkResourcesOps(state, a, [ann.id]));
    it.run(() => setFieldsOps(ann, { "available-dates": [march(1, 5)] }));
    expect([a, boardOrder(it.state, it.boardId)[2]!].map(it.names)).toEqual([
      ["Ann", "Kitchen", "Mary"],
      ["Kitchen", "Mary"],
    ]);
    expect(it.derived(it.day(0))["unavailable-resource-ids"]).toEqual([ann.id]);
    expect(resourceUse(scheduleAnalysis(it.state), it.boardId, ann.id)["unavailable-day-ids"]).toEqual([
      it.day(0),
    ]);
    it.run(() => setFieldsOps(it.resource("Mary"), { "available-dates": [march(6, 20)] }));
    expect(it.derived(it.boardId)["unschedulable-strip?"]).toBe(true);
    const pieces = [a, boardOrder(it.state, it.boardId)[2]!].map(it.derived);
    expect(pieces.map((piece) => piece["unschedulable-resources?"])).toEqual([true, undefined]);
    it.run((state) => unlinkResourcesOps(state, a, [it.resource("Mary").id]));
    expect(it.derived(it.boardId)["unschedulable-strip?"]).toBe(false);
  });

  test("one made by hand can be a strip's set, and leaves no trace when it is deleted", () => {
    const it = bench();
    const [a] = it.strips as [string];
    const stage = newResource(scheduleResources(it.state), testTags[0]!, "Stage");
    it.run(() => [
      [
        ":insert-paragraphs-after",
        { path: [":document", ":schedule", ":resources"], paragraphs: [stage as never] },
      ],
    ]);
    it.run((state) => swapSetOps(state, a, stage.id));
    expect([stage["int-id"], it.derived(a)["set-name"], it.names(a)]).toEqual([
      4,
      "Stage",
      ["Mary", "Stage"],
    ]);
    it.run((state) => deleteResourceOps(state, stage.id));
    expect(stripById(it.state, a)?.["override-set-resource-id"]).toBeUndefined();
    expect(resourceById(it.state, stage.id)).toBeUndefined();
    expect(deleteResourceOps(it.state, it.resource("Mary").id)).toEqual([]);
  });

  test("two that are one stand wherever either stood, also after the next publishing", () => {
    const it = bench();
    const [a, b, , d] = it.strips as [string, string, string, string];
    const [mary, john, barn, house] = ["Mary", "John", "Ranch - Barn", "Ranch - House"].map(
      (name) => it.resource(name).id,
    ) as [string, string, string, string];
    it.drop([a], it.day(0));
    it.run((state) => linkResourcesOps(state, a, [barn]));
    it.run((state) => swapSetOps(state, a, barn));
    it.run((state) => unlinkResourcesOps(state, d, [john]));
    it.run(() =>
      setFieldsOps(it.resource("John"), { remarks: { t: "Bald" }, "available-dates": [march(1, 5)] }),
    );
    it.run(() => setFieldsOps(it.resource("Mary"), { remarks: { t: "" } }));
    const calls = dict([
      [mary, { "call-at": "7:00", remarks: "" }],
      [john, { "call-at": "8:00", remarks: "Wig" }],
    ]);
    it.run((state) => setFieldsOps(dayById(state, it.day(0)), { "cast-calls": calls }));
    it.run(() => movingTimeOps(it.resource("Kitchen"), barn, 20));
    it.run((state) => mergeResourcesOps(state, mary, [mary, john, barn]));
    it.run((state) => mergeResourcesOps(state, house, [barn]));
    expect([a, b, d].map(it.names)).toEqual([
      ["Mary", "Ranch - House"],
      ["Mary", "Ranch - House"],
      ["Ann", "Ranch - House"],
    ]);
    expect(it.derived(a)["set-name"]).toBe("Ranch - House");
    expect(it.resource("Mary")).toMatchObject({ remarks: { t: "Bald" }, "available-dates": [march(1, 5)] });
    expect(lookup(it.resource("Kitchen")["moving-time"], house)).toBe(20);
    const call = { "call-at": "7:00", remarks: "Wig" };
    expect(dayById(it.state, it.day(0))?.["cast-calls"]).toEqual(dict([[mary, call]]));
    const names = scheduleResources(it.state).map(plainLabel);
    for (let version = 0; version < 2; version++) it.become(published(it.state, it.script));
    expect(scheduleResources(it.state).map(plainLabel)).toEqual(names);
  });

  test("who still names a resource that was merged means the one that took its place", () => {
    const it = bench();
    const [a, day] = [it.strips[0]!, it.day(0)];
    const [john, ann] = [it.resource("John").id, it.resource("Ann").id];
    const merging = exactOperations(it.state, mergeResourcesOps(it.state, john, [ann]));
    const late = [a, day].flatMap((id) => exactOperations(it.state, linkResourcesOps(it.state, id, [ann])));
    it.run(() => [...merging, ...rebaseEnvelope(merging, [late]).lists.flat()]);
    expect(it.names(a)).toEqual(["John", "Kitchen", "Mary"]);
    expect(it.derived(day)["resource-ids"]).toEqual([john]);

    const one = { "filter-kind": ":resource", "resource-ids": setOf([ann]) } as const;
    const edits = { filter: { order: ["one"], filters: dict([["one", one]]) } };
    const { filter } = viewInForce(it.state, { kind: ":board", boardId: it.boardId }, edits);
    expect(lookup(filter.filters, "one")?.["resource-ids"]).toEqual(setOf([john]));

    for (const id of [a, day]) it.run((state) => unlinkResourcesOps(state, id, [john]));
    expect([it.names(a), it.derived(day)["resource-ids"]]).toEqual([["Kitchen", "Mary"], []]);
  });

  test("one that gets what it lacks from others gets an address with its own place", () => {
    const it = bench();
    const [barn, house, kitchen] = ["Ranch - Barn", "Ranch - House", "Kitchen"].map(
      (name) => it.resource(name).id,
    ) as [string, string, string];
    const place = { text: "9 Elm Street", latitude: 50, longitude: 8 };
    it.run(() => setFieldsOps(it.resource("Ranch - Barn"), { address: "The barn by the mill" }));
    it.run(() =>
      setFieldsOps(it.resource("Ranch - House"), {
        address: "9 Elm Street",
        "address-info": place,
        "availability-status": ":confirmed",
      }),
    );
    it.run(() => setFieldsOps(it.resource("Kitchen"), { "available-dates": [march(1, 5)] }));
    it.run((state) => mergeResourcesOps(state, barn, [house, kitchen]));
    const { "address-info": own, "available-dates": dates } = it.resource("Ranch - Barn");
    expect([own ?? null, dates ?? null]).toEqual([null, null]);
  });

  test("two that are merged into each other at the same time both stay, each for itself", () => {
    const it = bench();
    const [d, mary, john] = [it.strips[3]!, it.resource("Mary").id, it.resource("John").id];
    const first = exactOperations(it.state, mergeResourcesOps(it.state, mary, [john]));
    const late = exactOperations(it.state, mergeResourcesOps(it.state, john, [mary]));
    it.run(() => [...first, ...rebaseEnvelope(first, [late]).lists.flat()]);
    it.run((state) => linkResourcesOps(state, d, [mary, john]));
    expect(it.names(d)).toEqual(expect.arrayContaining(["Mary", "John"]));
    it.run((state) => unlinkResourcesOps(state, d, [mary]));
    expect(it.names(d)).toContain("John");
    expect(it.names(d)).not.toContain("Mary");
  });
});

describe("automatic scheduling", () => {
  const schedule = (it: ReturnType<typeof bench>) =>
    it.run((state) => autoScheduleOps(state, autoSchedule(state, it.boardId), it.boardId));

  test("fills days in order, and leaves what is on them where it is", () => {
    const it = bench();
    for (const id of it.strips) it.type(id, ":shoot-duration", "4:00");
    it.drop([it.strips[3]!], it.day(0));
    it.run((state) => addBannerOps(state, it.strips[3]!));
    schedule(it);
    expect(it.picture()).toBe("D b 4 1 D 2 3 |");
  });

  test("puts nothing on a day that is over", () => {
    const it = bench();
    for (const id of it.strips) it.type(id, ":shoot-duration", "4:00");
    for (const day of [0, 0, 0]) it.run((state) => dayBreakOps(state, it.day(day)));
    it.drop([it.strips[0]!], it.day(0));
    it.drop([it.strips[1]!], it.day(2));
    const days = [0, 1, 2].map(it.day);
    expect(days.map((id) => it.derived(id).date)).toEqual(["2027-03-15", "2027-03-16", "2027-03-17"]);
    it.run((state) => autoScheduleOps(state, autoSchedule(state, it.boardId, "2027-03-17"), it.boardId));
    expect(it.picture()).toBe("D 1 D D 2 3 D 4 |");
  });

  test("fills past days before the shoot has begun, and adds one for scenes that come after the last", () => {
    const planned = (onDays: readonly number[]) => {
      const it = bench();
      for (const id of it.strips) it.type(id, ":shoot-duration", "4:00");
      it.run((state) => dayBreakOps(state, it.day(0)));
      for (const day of onDays) it.drop([it.strips[day]!], it.day(day));
      it.run((state) => autoScheduleOps(state, autoSchedule(state, it.boardId, "2027-05-17"), it.boardId));
      return it.picture();
    };
    expect([planned([]), planned([0, 1])]).toEqual(["D 1 2 D 3 4 |", "D 1 D 2 D 3 4 |"]);
  });

  test("waits until all actors of a scene can come", () => {
    const it = bench([scenes[1]!, scenes[1]!], { ...testSettings, "shooting-date": "2027-03-01" });
    it.run(() => setFieldsOps(it.resource("Mary"), { "available-dates": [march(1, 5)] }));
    it.run(() => setFieldsOps(it.resource("John"), { "available-dates": [march(4, 10)] }));
    schedule(it);
    expect(it.derived(it.derived(it.strips[0]!)["day-id"]!).date).toBe("2027-03-04");
    it.run(() =>
      setFieldsOps(boardById(it.state, it.boardId), {
        settings: { ...testSettings, "working-days": setOf<number>() },
      }),
    );
    it.run((state) => unscheduleOps(state, it.strips[0]!));
    expect(idsOf(autoSchedule(it.state, it.boardId).left)).toEqual([it.strips[0]]);
  });

  test("keeps no day empty for a scene whose actor comes later", () => {
    const heading = (n: number): SceneSketch => [`INT. BAR ${n} - DAY`, n === 2 ? "JOHN" : "MARY"];
    const it = bench([1, 2, 3, 4, 5, 6].map(heading), { ...testSettings, "day-length": 240 });
    for (const id of it.strips) it.type(id, ":shoot-duration", "1:00");
    it.run(() => setFieldsOps(it.resource("John"), { "available-dates": [march(17, 20)] }));
    schedule(it);
    expect(it.picture()).toBe("D 1 3 D 4 5 D 2 6 |");
  });

  test("leaves the order when it has no room for actors who come and go at different times", () => {
    const sketches: SceneSketch[] = [1, 2, 3, 4].flatMap((n): SceneSketch[] => [
      [`INT. BAR ${n} - DAY`, "MARY"],
      [`INT. PIER ${n} - DAY`, "JOHN"],
    ]);
    const it = bench(sketches, { ...testSettings, "shooting-date": "2027-03-01", "day-length": 240 });
    for (const id of it.strips) it.type(id, ":shoot-duration", "1:00");
    it.run(() => setFieldsOps(it.resource("Mary"), { "available-dates": [march(4, 10)] }));
    it.run(() => setFieldsOps(it.resource("John"), { "available-dates": [march(1, 3)] }));
    schedule(it);
    expect(it.picture()).toBe("D 2 4 D 6 8 D D 1 3 D 5 7 |");
  });
});

describe("publishing", () => {
  test("gives sheets with their scores, numbers the cast by its scenes, and episodes share it", () => {
    const it = bench();
    const sheet = sheetById(it.state, stripById(it.state, it.strips[1])?.["sheet-id"]);
    expect(sheet).toMatchObject({
      "scene-line-count": 7,
      "complexity-score": { pages: 0.125, ext: 0.1, night: 0.25 },
    });
    expect(["Mary", "John", "Ann"].map((name) => it.resource(name)["int-id"])).toEqual([1, 2, 3]);
    // The second scene stands for a beat that nobody has written yet.
    const script = taggedScript([["INT. BAR - DAY", "MARY", "BOB"], [""]]);
    it.become(published(it.state, script, {}, "second"));
    expect(
      scheduleResources(it.state)
        .filter((each) => each["tag-kind"] === ":tag/cast")
        .map(plainLabel),
    ).toEqual(["Mary", "John", "Ann", "Bob"]);
    expect(inboxOrder(it.state, it.boardId)).toHaveLength(5);
  });

  test("a script that was kept from the boards stays away from them when it is published again", () => {
    const it = bench();
    const before = inboxOrder(it.state, it.boardId);
    const script = taggedScript([["INT. BAR - DAY", "BOB"]]);
    it.become(published(it.state, script, { target: { kind: ":none" } }, "second"));
    it.become(published(it.state, script, {}, "second"));
    expect(inboxOrder(it.state, it.boardId)).toEqual(before);
  });

  test.each([
    ["a second script", 2, { pilot: { "draft-id": "a" }, own: {} }],
    ["one after a third episode", 4, { pilot: { "draft-id": "a" }, third: { episode: 3 }, own: {} }],
    ["the script that was there first", 1, { own: { "draft-id": "a" }, second: { episode: 2 } }],
  ])("suggests an episode number for %s", (_, number, infos) => {
    expect(suggestedEpisode(dict(Object.entries<ScriptStatus>(infos)), "own")).toBe(number);
  });

  const element = (it: ReturnType<typeof bench>, name: string) =>
    documentTaggings({ document: it.script }).find((each) => each.content?.t === name)!;
  const changeScript = (it: ReturnType<typeof bench>, ops: Ops) => {
    it.script = applyDocumentOperations({ document: it.script }, ops).document;
  };
  const [extra] = testTags.filter(({ kind }) => kind === ":tag/extra") as [ProductionTag];
  type Change = (it: ReturnType<typeof bench>) => void;

  test.each<readonly [what: string, change: Change, category: string, number: number]>([
    [
      "the category that a scheduler gave it",
      (it) => it.run((state) => changeCategoryOps(state, [it.resource("John").id], extra)),
      extra.id,
      1,
    ],
    [
      "the category that a writer gave its element",
      (it) => changeScript(it, changeElementCategoryOps(element(it, "John"), extra.id)),
      extra.id,
      1,
    ],
    [
      "all that is known of it when its element is merged into another one",
      (it) =>
        changeScript(
          it,
          mergeTaggingsOps({ document: it.script }, [element(it, "John").id], element(it, "Ann").id),
        ),
      "tag-Cast",
      3,
    ],
    [
      "all that is known of it when that element is in another category by now",
      (it) => {
        it.run((state) => changeCategoryOps(state, [it.resource("John").id], extra));
        const state = { document: it.script };
        changeScript(it, mergeTaggingsOps(state, [element(it, "John").id], element(it, "Ann").id));
      },
      "tag-Cast",
      3,
    ],
    [
      "all that is known of it when its new category has its namesake from another episode",
      (it) => {
        changeScript(it, changeElementCategoryOps(element(it, "John"), extra.id));
        it.become(published(it.state, it.script, {}, "second"));
      },
      extra.id,
      1,
    ],
  ])("leaves a resource %s", (_, change, category, number) => {
    const it = bench();
    it.run(() =>
      setFieldsOps(it.resource("John"), { "contact-id": "agent", "available-dates": [march(1, 5)] }),
    );
    change(it);
    for (let version = 0; version < 2; version++) it.become(published(it.state, it.script));
    const found = scheduleResources(it.state).filter((each) => each["contact-id"] === "agent");
    expect(found).toMatchObject([{ "tag-id": category, "int-id": number, "available-dates": [march(1, 5)] }]);
    const latest = scriptVersions(it.state, "pilot").at(-1)!;
    expect(lookup(found[0]!.snapshots, latest.id)?.["scene-ids"].size).toBe(2);
    expect(scheduleResources(it.state).filter((each) => plainLabel(each) === "John").length).toBeLessThan(2);
  });

  test.each([
    [
      "all scenes of the scripts comes to new ones, and others and sets don't",
      scenes,
      ["Ann", "Bar", "Gaffer"],
    ],
    ["the only scene doesn't come to new ones", [scenes[1]!], ["Ann", "Bar"]],
  ])("whoever is linked to %s", (_, sketches, expected) => {
    const it = bench(sketches);
    const [crew, guest] = ["Gaffer", "Guest"].map((name) => newResource([], extra, name)) as [
      Resource,
      Resource,
    ];
    it.run(() => appendOps(it.state, schedulePath(":resources"), [crew, guest]));
    for (const { id } of [crew, it.resource("Ranch - Barn")])
      it.run((state) => linkToAllSheetsOps(state, id));
    it.run((state) => linkResourcesOps(state, stripById(state, it.strips[0]!)!["sheet-id"]!, [guest.id]));
    it.run((state) => manualStripOps(state, it.boardId, undefined)?.ops);
    it.become(published(it.state, taggedScript([["INT. BAR - DAY", "ANN"]]), {}, "second"));
    const [sheetId] = scriptVersions(it.state, "second").at(-1)!.sheets!;
    expect(needsOf(it.state, sheetId).resources.map(plainLabel).sort()).toEqual(expected);
  });

  test("another episode finds a resource in the category that a scheduler gave it", () => {
    const it = bench();
    it.run((state) => changeCategoryOps(state, [it.resource("John").id], extra));
    it.become(published(it.state, taggedScript(scenes), {}, "second"));
    expect(scheduleResources(it.state).filter((each) => plainLabel(each) === "John")).toHaveLength(1);
  });

  test("resources stay two while another episode tells their elements apart", () => {
    const it = bench();
    it.become(published(it.state, taggedScript(scenes), {}, "second"));
    const state = { document: it.script };
    changeScript(it, mergeTaggingsOps(state, [element(it, "John").id], element(it, "Ann").id));
    it.become(published(it.state, it.script));
    expect(["John", "Ann"].map((name) => plainLabel(it.resource(name)))).toEqual(["John", "Ann"]);
  });

  test("brings each shot of a scene once, also when it was planned after the first publishing", () => {
    const it = bench();
    const sceneId = it.script["paragraph-order"][0]!;
    const plan = (script: Held) =>
      applyDocumentOperations(
        script,
        createShotOps(script, taggingsByScene(testTags, script), { id: newId(), listId: newId(), sceneId }),
      );
    const sheets = () => scriptVersions(it.state, "pilot").at(-1)?.sheets ?? [];
    const shots = () => sheets().map((id) => sheetShots(it.state, id).length);
    const planned = plan({ document: it.script });
    it.become(published(it.state, planned.document));
    expect(shots()).toEqual([1, 0, 0, 0]);
    const more = plan(planned);
    it.become(published(it.state, more.document));
    expect(shots()).toEqual([2, 0, 0, 0]);

    // What the schedule has dropped stays away.
    it.run((state) => deleteShotOps(state, sheetShots(state, sheets()[0]!)[0]!.id));
    it.become(published(it.state, plan(more).document));
    expect(shots()).toEqual([2, 0, 0, 0]);
  });

  test("shots follow the script, but for what a scheduler has changed in them", () => {
    const it = bench();
    const [kitchen, barn] = [...taggingsByScene(testTags, { document: it.script })["nav-items"].keys()];
    let script: Held = { document: it.script };
    const edit = (ops: Ops) => {
      script = applyDocumentOperations(script, exactOperations(script, ops));
    };
    const title = (state: Held, id: ParagraphId, text: string) =>
      changeFields(shotById(state, id)!, { title: { t: text } });
    const plan = (text: string) => {
      const [id, breakdown] = [newId(), taggingsByScene(testTags, script)];
      edit(createShotOps(script, breakdown, { id, listId: newId(), sceneId: kitchen! }));
      edit(title(script, id, text));
      return id;
    };
    const sheets = () => itemsOf(it.state, scriptVersions(it.state, "pilot").at(-1)?.sheets, sheetById);
    const shotCalled = (text: string) =>
      sheets()
        .flatMap(({ id }) => sheetShots(it.state, id))
        .find((shot) => shot.title?.t === text)!.id;
    const publish = () => {
      it.become(published(it.state, script.document));
      return sheets()
        .slice(0, 2)
        .map((sheet) => {
          const shots = sheetShots(it.state, sheet.id);
          expect(sheet["shot-list"]).toEqual(idsOf(shots));
          return shots.map((shot) => shot.title?.t).join(" ");
        });
    };

    const [a, b, c, d] = [plan("a"), plan("b"), plan("c"), plan("d")];
    expect(publish()).toEqual(["a b c d", ""]);

    it.run((state) => title(state, shotCalled("b"), "own"));
    it.run((state) => deleteShotOps(state, shotCalled("d")));
    for (const [id, text] of [
      [a, "A"],
      [b, "B"],
      [d, "D"],
    ] as const)
      edit(title(script, id, text));
    edit(deleteShotOps(script, c));
    edit(moveShotOps(script, a, b));
    plan("e");
    expect(publish()).toEqual(["own A e", ""]);

    // What the scheduler has changed outlives the script's shot. One that goes to another scene goes there here, too.
    edit(deleteShotOps(script, b));
    edit(changeFields(shotById(script, a)!, { "scene-id": barn!, "paragraph-ids": [barn!] }));
    expect(publish()).toEqual(["own e", "A"]);

    // So does one whose scene loses its heading, and it goes back with that.
    it.run((state) => title(state, shotCalled("A"), "mine"));
    const whole = script;
    const loseBarn = () => {
      edit(changeFields(shotById(script, a)!, { "scene-id": kitchen!, "paragraph-ids": [kitchen!] }));
      edit([[":remove-paragraphs-after", { paragraphs: [paragraphById(script, barn)!] }]]);
    };
    loseBarn();
    expect(publish()).toEqual(["mine own e", ""]);
    script = whole;
    expect(publish()).toEqual(["own e", "mine"]);

    // What the schedule has dropped doesn't come back with another scene.
    it.run((state) => deleteShotOps(state, shotCalled("mine")));
    loseBarn();
    expect(publish()).toEqual(["own e", ""]);
    script = whole;

    // Somebody without a line has planned the first shot of the scene meanwhile, too.
    const { id, "shot-list": counted } = sheets()[0]!;
    const list = { ...newParagraph(":production/shot-list"), "shot-order": [], "sheet-id": id };
    it.run(() => [[":insert-paragraphs-after", { path: shotListsOrder, paragraphs: [list] }]]);
    expect(publish()).toEqual(["own e", ""]);
    expect(sheetById(it.state, id)?.["shot-list"]).toEqual(counted);
  });

  test("shots that were published before their ids were noted don't come twice, and new ones come", () => {
    const it = bench();
    const sceneId = it.script["paragraph-order"][0]!;
    let script: Held = { document: it.script };
    const sheet = () => sheetById(it.state, scriptVersions(it.state, "pilot").at(-1)?.sheets?.[0])!;
    const publishNew = () => {
      const breakdown = taggingsByScene(testTags, script);
      const shot = { id: newId(), listId: newId(), sceneId };
      script = applyDocumentOperations(script, createShotOps(script, breakdown, shot));
      it.become(published(it.state, script.document));
      return idsOf(sheetShots(it.state, sheet().id));
    };
    const [first] = publishNew();
    it.run((state) => changeFields(shotById(state, first)!, { published: null }));
    it.run(() => changeFields(sheet(), { "published-shots": null }));
    const both = publishNew();
    expect(both).toEqual([first, expect.any(String)]);
    expect(publishNew()).toEqual([...both, expect.any(String)]);
  });

  test("a rewrite leaves the board alone until it is upgraded, and the upgrade keeps the plan", () => {
    const it = bench();
    const [a, b] = it.strips as [string, string];
    it.drop(it.strips, it.day(0));
    it.run((state) => appendDayOps(state, it.boardId));
    it.type(it.day(0), ":crew-call", "6:30");
    it.type(b, ":shoot-duration", "2:00");
    const order = it.script["paragraph-order"];
    const added = sceneParagraphs(["INT. KITCHEN - DAY", "ANN"]);
    const mary = [...values(it.script.paragraphs)].find((each) => each.content?.t === "Mary")!;
    const rewritten = after({ document: it.script }, [
      // The first scene goes, John leaves the second, and Mary is tagged under another name.
      [
        ":remove-paragraphs-after",
        { paragraphs: [0, 1, 2, 4, 5].map((k) => lookup(it.script.paragraphs, order[k]!)!) },
      ],
      [":insert-paragraphs-after", { paragraphs: added, "after-paragraph-id": order.at(-1) }],
      [
        ":set-fields",
        {
          "paragraph-id": mary.id,
          to: dict<`:${string}`, unknown>([
            [":content", { t: "Maria" }],
            [":scene-ids", setOf([order[3]])],
          ]),
        },
      ],
    ]);
    it.become(published(it.state, rewritten.document));
    expect(it.names(b)).toEqual(["John", "Maria", "Ranch - Barn"]);

    const oldId = it.boardId;
    it.run((state) => upgradeBoardOps(state, { "board-id": oldId }, new Date(0), "2027-01-05")?.ops);
    it.boardId = mainBoard(it.state)!.id;
    expect(scheduleBoards(it.state).map(({ label }) => label?.t)).toEqual([
      "Main Schedule",
      "Main Schedule - Jan 05, 2027",
    ]);
    expect(it.picture()).toBe("D x 1 2 3 D | 4");
    const [day, gone, second] = boardOrder(it.state, it.boardId).map((id) => scheduleItem(it.state, id)!);
    expect([day, gone, second]).toMatchObject([
      { "crew-call": 390 },
      { "sheet-id": stripById(it.state, a)?.["sheet-id"] },
      { "shoot-duration": 120 },
    ]);
    expect(it.names(second!.id)).toEqual(["Maria", "Ranch - Barn"]);
    expect(earlierIds(it.state, second!.id)).toEqual([b]);
    expect(latestId(it.state, b)).toBe(second!.id);

    // The scene comes back, published by somebody who still knows the first board.
    const again = { "update-board-id": oldId };
    it.become(published(it.state, it.script, again));
    it.boardId = mainBoard(it.state)!.id;
    expect(it.picture()).toBe("D 1 2 3 4 D | x");
    expect(boardStripIds(it.state, it.boardId).map((id) => earlierIds(it.state, id).at(-1))).toContain(b);
    expect(scheduleBoards(it.state).map((board) => [board.label?.t, Boolean(board["upgraded-to"])])).toEqual([
      ["Main Schedule", false],
      ["Main Schedule - Jan 05, 2027 (2)", true],
      ["Main Schedule - Jan 05, 2027", true],
    ]);
    it.run((state) => duplicateBoardOps(state, it.boardId, new Date(0))?.ops);
    expect(scheduleBoards(it.state)[1]).toMatchObject({ label: { t: "Main Schedule copy" } });
    expect(scheduleBoards(it.state).filter((board) => board["main?"])).toHaveLength(1);
  });

  test("a new version has the actor and the set that were chosen by hand, also after another publishing", () => {
    const it = bench();
    const [strip] = it.strips as [string];
    it.run((state) => linkResourcesOps(state, strip, [it.resource("John").id]));
    it.run((state) => swapSetOps(state, strip, it.resource("Ranch - House").id));
    const needs = (id: string) => [it.names(id), needsOf(it.state, id).set?.id];
    const chosen = needs(strip);
    const newVersion = () => {
      const { ops, "board-id": boardId } = appendBoardOps(it.state, {}, new Date(0));
      it.run(() => ops);
      return inboxOrder(it.state, boardId)[0]!;
    };
    expect(needs(newVersion())).toEqual(chosen);
    it.become(published(it.state, it.script));
    expect(needs(newVersion())).toEqual(chosen);
  });

  test("times that are typed while a newer version waits stay when the board goes over to it, and back", () => {
    const it = bench();
    const [a, b, c] = it.strips as [string, string, string];
    it.drop(it.strips, it.day(0));
    it.type(a, ":shoot-duration", "1:00");
    it.become(published(it.state, it.script));
    for (const [id, typed] of [
      [a, "2:30"],
      [b, "4:00"],
      [c, "3:00"],
    ] as const)
      it.type(id, ":shoot-duration", typed);
    const [first, second] = scriptVersions(it.state, "pilot");
    const times = () =>
      boardStrips(it.state, mainBoard(it.state)!.id).map((strip) => strip["shoot-duration"]);
    // The table of sheets has the newer version, and the board follows it.
    it.type(second!.sheets![2]!, ":shoot-duration", "0:45");
    expect(times().slice(0, 3)).toEqual([150, 240, 45]);
    it.run((state) => linkResourcesOps(state, second!.sheets![2]!, [it.resource("Ann").id]));
    expect(it.names(c)).toContain("Ann");
    for (const { id } of [second!, first!]) {
      const upgrade = { "board-id": mainBoard(it.state)!.id, "script-id": "pilot", "entry-id": id };
      it.run((state) => upgradeBoardOps(state, upgrade, new Date(0), "2027-01-05")?.ops);
      expect(times().slice(0, 3)).toEqual([150, 240, 45]);
    }
  });
});

type Remade = { readonly boardId: ParagraphId; readonly strip: ParagraphId };
const onBoard = (it: ReturnType<typeof bench>, boardId: ParagraphId): Remade => ({
  boardId,
  strip: stripOnBoard(it.state, boardId, it.strips[0]!)!,
});

test.each<readonly [string, (it: ReturnType<typeof bench>) => Remade]>([
  [
    "a split",
    (it) => {
      it.run((state) => splitStripOps(state, it.strips[0]!));
      return { boardId: it.boardId, strip: boardOrder(it.state, it.boardId)[2]! };
    },
  ],
  [
    "a duplicate",
    (it) => {
      const copy = duplicateBoardOps(it.state, it.boardId, new Date(0))!;
      it.run(() => copy.ops);
      return onBoard(it, copy["board-id"]);
    },
  ],
  [
    "a publishing that leaves the board",
    (it) => {
      it.become(published(it.state, it.script));
      return onBoard(it, it.boardId);
    },
  ],
  [
    "two updates",
    (it) => {
      for (let count = 0; count < 2; count++)
        it.become(published(it.state, it.script, { "update-board-id": mainBoard(it.state)!.id }));
      return onBoard(it, mainBoard(it.state)!.id);
    },
  ],
  [
    "an update of a duplicate",
    (it) => {
      const copy = duplicateBoardOps(it.state, it.boardId, new Date(0))!;
      it.run(() => copy.ops);
      it.become(published(it.state, it.script, { "update-board-id": copy["board-id"] }));
      return onBoard(it, boardById(it.state, copy["board-id"])!["upgraded-to"]!);
    },
  ],
  [
    "another episode on a board of its own",
    (it) => {
      const script = taggedScript(scenes);
      it.become(published(it.state, script, { target: { kind: ":new" } }, "second"));
      return { boardId: scheduleBoards(it.state).at(-1)!.id, strip: it.strips[0]! };
    },
  ],
])("what a scheduler has decided stands after %s", (_, remake) => {
  const it = bench();
  const strip = it.strips[0]!;
  const [extra] = testTags.filter(({ kind }) => kind === ":tag/extra") as [ProductionTag];
  it.drop([strip], it.day(0));
  it.run((state) => swapSetOps(state, strip, it.resource("Ranch - Barn").id));
  it.run((state) => linkResourcesOps(state, strip, [it.resource("Ann").id]));
  it.run((state) => changeCategoryOps(state, [it.resource("Mary").id], extra));
  it.run(() => setFieldsOps(it.resource("Mary"), { "available-dates": [march(1, 20)] }));
  it.type(strip, ":shoot-duration", "2:15");
  it.run((state) => (editSetting(state, it.boardId, ":day-length", "9:00") as { ops: Ops }).ops);
  const remade = remake(it);
  expect(it.names(remade.strip)).toEqual(["Ann", "Mary", "Ranch - Barn"]);
  expect(needsOf(it.state, remade.strip).set?.content?.t).toBe("Ranch - Barn");
  expect(it.resource("Mary")).toMatchObject({ "tag-id": extra.id, "available-dates": [march(1, 20)] });
  const remadeStrip = stripById(it.state, remade.strip);
  expect(typedShootDuration(sheetById(it.state, remadeStrip?.["sheet-id"]), remadeStrip)).toBe(135);
  expect(boardSettings(it.state, remade.boardId)["day-length"]).toBe(540);
});

describe("what is typed for a scene on one board, and then corrected in the table of sheets", () => {
  const edits = [
    [":setup-time", "0:45", "1:15"],
    [":time", "DUSK", "DAWN"],
    [":screen-time", "90", "120"],
    [":shots", "12", "14"],
    [":ie", "EXT.", "INT./EXT."],
    [":shoot-duration", "3:00", "3:30"],
  ] as const;
  const updated = (it: ReturnType<typeof bench>, boardId: string) => {
    it.become(published(it.state, it.script, { "update-board-id": boardId }));
    return boardById(it.state, boardId)!["upgraded-to"]!;
  };
  // What the main board and its copy then show, "-" for neither. People and sets that a strip has are its own.
  const places = [
    ["a strip of the main board", "typed typed", "corrected corrected", "typed -"],
    ["a strip of the copy", "- typed", "corrected typed", "- typed"],
    ["its sheet", "typed typed", "corrected corrected", "typed typed"],
  ] as const;

  test.each(
    ["no board", "the main board", "the copy"].flatMap((newer) =>
      places.map(([place, ...shown]) => [place, newer, ...shown] as const),
    ),
  )("on %s, with %s on a newer version of the script", (place, newer, first, then, linked) => {
    const it = bench();
    const made = duplicateBoardOps(it.state, it.boardId, new Date(0))!;
    it.run(() => made.ops);
    const main = newer === "the main board" ? updated(it, it.boardId) : it.boardId;
    const copy = newer === "the copy" ? updated(it, made["board-id"]) : made["board-id"];
    const strips = [main, copy].map((id) => stripOnBoard(it.state, id, it.strips[0]!)!);
    const sheetId = scriptVersions(it.state, "pilot").at(-1)!.sheets![0]!;
    const id = strips[places.findIndex(([each]) => each === place)] ?? sheetId;
    const onBoards = (show: (strip: Strip) => string | false) =>
      strips.map((each) => show(stripById(it.state, each)!) || "-").join(" ");

    for (const [column, typed, correction] of edits) {
      const typedOn = (item: Strip | Sheet | undefined) => lookup(item, column) ?? undefined;
      const shown = () =>
        onBoards((strip) => String(typedOn(strip) ?? typedOn(sheetById(it.state, strip["sheet-id"])) ?? ""));
      it.type(id, column, typed);
      const own = String(typedOn(stripById(it.state, id) ?? sheetById(it.state, id)));
      expect(shown(), column).toBe(first.replaceAll("typed", own));
      it.type(sheetId, column, correction);
      const corrected = String(typedOn(sheetById(it.state, sheetId)));
      expect(shown(), column).toBe(then.replaceAll("typed", own).replaceAll("corrected", corrected));
    }

    const stunts = newResource(scheduleResources(it.state), testTags[0]!, "Stunts");
    it.run((state) => [
      ...appendOps(state, schedulePath(":resources"), [stunts]),
      ...linkNewResourcesOps(state, id, [stunts.id]),
    ]);
    expect(onBoards((strip) => it.names(strip.id).includes("Stunts") && "typed")).toBe(linked);
    const barn = it.resource("Ranch - Barn");
    it.run((state) => linkResourcesOps(state, id, [barn.id]));
    it.run((state) => mainSetOps(state, id, barn.id));
    expect(onBoards((strip) => needsOf(it.state, strip.id).set?.id === barn.id && "typed")).toBe(linked);
  });
});

type Choosing = (state: Held, ids: { readonly strip: string; readonly sheet: string }, setId: string) => Ops;

test.each<readonly [how: string, choose: Choosing, set: string]>([
  ["chosen in place of a strip's own ends", (state, { strip }, id) => swapSetOps(state, strip, id), "Hall"],
  ["chosen in place of a sheet's own ends", (state, { sheet }, id) => swapSetOps(state, sheet, id), "Hall"],
  [
    "added as the main one stays",
    (state, { strip }, id) => {
      const linked = after(state, linkResourcesOps(state, strip, [id]));
      return [...linkResourcesOps(state, strip, [id]), ...mainSetOps(linked, strip, id)];
    },
    "Ranch - Barn",
  ],
])("a set that was %s when the writer moves the scene to another one", (_, choose, expected) => {
  const it = bench([...scenes, ["INT. HALL - DAY", "ANN"]]);
  const strip = it.strips[0]!;
  const barn = it.resource("Ranch - Barn").id;
  it.run((state) => choose(state, { strip, sheet: stripById(state, strip)!["sheet-id"]! }, barn));
  const setOnBoard = () => {
    const id = stripOnBoard(it.state, mainBoard(it.state)!.id, strip)!;
    return { id, set: plainLabel(needsOf(it.state, id).set) };
  };
  expect(setOnBoard().set).toBe("Ranch - Barn");
  const heading = it.script["paragraph-order"][0]!;
  const moved = after({ document: it.script }, [
    [":set-fields", { "paragraph-id": heading, to: dict([[":content", { t: "INT. HALL - NIGHT" }]]) }],
  ]);
  it.become(published(it.state, moved.document, { "update-board-id": it.boardId }));
  expect(setOnBoard().set).toBe(expected);
  it.run((state) => mainSetOps(state, setOnBoard().id, barn));
  expect(setOnBoard().set).toBe("Ranch - Barn");
});

describe("two schedulers", () => {
  function crossed(it: ReturnType<typeof bench>, first: Ops, late: Ops): void {
    const [a, b] = [exactOperations(it.state, first), exactOperations(it.state, late)];
    it.become(applyDocumentOperations(it.state, [...a, ...rebaseEnvelope(a, [b]).lists.flat()]));
  }

  test.each([false, true])(
    "a day break stays on the board while its strip is unscheduled (break first: %s)",
    (isFirst) => {
      const it = bench();
      it.drop(it.strips, it.day(0));
      const edits = [unscheduleOps(it.state, it.strips[1]!), dayBreakOps(it.state, it.strips[1]!)] as const;
      crossed(it, edits[isFirst ? 1 : 0], edits[isFirst ? 0 : 1]);
      expect(it.picture()).toBe("D 1 D 3 4 | 2");
    },
  );

  test("set up a schedule at once, and get one version", () => {
    const state = published({ document: emptySchedule() }, taggedScript(scenes));
    const set = (now: number) =>
      exactOperations(state, appendBoardOps(state, { settings: testSettings }, new Date(now)).ops);
    const [first, late] = [set(0), set(1)];
    const { lists, since } = rebaseEnvelope(first, [late]);
    const both = applyDocumentOperations(state, [...first, ...lists.flat()]);
    expect(applyDocumentOperations(state, [...late, ...since])).toEqual(both);
    const [board, ...more] = scheduleBoards(both);
    expect([more, inboxOrder(both, board!.id).length, boardDayIds(both, board!.id).length]).toEqual([
      [],
      4,
      1,
    ]);
  });

  test.each([
    ["to one version", 2, 2],
    ["to an older version first", 1, 2],
    ["to a newer version first", 2, 1],
  ])("update a board at once %s, and the plan goes on in one place", (_, first, late) => {
    const it = bench();
    const orders = [it.script["paragraph-order"]];
    for (const heading of ["INT. CELLAR - DAY", "INT. ATTIC - DAY"]) {
      const added: Ops = [
        [
          ":insert-paragraphs-after",
          { paragraphs: sceneParagraphs([heading, "ANN"]), "after-paragraph-id": orders.at(-1)!.at(-1) },
        ],
      ];
      it.script = after({ document: it.script }, added).document;
      orders.push(it.script["paragraph-order"]);
      it.become(published(it.state, it.script));
    }
    const update = (version: number) => {
      const entry = { "script-id": "pilot", "entry-id": scriptVersions(it.state, "pilot")[version]!.id };
      const upgrade = { "board-id": it.boardId, ...entry };
      return upgradeBoardOps(it.state, upgrade, new Date(version), "2027-01-05")!.ops;
    };
    crossed(it, update(first), update(late));
    const open = scheduleBoards(it.state).filter((board) => !board["upgraded-to"]);
    expect(open.map(({ id }) => id)).toEqual([mainBoard(it.state)!.id]);
    it.run(
      (state) => upgradeBoardOps(state, { "board-id": open[0]!.id }, new Date(9), "2027-01-05")?.ops ?? [],
    );
    it.boardId = mainBoard(it.state)!.id;
    expect(it.picture()).toBe("D | 1 2 3 4 5 6");
  });

  test("update a board at once, and it stays updated when one of them undoes that", () => {
    const it = bench();
    it.become(published(it.state, it.script));
    const [first, late] = [1, 2].map((time) => {
      const { ops } = upgradeBoardOps(it.state, { "board-id": it.boardId }, new Date(time), "2027-01-05")!;
      return exactOperations(it.state, ops);
    }) as [Ops, Ops];
    const { since, lists } = rebaseEnvelope(first, [late]);
    const state = applyDocumentOperations(it.state, [...first, ...lists.flat()]);
    for (const [own, others] of [
      [first, lists.flat()],
      [late, since],
    ] as const)
      expect(undoStep(state, own, others).operations).toEqual([]);
  });

  test("each links another actor to one strip, and both stay", () => {
    const it = bench();
    const link = (name: string) => linkResourcesOps(it.state, it.strips[0]!, [it.resource(name).id]);
    crossed(it, link("John"), link("Ann"));
    expect(it.names(it.strips[0]!)).toEqual(["Ann", "John", "Kitchen", "Mary"]);
  });

  type Bench = ReturnType<typeof bench>;
  const copying = (it: Bench) => duplicateBoardOps(it.state, it.boardId, new Date(0));
  const upgrading = (it: Bench) => {
    it.become(published(it.state, taggedScript(scenes)));
    return upgradeBoardOps(it.state, { "board-id": it.boardId }, new Date(0), "2027-01-05");
  };
  const creating = (it: Bench) => appendBoardOps(it.state, { settings: testSettings }, new Date(0));
  const dragging = ({ state }: Bench, boardId: string) => {
    const [strip, day] = [boardStripIds(state, boardId)[0]!, boardDayIds(state, boardId)[0]!];
    return dropRowsOps(state, [strip], { "board-id": boardId, list: ":board-order", "to-id": day });
  };

  test.each<[string, typeof copying, typeof dragging]>([
    ["new", creating, dragging],
    ["new", creating, ({ state }, id) => appendDayOps(state, id)],
    [
      "updated",
      upgrading,
      ({ state }, id) => setFieldsOps(stripById(state, boardStripIds(state, id)[1]!), { shots: 3 }),
    ],
    ["copied", copying, ({ state }, id) => addBannerOps(state, boardDayIds(state, id)[0]!)],
  ])("undo leaves a %s version whole that a co-writer has worked on", (_, make, work) => {
    const it = bench();
    it.run(() => groupInboxByLocationOps(it.state, it.boardId));
    const { "board-id": id, ops } = make(it)!;
    const change = exactOperations(it.state, ops);
    it.become(applyDocumentOperations(it.state, change));
    const remote = exactOperations(it.state, work(it, id));
    expect(remote).not.toEqual([]);
    const state = applyDocumentOperations(it.state, remote);
    expect(undoStep(state, change, remote).operations).toEqual([]);
    expect(undoStep(it.state, change, []).operations).toHaveLength(change.length);
  });

  test.each<[string, (state: Held, boardId: string) => MadeBoard, typeof dragging]>([
    [
      "version",
      (state, id) => {
        const entries = boardById(state, id)!["script-entries"]!;
        return appendBoardOps(state, { settings: testSettings, entries }, new Date(0));
      },
      () => [],
    ],
    [
      "day",
      (state, id) => ({ "board-id": id, ops: appendDayOps(state, id) }),
      ({ state }, id) => setFieldsOps(dayById(state, boardDayIds(state, id)[1]), { length: 300 }),
    ],
  ])("undoing a new %s leaves it to those who have updated the schedule and work on", (_, make, work) => {
    const it = bench();
    it.become(published(it.state, it.script));
    const { "board-id": id, ops } = make(it.state, it.boardId);
    const step = exactOperations(it.state, ops);
    it.become(applyDocumentOperations(it.state, step));
    const updated = upgradeBoardOps(it.state, { "board-id": id }, new Date(0), "2027-01-05")!;
    const update = exactOperations(it.state, updated.ops);
    it.become(applyDocumentOperations(it.state, update));
    it.boardId = updated["board-id"];
    const more = exactOperations(it.state, work(it, it.boardId));
    it.become(applyDocumentOperations(it.state, more));
    const before = it.picture();
    const since = [...update, ...more];
    const { operations } = undoneOnSuccessors(it.state, step, since, undoStep(it.state, step, since));
    it.become(applyDocumentOperations(it.state, operations));
    expect(it.picture()).toBe(before);
  });

  test("undoing a new strip leaves its sheet to the version that a co-writer has copied with it", () => {
    const it = bench();
    const change = exactOperations(it.state, manualStripOps(it.state, it.boardId, undefined)!.ops);
    it.become(applyDocumentOperations(it.state, change));
    const copy = duplicateBoardOps(it.state, it.boardId, new Date(0))!;
    const since = exactOperations(it.state, copy.ops);
    it.become(applyDocumentOperations(it.state, since));
    it.become(applyDocumentOperations(it.state, undoStep(it.state, change, since).operations));
    const sheets = (id: ParagraphId) =>
      boardStripIds(it.state, id).map((strip) =>
        sheetById(it.state, stripById(it.state, strip)!["sheet-id"]),
      );
    expect(sheets(it.boardId)).toHaveLength(it.strips.length);
    expect(sheets(copy["board-id"])).toEqual([...sheets(it.boardId), expect.anything()]);
  });

  test("undo leaves a group into which a co-writer has put more strips", () => {
    const it = bench();
    const [first, second, third] = it.strips.map((id) => stripById(it.state, id)!);
    const change = exactOperations(it.state, createGroupOps(it.state, [first!.id, second!.id]));
    it.become(applyDocumentOperations(it.state, change));
    const groupOf = (id: ParagraphId) => stripById(it.state, id)?.["group-id"] ?? null;
    const put = (id: ParagraphId | null) =>
      exactOperations(it.state, setFieldsOps(stripById(it.state, third!.id), { "group-id": id }));
    const added = put(groupOf(first!.id));
    it.become(applyDocumentOperations(it.state, added));
    expect(undoStep(it.state, change, added).operations).toEqual([]);
    const taken = put(null);
    it.become(applyDocumentOperations(it.state, taken));
    expect(undoStep(it.state, change, [...added, ...taken]).operations).toHaveLength(change.length);
  });

  test("undo leaves strips where a co-writer has put them since", () => {
    const it = bench();
    const change = exactOperations(
      it.state,
      dropRowsOps(it.state, it.strips, { "board-id": it.boardId, list: ":board-order", "to-id": it.day(0) }),
    );
    it.become(applyDocumentOperations(it.state, change));
    const remote = exactOperations(
      it.state,
      dropRowsOps(it.state, [it.strips[0]!], {
        "board-id": it.boardId,
        list: ":board-order",
        "to-id": it.strips[2]!,
      }),
    );
    it.become(applyDocumentOperations(it.state, remote));
    it.become(applyDocumentOperations(it.state, undoStep(it.state, change, remote).operations));
    expect(it.picture()).toBe("D 1 | 2 3 4");
  });

  test("at random no strip is lost or doubled", () => {
    for (let seed = 0; seed < 60; seed++) expect(() => simulateSchedule(seed), `seed ${seed}`).not.toThrow();
  });

  test("at random all that one plans is in the version that the other makes meanwhile", () => {
    // In the first, somebody undoes a move of a strip that others have put elsewhere in the new version.
    for (const seed of [910016692, ...Array(60).keys()])
      expect(() => simulateUpdate(seed), `seed ${seed}`).not.toThrow();
  });
});
