import "@client/editing/client";
import { type AppEvent, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "@features/account/settings";
import "./playback";
import "./stop-on-edit";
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

const note = newParagraph(":general", { "force-id": "n", content: { t: "" } });

const reading = (read: TableRead) =>
  testSystem({
    state: {
      topic: [":drafts", "d"],
      document: { paragraphs: dictById([...lines, note]), "paragraph-order": ids },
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

test.each([
  ["a note is written", false, event(":change-content", { "paragraph-id": "n", change: [{ p: 0, i: "x" }] })],
  [
    "a line is written",
    true,
    event(":change-content", { "paragraph-id": ids[4]!, change: [{ p: 0, i: "x" }] }),
  ],
  [
    "a line is joined",
    true,
    event(":paragraphs/join", { "paragraph-id": ids[2]!, "order-path": mainOrder, direction: ":up" }),
  ],
])("when %s, the voice stops: %s", (_, isStopped, edit) => {
  const window = reading({ "on?": true, "play-status": ":playing", order: ids, cursor: 1 });
  window.dispatch(edit);
  expect(tableRead(window.state)["play-status"]).toBe(isStopped ? ":stopped" : ":playing");
});

const closing = [
  event(":table-read/toggle", { "close?": true }),
  event(":table-read/toggle", { "open?": true }),
];
const removing = event(":remove-paragraphs-after", {
  "after-paragraph-id": ids[1]!,
  paragraphs: [lines[2]!],
});

test.each<[string, readonly AppEvent[], Partial<TableRead>, number]>([
  ["after a look at the comments", closing, {}, 2],
  ["after its line was deleted", [removing], {}, 3],
  ["after its end and a look at the comments", closing, { "ended-at": ids[2]! }, 0],
])("“Play” goes on %s", (_, events, read, from) => {
  const window = reading({
    "on?": true,
    "play-status": ":stopped",
    order: ids,
    cursor: 2,
    "current-id": ids[2]!,
    ...read,
  });
  for (const each of [...events, event(":table-read/resume")]) window.dispatch(each);
  expect(window.events()).toContainEqual(event(":table-read/play-from", { "paragraph-id": ids[from]! }));
});
