import { dict, type Path } from "@model/data";
import { implies } from "@model/sharing/roles";
import { writerColors } from "@model/sharing/writer-colors";
import { writeAuditLog } from "@service/audit-log/write";
import { projectEntries, projectFor } from "@service/desk/projects";
import { notify } from "@service/notifications/notify";
import {
  type ActionReply,
  type SignedIn,
  serveAction,
  serveMessage,
  serveQuery,
  serveSubject,
} from "@service/requests/registry";
import { type Fields, fieldsOf, notFound, refused, requiredId } from "@service/requests/request-checks";
import { scriptView } from "@service/scripts/views";
import { grants } from "./access";
import { changeAccess } from "./change-access";
import { entriesAt, grantable, levelOf, requireAdmin, requireManager, roleAt } from "./levels";
import type { Collaborator } from "./records";

serveQuery(":projects/collabs", (request, id) => {
  const { store, account } = request;
  const project = projectFor(request, account.id, String(id), "readonly");
  const ofScripts = store
    .find(":scripts", "project-id", project.id)
    .flatMap((script) => (script["deleted-at"] ? [] : scriptView(request, account.id, script).collaborators));
  const members = grants(store, "project-id", project.id);
  const all = new Map([...members, ...ofScripts].map((grant) => [grant.id, grant]));
  return dict<Path, unknown>([
    ...projectEntries(request, account.id, project),
    [[":projects/collabs", project.id], { "collab-ids": [...all.keys()] }],
    ...Array.from(all.values(), (grant) => [[":collaborators", grant.id], grant] as const),
  ]);
});

/** Stores a changed grant, in `changeAccess`. */
export function writeGrant(request: SignedIn, grant: Collaborator, change: Partial<Collaborator>): void {
  const { store, account } = request;
  const accountId = grant["account-id"];
  const changed = { ...grant, ...change };
  const isReduced = accountId !== account.id && (changed["revoked-at"] || !implies(changed.role, grant.role));
  store.put(":collaborators", grant.id, {
    ...grant,
    ...(isReduced && { "reduced-at": new Date() }),
    ...change,
  });
  const name = store.get(":accounts", accountId)?.name ?? "";
  const description = changed["revoked-at"] ? `Removed ${name}` : `Made ${name} ${changed.role}`;
  if (changed["revoked-at"] || changed.role !== grant.role)
    writeAuditLog(request, { ...levelOf(grant), action: "access", "account-id": account.id, description });
}

function changeGrant(request: SignedIn, grant: Collaborator, change: Partial<Collaborator>): ActionReply {
  const { store, account } = request;
  changeAccess(request, account.id, () => writeGrant(request, grant, change));
  const entries = roleAt(store, account.id, grant) ? entriesAt(request, grant) : [];
  return { updates: dict([...entries, [[":collaborators", grant.id], { ...grant, ...change }]]) };
}

function namedGrant({ store }: SignedIn, fields: Fields): Collaborator {
  const grant = store.get(":collaborators", requiredId(fields, "collaborator-id"));
  if (!grant || grant["revoked-at"]) throw notFound();
  return grant;
}

declare module "@service/requests/registry" {
  interface Subjects {
    ":grant": { readonly grant: Collaborator };
  }
}

serveSubject(":grant", (request, fields) => {
  const grant = namedGrant(request, fields);
  requireManager(request, grant);
  return { grant, role: "admin" };
});

serveAction(":collaborators/set-role", (request, params, { grant }) => {
  if (grant.role === "owner") throw refused("The owner's role can't be changed.");
  const role = grantable(fieldsOf(params)["role"], grant.info["guest?"] === true);
  // To take something away needs less.
  if (!implies(grant.role, role)) requireAdmin(request, grant);
  return changeGrant(request, grant, { role, "kept-from": undefined });
});

serveAction(":collaborators/set-color", (request, params, { grant }) => {
  const color = writerColors.find((known) => known === fieldsOf(params)["color"]);
  if (!color) throw refused("This color can't be given.");
  return changeGrant(request, grant, { info: { ...grant.info, color } });
});

serveAction(":collaborators/remove", (request, _, { grant }) => {
  if (grant.role === "owner") throw refused("The owner can't be removed.");
  return request.store.transaction(() => {
    const cause = { ...levelOf(grant), "performer-id": request.account.id };
    notify(request, { ...cause, kind: "collab-revoked" }, [grant["account-id"]]);
    return changeGrant(request, grant, { "revoked-at": new Date() });
  });
});

serveAction(":collaborators/leave", (request, params) => {
  const grant = namedGrant(request, fieldsOf(params));
  if (grant["account-id"] !== request.account.id) throw notFound();
  if (grant.role === "owner") throw refused("The owner can't leave.");
  return changeGrant(request, grant, { "revoked-at": new Date() });
});

// Rights are looked up for every message, so there is nothing to forget.
serveMessage(":authorization/invalidate-topic-cache", (_, connection, payload) =>
  connection.send(":backend/authorization-cache-invalidated", {
    "request-id": fieldsOf(payload)["request-id"],
  }),
);
