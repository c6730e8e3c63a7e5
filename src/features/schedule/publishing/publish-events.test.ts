import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict } from "@model/data";
import type { BoardInfo } from "@model/schedule/publishing/status";
import { expect, test } from "vitest";
import { boardToUpdate } from "./publish-events";

const block = (id: string, scripts: readonly string[], isMain = false): BoardInfo => ({
  id,
  name: id,
  description: "",
  "script-ids": scripts,
  "main?": isMain,
});
const boards = [block("Block 1", ["one", "two"], true), block("Block 2", ["three", "four"])];

function dialog(scriptId: string, modal: object) {
  const info = { episode: 3, "draft-id": "d", "change-id": 1 };
  const status = { "script-count": 4, boards, "script-infos": dict([[scriptId, info]]) };
  const state = {
    document: { paragraphs: dict(), "paragraph-order": [] },
    "project/schedule-status": dict([["p", status]]),
    edit: { draft: { id: "d", "script-id": scriptId }, "publish-modal": { "open?": true, ...modal } },
  };
  const app = testSystem({ state: state as unknown as State });
  return { app, modal: () => app.state.edit!["publish-modal"]! };
}

test.each([
  ["two", "Block 1"],
  ["three", "Block 2"],
  ["five", "Block 1"],
])("episode %s is offered %s, which has it or is the main one", (scriptId, name) => {
  const { app, modal } = dialog(scriptId, { status: ":loading" });
  app.dispatch(event(":schedule.sync/schedule-status-fetched", { "project-id": "p" }));
  expect(boardToUpdate(modal())?.name).toBe(name);
});

test.each([
  ["three", false, "Block 2"],
  ["three", true, undefined],
  ["five", false, undefined],
])(
  "once %s is published, with an update of the board: %s, this one is behind: %s",
  (scriptId, updates, name) => {
    const target = { kind: ":existing", "board-id": "Block 2" };
    const { app, modal } = dialog(scriptId, {
      boards,
      run: { id: "r" },
      "add-strips-target": target,
      "update-board?": updates,
    });
    app.dispatch(event(":schedule.sync/published", { "run-id": "r" }));
    expect(modal()["board-behind"]).toBe(name);
  },
);
