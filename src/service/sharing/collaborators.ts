import { dict, type Path } from "@model/data";
import { implies } from "@model/sharing/roles";
import { writeAuditLog } from "@service/audit-log/write";
import { projectEntries, projectFor } from "@service/desk/projects";
import { allowedDraft, refuseAccess } from "@service/drafts/editing";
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
import {
  draftsAround,
  entriesAt,
  grantable,
  levelOf,
  requireAdmin,
  roleAt,
  tellDesks,
  tellWriters,
} from "./levels";
import { type Collaborator, colors } from "./records";
import { noteLastSeen } from "./unsent-words";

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

/** Changes a grant, and with it at once what the windows of its account can do. */
function changeGrant(request: SignedIn, grant: Collaborator, change: Partial<Collaborator>): ActionReply {
  const { store, connections, presence, account } = request;
  const accountId = grant["account-id"];
  const isOwn = accountId === account.id;
  const drafts = draftsAround(store, grant);
  const writable = () => drafts.filter(({ id }) => allowedDraft(request, accountId, id, "author"));
  const changed = { ...grant, ...change };
  store.transaction(() => {
    const before = writable();
    const isReduced = !isOwn && (changed["revoked-at"] || !implies(changed.role, grant.role));
    store.put(":collaborators", grant.id, { ...changed, ...(isReduced && { "reduced-at": new Date() }) });
    const name = store.get(":accounts", accountId)?.name ?? "";
    const description = changed["revoked-at"] ? `Removed ${name}` : `Made ${name} ${changed.role}`;
    if (changed["revoked-at"] || changed.role !== grant.role)
      writeAuditLog(request, { ...levelOf(grant), action: "access", "account-id": account.id, description });
    const after = new Set(writable());
    for (const draft of drafts) {
      const wasWritable = before.includes(draft);
      const windows = connections
        .ofAccount(accountId)
        .filter((each) => presence.watchers(draft.id).has(each));
      if (after.has(draft)) {
        if (!wasWritable)
          for (const each of windows) each.send(":backend/access-given", { topic: [":drafts", draft.id] });
      } else if (wasWritable || !allowedDraft(request, accountId, draft.id, "readonly")) {
        if (wasWritable) noteLastSeen(request, accountId, draft.id);
        for (const each of windows) refuseAccess(request, each, draft.id, isOwn);
      }
    }
    tellWriters(request, grant);
    if (!isOwn) tellDesks(request, accountId);
  });
  const entries = roleAt(store, account.id, grant) ? entriesAt(request, grant) : [];
  return { updates: dict([...entries, [[":collaborators", grant.id], changed]]) };
}

/** Ends every grant of a project that is being deleted; the asker's own goes last. */
export function endProjectGrants(request: SignedIn, projectId: string): void {
  const isOwn = (grant: Collaborator) => Number(grant["account-id"] === request.account.id);
  for (const grant of grants(request.store, "project-id", projectId).sort((a, b) => isOwn(a) - isOwn(b)))
    changeGrant(request, grant, { "revoked-at": new Date() });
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
  requireAdmin(request, grant);
  return { grant, role: "admin" };
});

serveAction(":collaborators/set-role", (request, params, { grant }) => {
  if (grant.role === "owner") throw refused("The owner's role can't be changed.");
  return changeGrant(request, grant, {
    role: grantable(fieldsOf(params)["role"], grant.info["guest?"] === true),
  });
});

serveAction(":collaborators/set-color", (request, params, { grant }) => {
  const color = colors.find((known) => known === fieldsOf(params)["color"]);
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
