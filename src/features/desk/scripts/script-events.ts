// What the menu of a script does.

import type { HttpFailure } from "@client/core/channels/backend-request";
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { refetchDesk } from "@client/core/records/desk-records";
import { action } from "@client/core/records/mutations";
import {
  draftToOpen,
  editedAt,
  editedScriptId,
  findScript,
  hasDraft,
  type ProjectId,
  type ScriptId,
} from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isDocumentFlavour, uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { dict, getIn, keywordOf, lookup, type Path, type PathSegment, setOf, values } from "@model/data";
import { setDeskState, typedText } from "../desk-state";
import { isLoadedProject, writableProjects } from "../projects/project-records";
import type { Change, TextFields } from "./unsent-changes";

type Of = { readonly "script-id": ScriptId };

declare module "../desk-state" {
  interface DeskState {
    /** The script whose deletion is being confirmed. */
    readonly "scripts/delete"?: ScriptId | null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":scripts/archive": (script: Of) => object;
    ":scripts/unarchive": (script: Of) => object;
    ":scripts/delete": (script: Of) => object;
    ":scripts/move-to-project": (move: Of & { readonly "project-id": ProjectId }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":desk/open-last-script": null;
    ":scripts/start-rename": Of;
    /** `shown` is what the question began with. */
    ":scripts/rename-confirm": Of & { readonly shown: TextFields };
    /** With `current?` it is the open script. */
    ":scripts/toggle-pin": { readonly "script-id"?: ScriptId; readonly "current?"?: boolean };
    ":scripts/duplicate": Of & { readonly title: string };
    /** Also when it has failed. */
    ":scripts/duplicated": { readonly "notification-id": PathSegment; readonly reply?: HttpFailure };
    ":scripts/archive": Of;
    ":scripts/unarchive": Of;
    ":scripts/?move-to-project": Of;
    ":scripts/move-to-project": Of;
    ":scripts/desk-export": Of;
    /** Null closes the dialog. */
    ":scripts/request-delete": { readonly "script-id": ScriptId | null };
    ":scripts/delete-confirm": null;
    /** Others may have kept it. */
    ":scripts/deleted": Of & { readonly "kept?"?: boolean };
    ":scripts/delete-failed": { readonly "mutation/error"?: string | null };
    /** Forgets what this device has fetched of a script. */
    ":scripts/reset": Of & { readonly "silent?"?: boolean };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":scripts/delete": () => ScriptId | null | undefined;
  }
}

pathQueries({ ":scripts/delete": [":desk/state", ":scripts/delete"] });

handle(":desk/open-last-script", ({ state }) => {
  const last = state["current-account"]?.settings?.["last-draft-id"];
  const scripts = [...values(state["scripts/stale"])]
    .filter((script) => !script["archived?"])
    .sort((a, b) => editedAt(b) - editedAt(a));
  const script = scripts.find((each) => hasDraft(each, last)) ?? scripts[0];
  const id = script && draftToOpen(script, last);
  return id && { dispatch: [event(":transition", { topic: topic(":drafts", id) })] };
});

handle(":scripts/start-rename", ({ state, text }, { "script-id": id }) => {
  const { title, subtitle, "written-by": author } = findScript(state, id) ?? {};
  const shown = { title: title ?? "", subtitle: subtitle ?? "", "written-by": author ?? "" };
  // A screenplay has its authors on the title page.
  const authors = {
    "value-key": ":scripts/rename-author",
    caption: text("written-by", "Written by"),
    "default-value": shown["written-by"],
  } as const;
  const prompt = event(":ui.prompt/open", {
    message: text("desk/rename-script", "Rename script"),
    inputs: [
      {
        "value-key": ":scripts/rename-title",
        caption: text("title", "Title"),
        "default-value": shown.title,
        placeholder: text("untitled-document", "Untitled Document"),
      },
      {
        "value-key": ":scripts/rename-subtitle",
        caption: text("subtitle", "Subtitle"),
        "default-value": shown.subtitle,
        placeholder: subtitle ?? "",
      },
      ...(isDocumentFlavour(state) ? [authors] : []),
    ],
    then: event(":scripts/rename-confirm", { "script-id": id, shown }),
  });
  return { dispatch: [prompt] };
});

handle(":scripts/rename-confirm", ({ state }, { "script-id": id, shown }) => {
  const fields: TextFields = {
    title: typedText(state, ":scripts/rename-title").trim(),
    subtitle: typedText(state, ":scripts/rename-subtitle").trim(),
    ...(isDocumentFlavour(state) && { "written-by": typedText(state, ":scripts/rename-author").trim() }),
  };
  const changes = Object.entries(fields).flatMap(([name, value]): readonly Change[] => {
    const from = shown[name as keyof TextFields] ?? "";
    return value === from.trim() ? [] : [[[keywordOf(name)], value, from]];
  });
  if (changes.length === 0) return;
  return { dispatch: [event(":scripts/change", { "script-id": id, changes })] };
});

handle(":scripts/toggle-pin", ({ state, text }, payload) => {
  const id = payload?.["current?"] ? editedScriptId(state) : payload?.["script-id"];
  if (!id) return;
  const pinned = setOf(state["current-account"]?.settings?.["pinned-script-ids"] ?? []);
  const message = pinned.has(id) ? text("desk/unpinned", "Unpinned!") : text("desk/pinned", "Pinned!");
  const saving = event(":settings/set", {
    p: [":pinned-script-ids"],
    v: pinned.has(id) ? pinned.delete(id) : pinned.add(id),
    then: event(":notifications/flash", { icon: ":phosphor/push-pin", message }),
  });
  return { dispatch: [saving] };
});

const ownProjects = (state: State) =>
  writableProjects(
    (state.desk?.["project-ids"] ?? []).map((id) => lookup(state.projects, id)).filter(isLoadedProject),
  );

// The copy appears beside its original, and the writer stays where they are.
handle(":scripts/duplicate", ({ state, text }, { "script-id": id, title }) => {
  const { "project-id": projectId, "folder-id": folderId = null } = findScript(state, id) ?? {};
  const isBeside = ownProjects(state).some((project) => project.id === projectId);
  const notice = { "notification-id": [":scripts/duplicate", id] };
  return {
    dispatch: [
      event(":notifications/flash", {
        ...notice,
        "working?": true,
        "disappear-after": null,
        message: text("desk/duplicating", "Duplicating..."),
      }),
    ],
    http: {
      method: ":post",
      uri: "/scripts",
      params: { "script-id": id, title, ...(isBeside && { "project-id": projectId, "folder-id": folderId }) },
      then: event(":scripts/duplicated", notice),
      "on-error": event(":scripts/duplicated", notice),
    },
  };
});

handle(":scripts/duplicated", (_, { reply, ...notice }) => ({
  dispatch: [
    event(":notifications/dismiss", { ...notice, "force?": true }),
    // No dialog waits for it.
    getIn(reply, [":hash-id"]) ? refetchDesk : event(":scripts.new/failed", { reply, "remaining-files": [] }),
  ],
}));

for (const id of [":scripts/archive", ":scripts/unarchive"] as const) {
  handle(id, ({ text }, { "script-id": scriptId }) => ({
    mutate: [
      {
        action: action(id, { "script-id": scriptId }),
        then: refetchDesk,
        "error-notice": {
          "default-message": text("desk/change-failed", "The change could not be saved. Please try again."),
        },
      },
    ],
  }));
}

handle(":scripts/?move-to-project", ({ state, text }, { "script-id": id }) => {
  const left = lookup(state.projects, findScript(state, id)?.["project-id"] ?? "");
  const info = isLoadedProject(left)
    ? text(
        "desk/move-from-project-info",
        "The members of the project get access to the script. Those of “%1” lose it, unless they share the script itself or have written in it.",
        [left.name],
      )
    : text(
        "desk/move-to-project-info",
        "The members of the project get access to the script. From then on it can only move to other projects.",
      );
  const prompt = event(":ui.prompt/open", {
    message: text("desk/move-to-project", "Move script to project"),
    info,
    select: {
      items: ownProjects(state)
        .filter((project) => project !== left)
        .map((project) => [project.name, project.id] as const),
      "none-label": text("desk/choose-project", "Choose a project"),
      "disallow-blank?": true,
    },
    "value-key": ":scripts/target-project",
    "ok-label": text("move", "Move"),
    then: event(":scripts/move-to-project", { "script-id": id }),
  });
  return { dispatch: [prompt] };
});

handle(":scripts/move-to-project", ({ state, text }, { "script-id": id }) => {
  const project = ownProjects(state).find((each) => each.id === uiSetting(state, ":scripts/target-project"));
  if (!project) return;
  return {
    mutate: [
      {
        action: action(":scripts/move-to-project", { "script-id": id, "project-id": project.id }),
        then: refetchDesk,
        "error-notice": { "default-message": text("desk/move-failed", "The script could not be moved.") },
      },
    ],
  };
});

handle(":scripts/request-delete", (_, { "script-id": id }) => ({
  "apply-ops": setDeskState({ "scripts/delete": id }),
}));

const DELETION_NOTICE = "script-deletion";

handle(":scripts/delete-confirm", ({ state }) => {
  const id = state["desk/state"]?.["scripts/delete"];
  if (!id) return;
  return {
    "apply-ops": setDeskState({ "scripts/delete": null }),
    mutate: [
      {
        action: action(":scripts/delete", { "script-id": id }),
        key: [":scripts/delete", id],
        then: event(":scripts/deleted", { "script-id": id }),
        "on-error": event(":scripts/delete-failed"),
      },
    ],
  };
});

handle(":scripts/deleted", ({ state, text }, { "script-id": id, "kept?": isKept }) => {
  const ids = (state.desk?.["script-ids"] ?? []).filter((other) => other !== id);
  return {
    "apply-ops": [setAt([":desk", ":script-ids"], ids), { p: [":scripts/stale"], unset: id }],
    dispatch: [
      event(":scripts/reset", { "script-id": id, "silent?": true }),
      refetchDesk,
      event(":notifications/show", {
        "notification-id": DELETION_NOTICE,
        kind: ":info",
        message: isKept
          ? text("desk/left-to-others", "The script stays with the others who write in it")
          : text("desk/delete-scheduled", "Script was scheduled to be deleted"),
        "disappear-after": 5000,
      }),
    ],
  };
});

handle(":scripts/delete-failed", ({ text }, failure) => {
  const message =
    failure?.["mutation/error"] ?? text("desk/delete-failed", "Error deleting script, try again later.");
  return {
    dispatch: [
      event(":notifications/show", { "notification-id": DELETION_NOTICE, kind: ":error", message }),
      refetchDesk,
    ],
  };
});

// Unsent edits are no cache: they stay.
handle(":scripts/reset", ({ state, text }, { "script-id": id, "silent?": isSilent }): Effects => {
  const draftIds = [...(findScript(state, id)?.["draft-ids"] ?? [])];
  const paths = [
    ...draftIds.flatMap(
      (draftId) =>
        [
          [":drafts", draftId],
          [":draft-infos", draftId],
        ] as const,
    ),
    [":scripts", id] as const,
  ];
  const message = text("desk/cache-reset", "Successfully reset offline cache");
  return {
    "apply-ops": paths.map((path) => setAt(path, null)),
    "cache-write": { content: dict(paths.map((path): [Path, null] => [path, null])) },
    dispatch: isSilent
      ? []
      : [event(":notifications/show", { kind: ":info", message, "disappear-after": 5000 })],
  };
});
