import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById, getIn, newId } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { notesPath } from "@model/notes/note-ops";
import { expect, test } from "vitest";
import "@client/editing/client";
import "@client/richtext/mounted-editors";
import "@client/sync/undo";
import "@client/ui/client";
import "./rename-together";

test.each([
  ["a source", (id: ParagraphId) => ({ "force-id": id, source: {} })],
  [
    "a source's text",
    (id: ParagraphId, metadata: object) =>
      ({ "note-type": ":source-content", "source-id": id, metadata }) as const,
  ],
])("the new name of %s that is cited is one step of undo, after which one is still there", (_, fields) => {
  const id = newId();
  const metadata = { csljson: { id, title: "Tides", publisher: "Quay" } };
  const source = newParagraph(":document/note", { title: { t: "Tides" }, ...fields(id, metadata) });
  const reference = newParagraph(":reference", { metadata });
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
