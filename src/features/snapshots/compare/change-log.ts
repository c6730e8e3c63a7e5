// Replaying the saves that led to a snapshot, one by one.

import { errorNotice } from "@client/core/errors/error-notice";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { action } from "@client/core/records/mutations";
import { topic as topicOf } from "@client/core/routes/topics";
import { isChannelConnected, uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { query } from "@client/core/views/queries";
import { annotateChangeGaps } from "@model/diff/change-texts";
import { emptyDiffInfo } from "@model/diff/diff-info";
import { type Document, mainOrder } from "@model/document/paragraph";
import { applyDocumentOperations, opsParagraphIds } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import type { Snapshot } from "@model/snapshots/snapshots";
import { type OfSnapshot, snapshotDocument, topicSnapshot } from "../records";
import { storeRecordOps } from "../taking/taking";
import { dateTimeText, notConnected } from "../texts";
import { showComparison, showPlain } from "./comparison";
import { showNextDocument } from "./state";

/**
 * One save as the backend sends it; its ops turn the document before it into the document after
 * it.
 */
type LogEntry = {
  readonly "log-id": number;
  readonly ops: readonly DocumentOperation[];
  readonly "inserted-at": Date;
};

/**
 * While the log is being fetched only `loading?` is set, so every other field is optional and
 * readers must allow for its absence.
 */
export type ChangeLog = {
  readonly "loading?"?: boolean;
  readonly "from-snapshot-id"?: string;
  /** Oldest first. */
  readonly changes?: readonly (LogEntry & { readonly "gap-label": string | null })[];
  /** How many of them are shown. */
  readonly applied?: number;
  /** The base and the document after each entry, as far as anybody has stepped. They share nearly everything. */
  readonly documents?: readonly Document[];
  readonly "playing?"?: boolean;
};

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":snapshots/nav-changes": (of: OfSnapshot & { readonly "manual?": boolean }) => object;
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "snapshots/nav-changes"?: ChangeLog;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":snapshots/nav-changes": () => ChangeLog | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":snapshots/load-nav-changes": null;
    ":snapshots/nav-changes-loaded": OfSnapshot &
      Pick<ChangeLog, "from-snapshot-id"> & { readonly changes?: readonly LogEntry[] };
    ":snapshots/nav-changes-failed": null;
    /** Shows the document after that entry, with all changes up to it marked. */
    ":snapshots/apply-nav-change": { readonly "log-id": number };
    ":snapshots/reset-to-base-snapshot": null;
    ":snapshots/step-change": { readonly "previous?"?: boolean; readonly "wrap-snapshot?"?: boolean };
    ":snapshots/play": null;
    ":snapshots/play-step": null;
    ":snapshots/stop-playing": null;
    ":snapshots/save-change": { readonly "log-id": number };
    ":snapshots/change-saved": OfSnapshot & { readonly "snapshot-record": Snapshot };
  }
}

/**
 * Typed as a tuple because the handlers that close the log use its second part alone, as the key
 * to unset under `:edit`.
 */
const logPath = [":edit", ":snapshots/nav-changes"] as const;

query(":snapshots/nav-changes", () => logPath);

// Replaces any earlier log with a bare loading mark. The snapshot's ids travel along with the
// follow-up event, so that the answer can be matched with the page it was asked for.
handle(":snapshots/load-nav-changes", ({ state }) => {
  const of = topicSnapshot(state.topic);
  if (!of) return;
  return {
    "apply-ops": [setAt(logPath, { "loading?": true })],
    mutate: [
      {
        action: action(":snapshots/nav-changes", {
          ...of,
          "manual?": uiSetting(state, ":drafts-sidebar/tab") !== ":history",
        }),
        then: event(":snapshots/nav-changes-loaded", of),
        "on-error": event(":snapshots/nav-changes-failed"),
      },
    ],
  };
});

handle(":snapshots/nav-changes-failed", ({ text }) => ({
  "apply-ops": [{ p: [":edit"], unset: logPath[1] }],
  dispatch: [errorNotice(text("snapshots/no-history", "Could not load history"))],
}));

handle(
  ":snapshots/nav-changes-loaded",
  ({ state }, { "snapshot-id": id, "from-snapshot-id": fromId, changes = [] }) => {
    const base = snapshotDocument(state, fromId);
    // An answer for a snapshot that has been left meanwhile is dropped, and without the base
    // document there is nothing to replay on.
    if (topicSnapshot(state.topic)?.["snapshot-id"] !== id || !base) return;
    // Starts with the base alone; later documents are worked out when somebody steps to them. As
    // this object replaces the old one, the loading mark goes with it.
    const log: ChangeLog = {
      "from-snapshot-id": fromId,
      changes: annotateChangeGaps(changes, dateTimeText),
      documents: [base],
    };
    // The reset runs afterwards because it reads the base from the log that these ops store.
    return {
      // What the page shows from now on isn't the current version.
      "apply-ops": [setAt(logPath, log), setAt([":edit", ":revert-mode?"], false)],
      "dispatch-after": [event(":snapshots/reset-to-base-snapshot")],
    };
  },
);

handle(":snapshots/reset-to-base-snapshot", ({ state }) => {
  const log = state.edit?.["snapshots/nav-changes"];
  const base = log?.documents?.[0];
  if (!base) return;
  // The documents worked out so far stay in the log, so stepping forward again needs no replay.
  // Only the position and the playing mark are reset.
  return mergeEffects(showPlain(state, base), {
    "apply-ops": [setAt(logPath, { ...log, applied: 0, "playing?": false })],
  });
});

handle(":snapshots/apply-nav-change", ({ state }, { "log-id": logId }) => {
  const log = state.edit?.["snapshots/nav-changes"];
  const { changes = [], applied: before = 0 } = log ?? {};
  // Counts from one, as `applied` does, with zero for the base. An unknown id gives -1 + 1 = 0 and
  // is refused below.
  const applied = changes.findIndex((entry) => entry["log-id"] === logId) + 1;
  if (!log?.documents || applied === 0) return;
  const documents = [...log.documents];
  // Index n of `documents` holds the state after n entries, so `documents.length - 1` entries are
  // already replayed. With three documents and a target of 5, the slice (2, 5) replays the third
  // to fifth entries; with a target of 1 it is empty and the stored document is used.
  for (const { ops } of changes.slice(documents.length - 1, applied))
    documents.push(applyDocumentOperations({ document: documents.at(-1)! }, ops).document);
  const [base, document] = [documents[0]!, documents[applied]!];
  // Collects the paragraphs touched between the old and the new position, in either direction.
  // Going back from 4 to 2 takes the slice (2, 4), the third and fourth entries.
  const passed = opsParagraphIds(
    changes.slice(Math.min(before, applied), Math.max(before, applied)).flatMap(({ ops }) => ops),
  );
  // Picks the first touched paragraph in document order. The base is tried second because a
  // deleted paragraph no longer stands in the newer document. If neither has one, the page isn't
  // scrolled.
  const target = [document, base]
    .map((each) => each["paragraph-order"].find((id) => passed.has(id)))
    .find(Boolean);
  const scroll = target
    ? event(":focus/scroll-to", { "paragraph-id": target, "order-path": mainOrder })
    : undefined;
  // The comparison is always with the base, not with the previous entry, so marks add up as one
  // steps. Spreading the log keeps `playing?` as it was, which lets a replay continue.
  return mergeEffects(
    { "dispatch-first": [event(":focus/blur")] },
    showComparison(state, base, document, emptyDiffInfo, (_, next) => showNextDocument(state, next, scroll)),
    { "apply-ops": [setAt(logPath, { ...log, documents, applied })] },
  );
});

handle(":snapshots/step-change", ({ state }, payload) => {
  // The payload may be missing, as when `:snapshots/play-step` sends this event; that means one
  // step forward.
  const { "previous?": isBack, "wrap-snapshot?": wraps } = payload ?? {};
  const { changes, applied = 0 } = state.edit?.["snapshots/nav-changes"] ?? {};
  if (!changes) return;
  // The entry at index i is number i + 1. At position 3, forward takes index 3, the fourth entry,
  // and back takes index 1, the second. At position 1, back gives index -1, finds nothing and
  // falls through to the base.
  const target = changes[isBack ? applied - 2 : applied];
  if (target) return { dispatch: [event(":snapshots/apply-nav-change", { "log-id": target["log-id"] })] };
  // Past either end, a caller that asked to wrap goes on to the neighbouring snapshot instead of
  // stopping.
  if (wraps) return { dispatch: [event(":snapshots/step-snapshot", { "next?": !isBack })] };
  return { dispatch: [event(isBack ? ":snapshots/reset-to-base-snapshot" : ":snapshots/stop-playing")] };
});

const playing = (isOn: boolean) => [setAt([...logPath, ":playing?"], isOn)];

handle(":snapshots/play", ({ state }) => {
  const log = state.edit?.["snapshots/nav-changes"];
  // Starting while already playing is ignored, or a second chain of delayed steps would run beside
  // the first.
  return log?.changes && !log["playing?"]
    ? { "apply-ops": playing(true), dispatch: [event(":snapshots/play-step")] }
    : undefined;
});
handle(
  ":snapshots/stop-playing",
  ({ state }) => state.edit?.["snapshots/nav-changes"] && { "apply-ops": playing(false) },
);
// Steps once and schedules itself again after 500 ms for as long as the mark is set. Past the last
// entry the step clears the mark, so the next scheduled run finds it unset and the chain ends.
handle(":snapshots/play-step", ({ state }) =>
  state.edit?.["snapshots/nav-changes"]?.["playing?"]
    ? {
        dispatch: [
          event(":snapshots/step-change"),
          { event: event(":snapshots/play-step"), "delay-ms": 500 },
        ],
      }
    : undefined,
);

handle(":snapshots/save-change", ({ state, text }, { "log-id": logId }) => {
  const of = topicSnapshot(state.topic);
  if (!of) return;
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  // Nothing is stored at this point: the reader sees a short message while the request goes out on
  // the draft's topic.
  return {
    dispatch: [
      event(":notifications/flash", {
        message: text("snapshots/saving", "Saving..."),
        "disappear-after": 3000,
      }),
    ],
    backend: [[":snapshots/save-change", { "log-id": logId, topic: topicOf(":drafts", of["draft-id"]) }]],
  };
});

// Without a name it would be one autosave among many, so its dialog opens.
handle(":snapshots/change-saved", ({ state }, { "snapshot-record": record, ...of }) => {
  const then = event(":snapshots/open-revision-config", { ...of, intent: ":editing" });
  const saved = { topic: topicOf(":snapshots", of["snapshot-id"], of["draft-id"]), then };
  const stored = storeRecordOps(state, of, record);
  // Whoever has gone back to writing stays there.
  if (topicSnapshot(state.topic)?.["draft-id"] !== of["draft-id"])
    return { "apply-ops": stored, dispatch: [event(":transition/offer", saved)] };
  // The log is removed before moving on, because `enter` asks for the new topic's log when it
  // finds one open for the same draft.
  return {
    "apply-ops": [...stored, { p: [":edit"], unset: logPath[1] }],
    dispatch: [event(":transition", saved)],
  };
});
