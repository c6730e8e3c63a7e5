import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { mainOrder } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "./moved-text";

test.each([
  ["the whole draft", undefined, true],
  ["the line that the caret is in", ["p1", "p2"], true],
  ["other lines", ["p2"], false],
])("when somebody takes away %s", (_, ids, isTold) => {
  const draft = topic(":drafts", "d1");
  const selection = { "focus-id": "p1", "order-path": mainOrder, "typed-in": "p1" };
  const state: State = { topic: draft, edit: { selection } };
  const system = testSystem({ state });
  const place = { "draft-id": "d2", name: "Pilot" };
  const moved = { topic: draft, name: "Bob", ...(ids && { "paragraph-ids": ids }), "now-in": place };
  system.dispatch(event(":backend/text-moved", moved));
  expect(Boolean(system.effect("drop-typing"))).toBe(isTold);
  expect(system.state.edit?.selection?.["typed-in"]).toBe(isTold ? null : "p1");
  const notices = system.events().filter(([id]) => id === ":notifications/show");
  const button = { event: event(":transition", { topic: topic(":drafts", "d2") }) };
  expect(notices).toMatchObject(isTold ? [[":notifications/show", { button }]] : []);
});
