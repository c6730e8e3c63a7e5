import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, getIn } from "@model/data";
import { expect, test } from "vitest";
import "@client/core/records/mutate";
import "./revision-config";

const ids = { "draft-id": "d", "snapshot-id": "s" };

/** The dialog for a snapshot of a script with a revision order. */
function open(info: object) {
  const record = { id: "s", "draft-id": "d", "change-id": 2, info: {}, ...info };
  const revisions = dict([
    ["w", { id: "w", label: "White", color: "white" }],
    ["b", { id: "b", label: "Blue", color: "blue" }],
  ]);
  const state = {
    topic: [":drafts", "d"],
    scripts: dict([["x", { id: "x", info: { production: { revisions, "revision-order": ["w", "b"] } } }]]),
    snapshots: { drafts: dict([["d", { "by-id": dict([["s", record]]) }]]) },
    edit: { draft: { id: "d", "script-id": "x" } },
  } as unknown as State;
  const system = testSystem({ state });
  system.dispatch(event(":snapshots/open-revision-config", { ...ids, intent: ":editing" } as never));
  return system;
}

test.each([
  ["that has a name isn't filed", { description: "For Ben" }, false],
  ["that is filed stays so", { description: "Sent", "revision-color": "white" }, true],
  ["without a name is proposed as the next revision", {}, true],
])("in a script with a revision order a snapshot %s", (_, info, isFiled) => {
  const system = open(info);
  expect(system.state.edit?.["revision-config"]?.["colored-revision?"]).toBe(isFiled);
});

test("who recolours a snapshot leaves its name to whoever changes that meanwhile", () => {
  const system = open({ description: "Sent", "revision-color": "white" });
  system.dispatch(event(":snapshots/set-revision-color", { color: "pink" }));
  system.dispatch(event(":snapshots/update-info", {}));
  const sent = getIn(system.effect("http"), [":params", ":mutation", 1]);
  expect(sent).toEqual({ ...ids, "revision-color": "pink" });
});

test("a snapshot that is filed later keeps its name and becomes the next revision", () => {
  const system = open({ description: "Production draft" });
  system.dispatch(event(":snapshots/toggle-colored-revision"));
  expect(system.state.edit?.["revision-config"]?.["next-color-label"]).toBe("Blue");
  system.dispatch(event(":snapshots/update-info", {}));
  const sent = getIn(system.effect("http"), [":params", ":mutation", 1]);
  expect(sent).toEqual({ ...ids, "revision-color": "white", "revision-id": "w" });
});
