/*
 * Checks the order of a season's columns by sending the board's own events through a test system,
 * then undo and redo, also after a co-writer's change. A board is written as a string: `season`
 * turns it into a state and `shown` turns the state back, so a case compares two strings. No case
 * dispatches an answer from the service, so the results are what the events write at once.
 */
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/sync/undo";
import type { DraftId } from "@model/document/paragraph";
import type { Episode } from "@model/outline/season";
import { id, outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "../beats/beat-events";
import "../board/board-events";
import "./season-events";
import { allColumns } from "./season-state";

/** Numbers are scripts, those in brackets have no column here, and "-4" is deleted. Letters are the beats of a planned column. */
function season(board: string) {
  const columns = board.split(" ");
  const isScript = (name: string) => /\d/.test(name);
  // A script's number is its place in the whole string, planned columns included. "1 X 3" gives
  // the numbers 1 and 3, and X shows in the free place 2.
  const scripts = columns.flatMap((name, index): Episode[] => {
    if (!isScript(name)) return [];
    const hidden = name.startsWith("(") ? ":kept" : name.startsWith("-") ? ":gone" : undefined;
    const script = { "script-id": name, "draft-id": name as DraftId, title: "", number: index + 1 };
    return [{ ...script, beats: [], elements: [], ...(hidden && { hidden }) }];
  });
  // Each group of letters becomes one act with a beat for each letter, so "XY" is a column of two
  // beats.
  const acts = columns.filter((name) => !isScript(name)).map((name) => `${name}: ${[...name].join(" ")}`);
  // `bible?` and the master draft are what `plansSeason` asks for; without them `keepSeason` would
  // send no order after an edit.
  const state = {
    ...(acts.length > 0
      ? outline(acts.join(" | "))
      : { document: { paragraphs: undefined, "paragraph-order": [] } }),
    topic: [":drafts", "d"],
    edit: {
      "bible?": true,
      draft: { master: true },
      outline: {
        episodes: scripts.filter(({ hidden }) => !hidden),
        "hidden-episodes": scripts.filter(({ hidden }) => hidden),
      },
    },
  };
  return testSystem({ state: state as unknown as State });
}

/**
 * Reads `allColumns`, so scripts without a column on the board appear too. Beats from the string
 * have ids of one letter; a longer id belongs to a beat made during the test and shows as "new".
 */
const shown = ({ state }: ReturnType<typeof season>) =>
  allColumns(state)
    .map(({ id: column, episode, "beat-ids": beats }) =>
      episode ? column : beats.some((beat) => beat.length > 1) ? "new" : beats.join(""),
    )
    .join(" ");

/**
 * Null as the target means the front.
 */
const move = (from: string, to: string | null) =>
  event(":board/drop-act", { "from-id": id(from), "to-id": to && id(to) });
const add = event(":outline.beats/add-act");
/**
 * Naming an act at a beat begins a column there, so "XY" split at Y becomes "X Y".
 */
const split = (beat: string) => event(":outline/set-act-name", { "beat-id": id(beat), "act-name": "New" });

test.each([
  [
    "a script passes those that have no column here",
    "(1) (2) 3 (4) (5) 6",
    [move("6", null)],
    "6 (1) (2) 3 (4) (5)",
  ],
  ["the place of a deleted script closes", "1 2 -3 4 5", [move("5", null)], "5 1 2 4"],
  ["two moves follow each other", "1 2 3 4", [move("4", null), move("3", null)], "3 4 1 2"],
  ["a planned column moves to the front", "1 2 X Y", [move("Y", null)], "Y 1 2 X"],
  ["a new one comes last, also where a script was deleted", "1 2 3 -4 5 6", [add], "1 2 3 -4 5 6 new"],
  ["a new one comes last, also where one was archived", "1 X (3) 4", [add], "1 X (3) 4 new"],
  ["a column that is split has its parts side by side", "1 XY 3", [split("Y")], "1 X Y 3"],
  [
    "a column that ends leaves no room for the next",
    "1 X 3 Y",
    [event(":outline.beats/remove", { "beat-id": id("X") })],
    "1 3 Y",
  ],
])("%s", (_, board, events, expected) => {
  const system = season(board);
  // Each event works on the result of the one before: in "1 2 3 4", moving 4 gives "4 1 2 3", and
  // moving 3 then gives "3 4 1 2".
  for (const each of events) system.dispatch(each);
  expect(shown(system)).toBe(expected);
});

test.each([
  ["1 2 X Y", move("Y", null)],
  ["1 X 2", move("2", null)],
  ["1 XY 3 Z", split("Y")],
  ["1 X 3 Y", event(":outline.beats/remove", { "beat-id": id("X") })],
])("undo gives %s its order again, and redo takes it back", (board, change) => {
  const system = season(board);
  system.dispatch(change);
  const changed = shown(system);
  system.dispatch(event(":undo"));
  expect(shown(system)).toBe(board);
  system.dispatch(event(":redo"));
  expect(shown(system)).toBe(changed);
});

// Each case has the board, the own change, the order a co-writer then makes of it, and what undo
// must leave.
test.each([
  ["1 2 3 4", move("4", null), "4 2 1 3", "2 1 3 4"],
  ["1 2 X Y", move("Y", null), "Y 2 1 X", "2 1 X Y"],
  ["1 X 3 Y", event(":outline.beats/remove", { "beat-id": id("X") }), "3 1 Y", "3 1 X Y"],
  ["1 XY 3 4", split("Y"), "4 1 X Y 3", "4 1 XY 3"],
])("undo in %s leaves what a co-writer has moved since", (board, change, since, expected) => {
  const system = season(board);
  system.dispatch(change);
  const order = since.split(" ");
  const { state } = system;
  // Only scripts have numbers to change. In "Y 2 1 X", 2 gets 2 and 1 gets 3, while Y and X fill
  // the free places 1 and 4.
  const episodes = state.edit!.outline!.episodes!.map((episode) => ({
    ...episode,
    number: order.indexOf(episode["script-id"]) + 1,
  }));
  const outline = { ...state.edit!.outline, episodes };
  // Set directly instead of by an event, so the co-writer's order leaves no undo step and the undo
  // below meets the own change.
  system.system[":app-state"].value = { ...state, edit: { ...state.edit, outline } };
  // Makes sure that the co-writer's order was built as meant before undo is tried on it.
  expect(shown(system)).toBe(since);
  system.dispatch(event(":undo"));
  expect(shown(system)).toBe(expected);
});
