import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { editedScript, isStandInScript, type ProjectId } from "@client/core/records/script-records";
import type { LoadedDraft } from "@client/core/routes/load-draft";
import {
  onTopic,
  type Topic,
  type TopicContext,
  type TopicOf,
  topic as topicOf,
} from "@client/core/routes/topics";
import { isTrackingChanges, isUiToggled, pageWindowTopParagraphId } from "@client/core/state/accessors";
import { carriedEditState, carryOver } from "@client/core/state/carried-state";
import { setAt } from "@client/core/state/set-at";
import type { EditState, State } from "@client/core/state/state";
import { nameAwayFromTitle } from "@client/editing/document-name";
import { isSnapshotTopic } from "@client/shell/frame-queries";
import { usesTabStorage } from "@client/sync/connection";
import { leaveWorkEffects } from "@client/sync/left-work";
import { hasUnsentWork } from "@client/sync/outbox";
import { lockEffects } from "@client/sync/stored-work";
import { type Dict, dict, equal, lookup, type Path, type ValueSet, values } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import { keepStepsOps } from "./kept-steps";
import { keepViewOps } from "./kept-view";
import { EXPLAIN_AFTER } from "./loading";
import type { EditedDraft } from "./queries";

declare module "@client/core/loop/events" {
  interface Events {
    /** For the draft or review that is being entered. */
    ":drafts/when-loaded": { readonly then: AppEvent };
  }
}

type SnapshotLoading = ":pending" | ":error";

declare module "@client/core/state/state" {
  interface EditState {
    /** The open draft without its document. */
    readonly draft?: EditedDraft;
    /** Looking for a copy; waiting for records that it needs; shown; all set up. Or the way to it is an invitation. */
    readonly loading?: ":cache" | ":document" | ":script" | ":done" | ":invitation" | SnapshotLoading;
    readonly "opened?"?: boolean;
    readonly "readonly?"?: boolean;
    readonly cache?: {
      readonly "no-cache?"?: boolean | null;
      /** What this device has lacks what was still being sent when the draft was left. */
      readonly "outdated?"?: boolean;
      /** The offline cache has answered, with `draft`. */
      readonly "loaded?"?: boolean;
      readonly draft?: LoadedDraft | null;
      /** The records that the draft still waits for. */
      readonly loading?: ValueSet<":script">;
    };
    /** The request to the service whose answer is awaited. */
    readonly "open-id"?: string | null;
    readonly exit?: { readonly "no-cache?"?: boolean };
    readonly "after-load"?: readonly AppEvent[];
    readonly "script-retried?"?: boolean;
    readonly "loaded-order"?: readonly ParagraphId[];
    readonly "loaded-at"?: Date;
    /** Entered from a draft or one of its snapshots. */
    readonly "soft-reload?"?: boolean;
    /** The stored work doesn't open, and is being set aside. */
    readonly "resetting-wip?"?: boolean;
    /** Of the open draft's script. */
    readonly "project-id"?: ProjectId | null;
  }
}

declare module "@features/desk/desk-state" {
  interface DeskState {
    /** What was known of each draft when it was left. */
    readonly "draft-analysis"?: Dict<DraftId, { readonly analysis?: { readonly pages?: number } }>;
  }
}

carryOver("after-load", "script-retried?");

handle(":drafts/when-loaded", ({ state }, { then }) =>
  // Another window of the application may show it already.
  state.edit?.["opened?"]
    ? { dispatch: [then] }
    : { "apply-ops": [{ p: [":edit", ":after-load"], push: then }] },
);

/** The tabs of a schedule are none of a script's. */
const withoutTabs = (sidebar: EditState["sidebar"]) => sidebar && { ...sidebar, tab: null, "last-tab": null };

/** What is known before the draft has loaded. Only a schedule's address names a board. */
const isKnownSchedule = (state: State, id: DraftId): boolean =>
  Boolean(state["url-target"]?.["board-id"]) ||
  [...values(state.scripts)].some((script) => script?.["master-id"] === id && script.info?.["schedule?"]);

/** An address may carry more after the id; the service, the cache and the stored work know the draft without. */
const enterPlainTopic = (id: DraftId): Effects => ({
  dispatch: [event(":transition", { topic: topicOf(":drafts", id), "init?": true })],
});

function enter(state: State, topic: TopicOf<":drafts">): Effects {
  const id = topic[1];
  if (topic.length > 2) return enterPlainTopic(id);
  const left = state.topic?.[0];
  const scriptId = state.edit?.draft?.["script-id"];
  const { "init?": isFirst, "no-cache?": skipsCache = false } = state.edit?.transition ?? {};
  const isSchedule = isKnownSchedule(state, id);
  const edit = {
    ...carriedEditState(state),
    ...(editedScript(state)?.info?.["schedule?"] && {
      sidebar: withoutTabs(state.edit?.sidebar),
      "sidebar-right": withoutTabs(state.edit?.["sidebar-right"]),
    }),
    "readonly?": true,
    "schedule?": isSchedule,
    cache: {
      "no-cache?": skipsCache,
      "loaded?": skipsCache,
      "outdated?": Boolean(lookup(state.drafts, id)?.["outdated?"]),
    },
    draft: { id, "script-id": left === ":desk" || isStandInScript(scriptId) ? undefined : scriptId },
    loading: ":cache",
    "subscribed?": false,
    "leader?": true,
    "soft-reload?": !isFirst && (left === ":drafts" || isSnapshotTopic(state.topic)),
    // Grey bars until the text is there.
    "page/window": { "display-lines": 54, "lines-after": 50 },
    wip: { lock: ":waiting" },
  } satisfies EditState;
  return {
    "set-browser-path": { path: `/drafts/${id}`, topic },
    "broadcast/connect-draft": { "draft-id": id },
    // Only by then the caret of the text that is being left has been kept.
    "dispatch-after": [event(":settings/await-caret")],
    dispatch: [
      { event: event(":settings/remember-focus-auto", { "init?": true, "draft-id": id }), "delay-ms": 1500 },
      { event: event(":drafts/explain-wait", { topic }), "delay-ms": EXPLAIN_AFTER },
      ...(left === ":desk" ? [] : [event(":desk/fetch")]),
      ...(isSchedule ? [event(":layout/recalculate-format")] : []),
      event(":drafts/first-view"),
    ],
    "reset-ops": [setAt([":edit"], edit)],
    "cache/load": skipsCache
      ? []
      : [
          {
            path: topic as Path,
            "with-data?": true,
            then: event(":drafts/cache-loaded", { topic, "loaded?": true }),
          },
        ],
    ...lockEffects(topic, event(":drafts/read-wip", { topic })),
  };
}

/** The open draft as the next visit may start from it; nothing unless it is exactly the service's. */
export function draftCacheOnExit(state: State): LoadedDraft | undefined {
  const { edit, outbox, topic } = state;
  const document = isTrackingChanges(state) ? edit?.["base-document"] : state.document;
  if (topic?.[0] !== ":drafts" || edit?.loading !== ":done" || !state.document || !document) return undefined;
  if (outbox?.["base-id"] === undefined || hasUnsentWork(state) || edit.wip?.["persisted?"]) return undefined;
  const own = {
    "outdated?": false,
    "change-id": outbox["base-id"],
    "my-role": edit["my-role"] ?? null,
  };
  // Safe: a draft that has loaded has its script's id.
  return { ...edit.draft, ...own, document } as LoadedDraft;
}

const unset = (p: Path, ...keys: readonly string[]): readonly PathOperation[] =>
  keys.map((key) => ({ p, unset: key }));

/** After a logout nothing of the draft may stay behind, and a draft that never showed has no place to remember. */
export const wasShown = (state: State, next: Topic): boolean =>
  state.edit?.loading === ":done" && next[0] !== ":login";

/** The main draft and its copies have the same lines, and between them one goes on at the same word. */
function isOfSameScript(state: State, ...ids: readonly [DraftId, DraftId]): boolean {
  const [here, there] = ids.map((id) => lookup(state["draft-infos"], id)?.["script-id"]);
  return here !== undefined && here === there;
}

function leave(state: State, next: Topic, context: TopicContext): Effects {
  const topic = state.topic as TopicOf<":drafts">;
  const id = topic[1];
  const cached = state.edit?.exit?.["no-cache?"] ? undefined : draftCacheOnExit(state);
  const remember = event(":settings/remember-focus-exit", {
    "draft-id": id,
    "paragraph-id": pageWindowTopParagraphId(state) ?? undefined,
    "board-id": state.edit?.schedule?.["board-id"],
    "board?": isUiToggled(state, ":outline/board?"),
  });
  const pages = state.edit?.analysis?.pages;
  const isKept = wasShown(state, next);
  const keepCaret = event(":settings/keep-caret", {
    "leaves-all?": !equal(next, topic),
    ...(next[0] === ":drafts" && isOfSameScript(state, id, next[1]) && { "draft-id": next[1] }),
  });
  return mergeEffects(leaveWorkEffects({ ...context, state }), {
    // Who only looks at a snapshot, a merge or the desk, or has the draft loaded anew, comes back to the word.
    "dispatch-first": isKept ? [keepCaret] : [],
    backend: [[":editor/leave", { topic }]],
    dispatch: [
      ...eventList(isKept && nameAwayFromTitle(state, null)),
      ...(isKept ? [remember, event(":settings/set", { p: [":last-draft-id"], v: id })] : []),
    ],
    "broadcast/disconnect-draft": { "draft-id": id },
    "cache-write": isKept && cached && { content: dict([[topic as Path, cached]]) },
    "host/events": state["env-info"]?.["ios?"] && [[":ios/hide-bars", { hide: false }]],
    "reset-ops": [
      ...unset([], ":document", ":outbox"),
      ...unset([":edit"], ":outbox", ":analysis", ":collab", ":change-content-checkpoint", ":when-all-sent"),
      ...unset([":edit"], ":base-document", ":wip", ":opened?", ":subscribed?", ":forking?", ":disconnect"),
      ...(pages === undefined ? [] : [setAt([":desk/state", ":draft-analysis", id, ":analysis"], { pages })]),
      ...(isKept && cached ? [{ p: topic as Path, set: cached }] : []),
      ...(isKept ? [...keepStepsOps(state), ...keepViewOps(state)] : []),
      // The copy of an earlier visit lacks what is still being sent.
      ...(!cached && lookup(state.drafts, id) ? [setAt([":drafts", id, ":outdated?"], true)] : []),
    ],
  });
}

function onConnect(state: State): Effects {
  const topic = state.topic!;
  return {
    dispatch: [
      event(":sync/send-left-work", { topic }),
      state.edit?.loading === ":cache" ? event(":drafts/open", { topic }) : event(":rejoin"),
    ],
  };
}

function onDisconnect(state: State, { newId }: TopicContext): Effects {
  const topic = state.topic!;
  const id = newId();
  const { "leader?": isLeader, "opened?": isOpened, wip } = state.edit ?? {};
  const isPerTab = usesTabStorage(state);
  // Only one window writes on offline; the others leave their unsent edits behind as they go.
  const stores = isLeader && isOpened && !isPerTab && !wip?.["persisted?"];
  return {
    "apply-ops": [setAt([":edit", ":disconnect", ":id"], id), setAt([":edit", ":open-id"], null)],
    "broadcast/message": isLeader && { message: [":force-desk", { topic }] },
    ...(!isLeader && { "leave-field": true }),
    dispatch: [
      { event: event(":backend/warn-disconnect", { id }), "delay-ms": isPerTab ? 10_000 : 600_000 },
      // An older copy is better than none.
      event(":drafts/cache-loaded", { topic }),
      ...(state["env-info"]?.db?.["db-open?"] === false ? [event(":db/re-open")] : []),
      ...(stores ? [event(":db.wip/init", { topic, context: ":editor.events.drafts/disconnect" })] : []),
      ...(isLeader ? [] : [event(":transition", { topic: topicOf(":desk") })]),
    ],
  };
}

onTopic(":drafts", {
  transition: enter,
  exit: leave,
  "on-connect": onConnect,
  "on-disconnect": onDisconnect,
});

const unsetLeader = (): Effects => ({ "apply-ops": [setAt([":edit", ":leader?"], false)] });
handle(":drafts/unset-leader", unsetLeader);
handle(":drafts/leader-changed", unsetLeader);
