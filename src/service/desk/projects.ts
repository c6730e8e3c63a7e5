import { compareNames, dict, type Path } from "@model/data";
import { implies, type Role } from "@model/sharing/roles";
import { keepersOf, keepForMembers } from "@service/accounts/closing/heirs";
import { finishInTurns } from "@service/in-turns";
import { takeCardsAlong } from "@service/outline/season-cards";
import { takeTagsAlong } from "@service/production/moved-tags";
import {
  type ActionReply,
  type SignedIn,
  serveAction,
  serveQuery,
  serveSubject,
} from "@service/requests/registry";
import {
  fieldsOf,
  notFound,
  optionalId,
  refused,
  requiredId,
  requiredText,
  tooWeak,
} from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { scriptEntries } from "@service/scripts/views";
import { archiveFor, grants, pendingInvitations, projectRole, scriptFor } from "@service/sharing/access";
import { changeAccess } from "@service/sharing/change-access";
import { writeGrant } from "@service/sharing/collaborators";
import type { Service } from "@service/start";
import { takeStatusesAlong } from "@service/statuses/moved-statuses";
import { statusEntries } from "@service/statuses/stored-statuses";
import { newId } from "@service/storage/ids";
import type { Folder, Project } from "./records";

type Entry = readonly [Path, unknown];

/** The project, if the account has at least this role in it. */
export function projectFor({ store }: Service, accountId: string, id: string, least: Role): Project {
  const project = store.get(":projects", id);
  const role = project && !project["deleted-at"] ? projectRole(store, accountId, id) : undefined;
  if (!project || !role) throw notFound();
  if (!implies(role, least)) throw tooWeak();
  return project;
}

/** Nothing once it was deleted, or moved to another project. */
export function scheduleOf({ store }: Service, project: Project): Script | undefined {
  const script = store.get(":scripts", project["schedule-script-id"]);
  return script?.["project-id"] === project.id && !script["deleted-at"] ? script : undefined;
}

/** A project with its members and folders, as this account sees them. */
export function projectEntries({ store }: Service, accountId: string, project: Project): Entry[] {
  const members = store
    .find(":collaborators", "project-id", project.id)
    .filter((record) => !record["revoked-at"]);
  const folders = store
    .find(":folders", "project-id", project.id)
    .toSorted((a, b) => compareNames(a.label, b.label));
  const role = projectRole(store, accountId, project.id);
  const invitations = implies(role, "admin") ? pendingInvitations(store, "project-id", project.id) : [];
  const record = {
    ...project,
    role,
    "folder-ids": folders.map(({ id }) => id),
    "member-ids": members.map(({ id }) => id),
    scripts: store
      .find(":scripts", "project-id", project.id)
      .filter((script) => !script["deleted-at"])
      .map(({ id }) => id),
    "invite-ids": invitations.map(({ id }) => id),
  };
  return [
    [[":projects", project.id], record],
    ...statusEntries(store, project.id),
    ...members.flatMap((member): Entry[] => [
      [[":projects/members", member.id], member],
      [[":collaborators", member.id], member],
    ]),
    ...folders.map((folder): Entry => [[":folders", folder.id], folder]),
    ...invitations.map((invitation): Entry => [[":invitations", invitation.id], invitation]),
  ];
}

export const projectsOf = ({ store }: Service, accountId: string): Project[] =>
  store.find(":collaborators", "account-id", accountId).flatMap((record) => {
    const project = record["revoked-at"] ? undefined : store.get(":projects", record["project-id"]);
    return project && !project["deleted-at"] ? [project] : [];
  });

const withProject = (request: SignedIn, project: Project, others: readonly Entry[] = []): ActionReply => ({
  updates: dict([...projectEntries(request, request.account.id, project), ...others]),
});

declare module "@service/requests/registry" {
  interface Subjects {
    ":project": { readonly project: Project };
    ":folder": { readonly folder: Folder; readonly project: Project };
  }
}

const projectWithRole = (request: SignedIn, id: string) => ({
  project: projectFor(request, request.account.id, id, "readonly"),
  role: projectRole(request.store, request.account.id, id),
});

serveSubject(":project", (request, fields) => projectWithRole(request, requiredId(fields, "project-id")));

serveSubject(":folder", (request, fields) => {
  const folder = request.store.get(":folders", requiredId(fields, "folder-id"));
  if (!folder) throw notFound();
  return { folder, ...projectWithRole(request, folder["project-id"]) };
});

serveQuery(":projects", (request, id) => {
  const project = projectFor(request, request.account.id, String(id), "readonly");
  return dict(projectEntries(request, request.account.id, project));
});

serveAction(":projects/rename", (request, params, { project }) => {
  const name = requiredText(fieldsOf(params), "name", 500).trim();
  if (name === "") throw refused("Please enter a name.");
  return withProject(request, request.store.put(":projects", project.id, { ...project, name }));
});

for (const id of [":projects/archive", ":projects/unarchive"] as const) {
  serveAction(id, (request, _, { project }) => {
    const changed = { ...project, "archived?": id === ":projects/archive" };
    return withProject(request, request.store.put(":projects", project.id, changed));
  });
}

// Its scripts stay with those who write in them, and are archived for the one who has deleted it.
serveAction(":projects/delete", async (request, _, { project }) => {
  const { store, account } = request;
  const keepers = new Map<string, ReadonlySet<string>>();
  for (const script of store.find(":scripts", "project-id", project.id))
    if (!script["deleted-at"]) keepers.set(script.id, await finishInTurns(keepersOf(request, script)));
  projectFor(request, account.id, project.id, "admin");
  changeAccess(request, account.id, () => {
    for (const script of store.find(":scripts", "project-id", project.id)) {
      if (script["deleted-at"]) continue;
      keepForMembers(store, script, new Set([account.id, ...(keepers.get(script.id) ?? [])]));
      archiveFor(store, script, account.id);
    }
    // Everybody loses it, but nobody is sent away: a link to one of its scripts still lets them in.
    for (const grant of grants(store, "project-id", project.id))
      writeGrant(request, grant, { "revoked-at": new Date(), "reduced-at": grant["reduced-at"] });
    store.put(":projects", project.id, { ...project, "deleted-at": new Date() });
  });
  return {};
});

/** Names of folders that stand side by side differ, however they are written. */
const isTaken = ({ store }: Service, folder: Omit<Folder, "id">, ownId?: string): boolean =>
  store
    .find(":folders", "project-id", folder["project-id"])
    .some(
      (other) =>
        other.id !== ownId &&
        other["parent-id"] === folder["parent-id"] &&
        other.label.trim().toLowerCase() === folder.label.trim().toLowerCase(),
    );

function freeLabel(service: Service, folder: Omit<Folder, "id">, ownId?: string): string {
  const label = folder.label.trim();
  if (label === "") throw refused("Please enter a name.");
  if (isTaken(service, folder, ownId)) throw refused("Folder name already exists");
  return label;
}

/** A folder that has to go where its name is taken gets a number. */
function withNumber(service: Service, folder: Folder): Folder {
  let named = folder;
  for (let number = 2; isTaken(service, named, folder.id); number++)
    named = { ...folder, label: `${folder.label} (${number})` };
  return named;
}

serveAction(":folders/add", (request, params, { project }) => {
  const fields = fieldsOf(params);
  const parentId = optionalId(fields, "parent-id") ?? null;
  if (parentId && request.store.get(":folders", parentId)?.["project-id"] !== project.id) throw notFound();
  const folder = {
    "project-id": project.id,
    "parent-id": parentId,
    label: requiredText(fields, "label", 500),
  };
  const id = newId();
  request.store.put(":folders", id, { ...folder, id, label: freeLabel(request, folder) });
  return { ...withProject(request, project), then: { "folder-id": id } };
});

serveAction(":folders/rename", (request, params, { folder, project }) => {
  const renamed = { ...folder, label: requiredText(fieldsOf(params), "label", 500) };
  request.store.put(":folders", folder.id, { ...renamed, label: freeLabel(request, renamed, folder.id) });
  return withProject(request, project);
});

serveAction(":folders/move", (request, params, { folder, project }) => {
  const { store } = request;
  const parentId = optionalId(fieldsOf(params), "parent-id") ?? null;
  if (parentId && store.get(":folders", parentId)?.["project-id"] !== project.id) throw notFound();
  for (let above = parentId; above; above = store.get(":folders", above)?.["parent-id"] ?? null) {
    if (above === folder.id) throw refused("A folder can't be moved into itself.");
  }
  const moved = { ...folder, "parent-id": parentId };
  store.put(":folders", folder.id, { ...moved, label: freeLabel(request, moved, folder.id) });
  return withProject(request, project);
});

serveAction(":folders/delete", (request, _, { folder, project }) => {
  const { store } = request;
  const scripts = store
    .find(":scripts", "project-id", project.id)
    .filter((script) => script["folder-id"] === folder.id);
  store.transaction(() => {
    for (const script of scripts)
      store.put(":scripts", script.id, { ...script, "folder-id": folder["parent-id"] });
    store.remove(":folders", folder.id);
    for (const child of store.find(":folders", "project-id", project.id))
      if (child["parent-id"] === folder.id)
        store.put(":folders", child.id, withNumber(request, { ...child, "parent-id": folder["parent-id"] }));
  });
  const moved = scripts.flatMap(({ id }) =>
    scriptEntries(request, request.account.id, store.get(":scripts", id)!),
  );
  return {
    ...withProject(request, project, [[[":folders", folder.id], null], ...moved]),
    then: { "script-ids": scripts.map(({ id }) => id) },
  };
});

serveAction(":scripts/set-folder", (request, params, { script }) => {
  const { store, account } = request;
  const folderId = optionalId(fieldsOf(params), "folder-id") ?? null;
  if (folderId && store.get(":folders", folderId)?.["project-id"] !== script["project-id"])
    throw refused("This folder has been deleted.");
  const moved = store.put(":scripts", script.id, { ...script, "folder-id": folderId });
  return { updates: dict(scriptEntries(request, account.id, moved)) };
});

serveAction(":scripts/move-to-project", async (request, params, { script: given }) => {
  const { store, account } = request;
  const project = projectFor(request, account.id, requiredId(fieldsOf(params), "project-id"), "author");
  if (given["project-id"] === project.id) return {};
  const keepers = new Set(await finishInTurns(keepersOf(request, given)));
  keepers.delete(account.id);
  const { script } = scriptFor(store, account.id, given.id, "admin");
  const moved = changeAccess(request, account.id, () => {
    keepForMembers(store, script, keepers, project.id);
    const change = { scriptId: script.id, from: script["project-id"], to: project.id, accountId: account.id };
    takeTagsAlong(request, change);
    takeCardsAlong(request, change);
    takeStatusesAlong(request, change);
    if (script.info["schedule?"] && !scheduleOf(request, project))
      store.put(":projects", project.id, {
        ...(store.get(":projects", project.id) ?? project),
        "schedule-script-id": script.id,
      });
    return store.put(":scripts", script.id, { ...script, "project-id": project.id, "folder-id": null });
  });
  const now = store.get(":projects", project.id) ?? project;
  return withProject(request, now, scriptEntries(request, account.id, moved));
});
