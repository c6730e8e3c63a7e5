import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { testSystem } from "@client/core/test-system";
import { dict, dictById } from "@model/data";
import { expect, test } from "vitest";
import "./reading-position";

test.each([
  ["the remembered paragraph", {}, "p2"],
  // In a long script that takes longer than the way back to the caret.
  ["the caret, if that is back already", { "focus-id": "p3" }, "p3"],
  ["the line to which a comment has led", { blurred: { "paragraph-id": "p3", "scrolled?": true } }, "p3"],
])("once its pages are known a script shows %s", (_, selection, shown) => {
  const paragraphs = ["p1", "p2", "p3"].map((id) => ({ id, kind: ":action" }) as const);
  const app = testSystem({
    state: {
      topic: topic(":drafts", "d"),
      document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) },
      edit: { draft: { id: "d" }, selection },
      "current-account": { settings: { drafts: dict([["d", { focus: { "paragraph-id": "p2" } }]]) } },
    } as never,
  });
  app.dispatch(event(":page/first-shown"));
  const scrolled = app.events().find(([id]) => id === ":focus/scroll-to");
  expect(scrolled?.[1]).toMatchObject({ "paragraph-id": shown });
});
