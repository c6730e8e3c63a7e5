// Starting and stopping the marking of changes, and stepping through them.

import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { action } from "@client/core/records/mutations";
import {
  isChannelConnected,
  isNarrowWindow,
  isTrackingChanges,
  openDraftId,
  uiSetting,
} from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import type { ChangeMarkMode } from "@client/page/queries";
import { isSeen } from "@client/ui/seen";
import { type Keyword, lookup } from "@model/data";
import type { Hunk } from "@model/diff/hunks";
import { type DraftId, orderParagraphs } from "@model/document/paragraph";
import type { DocumentOperation } from "@model/operations/types";
import { currentRevision, isNamed } from "@model/snapshots/snapshots";
import {
  draftSnapshots,
  fetchIndex,
  fetchSnapshotData,
  productionOf,
  snapshotDocument,
  snapshotRecord,
} from "../records";
import { NAME_FIELD_ID } from "../taking/revision-config";
import { unsentWorkNotice } from "../taking/taking";
import { notConnected, trackingStartDescription } from "../texts";
import { displaySetting, type KnownChanges } from "./marks";

/** With neither a snapshot nor `from-fork?`, changes are no longer marked. */
type BaseChoice = {
  readonly "draft-id": DraftId;
  readonly "snapshot-id"?: string;
  readonly "from-fork?"?: boolean;
};
type NewBase = { readonly "tracking-base-id"?: string | null };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":drafts/set-tracking-base": (choice: BaseChoice) => NewBase;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":drafts/diff-info": (id: DraftId) => KnownChanges | undefined;
    ":drafts/hunks": () => readonly Hunk[] | undefined;
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "when-tracking"?: readonly AppEvent[] | null;
    /** Of the revision that is being written, or of the one that is shown. */
    readonly "revision-color"?: string | null;
    readonly "revision-label"?: string | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Fetches the snapshots of a draft that has opened, and marks its changes. */
    ":snapshots/draft-loaded": null;
    ":drafts/index-revision": null;
    ":drafts/load-marks": null;
    ":drafts/base-failed": { readonly "base-id": string };
    ":drafts/marks-shown": null;
    ":drafts/start-tracking": {
      readonly "from-fork?"?: boolean;
      readonly "describe-snapshot?"?: boolean;
      readonly description?: string;
      readonly "revision-color"?: string;
    };
    /** A snapshot whose dialog offers a colour at once. */
    ":drafts/start-revision-tracking": null;
    ":drafts/offer-revision": { readonly "snapshot-id"?: string; readonly "draft-id"?: DraftId };
    ":drafts/set-tracking-base": BaseChoice & { readonly "describe-snapshot?"?: boolean };
    ":drafts/send-tracking-base": BaseChoice;
    ":drafts/tracking-base-changed": NewBase & { readonly "draft-id": DraftId };
    /** The service says which snapshot the open draft's changes are marked against. */
    ":backend/new-tracking-base-id": NewBase;
    /** Runs the events as soon as changes are marked. */
    ":revisions/when-tracking": { readonly events: readonly AppEvent[] };
    /** Takes the caret to the next revised section. */
    ":drafts/step-hunk": { readonly "prev?"?: boolean };
    ":change-marks/set-mode": { readonly mode: ChangeMarkMode };
    /** Hides the marks for oneself, or shows them as they were. */
    ":change-marks/toggle": null;
    ":change-marks/toggle-stars": null;
    ":change-marks/toggle-deletions": null;
  }
}

const diffInfoRequest = (id: DraftId) => ({
  remote: question(":drafts/diff-info", id),
  path: [":diff-infos", id],
  "max-age": 0,
});

query(":drafts/diff-info", diffInfoRequest);
query(":drafts/hunks", () => [":edit", ":diff", ":hunks"]);

const rediff = event(":drafts/rediff");

handle(":snapshots/draft-loaded", ({ state }) => {
  const id = openDraftId(state);
  if (!id) return;
  const marks = isTrackingChanges(state) ? [event(":drafts/load-marks")] : [];
  return {
    dispatch: [fetchIndex(id, { "force?": false, "max-age": 0 }), event(":drafts/index-revision"), ...marks],
  };
});

handle(":drafts/index-revision", ({ state }) => {
  const id = openDraftId(state);
  if (!id || !state.edit?.["opened?"]) return;
  const { color, label } = currentRevision(productionOf(state), draftSnapshots(state, id));
  if (state.edit["revision-color"] === color && state.edit.draft?.["next-label"] === label) return;
  return {
    "apply-ops": [
      setAt([":edit", ":revision-color"], color),
      setAt([":edit", ":revision-label"], label),
      setAt([":edit", ":draft", ":next-color"], color),
      setAt([":edit", ":draft", ":next-label"], label),
    ],
  };
});
afterChangesOf([[":snapshots"], [":scripts"]], event(":drafts/index-revision"));

handle(":drafts/load-marks", ({ state }) => {
  const id = openDraftId(state);
  const baseId = state.edit?.draft?.["tracking-base-id"];
  if (!id || !baseId) return { dispatch: [rediff] };
  const following = { then: rediff, "on-error": event(":drafts/base-failed", { "base-id": baseId }) };
  // Also for a base that the window has: only a fetch of its own keeps it for a day without a line.
  const base = fetchSnapshotData({ "snapshot-id": baseId, "draft-id": id }, following);
  const colors = event(":remote/fetch", {
    ...diffInfoRequest(id),
    "force?": isChannelConnected(state),
    then: rediff,
  });
  return { dispatch: [event(":drafts/set-collabs-style"), base, colors] };
});

handle(":drafts/base-failed", ({ state, text }, { "base-id": id }) => {
  if (state.edit?.draft?.["tracking-base-id"] !== id) return;
  if (snapshotDocument(state, id)) return { dispatch: [rediff] };
  const notice = event(":notifications/show", {
    "notification-id": "no-change-marks",
    kind: ":warn",
    title: text("tracking/no-marks", "Could not highlight changes"),
    message: text("tracking/reload-script", "Reload script to display revisions"),
    button: { label: text("reload", "Reload"), event: event(":drafts/load-marks") },
    "report?": true,
  });
  return {
    "apply-ops": [setAt([":edit", ":diff", ":no-base-rev?"], true)],
    dispatch: [rediff, ...(isChannelConnected(state) ? [notice] : [])],
  };
});

const TIP = ":tips/change-tracking";
const SETTING_UP = "setting-up-change-marks";

handle(":drafts/marks-shown", ({ state, text }) => {
  const tip = event(":notifications/show", {
    kind: ":info",
    title: text("tracking/active", "Change tracking active"),
    message: text(
      "tracking/active-info",
      'New text will appear with color. You can disable these change-marks with the "Changes" switch above the page.',
    ),
    "disappear-after": 12_000,
  });
  // A narrow window has no such switch.
  const isDue = !isSeen(state, TIP) && !isNarrowWindow(state);
  return {
    "apply-ops": [setAt([":edit", ":when-tracking"], null)],
    "dispatch-after": isDue ? [event(":ui/mark-seen", { item: TIP }), tip] : [],
    dispatch: [
      event(":ui/set-value", { setting: ":hunk-index", value: -1 }),
      ...(state.edit?.["when-tracking"] ?? []),
    ],
  };
});

handle(":revisions/when-tracking", ({ state }, { events }) =>
  state.edit?.diff?.info
    ? { dispatch: events }
    : { "apply-ops": [setAt([":edit", ":when-tracking"], events)] },
);

handle(
  ":drafts/tracking-base-changed",
  ({ state }, { "draft-id": id, "tracking-base-id": baseId = null }) => {
    const known = lookup(state["draft-infos"], id)?.id
      ? [setAt([":draft-infos", id, ":tracking-base-id"], baseId)]
      : [];
    if (openDraftId(state) !== id || !state.edit?.["opened?"]) return { "apply-ops": known };
    if (!baseId && !isTrackingChanges(state)) return { "apply-ops": known };
    return {
      "apply-ops": [...known, setAt([":edit", ":draft", ":tracking-base-id"], baseId)],
      // Marks against another base must not outlive it even for one event.
      "dispatch-after": baseId === state.edit.draft?.["tracking-base-id"] ? [] : [rediff],
      dispatch: baseId ? [event(":drafts/load-marks")] : [],
    };
  },
);

handle(":backend/new-tracking-base-id", ({ state }, base) => {
  const id = openDraftId(state);
  return id
    ? { "dispatch-after": [event(":drafts/tracking-base-changed", { ...base, "draft-id": id })] }
    : undefined;
});

/** Who has hidden earlier marks starts these to see them. */
const showingMarks = (state: State): readonly AppEvent[] =>
  !isTrackingChanges(state) && displaySetting(state, ":changemark-mode") === ":hide"
    ? [event(":change-marks/toggle")]
    : [];

handle(":drafts/start-tracking", ({ state, text }, payload) => {
  const { "from-fork?": fromFork, ...request } = payload ?? {};
  const id = openDraftId(state);
  if (!id) return;
  if (fromFork && !state.edit?.draft?.master)
    return { dispatch: [event(":drafts/set-tracking-base", { "draft-id": id, "from-fork?": true })] };
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  const notice = {
    "notification-id": SETTING_UP,
    "working?": true,
    "disappear-after": 20_000,
    message: text("tracking/setting-up", "Setting up change marks"),
  };
  const then = event(":notifications/dismiss", { "notification-id": SETTING_UP, "force?": true });
  return {
    dispatch: [
      ...showingMarks(state),
      event(":notifications/flash", notice),
      event(":snapshots/prepare-adding", { ...request, "tracking-base?": true, then }),
    ],
  };
});

handle(":drafts/start-revision-tracking", () => ({
  dispatch: [
    event(":snapshots/prepare-adding", {
      then: event(":drafts/offer-revision", {}),
      "opens-field": NAME_FIELD_ID,
    }),
  ],
}));

handle(":drafts/offer-revision", (_, { "snapshot-id": id, "draft-id": draftId }) => {
  if (!id || !draftId) return;
  return {
    "dispatch-first": [event(":snapshots/open-revision-config", { "snapshot-id": id, "draft-id": draftId })],
    "apply-ops": [setAt([":edit", ":revision-config", ":colored-revision?"], true)],
  };
});

/** Text that was marked as revised by hand belongs to the base that goes. */
const unforcingOps = (state: State): readonly DocumentOperation[] =>
  orderParagraphs(state).flatMap(({ id, content }): DocumentOperation[] => {
    const forced = (content?.ms ?? []).filter(({ marks }) => marks.forcemark);
    const change = forced.map(({ start, end }) => ({ p: start, l: end - start, m: { forcemark: null } }));
    return change.length > 0 ? [[":change-content", { "paragraph-id": id, change }]] : [];
  });

const baseError = errorNotice("Error setting tracking base", "tracking/base-error");

function offline({ state, text }: HandlerContext, isTurningOff: boolean): Effects {
  if (!isTurningOff || !isTrackingChanges(state)) return { dispatch: [notConnected] };
  const message = text(
    "tracking/still-on",
    "We could not turn off change tracking because you appear to be offline. We have disabled change marks in the editor.",
  );
  return {
    dispatch: [
      event(":notifications/show", { kind: ":warn", message }),
      event(":change-marks/set-mode", { mode: ":hide" }),
    ],
  };
}

handle(":drafts/set-tracking-base", (context, { "describe-snapshot?": describes, ...choice }) => {
  const { state, now } = context;
  const { "snapshot-id": id, "draft-id": draftId } = choice;
  if (!isChannelConnected(state)) return offline(context, !id && !choice["from-fork?"]);
  const send = event(":drafts/send-tracking-base", choice);
  const of = id ? { "snapshot-id": id, "draft-id": draftId } : undefined;
  const naming = describes &&
    of &&
    !isNamed(snapshotRecord(state, of)) && { ...of, description: trackingStartDescription(now) };
  const then = naming
    ? event(":mutate", {
        action: action(":snapshots/update-info", naming),
        then: send,
        "on-error": baseError,
      })
    : send;
  const isOpen = openDraftId(state) === draftId;
  const ops = isOpen ? unforcingOps(state) : [];
  const shown = isOpen && (id || choice["from-fork?"]) ? showingMarks(state) : [];
  return mergeEffects(ops.length > 0 ? { "document-ops": ops } : undefined, {
    dispatch: [...shown, event(":when-all-sent", { then, "on-stored-work": unsentWorkNotice })],
  });
});

handle(
  ":drafts/send-tracking-base",
  ({ text }, { "draft-id": draftId, "snapshot-id": id, "from-fork?": fromFork }) => ({
    mutate: [
      {
        action: action(":drafts/set-tracking-base", {
          "draft-id": draftId,
          "snapshot-id": id,
          "from-fork?": fromFork,
        }),
        "working-notice":
          id || fromFork
            ? text("tracking/setting-up", "Setting up change marks")
            : text("tracking/turning-off", "Turning off change marks"),
        then: event(":drafts/tracking-base-changed", { "draft-id": draftId }),
        "on-error": baseError,
      },
    ],
  }),
);

/** From before the first, "previous" is the last but one. A half stands between two. */
export function steppedIndex(index: unknown, count: number, isBack: boolean | undefined): number {
  const from = typeof index === "number" ? index : -1;
  const next = isBack ? Math.ceil(from) - 1 : Math.floor(from) + 1;
  return ((next % count) + count) % count;
}

export const flashHunk = (hunk: Hunk): AppEvent =>
  event(":paragraphs/flash-class", {
    "delay-ms": 1000,
    class: ["bg-gray-10"],
    "paragraph-ids": hunk["paragraph-ids"],
  });

handle(":drafts/step-hunk", ({ state }, step = {}) => {
  if (state.edit?.diff?.["stale?"] && snapshotDocument(state, state.edit.draft?.["tracking-base-id"]))
    return { "dispatch-after": [event(":drafts/reload-hunks"), event(":drafts/step-hunk", step)] };
  const hunks = state.edit?.diff?.hunks ?? [];
  const index = steppedIndex(uiSetting(state, ":hunk-index"), hunks.length, step["prev?"]);
  const hunk = hunks[index];
  if (!hunk) return;
  const first = { "paragraph-id": hunk["first-paragraph-id"] };
  return {
    dispatch: [
      event(":focus/scroll-to", { ...first, "main?": true, "focus?": true, "conservative?": false }),
      flashHunk(hunk),
      event(":ui/set-value", { setting: ":hunk-index", value: index }),
    ],
  };
});

const display = (state: State, key: Keyword, v: unknown): AppEvent =>
  event(":settings/set", { p: [":drafts", state.edit?.draft?.id ?? "", key], v });

handle(":change-marks/set-mode", ({ state }, { mode }) => {
  const shown = displaySetting(state, ":changemark-mode") ?? ":by-writer";
  return {
    "dispatch-after": [
      ...(mode === ":hide" && shown !== ":hide" ? [display(state, ":shown-changemark-mode", shown)] : []),
      display(state, ":changemark-mode", mode),
    ],
  };
});

handle(":change-marks/toggle", ({ state }) => {
  const isHidden = displaySetting(state, ":changemark-mode") === ":hide";
  // Safe: only the handler above writes it.
  const shown = displaySetting(state, ":shown-changemark-mode") as ChangeMarkMode | undefined;
  return {
    dispatch: [event(":change-marks/set-mode", { mode: isHidden ? (shown ?? ":by-writer") : ":hide" })],
  };
});

handle(":change-marks/toggle-stars", ({ state }) => ({
  dispatch: [display(state, ":hide-stars?", !displaySetting(state, ":hide-stars?"))],
}));

handle(":change-marks/toggle-deletions", ({ state }) => {
  const isOn = !displaySetting(state, ":live-deletes?");
  return {
    "dispatch-after": [display(state, ":live-deletes?", isOn), display(state, ":inline-deletes?", isOn)],
  };
});
