import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import "@client/core/client";
import "@features/desk/queries";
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
