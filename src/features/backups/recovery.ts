// A copy that is wanted back becomes a script of its own. The draft stays as it is.
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { displayTitle, type ScriptId } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { closeSettings } from "@features/settings/modal-place";
import { minuteName, newestSnapshotsFirst, timeOfSnapshot } from "@model/backups/names";
import { lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { backupAccount } from "./request";
import { backupsOf, scriptOfDraft } from "./state";

/**
 * Both ids are optional because the answer may be empty; :backup/recovered checks for the draft
 * before it shows anything.
 */
type Recovered = { readonly "script-id"?: ScriptId; readonly "draft-id"?: DraftId };

declare module "@client/core/records/mutations" {
  interface Mutations {
    /** Without an answer the draft already had all its words. */
    ":backups/recover": (backup: {
      readonly "draft-id": DraftId;
      readonly data: string;
      readonly title: string;
      readonly "only-if-different?": boolean;
    }) => Recovered;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** One copy by its name, or the newest ones. */
    ":backup/recover": {
      readonly "draft-id": DraftId;
      readonly path?: string;
      readonly num?: number | ":all";
      readonly "user-recovery?"?: boolean;
    };
    /** After a reset of local changes. */
    ":backup/recover-last": { readonly "draft-id": DraftId };
    ":backup/recover-done": {
      readonly "draft-id": DraftId;
      readonly path: string;
      readonly "silent?"?: boolean;
      readonly "user-recovery?"?: boolean;
      readonly data: string;
    };
    ":backup/recover-failed": {
      readonly error?: object;
      readonly "draft-id"?: DraftId;
      readonly path?: string;
    };
    ":backup/recovered": Recovered & { readonly title: string; readonly "user-recovery?"?: boolean };
  }
}

/**
 * The gap between two copies of one request: three of them go out after 0, 2200 and 4400 ms.
 */
const PAUSE_MS = 2200;

// Runs in two passes. Without a path it picks snapshot names and dispatches itself once for each,
// now with a path; with a path it tells the user and asks the host for that one copy. A path
// therefore wins over num.
handle(":backup/recover", ({ state, text }, request) => {
  const { "draft-id": id, path, num = 1, "user-recovery?": isWanted } = request;
  if (path)
    return {
      dispatch: [
        event(":notifications/show", {
          kind: ":info",
          message: text("backup/recover-from-path", "recovering %1", [path]),
          "disappear-after": 1000,
        }),
      ],
      "host/events": [
        [":backups/recover", { ...backupAccount(state), "draft-id": id, path, "user-recovery?": isWanted }],
      ],
    };
  const names = newestSnapshotsFirst(lookup(backupsOf(state), id) ?? []);
  // The names are sorted newest first, so of copies 1 to 5 a num of 3 takes 5, 4 and 3. A num
  // beyond the length takes them all, and a draft without a list gives no names and dispatches
  // nothing.
  const chosen = num === ":all" ? names : names.slice(0, num);
  return {
    dispatch: chosen.map((name, index) => ({
      event: event(":backup/recover", { "draft-id": id, path: name, "user-recovery?": isWanted }),
      "delay-ms": index * PAUSE_MS,
    })),
  };
});

// No path goes along, so the choice of the copy is left to the host. Outside the desktop app the
// effect has no value and nothing is sent.
handle(":backup/recover-last", ({ state }, { "draft-id": id }) => ({
  "host/events": state["env-info"]?.["desktop?"] && [
    [":backups/recover-last", { ...backupAccount(state), "draft-id": id }],
  ],
}));

// Takes the data of a snapshot and starts the mutation that makes a script of it. The title joins
// the script's name with the minute read from the snapshot's name, such as “Heat – 2 (backup of
// …)”; a script that isn't known is titled from an empty record.
handle(":backup/recover-done", ({ state, text }, { "draft-id": id, path, data, ...rest }) => {
  const isWanted = Boolean(rest["user-recovery?"]);
  const title = text("backup/recovered-title", "%1 (backup of %2)", [
    displayTitle(scriptOfDraft(state, id) ?? {}, text),
    minuteName(timeOfSnapshot(path)),
  ]);
  // A copy the user asked for is sent without the condition. One that comes back unasked carries
  // it, so its answer may be empty and the user then sees no notice.
  const backup = { "draft-id": id, data, title, "only-if-different?": !isWanted };
  const message = text(
    "backup/recover-offline",
    "The backup could not be made a script. It is still on this computer.",
  );
  // The path in the key keeps the mutations for two snapshots of one draft apart. Only the title
  // and the flag are handed on here; the ids in :backup/recovered have to come from the answer.
  return {
    mutate: [
      {
        action: action(":backups/recover", backup),
        key: [":backups/recover", path],
        then: event(":backup/recovered", { title, "user-recovery?": isWanted }),
        "error-notice": { "default-message": message, "contact-support?": true },
      },
    ],
  };
});

// The draft-id here belongs to the new script, not to the draft that was backed up, which is why
// the button opens it and the notification is named after it.
handle(":backup/recovered", ({ text }, { "draft-id": id, title, "user-recovery?": isWanted }) => {
  if (!id) return;
  const message = isWanted
    ? text("backup/recovered", "Recovered as “%1”.", [title])
    : text(
        "backup/recovered-other",
        "The last backup on this computer has other words than the draft. It is now a script of its own: “%1”.",
        [title],
      );
  // The settings are closed before the transition, so that they don't stay open over the new
  // draft.
  const open = [closeSettings, event(":transition", { topic: topic(":drafts", id) })];
  return {
    dispatch: [
      event(":notifications/show", {
        "notification-id": `recovered ${id}`,
        kind: ":success",
        message,
        button: { label: text("open", "Open"), events: open },
        "disappear-after": isWanted ? 15_000 : null,
      }),
      event(":desk/fetch", { "force?": true }),
    ],
  };
});

handle(":backup/recover-failed", ({ text }, { error, path }) => {
  // A draft that was reset may never have been backed up.
  if (!path) return;
  return {
    "error-tracker": { "error-msg": "backup--recover-failed", "error-obj": error, severity: "warning" },
    dispatch: [
      event(":notifications/show", {
        kind: ":error",
        message: text("backup/unreadable", "The backup %1 could not be read.", [path]),
        "contact-support?": true,
      }),
    ],
  };
});
