import { withEntry } from "@client/core/channels/backend-request";
import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import type { AppEvent } from "@client/core/loop/events";
import { event, handle } from "@client/core/loop/events";
import type { Action } from "@client/core/records/mutations";
import { action } from "@client/core/records/mutations";
import type { CustomTag } from "@client/core/records/script-records";
import { uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { Dict, Keyword } from "@model/data";
import { lookup } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import { shownDraftId } from "../loading";
import { commentsOf } from "../state";

type TagChanges = { readonly label?: string; readonly color?: string };

/** What is done with the new tag: it goes on a comment, or its id into an event as `tag-id`. */
type FollowUp = { readonly "toggle-comment"?: string; readonly "then-event"?: AppEvent };

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/create-tag": FollowUp & { readonly label: string };
    ":comments/tag-created": FollowUp & { readonly "tag-id"?: string };
    /** With `ui-input-key` the label is the value that a prompt has left there. */
    ":comments/update-tag": {
      readonly "tag-id": string;
      readonly changes?: TagChanges;
      readonly "ui-input-key"?: Keyword;
    };
    ":comments/delete-tag": { readonly "tag-id": string };
    ":comments/restore-tag": { readonly tag: CustomTag; readonly message: string };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":comments/create-tag": (params: { readonly "draft-id": string; readonly label: string }) => object;
    ":comments/update-tag": (params: { readonly "tag-id": string; readonly changes: TagChanges }) => object;
    ":comments/delete-custom-tag": (params: { readonly "tag-id": string }) => object;
  }
}

declare module "@client/core/state/state" {
  interface State {
    readonly "scripts/custom-tags*"?: Dict<string, CustomTag>;
  }
}

const tagOp = (tag: CustomTag): PathOperation => setAt([":scripts/custom-tags*", tag.id], tag);

handle(":comments/create-tag", ({ state, text }, { label, ...followUp }) => ({
  mutate: label.trim() !== "" && [
    {
      action: action(":comments/create-tag", { "draft-id": shownDraftId(state) ?? "", label }),
      then: event(":comments/tag-created", followUp),
      "error-notice": { "default-message": text("comments/create-tag-error", "Error creating tag") },
    },
  ],
}));

handle(":comments/tag-created", (_, { "tag-id": tagId, "toggle-comment": commentId, "then-event": next }) => {
  if (!tagId) return;
  if (commentId)
    return {
      dispatch: [event(":comments/toggle-tag", { "comment-id": commentId, "tag-id": tagId, "on?": true })],
    };
  return next && { dispatch: [withEntry(next, ":tag-id", tagId)] };
});

function changingTag(tag: CustomTag, changes: Partial<CustomTag>, asked: Action, message: string): Effects {
  return {
    "apply-ops": [tagOp({ ...tag, ...changes })],
    mutate: [{ action: asked, "on-error": event(":comments/restore-tag", { tag, message }) }],
  };
}

handle(
  ":comments/update-tag",
  ({ state, text }, { "tag-id": id, "ui-input-key": key, changes: given = {} }) => {
    const tag = lookup(state["scripts/custom-tags*"], id);
    const changes = key ? { label: String(uiSetting(state, key) ?? "").trim() } : given;
    if (!tag || changes.label === "") return;
    const asked = action(":comments/update-tag", { "tag-id": id, changes });
    return changingTag(tag, changes, asked, text("comments/update-tag-error", "Error changing tag"));
  },
);

handle(":comments/delete-tag", ({ state, now, text }, params) => {
  const tag = lookup(state["scripts/custom-tags*"], params["tag-id"]);
  if (!tag) return;
  const asked = action(":comments/delete-custom-tag", params);
  return {
    ...changingTag(
      tag,
      { "deleted-at": now },
      asked,
      text("comments/delete-tag-error", "Error deleting tag"),
    ),
    dispatch: commentsOf(state).filter?.tag?.id === tag.id ? [event(":comments/filter", { tag: null })] : [],
  };
});

handle(":comments/restore-tag", (_, { tag, message }) => ({
  "apply-ops": [tagOp(tag)],
  dispatch: [errorNotice(message)],
}));
