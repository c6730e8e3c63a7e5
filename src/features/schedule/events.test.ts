import { type AppEvent, event } from "@client/core/loop/events";
import { question } from "@client/core/views/queries";
import { TestBrowser, type TestWindow } from "@client/sync/test-window";
import { dict, entries, keys, lookup, size } from "@model/data";
import { taggingsByScene } from "@model/production/breakdown";
import type { ProductionTag } from "@model/production/types";
import { addDays, shootingDates } from "@model/schedule/dates";
import {
  boardById,
  boardDayGroups,
  boardDayIds,
  boardOrder,
  boardSettings,
  inboxOrder,
  latestScriptEntries,
  newestVersion,
  plainLabel,
  resourceById,
  scheduleBoards,
  scheduleResources,
  stripById,
} from "@model/schedule/document";
import { latestId } from "@model/schedule/operations/versions";
import { missingTaggingsOps } from "@model/schedule/publishing/missing-taggings";
import { sceneParagraphs } from "@model/schedule/test-schedule";
import { field, newScript, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, expect, test } from "vitest";
import "@client/core/records/mutate";
import "@client/core/views/query-table/document";
import "@client/sync/undo";
import "@client/ui/interface-state";
import "./late";
import { chosen, scheduleTags, shownBoardId, upgradeNotice, type ViewMode } from "./state";
import { activeView } from "./views/view-state";

let service: Awaited<ReturnType<typeof testService>>;
let client: TestClient;
let project: ReturnType<typeof thenOf>;
let tags: readonly ProductionTag[];
let window: TestWindow;
let other: TestWindow;

type Scenes = readonly Parameters<typeof sceneParagraphs>[0][];

async function publishScript(scenes: Scenes): Promise<Awaited<ReturnType<typeof newScript>>> {
  const made = await newScript(client, project);
  const { draft } = made;
  const script = await (await TestBrowser.of(client)).open(draft);
  script.write([
    ":insert-paragraphs-after",
    { paragraphs: scenes.flatMap(sceneParagraphs), "after-paragraph-id": null },
  ]);
  script.write(...missingTaggingsOps(taggingsByScene(tags, script.state)));
  await script.settled();
  await client.mutate(":schedule.sync/publish", {
    "draft-id": draft,
    "change-id": field(await client.ask([":draft-infos", draft]), "change-id"),
  });
  script.close();
  return made;
}

async function openSchedule(): Promise<void> {
  service = await testService();
  client = await signedUp(service, "Ada");
  project = thenOf(await client.mutate(":projects/create", { name: "Harbor" }));
  const made = thenOf(await client.mutate(":projects/create-schedule", project));
  tags = field(made, "tags") as ProductionTag[];
  await publishScript([
    ["INT. PIER - DAY", "MARA"],
    ["EXT. BOAT - NIGHT", "JON"],
    ["INT. PIER - NIGHT"],
    ["EXT. BOAT - DAY"],
  ]);
  const schedule = field(made, "schedule-master-id") as string;
  window = await (await TestBrowser.of(client)).open(schedule);
  other = await (await TestBrowser.of(client)).open(schedule);
}

afterAll(async () => {
  window.close();
  other.close();
  await service.close();
});

/** An edit that the service refused would cost the writer their session. */
async function edits(...events: readonly AppEvent[]): Promise<void> {
  for (const each of events) {
    const before = window.state.document;
    window.app.dispatch(each);
    await window.settled();
    expect(window.problems, each[0]).toEqual([]);
    expect(window.state.document, each[0]).not.toEqual(before);
  }
}

test("every kind of edit changes the schedule, is taken by the service and reaches another window", async () => {
  await openSchedule();
  await edits(event(":schedule/finish-wizard", { "confirmed?": true }));
  const boardId = scheduleBoards(window.state)[0]!.id;
  const board = { "board-id": boardId };
  const stripIds = inboxOrder(window.state, boardId);
  const [first, second] = [{ "strip-id": stripIds[0]! }, { "strip-id": stripIds[1]! }];
  const sheetId = stripById(window.state, second["strip-id"])!["sheet-id"]!;
  await edits(
    event(":schedule/sort-strips"),
    event(":schedule/create-group", { "strip-ids": stripIds.slice(0, 2) }),
    event(":schedule/remove-from-group", first),
    event(":schedule/group-inbox-by-location"),
    event(":schedule/set-setting", { ...board, key: ":day-length", value: "9:30" }),
    event(":schedule/toggle-day-off", { ...board, date: "2027-03-15" }),
    event(":schedule/run-auto-schedule"),
    event(":schedule/append-day", board),
    event(":schedule/add-banner", { "next-id": first["strip-id"] }),
    event(":schedule/toggle-setup-time", first),
    event(":schedule/split-strip", first),
    event(":schedule/add-day-break", second),
    event(":schedule/omit-strip", second),
    event(":schedule/un-omit-strip", second),
    event(":schedule/omit-sheet", { ...board, "sheet-id": sheetId }),
    event(":schedule/un-omit-sheet", { ...board, "sheet-id": sheetId }),
    event(":schedule/create-strip", { ...board, "force?": true }),
  );
  await edits(event(":schedule/delete-day", { "day-id": boardDayIds(window.state, boardId).at(-1)! }));
  expect(boardOrder(window.state, boardId)).toContain(first["strip-id"]);

  const form = ":schedule/add-resource";
  const crew = scheduleTags(window.state).find(({ kind }) => kind === ":tag/crew");
  window.app.dispatch(
    event(":forms/set", { form, value: { "tag-id": crew?.id, name: "Gaffer", department: "Light" } }),
  );
  const count = scheduleResources(window.state).length;
  // The contact was asked for in a form that has closed since.
  window.app.dispatch(event(":schedule/create-resource", { "contact-id": "late" }));
  expect(scheduleResources(window.state)).toHaveLength(count);
  await edits(event(":schedule/create-resource"));
  const resources = scheduleResources(window.state);
  const gaffer = { "resource-id": resources.at(-1)!.id };
  const [pier, boat] = resources.filter((each) => each["tag-kind"] === ":tag/set").map(({ id }) => id) as [
    string,
    string,
  ];
  const forecast = { "forecast-date": "2027-03-15", "tz-offset": -240, high: 50.4, sunrise: 1805108400 };
  await edits(
    event(":schedule/link-resource", { ...gaffer, "entity-id": first["strip-id"] }),
    event(":schedule/link-resource-to-all-sheets", gaffer),
    event(":schedule/unlink-resource", { ...gaffer, "entity-id": sheetId }),
    event(":schedule.resource/set-field", { ...gaffer, field: ":role", value: "Best boy" }),
    event(":schedule.resource/contact-created", { ...gaffer, "contact-id": "contact" }),
    event(":schedule.resource/toggle-held-day", { ...gaffer, date: "2027-03-16" }),
    event(":schedule.resource/set-available-whole-shoot", gaffer),
    event(":schedule.resource/set-always-available", gaffer),
    event(":schedule.resource/clear-availability", gaffer),
    event(":schedule/delete-resource", gaffer),
    event(":schedule/update-moving-time", { "from-id": pier, "to-id": boat, value: "0:45" }),
    event(":schedule/swap-set-resource", { "entity-id": sheetId, "resource-id": pier }),
    event(":schedule/set-address", { "resource-id": pier, value: "Pier 7", "place-id": "W7" }),
    event(":schedule.resource/place-details-fetched", {
      "resource-id": pier,
      "place-id": "W7",
      latitude: 40.7,
      longitude: -74,
      "tz-offset": -300,
    }),
    event(":schedule/weather-fetched", { "day-id": boardDayIds(window.state, boardId)[0]!, ...forecast }),
    event(":schedule/unschedule-strip", first),
    event(":schedule/duplicate-board", board),
  );
  await expect.poll(() => other.state.document).toEqual(window.state.document);
});

test.each([
  ["a new day", ":schedule/append-day", ":length", "9:00"],
  ["a new piece of a strip", ":schedule/split-strip", ":pages", "3"],
] as const)(
  "undo takes back what was set on %s, and then the thing itself",
  async (_, adding, col, value) => {
    const boardId = shownBoardId(window.state)!;
    const before = window.state.document!.paragraphs;
    const strip = inboxOrder(window.state, boardId)[0]!;
    await edits(event(adding, { "board-id": boardId, "strip-id": strip }));
    const [added] = [...keys(window.state.document!.paragraphs)].filter((id) => !lookup(before, id));
    const empty = window.state.document;
    await edits(event(":schedule/edit-field", { "strip-id": added!, col, value }));
    window.app.dispatch(event(":undo"));
    expect(window.state.document).toEqual(empty);
    window.app.dispatch(event(":undo"));
    expect(lookup(window.state.document!.paragraphs, added!)).toBeUndefined();
    await window.settled();
  },
);

test("whoever undoes what others have built on is told so, and loses nothing else", async () => {
  const boardId = shownBoardId(window.state)!;
  const known = scheduleBoards(window.state).map(({ id }) => id);
  await edits(
    event(":schedule/append-day", { "board-id": boardId }),
    event(":schedule/duplicate-board", { "board-id": boardId }),
  );
  const copy = scheduleBoards(window.state).find(({ id }) => !known.includes(id))!.id;
  await expect.poll(() => boardById(other.state, copy)).toBeDefined();
  other.app.dispatch(event(":schedule/append-day", { "board-id": copy }));
  await other.settled();
  await expect.poll(() => other.state.document).toEqual(window.state.document);
  const before = window.state.document;
  window.app.dispatch(event(":undo"));
  expect(window.state.document).toEqual(before);
  expect(window.app.events().at(-1)).toMatchObject([":notifications/show", { kind: ":info" }]);
  window.app.dispatch(event(":undo"));
  expect(boardDayIds(window.state, boardId).length).toBe(boardDayIds(window.state, copy).length - 2);
  await window.settled();
});

test("a calendar turns from the month of the shoot, also when that begins on another day", async () => {
  const board = { "board-id": shownBoardId(window.state)! };
  const begin = (value: string) =>
    edits(event(":schedule/set-setting", { ...board, key: ":shooting-date", value }));
  await begin("2031-03-10");
  expect(activeView(window.state).date).toBeUndefined();
  window.app.dispatch(event(":schedule.views/next-month"));
  expect(activeView(window.state).date).toBe("2031-04-10");
  await begin("2031-08-04");
  window.app.dispatch(event(":schedule.views/next-month"));
  expect(activeView(window.state).date).toBe("2031-09-04");
});

const toMode = (mode: ViewMode) => event(":schedule.views/discard-switch", { mode });
const ofStrip = event(":schedule.resources/set-assignment-filter", { "entity-id": "strip" });
const filter = event(":schedule.views/add-filter", { "filter-kind": ":column", column: ":cast" });
const episode = event(":schedule/open-script-sheets", { "script-id": "episode" });
const category = (id: string | null) => event(":schedule/open-resource-category", { "tag-id": id });
const saveAsNew = [event(":schedule.views/save-as"), event(":schedule.views/save-name")];

test.each<readonly [chosen: string, next: string, events: readonly AppEvent[], shown: object]>([
  [
    "a strip's resources",
    "a category",
    [toMode(":resource"), ofStrip, category("props")],
    { "limit-item-id": "strip", "tag-id": "props" },
  ],
  [
    "a strip's resources",
    "all resources",
    [toMode(":resource"), category("props"), ofStrip, category(null)],
    { "limit-item-id": null, "tag-id": null },
  ],
  [
    "a filter of the sheets",
    "an episode",
    [toMode(":sheet"), filter, episode],
    { "script-id": "episode", edits: { filter: expect.anything() } },
  ],
  [
    "an episode and a filter",
    "a new view for them",
    [toMode(":sheet"), episode, filter, ...saveAsNew],
    { "script-id": "episode", id: expect.any(String), edits: null },
  ],
  [
    "a later month",
    "a new view of it",
    [toMode(":calendar"), event(":schedule.views/next-month"), ...saveAsNew],
    { date: "2031-09-04", id: expect.any(String) },
  ],
  [
    "an episode's sheets",
    "another list",
    [toMode(":sheet"), episode, filter, category("props")],
    { "script-id": undefined, "tag-id": "props", edits: null },
  ],
])("after %s, %s: what was chosen before stays where it still counts", async (_, _next, events, shown) => {
  for (const each of events) window.app.dispatch(each);
  expect({ "script-id": undefined, ...activeView(window.state) }).toMatchObject(shown);
  window.app.dispatch(toMode(":board"));
  await window.settled();
});

test("a drag moves what is selected in sight, and a group's strips of that day only", async () => {
  const board = { "board-id": shownBoardId(window.state)! };
  for (const id of boardOrder(window.state, board["board-id"]))
    if (stripById(window.state, id)) await edits(event(":schedule/unschedule-strip", { "strip-id": id }));
  await edits(event(":schedule/append-day", board), event(":schedule/append-day", board));
  const days = boardDayIds(window.state, board["board-id"]).slice(0, 3) as [string, string, string];
  const strips = inboxOrder(window.state, board["board-id"]).slice(0, 4) as [string, string, string, string];
  const move = (id: string, day: string) =>
    edits(
      event(":schedule/drop-strip", { "row-id": id, list: ":board-order", "to-id": day, "append?": true }),
    );
  const plan = () =>
    boardDayGroups(window.state, board["board-id"])
      .slice(0, 3)
      .map((day) =>
        day["board-order"].flatMap((id) => (stripById(window.state, id) ? strips.indexOf(id) : [])).join(" "),
      );
  const select = (id: string) => window.app.dispatch(event(":schedule/select-row", { "row-id": id }));
  for (const id of strips) {
    if (stripById(window.state, id)?.["group-id"])
      await edits(event(":schedule/remove-from-group", { "strip-id": id }));
    await move(id, days[0]);
  }
  for (const id of [strips[0], strips[2]])
    await edits(event(":schedule/edit-field", { "strip-id": id, col: ":script-day", value: "7" }));

  // Selected on the board, then filtered in the calendar; and selected there.
  for (const mode of [":board", ":calendar"] as const) {
    window.app.dispatch(event(":schedule.views/discard-switch", { mode }));
    const filter = { "filter-kind": ":column", column: ":script-day", op: ":has" } as const;
    const filtering = event(":schedule.views/add-filter", filter);
    if (mode === ":calendar") window.app.dispatch(filtering);
    select(strips[0]);
    window.app.dispatch(event(":schedule/select-range", { "row-id": strips[2] }));
    if (mode === ":board") window.app.dispatch(filtering);
    await move(strips[2], days[1]);
    expect(plan(), mode).toEqual(["1 3", "0 2", ""]);
    window.app.dispatch(event(":schedule.views/discard-switch", { mode: ":board" }));
    await edits(event(":undo"));
  }

  select(days[0]);
  await edits(event(":schedule/create-group", { "strip-ids": strips.slice(0, 3) }));
  window.app.dispatch(event(":schedule/set-dragged-strip", { "strip-id": strips[2], "solo?": true }));
  await edits(event(":schedule/drop-strip", { list: ":board-order", "to-id": days[1], "append?": true }));
  await move(strips[2], days[2]);
  expect(plan()).toEqual(["0 1 3", "", "2"]);
  await move(strips[0], days[1]);
  expect(plan()).toEqual(["3", "0 1", "2"]);
  // The inbox is another place than the board's head.
  await edits(event(":schedule/unschedule-strip", { "strip-id": strips[1] }));
  await edits(event(":schedule/drop-strip", { "row-id": strips[0], list: ":board-order" }));
  await move(strips[1], days[1]);
  expect(plan()).toEqual(["3", "1", "2"]);
  await move(strips[0], days[1]);
  window.app.dispatch(event(":schedule/select-row", { "row-id": null }));
});

test.each([":board", ":resource"] as const)(
  "what a step backwards moves is selected, also from %s",
  async (mode) => {
    const open = (to: typeof mode) =>
      window.app.dispatch(event(":schedule.views/discard-switch", { mode: to }));
    const selectedId = () => chosen(window.state).selection?.["row-id"] ?? undefined;
    open(":board");
    const [moved] = boardOrder(window.state, shownBoardId(window.state)).filter((id) =>
      stripById(window.state, id),
    );
    await edits(event(":schedule/unschedule-strip", { "strip-id": moved! }));
    window.app.dispatch(event(":schedule/select-row", { "row-id": null }));
    open(mode);
    await edits(event(":undo"));
    expect([activeView(window.state).mode, selectedId()]).toEqual([":board", moved]);
    window.app.dispatch(event(":schedule/select-row", { "row-id": null }));
  },
);

test("whoever has dates keeps them when all others are marked as always available", async () => {
  const [mara, jon] = ["MARA", "JON"].map(
    (name) => scheduleResources(window.state).find(({ content }) => content?.t.toUpperCase() === name)!.id,
  ) as [string, string];
  for (const date of ["2027-03-15", "2027-03-16"])
    window.app.dispatch(event(":schedule.resource/edit-date-col", { "resource-id": mara, date }));
  await edits(event(":schedule.resource/mark-unknown-available"));
  expect([mara, jon].map((id) => resourceById(window.state, id))).toMatchObject([
    { "availability-status": ":unknown", "available-dates": [{ from: "2027-03-15", to: "2027-03-16" }] },
    { "availability-status": ":confirmed" },
  ]);
});

test("a crew member whose form is sent twice gets one contact", async () => {
  const { draft } = window.state.edit!;
  const asking = await (await TestBrowser.of(client)).open(draft!.id!, { run: ["mutate"] });
  const crew = scheduleTags(asking.state).find(({ kind }) => kind === ":tag/crew");
  const value = { "tag-id": crew?.id, name: "Grip", "new-contact?": true, "contact-name": "Ida" };
  asking.app.dispatch(event(":forms/set", { form: ":schedule/add-resource", value }));
  asking.app.dispatch(event(":schedule/create-resource"));
  asking.app.dispatch(event(":schedule/create-resource"));
  await asking.until(() => scheduleResources(asking.state).some((each) => plainLabel(each) === "Grip"));
  await asking.settled();
  const contacts = await client.ask([":contacts/index", field(project, "project-id")]);
  expect(field(contacts, "contact-ids")).toHaveLength(1);
  asking.close();
});

test("a script that is published later can join a schedule version", async () => {
  const boardId = shownBoardId(window.state)!;
  const before = inboxOrder(window.state, boardId).length;
  await publishScript([["INT. DOCK - DAY"], ["EXT. DOCK - NIGHT"]]);
  const isMissing = () =>
    Array.from(entries(latestScriptEntries(window.state))).find(
      ([id]) => !lookup(boardById(window.state, boardId)?.["script-entries"], id),
    );
  await expect.poll(isMissing).toBeDefined();
  const [scriptId, entryId] = isMissing()!;
  const joining = { "board-id": boardId, "script-id": scriptId, "entry-id": entryId };
  await edits(event(":schedule/add-script", joining));
  expect([isMissing(), inboxOrder(window.state, boardId).length]).toEqual([undefined, before + 2]);
  window.app.dispatch(event(":schedule/add-script", joining));
  expect(inboxOrder(window.state, boardId)).toHaveLength(before + 2);
});

test("another version opens after the question about the view, and what was selected stays behind", async () => {
  const [main, copy] = scheduleBoards(window.state).map(({ id }) => id) as [string, string];
  const open = (id: string) => window.app.dispatch(event(":schedule/open-board", { "board-id": id }));
  const selectedId = () => chosen(window.state).selection?.["row-id"] ?? undefined;
  open(main);
  const strip = { "strip-id": inboxOrder(window.state, main)[0]! };
  window.app.dispatch(event(":schedule/select-row", { "row-id": strip["strip-id"] }));
  await edits(event(":schedule/omit-strip", strip));

  await edits(event(":schedule.views/create-board-from-prompt", { "view-kind": ":board" }));
  const viewId = activeView(window.state).id;
  window.app.dispatch(event(":schedule.views/add-filter", { "filter-kind": ":column", column: ":cast" }));
  open(copy);
  expect([shownBoardId(window.state), activeView(window.state).id]).toEqual([main, viewId]);
  window.app.dispatch(event(":schedule.views/discard-switch", { mode: ":board", "board-id": copy }));
  expect([shownBoardId(window.state), activeView(window.state).id, selectedId()]).toEqual([
    copy,
    null,
    undefined,
  ]);

  // The view, then the strip: both were made on the version that is out of sight.
  window.app.dispatch(event(":undo"));
  expect([shownBoardId(window.state), selectedId()]).toEqual([main, strip["strip-id"]]);
  open(copy);
  window.app.dispatch(event(":undo"));
  expect([shownBoardId(window.state), stripById(window.state, strip["strip-id"])?.["omitted?"]]).toEqual([
    main,
    undefined,
  ]);
  await window.settled();
});

test("an updated version takes the old one's place again when the step is made again", async () => {
  const known = scheduleBoards(window.state).map(({ id }) => id);
  const old = known[1]!;
  await publishScript([["INT. MILL - DAY"]]);
  await expect.poll(() => size(latestScriptEntries(window.state))).toBe(3);
  window.app.dispatch(event(":schedule/open-board", { "board-id": old }));
  await edits(event(":schedule/upgrade-board", { "board-id": old }));
  const updated = shownBoardId(window.state);
  expect(updated).not.toBe(old);
  window.app.dispatch(event(":undo"));
  expect([shownBoardId(window.state), scheduleBoards(window.state).length]).toEqual([old, known.length]);
  window.app.dispatch(event(":redo"));
  expect(shownBoardId(window.state)).toBe(updated);

  // As for a step from before somebody else's update.
  window.app.dispatch(event(":schedule/undone", { ids: [old] }));
  expect(shownBoardId(window.state)).toBe(old);
  expect(window.app.events()).toContainEqual([
    ":notifications/show",
    expect.objectContaining({ "notification-id": upgradeNotice }),
  ]);
  await window.settled();
});

test("steps from before somebody else's update are undone in the new version, too", async () => {
  const old = scheduleBoards(window.state)[1]!.id;
  window.app.dispatch(event(":schedule/open-board", { "board-id": old }));
  const strips = (board: string | undefined) =>
    inboxOrder(window.state, board).map((id) => Boolean(stripById(window.state, id)?.["omitted?"]));
  const before = strips(old);
  const [first, second] = inboxOrder(window.state, old);
  await edits(
    event(":schedule/omit-strip", { "strip-id": first! }),
    event(":schedule/omit-strip", { "strip-id": second! }),
  );
  await publishScript([["INT. FORGE - DAY"]]);
  await expect.poll(() => size(latestScriptEntries(other.state))).toBe(4);
  other.app.dispatch(event(":schedule/upgrade-board", { "board-id": old }));
  await expect.poll(() => boardById(window.state, old)?.["upgraded-to"]).toBeTruthy();
  const updated = boardById(window.state, old)!["upgraded-to"]!;
  window.app.dispatch(event(":schedule/open-board", { "board-id": updated }));
  expect(strips(updated)).toEqual([...strips(old), false]);
  await edits(event(":undo"), event(":undo"));
  expect([shownBoardId(window.state), strips(updated)]).toEqual([updated, [...before, false]]);
  await edits(event(":redo"));
  expect(strips(updated).filter(Boolean)).toHaveLength(before.filter(Boolean).length + 1);
});

test("a sentence that somebody else's update has met in its middle stands whole in the new version", async () => {
  const old = scheduleBoards(window.state)[1]!.id;
  window.app.dispatch(event(":schedule/open-board", { "board-id": old }));
  const [strip] = inboxOrder(window.state, old);
  const synopsisOf = (id: string) => stripById(window.state, id)?.["scene-synopsis"];
  const type = (value: string) =>
    window.app.dispatch(event(":schedule/edit-field", { "strip-id": strip!, col: ":scene-synopsis", value }));
  await publishScript([["INT. CELLAR - DAY"]]);
  await expect.poll(() => size(latestScriptEntries(other.state))).toBe(5);
  await other.settled();
  type("The boat");
  other.app.dispatch(event(":schedule/upgrade-board", { "board-id": old }));
  type("The boat lea");
  await expect.poll(() => boardById(window.state, old)?.["upgraded-to"]).toBeTruthy();
  type("The boat leaves");
  await window.settled();
  const next = latestId(window.state, strip!);
  expect(next).not.toBe(strip);
  await other.until(() => stripById(other.state, next)?.["scene-synopsis"] === "The boat leaves");
  other.app.dispatch(
    event(":schedule/edit-field", {
      "strip-id": next,
      col: ":scene-synopsis",
      value: "Night. The boat leaves",
    }),
  );
  await window.until(() => synopsisOf(next)?.startsWith("Night"));
  type("The boat leaves at dawn");
  expect([strip!, next].map(synopsisOf)).toEqual([
    "The boat leaves at dawn",
    "Night. The boat leaves at dawn",
  ]);

  // What is begun on the old version, once everybody knows the new one, is meant for the old one.
  window.app.dispatch(event(":schedule/edit-field", { "strip-id": strip!, col: ":time", value: "DUSK" }));
  type("Gone");
  expect([strip!, next].map(synopsisOf)).toEqual(["Gone", "Night. The boat leaves at dawn"]);
  await window.settled();
});

test("whoever stays on a version is led to the newest one after each update", async () => {
  const old = scheduleBoards(other.state)[1]!.id;
  window.app.dispatch(event(":schedule/open-board", { "board-id": old }));
  for (const scene of ["INT. ATTIC - DAY", "INT. YARD - DAY"]) {
    const versions = size(latestScriptEntries(other.state));
    await publishScript([[scene]]);
    await expect.poll(() => size(latestScriptEntries(other.state))).toBe(versions + 1);
    other.app.dispatch(event(":schedule/upgrade-board", { "board-id": newestVersion(other.state, old)! }));
    const newest = shownBoardId(other.state)!;
    await window.until(() => boardById(window.state, newest) !== undefined);
    window.app.dispatch(event(":analyzer.schedule/result", { "init?": true }));
    expect(window.app.events().findLast(([id]) => id === ":notifications/show")?.[1]).toMatchObject({
      button: { event: event(":schedule/open-board", { "board-id": newest }) },
    });
  }
  await window.settled();
});

test("the first version of a later episode brings strips, and the dialog offers none for the next ones", async () => {
  const offersStrips = async ({ draft, script: id }: Awaited<ReturnType<typeof newScript>>) => {
    await client.mutate(":scripts/update", { "script-id": id, "info-changes": dict([[[":episode"], 9]]) });
    const script = await (await TestBrowser.of(client)).open(draft, { run: ["subscribe"] });
    const modal = () => script.state.edit?.["publish-modal"];
    script.app.dispatch(event(":schedule.sync/open-publish-modal"));
    await script.until(() => modal()?.boards !== undefined);
    script.close();
    return modal()?.["add-strips?"];
  };
  expect(await offersStrips(await newScript(client, project))).toBe(true);
  expect(await offersStrips(await publishScript([["INT. LOFT - DAY"]]))).toBe(false);
});

test("with scenes that have no day yet, two clicks cut dates out of what is the whole shoot", async () => {
  const jon = scheduleResources(window.state).find(({ content }) => content?.t.toUpperCase() === "JON")!.id;
  const of = { "resource-id": jon };
  const boardId = shownBoardId(window.state)!;
  expect(inboxOrder(window.state, boardId).length).toBeGreaterThan(0);
  await edits(event(":schedule.resource/set-available-whole-shoot", of));
  const [shoot] = resourceById(window.state, jon)!["available-dates"]!;
  const [first, last] = [addDays(shoot!.from, 1), addDays(shoot!.from, 2)];
  for (const date of [first, last])
    window.app.dispatch(event(":schedule.resource/edit-date-col", { ...of, date }));
  expect(resourceById(window.state, jon)!["available-dates"]).toEqual([
    { from: shoot!.from, to: shoot!.from },
    { from: addDays(last, 1), to: shoot!.to },
  ]);
});

test("papers are offered for the next shooting day", () => {
  const boardId = shownBoardId(window.state)!;
  const ids = boardDayIds(window.state, boardId);
  const dates = shootingDates(boardSettings(window.state, boardId), ids.length);
  const next = (after: string) =>
    ids.indexOf(String(window.app.ask(question(":schedule/first-day-id", after))));
  expect([next("2000-01-01"), next(dates[0]!), next("9000-01-01")]).toEqual([
    0,
    Math.min(1, ids.length - 1),
    ids.length - 1,
  ]);
});
