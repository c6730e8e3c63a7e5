import type { Command, FieldCommand } from "@client/core/loop/commands";
import { command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import type { HandlerContext } from "@client/core/loop/events";
import { event, handle } from "@client/core/loop/events";
import { commentFieldId } from "@client/richtext/editor/input-handlers";
import type { Path } from "@model/data";
import { commentsOf, commentsOps } from "../state";

/** The offset is that of the "@" or "#". */
type AtTrigger = { readonly "input-path": Path; readonly offset: number };

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/start-mention": AtTrigger & { readonly "edit?"?: boolean };
    ":comments/stop-mention": null;
    ":comments/mention": AtTrigger & { readonly "account-id": string };
    ":comments/start-tag": AtTrigger;
    ":comments/stop-tag": null;
    /** Closes either picker, and writes what was typed into it. */
    ":comments/type-past-picker": { readonly typed: string };
    /** A new tag's label stands in the text until the tag is there, and is sent with it before. */
    ":comments/write-tag": AtTrigger & { readonly label: string };
    /** With a label the tag comes in place of it. */
    ":comments/tag": AtTrigger & { readonly "tag-id"?: string; readonly label?: string };
  }
}

export const toInput = (path: Path, sent: Command): FieldCommand => ({
  "paragraph-id": commentFieldId(path),
  command: sent,
});

handle(":comments/start-mention", ({ text }, { "edit?": isEdit, ...at }) => {
  if (!isEdit) return { "apply-ops": commentsOps({ picker: { ...at, kind: ":mention" } }) };
  const message = text(
    "comments/edit-mention",
    "Editing a comment to add mentions won't send a notification to them. Try again on a new reply.",
  );
  return { dispatch: [event(":notifications/show", { kind: ":info", "disappear-after": 5000, message })] };
});

handle(":comments/start-tag", (_, at) => ({ "apply-ops": commentsOps({ picker: { ...at, kind: ":tag" } }) }));

function stopPicker({ state }: HandlerContext): Effects | undefined {
  const { picker } = commentsOf(state);
  if (!picker) return undefined;
  return {
    "apply-ops": commentsOps({ picker: null }),
    "paragraph-command": toInput(picker["input-path"], command(":quill/focus")),
  };
}

handle(":comments/stop-mention", stopPicker);
handle(":comments/stop-tag", stopPicker);

handle(":comments/mention", (_, { "input-path": path, offset, "account-id": id }) => ({
  metrics: [["comment-mentioned"]],
  "paragraph-command": toInput(path, command(":pm/insert-mention", { offset, "account-id": id })),
}));

handle(":comments/write-tag", (_, { "input-path": path, offset, label }) => ({
  "paragraph-command": toInput(
    path,
    command(":quill/replace-text", { replacement: `#${label}`, selection: { offset, length: 1 } }),
  ),
}));

handle(":comments/tag", (_, { "input-path": path, offset, "tag-id": id, label }) =>
  id
    ? {
        metrics: [["comment-tagged"]],
        "paragraph-command": toInput(path, command(":pm/insert-tag", { offset, "tag-id": id, label })),
      }
    : undefined,
);

handle(":comments/type-past-picker", ({ state }, { typed }) => {
  const { picker } = commentsOf(state);
  if (!picker) return;
  return {
    "dispatch-first": [event(":comments/stop-mention")],
    ...(typed && {
      "paragraph-command": toInput(picker["input-path"], command(":richtext/type", typed)),
    }),
  };
});
