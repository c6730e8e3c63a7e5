// The merge has no outbox, so what is typed into a line that has silently gone never arrives. It is looked for
// after the versions have been loaded anew. Who may no longer write in the copy gets it in a script of their own.
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { isMergeView } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { handOver } from "@client/sync/left-work";
import { exitWriteFailed } from "@client/sync/stored-work";
import { accessNotice } from "@features/sharing/lost-access";
import { equal, getIn, lookup, values } from "@model/data";
import { fieldTextOps } from "@model/diff/reset";
import type { Document } from "@model/document/paragraph";
import { differingTexts, textsOf } from "@model/merge/changes";
import { plainParagraph } from "@model/operations/text/strip-change-marks";
import { implies, isRole } from "@model/sharing/roles";
import { mergeChanges, mergeOf, type OwnTyping } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":merge/recover-typing": null;
    /** The account's role in the copy or in the main draft has changed. `may-read?` is about the copy. */
    ":backend/merge-access-changed": { readonly topic: Topic; readonly "may-read?": boolean };
  }
}

/** The paragraphs that were typed in since the copy was loaded, as the window has them. */
export function ownTyping(state: State): OwnTyping | undefined {
  const merge = mergeOf(state);
  const { "loaded-branch": loaded, versions } = merge;
  if (!loaded || !versions) return merge["own-typing"];
  const shown = isMergeView(state) ? state.document : versions.branch;
  const paragraphs = [...values(shown?.paragraphs)]
    .filter((paragraph) => paragraph?.id && paragraph !== lookup(loaded.paragraphs, paragraph.id))
    // A cited work is shown in words that nobody has typed.
    .filter(({ kind }) => kind !== ":reference")
    .map(plainParagraph)
    .filter((paragraph) => differingTexts(lookup(loaded.paragraphs, paragraph.id), paragraph).length > 0);
  const edits = paragraphs.flatMap((typed) => {
    const before = lookup(loaded.paragraphs, typed.id);
    return before ? fieldTextOps(before, typed) : [];
  });
  return {
    paragraphs,
    "change-id": merge["change-ids"]?.branch,
    outbox: { "base-id": merge["loaded-change-id"], buffer: edits.length > 0 ? [edits] : [] },
  };
}

/** What was typed and isn't in the copy as it is known, beside what stands there. */
const missingIn = ({ paragraphs }: Document, typing: OwnTyping) =>
  typing.paragraphs.flatMap((typed) => {
    const stored = lookup(paragraphs, typed.id);
    return stored && differingTexts(stored, typed).length > 0 ? [{ stored, typed }] : [];
  });

/** The paragraphs that were typed in, while some of that may still be on its way. */
export function lateTyping(state: State): OwnTyping | undefined {
  const typing = ownTyping(state);
  const { versions } = mergeOf(state);
  return typing && versions && missingIn(versions.branch, typing).length > 0 ? typing : undefined;
}

/** The service keeps whatever has not arrived. */
export function handOverTyping({ state, now, newId }: HandlerContext, { outbox }: OwnTyping): Effects {
  const { id } = mergeOf(state);
  if (!id || outbox.buffer.length === 0) return {};
  const work = {
    topic: topicOf(":drafts", id),
    outbox,
    "persisted-at": new Date(now),
    "work-id": newId(),
  };
  return {
    db: [{ event: [":db/leave-wip", work], "on-error": exitWriteFailed }],
    backend: [handOver(work)],
  };
}

handle(":backend/merge-access-changed", (context, { topic, "may-read?": mayRead }) => {
  const { state } = context;
  if (!equal(topic, state.topic)) return;
  // It says by itself what can't be done any more.
  if (mayRead) return { dispatch: [event(":merge/start", {})] };
  const typing = ownTyping(state);
  return mergeEffects(typing && handOverTyping(context, typing), {
    "drop-typing": true,
    "dispatch-after": [
      event(":transition", { topic: topicOf(":desk"), dispatch: [accessNotice(context, false)] }),
    ],
  });
});

handle(":merge/recover-typing", (context) => {
  const { state, text } = context;
  const { id = "", "own-typing": typing, versions, "change-ids": ids } = mergeOf(state);
  if (!typing || !versions) return;
  const missing = missingIn(versions.branch, typing);
  const forgetting = { "apply-ops": mergeChanges({ "own-typing": undefined }) };
  if (missing.length === 0) return forgetting;
  const role = getIn(state, [":draft-infos", id, ":role"]);
  if (isRole(role) && !implies(role, "author"))
    return mergeEffects(forgetting, handOverTyping(context, typing));
  if (ids?.branch === typing["change-id"])
    return {
      ...forgetting,
      "document-ops": missing.flatMap(({ stored, typed }) => fieldTextOps(stored, typed)),
    };
  // The copy has gone on, and writing over it might take somebody else's words.
  const title = text("merge/typing-unsent", "The branch copy differs from what you last typed:");
  const message = missing.flatMap(({ typed }) => [...textsOf(typed).values()].map(({ t }) => t)).join("\n");
  return { ...forgetting, dispatch: [event(":notifications/show", { kind: ":warn", title, message })] };
});
