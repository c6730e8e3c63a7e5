/*
 * Checks which cards open, and which events follow, when all beats are opened at once or a card is
 * asked for its note. A test system runs the real handlers on a small state: a draft with one beat
 * of its own and a series outline with two beats of an episode. The tests read the result from the
 * flags in the edit state or from the list of events.
 */
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/editing/client";
import "@client/sync/undo";
import "@client/ui/client";
import { entries } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { id, outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "./card-events";

const beat = (name: string, synopsis: string): Paragraph => ({
  id: id(name),
  kind: ":outline/beat",
  title: { t: name },
  content: { t: synopsis },
});

/** A draft with the beat A, in a series where an episode has "told" and "untold". */
function series(edit: object = {}) {
  const episode = {
    "script-id": "s",
    "draft-id": "e",
    title: "",
    number: 1,
    beats: [beat("told", "It rains."), beat("untold", "")],
    elements: [],
  };
  // The spread of edit comes last, so a test can add keys such as "readonly?" or replace the
  // outline.
  const state = {
    ...outline("One: A"),
    topic: [":drafts", "d"],
    edit: { outline: { episodes: [episode] }, ...edit },
  };
  const window = testSystem({ state: state as unknown as State });
  // Lists the ids whose edit info says that the card is open, wherever the card comes from.
  const open = () =>
    Array.from(entries(window.state.edit?.paragraphs)).flatMap(([card, info]) =>
      info["card-open?"] ? card : [],
    );
  return { window, open };
}

test("all beats with a synopsis open, those of the episodes too", () => {
  const { window, open } = series();
  window.dispatch(event(":board/open-all-beats"));
  // Of the two episode beats only "told" has a synopsis; "untold" has an empty one and stays
  // closed.
  expect(open()).toEqual(["told"]);
});

// "told" is not a paragraph of the draft, and a reader may not write, so in both cases no note is
// created. The request goes through ":outline/open-item" and ends in opening the card.
test.each([
  ["gets one", "A", {}, ":notes/create"],
  ["opens where it belongs to another script", "told", {}, ":outline/open-card"],
  ["opens for a reader", "A", { "readonly?": true }, ":outline/open-card"],
])("a card without a note that is asked for it %s", (_, card, edit, expected) => {
  const { window } = series(edit);
  window.dispatch(event(":outline/open-card-note", { "card-id": id(card) }));
  expect(window.events().map(([name]) => name)).toContain(expected);
});
