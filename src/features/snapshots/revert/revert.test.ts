/*
 * Checks when the handler for an answered revert marks the draft as outdated while further
 * operations wait to be sent: it does so for a kept caret without the key "read-at", and not where
 * that key holds null.
 */
import { type HandlerContext, handlerOf } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import "./revert";

test.each([
  ["waits for the newer text with the words for it", {}, true],
  ["is as quick as ever where no words wait, or the first letters would be lost", { "read-at": null }, false],
] as const)("after a revert, the way back %s", (_, caret, waits) => {
  // Something has to wait here, since an empty list returns before the caret is looked at.
  const waiting = [[":set-fields", { to: dict() }]];
  const state = {
    topic: [":snapshots/compare-current", "noon", "draft"],
    drafts: dict([["draft", { id: "draft" }]]),
    "kept-carets": dict([["draft", caret]]),
    edit: { draft: { id: "draft" }, snapshots: { branch: { waiting } } },
  };
  // Only the places that it reads.
  const context = { state } as unknown as HandlerContext;
  // The draft's id must match the third place of the state's topic, or the answer is ignored.
  const answer = { topic: [":drafts", "draft"], "change-id": 2 } as const;
  const effects = handlerOf(":revert-mode/reverted")?.(context, answer as never);
  const marking = [setAt([":drafts", "draft", ":outdated?"], true)];
  expect(effects?.["apply-ops"]).toEqual((waits ? expect : expect.not).arrayContaining(marking));
});
