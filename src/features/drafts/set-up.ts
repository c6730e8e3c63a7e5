import type { Delayed, Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { followState } from "@client/core/loop/state-followers";
import { editedScript, hasDraft, nameWithStudent, type Script } from "@client/core/records/script-records";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import {
  isChannelConnected,
  isDocumentFlavour,
  isNarrowWindow,
  isScheduleMode,
  isUiToggled,
  openDraftId,
  uiSetting,
} from "@client/core/state/accessors";
import { editorView, viewInAddress } from "@client/core/state/editor-view";
import { readingPosition } from "@client/core/state/reading-position";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Text } from "@client/core/views/translation";
import { docInfosOf } from "@client/editing/doc-infos";
import { focusedId } from "@client/editing/focus/focus-ops";
import { forkEffects } from "@client/sync/forks";
import { hasUnsentWork } from "@client/sync/outbox";
import { fetchScript } from "@client/sync/service-messages";
import { automaticTour } from "@features/help/tours/automatic-start";
import { dict, equal, getIn, lookup, type Path } from "@model/data";
import { mainOrder, orderIds } from "@model/document/paragraph";
import type { TemplateFormat } from "@model/document/structure-template";
import { appName } from "@model/product/build";
import { collaboratorOps } from "./collaborators";
import { noteToWriteIn } from "./kept-caret";
import { keptStepsOps } from "./kept-steps";
import { keptView } from "./kept-view";

declare module "@client/core/loop/events" {
  interface Events {
    /** The draft and the records that it needs are in the state: its session is set up. */
    ":drafts/loaded": { readonly topic: Topic };
    ":drafts/index-script": null;
    ":drafts/leave-closed-copy": null;
    /** Shows the view that the address asks for, or the last one. The writer may go to another before the draft is there. */
    ":drafts/first-view": null;
    /** Puts the writer where the address asks, or where they last were. */
    ":drafts/initial-view": null;
    /** The window has become narrow or wide. */
    ":drafts/fit-window": null;
    ":drafts/scroll-to-intent": null;
    ":drafts/refresh-window-title": null;
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** How the next draft opens, as an invitation that was sent from a board wants it. */
    readonly "entry-state"?: { readonly view?: ":board" };
  }
}

export const windowTitle = (script: Script | undefined, text: Text): string =>
  script?.title?.trim() ? `${nameWithStudent(script, text)} | ${appName}` : appName;

handle(":drafts/refresh-window-title", ({ state, text }) =>
  state.topic?.[0] === ":drafts" && state.edit?.loading === ":done"
    ? { "set-title": windowTitle(editedScript(state), text) }
    : undefined,
);
afterChangesOf([[":scripts"]], event(":drafts/refresh-window-title"));

/** A script made from a template brings its maker's keys, for a writer who has none for it. */
function settingsOfFormat(state: State, scriptId: string): readonly AppEvent[] {
  // Safe: a template's format is stored whole, and what is read here may be missing.
  const format = state.document?.format as TemplateFormat | undefined;
  const brought: readonly (readonly [Path, unknown])[] = [
    [[":key-bindings", scriptId], format?.["user-settings"]?.["key-bindings"]],
    [[":next-kinds", ":custom", scriptId], format?.["user-settings"]?.["next-kinds"]],
  ];
  return brought
    .filter(([p, v]) => v && !getIn(state["current-account"]?.settings, p))
    .map(([p, v]) => event(":settings/set", { p, v }));
}

// Nobody has told this window what has become of the script since its records were read, or its line was lost.
followState(({ edit: before }, { edit }) => {
  const { id, "script-id": scriptId } = edit?.draft ?? {};
  const begins = edit?.["subscribed?"] && !before?.["subscribed?"];
  return [
    begins && id && scriptId && event(":backend/draft-updated", { "script-id": scriptId, "draft-id": id }),
  ];
});

function eventsOfLoad(state: State, topic: Topic): readonly (AppEvent | Delayed)[] {
  const scriptId = state.edit?.draft?.["script-id"];
  const storeOffline = event(":db.wip/init-if-not-connected", {
    topic,
    context: ":editor.events.drafts/loaded",
  });
  const isOnline = isChannelConnected(state);
  const isLast = state["current-account"]?.settings?.["last-draft-id"] === topic[1];
  return [
    event(":welcome/ensure-complete"),
    event(":spellcheck/init"),
    event(":comments/reload-for-draft"),
    event(":document/index"),
    event(":snapshots/draft-loaded"),
    event(":templates/fetch", { "if-old?": true }),
    event(":drafts/index-script"),
    event(":sync/send-left-work", { topic }),
    isOnline ? event(":rejoin") : { event: storeOffline, "delay-ms": 9000 },
    ...settingsOfFormat(state, scriptId!),
    // It is noted at leaving too, but who closes the page never leaves.
    ...eventList(!isLast && event(":settings/set", { p: [":last-draft-id"], v: topic[1] })),
    event(":drafts/initial-view"),
    ...eventList(automaticTour(state)),
    ...(state.edit?.["after-load"] ?? []),
    ...(lookup(state["waiting-answers"], topic) ?? []),
  ];
}

function fullLoad({ state, now, text }: HandlerContext, topic: Topic): Effects {
  const document = state.document!;
  const script = editedScript(state);
  const accountId = state["current-account"]?.id;
  return {
    "set-title": windowTitle(script, text),
    // From now on the draft changes; what a crash leaves behind is its stored work.
    "cache-write": { content: dict([[topic as Path, null]]) },
    "apply-ops": [
      setAt([":edit", ":loading"], ":script"),
      setAt([":edit", ":opened?"], true),
      setAt([":edit", ":exit"], { "no-cache?": false }),
      setAt([":edit", ":script-retried?"], false),
      setAt([":edit", ":draft", ":main-ready?"], Boolean(state.edit?.draft?.master)),
      setAt([":edit", ":mark-author"], script?.["created-by"] === accountId ? "owner" : accountId),
      ...collaboratorOps(state),
      setAt([":edit", ":loaded-order"], document["paragraph-order"]),
      setAt([":edit", ":loaded-at"], new Date(now)),
      { p: [":edit"], unset: ":after-load" },
      { p: [":waiting-answers"], unset: topic },
      ...keptStepsOps(state),
      setAt([":doc-infos"], docInfosOf(state)),
    ],
    "error-tracker": !script?.id && { "error-msg": "drafts-loaded--no-script-retried", topic },
    dispatch: [
      ...eventsOfLoad(state, topic),
      ...eventList(
        state.edit?.draft?.["archived?"] &&
          event(":notifications/show", {
            kind: ":info",
            message: text("drafts/copy-archived", "This branch copy was archived."),
          }),
      ),
    ],
    "dispatch-after": [event(":analyzer/init-order-path", { "load-draft?": true })],
  };
}

handle(":drafts/loaded", (context, { topic }) => {
  const { state } = context;
  const { draft, loading, "script-retried?": hasRetried } = state.edit ?? {};
  if (!equal(topic, state.topic) || loading !== ":document" || !draft?.["script-id"]) return;
  const script = editedScript(state);
  if (!script?.info && !hasRetried) {
    const again = event(":transition", { topic, "force?": true });
    return {
      "apply-ops": [setAt([":edit", ":script-retried?"], true)],
      "error-tracker": { "error-msg": "drafts--loaded-no-script", topic },
      dispatch: [fetchScript(draft["script-id"], again, again)],
    };
  }
  const isMerged = draft["merged-at"] ?? getIn(state, [":draft-infos", draft.id ?? "", ":merged-at"]);
  if (!isMerged) return fullLoad(context, topic);
  // A merged copy is closed; words that never reached it get a copy of their own.
  if (hasUnsentWork(state)) return mergeEffects(fullLoad(context, topic), forkEffects(state));
  const [mainId, forkId] = [script?.["master-id"], draft["fork-snapshot-id"]];
  const elsewhere = mainId ? topicOf(":drafts", mainId) : topicOf(":desk");
  // Who left off there goes on in the main draft. A link shows the copy as it was merged.
  const leftOff = state["current-account"]?.settings?.["last-draft-id"] === draft.id;
  const goesOn = leftOff && script && hasDraft(script, mainId);
  const next =
    forkId && draft.id && !goesOn ? topicOf(":snapshots/compare-current", forkId, draft.id) : elsewhere;
  const told = context.text(
    "merge/copy-merged",
    "This branch copy was merged into the main draft, and is closed now.",
  );
  const notice = event(":notifications/show", { kind: ":info", message: told });
  return {
    dispatch: [event(":transition", { topic: next, "leaves?": true, dispatch: [notice] })],
    "drop-typing": true,
  };
});

// A copy that opened from this device's cache learns only afterwards that it is closed.
afterChangesOf([[":draft-infos"]], event(":drafts/leave-closed-copy"));

handle(":drafts/leave-closed-copy", ({ state }) => {
  const { topic: open, edit } = state;
  if (open?.[0] !== ":drafts" || !edit?.["opened?"] || edit["forking?"] || hasUnsentWork(state)) return;
  if (!lookup(state["draft-infos"], open[1])?.["merged-at"]) return;
  return { dispatch: [event(":transition", { topic: open, "force?": true, "no-cache?": true })] };
});

handle(":drafts/index-script", ({ state }) => {
  if (state.edit?.loading !== ":script") return;
  const script = editedScript(state);
  const projectId = script?.["project-id"] ?? null;
  const isSchedule = Boolean(script?.info?.["schedule?"]);
  return {
    "apply-ops": [
      setAt([":edit", ":project-id"], projectId),
      setAt([":edit", ":bible?"], Boolean(script?.info?.["bible?"])),
      setAt([":edit", ":schedule?"], isSchedule),
      setAt([":edit", ":loading"], ":done"),
      setAt([":edit", ":draft", ":project-id"], projectId),
    ],
    // Its sidebars have other tabs, and there is no page whose layout would bring them.
    "dispatch-after": isSchedule ? [event(":layout/recalculate-format")] : [],
    dispatch: eventList((projectId !== null || script?.info?.["bible?"]) && event(":outline/refresh-bible")),
  };
});

/** An address may ask for the settings. They come last, or the caret would take the keyboard from them. */
function settingsAskedFor(name: string | undefined): Effects {
  const tab = name === "notifications" ? ":account/notifications" : undefined;
  return { "when-drawn": name ? [event(":settings/open", { tab, "open?": true })] : [] };
}

const backToBoard = (state: State) =>
  event(":outline/show-board", { layout: keptView(state)?.layout ?? null });

/** What stands in the text's place. */
function firstView(state: State): AppEvent {
  const { view = state["entry-state"]?.view, mode } = state["url-target"] ?? {};
  if (view === viewInAddress[":treatment"] || view === ":treatment")
    return event(":outline/show-board", { layout: ":treatment" });
  if ((view === "arc" || view === ":arc") && !isDocumentFlavour(state))
    return event(":outline/show-board", { layout: ":arc" });
  const isBoard = ["arc", ":arc", viewInAddress[":board"], ":board", ":columns"].includes(view ?? "");
  // An address that names a production mode is about the script.
  const wasOnBoard = !mode && readingPosition(state, openDraftId(state)!)?.["board?"];
  if (isBoard) return event(":outline/show-board");
  return wasOnBoard ? backToBoard(state) : event(":outline/hide-board");
}

handle(":drafts/first-view", ({ state }) => {
  if (isNarrowWindow(state)) {
    const toText = event(":ui/set-value", { setting: ":mobile/editor-tab", value: ":document" });
    return { "dispatch-after": state.edit?.["soft-reload?"] ? [] : [toText] };
  }
  const target = state["url-target"];
  const develop = viewInAddress[":research"];
  if (target?.view !== develop) return { "dispatch-after": [firstView(state)] };
  return {
    "dispatch-first": [event(":outline/hide-board", { "keep-scroll?": true })],
    // From the start: nobody leaves the text for it, with a caret to keep there.
    "apply-ops": [setAt([":edit", ":research-mode"], { "open?": true })],
    // For a reload that comes before the note does.
    "set-url-params": {
      params: [
        { p: "view", v: develop },
        { p: "note-id", v: target["note-id"] ?? null },
      ],
    },
  };
});

/** In a narrow window, which has a tab for what lies beside the text. */
const isOnTextTab = (state: State): boolean =>
  (uiSetting(state, ":mobile/editor-tab") ?? ":document") === ":document";

/**
 * What only the draft itself tells: a season outline and a copy without its script have the board in place of the text.
 * A phone has the contents in its place.
 */
function neededView(state: State): AppEvent | false {
  const excerpt = state.edit?.draft?.info?.["excerpt-config"];
  const isSeason = Boolean(state.edit?.["bible?"]);
  if (excerpt?.["outline?"] === false) return event(":outline/hide-board");
  if (isNarrowWindow(state)) {
    const isWrong = isOnTextTab(state) && (isSeason || excerpt?.["script?"] === false);
    return isWrong && event(":ui/set-value", { setting: ":mobile/editor-tab", value: ":contents" });
  }
  const isOnText = editorView(state) === ":script";
  const isOnArc = uiSetting(state, ":board-layout") === ":arc";
  const isWrong = isSeason ? isOnText || isOnArc : isOnText && excerpt?.["script?"] === false;
  return isWrong && backToBoard(state);
}

afterChangesOf([[":env-info", ":window", ":narrow?"]], event(":drafts/fit-window"));

// Who had the board there, or the contents, would find an empty page. Whoever writes in a beat is led along with it.
handle(":drafts/fit-window", ({ state }) => {
  const wasElsewhere = isUiToggled(state, ":outline/board?") || !(isOnTextTab(state) || focusedId(state));
  return { dispatch: eventList(openDraftId(state) && wasElsewhere && neededView(state)) };
});

handle(":drafts/initial-view", ({ state }) => {
  const target = state["url-target"];
  const settings = settingsAskedFor(target?.settings);
  if (isScheduleMode(state)) return { dispatch: [event(":schedule/draft-loaded")], ...settings };
  const kept = keptView(state);
  const noteId = target ? target["note-id"] : (noteToWriteIn(state) ?? kept?.["note-id"]);
  const mask = event(":nav-outline/restore-mask", { "item-id": target?.["nav-focus-id"] });
  return {
    "apply-ops": [{ p: [], unset: ":entry-state" }],
    "stay-in-entry": true,
    dispatch: [
      ...eventList(neededView(state), mask),
      event(target ? ":drafts/scroll-to-intent" : ":settings/focus-last"),
      event(":notes/draft-opened", { "note-id": noteId, "brief-first?": !target && !kept }),
      event(":production/resume-mode", { named: target?.mode }),
    ],
    ...settings,
  };
});

handle(":drafts/scroll-to-intent", ({ state, text }) => {
  const id = state["url-target"]?.["paragraph-id"];
  const scroll = event(":focus/scroll-to", {
    "paragraph-id": id,
    "order-path": mainOrder,
    "focus?": true,
    "highlight?": true,
  });
  const commentId = state["url-target"]?.["comment-id"];
  const target = commentId
    ? event(":comments/open", { "comment-id": commentId, "scroll?": true })
    : id && scroll;
  const isGone = target === scroll && !orderIds(state).includes(id!);
  const message = text("page/line-gone", "This line is no longer in the text.");
  return {
    "apply-ops": [{ p: [], unset: ":url-target" }],
    dispatch: [
      isGone || !target ? event(":settings/focus-last") : target,
      ...(isGone ? [event(":notifications/show", { message, "disappear-after": 5000 })] : []),
    ],
  };
});
