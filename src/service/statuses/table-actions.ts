// Each action changes one entry of the stored table, so that two admins don't undo each other.

import { dict, isKeyword, type Keyword } from "@model/data";
import {
  cutStatusName,
  findStatus,
  newStatus,
  type Status,
  type Statuses,
  type StatusKind,
  statusKinds,
  statusOrder,
  withoutStatus,
  withStatus,
  withStatusOrder,
} from "@model/statuses/statuses";
import { projectFor } from "@service/desk/projects";
import { type ActionReply, type SignedIn, serveAction } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  optionalId,
  optionalText,
  Refusal,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import { scriptEntries } from "@service/scripts/views";
import { projectRole, scriptFor } from "@service/sharing/access";
import { implies } from "@service/sharing/records";
import { accountsAroundProject, accountsWithScript, windowsOf } from "./audience";
import { projectStatuses, scriptStatuses, statusEntries } from "./stored-statuses";

const MOST_OF_A_KIND = 100;

type Change = (statuses: Statuses) => Statuses;

function changeInProject(request: SignedIn, projectId: string, change: Change): ActionReply {
  const { store, account } = request;
  const project = projectFor(request, account.id, projectId, "admin");
  const statuses = change(projectStatuses(project));
  store.put(":projects", project.id, { ...project, info: { ...project.info, statuses } });
  const updates = dict(statusEntries(store, project.id));
  for (const window of windowsOf(request, accountsAroundProject(store, project.id)))
    window.send(":statuses/changed", { "project-id": project.id, statuses });
  return { updates };
}

function changeOfScript(request: SignedIn, scriptId: string, change: Change): ActionReply {
  const { store, account } = request;
  const projectId = scriptFor(store, account.id, scriptId, "readonly").script["project-id"];
  if (projectId) {
    if (!implies(projectRole(store, account.id, projectId), "admin"))
      throw refused("Only an admin of the project can change its statuses.");
    return changeInProject(request, projectId, change);
  }
  const { script } = scriptFor(store, account.id, scriptId, "author");
  const statuses = change(scriptStatuses(store, script));
  const changed = store.put(":scripts", script.id, { ...script, info: { ...script.info, statuses } });
  for (const window of windowsOf(request, accountsWithScript(store, script)))
    window.send(":statuses/changed", { "script-id": script.id, statuses });
  return { updates: dict(scriptEntries(request, account.id, changed)) };
}

function serveChange(
  id: Keyword,
  change: (statuses: Statuses, kind: StatusKind, fields: Fields) => Statuses,
) {
  serveAction(id, (request, params) => {
    const fields = fieldsOf(params);
    const kind = statusKinds.find((known) => known === fields["kind"]);
    if (!kind) throw new Refusal(400);
    const changed: Change = (statuses) => change(statuses, kind, fields);
    const scriptId = optionalId(fields, "script-id");
    return scriptId
      ? changeOfScript(request, scriptId, changed)
      : changeInProject(request, requiredId(fields, "project-id"), changed);
  });
}

function keywordIn(fields: Fields, name: string): Keyword {
  const value = requiredId(fields, name);
  if (!isKeyword(value)) throw new Refusal(400);
  return value;
}

function newName(fields: Fields): string {
  const name = cutStatusName(optionalText(fields, "label"));
  if (name === "") throw refused("Please enter a name.");
  return name;
}

serveChange(":status/change-attribute", (statuses, kind, fields) => {
  const entry = findStatus(statuses, kind, keywordIn(fields, "status-id"));
  if (!entry) throw refused("This status has been removed.");
  const changed: Status = {
    ...entry,
    ...("label" in fields && { label: newName(fields) }),
    ...("color" in fields && { color: fields["color"] === null ? null : keywordIn(fields, "color") }),
  };
  return withStatus(statuses, kind, changed);
});

// The window names the new status, so that it can be edited before the answer is there.
serveChange(":status/add", (statuses, kind, fields) => {
  const id = keywordIn(fields, "status-id");
  if (!/^:status-[\w-]+$/.test(id)) throw new Refusal(400);
  if (findStatus(statuses, kind, id)) return statuses;
  if (statusOrder(statuses, kind).length >= MOST_OF_A_KIND) throw refused("There are too many statuses.");
  return withStatus(statuses, kind, newStatus(kind, id));
});

serveChange(":status/remove", (statuses, kind, fields) =>
  withoutStatus(statuses, kind, keywordIn(fields, "status-id")),
);

serveChange(":statuses/set-order", (statuses, kind, { "new-order": order }) => {
  if (!Array.isArray(order)) throw new Refusal(400);
  return withStatusOrder(statuses, kind, order.filter(isKeyword));
});
