import "@client/editing/client";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById, getIn } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import "./opening";

test("stepping goes through the notes that were opened, and a new one follows the one that is shown", () => {
  const notes = [1, 2, 3].map(() => newParagraph(":note"));
  const [a, b, c] = notes.map(({ id }) => id) as [string, string, string];
  const document = { paragraphs: dictById(notes), notes: [a, b, c], "paragraph-order": [] };
  const state = { topic: [":drafts", "d"], document, edit: {} } as unknown as State;
  const window = testSystem({ state, run: ["dispatch-first", "dispatch-after"] });
  const shown = () => getIn(window.state, [":edit", ":ui", ":settings", ":notes/selected"]);
  const step = (dir: ":back" | ":forward") => {
    window.dispatch(event(":notes.nav/step", { dir, location: ":left-sidebar" }));
    return shown();
  };
  expect(step(":back") ?? null).toBeNull();
  for (const id of [a, b]) window.dispatch(event(":notes/select", { id } as never));
  expect([step(":back"), step(":back"), step(":forward"), step(":forward")]).toEqual([a, a, b, b]);
  step(":back");
  window.dispatch(event(":notes/select", { id: c } as never));
  expect([step(":forward"), step(":back")]).toEqual([c, a]);
});
