import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { testSystem } from "@client/core/test-system";
import { dict, dictById } from "@model/data";
import { expect, test } from "vitest";
import "./reading-position";

function opened(edit: object) {
  const paragraphs = ["p1", "p2", "p3"].map((id) => ({ id, kind: ":action" }) as const);
  return testSystem({
    state: {
      topic: topic(":drafts", "d"),
      document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) },
      edit: { draft: { id: "d" }, loading: ":done", ...edit },
      "current-account": { settings: { drafts: dict([["d", { focus: { "paragraph-id": "p2" } }]]) } },
    } as never,
  });
}

test.each([
  ["the remembered paragraph", {}, "p2"],
  // In a long script that takes longer than the way back to the caret.
  ["the caret, if that is back already", { "focus-id": "p3" }, "p3"],
  ["the line to which a comment has led", { blurred: { "paragraph-id": "p3", "scrolled?": true } }, "p3"],
])("once its pages are known a script shows %s", (_, selection, shown) => {
  const app = opened({ selection });
  app.dispatch(event(":page/first-shown"));
  const scrolled = app.events().find(([id]) => id === ":focus/scroll-to");
  expect(scrolled?.[1]).toMatchObject({ "paragraph-id": shown });
});

// In a narrow window the caret would bring the empty page in front of the contents.
test.each([
  ["a script", {}, true],
  ["a season outline", { "bible?": true }, false],
  [
    "a copy without its script",
    { draft: { id: "d", info: { "excerpt-config": { "script?": false } } } },
    false,
  ],
])("%s that opens takes the caret: %j, %s", (_, edit, isTaken) => {
  const app = opened(edit);
  app.dispatch(event(":settings/focus-last"));
  expect(app.events().some(([id]) => id === ":focus/set")).toBe(isTaken);
});
