import { eventList } from "@client/core/loop/event-list";
import { afterAllEvents } from "@client/core/loop/event-loop";
import { event, handle } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import { isNarrowWindow } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { analysisOf } from "@client/editing/scrolling/page-window-lines";
import { entries, isEmptyMap, lookup, size } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import type { RichText } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import { commentById, commentsOf, commentsOps, indexEntryOf } from "../state";
import { buildCommentsIndex } from "./build-index";

declare module "@client/core/loop/events" {
  interface Events {
    /** Rebuilds the index at once. It follows every change of what it is made of by itself, a moment later. */
    ":comments/reindex": null;
    ":comments/reindex-soon": { readonly "delay-ms": number };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "comments-basis"?: Basis;
  }
}

/** What the index was made of, to be compared by identity. */
type Basis = { readonly comments: readonly unknown[]; readonly text: readonly unknown[] };

const NEXT_FRAME = 16;
const AFTER_TYPING = 300;

function basisOf(state: State): Basis {
  const { document, comments } = state;
  const settings = state["current-account"]?.settings?.comments;
  const ofText = () => [
    document?.["paragraph-order"],
    size(document?.paragraphs),
    analysisOf(state)?.["nav-items-order"],
    editedScript(state)?.["tag-ids"],
  ];
  return {
    comments: [comments, commentsOf(state).filter, settings, isNarrowWindow(state), state.topic],
    text: isEmptyMap(comments) ? [] : ofText(),
  };
}

const differs = (before: readonly unknown[], now: readonly unknown[]) =>
  now.some((value, index) => value !== before[index]);

afterAllEvents((system) => {
  const state = system[":app-state"].value;
  const before = state.edit?.["comments-basis"];
  if (!before || !state.document) return;
  const due = commentsOf(state)["reindex-due"];
  const now = basisOf(state);
  const delay = differs(before.comments, now.comments)
    ? NEXT_FRAME
    : differs(before.text, now.text) && AFTER_TYPING;
  if (delay && (!due || delay < due)) system.dispatch(event(":comments/reindex-soon", { "delay-ms": delay }));
});

handle(":comments/reindex-soon", (_, { "delay-ms": delay }) => ({
  "apply-ops": commentsOps({ "reindex-due": delay }),
  dispatch: [{ event: event(":comments/reindex"), "delay-ms": delay }],
}));

type LostText = { readonly content: RichText; readonly gone: readonly PathOperation[] };

/** What was being written about something that a co-writer has deleted, or keeps to themselves. */
function lostTexts(state: State): readonly LostText[] {
  const { mark, editing, replies, rows } = commentsOf(state);
  const isLoaded = mark !== undefined;
  // An earlier version of the draft may not have the paragraph yet.
  const hasAll = state.document && state.topic?.[0] === ":drafts";
  return [
    ...(editing && !commentById(state, editing.id)
      ? [{ content: editing.content, gone: commentsOps({ editing: null, picker: null }) }]
      : []),
    ...[...entries(replies)]
      .filter(([id, content]) => isLoaded && content && !commentById(state, id))
      .map(([id, content]) => ({
        content: content!,
        gone: [setAt([":edit", ":comments", ":replies", id], null)],
      })),
    ...[...entries(rows)]
      .filter(([id, row]) => hasAll && row && !paragraphById(state, id))
      .map(([id, row]) => ({
        content: row!.content,
        gone: [setAt([":edit", ":comments", ":rows", id], null)],
      })),
  ];
}

handle(":comments/reindex", ({ state }) => {
  const { "draft-id": draftId, "open-comment-id": openId, "wanted-id": wantedId } = commentsOf(state);
  if (!draftId) return;
  const index = buildCommentsIndex(state);
  const lost = lostTexts(state);
  const isOpenLost = openId && !commentById(state, openId);
  const isWantedDue = wantedId && index["loaded?"];
  const hasMoved =
    openId && lookup(index.comments, openId)?.["in-script?"] !== indexEntryOf(state, openId)?.["in-script?"];
  return {
    "apply-ops": [
      setAt([":edit", ":comments-index"], index),
      setAt([":edit", ":comments-basis"], basisOf(state)),
      ...commentsOps({
        "reindex-due": null,
        ...(isOpenLost && { "open-comment-id": null, "thread-id": null }),
      }),
      ...lost.flatMap(({ gone }) => gone),
    ],
    "dispatch-after": eventList(
      event(":chat/sync"),
      Boolean(hasMoved || isOpenLost) && event(":layout/recalculate-format"),
      lost.length > 0 &&
        event(":comments/hand-back-unfinished", { contents: lost.map(({ content }) => content) }),
    ),
    // On a slow line somebody may be writing by now, and would go on in the answer.
    ...(isWantedDue && { "after-typing": event(":comments/open-wanted") }),
  };
});
