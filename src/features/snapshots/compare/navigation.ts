// Moving between snapshots and through their changes.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { isChannelConnected, uiSetting } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { isSeen } from "@client/ui/seen";
import { equal, type Keyword } from "@model/data";
import { type DraftId, mainOrder } from "@model/document/paragraph";
import { isNamed, namedSnapshots, previousSnapshot } from "@model/snapshots/snapshots";
import { draftSnapshots, type OfSnapshot, snapshotRecord, topicDraftId, topicSnapshot } from "../records";
import { unsentWorkNotice } from "../taking/taking";
import { notConnected } from "../texts";
import { flashHunk, steppedIndex } from "../tracking/tracking";
import { type ChangesMenu, comparisonOps, highlightSetting } from "./state";

type InWindow = { readonly "new-window?"?: boolean };

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens a snapshot the way the changes menu says. */
    ":snapshots/open-version": OfSnapshot & InWindow;
    ":snapshots/compare-with-current": InWindow & {
      readonly "base-snapshot-id": string;
      readonly "draft-id": DraftId;
    };
    ":snapshots/back-to-draft": InWindow;
    /** To the next newer snapshot of the sidebar's list, or the next older one. */
    ":snapshots/step-version": { readonly "previous?"?: boolean };
    /** The same among its like, named or all, with the change log. */
    ":snapshots/step-snapshot": { readonly "next?"?: boolean };
    ":snapshots/next-hunk": { readonly "prev?"?: boolean };
    ":snapshots/load-changes-menu": null;
    ":snapshots/set-changes-menu-option": {
      readonly option: `:${keyof ChangesMenu}`;
      readonly value: Keyword | null;
    };
    ":snapshots/apply-changes-menu": null;
    ":snapshots/enable-revert-mode": null;
    /** Shows what a reset to this snapshot takes back, and asks. */
    ":snapshots/prepare-reset": OfSnapshot;
    ":snapshots/enter-reset": OfSnapshot;
  }
}

export const CHANGES_MENU = ":snapshots/changes-menu-open";

/**
 * Chooses the page for a snapshot. The key in the menu's copy wins, and the account setting stands
 * in when that copy has none. With ":this-version", snapshot s of draft d and the next older
 * snapshot r, the topic is compare, s, d, r. Where the wanted comparison can't be made, the plain
 * snapshot is shown.
 */
function versionTopic(state: State, of: OfSnapshot): Topic {
  const { "snapshot-id": id, "draft-id": draftId } = of;
  const menu = state.edit?.snapshots?.["changes-menu"];
  const key = menu?.["snapshots/changes-menu-key"] ?? accountSetting(state, [":snapshots/changes-from"]);
  if (key === ":since-version") return topicOf(":snapshots/compare-current", id, draftId);
  // A snapshot without a revision colour drops through and is compared with the one before it, as
  // for ":this-version".
  if (key === ":this-revision" && snapshotRecord(state, of)?.["revision-color"])
    return topicOf(":revisions", id, draftId);
  const previous = previousSnapshot(draftSnapshots(state, draftId), id);
  if (previous && (key === ":this-version" || key === ":this-revision"))
    return topicOf(":snapshots/compare", id, draftId, previous.id);
  return topicOf(":snapshots", id, draftId);
}

const comparingWithCurrent = (
  { "snapshot-id": id, "draft-id": draftId }: OfSnapshot,
  where: InWindow = {},
): AppEvent =>
  event(":snapshots/compare-with-current", { "base-snapshot-id": id, "draft-id": draftId, ...where });

// Only the comparison with the current draft takes a detour over its own event, because it has to
// check the connection and unsent work first. The other pages are entered directly.
handle(":snapshots/open-version", ({ state }, { "new-window?": isNew, ...of }) => {
  const [topic, where] = [versionTopic(state, of), { "new-window?": isNew }];
  return {
    dispatch: [
      topic[0] === ":snapshots/compare-current"
        ? comparingWithCurrent(of, where)
        : event(":transition", { topic, ...where }),
    ],
  };
});

// "Current" includes the word that was typed a moment ago.
handle(
  ":snapshots/compare-with-current",
  ({ state }, { "base-snapshot-id": id, "draft-id": draftId, "new-window?": isNew }) => {
    if (!isChannelConnected(state)) return { dispatch: [notConnected] };
    const then = event(":transition", {
      topic: topicOf(":snapshots/compare-current", id, draftId),
      "new-window?": isNew,
    });
    // Within this window the move is handed over as `then`, to follow once everything is sent. A
    // new window gets its transition at once.
    return {
      dispatch: [isNew ? then : event(":when-all-sent", { then, "on-stored-work": unsentWorkNotice })],
    };
  },
);

handle(":snapshots/back-to-draft", ({ state }, payload) => {
  const { "new-window?": isNew } = payload ?? {};
  const id = topicDraftId(state.topic);
  return id
    ? { dispatch: [event(":transition", { topic: topicOf(":drafts", id), "new-window?": isNew })] }
    : undefined;
});

/**
 * Steps by change id and not by position, so the open snapshot needn't be in the list itself. Both
 * searches rely on the newest-first order: with ids 90, 70, 50, 30 and 50 open, the last one above
 * 50 is 70 and the first one below is 30. At either end there is no target and the result is
 * undefined.
 */
function toNeighbour(state: State, isNewer: boolean, isAmongAll: boolean): Effects | undefined {
  const of = topicSnapshot(state.topic);
  const open = of && snapshotRecord(state, of);
  if (!of || !open) return undefined;
  const all = draftSnapshots(state, of["draft-id"]);
  const list = isAmongAll ? all : namedSnapshots(all);
  const target = isNewer
    ? list.findLast((each) => each["change-id"] > open["change-id"])
    : list.find((each) => each["change-id"] < open["change-id"]);
  // Going through the open event keeps the chosen kind of comparison from one snapshot to the
  // next.
  return target && { dispatch: [event(":snapshots/open-version", { ...of, "snapshot-id": target.id })] };
}

// The history tab walks through all snapshots, any other tab through the named ones. Without a
// payload the step goes to the newer side, while ":snapshots/step-snapshot" then goes to the
// older.
handle(":snapshots/step-version", ({ state }, step) =>
  toNeighbour(state, !step?.["previous?"], uiSetting(state, ":drafts-sidebar/tab") === ":history"),
);

handle(":snapshots/step-snapshot", ({ state }, payload) => {
  const { "next?": isNewer = false } = payload ?? {};
  const of = topicSnapshot(state.topic);
  // A named snapshot steps among the named ones, an unnamed one among all.
  const step = of && toNeighbour(state, isNewer, !isNamed(snapshotRecord(state, of)));
  // The follow-up is stored only together with a real step. Without a neighbour nothing is
  // written, so no follow-up stays behind for some later load.
  return (
    step && {
      ...step,
      "apply-ops": [setAt([":edit", ":snapshots/after-load"], [event(":snapshots/load-nav-changes")])],
    }
  );
});

// Keeps the position in two forms: the index, from which the next step counts, and the hunk's
// first paragraph id, by which the margin button knows that it is the active one. Both have to be
// set together.
handle(":snapshots/next-hunk", ({ state }, payload) => {
  const { "prev?": isBack } = payload ?? {};
  const hunks = state.edit?.snapshots?.hunks ?? [];
  const index = steppedIndex(uiSetting(state, ":snapshots/diff-idx"), hunks.length, isBack);
  const hunk = hunks[index];
  // With no hunks there is nothing at any index, so neither position nor scroll changes.
  if (!hunk) return;
  return {
    "apply-ops": comparisonOps({ "current-hunk-id": hunk["first-paragraph-id"] }),
    dispatch: [
      event(":revert-mode/confirm-revert", { "close?": true }),
      event(":focus/scroll-to", { "paragraph-id": hunk["first-paragraph-id"], "order-path": mainOrder }),
      flashHunk(hunk),
      event(":ui/set-value", { setting: ":snapshots/diff-idx", value: index }),
    ],
  };
});

/**
 * The way back from versionTopic: from the kind of page to the menu key that leads there. The
 * plain ":snapshots" page has no entry and becomes ":none" in appliedMenu.
 */
const menuKeys: { readonly [kind: string]: Keyword } = {
  ":revisions": ":this-revision",
  ":snapshots/compare-current": ":since-version",
  ":snapshots/compare": ":this-version",
};

/**
 * What the menu would say if it described the page as it is now. The key comes from the topic and
 * not from the stored setting, since a page can differ from it: an oldest snapshot opened with
 * ":this-version" is shown plainly and reads ":none".
 */
const appliedMenu = (state: State) => ({
  "snapshots/changes-menu-key": menuKeys[state.topic?.[0] ?? ""] ?? ":none",
  "highlight-changes": highlightSetting(state) ?? null,
});

handle(":snapshots/load-changes-menu", ({ state }) => ({
  "apply-ops": comparisonOps({ "changes-menu": appliedMenu(state) }),
}));

// Changes the menu's copy alone; the stored settings wait for the apply event. As versionTopic
// reads this copy too, a snapshot opened in between follows the new key already.
handle(":snapshots/set-changes-menu-option", (_, { option, value }) => ({
  "apply-ops": [setAt([":edit", ":snapshots", ":changes-menu", option], value)],
}));

const setHighlight = (v: Keyword | null | undefined) =>
  event(":settings/set", { p: [":snapshots/highlight-changes"], v });

// Compares the menu's copy with appliedMenu and stores both settings only if something differs.
handle(":snapshots/apply-changes-menu", ({ state }) => {
  const of = topicSnapshot(state.topic);
  const [menu, applied] = [state.edit?.snapshots?.["changes-menu"], appliedMenu(state)];
  const close = event(":ui/toggle-off", { flag: CHANGES_MENU });
  if (!of || !menu || equal(menu, applied)) return { dispatch: [close] };
  const key = menu["snapshots/changes-menu-key"];
  // Another key can still lead to the same page. On the oldest snapshot, going from ":none" to
  // ":this-version" finds nothing to compare with, so versionTopic returns the topic shown and a
  // new display is enough.
  const stays = key === applied["snapshots/changes-menu-key"] || equal(versionTopic(state, of), state.topic);
  // The settings stand ahead of the last event, because highlightSetting reads the stored
  // colouring and not the menu's copy.
  return {
    dispatch: [
      close,
      setHighlight(menu["highlight-changes"]),
      event(":settings/set", { p: [":snapshots/changes-from"], v: key }),
      stays ? event(":snapshots/set-display") : event(":snapshots/open-version", of),
    ],
  };
});

// Asks at once when revert mode is already on for this very snapshot. Otherwise the draft's unsent
// work goes out first, and ":snapshots/enter-reset" opens the comparison and asks there.
handle(":snapshots/prepare-reset", ({ state }, of) => {
  const ask = event(":revert-mode/?revert-all!");
  const isThere = state.edit?.["revert-mode?"] && equal(topicSnapshot(state.topic), of);
  if (isThere) return { dispatch: [ask] };
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  const then = event(":snapshots/enter-reset", of);
  return { dispatch: [event(":when-all-sent", { then, "on-stored-work": unsentWorkNotice })] };
});

// The question is left in the state for after the load, since the comparison it is about isn't on
// the page yet.
handle(":snapshots/enter-reset", (_, { "snapshot-id": id, "draft-id": draftId }) => ({
  "apply-ops": [setAt([":edit", ":snapshots/after-load"], [event(":revert-mode/?revert-all!")])],
  dispatch: [
    // Changes can be taken back only while they are shown by type.
    setHighlight(null),
    event(":transition", { topic: topicOf(":snapshots/compare-current", id, draftId), "force?": true }),
  ],
}));

const REVERT_PROMPT = ":snapshots/revert-mode-prompt";

// Runs twice for a first-time user: the first pass opens the explanation, whose `then` sends this
// same event again. The second pass goes on only if isSeen by then knows the prompt under
// REVERT_PROMPT, so both places must use that id.
handle(":snapshots/enable-revert-mode", ({ state, text }) => {
  const of = topicSnapshot(state.topic);
  if (!of) return;
  if (isSeen(state, REVERT_PROMPT)) {
    const isThere = state.topic?.[0] === ":snapshots/compare-current";
    return {
      dispatch: [setHighlight(null), isThere ? event(":snapshots/set-display") : comparingWithCurrent(of)],
    };
  }
  const prompt = event(":ui.prompt/open-once", {
    id: REVERT_PROMPT,
    message: text("snapshots/revert-mode", "Revert Mode"),
    info: text(
      "snapshots/revert-mode-info",
      "Revert mode will highlight changes (including deletions) since this version. You will be able to undo changes in the current branch with one click.",
    ),
    then: event(":snapshots/enable-revert-mode"),
  });
  return { dispatch: [prompt] };
});
