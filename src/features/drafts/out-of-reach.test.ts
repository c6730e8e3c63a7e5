import type { EditState, State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { expect, test } from "vitest";
import "@client/core/client";
import "./queries";

const searched: EditState = { loading: ":cache", cache: { "loaded?": true }, wip: { "not-found?": true } };

test.each<[string, boolean | undefined, EditState, boolean]>([
  ["the disk is still being read", false, { loading: ":cache", cache: { "loaded?": false } }, false],
  ["unsent work is still being looked for", false, { ...searched, wip: {} }, false],
  ["nothing was found", false, searched, true],
  ["it was found", false, { ...searched, loading: ":document" }, false],
  ["nobody knows yet whether there is a line", undefined, searched, false],
  ["a snapshot is asked for, which is never kept here", false, { loading: ":pending" }, true],
])("whether a text is out of reach while %s", (_, isConnected, edit, isOut) => {
  const state = { edit, "env-info": { channel: { "connected?": isConnected } } } as unknown as State;
  expect(testSystem({ state }).ask(question(":drafts/out-of-reach?"))).toBe(isOut);
});
