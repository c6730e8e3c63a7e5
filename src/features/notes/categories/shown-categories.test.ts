import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { dict, dictById } from "@model/data";
import { expect, test } from "vitest";
import "@client/core/client";
import "@features/desk/queries";
import "../list/list-events";
import "../state";

const script = (id: string, ...names: readonly string[]) => ({
  id,
  info: { notes: { categories: dict(names.map((name) => [name, { id: name, name }] as const)) } },
});

test("an episode knows the categories of the season's notes, and gives its own notes only its own", () => {
  const edit = { draft: { "script-id": "e1" }, "bible-script": script("season", "Places") };
  const scripts = dict([["e1", script("e1", "Doubts")]]);
  const window = testSystem({ state: { edit, scripts } as unknown as State });
  const names = (id: ":notes/categories" | ":notes/shown-categories") =>
    (window.ask(question(id)) as readonly { readonly name: string }[]).map(({ name }) => name);
  expect(names(":notes/categories")).toEqual(["Doubts"]);
  expect(names(":notes/shown-categories")).toEqual(["Doubts", "Places"]);
});

test("the list's search opens the top note as it stands there, under the newest category of episode and season", () => {
  const shelf = (id: string, year: number) => {
    const note = { id, kind: ":document/note", "category-id": id };
    const category = { id, name: id, "created-at": new Date(year, 0) };
    return {
      document: { paragraphs: dictById([note]), notes: [id] },
      script: { id, info: { notes: { categories: dictById([category]) } } },
    };
  };
  const opened = (yearOfSeason: number) => {
    const [own, season] = [shelf("Doubts", 2020), shelf("Places", yearOfSeason)];
    const edit = { draft: { "script-id": "Doubts" }, bible: season, "bible-script": season.script };
    const state = { edit, scripts: dictById([own.script]), document: own.document };
    const window = testSystem({ state: state as unknown as State });
    window.dispatch(event(":notes.list/open-selected"));
    return window.events().at(-1);
  };
  const opening = (id: string) => event(":notes/open-note-or-card-note", { "card-or-note-id": id });
  expect([opened(2019), opened(2021)]).toEqual([opening("Doubts"), opening("Places")]);
});
