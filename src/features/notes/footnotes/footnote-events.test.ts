import "@client/editing/client";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder } from "@model/document/paragraph";
import { footnotesPath } from "@model/notes/footnotes";
import { expect, test } from "vitest";
import "./footnote-events";

test("after Enter in a footnote, or in a part of its reference, writing goes on behind its marker", () => {
  const footnote = newParagraph(":footnote");
  const marker = { start: 5, end: 6, marks: { footnote: footnote.id } };
  const text = newParagraph(":general", { content: { t: "Tides* turn.", ms: [marker] } });
  const reference = newParagraph(":reference");
  const document = {
    paragraphs: dictById([text, footnote, reference]),
    "paragraph-order": [text.id],
    footnotes: [footnote.id],
  };
  const analysis = { paragraphs: dict([[footnote.id, { "parent-pids": [text.id] }]]) };
  const state = { topic: [":drafts", "d"], document, edit: { analysis } } as unknown as State;
  for (const [id, path] of [
    [footnote.id, footnotesPath],
    [reference.id, childOrder(footnote.id)],
  ] as const) {
    const window = testSystem({ state });
    window.dispatch(event(":focus/set", { "paragraph-id": id, "order-path": path }));
    window.dispatch(event(":references/commit-fields"));
    expect(window.state.edit?.focus?.["focus-pos"]).toMatchObject({ offset: 6 });
    expect(window.state.edit?.selection?.["focus-id"]).toBe(text.id);
  }
});
