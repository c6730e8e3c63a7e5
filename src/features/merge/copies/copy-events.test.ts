import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { testSystem } from "@client/core/test-system";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder } from "@model/document/paragraph";
import { expect, test, vi } from "vitest";
import "@client/editing/client";
import "./copy-events";

test("keys wait for the text of a new copy only where the writer has a caret to go on at", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const line = newParagraph(":general");
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const state = {
    topic: topic(":drafts", "d"),
    document,
    edit: { draft: { id: "d" }, loading: ":done" },
  } as never;
  const holds = (place: object | undefined) => {
    const window = testSystem({ state });
    if (place)
      window.dispatch(event(":focus/set", { "paragraph-id": line.id, "order-path": mainOrder, ...place }));
    window.dispatch(event(":drafts/forked", { "copy-id": "c", "revoke-self?": false }));
    return window.effect("hold-keys");
  };
  expect([holds({ offset: 0 }), holds(undefined)]).toEqual([true, undefined]);
});
