/*
 * Runs the real drop handler in a test system, which importing the events module registers, and
 * counts the flash messages that come out.
 */
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/sync/undo";
import { id, outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "./board-events";

test("whoever drags a card into the inbox is told where its text went, and only then", () => {
  const state = { ...outline("One: A B | inbox: C"), topic: [":drafts", "d"], edit: {} };
  const window = testSystem({ state: state as unknown as State });
  // The count runs over the whole test, so a later expectation of 1 means that nothing was added
  // since.
  const told = () => window.events().filter(([name]) => name === ":notifications/flash").length;
  const drop = (beat: string, where: object) =>
    window.dispatch(event(":board/drop-beat", { "from-id": id(beat), ...where }));
  drop("B", { "inbox?": true });
  expect(told()).toBe(1);
  // B returns to the board, and C goes there and back; none of these three drops may bring a
  // message.
  drop("B", { "to-id": id("A") });
  drop("C", { "to-id": id("A") });
  drop("C", { "inbox?": true });
  expect(told()).toBe(1);
});
