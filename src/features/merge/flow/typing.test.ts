import { type HandlerContext, handlerOf } from "@client/core/loop/events";
import { dictById } from "@model/data";
import { marked } from "@model/document/fixtures/marked";
import { applyTextChange } from "@model/operations/text/text-change";
import type { TextChange } from "@model/operations/types";
import { expect, test } from "vitest";
import "./typing";

// "one BIG two" became "one small two more".
const comparison = marked(
  "one BIGsmall two more",
  [4, 5, { del: true, b: true }],
  [5, 7, { del: true }],
  [7, 12, { ins: true }],
  [16, 21, { ins: true }],
);

test.each([
  ["all of it", 0, 18, "one BIG two"],
  ["the end of the line", 13, 5, "one small two"],
  ["a word that stayed", 1, 1, "one small two more"],
])("reverting the changes of a copy in %s", (_, offset, length, expected) => {
  const copy = { t: "one small two more" };
  const state = {
    topic: [":merge", "d"],
    edit: {
      tfm: { "paragraph-id": "p", offset, length },
      diff: { document: { paragraphs: dictById([{ id: "p", kind: ":action", content: comparison }]) } },
    },
  };
  // Only the places that the handler reads.
  const context = { state } as unknown as HandlerContext;
  const effects = handlerOf(":merge/revert-selected-changes")!(context, null as never);
  const [operation] = (effects?.["document-ops"] ?? []) as [string, { readonly change: TextChange }][];
  expect(applyTextChange(copy, operation?.[1].change ?? []).t).toBe(expected);
});
