// Text typed on the copy's side goes to the service at once, and into the comparison when the typing pauses.

import { event, handle } from "@client/core/loop/events";
import { isMergeView } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { changeMarkTextsInRange, markToTextOp } from "@client/richtext/marks/change-ranges";
import { dict, entries, lookup, put, putAll } from "@model/data";
import type { Touch } from "@model/diff/diff-info";
import { paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { markedParagraph } from "@model/merge/comparison";
import { plainParagraph } from "@model/operations/text/strip-change-marks";
import type { PathOperation, TextChange } from "@model/operations/types";
import { mergeChanges, mergeOf } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":backend/merge-paragraph-changed": {
      readonly "change-id": number;
      readonly "paragraph-id": ParagraphId;
    };
    ":merge/typing-paused": { readonly "change-id": number };
    ":merge/take-typing": null;
  }
}

const PAUSE_MS = 600;

handle(":backend/merge-paragraph-changed", ({ state }, { "change-id": changeId, "paragraph-id": id }) => {
  const { versions, typed, "change-ids": ids } = mergeOf(state);
  if (!versions) return;
  // After a change of somebody else the merge has to be blocked.
  const branch = changeId - 1 === ids?.branch ? changeId : ids?.branch;
  return {
    "apply-ops": mergeChanges({
      "change-ids": { ...ids, branch },
      typed: put(typed ?? dict(), id, changeId),
    }),
    dispatch: [{ event: event(":merge/typing-paused", { "change-id": changeId }), "delay-ms": PAUSE_MS }],
  };
});

handle(":merge/typing-paused", ({ state }, { "change-id": changeId }) =>
  mergeOf(state)["change-ids"]?.branch === changeId
    ? { "dispatch-after": [event(":merge/take-typing")] }
    : undefined,
);

handle(":merge/take-typing", ({ state }) => {
  const { versions, typed } = mergeOf(state);
  if (!versions || !typed || !isMergeView(state)) return;
  const changed = [...entries(typed)].flatMap(([id, changeId]) => {
    const shown = paragraphById(state, id);
    return shown ? [{ id, changeId, paragraph: plainParagraph(shown) }] : [];
  });
  const { branch, "branch-hints": hints } = versions;
  const paragraphs = putAll(
    branch.paragraphs,
    changed.map(({ id, paragraph }) => [id, paragraph]),
  );
  const touched = putAll<ParagraphId, Touch>(
    hints?.touched ?? dict(),
    changed.map(({ id, changeId }) => [id, { kind: ":change", "change-id": changeId }]),
  );
  const marks = changed.flatMap(({ id, paragraph }): PathOperation[] => {
    const base = lookup(versions.base.paragraphs, id);
    return [
      setAt([":document", ":paragraphs", id], markedParagraph(base, paragraph, true)),
      setAt([":edit", ":diff", ":document", ":paragraphs", id], markedParagraph(base, paragraph, false)),
    ];
  });
  const next = { ...versions, branch: { ...branch, paragraphs }, "branch-hints": { ...hints, touched } };
  return { "apply-ops": [...marks, ...mergeChanges({ versions: next, typed: null })] };
});

/** Takes back the insertions and deletions that touch a stretch, the last one first. */
function revertingChange(marked: RichText, from: number, to: number): TextChange {
  const { ins, del } = changeMarkTextsInRange(marked, from, to);
  const edits = [
    ...ins.map((stretch) => markToTextOp("ins", stretch)),
    ...del.toReversed().map((stretch) => markToTextOp("del", stretch)),
  ];
  return edits.sort((a, b) => b.p - a.p);
}

handle(":merge/revert-selected-changes", ({ state }) => {
  const { "paragraph-id": id, field = ":content", offset = 0, length = 0 } = state.edit?.tfm ?? {};
  const marked = id && lookup(state.edit?.diff?.document?.paragraphs, id);
  if (!id || !marked || marked.ins || !isMergeView(state)) return;
  const change = revertingChange(fieldValue(marked, field), offset, offset + length);
  return change.length > 0
    ? { "document-ops": [[":change-content", { "paragraph-id": id, field, change }]] }
    : undefined;
});
