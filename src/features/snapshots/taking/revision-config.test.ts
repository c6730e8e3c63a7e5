import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import "./revision-config";

test.each([
  ["that has a name isn't filed", { description: "For Ben" }, false],
  ["that is filed stays so", { description: "Sent", "revision-color": "white" }, true],
  ["without a name is proposed as the next revision", {}, true],
])("in a script with a revision order a snapshot %s", (_, info, isFiled) => {
  const ids = { "draft-id": "d", "snapshot-id": "s" };
  const record = { id: "s", "draft-id": "d", "change-id": 2, info: {}, ...info };
  const revisions = dict([["b", { id: "b", label: "Blue", color: "blue" }]]);
  const state = {
    topic: [":drafts", "d"],
    scripts: dict([["x", { id: "x", info: { production: { revisions, "revision-order": ["b"] } } }]]),
    snapshots: { drafts: dict([["d", { "by-id": dict([["s", record]]) }]]) },
    edit: { draft: { id: "d", "script-id": "x" } },
  } as unknown as State;
  const system = testSystem({ state });
  system.dispatch(event(":snapshots/open-revision-config", { ...ids, intent: ":editing" } as never));
  expect(system.state.edit?.["revision-config"]?.["colored-revision?"]).toBe(isFiled);
});
