// Entering a merge: the records, all unsent words, a snapshot of each draft, the stored review, the documents.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { onTopic, topic, topicUrlPath } from "@client/core/routes/topics";
import { isChannelConnected, isNarrowWindow, uiSetting } from "@client/core/state/accessors";
import { carriedEditState } from "@client/core/state/carried-state";
import { setAt } from "@client/core/state/set-at";
import type { EditState, State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { fetchScript } from "@client/sync/service-messages";
import { windowTitle } from "@features/drafts/set-up";
import {
  analysedSnapshots,
  draftSnapshots,
  type OfSnapshot,
  snapshotDocument,
  snapshotRecord,
} from "@features/snapshots/records";
import { unsentWorkNotice } from "@features/snapshots/taking/taking";
import { notConnected } from "@features/snapshots/texts";
import { entries, lookup, putAll } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { copyTraits, logHints, type Versions } from "@model/merge/changes";
import { type Review, reviewOf } from "./review";
import {
  BOARD,
  type ChangeIds,
  HUNK_FILTER,
  HUNK_ORDER,
  KEEPS_ALTERNATES,
  type MergeState,
  MODE,
  mergeChanges,
  mergeOf,
  mergePath,
  RESOLUTION,
  RESOLVES_COMMENTS,
} from "./state";
import { ownTyping } from "./unsent-typing";

declare module "@client/core/views/queries" {
  interface Queries {
    ":snapshots/for-merge": (of: {
      readonly "draft-id": DraftId;
      readonly "change-ids": ChangeIds;
    }) => unknown;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Loads both versions, also anew. */
    ":merge/start": { readonly "retried?"?: boolean };
    ":merge/draft-info-loaded": null;
    ":merge/script-loaded": null;
    ":merge/stored-work-found": { readonly "draft-id": DraftId };
    ":merge/prepare": null;
    ":merge/line-awaited": null;
    ":merge/prepared": Partial<OfSnapshot>;
    ":backend/merge-review": Pick<MergeState, "decisions" | "seen" | "may-merge?">;
    ":merge/snapshots-loaded": null;
    ":merge/info-error": null;
    ":merge/load-error": { readonly "refused?"?: boolean };
    /** Back to the copy. */
    ":merge/exit": null;
  }
}

query(":snapshots/for-merge", () => ({ "server-only": true }));

// The outbox goes with the draft that is left, so it is emptied first.
handle(":merge/preflight", ({ state }, { "draft-id": id }) => {
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  const then = event(":transition", { topic: topic(":merge", id) });
  return { dispatch: [event(":when-all-sent", { then, "on-stored-work": unsentWorkNotice })] };
});

const forgetChoices: readonly AppEvent[] = [
  event(":ui/reset-values", { settings: [MODE, HUNK_FILTER, HUNK_ORDER, RESOLUTION] }),
  event(":ui/toggle-off", { flag: KEEPS_ALTERNATES }),
  event(":ui/toggle-off", { flag: RESOLVES_COMMENTS }),
];

onTopic(":merge", {
  transition(state, entered) {
    const id = entered[1];
    const edit: EditState = {
      ...carriedEditState(state),
      "after-load": undefined,
      draft: { id, "script-id": lookup(state["draft-infos"], id)?.["script-id"] },
      "readonly?": true,
      merge: { id },
    };
    return {
      "set-browser-path": { path: topicUrlPath(entered), topic: entered },
      "reset-ops": [setAt([":edit"], edit)],
      dispatch: [...forgetChoices, event(":merge/start", {})],
    };
  },
  exit: (state) => ({
    backend: [[":merge/leave", { topic: state.topic }]],
    "reset-ops": [
      { p: [], unset: ":document" },
      ...[":analysis", ":diff", ":merge"].map((key) => ({ p: [":edit"], unset: key })),
    ],
  }),
  // What was typed or decided as the line went may never have arrived, and others may have written.
  "on-connect"(state) {
    const { "unanswered?": isUnanswered, notice } = mergeOf(state);
    if (notice && !notice["retry?"]) return undefined;
    return {
      dispatch: [isUnanswered ? event(":merge/execute", { "force?": true }) : event(":merge/start", {})],
    };
  },
  "on-disconnect"(state) {
    const stage = mergeOf(state).state;
    if (stage !== ":exec" && stage !== ":preparing") return undefined;
    return {
      "apply-ops": mergeChanges({ state: ":done", "confirm?": false, "unanswered?": stage === ":exec" }),
    };
  },
});

handle(":merge/exit", ({ state }) => {
  const { id } = mergeOf(state);
  if (!id) return;
  const isKnown = lookup(state["draft-infos"], id)?.id;
  return {
    dispatch: [
      event(":drafts-sidebar/set-tab", { tab: ":drafts" }),
      event(":transition", { topic: isKnown ? topic(":drafts", id) : topic(":desk"), "leaves?": true }),
    ],
  };
});

handle(":merge/start", ({ state }, { "retried?": isRetry }) => {
  const { id } = mergeOf(state);
  if (!id) return;
  const fetch = event(":remote/fetch", {
    path: [":draft-infos", id],
    remote: question(":draft-infos", id),
    "force?": true,
    then: event(":merge/draft-info-loaded"),
    "on-error": event(":merge/info-error"),
  });
  const fresh: MergeState = { id, state: ":preflight", "retried?": isRetry, "own-typing": ownTyping(state) };
  return {
    "dispatch-first": state.document ? [event(":focus/blur")] : [],
    "apply-ops": [
      setAt(mergePath, fresh),
      setAt([":edit", ":loading"], ":document"),
      { p: [":edit"], unset: ":history" },
    ],
    dispatch: [fetch],
  };
});

const stopped = (notice: NonNullable<MergeState["notice"]>): Effects => ({
  "apply-ops": mergeChanges({ state: null, notice }),
});

const isAt = (state: State, stage: MergeState["state"]): boolean => mergeOf(state).state === stage;

handle(":merge/info-error", ({ state, text }) => {
  if (!isAt(state, ":preflight")) return;
  const info = text("merge/info-error-advice", "The branch copy may be gone, or the connection.");
  return stopped({ message: text("merge/info-error", "Error loading merge info."), info, "retry?": true });
});

const cannotMerge = ({ text }: HandlerContext, info: string, retries = false): Effects =>
  stopped({ message: text("merge/cannot", "Cannot merge"), info, "retry?": retries });

handle(":merge/load-error", (context, { "refused?": isRefused }) => {
  const { state, text } = context;
  if (!isAt(state, ":preflight") && !isAt(state, ":loading")) return;
  return isRefused
    ? cannotMerge(
        context,
        text("merge/no-access", "A merge needs access to the branch copy and to the main draft."),
      )
    : cannotMerge(context, text("merge/check-connection", "Check connection and try again."), true);
});

const copyOf = (state: State) => lookup(state["draft-infos"], mergeOf(state).id ?? "");

handle(":merge/draft-info-loaded", ({ state }) => {
  const scriptId = copyOf(state)?.["script-id"];
  if (!isAt(state, ":preflight") || !scriptId) return;
  return { dispatch: [fetchScript(scriptId, event(":merge/script-loaded"), event(":merge/info-error"))] };
});

const afterStoredWork = (id: DraftId, then: AppEvent): AppEvent =>
  event(":when-all-sent", {
    "draft-ids": [id],
    then,
    "on-stored-work": event(":merge/stored-work-found", { "draft-id": id }),
  });

handle(":merge/script-loaded", (context) => {
  const { state, text } = context;
  const copy = copyOf(state);
  const script = lookup(state.scripts, copy?.["script-id"] ?? "");
  const mainId = script?.["master-id"];
  if (!isAt(state, ":preflight") || !copy?.id || !mainId) return;
  if (copy.id === mainId) return cannotMerge(context, text("merge/is-main", "This is the main draft."));
  if (copy["merged-at"])
    return cannotMerge(context, text("merge/is-merged", "This branch copy has been merged already."));
  const accountId = state["current-account"]?.id;
  return {
    "set-title": windowTitle(script, text),
    "apply-ops": [
      ...mergeChanges({ "main-id": mainId }),
      // The copy's own base has nothing to do with what is compared here.
      setAt([":edit", ":draft"], { ...copy, "tracking-base-id": null }),
      setAt([":edit", ":project-id"], script["project-id"] ?? null),
      setAt([":edit", ":mark-author"], script["created-by"] === accountId ? "owner" : accountId),
    ],
    dispatch: [
      event(":drafts/index-collabs"),
      afterStoredWork(copy.id, afterStoredWork(mainId, event(":merge/prepare"))),
    ],
  };
});

handle(":merge/stored-work-found", ({ state, text }, { "draft-id": id }) => {
  if (!isAt(state, ":preflight")) return;
  const message = text(
    "merge/stored-work",
    "This draft has changes that weren't sent yet. Merge again once they are saved.",
  );
  return {
    dispatch: [
      event(":transition", {
        topic: topic(":drafts", id),
        "leaves?": true,
        dispatch: [event(":notifications/show", { kind: ":warn", message })],
      }),
    ],
  };
});

const LINE_WAIT_MS = 5000;

handle(":merge/line-awaited", ({ state }) =>
  isChannelConnected(state) ? undefined : { dispatch: [event(":merge/load-error", {})] },
);

handle(":merge/prepare", ({ state }) => {
  const { id, "main-id": mainId } = mergeOf(state);
  if (!isAt(state, ":preflight") || !id || !mainId) return;
  // Connecting starts it again.
  if (!isChannelConnected(state))
    return { dispatch: [{ event: event(":merge/line-awaited"), "delay-ms": LINE_WAIT_MS }] };
  return {
    "apply-ops": [id, mainId].map((each) =>
      setAt([":edit", ":drafts", each, ":after-snapshot"], event(":merge/prepared", {})),
    ),
    backend: [
      // First, so that no word written from here on goes unnoticed.
      [":merge/join", { topic: state.topic }],
      [":drafts/start-merge", { topic: topic(":drafts", id) }],
      [":drafts/prepare-merge", { topic: topic(":drafts", mainId) }],
    ],
  };
});

handle(":merge/prepared", ({ state }, { "draft-id": draftId = "", "snapshot-id": snapshotId = "" }) => {
  const merge = mergeOf(state);
  if (merge.state !== ":preflight") return;
  const changeId = snapshotRecord(state, { "draft-id": draftId, "snapshot-id": snapshotId })?.["change-id"];
  const ids = { ...merge["change-ids"], [draftId === merge.id ? "branch" : "master"]: changeId };
  const isReady = ids.branch !== undefined && ids.master !== undefined;
  return {
    "apply-ops": mergeChanges({ "change-ids": ids, state: isReady ? ":loading" : ":preflight" }),
    backend: isReady ? [[":merge/load-review", { topic: state.topic }]] : [],
  };
});

handle(":backend/merge-review", ({ state }, { decisions, seen, "may-merge?": mayMerge }) => {
  const { id, "change-ids": ids } = mergeOf(state);
  if (!isAt(state, ":loading") || !id || !ids) return;
  const fetch = event(":remote/fetch", {
    path: [":snapshots", ":drafts", id],
    remote: question(":snapshots/for-merge", { "draft-id": id, "change-ids": ids }),
    "force?": true,
    "no-cache?": true,
    then: event(":merge/snapshots-loaded"),
    "on-error": event(":merge/load-error", {}),
  });
  // Some may have been made while the service looked these up.
  const all = putAll(decisions, entries(mergeOf(state).decisions));
  return { "apply-ops": mergeChanges({ decisions: all, seen, "may-merge?": mayMerge }), dispatch: [fetch] };
});

function loadedVersions(state: State): Versions {
  const { id = "", "main-id": mainId = "", "change-ids": ids } = mergeOf(state);
  const upTo = (draftId: DraftId, last = 0) =>
    analysedSnapshots(state, draftId).filter((each) => each["change-id"] <= last);
  const [ofBranch, ofMain] = [upTo(id, ids?.branch), upTo(mainId, ids?.master)];
  const [base, main, branch] = [ofBranch.at(-1), ofMain[0], ofBranch[0]].map((each) =>
    snapshotDocument(state, each?.id),
  );
  if (!base || !main || !branch) throw new Error("A version of the merge is missing");
  const copy = copyOf(state);
  const hints = logHints(ofBranch, ofMain, copy?.["forked-from"]);
  return { base, main, branch, ...hints, ...copyTraits(copy?.info) };
}

/** What a copy without the script has changed, it has changed on the board. */
const isOfBoard = (state: State): boolean => copyOf(state)?.info?.["excerpt-config"]?.["script?"] === false;

/** The newest first while some of them are read and others aren't. */
const defaultHunkOrder = ({ all, unread }: { readonly all: number; readonly unread: number }) =>
  unread === 0 || unread === all ? ":paragraph-order" : ":latest-first";

function firstChoices(state: State, { hunks: all }: Review): readonly AppEvent[] {
  const hunks = all.get(null) ?? [];
  const unread = hunks.filter((hunk) => !hunk["seen?"]).length;
  const isSplit = hunks.some((hunk) => hunk["conflict?"]) && !isNarrowWindow(state);
  const mode = uiSetting(state, MODE) ?? (isSplit ? ":split" : ":combined");
  const order = defaultHunkOrder({ all: hunks.length, unread });
  return [
    event(isOfBoard(state) ? ":ui/toggle-on" : ":ui/toggle-off", { flag: BOARD }),
    event(":ui/set-value", { setting: MODE, value: mode }),
    event(":ui/set-value", { setting: HUNK_ORDER, value: order }),
  ];
}

function comparisonFailed({ state, text }: HandlerContext, error: unknown): Effects {
  const { "retried?": hasRetried, "change-ids": ids } = mergeOf(state);
  const message = text("merge/diff-error", "Could not load comparison");
  return {
    "error-tracker": {
      "error-msg": "merge--diff-error",
      "error-obj": error,
      topic: state.topic,
      "change-id": ids?.branch,
    },
    ...(hasRetried
      ? stopped({
          message,
          info: text("merge/diff-error-advice", "Both drafts are unchanged. Please contact support."),
        })
      : { dispatch: [event(":merge/start", { "retried?": true })] }),
  };
}

handle(":merge/snapshots-loaded", (context) => {
  const { state, text } = context;
  const merge = mergeOf(state);
  if (merge.state !== ":loading" || !merge.id || !merge["main-id"]) return;
  if (draftSnapshots(state, merge.id).at(-1)?.["change-id"] === merge["change-ids"]?.branch) {
    const notice = {
      kind: ":info",
      message: text("merge/nothing-changed", "Nothing changed"),
      "flash?": true,
      "disappear-after": 3000,
    } as const;
    return {
      dispatch: [
        event(":transition", {
          topic: topic(":drafts", merge["main-id"]),
          "leaves?": true,
          dispatch: [event(":notifications/show", notice)],
        }),
      ],
    };
  }
  let review: Review;
  try {
    review = reviewOf({ ...merge, versions: loadedVersions(state) })!;
  } catch (error) {
    return comparisonFailed(context, error);
  }
  const [first] = review.hunks.get(isOfBoard(state) ? ":board" : null) ?? [];
  return {
    "apply-ops": [
      ...mergeChanges({
        versions: review.versions,
        "loaded-branch": review.versions.branch,
        "loaded-change-id": merge["change-ids"]?.branch,
        state: ":done",
      }),
      setAt([":edit", ":loading"], ":done"),
    ],
    "dispatch-after": [...firstChoices(state, review), event(":merge/show-comparison")],
    dispatch: [
      event(":merge/recover-typing"),
      event(":document/index"),
      event(":comments/reload-for-draft"),
      { event: event(":merge/unhighlight-hunk"), "delay-ms": 1000 },
    ],
    "when-drawn": first ? [event(":merge/select-hunk", { hunk: first })] : [],
  };
});
