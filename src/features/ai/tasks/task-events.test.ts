/*
 * Checks what becomes of a typed command when the answer to it arrives while another draft is
 * open. The state has draft `b` open, and the backend events name draft `a`. The first table
 * covers a command that was started, the second one that failed.
 */
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { commandSetting } from "./task-events";

// Only a field that still holds the sent words is emptied. "Research cats" was typed after
// "Research dogs" was sent, so it has to stay.
test.each([
  ["leaves the field", "Research dogs", ""],
  ["takes no other one along", "Research cats", "Research cats"],
])("a command that is begun while another draft is open %s", (_, typed, left) => {
  const state = { topic: topic(":drafts", "b" as DraftId), edit: {} } as unknown as State;
  // The handler empties the field through `dispatch-after`, so this effect is named among those to
  // run.
  const window = testSystem({ state, run: ["dispatch-after"] });
  window.dispatch(event(":ui/set-value", { setting: commandSetting, value: { t: typed } }));
  window.dispatch(
    event(":ai.tasks.backend/session-started", {
      topic: topic(":drafts", "a" as DraftId),
      "session-id": "s" as ParagraphId,
      command: { t: "Research dogs" },
    }),
  );
  expect(uiSetting(window.state, commandSetting)).toEqual({ t: left });
});

// An `undefined` message stands for the short notice with the reason alone, expected while the
// command is still in its field.
test.each([
  ["stays in its field", "Research dogs", undefined],
  ["comes back in the notice, if its field was emptied on the way", "", "Research dogs"],
])("a command that fails while another draft is open %s", (_, typed, message) => {
  const state = { topic: topic(":drafts", "b" as DraftId), edit: {} } as unknown as State;
  const window = testSystem({ state, run: ["dispatch-after"] });
  window.dispatch(event(":ui/set-value", { setting: commandSetting, value: { t: typed } }));
  const command = { t: "Research dogs" };
  const failed = { topic: topic(":drafts", "a" as DraftId), error: "Busy", command };
  window.dispatch(event(":ai.tasks.backend/command-finished", failed));
  // An event is a pair of id and payload; this takes the payload of the first notice shown.
  const notice = window.events().find(([id]) => id === ":notifications/show")?.[1];
  expect(notice).toMatchObject(message ? { message } : { message: "AI error: Busy" });
});
