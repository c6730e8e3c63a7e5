import type { State } from "@client/core/state/state";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import { episodeMasterDrafts } from "./episode-drafts";

test("a project's numbered scripts are listed in their order, loaded or not", () => {
  const numbers = [2, 0, undefined, 1];
  const scripts = numbers.map(
    (episode, k) => [`s${k}`, { "master-id": `d${k}`, "project-id": "p", info: { episode } }] as const,
  );
  const state = {
    edit: { draft: { "script-id": "s1" } },
    projects: dict([["p", { scripts: scripts.map(([id]) => id) }]]),
    scripts: dict(scripts),
    drafts: dict([["d0", { "remote/last-fetched-at": 7 }]]),
  } as unknown as State;
  expect(episodeMasterDrafts(state)).toEqual([
    { "draft-id": "d3", episode: 1, "locked?": true, "beat-ids": [] },
    { "draft-id": "d0", episode: 2, "locked?": true, "beat-ids": [], "remote/last-fetched-at": 7 },
  ]);
});
