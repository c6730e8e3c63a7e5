import type { AppEvent } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import { steppedIndex } from "./tracking";

test.each([
  ["from before the first", undefined, 0, 1],
  ["from the first", 0, 1, 2],
  ["from the last", 2, 0, 1],
  ["from where the second was taken back", 0.5, 1, 0],
  ["from where the first was taken back", -0.5, 0, 2],
])("next and previous change %s of three", (_, index, next, previous) => {
  expect([steppedIndex(index, 3, false), steppedIndex(index, 3, true)]).toEqual([next, previous]);
});

test.each([
  [":drafts/start-tracking", {}],
  [":drafts/set-tracking-base", { "draft-id": "d", "snapshot-id": "s" }],
])("who starts marking by %s sees the marks, also after hiding earlier ones", (id, payload) => {
  const settings = {
    drafts: dict([["d", { "changemark-mode": ":hide", "shown-changemark-mode": ":by-blue" }]]),
  };
  const shown = (draft: object) => {
    const state = {
      topic: [":drafts", "d"],
      edit: { draft: { id: "d", ...draft }, "opened?": true },
      "env-info": { channel: { "connected?": true } },
      "current-account": { settings },
    };
    const { dispatch, events } = testSystem({ state: state as unknown as State });
    dispatch([id, payload] as unknown as AppEvent);
    return JSON.stringify(events()).includes(":by-blue");
  };
  expect([shown({}), shown({ "tracking-base-id": "b" })]).toEqual([true, false]);
});
