/*
 * Checks which events end a card, which tour begins by itself, and how tours, celebrations and
 * help videos change the state. The table tests call `ends` and `automaticTour` directly; the
 * others send events through the system that `start` builds and then read its state and effects.
 * Time is fake, so a delayed event comes only when a test moves the clock.
 */
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { getIn, setOf } from "@model/data";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "@client/ui/interface-state";
import "@features/account/settings";
import { automaticTour } from "./automatic-start";
import { skillById } from "./skills";
import { ends } from "./tour-events";
import "../videos/video-events";

// Handlers that change nothing. Starting a tour sends `:focus-mode/toggle` and
// `:sidebar-right/close`, the first card of `:notes/create-note` sends `:notes/select` and
// `:sidebar/-unpin`, and a test opens the palette itself.
for (const id of [
  ":commands.palette/open",
  ":focus-mode/toggle",
  ":notes/select",
  ":sidebar-right/close",
  ":sidebar-right/toggle-pin",
  ":sidebar-right/-unpin",
  ":sidebar/-unpin",
] as const)
  handle(id, () => {});

const acquiredPath = [":current-account", ":settings", ":skills", ":acquired"] as const;

beforeEach(() => {
  vi.useFakeTimers();
  // Whatever looks up an element by its id finds none.
  vi.stubGlobal("document", { getElementById: () => null });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * `state` is spread last, so a `current-account` in it would replace the whole account. `:old` is
 * there to show that acquiring adds to the set and does not replace it.
 */
function start(state: object = {}) {
  // Safe: the handlers read no more of an account.
  const account = {
    settings: { skills: { acquired: setOf([":old"]) } },
  } as unknown as State["current-account"];
  const app = testSystem({ state: { app: "plumetta", "current-account": account, ...state } as State });
  const acquired = () => [...(getIn(app.state, acquiredPath) as Iterable<unknown>)];
  // Reads the state anew at each call. The test is on `id`, since position 0 is a valid place.
  const shown = () => {
    const { id, position } = app.state.ui?.skills?.current ?? {};
    return id && `${id} ${position}`;
  };
  return { app, acquired, shown };
}

/**
 * Gives `undefined` for an unknown id and for a video, which has no steps.
 */
const stepOf = (id: `:${string}`, index: number) => {
  const skill = skillById(id);
  return skill && "steps" in skill ? skill.steps[index]! : undefined;
};

const template = ":notes/from-template-popover";
// Each row has a title, a tour, the position of a card, what happened, and whether that ends the
// card. In `:notes/readme` position 2 is the template card, after the two shared ones. In the last
// row the card names `night` and gets `system`, which still counts because display modes are not
// compared.
test.each<[string, `:${string}`, number, AppEvent, boolean]>([
  ["its own menu", ":notes/readme", 2, event(":ui/toggle", { flag: template }), true],
  ["a pointer over a lesson", ":notes/readme", 2, event(":ui/toggle", { flag: [":hover", ":cmd-k"] }), false],
  ["the opened tools", ":getting-started-1/paragraph-type", 0, event(":focus/expand-hover", true), true],
  [
    "a window that lost the focus",
    ":getting-started-1/paragraph-type",
    0,
    event(":focus/expand-hover", false),
    false,
  ],
  ["the desk", ":getting-started-1/visit-desk", 0, event(":transition", { topic: topic(":desk") }), true],
  [
    "another draft",
    ":getting-started-1/visit-desk",
    0,
    event(":transition", { topic: [":drafts", "d"] as never }),
    false,
  ],
  ["another tab", ":notes/create-note", 1, event(":sidebar/set-tab", { tab: ":nav" }), false],
  [
    "a sidebar that gives way",
    ":notes/create-note",
    0,
    event(":sidebar/toggle-pin", { "close?": true }),
    false,
  ],
  ["any theme", ":cmd-k", 1, event(":settings/display-mode", { mode: "system" }), true],
])("%s ends the card %s %i: %o is %s", (_, id, index, did, isStep) => {
  expect(ends(stepOf(id, index)!, did)).toBe(isStep);
});

test.each<[string, object, boolean, string | undefined]>([
  ["a document", {}, false, ":getting-started-1/skill-center"],
  ["a draft of the challenge", { "kest-month?": true }, false, ":kest-month/open-all-beats"],
  ["a phone, which lacks the controls", { "kest-month?": true }, true, undefined],
])("%s begins with its tour", (_, info, isNarrow, id) => {
  const state = {
    "current-account": { id: "a", settings: { onboarding: { "completed?": true } } },
    "env-info": { app: "plumetta", window: { "narrow?": isNarrow } },
    edit: { draft: { info } },
  } as unknown as State;
  // An event is a pair of name and payload, so this path reads the id of the tour to start; with
  // no event it yields `undefined`.
  expect(getIn(automaticTour(state), [1, ":id"])).toBe(id);
});

test("a tour follows what the writer does, gives way to the next one, and teaches at its end", () => {
  const { app, acquired, shown } = start();
  app.dispatch(event(":skills/start", { id: ":notes/create-note" }));
  expect(shown()).toBe(":notes/create-note 0");
  // A tour is still running, so this aborts it and then starts the new one.
  app.dispatch(event(":skills/start", { id: ":cmd-k" }));
  app.dispatch(event(":commands.palette/open"));
  expect(shown()).toBe(":cmd-k 1");
  // Acquired after the first card already, through `completed-by`, while the tour goes on.
  expect(acquired()).toEqual([":old", ":cmd-k"]);
  // Neither an unknown id nor a video can be toured, so the running tour stays.
  for (const id of [":none", ":videos.notes/how-to"] as const) app.dispatch(event(":skills/start", { id }));
  // Leads from position 1 to 2; the next event finds no card 3 and completes the tour.
  app.dispatch(event(":settings/display-mode", { mode: "night" }));
  app.dispatch(event(":settings/display-mode", { mode: "system" }));
  expect([shown(), app.state.ui?.["cursor-guide"]]).toEqual([undefined, null]);
  expect(app.effects.filter(([key]) => key === "metrics")).toEqual([
    ["metrics", [["skills-completed", { id: ":cmd-k" }]]],
  ]);
});

test("another skill neither ends a tour nor loses its celebration to an older one", () => {
  const { app, acquired, shown } = start();
  const celebrated = () => app.state.ui?.skills?.["celebrated-id"];
  app.dispatch(event(":skills/start", { id: ":notes/create-note" }));
  app.dispatch(event(":skills/complete", { id: ":videos.notes/how-to" }));
  // The first skill's timers are due at 1900 and 2500 ms, so its `:remove` has run by now and its
  // end is still to come.
  vi.advanceTimersByTime(2000);
  app.dispatch(event(":skills/complete", { id: ":videos.comments/intro" }));
  // At 3000 ms the first skill's end has passed without effect, because the celebrated id is
  // already the second one.
  vi.advanceTimersByTime(1000);
  expect([shown(), celebrated()]).toEqual([":notes/create-note 0", ":videos.comments/intro"]);
  expect(app.state.ui?.skills?.celebration).toBe(":ok");
  // Reaches 4500 ms, which is 2000 + 2500: the second skill's own end.
  vi.advanceTimersByTime(1500);
  expect(celebrated()).toBeNull();
  expect(acquired()).toEqual([":old", ":videos.notes/how-to", ":videos.comments/intro"]);
});

test("without its file the assistant's video is an article, and one that comes by itself stays away", () => {
  const { app } = start();
  app.dispatch(event(":videos/open", { id: ":edu-intro", "confirm-close?": true }));
  // Opened with `confirm-close?` and no file, it does not even open the article.
  expect(app.effects).toEqual([]);
  app.dispatch(event(":videos/open", { id: ":ai" }));
  expect(app.state["video-overlay"]).toBeUndefined();
  expect(app.state["current-account"]?.settings).toMatchObject({ videos: { watched: expect.anything() } });
});

test("a video fits a wide window, and closing it too early asks only where it came by itself", () => {
  // The listed names are those of the files at hand; `:ai` finds `ai` among them.
  const { app } = start({
    "extra-data": { "help-videos": ["ai", "edu-intro"] },
    "env-info": { window: { dimensions: [3000, 900] } },
  });
  app.dispatch(event(":videos/open", { id: ":ai" }));
  expect(app.state["video-overlay"]).toMatchObject({ url: "/help-videos/ai", width: 1440 });
  app.dispatch(event(":videos/close"));
  expect(app.state["video-overlay"]).toBeNull();
  app.dispatch(event(":videos/open", { id: ":edu-intro", "confirm-close?": true }));
  app.dispatch(event(":videos/close"));
  // With `confirm-close?` the first attempt to close leaves the video in place.
  expect(app.state["video-overlay"]).toMatchObject({ id: ":edu-intro" });
});
