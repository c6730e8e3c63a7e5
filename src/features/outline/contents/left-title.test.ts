import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "../../../features";
import "../late";

const inbox = event(":outline.beats/append-inbox");
const connected = event(":outline.beats/add-connected");
const back = event(":focus/restore");

test.each([
  ["its making is undone", [connected, event(":undo")], "C2"],
  ["that of one without text is undone", [inbox, event(":undo")], "A2"],
  ["that of the one after it is undone", [inbox, inbox, event(":undo")], "A2"],
  ["Escape has closed it and an arrow leads back", [connected, event(":ui/escape"), back], "C2"],
])("whoever wrote the title of a beat in the contents goes on in the text when %s", (_, events, expected) => {
  const edit = { "page/window": { "top-paragraph-id": "A2" } };
  const start = { ...outline("One: A | Two: C", "plumetta"), topic: [":drafts", "d"], edit };
  const window = testSystem({ state: start as unknown as State });
  window.dispatch(event(":focus/set", { "paragraph-id": start.document!["paragraph-order"]!.at(-1)! }));
  for (const each of events) window.dispatch(each);
  expect(window.state.edit?.selection?.["focus-id"]).toBe(expected);
});
