import { event } from "@client/core/loop/events";
import { registerIndexes } from "@client/core/loop/path-watchers";
import { topic } from "@client/core/routes/topics";
import { productionMode } from "@client/core/state/editor-view";
import { isHidden } from "@client/core/state/page-mask";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/editing/focus/focus-events";
import "@client/editing/modes/page-mask";
import "@client/editing/scrolling/page-window";
import "@client/editing/scrolling/scroll";
import "@client/shell/layout/layout-metrics";
import { dict } from "@model/data";
import { analyseDocument } from "@model/document/analysis/analyse-document";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { makeScript } from "@model/document/fixtures";
import { expect, test } from "vitest";
import "./mode-events";
import { breakdownOf, focusSceneId } from "./state";

test("a schedule opens that the window knows only from the desk's list", () => {
  const state = {
    edit: { draft: { "script-id": "pilot" } },
    projects: dict([["saltmarsh", { "schedule-script-id": "schedule" }]]),
    scripts: dict([["pilot", { id: "pilot", "project-id": "saltmarsh" }]]),
    "scripts/stale": dict([["schedule", { id: "schedule", "master-id": "plan" }]]),
  } as unknown as State;
  const system = testSystem({ state });
  system.dispatch(event(":breakdown-mode/open-schedule", {}));
  expect(system.events()).toContainEqual(event(":transition", { topic: topic(":drafts", "plan") }));
});

test.each(["breakdown-mode", "shot-list-mode"])(
  "a window that is narrow for a moment leaves the %s, which has neither a panel nor a way out there",
  (mode) => {
    const edit = { [mode]: { "open?": true }, "sidebar-right": { mode: `:${mode}` } };
    const system = testSystem({ state: { edit } as unknown as State });
    registerIndexes(system.system);
    system.dispatch(event(":window/resized", { dimensions: [1024, 700] }));
    expect(productionMode(system.state)).toBe(`:${mode}`);
    system.dispatch(event(":window/resized", { dimensions: [700, 1024] }));
    expect(productionMode(system.state)).toBeUndefined();
    system.dispatch(event(":window/resized", { dimensions: [1024, 700] }));
    expect(productionMode(system.state)).toBe(`:${mode}`);
  },
);

test("the panels lead to scenes outside the section that the page is focused on, near and far", () => {
  const script = makeScript({ pages: 30 });
  const analysis = mergeAnalysis(undefined, analyseDocument(script));
  const scenes = [...breakdownOf(script)["nav-items"].keys()];
  const last = scenes.at(-1)!;
  for (const [step, id] of [
    [event(":nav-outline/next-scene"), scenes[2]!],
    [event(":production/go-to-scene", { "scene-id": last }), last],
  ] as const) {
    const system = testSystem({ state: { ...script, edit: { analysis } } as State });
    system.dispatch(event(":window/resized", { dimensions: [1600, 800] }));
    system.dispatch(event(":page/mask", { "item-id": analysis["nav-items-order"][1]! }));
    system.dispatch(event(":production/go-to-scene", { "scene-id": scenes[1]! }));
    expect(isHidden(system.state, id)).toBe(true);
    system.dispatch(step);
    const { selection, "page/window": page } = system.state.edit!;
    expect([focusSceneId(system.state), selection?.["focus-id"]]).toEqual([id, id]);
    expect(page?.["rendered-ids"]).toContain(id);
  }
});
