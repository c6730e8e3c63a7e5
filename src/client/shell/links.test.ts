import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { dict, dictById } from "@model/data";
import { expect, test } from "vitest";
import { isSafeLink } from "./links";

test.each([
  ["https://example.com/a", true],
  ["mailto:ann@example.com", true],
  ["/download", true],
  ["plumetta://signin?params=", true],
  [" JavaScript:alert(1)", false],
  ["java\nscript:alert(1)", false],
  ["file:///etc/passwd", false],
  ["ms-word:ofe|u|https://example.com", false],
])("the link %j is opened: %s", (address, isOpened) => {
  expect(isSafeLink(address, "http://localhost/drafts/1")).toBe(isOpened);
});

test.each([
  ["the copy that is open", "copy", "p2", true],
  ["its main draft", "main", "p2", true],
  ["another copy with the same lines", "other", "p2", false],
  ["a line that has gone", "copy", "p3", false],
])("who follows a link to %s stays in this window only if that shows it", (_, draft, id, stays) => {
  const paragraphs = ["p1", "p2"].map((each) => ({ id: each, kind: ":general" }) as const);
  const app = testSystem({
    state: {
      topic: [":drafts", "copy"],
      document: { paragraphs: dictById(paragraphs), "paragraph-order": ["p1", "p2"] },
      edit: { draft: { id: "copy", "script-id": "s" } },
      scripts: dict([["s", { id: "s", "master-id": "main" }]]),
    } as never,
  });
  const href = `http://localhost/drafts/${draft}?paragraph-id=${id}`;
  app.dispatch(event(":open-link", { href, target: "_blank" }));
  expect(app.events().some(([name]) => name === ":focus/scroll-to")).toBe(stays);
  expect(app.effects.some(([name]) => name === "open-link")).toBe(!stays);
});
