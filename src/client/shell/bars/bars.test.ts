import { event } from "@client/core/loop/events";
import type { Script, ScriptId } from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import type { Envelope } from "@client/sync/outbox";
import { dict } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { assistantAccountId } from "@model/product/assistant";
import { afterEach, expect, test, vi } from "vitest";
import type { KnownDraft } from "../use-open-script";
import { draftsOf } from "../use-open-script";
import { shownCollaborators } from "./CollaboratorAvatars";
import "./nav-bar-events";
import { projectScripts, recentDrafts } from "./script-lists";
import { type SyncFacts, syncStatus, watchSyncStatus } from "./sync-status";
import { branchCopies } from "./toolbar-drafts";

afterEach(() => void vi.useRealTimers());

const idle: SyncFacts = {
  isConnected: true,
  isSnapshot: false,
  outbox: {},
  status: {},
  pending: null,
  isSaving: false,
};
const sent = { "in-flight": {} as Envelope };
const at = (seconds: number) => new Date(seconds * 1000);

test.each<[string, Partial<SyncFacts>, string]>([
  ["nothing to send", {}, ":ok"],
  ["edits in the buffer alone", { outbox: { buffer: [[]] } }, ":pending"],
  ["edits that wait for the disk", { pending: [[]] }, ":pending"],
  ["a title on its way", { isSaving: true }, ":pending"],
  ["sent 3 s ago", { outbox: sent, status: { "in-flight-since": at(97) } }, ":pending"],
  ["no answer for 10 s", { outbox: sent, status: { "in-flight-since": at(90) } }, ":inflight"],
  [
    "long typing with answers",
    { outbox: sent, status: { "in-flight-since": at(10), "last-acked-at": at(99) } },
    ":pending",
  ],
  ["no answer to the first greeting yet", { isConnected: undefined }, ":historic"],
  ["no line, also in a snapshot", { isConnected: false, isSnapshot: true }, ":offline"],
])("the sync status with %s", (_, facts, status) => {
  expect(syncStatus({ ...idle, ...facts }, 100_000)).toBe(status);
});

test("the dot rests while somebody types, and tells of a long wait without any change", () => {
  vi.useFakeTimers();
  const told: string[] = [];
  let facts = idle;
  let changed = () => {};
  const watch = (watcher: () => void) => {
    changed = watcher;
    return () => {};
  };
  const become = (next: Partial<SyncFacts>, milliseconds: number) => {
    facts = { ...idle, ...next };
    changed();
    vi.advanceTimersByTime(milliseconds);
  };
  const sending = () => ({ outbox: sent, status: { "in-flight-since": new Date() } });
  watchSyncStatus({ get: () => facts, watch }, (status) => told.push(status));
  for (let letter = 0; letter < 100; letter++) {
    become(sending(), 20);
    become({}, 200);
  }
  expect(told.splice(0)).toEqual([":ok", ":pending"]);
  become({}, 1000);
  become(sending(), 11_000);
  become({}, 0);
  expect(told).toEqual([":ok", ":pending", ":inflight", ":ok"]);
});

test("five faces fit, of six four are shown with those online first", () => {
  const online = new Set(["e", "c"]);
  expect(shownCollaborators([..."abcde", assistantAccountId], online)).toEqual({
    shown: [..."ceabd"],
    others: 0,
  });
  expect(shownCollaborators([..."abcdef"], online)).toEqual({ shown: [..."ceab"], others: 2 });
});

test("an earlier wait doesn't hide the bar that the pointer has left again", () => {
  vi.useFakeTimers();
  const window = testSystem();
  const visit = () => {
    window.dispatch(event(":nav-bar/set-visibility", { visibility: ":show" }));
    window.dispatch(event(":nav-bar/hide-soon"));
  };
  visit();
  vi.advanceTimersByTime(1000);
  visit();
  vi.advanceTimersByTime(1400);
  expect(window.ask(question(":nav-bar"))).toMatchObject({ visibility: ":show" });
  vi.advanceTimersByTime(200);
  expect(window.ask(question(":nav-bar"))).toEqual({});
});

test("Back from a note that is developed to the story arc leaves the note", () => {
  const topic = [":drafts", "d"] as unknown as Topic;
  const edit = { "research-mode": { "open?": true }, ui: { "board-layout": ":arc" } };
  const window = testSystem({ state: { topic, edit } as unknown as State });
  window.dispatch(event(":address/view-revisited", { topic, view: "arc" }));
  expect(window.events()).toEqual(
    expect.arrayContaining([
      event(":outline/show-board", { layout: ":arc" }),
      event(":research-mode/exit", {}),
    ]),
  );
});

const script = (id: string, edited: number, more: object = {}) =>
  ({ id, "master-id": id, "draft-ids": [id], "last-edited-at": at(edited), ...more }) as unknown as Script;
const draft = (id: string, edited: number, more: object = {}) =>
  ({ id, "last-edited-at": at(edited), ...more }) as KnownDraft;
const ids = (records: readonly { readonly id?: string }[]) => records.map(({ id }) => id).join(" ");

test("the recent drafts are five, without the open, archived and merged ones", () => {
  const scripts = [
    script("open", 20, { "draft-ids": ["open", "copy", "merged"] }),
    script("archived", 19, { "archived?": true }),
    ...[1, 2, 3, 4, 5].map((edited) => script(`s${edited}`, edited)),
  ];
  const copies = [draft("copy", 4.5), draft("merged", 18, { "merged-at": at(18) })];
  const infos = dict(copies.map((copy) => [copy.id, copy] as const));
  expect(ids(recentDrafts(scripts, infos, "open" as DraftId))).toBe("s5 copy s4 s3 s2");
});

test("a project lists its schedule, its bible, the episodes, then the last edited", () => {
  const scripts = [
    script("old", 1),
    script("ten", 1, { info: { episode: "10" } }),
    undefined,
    script("new", 9),
    script("bible", 1, { info: { "bible?": true } }),
    script("two", 1, { info: { episode: 2 } }),
    script("archived", 9, { "archived?": true }),
    script("schedule", 1, { info: { "schedule?": true } }),
    script("copy", 8, { info: { "bible?": true } }),
  ];
  const project = { "bible-id": "bible" as ScriptId, "schedule-script-id": "schedule" as ScriptId };
  expect(ids(projectScripts(project, scripts))).toBe("schedule bible two ten new copy old");
});

test.each([
  ["main", "late", "early"],
  ["early", "early", "late"],
])("with %s open the toolbar shows %s, and %s among the others", (open, shown, more) => {
  const drafts = [
    draft("early", 1),
    draft("main", 0),
    draft("late", 2),
    draft("busy", 8, { info: { "ai.edits/mode": ":live" } }),
  ];
  const known = draftsOf(
    script("main", 0, { "draft-ids": ["early", "main", "late", "busy", "not here yet"] }),
    dict(drafts.map((each) => [each.id, each] as const)),
  );
  expect(ids(known)).toBe("main busy late early");
  const copies = branchCopies(known, "main" as DraftId, open as DraftId);
  expect([copies.shown?.id, ids(copies.more)]).toEqual([shown, more]);
});
