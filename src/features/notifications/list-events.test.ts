import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "./list-events";

const open = event(":outline/open-item", { id: "beat" });
const draft = topic(":drafts", "d" as DraftId);

test.each([
  ["in its draft", draft, open],
  [
    "from another one",
    topic(":drafts", "e" as DraftId),
    event(":transition", { topic: draft, dispatch: [event(":drafts/when-loaded", { then: open })] }),
  ],
])("an assigned beat opens %s", (_, shown, expected) => {
  const info = { "beat-id": "beat", "beat-title": "Storm" };
  const action = { kind: "draft-beat-assigned", "draft-id": "d", info };
  const state = { topic: shown, notifications: dict([["n", { id: "n", action }]]) };
  const app = testSystem({ state: state as unknown as State });
  app.dispatch(event(":notifications/goto-target", { "notification-id": "n" }));
  expect(app.events()).toContainEqual(expected);
});
