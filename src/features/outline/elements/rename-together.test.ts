import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById, getIn } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { paragraphById } from "@model/document/paragraph";
import { notesPath } from "@model/notes/note-ops";
import { expect, test } from "vitest";
import "@client/editing/client";
import "@client/richtext/mounted-editors";
import "@client/sync/undo";
import "@client/ui/client";
import "./rename-together";

test("the new name of a source that is cited is one step of undo, after which one is still there", () => {
  const source = newParagraph(":document/note", { title: { t: "Tides" }, source: {} });
  const reference = newParagraph(":reference", {
    metadata: { csljson: { id: source.id, title: "Tides", publisher: "Quay" } },
  });
  const footnote = newParagraph(":footnote", { "paragraph-order": [reference.id] });
  const document = {
    paragraphs: dictById([source, reference, footnote]),
    "paragraph-order": [],
    notes: [source.id],
    footnotes: [footnote.id],
  };
  const window = testSystem({
    state: { topic: [":drafts", "d"], "env-info": { app: "plumetta" }, document } as unknown as State,
  });
  const seen = () => [
    paragraphById(window.state, source.id)?.title?.t,
    getIn(paragraphById(window.state, reference.id), [":metadata", ":csljson", ":title"]),
    window.state.edit?.selection?.["focus-id"],
  ];
  const title = { "paragraph-id": source.id, field: ":title" } as const;
  window.dispatch(event(":focus/set", { ...title, "order-path": notesPath, offset: 5 }));
  for (const [k, i] of [..." turn"].entries())
    window.dispatch(event(":change-content", { ...title, change: [{ p: 5 + k, i }] }));
  expect(seen()).toEqual(["Tides turn", "Tides turn", source.id]);
  window.dispatch(event(":undo"));
  expect(seen()).toEqual(["Tides", "Tides", source.id]);
});
