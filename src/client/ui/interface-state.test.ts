import { type AppEvent, event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { getIn, setOf } from "@model/data";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "./interface-state";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const flag = [":popover-btn", "b1"];
const isOn = (system: ReturnType<typeof testSystem>, name: string | readonly unknown[] = flag) =>
  Boolean(system.ask(question(":ui/toggled?", name as typeof flag)));

const on = event(":ui/toggle-on", { flag });
const off = event(":ui/toggle-off", { flag });
const onSoon = (delay?: number) =>
  event(":ui/toggle-on-soon", { flag, ...(delay === undefined ? {} : { "delay-ms": delay }) });
const offSoon = event(":ui/toggle-off-soon", { flag, "delay-ms": 500 });

test.each<[string, readonly AppEvent[], now: boolean, later: boolean]>([
  ["toggled twice", [event(":ui/toggle", { flag }), event(":ui/toggle", { flag })], false, false],
  ["turned on twice", [on, on], true, true],
  ["hovered for long enough", [onSoon()], false, true],
  ["left before that", [onSoon(), off], false, false],
  ["asked for on and off, the first one due acts", [onSoon(400), offSoon], false, true],
  ["without a wait there is nothing to complete", [onSoon(0)], false, false],
  ["never in the past", [onSoon(-1)], false, false],
])("a flag that was %s", (_, events, now, later) => {
  const system = testSystem();
  events.forEach(system.dispatch);
  expect(isOn(system)).toBe(now);
  vi.runAllTimers();
  expect(isOn(system)).toBe(later);
});

test("a value steps, and a set takes members in and out", () => {
  const system = testSystem();
  const value = (setting: `:${string}`) => system.ask(question(":ui/setting-value", setting));
  system.dispatch(event(":ui/inc", { setting: ":up" }));
  system.dispatch(event(":ui/dec", { setting: ":down" }));
  system.dispatch(event(":ui/step", { setting: ":number", number: 5 }));
  expect([":up", ":down", ":number"].map((name) => value(name as ":up"))).toEqual([0, -1, 5]);
  for (const item of ["a", "b"]) system.dispatch(event(":ui/add", { setting: ":set", item }));
  system.dispatch(event(":ui/rem", { setting: ":set", item: "a" }));
  system.dispatch(event(":ui/rem", { setting: ":set", item: "missing" }));
  expect(value(":set")).toEqual(setOf(["b"]));
});

test("inside a popover one child is open at a time, unless the pointer comes back", () => {
  const system = testSystem();
  const open = (child: `:${string}`) =>
    system.dispatch(event(":ui/popover-on", { flag: child, "parent-flag": ":parent" }));
  open(":a");
  open(":b");
  expect([isOn(system, ":a"), isOn(system, ":b")]).toEqual([true, true]);
  vi.advanceTimersByTime(60);
  expect([isOn(system, ":a"), isOn(system, ":b")]).toEqual([false, true]);
  open(":a");
  open(":b");
  open(":a");
  vi.advanceTimersByTime(60);
  expect(isOn(system, ":a")).toBe(true);
});

test("the first tooltip waits, its neighbour shows at once, and a quick pointer shows none", () => {
  const system = testSystem();
  const shows = (id: string) => Boolean(system.ask(question(":ui/tooltip?", id))?.["active?" as never]);
  const soon = (id: string) => system.dispatch(event(":ui/tooltip-soon", { id }));
  const leave = (id: string) => system.dispatch(event(":ui/tooltip-leave", { id }));
  soon("a");
  leave("a");
  vi.advanceTimersByTime(1000);
  expect(shows("a")).toBe(false);
  soon("a");
  vi.advanceTimersByTime(500);
  leave("a");
  soon("b");
  vi.advanceTimersByTime(0);
  expect([shows("a"), shows("b")]).toEqual([false, true]);
  vi.advanceTimersByTime(200);
  expect(getIn(system.state, [":ui", ":tooltips", ":active?"])).toBe(true);
  system.dispatch(event(":ui/tooltip-hide-all"));
  expect(shows("b")).toBe(false);
});

test("the views of a script come in turn, both ways, without those that a merge, a document or a copy lacks", () => {
  const step = (
    toggles: object,
    settings: object,
    isBack: boolean,
    kind = ":drafts",
    app = "kestranepro",
    parts = {},
  ) => {
    const draft = { info: { "excerpt-config": parts } };
    const system = testSystem({
      state: { topic: [kind, "d"], "env-info": { app }, edit: { draft, ui: { toggles, settings } } } as never,
    });
    system.dispatch(event(":view/cycle-view", isBack ? { "previous?": true } : {}));
    return system.events().at(-1);
  };
  const board = { "outline/board?": true };
  const treatment = { "board-layout": ":treatment" };
  expect([step({}, {}, false), step(board, {}, false), step(board, treatment, false)]).toEqual([
    [":outline/show-board", { layout: null }],
    [":outline/show-board", { layout: ":treatment" }],
    [":outline/hide-board"],
  ]);
  expect([step({}, {}, true), step(board, treatment, true), step(board, {}, true)]).toEqual([
    [":outline/show-board", { layout: ":treatment" }],
    [":outline/show-board", {}],
    [":outline/hide-board"],
  ]);
  expect(step(board, {}, false, ":merge")).toEqual([":outline/hide-board"]);
  expect(step(board, {}, false, ":drafts", "plumetta")).toEqual([":outline/hide-board"]);

  const inCopy = (toggles: object, isBack: boolean, parts: object) =>
    step(toggles, {}, isBack, ":drafts", "kestranepro", parts);
  const outline = [":outline/show-board", { layout: ":treatment" }];
  expect(inCopy(board, true, { "script?": false })).toEqual(outline);
  expect(inCopy({}, false, { "outline?": false })).toEqual([":view/cycle-view", {}]);
});

test("confetti starts at the place that the caller names by its distance from top and right", () => {
  const state = { "env-info": { window: { dimensions: [1000, 1000] } } } as never;
  const system = testSystem({ state });
  system.dispatch(event(":ui/confetti", { top: 300, right: 200 }));
  expect(system.effect("confetti")).toMatchObject({ spread: 70, origin: { x: 0.8, y: 0.3 } });
});
