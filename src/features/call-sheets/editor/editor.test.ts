import { randomUUID } from "node:crypto";
import { type AppEvent, event } from "@client/core/loop/events";
import { TestBrowser, type TestWindow } from "@client/sync/test-window";
import { activeView } from "@features/schedule/views/view-state";
import { departmentKey, departmentNote } from "@model/call-sheets/departments";
import { builtInTemplate } from "@model/call-sheets/records";
import { cellPlace } from "@model/call-sheets/tables";
import { typedText } from "@model/call-sheets/tree";
import { lookup, size, values } from "@model/data";
import { ScheduleDerivation } from "@model/schedule/derivation/derive";
import {
  boardById,
  boardDayIds,
  boardPath,
  dayById,
  inboxOrder,
  scheduleBoards,
} from "@model/schedule/document";
import { daySceneRefs } from "@model/schedule/lookups";
import { keyPath, moveOps } from "@model/schedule/operations/basics";
import { sceneParagraphs } from "@model/schedule/test-schedule";
import {
  field,
  newScript,
  share,
  signedUp,
  type TestClient,
  testService,
  thenOf,
} from "@service/test-client";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import "@client/core/records/mutate";
import "@client/sync/undo";
import "@client/ui/interface-state";
import "@features/desk/desk-queries";
import "@features/desk/queries";
import "@features/production/distribution/events";
import "@features/schedule/late";
import "@features/sharing/contact-queries";
import "../late";
import { editorOf } from "../state";
import { knownTemplate, templateListOf } from "./fetching";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let bob: TestClient;
const windows: TestWindow[] = [];

beforeAll(async () => {
  service = await testService();
  [ada, bob] = [await signedUp(service, "Ada"), await signedUp(service, "Bob")];
});

afterEach(() => {
  for (const window of windows.splice(0)) {
    expect(window.problems).toEqual([]);
    window.close();
  }
});

afterAll(() => service.close());

async function open(browser: TestBrowser, draft: string): Promise<TestWindow> {
  const window = await browser.open(draft, { run: ["subscribe", "mutate", "call-sheet/find-unsent"] });
  windows.push(window);
  await window.settled();
  window.app.dispatch(event(":schedule.call-sheet/resume-unsent"));
  return window;
}

function send(window: TestWindow, ...events: AppEvent[]): void {
  for (const each of events) window.app.dispatch(each);
}

/** With two days; the first has the only scene. */
async function newSchedule(owner: TestClient) {
  const project = thenOf(await owner.mutate(":projects/create", { name: "Harbor" }));
  const { draft } = await newScript(owner, project);
  const schedule = String(
    thenOf(await owner.mutate(":projects/create-schedule", project))["schedule-master-id"],
  );
  const script = await open(await TestBrowser.of(owner), draft);
  script.write([
    ":insert-paragraphs-after",
    { paragraphs: sceneParagraphs(["INT. PIER - DAY", "MARA"]), "after-paragraph-id": null },
  ]);
  await script.settled();
  const publish = async (more = {}) => {
    const changeId = field(await owner.ask([":draft-infos", draft]), "change-id");
    await owner.mutate(":schedule.sync/publish", { "draft-id": draft, "change-id": changeId, ...more });
  };
  await publish();
  const browser = await TestBrowser.of(owner);
  const window = await open(browser, schedule);
  send(window, event(":schedule/finish-wizard", { "confirmed?": true }));
  const boardId = scheduleBoards(window.state)[0]!.id;
  send(window, event(":schedule/append-day", { "board-id": boardId }));
  const days = boardDayIds(window.state, boardId) as [string, string];
  window.write(
    ...moveOps(
      inboxOrder(window.state, boardId),
      boardPath(boardId, ":inbox-order"),
      boardPath(boardId, ":board-order"),
      days[0],
    ),
  );
  await window.settled();
  const publishScene = async (more = {}) => {
    const paragraphs = sceneParagraphs(["INT. CHAPEL - DAY", "JON"]);
    script.write([":insert-paragraphs-after", { paragraphs, "after-paragraph-id": null }]);
    await script.settled();
    await publish(more);
  };
  /** A new scene reaches the board, and the window hears of it. */
  const update = async (oldId: string) => {
    await publishScene({ "update-board-id": oldId });
    await window.until(() => boardById(window.state, oldId)?.["upgraded-to"]);
    return boardById(window.state, oldId)!["upgraded-to"]!;
  };
  return { project, schedule, browser, window, days, boardId, publishScene, update };
}

const layout = (window: TestWindow) => editorOf(window.state)?.layout;
const notes = (window: TestWindow) =>
  [...values(layout(window)?.tree)].find(({ type }) => type === "DayNotes");
const words = (window: TestWindow) => typedText(notes(window)?.props.custom, "message");
const typing = (window: TestWindow, t: string) =>
  event(":schedule.call-sheet/type", { "node-id": notes(window)!.id, key: "message", t });
const save = event(":schedule.call-sheet/save");
const saved = (window: TestWindow) => window.until(() => size(window.state["unsent-layouts"]) === 0);

async function show(window: TestWindow, dayId?: string): Promise<void> {
  send(window, event(":schedule.call-sheet/open-modal", { "day-id": dayId }));
  await window.until(() => layout(window));
}

async function edit(window: TestWindow, dayId: string): Promise<void> {
  await show(window, dayId);
  send(window, event(":schedule.call-sheet/edit"));
  await window.until(() => editorOf(window.state)?.["editable?"]);
}

test("a day gets one copy of its own, and the others show the default until it is deleted", async () => {
  const { window, days } = await newSchedule(ada);
  await edit(window, days[0]);
  const ownId = layout(window)?.["template-id"];
  send(window, typing(window, "Life jackets"));
  await show(window, days[1]);
  expect(words(window)).toBeUndefined();

  await show(window);
  send(
    window,
    event(":ui/set-value", { setting: ":call-sheet/save-as-title", value: "House" }),
    event(":schedule.call-sheet/save-as"),
  );
  await window.until(
    () => editorOf(window.state)?.["editable?"] && templateListOf(window.state)?.["default-id"],
  );
  const houseId = layout(window)!["template-id"];
  send(window, typing(window, "No phones"));
  await edit(window, days[0]);
  expect([layout(window)?.["template-id"], words(window)]).toEqual([ownId, "Life jackets"]);
  expect(knownTemplate(window.state, ownId)?.title).toBe("Standard - Day 1 of 2");
  await show(window, days[1]);
  expect(words(window)).toBe("No phones");

  await saved(window);
  send(window, event(":schedule.call-sheet/delete-template", { "template-id": houseId }));
  await window.until(() => layout(window)?.["template-id"] === builtInTemplate.id);
});

test("a copied schedule begins with the sheets of the real one, and what is changed there stays there", async () => {
  const { window, days } = await newSchedule(ada);
  await edit(window, days[0]);
  send(window, typing(window, "Life jackets"));
  await saved(window);
  const [real] = scheduleBoards(window.state);
  send(window, event(":schedule/duplicate-board", { "board-id": real!.id }));
  const copy = scheduleBoards(window.state).find(({ id }) => id !== real!.id)!;
  const [copiedDay] = boardDayIds(window.state, copy.id);
  await edit(window, copiedDay!);
  expect(words(window)).toBe("Life jackets");
  send(window, typing(window, "Try-out"), save);
  await saved(window);

  send(window, event(":schedule/open-board", { "board-id": real!.id }));
  await show(window, days[0]);
  expect(words(window)).toBe("Life jackets");
});

test("a day that names a sheet of the schedule from which its own was copied gets one with the same words", async () => {
  const { window, project, days } = await newSchedule(ada);
  await edit(window, days[0]);
  send(window, typing(window, "Life jackets"), save);
  await saved(window);
  const value = layout(window)!["template-id"];
  const { draft } = await newScript(ada, {
    ...project,
    "script-id": window.state.edit?.draft?.["script-id"],
  });
  const copy = await open(await TestBrowser.of(ada), draft);
  // As it was in copies that older versions have made.
  send(copy, event(":schedule/edit-field", { "strip-id": days[0], col: ":call-sheet-template-id", value }));
  await edit(copy, days[0]);
  expect([words(copy), layout(copy)?.["template-id"] === value]).toEqual(["Life jackets", false]);
  send(copy, typing(copy, "Try-out"), save);
  await saved(copy);
});

test("edits outlive lost answers and a crash without a connection, and make no copy", async () => {
  const { window, browser, schedule, days } = await newSchedule(ada);
  await edit(window, days[0]);
  const id = layout(window)!["template-id"];
  const stored = async () => String(field(await ada.ask([":schedule.call-sheet/info", id]), "template"));
  window.line = "deaf";
  send(window, typing(window, "First"), save);
  await expect.poll(stored).toContain("First");
  window.disconnect();
  send(window, typing(window, "Second"), save);
  window.crash();

  const next = await open(browser, schedule);
  await expect.poll(stored).toContain("Second");
  await saved(next);
  await show(next, days[0]);
  expect([words(next), templateListOf(next.state)?.["template-ids"] ?? []]).toEqual(["Second", []]);
});

test("what two write in one sheet at the same time stands, and undo takes back one's own", async () => {
  const { window, project, schedule, days } = await newSchedule(ada);
  await share(ada, bob, project as never, "author");
  const other = await open(await TestBrowser.of(bob), schedule);
  await Promise.all([edit(window, days[0]), edit(other, days[0])]);
  send(window, typing(window, "Fog from six"), save);
  await other.until(() => words(other) === "Fog from six");

  const title = (t: string) =>
    event(":schedule.call-sheet/type", { "node-id": notes(other)!.id, key: "title", t });
  send(window, typing(window, "Thick fog from six"), save, typing(window, "Thick fog from six on"));
  send(other, typing(other, "Fog from six. Boots!"), title("Boats"), save, title("Boats, dock 4"));
  await window.until(() => words(window) === "Thick fog from six on. Boots!");
  other.disconnect();
  send(other, save, title("Boats, dock 5"), save);
  send(window, save);
  await saved(window);
  other.reconnect();
  await other.until(() => other.state["env-info"]?.channel?.["connected?"]);
  send(other, event(":schedule.call-sheet/resume-unsent"));
  await saved(other);
  const sheet = (each: TestWindow) => [typedText(notes(each)?.props.custom, "title"), words(each)];
  for (const each of [window, other]) {
    await each.until(() => sheet(each).join() === "Boats, dock 5,Thick fog from six on. Boots!");
    expect([each.notices, templateListOf(each.state)?.["template-ids"] ?? []]).toEqual([[], []]);
  }
  send(window, event(":schedule.call-sheet/undo"));
  expect(sheet(window)).toEqual(["Boats, dock 5", ". Boots!"]);
});

test("undo takes back both kinds of edit and nothing from before; any name can be a department's", async () => {
  const { window, days } = await newSchedule(ada);
  const day = () => dayById(window.state, days[0]);
  const noting = (name: string, value: string) =>
    event(":schedule.call-sheet/edit-schedule", {
      "item-id": days[0],
      field: keyPath(":department-notes", departmentKey(name)),
      value,
    });
  send(window, event(":schedule/edit-field", { "strip-id": days[0], col: ":crew-call", value: "7:00" }));
  await edit(window, days[0]);
  send(window, typing(window, "A"), typing(window, "AB"), noting("Art", "S"), noting("Art", "Sand"));
  const undo = event(":schedule.call-sheet/undo");
  send(window, undo);
  expect([words(window), departmentNote(day(), "Art")]).toEqual(["AB", ""]);
  send(window, typing(window, "ABC"));
  send(window, event(":schedule.call-sheet/reset-to-defaults", { "node-id": notes(window)!.id }));
  expect(words(window)).toBeUndefined();
  send(window, undo);
  expect(words(window)).toBe("ABC");
  send(window, undo);
  send(window, undo, undo);
  expect([words(window), day()?.["crew-call"]]).toEqual([undefined, 420]);

  const names = ["Hair / Make-up", ":x", ": y", "__proto__", ":__proto__", "~z", "^ "];
  send(window, ...names.map((name) => noting(name, `For ${name}`)));
  await window.settled();
  const fresh = await open(await TestBrowser.of(ada), String(window.state.topic?.[1]));
  expect(names.map((name) => departmentNote(dayById(fresh.state, days[0]), name))).toEqual(
    names.map((name) => `For ${name}`),
  );
});

test("undoing a call on a day's sheet brings back what holds for all days, also after it was emptied", async () => {
  const { window, days } = await newSchedule(ada);
  const actor = randomUUID();
  const call = () => lookup(dayById(window.state, days[0])?.["cast-calls"], actor)?.["call-at"] ?? undefined;
  const calling = (value: string) =>
    event(":schedule.call-sheet/edit-schedule", {
      ...cellPlace("talents", actor, "call-at", days[0]),
      value,
    });
  await edit(window, days[0]);
  for (const typed of ["7:00", ""]) {
    send(window, calling(typed));
    expect(call()).toBe(typed);
    send(window, event(":schedule.call-sheet/undo"));
    expect(call()).toBeUndefined();
  }
  await window.settled();
});

const analyze = (window: TestWindow) =>
  send(
    window,
    event(":analyzer.schedule/result", { ...new ScheduleDerivation().run(window.state), "init?": true }),
  );

test("whoever fills in a call sheet stays on its day when somebody updates the schedule, and writes in the new version", async () => {
  const { window, days, boardId, update } = await newSchedule(ada);
  const noting = (name: string, value: string) =>
    event(":schedule.call-sheet/edit-schedule", {
      "item-id": editorOf(window.state)!["day-id"]!,
      field: keyPath(":department-notes", departmentKey(name)),
      value,
    });
  const noted = (dayId: string) =>
    ["Art", "Grip", "Props"].map((name) => departmentNote(dayById(window.state, dayId), name));
  // A changed view is kept, and nobody is asked about it.
  send(
    window,
    event(":schedule.views/create-board-from-prompt", { "view-kind": ":board" }),
    event(":schedule.views/add-filter", { "filter-kind": ":column", column: ":cast" }),
  );
  const { edits } = activeView(window.state);
  await edit(window, days[1]);
  analyze(window);
  const sheet = editorOf(window.state)!["load-id"];
  send(window, noting("Art", "Sand"));
  const newId = await update(boardId);
  // The window has the new version, but can't show it yet.
  send(window, noting("Grip", "Crane"));
  analyze(window);
  const day = boardDayIds(window.state, newId)[1]!;
  expect(editorOf(window.state)).toMatchObject({ "day-id": day, "load-id": sheet, "editable?": true });
  expect(activeView(window.state)).toMatchObject({
    id: boardById(window.state, newId)!["board-views"]![0],
    edits,
  });
  send(window, noting("Props", "Oar"), noting("Art", "Sand, nets"));
  expect([noted(day), noted(days[1])]).toEqual([
    ["Sand, nets", "Crane", "Oar"],
    ["Sand", "Crane", ""],
  ]);
  const undo = event(":schedule.call-sheet/undo");
  send(window, undo, undo, undo);
  expect(noted(day)).toEqual(["Sand", "", ""]);

  // An old version that was opened on purpose stays open.
  send(
    window,
    event(":schedule.views/discard-changes"),
    event(":schedule/open-board", { "board-id": boardId }),
  );
  await edit(window, days[1]);
  await update(newId);
  analyze(window);
  expect(editorOf(window.state)?.["day-id"]).toBe(days[1]);
  await window.settled();
});

test("a day whose own sheet is being made while the schedule is updated has that in the new version", async () => {
  const { window, days, boardId, publishScene } = await newSchedule(ada);
  await show(window, days[1]);
  await publishScene({ "update-board-id": boardId });
  send(window, event(":schedule.call-sheet/edit"));
  await window.until(() => editorOf(window.state)?.["editable?"]);
  analyze(window);
  send(window, typing(window, "Life jackets"), save);
  await saved(window);
  const newId = boardById(window.state, boardId)!["upgraded-to"]!;
  await show(window, boardDayIds(window.state, newId)[1]);
  expect(words(window)).toBe("Life jackets");
});

test("a call sheet that has gone along with an update goes back with it when that is undone", async () => {
  const { window, schedule, days, boardId, publishScene } = await newSchedule(ada);
  await publishScene();
  const other = await open(await TestBrowser.of(ada), schedule);
  await edit(window, days[1]);
  send(other, event(":schedule/upgrade-board", { "board-id": boardId }));
  await window.until(() => boardById(window.state, boardId)?.["upgraded-to"]);
  analyze(window);
  expect(editorOf(window.state)?.["day-id"]).not.toBe(days[1]);
  await other.settled();
  send(other, event(":undo"));
  await window.until(() => !boardById(window.state, boardId)?.["upgraded-to"]);
  analyze(window);
  send(window, event(":schedule.call-sheet/day-changed"));
  expect(editorOf(window.state)?.["day-id"]).toBe(days[1]);
});

test("an author of another project gets neither this schedule's templates nor its scenes", async () => {
  const [hers, his] = [await newSchedule(ada), await newSchedule(bob)];
  await edit(hers.window, hers.days[0]);
  const id = layout(hers.window)!["template-id"];
  await bob.connected();
  bob.send(":schedule.call-sheet/update-template", {
    topic: [":drafts", his.schedule],
    "save-id": randomUUID(),
    "template-id": id,
    template: "",
    version: 1,
  });
  await bob.next(":schedule.call-sheet/save-refused");
  bob.close();
  const sides = {
    "script-id": his.window.state.edit?.draft?.["script-id"],
    scenes: daySceneRefs(hers.window.state, hers.days[0]),
  };
  expect((await bob.mutate(":production.distro/prepare-sides", sides)).status).toBe(422);
  expect((await bob.mutate(":schedule.call-sheet/delete-template", { "template-id": id })).status).toBe(404);

  send(
    his.window,
    event(":schedule/edit-field", { "strip-id": his.days[0], col: ":call-sheet-template-id", value: id }),
  );
  await show(his.window, his.days[0]);
  expect(layout(his.window)?.["template-id"]).toBe(builtInTemplate.id);
});

test("a PDF from the desktop host becomes a distribution of its day", async () => {
  const { window } = await newSchedule(ada);
  const report = { kind: ":call-sheet", date: "2027-03-15" } as const;
  send(
    window,
    event(":schedule.distro/pdf-ready", { ...report, base64: btoa("%PDF-1.7"), filename: "Day_1.pdf" }),
  );
  await window.until(() => window.state.edit?.distribution?.selected);
  expect(window.app.effect("after-typing")).toEqual(event(":production.distro/open"));
  expect([...values(window.state["distros/info"])]).toMatchObject([{ info: report }]);
});
