import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import type { App } from "@client/core/views/view";
import { menuEntries } from "@client/ui/overlays/menu-item";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, type OrderPath } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "../../../features";
import { paragraphMenuItems } from "./paragraph-menu";

const line = newParagraph(":action", { content: { t: "It rains." } });
const note = newParagraph(":document/note");
const stashed = newParagraph(":stash-item");

test.each<[string, OrderPath, object | undefined]>([
  ["of the text leads there", mainOrder, { "paragraph-id": line.id }],
  ["of a note opens the note", childOrder(note.id), { "note-id": note.id }],
  ["of the stash doesn't exist", childOrder(stashed.id), undefined],
])("a link to a line %s", (_, orderPath, expected) => {
  const document = { paragraphs: dictById([line, note, stashed]), "paragraph-order": [] };
  const { subscribe } = testSystem({ state: { document, edit: {} } as unknown as State });
  const app = { subscribe, text: (_key, english) => english } as Partial<App> as App;
  const items = menuEntries(paragraphMenuItems(app, line, orderPath));
  expect(items.find(({ label }) => label === "Copy link")?.["clipboard-query"]).toEqual(expected);
});
