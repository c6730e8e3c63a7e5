import { type HandlerContext, handlerOf } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { dictById } from "@model/data";
import { marked } from "@model/document/fixtures/marked";
import type { Paragraph } from "@model/document/paragraph";
import { markedParagraph } from "@model/merge/comparison";
import { applyTextChange } from "@model/operations/text/text-change";
import type { TextChange } from "@model/operations/types";
import { expect, test } from "vitest";
import "./executing";
import "./typing";
import { ownTyping } from "./unsent-typing";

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

test.each([
  ["somebody else merges", ":done", "one", true, true],
  ["somebody else merges after a pause", ":done", "one two", true, false],
  ["the writer merges", ":exec", "one", false, false],
])(
  "of what is typed into a comparison while %s, nothing is lost",
  (_, stage, arrived, interrupts, isKept) => {
    const withText = (t: string) => ({
      paragraphs: dictById([{ id: "p", kind: ":action", content: { t } }]),
    });
    const state = {
      topic: [":merge", "copy"],
      document: withText("one two"),
      scripts: dictById([{ id: "s", "master-id": "main" }]),
      "draft-infos": dictById(["main", "copy"].map((id) => ({ id, "script-id": "s" }))),
      edit: {
        merge: {
          id: "copy",
          state: stage,
          "loaded-branch": withText(""),
          "loaded-change-id": 1,
          versions: { branch: withText(arrived) },
        },
      },
    };
    // Only the places that the handler reads.
    const context = { state, now: 0, newId: () => "w", text: String } as unknown as HandlerContext;
    const effects = handlerOf(":backend/merge-done")!(context, { "draft-id": "copy" } as never);
    const first = effects?.["dispatch-first"]?.map(([id]) => id);
    expect(first?.includes(":typing/leave-beside")).toBe(interrupts);
    expect(effects?.backend ?? []).toMatchObject(isKept ? [[":editor/left-work", { "work-id": "w" }]] : []);
  },
);

test("a new citation that a comparison shows is nothing that its reader has typed", () => {
  const metadata = { csljson: { title: "Ebb", author: [{ family: "Ash" }] } };
  const work: Paragraph = { id: "w", kind: ":reference", metadata };
  const branch = { paragraphs: dictById([work]) };
  const state = {
    topic: [":merge", "copy"],
    document: { paragraphs: dictById([markedParagraph(undefined, work, true)]) },
    edit: { merge: { id: "copy", "loaded-branch": branch, versions: { branch } } },
  };
  // Only the places that it reads.
  expect(ownTyping(state as unknown as State)?.paragraphs).toEqual([]);
});
