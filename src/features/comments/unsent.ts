import type { Effects } from "@client/core/loop/effects";
import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import type { Topic } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { unsentCommentPrefix } from "@client/core/storage/local-storage";
import type { CommentRecord } from "@model/comments/records";
import { byArrival, copiesOf } from "@model/comments/records";
import type { Dict } from "@model/data";
import { dict, dictById, isEmptyMap, lookup, merge, values } from "@model/data";
import { commentById, commentsOf } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/send": {
      readonly message:
        | readonly [":editor/comment-new", CommentRecord]
        | readonly [
            ":editor/comment-edit",
            { readonly "comment-id": string; readonly "chat-description": string },
          ];
    };
    /** Shows and sends what the account has left unsent. */
    ":comments/resume-unsent": null;
    ":comments/unsent-found": { readonly comments: readonly CommentRecord[] };
    ":comments/deliver": null;
    ":comments/stored": { readonly "temp-id": string };
    ":comments/refused": { readonly "temp-id": string; readonly reason: string };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Reads the account's unsent comments. */
    readonly "comments/find-unsent"?: string;
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** Of all drafts, by their temporary ids. */
    readonly "unsent-comments"?: Dict<string, CommentRecord>;
  }
}

const prefixOf = (accountId: string) => `${unsentCommentPrefix}${accountId}/`;

const storing = (comment: CommentRecord, value: CommentRecord | null): Effects => ({
  "apply-ops": [
    value ? setAt([":unsent-comments", comment.id], value) : { p: [":unsent-comments"], unset: comment.id },
  ],
  storage: { items: dict([[prefixOf(comment["account-id"]) + comment.id, value]]) },
});

const deliver = event(":comments/deliver");

// Its copies may quote words that the service hasn't got yet.
const deliverAfterEdits = event(":when-all-sent", { then: deliver, "on-stored-work": deliver });

handle(":comments/send", ({ state }, { message }) =>
  message[0] === ":editor/comment-new"
    ? {
        ...storing(message[1], message[1]),
        dispatch: [copiesOf(message[1]).length > 0 ? deliverAfterEdits : deliver],
      }
    : { backend: [[message[0], { ...message[1], topic: state.topic }]] },
);

handle(":comments/deliver", ({ state }) => ({
  backend: [...values(state["unsent-comments"])]
    .filter((comment) => comment["account-id"] === state["current-account"]?.id)
    .sort(byArrival)
    // Safe: a pending record has the topic of the window in which it was written.
    .map((comment) => [":editor/comment-new", { ...comment, topic: comment.topic as Topic }] as const),
}));

afterChangesOf([[":env-info", ":channel", ":connected?"], [":topic"]], event(":comments/resume-unsent"));

handle(":comments/resume-unsent", ({ state }) => ({ "comments/find-unsent": state["current-account"]?.id }));

effect("comments/find-unsent", (accountId, system) => {
  const stored = system[":editor.system/storage"].under(prefixOf(accountId));
  // Safe: only this module writes these keys.
  const comments = stored.map(([, comment]) => comment as CommentRecord);
  system.dispatch(event(":comments/unsent-found", { comments }));
});

handle(":comments/unsent-found", ({ state }, { comments }) => {
  const unsent = merge(state["unsent-comments"], dictById(comments));
  if (isEmptyMap(unsent)) return;
  const arrived = new Set(Array.from(values(state.comments), ({ info }) => info["temp-id"]));
  const shown = [...values(unsent)].filter(
    (comment) =>
      comment["draft-id"] === commentsOf(state)["draft-id"] &&
      comment["account-id"] === state["current-account"]?.id &&
      !arrived.has(comment.id),
  );
  return {
    "apply-ops": [
      setAt([":unsent-comments"], unsent),
      ...shown.map((comment) => setAt([":comments", comment.id], comment)),
    ],
    dispatch: isChannelConnected(state) ? [deliverAfterEdits] : [],
  };
});

function answered(state: State, tempId: string): Effects | undefined {
  const comment = lookup(state["unsent-comments"], tempId);
  return (
    comment &&
    mergeEffects(storing(comment, null), {
      "apply-ops": [{ p: [":comments"], unset: tempId }],
      "dispatch-after": commentById(state, tempId) ? [event(":comments/reindex")] : [],
    })
  );
}

// The stored record has come just before this.
handle(":comments/stored", ({ state }, { "temp-id": tempId }) => answered(state, tempId));

handle(":comments/refused", ({ state }, { "temp-id": tempId, reason }) => {
  const comment = lookup(state["unsent-comments"], tempId);
  if (!comment) return;
  return mergeEffects(answered(state, tempId), {
    dispatch: [event(":comments/give-back", { comment, reason })],
  });
});
