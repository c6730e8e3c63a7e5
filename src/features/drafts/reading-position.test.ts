import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { testSystem } from "@client/core/test-system";
import { dict, dictById } from "@model/data";
import { expect, test } from "vitest";
import "./reading-position";

test.each([
  ["the remembered paragraph", undefined, "p2"],
  // In a long script that takes longer than the way back to the caret.
  ["the caret, if that is back already", "p3", "p3"],
])("once its pages are known a script shows %s", (_, caretIn, shown) => {
  const paragraphs = ["p1", "p2", "p3"].map((id) => ({ id, kind: ":action" }) as const);
  const app = testSystem({
    state: {
      topic: topic(":drafts", "d"),
      document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) },
      edit: { draft: { id: "d" }, selection: { "focus-id": caretIn } },
      "current-account": { settings: { drafts: dict([["d", { focus: { "paragraph-id": "p2" } }]]) } },
    } as never,
  });
  app.dispatch(event(":page/first-shown"));
  const scrolled = app.events().find(([id]) => id === ":focus/scroll-to");
  expect(scrolled?.[1]).toMatchObject({ "paragraph-id": shown });
});
