// From "Merge into Main" to the service's answer.

import { eventList } from "@client/core/loop/event-list";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { type Transition, topic } from "@client/core/routes/topics";
import { isChannelConnected, isMergeTopic, isUiToggled } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { isInText } from "@client/editing/focus/focus-ops";
import { hasUnsentWork } from "@client/sync/outbox";
import { unfinishedOf } from "@features/comments/unfinished";
import { topicDraftId } from "@features/snapshots/records";
import { notConnected } from "@features/snapshots/texts";
import { lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { chosenStrategy } from "./review";
import { type ChangeIds, mergeChanges, mergeOf, RESOLVES_COMMENTS } from "./state";
import { handOverTyping, lateTyping } from "./unsent-typing";

declare module "@client/core/loop/events" {
  interface Events {
    /** Has the main draft kept as a snapshot, and then asks. */
    ":merge/start-execute": null;
    /** Without `force?` it opens the confirmation. */
    ":merge/execute": { readonly "force?"?: boolean };
    ":merge/close-confirm": null;
    ":backend/merge-done": { readonly "draft-id": DraftId };
    ":backend/merge-blocked": { readonly "change-ids": ChangeIds };
    ":backend/merge-failed": null;
    ":backend/merge-someone-writing": null;
  }
}

handle(":merge/start-execute", ({ state }) => {
  if (mergeOf(state).state !== ":done") return;
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  return {
    "dispatch-first": [event(":focus/blur")],
    "apply-ops": mergeChanges({ state: ":preparing" }),
    dispatch: [event(":snapshots/prepare-adding", { then: event(":merge/execute", {}) })],
  };
});

handle(":merge/execute", ({ state }, { "force?": isSure }) => {
  const { state: stage, id, "main-id": mainId, "change-ids": ids, decisions } = mergeOf(state);
  if (!mainId || (stage !== ":preparing" && stage !== ":done")) return;
  // The snapshot's answer came after those to all that was typed.
  if (!isSure)
    return {
      "apply-ops": mergeChanges({ "confirm?": true }),
      "dispatch-after": [event(":merge/take-typing")],
    };
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  const request = {
    topic: topic(":drafts", mainId),
    "branch-id": id,
    "change-ids": ids,
    strategy: chosenStrategy(state),
    decisions,
    "resolve-comments?": isUiToggled(state, RESOLVES_COMMENTS),
  };
  return {
    // The main draft opens with the answer, and one writes on there.
    "hold-words": true,
    "apply-ops": mergeChanges({ state: ":exec", "confirm?": false, "unanswered?": false }),
    backend: [[":merge/run", request]],
  };
});

handle(":merge/close-confirm", ({ state }) =>
  mergeOf(state)["confirm?"]
    ? { "apply-ops": mergeChanges({ state: ":done", "confirm?": false }) }
    : undefined,
);

/** Who shares the copy alone can't go on in the main draft, and sees it as it was merged. */
function afterMerge({ state, text }: HandlerContext, id: DraftId, mainId: DraftId): Transition {
  if (lookup(state["draft-infos"], mainId))
    return {
      topic: topic(":drafts", mainId),
      "no-cache?": true,
      "leaves?": true,
      // A window that shows it already won't look for them again.
      dispatch: [event(":comments/unfinished-found", { found: unfinishedOf(state) })],
    };
  const forkId = lookup(state["draft-infos"], id)?.["fork-snapshot-id"];
  const message = text(
    "merge/copy-merged",
    "This branch copy was merged into the main draft, and is closed now.",
  );
  return {
    topic: forkId ? topic(":snapshots/compare-current", forkId, id) : topic(":desk"),
    dispatch: [event(":notifications/show", { kind: ":info", message })],
  };
}

// Whoever writes in the copy hears it too.
handle(":backend/merge-done", (context, { "draft-id": id }) => {
  const { state, now, text } = context;
  const mainId = lookup(state.scripts, lookup(state["draft-infos"], id)?.["script-id"] ?? "")?.["master-id"];
  // The service makes a copy of words that it doesn't have yet, and opens that.
  const leaves = topicDraftId(state.topic) === id && !hasUnsentWork(state) && mainId;
  const done = event(":notifications/show", {
    kind: ":success",
    message: text("merge/done", "Merge done"),
    emoji: "✅",
    "flash?": true,
    "disappear-after": 3000,
  });
  const next = leaves && afterMerge(context, id, mainId);
  const isReviewed = isMergeTopic(state);
  // Whoever has asked for the merge goes on in the main draft's text. That of somebody else takes no rest of a comment,
  // nor of what was typed into the comparison.
  const interrupts = next && !(isReviewed && mergeOf(state).state === ":exec");
  const typing = interrupts && isReviewed ? lateTyping(state) : undefined;
  // In the main draft one goes on at the same word, and with the same half remark.
  const caret = lookup(state["kept-carets"], id);
  return mergeEffects(typing && handOverTyping(context, typing), {
    "apply-ops": [
      setAt([":draft-infos", id, ":merged-at"], new Date(now)),
      ...(leaves && caret ? [setAt([":kept-carets", mainId], { ...caret, "draft-id": mainId })] : []),
    ],
    // Another window may show the main draft, and tells it.
    "dispatch-first": eventList(
      mainId &&
        lookup(state["draft-infos"], mainId) &&
        event(":comments/take-unfinished", { from: id, to: mainId }),
      interrupts && event(":typing/leave-beside", { "in-text?": !isReviewed && isInText(state) }),
      next && event(":transition", { ...next, dispatch: [...(next.dispatch ?? []), done] }),
    ),
    dispatch: next ? [] : [done],
  });
});

function whoChanged({ text }: HandlerContext, now: ChangeIds, reviewed: ChangeIds = {}): string {
  if (now.branch === reviewed.branch)
    return text("merge/change-since-comparison-main-draft", "The main draft has");
  return now.master === reviewed.master
    ? text("merge/change-since-comparison-branch", "The branch copy has")
    : text("merge/change-since-comparison-both", "Both drafts have");
}

handle(":backend/merge-blocked", (context, { "change-ids": ids }) => {
  const message = context.text(
    "merge/blocked",
    "%1 changed since your last comparison. We reloaded both versions, please review any changes and try again.",
    [whoChanged(context, ids, mergeOf(context.state)["change-ids"])],
  );
  const notice = event(":notifications/show", {
    kind: ":warn",
    emoji: "🔁",
    message,
    "disappear-after": 10_000,
  });
  return { dispatch: [event(":merge/start", {}), notice] };
});

handle(":backend/merge-failed", ({ text }) => ({
  dispatch: [
    event(":merge/start", {}),
    event(":notifications/show", {
      kind: ":error",
      "contact-support?": true,
      "report?": true,
      title: text("merge/failed", "Branch merge has failed"),
      message: text(
        "merge/failed-advice",
        "We reloaded both versions, please review any changes and try again. If this persists, contact support.",
      ),
    }),
  ],
}));

handle(":backend/merge-someone-writing", ({ state, text }) => {
  if (!mergeOf(state).id) return;
  const info = text(
    "merge/someone-writing-info",
    "Merging drafts is still in beta and unfortunately we don't support simultaneous editing & reviewing yet. We're working on enabling live-updates during a Merge so you won't have to see this message again.",
  );
  const notice = { message: text("merge/someone-writing", "Someone started writing"), info };
  return {
    "apply-ops": mergeChanges({ notice }),
    // Nobody sees at once that the dialog takes no words.
    "drop-typing": true,
    dispatch: [event(":focus/blur")],
  };
});
