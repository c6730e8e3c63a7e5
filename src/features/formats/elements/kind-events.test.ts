/*
 * Checks that rebinding number keys between two kinds can be undone completely, by dispatching
 * real events to a test system and comparing the resulting choices.
 */
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { kindChoices } from "@client/editing/paragraphs/kind-choices";
import { expect, test } from "vitest";
import "@features/account/settings";
import "./kind-events";

test("a key that an element gives back is its former element's again, and notes keep their own", () => {
  const state = {
    "env-info": { app: "kestranepro" },
    "current-account": { id: "a" },
    edit: { draft: { id: "d", "script-id": "s" } },
  } as unknown as State;
  const app = testSystem({ state });
  const nums = () =>
    [":action", ":character"].map((kind) => kindChoices(app.state).find((each) => each.kind === kind)?.num);
  const inNotes = kindChoices(app.state, true);
  const built = nums();
  // `:action` takes the key of `:character`, which is left without one; the choices for notes must
  // not change.
  app.dispatch(event(":elements/bind-key", { kind: ":action", by: "num", key: built[1]! }));
  expect(nums()).toEqual([built[1], undefined]);
  expect(kindChoices(app.state, true)).toEqual(inNotes);
  // Going back to its first key also releases the borrowed one, so both kinds match the start
  // again.
  app.dispatch(event(":elements/bind-key", { kind: ":action", by: "num", key: built[0]! }));
  expect(nums()).toEqual(built);
});
