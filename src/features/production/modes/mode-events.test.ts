import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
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
