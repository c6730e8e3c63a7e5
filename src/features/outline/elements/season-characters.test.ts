import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { listPath } from "@model/outline/cards";
import { expect, test } from "vitest";
import "@client/core/views/query-table/document";
import "@client/core/window/window-events";
import "@client/editing/client";
import "@client/page/queries";
import "../cards/card-events";
import "../queries";
import "../season/season-events";
import "./element-events";

const card = (id: string, name: string, fields: Partial<Paragraph> = {}) =>
  newParagraph(":outline/character", { "force-id": id, title: { t: name }, ...fields });

/** An episode whose season has Ann, with a picture, and Jon Berg, whose lines stand under JON. */
function episode(...cards: readonly Paragraph[]) {
  const ann = card("ann", "Ann", { content: { t: "A judge." }, "image-id": "face", color: ":red" });
  const jon = card("jon", "Jon Berg", { "script-name": "JON", gender: ":male" });
  const season = { paragraphs: dictById([ann, jon]), outline: { characters: ["ann", "jon"] } };
  const bible = { "script-id": "outline", document: season };
  const document = { paragraphs: dictById(cards), outline: { characters: cards.map(({ id }) => id) } };
  const state = { document, edit: { bible, "bible-draft-id": "season", draft: { "script-id": "episode" } } };
  return testSystem({ state: state as unknown as State });
}

const own = ({ state }: ReturnType<typeof episode>) => orderIds(state, listPath("characters"));

test("a table read's card of a recurring character leaves the season's in sight", () => {
  const window = episode();
  window.dispatch(
    event(":outline/add-characters", { names: ["ann", "jon", "jon berg", "eva"], "undo?": true }),
  );
  expect(own(window)).toEqual(["ann", "jon", expect.any(String)]);
  expect(paragraphById(window.state, "jon")).toMatchObject({ "script-name": "JON", gender: ":male" });
  expect(window.ask(question(":drafts/bible-list", "characters"))).toEqual(["ann", "jon"]);
  expect(window.ask(question(":cards/known", "ann"))).toMatchObject({
    content: { t: "A judge." },
    color: ":red",
  });
  expect(window.ask(question(":cards/script-id", "ann"))).toBe("outline");
});

test("a recurring character has the colour that was chosen for the episode", () => {
  const window = episode();
  window.dispatch(event(":outline.characters/set-color", { name: "ann", color: "blue" }));
  expect(own(window)).toEqual(["ann"]);
  expect(window.ask(question(":cards/known", "ann"))).toMatchObject({ "image-id": "face", color: ":blue" });
});

test("an episode's own words on a recurring character show", () => {
  const window = episode(card("ann", "Ann", { content: { t: "Retired." } }));
  expect(window.ask(question(":drafts/bible-list", "characters"))).toEqual(["jon"]);
  expect(window.ask(question(":cards/known", "ann"))).toMatchObject({ content: { t: "Retired." } });
  expect(window.ask(question(":cards/script-id", "ann"))).not.toBe("outline");
});

test("whoever empties a card goes on writing there", () => {
  const window = episode(card("ann", "Ann"));
  const shown = () => window.ask(question(":cards/known", "ann"));
  const fromSeason = () => window.ask(question(":drafts/bible-list", "characters"));
  const place = { "paragraph-id": "ann", "order-path": listPath("characters"), field: ":content" } as const;
  window.dispatch(event(":focus/set", { ...place, offset: 0 }));
  expect(shown()).toMatchObject({ content: { t: "" } });
  expect(fromSeason()).toEqual(["jon"]);
  window.dispatch(event(":focus/blur"));
  expect(shown()).toMatchObject({ content: { t: "A judge." } });
  expect(fromSeason()).toEqual(["ann", "jon"]);
});

// Its title is no field there, and the next keys would be lost.
test("the arrow keys pass over a card that is shown as the season has it", () => {
  const window = episode(card("ben", "Ben"), card("ann", "Ann"), card("eva", "Eva"));
  window.dispatch(event(":outline/open-card", { "card-id": "eva" }));
  window.dispatch(event(":cards/focus-neighbour", { "card-id": "eva", direction: ":up" }));
  expect(window.state.edit?.selection?.["focus-id"]).toBe("ben");
});

test("an episode learns of the season's new characters when its tab is looked at again", () => {
  const { dispatch, events } = episode();
  const asks = () => events().filter(([id]) => id === ":outline/refresh-bible").length;
  dispatch(event(":window/focus-changed", { "hidden?": true }));
  expect(asks()).toBe(0);
  dispatch(event(":window/focus-changed", { "hidden?": false }));
  expect(asks()).toBe(1);
});
