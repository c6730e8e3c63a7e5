// When the desktop host is to keep a copy, and what the writer hears of it.

import { log } from "@client/core/errors/log";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { onTopic } from "@client/core/routes/topics";
import { signedInAccount } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { hasSkill } from "@client/editing/paragraphs/kind-events";
import type { Notice } from "@client/ui/overlays/notice-events";
import { wasShown } from "@features/drafts/session";
import { equal, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { backupAccount, backupRequest, type DraftCopy, openDraftCopy } from "./request";
import { BACKUPS, backupsOf, type SnapshotList, withList, withPath } from "./state";

/**
 * What the host reports of a failure; both fields may be missing, and it is passed on to the error
 * tracker as it came.
 */
type HostError = { readonly message?: string; readonly stack?: string };

declare module "@client/core/loop/events" {
  interface Events {
    /** Backs the open draft up when its paragraphs changed since the last backup. */
    ":backup/create-maybe": null;
    ":backup/create": DraftCopy;
    ":backup/fetch-list": null;
    ":backup/prompt-path": null;
    ":backup/choose-path": null;
    ":backup/path-chosen": { readonly path: string };
    /** What the host remembers from an earlier start. */
    ":backup/path-set": { readonly path?: string | null };
    ":backup/path-error": null;
    ":backup/list": { readonly path?: string | null; readonly list: SnapshotList };
    ":backup/created": { readonly file: string; readonly list: SnapshotList };
    ":backup/backup-error": { readonly file?: string; readonly error?: HostError };
    ":backup/close-anyway": null;
    /** With `close?` the window was to close after it. */
    ":backup/create-failed": { readonly error?: HostError; readonly "close?"?: boolean };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    /**
     * The paragraph order at the last request of `:backup/create-maybe`; `:backup/create` doesn't
     * update it.
     */
    readonly backup?: { readonly "last-order"?: readonly ParagraphId[] };
  }
}

/**
 * Also false while `env-info` isn't there yet, so nothing is sent to a host before it is known.
 */
const isDesktop = (state: State): boolean => Boolean(state["env-info"]?.["desktop?"]);

handle(":backup/create-maybe", ({ state }) => {
  const copy = openDraftCopy(state);
  const order = copy?.document["paragraph-order"];
  // Compares the order of the ids, not the text. After a backup at [a, b], a changed word in a
  // asks for nothing, while [a, c, b] does. With no order remembered yet, an open draft that has
  // one is backed up at the first call.
  if (!copy || !isDesktop(state) || equal(order, state.edit?.backup?.["last-order"])) return;
  log.info("editor.events.backup", ":editor.events.backup/backup", copy["draft-id"]);
  // The order is remembered along with the request, so the next call can compare without waiting
  // for the host's answer.
  return {
    "apply-ops": [setAt([":edit", ":backup", ":last-order"], order)],
    "host/events": [backupRequest(state, copy)],
  };
});

// When paragraphs have come, gone or moved.
onTopic(":drafts", {
  exit(state, next) {
    const copy = wasShown(state, next) ? openDraftCopy(state) : undefined;
    // Measured against the loaded order and not the last backup, so a draft whose order changed is
    // copied on leaving even if `:backup/create-maybe` has already covered it.
    const isNew = copy && !equal(copy.document["paragraph-order"], state.edit?.["loaded-order"]);
    // The copy travels in the event because another draft may be open by the time the handler
    // runs.
    return { dispatch: isNew ? [event(":backup/create", copy)] : [] };
  },
});

// Doesn't compare orders; whoever dispatches this has decided that a copy is due. Outside the
// desktop app the effect is just `false`.
handle(":backup/create", ({ state }, copy) => ({
  "host/events": isDesktop(state) && [backupRequest(state, copy)],
}));

// The host is told the account, and `:backup/list` takes in a folder and a list of copies.
handle(":backup/fetch-list", ({ state }) => ({
  "host/events": isDesktop(state) && [[":backups/fetch-list", backupAccount(state)]],
}));

/** Not before the first lessons are over. */
handle(":backup/prompt-path", ({ state, text }) => {
  // An empty list under `:path` counts as no folder, like a missing one.
  const isKnown = Boolean(lookup(backupsOf(state), ":path")?.length);
  // Nobody is asked without being signed in, outside the desktop app, or once a folder is known.
  if (!signedInAccount(state) || !isDesktop(state) || isKnown) return;
  if (!hasSkill(state, ":collapse-paragraph-tools")) return;
  return {
    dispatch: [
      event(":notifications/show", {
        "notification-id": ":backup/prompt",
        kind: ":info",
        title: text("backup/configure", "Configure backups"),
        message: text("backup/choose-info", "Choose a directory for automatic backups."),
        button: {
          label: text("backup/choose", "Choose backup directory"),
          event: event(":backup/choose-path"),
        },
      }),
    ],
  };
});

// Nothing is stored yet: the folder enters the state when a later event brings its path.
handle(":backup/choose-path", () => ({ "host/events": [[":backups/choose-path", {}]] }));

/**
 * The folder and the lists of copies share one value at `BACKUPS`, so the new path is worked into
 * what is there instead of replacing it.
 */
const setPath = (state: State, path: string | null | undefined): Effects => ({
  "apply-ops": [setAt(BACKUPS, withPath(backupsOf(state), path))],
});

handle(":backup/path-chosen", ({ state }, { path }) => setPath(state, path));
// Without a remembered folder the writer is asked for one. The question is dispatched afterwards,
// since its handler looks for the folder in the state that is set here.
handle(":backup/path-set", ({ state }, { path }) => ({
  ...setPath(state, path),
  "dispatch-after": path ? [] : [event(":backup/prompt-path")],
}));

// List and folder are worked in one after the other and stored as a single change; two separate
// ones, both built from the old state, would overwrite each other.
handle(":backup/list", ({ state }, { path, list }) => ({
  "apply-ops": [setAt(BACKUPS, withPath(withList(backupsOf(state), list), path))],
}));
// Works from the list alone; the name of the new file isn't read.
handle(":backup/created", ({ state }, { list }) => ({
  "apply-ops": [setAt(BACKUPS, withList(backupsOf(state), list))],
}));

/**
 * `more` is spread last, so a caller can replace any of the defaults. Both the unusable folder and
 * the failed backup thus offer choosing another folder.
 */
const choiceNotice = ({ text }: HandlerContext, more: Notice): AppEvent =>
  event(":notifications/show", {
    kind: ":error",
    "contact-support?": true,
    button: { label: text("choose", "Choose"), event: event(":backup/choose-path") },
    ...more,
  });

handle(":backup/path-error", (context) => ({
  dispatch: [
    choiceNotice(context, {
      title: context.text("errors/path-error", "Cannot use directory for backups"),
      message: context.text(
        "errors/path-error-msg",
        "No access rights at chosen directory, please choose different one",
      ),
    }),
  ],
}));

/**
 * Reports to two sides: the tracker gets the host's error, and the writer gets general advice
 * without its details. `more` passes through to the notice and wins over the texts here.
 */
const failed = (context: HandlerContext, error: HostError | undefined, more: Notice = {}): Effects => ({
  "error-tracker": { "error-msg": "backup-error", "error-obj": error, severity: "warning" },
  dispatch: [
    choiceNotice(context, {
      title: context.text("errors/backup", "Could not create backup"),
      message: context.text("errors/backup-info", "Please check disk space or choose different folder"),
      ...more,
    }),
  ],
});

handle(":backup/backup-error", (context, { error }) => failed(context, error));
// If the window was about to close, a second button lets the writer close it without a backup,
// next to the one for choosing a folder. That notice has no time after which it disappears, so the
// decision can wait.
handle(":backup/create-failed", (context, { error, "close?": wasClosing }) => {
  const label = context.text("backup/close-anyway", "Close anyway");
  const button = { label, event: event(":backup/close-anyway") };
  return failed(context, error, wasClosing ? { "other-button": button, "disappear-after": null } : {});
});

// Goes straight to the host without asking for another copy, so a backup that keeps failing can't
// hold the window open.
handle(":backup/close-anyway", () => ({ "host/events": [[":window/close"]] }));
