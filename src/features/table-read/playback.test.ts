import "@client/editing/client";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import "@features/account/settings";
import "./playback";
import { type TableRead, tableRead } from "./state";

const words = [
  [":scene", "INT. KITCHEN"],
  [":action", "Steam."],
  [":dialogue", "Tea?"],
  [":scene", "EXT. ROAD"],
  [":dialogue", "Later."],
] as const;
const lines = words.map(([kind, t]) => newParagraph(kind, { content: { t } }));
const ids = lines.map(({ id }) => id);

const reading = (read: TableRead) =>
  testSystem({
    state: {
      topic: [":drafts", "d"],
      document: { paragraphs: dictById(lines), "paragraph-order": ids },
      "current-account": { id: "a", settings: {} },
      edit: { draft: { id: "d", "script-id": "s" }, "table-read": read },
    } as unknown as State,
  });

test("settings that change during a read hold from the next line on", () => {
  const window = reading({ order: ids, cursor: 1, "play-status": ":stopped" });
  const heardAfter = (key: string, value: unknown) => {
    window.dispatch(event(":settings/set", { p: [":scripts", "s", ":tts", key], v: value }));
    return tableRead(window.state).order?.map((id) => ids.indexOf(id));
  };
  expect(heardAfter(":vocalized", ":dialogues")).toEqual([0, 1, 2, 4]);
  expect(heardAfter(":no-autoplay-next?", true)).toEqual([0, 1, 2]);
  expect(heardAfter(":vocalized", ":all")).toEqual([0, 1, 2]);
  expect(heardAfter(":no-autoplay-next?", null)).toEqual([0, 1, 2, 3, 4]);
});

test.each([
  ["one paragraph, “Play” reads it again", true, [2], 2],
  ["the end of a longer read, “Play” begins anew", false, [0, 1, 2], 0],
])("after %s, and “Next paragraph” leads on", (_, isOnce, heard, again) => {
  const order = heard.map((index) => ids[index]!);
  const last = order.at(-1)!;
  const window = reading({
    "on?": true,
    "once?": isOnce,
    "play-status": ":playing",
    order,
    cursor: order.length - 1,
    "current-id": last,
    "url-items": dict([["clip", { "paragraph-id": last, "audio-id": "a", url: "clip" }]]),
  });
  window.dispatch(event(":table-read.play/audio-ended", { url: "clip" }));
  expect(tableRead(window.state)["play-status"]).toBe(":stopped");
  const resumed = reading(tableRead(window.state));
  resumed.dispatch(event(":table-read/resume"));
  expect(resumed.events()).toContainEqual(event(":table-read/play-from", { "paragraph-id": ids[again]! }));
  window.dispatch(event(":table-read.play/play", { "next?": true }));
  expect(tableRead(window.state)["current-id"]).toBe(ids[3]);
});
