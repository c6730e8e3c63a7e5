import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { refetchDesk, topicFolderId } from "@client/core/records/desk-records";
import type { MutationRequest } from "@client/core/records/mutate";
import { type Action, action } from "@client/core/records/mutations";
import {
  changeScriptOps,
  type FolderId,
  findScript,
  type ProjectId,
  type ScriptId,
} from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { PromptRequest } from "@client/ui/interface-state";
import { lookup } from "@model/data";
import { currentProjectId, typedText, warning } from "../desk-state";
import { type Folder, folderPath, foldersOf } from "./project-records";

type Of = { readonly "folder-id": FolderId };
type InProject = { readonly "project-id": ProjectId };
/** Null is the project's root. */
type Move = Of & { readonly "parent-id": FolderId | null };
type ScriptMove = { readonly "script-id": ScriptId; readonly "folder-id": FolderId | null };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":folders/add": (folder: Omit<Folder, "id">) => object;
    ":folders/rename": (change: Of & { readonly label: string }) => object;
    ":folders/move": (move: Move) => object;
    ":folders/delete": (folder: Of) => object;
    ":scripts/set-folder": (move: ScriptMove) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":folders/add-prompt": InProject;
    /** Makes a folder with the typed name inside the one on screen. */
    ":folders/create": InProject;
    ":folders/rename-prompt": Of;
    ":folders/rename-confirm": Of;
    ":folders/delete-prompt": Of;
    ":folders/delete": Of;
    ":folders/deleted": Move & InProject & { readonly "script-ids"?: readonly ScriptId[] };
    ":folders/move": Move;
    ":scripts/set-folder": ScriptMove;
    ":scripts/set-folder-done": null;
    /** Names the folder that the script was in before. */
    ":scripts/set-folder-failed": ScriptMove & { readonly "mutation/error"?: string | null };
  }
}

const NAME = ":folders/name";
const MOVING_NOTICE = "moving-script";

type Context = Pick<HandlerContext, "state" | "text">;

/** The service answers with the project and its folders. */
const change = ({ text }: Context, asked: Action, options?: Partial<MutationRequest>): Effects => ({
  mutate: [
    {
      action: asked,
      "error-notice": {
        "default-message": text("desk/change-failed", "The change could not be saved. Please try again."),
      },
      ...options,
    },
  ],
});

const namePrompt = ({ text }: Context, name: string, asked: PromptRequest): AppEvent => {
  const caption = text("desk/folder-name", "Folder name");
  return event(":ui.prompt/open", {
    inputs: [{ "value-key": NAME, caption, "default-value": name }],
    ...asked,
  });
};

const renamePrompt = (context: Context, id: FolderId, name: string) =>
  namePrompt(context, name, {
    message: context.text("desk/rename-folder", "Rename folder"),
    then: event(":folders/rename-confirm", { "folder-id": id }),
  });

/** Why the folder can't have its name among its siblings. */
function nameProblem({ state, text }: Context, folder: Omit<Folder, "id"> & { readonly id?: FolderId }) {
  if (folder.label === "") return text("desk/folder-name-required", "Folder name is required");
  const isTaken = foldersOf(lookup(state.projects, folder["project-id"]), state.folders).some(
    (other) =>
      other.id !== folder.id &&
      (other["parent-id"] ?? null) === (folder["parent-id"] ?? null) &&
      other.label?.trim().toLowerCase() === folder.label.toLowerCase(),
  );
  return isTaken ? text("desk/folder-name-taken", "Folder name already exists") : undefined;
}

const findFolder = (state: State, id: FolderId) => lookup(state.folders, id) ?? undefined;

handle(":folders/add-prompt", (context, { "project-id": id }) => {
  const prompt = namePrompt(context, "", {
    message: context.text("desk/new-folder", "New Folder"),
    then: event(":folders/create", { "project-id": id }),
    "closed-by": ":folders/add",
  });
  return { dispatch: [prompt] };
});

handle(":folders/create", (context, { "project-id": projectId }) => {
  const { state } = context;
  const typed = typedText(state, NAME);
  const parentId = currentProjectId(state) === projectId ? topicFolderId(state.topic) : undefined;
  const folder = { "project-id": projectId, "parent-id": parentId ?? null, label: typed.trim() };
  const problem = nameProblem(context, folder);
  if (problem) return { dispatch: [warning(problem)] };
  return change(context, action(":folders/add", folder));
});

handle(":folders/rename-prompt", (context, { "folder-id": id }) => {
  const folder = findFolder(context.state, id);
  return folder && { dispatch: [renamePrompt(context, id, folder.label)] };
});

handle(":folders/rename-confirm", (context, { "folder-id": id }) => {
  const folder = findFolder(context.state, id);
  const typed = typedText(context.state, NAME);
  const label = typed.trim();
  if (!folder || label === folder.label) return;
  const problem = nameProblem(context, { ...folder, label });
  if (problem) return { dispatch: [renamePrompt(context, id, typed), warning(problem)] };
  const options = { "keep-as": [":folders", id, ":label"], refetch: refetchDesk };
  return {
    ...change(context, action(":folders/rename", { "folder-id": id, label }), options),
    "apply-ops": [setAt([":folders", id, ":label"], label)],
  };
});

handle(":folders/delete-prompt", ({ state, text }, { "folder-id": id }) => {
  const folder = findFolder(state, id);
  if (!folder) return;
  const parent = folder["parent-id"] && findFolder(state, folder["parent-id"]);
  const prompt = event(":ui.prompt/open", {
    message: text("desk/delete-folder", 'Delete folder "%1"?', [folder.label]),
    info: text(
      "desk/delete-folder-info",
      'Its scripts and subfolders will be moved to "%1". Nothing inside will be deleted.',
      [parent?.label ?? lookup(state.projects, folder["project-id"])?.name],
    ),
    "info-kind": ":warn",
    "ok-label": text("delete", "Delete"),
    then: event(":folders/delete", { "folder-id": id }),
  });
  return { dispatch: [prompt] };
});

handle(":folders/delete", (context, { "folder-id": id }) => {
  const folder = findFolder(context.state, id);
  if (!folder) return;
  const place = { "folder-id": id, "project-id": folder["project-id"], "parent-id": folder["parent-id"] };
  return change(context, action(":folders/delete", { "folder-id": id }), {
    then: event(":folders/deleted", place),
  });
});

handle(":folders/deleted", ({ state, text }, deleted) => {
  const {
    "folder-id": id,
    "project-id": projectId,
    "parent-id": parentId,
    "script-ids": moved = [],
  } = deleted;
  const above = parentId
    ? topic(":desk/project-folder", projectId, parentId)
    : topic(":desk", ":projects", projectId);
  const message = text("desk/folder-deleted", "Folder deleted");
  return {
    "apply-ops": [
      ...moved.flatMap((scriptId) => changeScriptOps(state, scriptId, { "folder-id": parentId })),
      { p: [":folders"], unset: id },
    ],
    dispatch: [
      event(":notifications/flash", { emoji: "🗑", message, "disappear-after": 2000 }),
      ...(topicFolderId(state.topic) === id ? [event(":transition", { topic: above })] : []),
      refetchDesk,
    ],
  };
});

handle(":folders/move", (context, { "folder-id": id, "parent-id": parentId }) => {
  const { state, text } = context;
  const folder = findFolder(state, id);
  if (!folder || id === parentId || (folder["parent-id"] ?? null) === parentId) return;
  const problem = folderPath(state.folders, parentId).includes(folder)
    ? text("desk/folder-into-itself", "A folder can't be moved into itself.")
    : nameProblem(context, { ...folder, "parent-id": parentId });
  if (problem) return { dispatch: [warning(problem)] };
  return change(context, action(":folders/move", { "folder-id": id, "parent-id": parentId }));
});

handle(":scripts/set-folder", ({ state, text }, { "script-id": id, "folder-id": folderId }) => {
  const script = findScript(state, id);
  const before = script?.["folder-id"] ?? null;
  if (!script?.["project-id"] || before === folderId) return;
  return {
    "dispatch-first": [
      event(":notifications/flash", {
        "notification-id": MOVING_NOTICE,
        message: text("desk/moving", "Moving..."),
        "working?": true,
        "disappear-after": null,
      }),
    ],
    "apply-ops": changeScriptOps(state, id, { "folder-id": folderId }),
    mutate: [
      {
        action: action(":scripts/set-folder", { "script-id": id, "folder-id": folderId }),
        queue: [":scripts", id],
        then: event(":scripts/set-folder-done"),
        "on-error": event(":scripts/set-folder-failed", { "script-id": id, "folder-id": before }),
      },
    ],
  };
});

const doneMoving = event(":notifications/dismiss", { "notification-id": MOVING_NOTICE, "force?": true });

handle(":scripts/set-folder-done", () => ({ dispatch: [doneMoving] }));

handle(":scripts/set-folder-failed", ({ state, text }, failure) => {
  const { "script-id": id, "folder-id": before, "mutation/error": reason } = failure;
  return {
    "apply-ops": changeScriptOps(state, id, { "folder-id": before }),
    dispatch: [
      doneMoving,
      // Perhaps a colleague has deleted the folder.
      refetchDesk,
      errorNotice(reason ?? text("desk/move-failed", "The script could not be moved.")),
    ],
  };
});
