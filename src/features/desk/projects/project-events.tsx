import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { refetchDesk } from "@client/core/records/desk-records";
import { action } from "@client/core/records/mutations";
import { findScript, type ProjectId, scriptName } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { leavingInfo } from "@features/sharing/roles";
import { dict, getIn, lookup, type Path, values } from "@model/data";
import { currentProjectId, isConfirmedBy, setDeskState, typedText, warning } from "../desk-state";

type Of = { readonly "project-id": ProjectId };
/** Files that become the scripts of the new project. */
type Import = { readonly "bulk-import?"?: boolean; readonly items?: readonly File[] };

export type ProjectKind = ":bible" | ":folder";

type NewProject = {
  readonly name: string;
  readonly kind?: ProjectKind;
  readonly "duplicate-of"?: ProjectId;
  /** For staff: a series with the starter script, to try things in. */
  readonly "mando?"?: boolean;
};

export type NewProjectDialog = {
  readonly "open?"?: boolean;
  readonly "creating?"?: boolean;
  readonly error?: string | null;
};

declare module "../desk-state" {
  interface DeskState {
    readonly "projects/new"?: NewProjectDialog | null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":projects/create": (project: NewProject) => object;
    ":projects/rename": (change: Of & { readonly name: string }) => object;
    ":projects/archive": (project: Of) => object;
    ":projects/unarchive": (project: Of) => object;
    ":projects/delete": (project: Of) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":projects/new": null;
    ":projects.new/cancel": null;
    ":projects/create": Import & NewProject;
    /** The service adds the project's id. */
    ":projects/created": Import & Partial<Of>;
    ":projects/create-failed": { readonly "mutation/error"?: string | null };
    ":projects/?leave": Of;
    ":projects/leave": Of & { readonly "collab-id": string };
    ":projects/rename-prompt": Of;
    ":projects/rename-confirm": Of & { readonly name?: string };
    ":projects/archive": Of;
    ":projects/unarchive": Of;
    ":projects/delete-prompt": Of;
    ":projects/delete": Of;
    /** It is no longer one of the account's projects. */
    ":projects/deleted": Of;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":desk.projects/new": () => NewProjectDialog | null | undefined;
  }
}

pathQueries({ ":desk.projects/new": [":desk/state", ":projects/new"] });

const CONFIRMATION = ":projects/delete-confirmation";

const nameOf = (state: State, id: ProjectId): string => lookup(state.projects, id)?.name ?? "";
const dialogOf = (state: State): NewProjectDialog => state["desk/state"]?.["projects/new"] ?? {};
/**
 * Who has cancelled the dialog no longer waits for its project. What was asked for without the dialog has nothing to do
 * with one that was opened since.
 */
const isAwaited = ({ state, asked }: HandlerContext): boolean => {
  const { "creating?": isCreating, "open?": isOpen } = dialogOf(state);
  return Boolean(isCreating && !(isOpen && !dialogOf(asked)["open?"]));
};
const changeDialog = (state: State, changes: NewProjectDialog) =>
  setDeskState({ "projects/new": { ...dialogOf(state), ...changes } });

handle(":projects/new", () => ({ "apply-ops": setDeskState({ "projects/new": { "open?": true } }) }));
handle(":projects.new/cancel", () => ({ "apply-ops": setDeskState({ "projects/new": null }) }));

handle(":projects/create", ({ state, text }, { "bulk-import?": isImport = false, items = [], ...asked }) => {
  if (dialogOf(state)["creating?"] && !isImport) return;
  return {
    "apply-ops": changeDialog(state, { "creating?": true, error: null }),
    mutate: [
      {
        action: action(":projects/create", asked),
        "working-notice": Boolean(asked["duplicate-of"]) && text("desk/duplicating", "Duplicating..."),
        then: event(":projects/created", { "bulk-import?": isImport, items }),
        "on-error": event(":projects/create-failed"),
      },
    ],
  };
});

handle(
  ":projects/created",
  (context, { "project-id": id, "bulk-import?": isImport, items = [] }): Effects => {
    const { state } = context;
    const waits = isAwaited(context);
    if (!id) return { dispatch: [event(":projects/create-failed")] };
    const others = (state.desk?.["project-ids"] ?? []).filter((other) => other !== id);
    return {
      "apply-ops": [setAt([":desk", ":project-ids"], [...others, id])],
      dispatch: [
        ...(waits ? [event(":projects.new/cancel")] : []),
        refetchDesk,
        event(waits ? ":transition" : ":transition/offer", { topic: topic(":desk", ":projects", id) }),
        ...(isImport ? [event(":scripts.new/run-bulk-import", { "project-id": id, items })] : []),
      ],
    };
  },
);

handle(":projects/create-failed", (context, failure) => {
  const { state, text } = context;
  const error = failure?.["mutation/error"] ?? text("desk/project-create-failed", "Error creating project");
  if (!isAwaited(context)) return { dispatch: [errorNotice(error)] };
  return {
    "apply-ops": changeDialog(state, { "creating?": false, error }),
    dispatch: dialogOf(state)["open?"] ? [] : [errorNotice(error)],
  };
});

const cannotLeave = (text: HandlerContext["text"]) =>
  text("desk/leave-failed", "Unable to leave project. Please try again.");

handle(":projects/?leave", ({ state, text }, { "project-id": id }) => {
  const own = lookup(state.projects, id)?.["member-ids"]?.find(
    (memberId) =>
      getIn(state, [":projects/members", memberId, ":account-id"]) === state["current-account"]?.id,
  );
  if (!own) return { dispatch: [errorNotice(cannotLeave(text))] };
  const scripts = (lookup(state.projects, id)?.scripts ?? []).flatMap(
    (each) => findScript(state, each) ?? [],
  );
  const makers = scripts.flatMap((script) => script["unmerged-by"] ?? []);
  const prompt = event(":ui.prompt/open", {
    message: text("desk/leave-project", "Are you sure you want to leave this project?"),
    ...leavingInfo(text, {
      copies: makers.filter((maker) => maker === state["current-account"]?.id).length,
      owned: scripts.flatMap((script) => (script.role === "owner" ? scriptName(script, text) : [])),
    }),
    "ok-label": text("leave", "Leave"),
    then: event(":projects/leave", { "collab-id": own, "project-id": id }),
  });
  return { dispatch: [prompt] };
});

handle(":projects/leave", ({ text }, { "collab-id": collabId, "project-id": id }) => ({
  mutate: [
    {
      action: action(":collaborators/leave", { "collaborator-id": collabId }),
      then: event(":projects/deleted", { "project-id": id }),
      "error-notice": { "default-message": cannotLeave(text) },
    },
  ],
}));

handle(":projects/rename-prompt", ({ state, text }, { "project-id": id }) => {
  const prompt = event(":ui.prompt/open", {
    message: text("desk/rename-project", "Rename project"),
    inputs: [
      {
        "value-key": ":project-name",
        caption: text("desk/project-name", "Project Name"),
        "default-value": nameOf(state, id),
      },
    ],
    then: event(":projects/rename-confirm", { "project-id": id }),
  });
  return { dispatch: [prompt] };
});

handle(
  ":projects/rename-confirm",
  ({ state, text }, { "project-id": id, name: given }): Effects | undefined => {
    const name = (given ?? typedText(state, ":project-name")).trim();
    if (name === "") return { dispatch: [warning(text("desk/name-required", "Name is required!"))] };
    if (name === nameOf(state, id)) return undefined;
    const message = text("desk/project-renamed", "Project renamed");
    return {
      "apply-ops": [setAt([":projects", id, ":name"], name)],
      mutate: [
        {
          action: action(":projects/rename", { "project-id": id, name }),
          "keep-as": [":projects", id, ":name"],
          refetch: refetchDesk,
          then: event(":notifications/flash", { emoji: "✅", message, "disappear-after": 2000 }),
          "error-notice": { "default-message": text("desk/project-rename-failed", "Error renaming project") },
        },
      ],
    };
  },
);

for (const id of [":projects/archive", ":projects/unarchive"] as const) {
  handle(id, ({ text }, { "project-id": projectId }) => ({
    mutate: [
      {
        action: action(id, { "project-id": projectId }),
        "error-notice": {
          "default-message": text("desk/change-failed", "The change could not be saved. Please try again."),
        },
      },
    ],
  }));
}

const confirmationFor = ({ state, text }: HandlerContext, id: ProjectId): string =>
  `${text("desk/delete-phrase", "delete")} ${nameOf(state, id)}`;

handle(":projects/delete-prompt", (context, { "project-id": id }) => {
  const { state, text } = context;
  // The members are among those of each script.
  const isShared = [...values(state["scripts/stale"])].some(
    (script) => script["project-id"] === id && script["shared?"],
  );
  const prompt = event(":ui.prompt/open", {
    message: text("desk/delete-project", 'Delete Project "%1" ', [nameOf(state, id)]),
    info: [
      text("desk/delete-project-final", "Deleting this project is irreversible"),
      text("desk/delete-project-scripts", "All linked scripts will be archived"),
      ...(isShared
        ? [
            text(
              "desk/delete-project-members",
              "Others keep the scripts that they own or have written in. Members lose all the rest",
            ),
          ]
        : []),
      <span key="confirm">
        {text("desk/confirm-by-typing", "Please confirm by typing")} "
        <span className="desk-phrase">{confirmationFor(context, id)}</span>" {text("below", "below")}
      </span>,
    ],
    "info-kind": ":warn",
    inputs: [{ "value-key": CONFIRMATION, caption: text("confirmation", "Confirmation") }],
    "ok-label": text("delete", "Delete"),
    then: event(":projects/delete", { "project-id": id }),
    "closed-by": ":projects/delete",
  });
  return { dispatch: [prompt] };
});

handle(":projects/delete", (context, { "project-id": id }): Effects => {
  const { state, text } = context;
  const typed = typedText(state, CONFIRMATION);
  if (!isConfirmedBy(typed, confirmationFor(context, id))) {
    const problem = text("desk/invalid-confirmation", "Invalid delete confirmation");
    return { dispatch: [warning(problem)] };
  }
  return {
    mutate: [
      {
        action: action(":projects/delete", { "project-id": id }),
        then: event(":projects/deleted", { "project-id": id }),
        "error-notice": { "default-message": text("desk/project-delete-failed", "Error deleting project") },
      },
    ],
  };
});

handle(":projects/deleted", ({ state }, { "project-id": id }) => {
  const path: Path = [":projects", id];
  const toList = event(":transition", { topic: topic(":desk", ":projects") });
  return {
    "apply-ops": [{ p: [":projects"], unset: id }],
    "cache-write": { content: dict([[path, null]]) },
    dispatch: [...(currentProjectId(state) === id ? [toList] : []), refetchDesk],
  };
});
