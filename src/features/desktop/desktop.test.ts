/*
 * Runs the handlers in a test system with fake timers and checks what they send to the host, which
 * effects they ask for and which events follow. The closing tests walk through the whole exchange:
 * a request to quit, storing the work, the answer from the disk and the final message to the host.
 * The others cover the theme, the warning about an old system, sign-in links and the helpers of
 * the menu. `desk`, `draft` and `unsent` build on one another as starting states.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, dictById, setIn } from "@model/data";
import type { AppMenuItem } from "@model/desktop/app-menu";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document, DraftId } from "@model/document/paragraph";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { chordOf, withoutLooseLines } from "./app-menu";
import "./closing";
import "./environment";
import "./sign-in";

// Vitest lifts this mock above the imports, so it is in place before the handlers' modules load.
vi.mock("@features/export/local-files", () => ({ imageFolder: () => "" }));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const paragraph = newParagraph(":action", { content: { t: "One" } });
const document = {
  paragraphs: dictById([paragraph]),
  "paragraph-order": [paragraph.id],
} as Document;

const desk: State = { topic: topic(":desk"), "env-info": { "desktop?": true } };
const draft: State = {
  ...desk,
  topic: topic(":drafts", "d1" as DraftId),
  document,
  outbox: { "base-id": 1 },
  edit: { draft: { id: "d1", "script-id": "s1" }, "base-document": document, loading: ":done" } as never,
  scripts: dict([["s1", { id: "s1", title: "Heat" }]]) as never,
};
/**
 * The same draft with one edit in the outbox's buffer, which holds up closing until `wip` says
 * that it is persisted.
 */
const unsent = setIn(draft, [":outbox", ":buffer"], [[[":set-fields", {}]]]) as State;

type System = ReturnType<typeof testSystem>;

/**
 * Collects the host events of all effects so far, in order. An effect without a value adds
 * nothing.
 */
const toHost = ({ effects }: System) =>
  effects.flatMap(([name, value]) => (name === "host/events" ? ((value || []) as [string, object][]) : []));
/**
 * Writing the state directly runs no handler, so an empty event follows to set off the check that
 * `closing` makes after each event.
 */
const change = (system: System, path: Parameters<typeof setIn>[1], value: unknown) => {
  system.system[":app-state"].value = setIn(system.state, path, value) as State;
  system.dispatch(event(":no-op", null));
};
const quit = event(":app/will-quit", {});
const closingCopy = [":backups/create", { "close?": true, "draft-id": "d1" }];

test("on the desk a window closes at once", () => {
  const system = testSystem({ state: desk });
  system.dispatch(quit);
  expect(toHost(system)).toEqual([[":window/close"]]);
});

// Nothing is unsent, so the copy is written without waiting for a timer. The first `then` clears
// the closing id; the second finds none and does nothing, and so does the timeout when the timers
// run out.
test("an open draft is kept for a start without a connection, then backed up once", () => {
  const system = testSystem({ state: draft });
  system.dispatch(quit);
  const { content, then } = system.effect("cache-write") as { content: unknown; then: AppEvent };
  expect(content).toEqual(dict([[draft.topic, expect.objectContaining({ document })]]));
  expect(toHost(system)).toEqual([]);
  system.dispatch(then);
  system.dispatch(then);
  vi.runAllTimers();
  expect(toHost(system)).toMatchObject([closingCopy]);
});

test("edits that the service lacks are stored before the window may close", () => {
  const system = testSystem({ state: unsent });
  system.dispatch(quit);
  // The delay is 0 here and not 300 ms, as this state has no connected channel.
  vi.advanceTimersByTime(0);
  expect(system.events().map(([id]) => id)).toContain(":db.wip/init");
  // An "init-id" means that storing is still under way, so the work stays loose. The 5000 ms stay
  // below the limit of 9000.
  change(system, [":edit", ":wip", ":init-id"], "w1");
  vi.advanceTimersByTime(5000);
  expect(toHost(system)).toEqual([]);
  // Persisted and without an "init-id", the work is no longer loose. No cached copy is made here,
  // so closing waits for the flush of the database.
  change(system, [":edit", ":wip"], { "persisted?": true });
  const [{ then }] = system.effect("db") as [{ then: AppEvent }];
  system.dispatch(then);
  expect(toHost(system)).toMatchObject([closingCopy]);
});

// The second try at 5000 ms replaces the closing id, so the first timeout, due at 9000, no longer
// matches. The window is let go at 5000 + 9000 = 14000 ms.
test("a disk that doesn't answer holds the window up for nine seconds, counted from the last try", () => {
  const system = testSystem({ state: unsent });
  system.dispatch(quit);
  vi.advanceTimersByTime(5000);
  system.dispatch(quit);
  vi.advanceTimersByTime(8999);
  expect(toHost(system)).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(toHost(system)).toMatchObject([closingCopy]);
});

// A saved "day" wins over the dark system. With nothing saved the setting counts as "system" and
// the mode follows the theme, "night".
test.each([
  ["day", { mode: "day", "source-mode": "day" }],
  [undefined, { mode: "night", "source-mode": "system" }],
])("in a dark system the host hears of the setting %s, also after a login", (saved, expected) => {
  const state = setIn(desk, [":current-account", ":settings", ":view", ":display-mode"], saved) as State;
  const system = testSystem({ state });
  system.dispatch(event(":app/system-config", { theme: "night" }));
  expect(toHost(system)).toEqual([[":settings/display-mode", expected]]);
  change(system, [":auth-token"], "token");
  system.dispatch(event(":app/set-auth-token"));
  expect(toHost(system)).toHaveLength(2);
  expect(toHost(system)[1]).toEqual([":settings/display-mode", expected]);
});

test("only an old system is warned about", () => {
  const system = testSystem({ state: desk });
  const told = (old: boolean) => {
    const info = { kind: ":windows", "old?": old, release: "10.0.19045" };
    system.dispatch(event(":app/system-config", { "os-info": info }));
    return system.events().find(([id]) => id === ":ui.prompt/open")?.[1];
  };
  expect(told(false)).toBeUndefined();
  // The release fills the text's %1, and the last full stop is that of the sentence.
  expect(told(true)).toMatchObject({
    message: "Unsupported Windows version",
    info: expect.stringContaining("using Windows 10.0.19045."),
    "no-cancel?": true,
  });
});

const link = event(":app/deeplink", {
  path: "signin",
  params: { token: "t1", "to-topic": [":drafts", "d2"] },
});

// Each row's state is laid over `desk`, and the events are compared as a whole list, so a link may
// set off nothing besides the one expected.
test.each([
  ["that this window asked for signs in", { "signin-expected?": true }, ":login/submit"],
  ["from anywhere else needs a yes", {}, ":login/ask-link"],
  ["never replaces a login", { "current-account": { id: "a1" } }, ":transition"],
])("a link %s", (_, state, expected) => {
  const system = testSystem({ state: { ...desk, ...state } as State });
  system.dispatch(link);
  expect(system.events().map(([id]) => id)).toEqual([":app/deeplink", expected]);
});

test("a link into a draft shows the note, comment or board that was open there", () => {
  const view = { "comment-id": "c1", "note-id": ":footnote", view: ":columns" };
  const to = (id: string) => {
    const system = testSystem({ state: { ...draft, "current-account": { id: "a1" } } as State });
    const params = { token: "t1", "to-topic": [":drafts", id], "view-state": view };
    system.dispatch(event(":app/deeplink", { path: "signin", params }));
    return system.events().at(-1)?.[1];
  };
  // The note's id loses its colon in the query, while the view keeps its own, escaped as %3A.
  const expected = { "url-query": "?comment-id=c1&note-id=footnote&view=%3Acolumns" };
  expect(to("d2")).toMatchObject({ ...expected, "app-ok?": false });
  // Going to where one is would do nothing.
  expect(to("d1")).toMatchObject({ ...expected, "app-ok?": true });
});

// The first line has nothing before it, the third entry is followed by another line and the last
// by nothing, so only the line right before the second item stays.
test("a menu shows no line beside another one or at an end", () => {
  const line: AppMenuItem = { "separator?": true };
  const item: AppMenuItem = { label: "Undo", events: [[":undo"]] };
  expect(withoutLooseLines([line, item, line, line, item, line])).toEqual([item, line, item]);
  expect(chordOf("CmdOrCtrl+Shift+S")).toEqual({ "mod?": true, "shift?": true, key: "S" });
});
