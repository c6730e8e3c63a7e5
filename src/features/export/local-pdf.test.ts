import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, dictById, getIn } from "@model/data";
import { documentOf, line } from "@model/files/test-script";
import { expect, test } from "vitest";
import "./export-events";

test.each([
  ["white", null],
  ["blue", documentOf([])],
])("the desktop marks the changes of a revision as its page does: %s", (color, base) => {
  const snapshots = ["first", "filed"].map((id, index) => ({ id, "change-id": index, info: {} }));
  const filed = { ...snapshots[1]!, "revision-color": color };
  const state = {
    topic: [":revisions", "filed", "d"],
    snapshots: { drafts: dict([["d", { "by-id": dictById([snapshots[0]!, filed]) }]]) },
    "snapshot-data": dict([
      ["first", { document: documentOf([]) }],
      ["filed", { document: documentOf([line(":action", "Rain.")]) }],
    ]),
  } as unknown as State;
  const system = testSystem({ state });
  system.dispatch(event(":export/send-local-pdf", { params: { "tracking-base-id": "first" } }));
  const [[, request]] = system.effect("host/events") as [[string, object]];
  expect(getIn(request, [":export-context", ":base"])).toEqual(base);
});
