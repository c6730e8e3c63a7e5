import type { AppEvent } from "@client/core/loop/events";
import type { KeyDescriptor } from "@client/core/window/pressed-key";
import { documentOf } from "@client/richtext/editor/editor-document";
import { schemaFor } from "@client/richtext/editor/schema";
import { EditorState, Selection } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { expect, test } from "vitest";
import { outlineKeyMap } from "./card-keys";

test.each([
  ["ab", "ArrowRight", [":focus/set"]],
  ["\u05d0\u05d1", "ArrowLeft", [":focus/set"]],
  // It goes back by a letter.
  ["\u05d0\u05d1", "ArrowRight", []],
])("at the end of the title %s, %s leads to the text or stays: %j", (title, key, expected) => {
  const sent: AppEvent[] = [];
  const card = { id: "b", kind: ":outline/beat" } as const;
  const place = { card, field: ":title", area: ":board", isDocument: false } as const;
  const onKey = outlineKeyMap((each) => void sent.push(each), place);
  const doc = documentOf(schemaFor(card.kind), { t: title });
  const state = EditorState.create({ doc, selection: Selection.atEnd(doc) });
  // Safe: no more of it is read.
  onKey(key, { key } as KeyDescriptor, { state } as EditorView, {} as KeyboardEvent);
  expect(sent.map(([id]) => id)).toEqual(expected);
});
