import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { dict, dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { paragraphById } from "@model/document/paragraph";
import { respellingOf } from "@model/operations/text/text-change";
import { listPath } from "@model/outline/cards";
import { expect, test } from "vitest";
import "@client/editing/client";
import "@client/richtext/mounted-editors";
import "@client/sync/undo";
import "@client/ui/client";
import { collapsedFlag } from "../edits";
import "../cards/card-events";
import "@features/table-read/stop-on-edit";
import "./element-events";

test.each([
  ["the first to the last", {}, ["a", "b", "c", undefined, "a"]],
  ["the last to the first", { "prev?": true }, ["c", "b", "a", undefined, "c"]],
  ["one that is named, then off again", { number: 1 }, ["b", undefined, "b"]],
  ["one that doesn't exist", { number: 5 }, [undefined]],
])("the filter goes through the storylines: %s", (_, how, expected) => {
  const document = { outline: { plots: ["a", "b", "c"] } };
  const window = testSystem({ state: { document, edit: {} } as unknown as State });
  const shown = expected.map(() => {
    window.dispatch(event(":outline/filter-plot", how));
    return window.state.edit?.cards?.["filter-id"] ?? undefined;
  });
  expect(shown).toEqual(expected);
});

// Keys would wait for its field, and then go into the script.
test("a card that opens is there, though its list was folded", () => {
  const card = newParagraph(":outline/character");
  const document = { paragraphs: dictById([card]), outline: { characters: [card.id] } };
  const window = testSystem({ state: { document, edit: {} } as unknown as State });
  const flag = collapsedFlag("characters");
  window.dispatch(event(":ui/toggle-on", { flag }));
  window.dispatch(event(":outline/open-item", { id: card.id }));
  expect(window.ask(question(":ui/toggled?", flag))).toBe(false);
});

test("a new character's card doesn't stop a table read", () => {
  const state = { document: { outline: {} }, edit: { "table-read": { "play-status": ":playing" } } };
  const window = testSystem({ state: state as unknown as State });
  window.dispatch(event(":outline/add-character", { title: "Ann" }));
  expect(window.events().some(([id]) => id === ":table-read/stop")).toBe(false);
});

test("new beats, storylines and characters are counted", () => {
  const window = testSystem({ state: { document: { outline: {} }, edit: {} } as unknown as State });
  for (const add of [":outline/add-beat", ":outline/add-plot", ":outline/add-character"] as const)
    window.dispatch(event(add, {}));
  const counted = window.effects.flatMap(([key, value]) => (key === "metrics" ? value : []));
  const elements = ["beat", "plot", "character"];
  expect(counted).toEqual(elements.map((element) => ["outline-edited", { element }]));
});

test.each([
  ["Jon", "Jon Berg", "Jon"],
  ["Jon", "Peter", undefined],
  ["", "Jonah", undefined],
])(
  "a character's card %j that becomes %j has the script name %j, since JON and PETER speak",
  (old, title, name) => {
    const card = newParagraph(":outline/character", { title: { t: old } });
    const document = {
      paragraphs: dictById([card]),
      "paragraph-order": [],
      outline: { characters: [card.id] },
    };
    const characters = dict(["jon", "peter"].map((speaker) => [speaker, {}]));
    const state = { topic: [":drafts", "d"], document, edit: { analysis: { characters } } };
    const window = testSystem({ state: state as unknown as State });
    const place = { "paragraph-id": card.id, field: ":title", "order-path": listPath("characters") } as const;
    window.dispatch(event(":focus/set", { ...place, offset: 0 }));
    const change = respellingOf({ t: old }, { t: title });
    const names = () => {
      const now = paragraphById(window.state, card.id);
      return [now?.title?.t, now?.["script-name"]];
    };
    const describing = { ...place, field: ":content", change: [{ p: 0, i: "Tall." }] } as const;
    for (let k = 0; k < 2; k++) {
      window.dispatch(event(":change-content", { ...place, change }));
      window.dispatch(event(":change-content", describing));
      window.dispatch(event(":focus/blur"));
      expect(names()).toEqual([title, name]);
      for (const now of [title, old]) {
        window.dispatch(event(":undo"));
        expect(names()).toEqual([now, name]);
      }
    }
  },
);
