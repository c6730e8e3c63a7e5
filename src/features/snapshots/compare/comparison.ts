// Entering a snapshot's topic: the index, then the one or two documents, then the comparison.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { action } from "@client/core/records/mutations";
import { editedScript, editedScriptId } from "@client/core/records/script-records";
import { onTopic, type Topic, topic as topicOf, topicUrlPath } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { carriedEditState } from "@client/core/state/carried-state";
import { setAt } from "@client/core/state/set-at";
import type { EditState, State } from "@client/core/state/state";
import { isSnapshotTopic } from "@client/shell/frame-queries";
import { fetchScript } from "@client/sync/service-messages";
import { windowTitle } from "@features/drafts/set-up";
import { dict, equal, lookup, setOf } from "@model/data";
import { compareDocuments } from "@model/diff/compare";
import type { DiffInfo } from "@model/diff/diff-info";
import { foldSnapshotAnalyses } from "@model/diff/fold";
import { snapshotHunks } from "@model/diff/hunks";
import { withWriters } from "@model/diff/writers";
import type { Document, DraftId } from "@model/document/paragraph";
import { roleAllows } from "@model/sharing/rights";
import { revisionOf, revisionRange, type Snapshot, snapshotsBetween } from "@model/snapshots/snapshots";
import {
  analysedSnapshots,
  draftSnapshots,
  fetchAnalyses,
  fetchIndex,
  fetchSnapshotData,
  productionOf,
  snapshotDocument,
  snapshotIndexOf,
  topicDraftId,
} from "../records";
import { comparisonOps, highlightSetting, showDocument } from "./state";

type OfTopic = { readonly topic: Topic };

declare module "@client/core/records/mutations" {
  interface Mutations {
    /** Makes sure that the newest snapshot is the draft as it is now. */
    ":snapshots/of-head": (of: { readonly "draft-id": DraftId }) => object;
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    /**
     * Events held back until the documents have come; they are dispatched once and then cleared.
     */
    readonly "snapshots/after-load"?: readonly AppEvent[] | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Starts from the index; a comparison that is on the page stays there meanwhile. */
    ":snapshots/load": OfTopic;
    ":snapshots/index-loaded": OfTopic;
    /** One of the things that the comparison waits for has come. */
    ":snapshots/document-loaded": OfTopic;
    ":snapshots/load-failed": OfTopic;
    /** Builds the comparison from what is loaded, as the settings now ask. */
    ":snapshots/set-display": null;
  }
}

/**
 * Builds a fresh edit state for the topic and starts loading. What isn't carried over here, such
 * as the ids and the reverted branch of the last comparison, is dropped.
 */
function enter(state: State, topic: Topic): Effects {
  const draftId = topicDraftId(topic);
  const { edit: before = {} } = state;
  // Moving within one draft keeps its script id, allows a soft reload and reopens the change log
  // if one was open.
  const comesFromDraft = topicDraftId(state.topic) === draftId;
  const showsLog = comesFromDraft &&
    before["snapshots/nav-changes"] && [event(":snapshots/load-nav-changes")];
  // Events already waiting take precedence over reopening the log, so a second change of topic
  // before the first has loaded doesn't lose them. Of the old comparison only the menu settings
  // survive.
  const edit: EditState = {
    ...carriedEditState(state),
    "after-load": undefined,
    sidebar: { ...before.sidebar, tab: before.sidebar?.tab ?? ":drafts" },
    draft: { id: draftId, "script-id": comesFromDraft ? before.draft?.["script-id"] : undefined },
    "readonly?": true,
    loading: ":pending",
    "soft-reload?": !before.transition?.["init?"] && comesFromDraft,
    snapshots: { "changes-menu": before.snapshots?.["changes-menu"] },
    "snapshots/after-load": before["snapshots/after-load"] ?? (showsLog || null),
    "page/window": { "loading?": true, "display-lines": 54 },
  };
  // The jump to the first change is left out for a single snapshot, which has no comparison, and
  // when waiting events will run after loading. The index of the current change starts at -1,
  // before the first one.
  return {
    "set-browser-path": { path: topicUrlPath(topic), topic },
    "reset-ops": [
      setAt([":edit"], edit),
      // The first change may be far from the first page.
      ...(topic[0] === ":snapshots" || edit["snapshots/after-load"]
        ? []
        : [setAt([":edit", ":analysis", ":then"], event(":snapshots/next-hunk", {}))]),
    ],
    dom: [{ id: "page-container", "with-element": (page) => page.scrollTo({ top: 0 }) }],
    dispatch: [
      event(":ui/set-value", { setting: ":snapshots/diff-idx", value: -1 }),
      event(":ui/toggle-off", { flag: ":snapshots/changes-menu-open" }),
      event(":snapshots/load", { topic }),
    ],
  };
}

/**
 * Removes only the document, its analysis and revert mode. The rest of `:edit` stays, and `enter`
 * reads its sidebar, menu and log from there when the next topic is a snapshot's too.
 */
function leave(): Effects {
  return {
    "reset-ops": [
      { p: [], unset: ":document" },
      ...[":analysis", ":revert-mode?"].map((key) => ({ p: [":edit"], unset: key })),
    ],
  };
}

/** Reverting needs the line, and an answer may have been lost with it. So may the news of another role. */
function onConnect(state: State): Effects | undefined {
  const { topic, edit } = state;
  const [draftId, scriptId] = [topicDraftId(topic), editedScriptId(state)];
  // A load that is still pending or has failed isn't disturbed; only a page that is fully shown is
  // refreshed.
  if (!draftId || edit?.loading !== ":done") return undefined;
  const closed = event(":sharing/version-unreachable", { topic: topicOf(":drafts", draftId) });
  // Loading again switches revert mode off and closes the change log. So it is done only for a
  // comparison with the current draft, when no log is open, and when revert mode is either off
  // already or has a change still waiting for its answer.
  const isDue =
    topic?.[0] === ":snapshots/compare-current" &&
    (!edit["revert-mode?"] || edit.snapshots?.branch?.waiting) &&
    !edit["snapshots/nav-changes"];
  return {
    dispatch: [
      ...(scriptId ? [fetchScript(scriptId, event(":drafts/index-collabs"), closed)] : []),
      ...(isDue ? [event(":snapshots/load", { topic })] : []),
    ],
  };
}

// Safe: each is entered with a topic of its own kind.
for (const kind of [":snapshots", ":snapshots/compare", ":snapshots/compare-current", ":revisions"] as const)
  onTopic(kind, {
    transition: (state, topic) => enter(state, topic as Topic),
    exit: leave,
    "on-connect": onConnect,
  });

const failed = (topic: Topic) => event(":snapshots/load-failed", { topic });

// First of the chain that goes on through `:snapshots/index-loaded` and
// `:snapshots/document-loaded` to `:snapshots/set-display`. Each handler compares its topic with
// the current one, so late answers for a page that has been left do nothing.
handle(":snapshots/load", ({ state }, { topic }) => {
  const draftId = topicDraftId(topic);
  if (!draftId || !equal(topic, state.topic)) return;
  // Both ways of loading continue with the same pair of events, so the later steps needn't know
  // which was taken.
  const following = { then: event(":snapshots/index-loaded", { topic }), "on-error": failed(topic) };
  // A comparison with the current draft first has the backend bring the newest snapshot up to
  // date, as that one is shown. The other topics fetch the analyses and, if that fails, fall back
  // to the bare index; only when this fails too is the load given up.
  return {
    "apply-ops": [setAt([":edit", ":loading"], ":pending"), setAt([":edit", ":revert-mode?"], false)],
    dispatch: [
      topic[0] === ":snapshots/compare-current"
        ? event(":mutate", { action: action(":snapshots/of-head", { "draft-id": draftId }), ...following })
        : // Without them a comparison only lacks who wrote what.
          fetchAnalyses(draftId, { ...following, "on-error": fetchIndex(draftId, following) }),
    ],
  };
});

handle(":snapshots/load-failed", ({ state, text }, { topic }) => {
  // Several requests may fail for one page. The first sets `:error`, so the others no longer find
  // `:pending` and the notice appears once.
  if (!equal(topic, state.topic) || state.edit?.loading !== ":pending") return;
  // Trying again forces the transition, because the topic it leads to is the one that is already
  // current.
  const notice = event(":notifications/show", {
    "notification-id": "snapshot-load-error",
    kind: ":error",
    "contact-support?": true,
    message: text(
      "snapshots/load-error",
      "Error loading snapshot. Check your internet connection and try again or contact support.",
    ),
    button: { label: text("try-again", "Try again"), event: event(":transition", { topic, "force?": true }) },
    "other-button": {
      label: text("snapshots/back", "Back to current version"),
      event: event(":snapshots/back-to-draft"),
    },
  });
  return { "apply-ops": [setAt([":edit", ":loading"], ":error")], dispatch: [notice] };
});

/** The one that is shown and the one that it is compared with, which is always the older. */
function comparedPair(
  topic: Topic,
  all: readonly Snapshot[],
): readonly [shown: Snapshot, base?: Snapshot] | undefined {
  // An id that isn't in the index gives no pair, which the caller treats as a failed load.
  const named = all.find(({ id }) => id === topic[1]);
  if (!named) return undefined;
  // The list runs from newest to oldest, so its first entry is the current draft that
  // `:snapshots/of-head` has just secured.
  if (topic[0] === ":snapshots/compare-current") return [all[0]!, named];
  // The base is the last entry of the revision's range. If the range is empty there is no base,
  // and the snapshot is shown without marks.
  if (topic[0] === ":revisions") return [named, revisionRange(all, named.id).at(-1)];
  if (topic[0] !== ":snapshots/compare") return [named];
  const other = all.find(({ id }) => id === topic[3]);
  // The order in the address doesn't matter: with change ids 12 and 40, the snapshot with 40 is
  // shown and the one with 12 is the base, whichever was named first.
  return other && (other["change-id"] > named["change-id"] ? [other, named] : [named, other]);
}

/**
 * Without a base there is nothing to span, so the range is empty rather than reaching back to the
 * first snapshot.
 */
const rangeOf = (all: readonly Snapshot[], shownId: string | undefined, baseId: string | undefined) =>
  baseId ? snapshotsBetween(all, shownId, baseId) : [];

const hasColor = (snapshot: Snapshot): boolean => Boolean(snapshot["revision-color"]);

// Settles which snapshots are compared, stores their ids for the later steps and fetches whatever
// isn't in the state yet.
handle(":snapshots/index-loaded", ({ state }, { topic }) => {
  const draftId = topicDraftId(topic);
  if (!draftId || !equal(topic, state.topic)) return;
  const scriptId = snapshotIndexOf(state, draftId)?.["script-id"];
  const all = draftSnapshots(state, draftId);
  const pair = comparedPair(topic, all);
  if (!pair || !scriptId) return { dispatch: [failed(topic)] };
  const [then, onError] = [event(":snapshots/document-loaded", { topic }), failed(topic)];
  // Skips an absent base and documents that are already loaded. The same id can be left twice,
  // when the newest snapshot is compared with itself, so the list goes through a Set before
  // fetching.
  const missing = pair.flatMap((snapshot) =>
    snapshot && !snapshotDocument(state, snapshot.id) ? [snapshot.id] : [],
  );
  const fetching = { then, "on-error": onError, "force?": true, "no-cache?": true };
  // Each fetch ends in the same event. When the records are already there that event is dispatched
  // directly, so a page with nothing to fetch still moves on.
  return {
    "apply-ops": [
      setAt([":edit", ":draft", ":script-id"], scriptId),
      ...comparisonOps({
        "snapshot-id": pair[0].id,
        "base-snapshot-id": pair[1]?.id,
        "range-has-revision-colors?": rangeOf(all, pair[0].id, pair[1]?.id).some(hasColor),
        branch: null,
      }),
    ],
    dispatch: [
      ...[...new Set(missing)].map((id) =>
        fetchSnapshotData({ "snapshot-id": id, "draft-id": draftId }, fetching),
      ),
      hasRecords(state, draftId, scriptId) ? then : fetchScript(scriptId, then, onError),
    ],
  };
});

/**
 * Both the draft's info and its script have to be loaded, since the title, the project id and the
 * draft fields are taken from them.
 */
const hasRecords = (state: State, draftId: DraftId, scriptId: string | undefined): boolean =>
  Boolean(lookup(state["draft-infos"], draftId)?.id && lookup(state.scripts, scriptId ?? "")?.id);

// Runs after each arrival and does nothing until the last one. It then sets `:done`, so any
// further arrival fails the check for `:pending` and the page is set up only once.
handle(":snapshots/document-loaded", ({ state, text }, { topic }) => {
  const { draft, loading, snapshots: comparison } = state.edit ?? {};
  if (!equal(topic, state.topic) || loading !== ":pending" || !draft?.id) return;
  const { "snapshot-id": shownId, "base-snapshot-id": baseId } = comparison ?? {};
  // A base is waited for only if the comparison has one.
  const isThere = snapshotDocument(state, shownId) && (!baseId || snapshotDocument(state, baseId));
  if (!isThere || !hasRecords(state, draft.id, draft["script-id"])) return;
  const script = editedScript(state);
  // `:snapshots/set-display` has to run after these ops, as it returns early unless loading is
  // `:done`. The waiting events are read from the state as it was before the ops clear them.
  return {
    "set-title": windowTitle(script, text),
    "apply-ops": [
      // The draft's own base has nothing to do with what is compared here.
      setAt([":edit", ":draft"], { ...lookup(state["draft-infos"], draft.id), "tracking-base-id": null }),
      setAt([":edit", ":project-id"], script?.["project-id"] ?? null),
      setAt([":edit", ":loading"], ":done"),
      setAt([":edit", ":snapshots/after-load"], null),
    ],
    "dispatch-after": [event(":drafts/index-collabs"), event(":snapshots/set-display")],
    dispatch: [
      event(":document/index"),
      event(":comments/reload-for-draft"),
      // The season's cards, which its beats may name.
      event(":outline/refresh-bible"),
      ...(state.edit?.["snapshots/after-load"] ?? []),
    ],
  };
});

/** A schedule leads to one scene of the version that it shoots, with its breakdown. */
function addressedScene({ "url-target": target }: State): Effects | undefined {
  const id = target?.["nav-focus-id"];
  if (!id) return undefined;
  // The target is used up here. If it stayed, each later change of the display settings would lead
  // the reader back to that scene.
  return {
    "apply-ops": [{ p: [], unset: ":url-target" }],
    dispatch: [
      event(":nav-outline/restore-mask", { "item-id": id }),
      event(":production/resume-mode", { named: target.mode }),
    ],
  };
}

/**
 * Puts the page into its error state and sends both ids with the notice, so that the failing pair
 * can be identified.
 */
function diffFailure(state: State): Effects {
  const { "snapshot-id": id, "base-snapshot-id": baseId } = state.edit?.snapshots ?? {};
  const report = {
    "error-msg": "snapshots--diff-error",
    topic: state.topic,
    "snapshot-id": id,
    "base-snapshot-id": baseId,
  };
  return {
    "apply-ops": [setAt([":edit", ":loading"], ":error")],
    dispatch: [
      event(":notifications/show", {
        kind: ":error",
        "contact-support?": true,
        message: "Could not load history",
        "text-key": "snapshots/no-history",
        report,
      }),
    ],
  };
}

/**
 * Takes the analysed snapshots between the two compared ones, unlike the colour check on loading,
 * which uses the plain index.
 */
function shownRange(state: State): readonly Snapshot[] {
  const { "snapshot-id": shownId, "base-snapshot-id": baseId } = state.edit?.snapshots ?? {};
  return rangeOf(analysedSnapshots(state, state.edit?.draft?.id ?? ""), shownId, baseId);
}

/** Puts two versions on the page as one. Colours by writer or revision leave no room for deletions. */
export function showComparison(
  state: State,
  base: Document,
  newer: Document,
  known: DiffInfo | undefined,
  show = showDocument,
): Effects {
  // Null stands for marking by type. It keeps deletions and omitted text visible and is stored as
  // `:by-type`; `:by-writer` hides both and is stored as itself.
  const highlight = highlightSetting(state);
  const display = { "hide-del?": Boolean(highlight), "hide-omitted?": Boolean(highlight) };
  const compared = compareDocuments(base, newer, known ?? null, display);
  if (compared === ":error") return diffFailure(state);
  const hunks = snapshotHunks(compared.document, compared.info);
  // Only this mode needs the analysed range, which tells who wrote what; the others use the
  // compared document as it is.
  const document =
    highlight === ":by-writer" ? withWriters(compared.document, shownRange(state)) : compared.document;
  // The way of showing can be replaced by the caller, which the change log uses to scroll to the
  // changed paragraph. An open confirmation is dropped, because the hunks it belonged to have been
  // rebuilt.
  return mergeEffects(show(state, document), {
    "apply-ops": comparisonOps({ ...hunks, "marks-mode": highlight ?? ":by-type", "confirming-id": null }),
  });
}

/**
 * Empties the hunks and the marking mode too, or those of an earlier comparison would remain
 * beside an unmarked document.
 */
export const showPlain = (state: State, document: Document): Effects =>
  mergeEffects(showDocument(state, document), {
    "apply-ops": comparisonOps({ hunks: [], "hunk-by-first-pid": dict(), "marks-mode": undefined }),
  });

/**
 * Reverting needs all five: a comparison with the current draft, a role that allows it, a draft
 * that isn't merged, marks by type and a live connection. A highlight by writer or revision rules
 * it out, since deletions are then hidden.
 */
const mayRevert = (state: State): boolean =>
  state.topic?.[0] === ":snapshots/compare-current" &&
  roleAllows(state.edit?.["my-role"], ":revert-mode/reset") &&
  !state.edit?.draft?.["merged-at"] &&
  !highlightSetting(state) &&
  isChannelConnected(state);

// Works only on what is already in the state, so it can run again whenever a setting changes,
// without fetching.
handle(":snapshots/set-display", ({ state }) => {
  const {
    "snapshot-id": shownId,
    "base-snapshot-id": baseId,
    branch: reverted,
  } = state.edit?.snapshots ?? {};
  const all = draftSnapshots(state, state.edit?.draft?.id ?? "");
  const record = all.find(({ id }) => id === shownId);
  const [document, base] = [snapshotDocument(state, shownId), snapshotDocument(state, baseId)];
  // Returns early while loading or after a failure, and when the shown snapshot has no index
  // record or no document.
  if (!isSnapshotTopic(state.topic) || state.edit?.loading !== ":done" || !record || !document) return;
  const { color, label } = revisionOf(productionOf(state), all, record);
  const range = shownRange(state);
  // Joins the stored analyses of the range into one, which the comparison takes as what is already
  // known.
  const known = foldSnapshotAnalyses(range);
  // A branch left by reverting is kept, so that changing the display doesn't undo it on the page.
  // Otherwise the branch starts as the shown snapshot, with that snapshot's change id.
  const branch = reverted ?? { document, "change-id": record["change-id"] };
  // White pages are the text that revisions begin from.
  const isMarked =
    base &&
    (!record["revision-color"] || color !== "white" || state.topic?.[0] === ":snapshots/compare-current");
  // Marked pages show the branch, which may hold reverts, while plain ones show the snapshot
  // itself. A snapshot with a revision colour whose revision is white is therefore plain under
  // `:revisions` but marked under `:snapshots/compare-current`. Building the display also closes
  // the change log, whose document is no longer the one on the page.
  return mergeEffects(
    isMarked ? showComparison(state, base, branch.document, known) : showPlain(state, document),
    {
      "apply-ops": [
        ...comparisonOps({
          known,
          branch,
          "snapshots-in-range": setOf(range.map(({ id }) => id)),
        }),
        setAt([":edit", ":revision-color"], color),
        setAt([":edit", ":revision-label"], label),
        setAt([":edit", ":revert-mode?"], mayRevert(state)),
        { p: [":edit"], unset: ":snapshots/nav-changes" },
      ],
      dispatch: [event(":snapshots/load-changes-menu")],
    },
    addressedScene(state),
  );
});
