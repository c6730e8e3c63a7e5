import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import "./focus-events";

test.each([
  ["the scene that was just begun", { new: { "part-of-nav-item-id": "new" } }, "new"],
  ["nothing before the first heading", { new: {} }, null],
  ["the place before until the analysis knows the paragraph", {}, "old"],
])("the contents mark %s", (_, places, marked) => {
  const edit = {
    selection: { "focus-id": "new" },
    "nav-outline": { "nav-focus-id": "old" },
    analysis: { paragraphs: dict(Object.entries(places)) },
  };
  const window = testSystem({ state: { edit } as unknown as State });
  window.dispatch(event(":focus/mark-place"));
  expect(window.state.edit?.["nav-outline"]?.["nav-focus-id"]).toBe(marked);
});
