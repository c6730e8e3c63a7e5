// Each action changes one entry of the stored table, so that two admins don't undo each other.

import { dict, isKeyword, type Keyword, type Path } from "@model/data";
import { orderParagraphs } from "@model/document/paragraph";
import { beatsPath } from "@model/outline/cards";
import type { ActionOn } from "@model/sharing/rights";
import { implies } from "@model/sharing/roles";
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
import type { Project } from "@service/desk/records";
import { inTurns } from "@service/in-turns";
import {
  type ActionReply,
  type SignedIn,
  serveAction,
  serveQuery,
  serveSubject,
} from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalId,
  optionalText,
  Refusal,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { scriptEntries } from "@service/scripts/views";
import { projectRole, scriptFor } from "@service/sharing/access";
import { accountsAroundProject, accountsWithScript, windowsOf } from "./audience";
import { projectStatuses, scriptStatuses, statusEntries } from "./stored-statuses";

/**
 * Counted for each kind separately, so a project can have 100 for beats and 100 for drafts.
 */
const MOST_OF_A_KIND = 100;

/**
 * Is given the tables as they are stored when the action runs, not as the window last saw them.
 */
type Change = (statuses: Statuses) => Statuses;

declare module "@service/requests/registry" {
  interface Subjects {
    /** A script without a project has its own. */
    ":statuses": { readonly project: Project } | { readonly script: Script };
  }
}

// A script id goes before a project id. When the script belongs to a project, the role in that
// project decides, and the one in the script only helps to find it. A co-writer without a role in
// the project therefore gets here with `role` undefined, not with a 404.
serveSubject(":statuses", ({ store, account }, fields) => {
  const scriptId = optionalId(fields, "script-id");
  const found = scriptId ? scriptFor(store, account.id, scriptId, "readonly") : undefined;
  const projectId = found ? found.script["project-id"] : requiredId(fields, "project-id");
  // Whoever may write in a script without a project decides on its statuses.
  if (found && !projectId)
    return { script: found.script, role: implies(found.role, "author") ? "admin" : found.role };
  const project = store.get(":projects", projectId ?? undefined);
  const role = project && projectRole(store, account.id, project.id);
  // A project that doesn't exist, one that is deleted and one without a role for this account give
  // the same answer.
  if (!project || project["deleted-at"] || (!found && !role)) throw notFound();
  return { project, role };
});

/**
 * `change` runs before anything is stored or sent, so when it throws, the project stays as it was
 * and no window hears of it.
 */
function changeInProject(request: SignedIn, project: Project, change: Change): ActionReply {
  const { store } = request;
  const statuses = change(projectStatuses(project));
  store.put(":projects", project.id, { ...project, info: { ...project.info, statuses } });
  // Reads the project from the store again, so it has to come after `put`; `project` itself still
  // has the old statuses.
  const updates = dict(statusEntries(store, project.id));
  for (const window of windowsOf(request, accountsAroundProject(store, project.id)))
    window.send(":statuses/changed", { "project-id": project.id, statuses });
  return { updates };
}

/**
 * Only for a script without a project: `scriptStatuses` would otherwise return the project's
 * tables, and these would be stored in the script.
 */
function changeOfScript(request: SignedIn, script: Script, change: Change): ActionReply {
  const { store, account } = request;
  const statuses = change(scriptStatuses(store, script));
  // The answer is made from the record that `put` returns, since `script` is still the old one.
  const changed = store.put(":scripts", script.id, { ...script, info: { ...script.info, statuses } });
  for (const window of windowsOf(request, accountsWithScript(store, script)))
    window.send(":statuses/changed", { "script-id": script.id, statuses });
  return { updates: dict(scriptEntries(request, account.id, changed)) };
}

/**
 * Does what the actions on statuses have in common: it reads the kind, then lets `found` decide
 * whether the project or the script is stored. `change` itself only turns tables into tables.
 */
function serveChange(
  id: ActionOn<":statuses">,
  change: (statuses: Statuses, kind: StatusKind, fields: Fields) => Statuses,
) {
  serveAction(id, (request, params, found) => {
    const fields = fieldsOf(params);
    // Looking it up in the list, not just casting it, turns an unknown kind into a 400.
    const kind = statusKinds.find((known) => known === fields["kind"]);
    if (!kind) throw new Refusal(400);
    const changed: Change = (statuses) => change(statuses, kind, fields);
    return "script" in found
      ? changeOfScript(request, found.script, changed)
      : changeInProject(request, found.project, changed);
  });
}

function keywordIn(fields: Fields, name: string): Keyword {
  const value = requiredId(fields, name);
  if (!isKeyword(value)) throw new Refusal(400);
  return value;
}

/**
 * Tests for emptiness after the cut, because what remains is what gets stored.
 */
function newName(fields: Fields): string {
  const name = cutStatusName(optionalText(fields, "label"));
  if (name === "") throw refused("Please enter a name.");
  return name;
}

serveChange(":status/change-attribute", (statuses, kind, fields) => {
  const entry = findStatus(statuses, kind, keywordIn(fields, "status-id"));
  if (!entry) throw refused("This status has been removed.");
  // A field that isn't sent keeps its value. `color: null` is sent on purpose and takes the color
  // away, so `{ color: null }` leaves the label alone.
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
  // `:status-1` passes, `:done` and `:status-` don't, so a window can't add a status under the id
  // of a built-in one.
  if (!/^:status-[\w-]+$/.test(id)) throw new Refusal(400);
  // Stands before the limit, so that the same request sent twice changes nothing and succeeds even
  // with a full table.
  if (findStatus(statuses, kind, id)) return statuses;
  if (statusOrder(statuses, kind).length >= MOST_OF_A_KIND) throw refused("There are too many statuses.");
  return withStatus(statuses, kind, newStatus(kind, id));
});

// Only the table changes. Scripts and cards that have this status keep its id.
serveChange(":status/remove", (statuses, kind, fields) =>
  withoutStatus(statuses, kind, keywordIn(fields, "status-id")),
);

serveChange(":statuses/set-order", (statuses, kind, { "new-order": order }) => {
  // Entries that aren't keywords are dropped without an error; only something other than a list is
  // refused.
  if (!Array.isArray(order)) throw new Refusal(400);
  return withStatusOrder(statuses, kind, order.filter(isKeyword));
});

/** How many scripts have a status, or cards of their main drafts. */
serveQuery(":statuses/uses", async (request, kind, id, owner) => {
  const { store, documents, account } = request;
  // `owner` is the id of a project or of a script. This first look only tells which; `projectFor`
  // and `scriptFor` then check that the account may read it.
  const scripts = store.get(":projects", String(owner))
    ? store.find(":scripts", "project-id", projectFor(request, account.id, String(owner), "readonly").id)
    : [scriptFor(store, account.id, String(owner), "readonly").script];
  let count = 0;
  for await (const script of inTurns(scripts.filter((each) => !each["deleted-at"]))) {
    // The head can be read only once the draft is loaded. The steps of scripts stand in their
    // records, so they need no draft.
    if (kind === ":beat") await documents.load(script["master-id"], account.id);
    // One entry for each card, or a single one for the script: three cards with the status add 3,
    // a script at that step adds 1.
    const having =
      kind === ":beat"
        ? orderParagraphs(documents.head(script["master-id"]), beatsPath).map(({ status }) => status)
        : [script["current-status"]?.step];
    count += having.filter((each) => each === id).length;
  }
  return dict([[[":statuses/uses", kind, id, owner] as Path, { count }]]);
});
