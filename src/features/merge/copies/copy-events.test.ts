/*
 * Drives the branch copy dialog through one test system, from typed invitation to discarding,
 * creating, refusal and a second copy. The steps share their state, so their order matters: each
 * expectation builds on the events before it.
 */
import { event } from "@client/core/loop/events";
import { isUiToggled } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { formOf } from "@client/ui/forms";
import { dict } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "@client/core/records/mutate";
import "@client/ui/interface-state";
import "@client/ui/overlays/prompt";
import { copyForm, copyModal } from "./copy-events";

test("a branch copy goes to nobody who was invited to a discarded one", () => {
  const scripts = dict([["s", { "master-id": "d" }]]);
  const state = { scripts, edit: { draft: { id: "d", "script-id": "s" } } } as unknown as State;
  // Mutations have to run here, because the close handler looks for a pending `:drafts/fork`.
  const system = testSystem({ state, run: ["mutate"] });
  const open = (id: string) =>
    system.dispatch(event(":snapshots/copy-to-branch", { "snapshot-id": id, "draft-id": "d" as DraftId }));
  open("one");
  system.dispatch(
    event(":forms/add", { form: copyForm, key: ":invitees", item: { email: "b@example.org" } }),
  );
  system.dispatch(event(":drafts/close-alt-draft-modal"));
  const question = system.state.edit?.ui?.prompt;
  expect([isUiToggled(system.state, copyModal), question]).toEqual([true, expect.anything()]);
  // The prompt's `then` is the bare toggle, so choosing it closes the dialog without asking again.
  system.dispatch(event(":ui.prompt/choose", { events: [question!.then!] }));
  expect(isUiToggled(system.state, copyModal)).toBe(false);
  // What is being created is no longer discarded, and a refusal brings it back.
  system.dispatch(event(":ui/toggle-on", { flag: copyModal }));
  // An empty payload makes the handler take the stored form, which sets `creating?` on it.
  system.dispatch(event(":drafts/fork", {}));
  system.dispatch(event(":drafts/close-alt-draft-modal"));
  expect([isUiToggled(system.state, copyModal), system.state.edit?.ui?.prompt]).toEqual([false, null]);
  system.dispatch(event(":drafts/fork-error", { "dialog?": true }));
  expect(isUiToggled(system.state, copyModal)).toBe(true);
  // The invitee typed for "one" must be gone, leaving just the two ids.
  open("two");
  expect(formOf(system.state, copyForm)).toEqual({ "snapshot-id": "two", "draft-id": "d" });
});
