import { event, handle } from "@client/core/loop/events";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { currentOrder, focusedId, selectionOps } from "@client/editing/focus/focus-ops";
import { unsentOperations, wholeOutbox } from "@client/sync/outbox";
import { equal, type Id } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { opsParagraphIds } from "@model/operations/applying/document-operations";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { isInsert } from "@model/operations/text/text-change";
import { inverseOf } from "@model/operations/undoing/inverse";
import { isWriting, type OperationList } from "@model/operations/undoing/squash";

declare module "@client/core/loop/events" {
  interface Events {
    /** Somebody gives the draft another text, or takes these paragraphs out of it. The change itself follows. */
    ":backend/text-moved": {
      readonly topic: Topic;
      /** Who does it. */
      readonly name: string;
      readonly "paragraph-ids"?: readonly ParagraphId[];
      /** Missing where this account may not read it. */
      readonly "now-in"?: {
        readonly "draft-id": DraftId;
        readonly "snapshot-id"?: Id<"snapshot">;
        readonly name?: string;
      };
    };
  }
}

/** What was written in that text and is still on its way, where nothing else is. */
function lateWriting(state: State, ids: readonly ParagraphId[] | undefined): OperationList {
  const unsent = unsentOperations(wholeOutbox(state));
  const isInText = !ids || [...opsParagraphIds(unsent)].every((id) => ids.includes(id));
  return isInText && isWriting(unsent) ? unsent : [];
}

const wordsOf = (writing: OperationList): string =>
  writing.reduce((words, [kind, params]) => {
    if (kind === ":insert-paragraphs-after")
      return [words, ...params.paragraphs.map(({ content }) => content?.t ?? "")].join("\n");
    if (kind !== ":change-content") return words;
    return params.change.reduce((typed, edit) => {
      if (isInsert(edit)) return typed + edit.i;
      return "d" in edit && typed.endsWith(edit.d) ? typed.slice(0, -edit.d.length) : typed;
    }, words);
  }, "");

handle(":backend/text-moved", ({ state, text }, { topic, name, "paragraph-ids": ids, "now-in": place }) => {
  if (!equal(topic, state.topic)) return;
  const id = focusedId(state) ?? state.edit?.selection?.blurred?.["paragraph-id"];
  // Or in an alternate of such a line.
  const isInText = ids?.some((each) => each === id || each === currentOrder(state)[2]) ?? true;
  if (!isInText) return;
  const { "draft-id": draftId, "snapshot-id": snapshotId } = place ?? {};
  const way =
    draftId && (snapshotId ? topicOf(":snapshots", snapshotId, draftId) : topicOf(":drafts", draftId));
  const late = lateWriting(state, ids);
  const takingBack = doneEverywhere(inverseOf(late));
  return {
    // The rest of the sentence belongs into no other line, and brings back none.
    "drop-typing": { after: wordsOf(late) },
    "apply-ops": [...selectionOps(state, { "typed-in": null }), ...noteRemoteOps(state, takingBack)],
    "dispatch-after":
      late.length > 0 ? [event(":apply-undo-ops", { ops: takingBack, "undo?": true })] : undefined,
    dispatch: [
      event(":notifications/show", {
        "notification-id": "text-moved",
        kind: ":warn",
        title: ids
          ? text("drafts/text-moved", "%1 has moved this text to another script.", [name])
          : text("drafts/was-reset", "%1 has reset the script.", [name]),
        ...(way && {
          message: text("drafts/text-now-in", "Your text is in “%1”.", [
            place?.name?.trim() || text("untitled", "Untitled"),
          ]),
          button: {
            label: text("share/open", "Open"),
            event: event(":transition", { topic: way }),
            "ok?": true,
          },
        }),
      }),
    ],
  };
});
