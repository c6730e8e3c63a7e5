import { event, handle } from "@client/core/loop/events";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { currentOrder, focusedId, selectionOps } from "@client/editing/focus/focus-ops";
import { equal, type Id } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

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

handle(":backend/text-moved", ({ state, text }, { topic, name, "paragraph-ids": ids, "now-in": place }) => {
  if (!equal(topic, state.topic)) return;
  const id = focusedId(state) ?? state.edit?.selection?.blurred?.["paragraph-id"];
  // Or in an alternate of such a line.
  const isInText = ids?.some((each) => each === id || each === currentOrder(state)[2]) ?? true;
  if (!isInText) return;
  const { "draft-id": draftId, "snapshot-id": snapshotId } = place ?? {};
  const way =
    draftId && (snapshotId ? topicOf(":snapshots", snapshotId, draftId) : topicOf(":drafts", draftId));
  return {
    // The rest of the sentence belongs into no other line, and brings back none.
    "drop-typing": true,
    "apply-ops": selectionOps(state, { "typed-in": null }),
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
          button: { label: text("share/open", "Open"), event: event(":transition", { topic: way }) },
        }),
      }),
    ],
  };
});
