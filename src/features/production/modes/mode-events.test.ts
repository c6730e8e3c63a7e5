import { event } from "@client/core/loop/events";
import { registerIndexes } from "@client/core/loop/path-watchers";
import { topic } from "@client/core/routes/topics";
import { productionMode } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/shell/layout/layout-metrics";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import "./mode-events";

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
  "a window that gets narrow leaves the %s, which has neither a panel nor a way out there",
  (mode) => {
    const system = testSystem({ state: { edit: { [mode]: { "open?": true } } } as unknown as State });
    registerIndexes(system.system);
    system.dispatch(event(":window/resized", { dimensions: [1024, 700] }));
    expect(productionMode(system.state)).toBe(`:${mode}`);
    system.dispatch(event(":window/resized", { dimensions: [700, 1024] }));
    expect(productionMode(system.state)).toBeUndefined();
  },
);
