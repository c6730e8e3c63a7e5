/*
 * Checks that accepting a board invitation makes the board the starting view once. It runs the
 * real handlers against a small test state, loaded through the two bare imports.
 */
import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import "@features/drafts/set-up";
import "./accept";

test("an invitation that was sent from the board opens there, and only the first time", () => {
  const invitation = { id: "i", "draft-id": "d", info: { "board?": true } };
  // Holds only the invitation the handler looks up by id; the cast lets such a partial state
  // through the type check.
  const { dispatch, events } = testSystem({ state: { invitations: dict([["i", invitation]]) } as never });
  dispatch(event(":invitations/accepted", { id: "i", "draft-id": "d" }));
  // Opens the draft twice and counts the board events after each round.
  const boards = [1, 2].map(() => {
    dispatch(event(":drafts/first-view"));
    dispatch(event(":drafts/initial-view"));
    return events().filter(([id]) => id === ":outline/show-board").length;
  });
  // The count runs over all events so far, so a second 1 means that the second round added none; a
  // repeat would give [1, 2].
  expect(boards).toEqual([1, 1]);
});
