import { dict, type Path } from "../../data";
import { attempt, emailOf } from "../accounts/accounts";
import {
  type Fields,
  fieldsOf,
  isText,
  notFound,
  optionalId,
  optionalText,
  Refusal,
  refused,
  requiredId,
} from "../check";
import { projectEntries, projectFor } from "../desk/projects";
import { unsubscribe } from "../drafts/editing";
import { newId } from "../ids";
import { log } from "../log";
import { type ActionReply, type SignedIn, serveAction, servePublicQuery, serveQuery } from "../registry";
import { scriptEntries } from "../scripts/views";
import { randomToken } from "../secrets";
import type { Service } from "../start";
import { draftFor, draftRole, scriptFor } from "./access";
import { type Collaborator, type Invitation, implies, isRole, type Level, type Role } from "./records";

type Entry = readonly [Path, unknown];
type Shared = { readonly level: Level; readonly title: string; readonly role: Role };

/** What is shared, if the account has at least this role for it. The nearest level that is named counts. */
function sharedBy(request: SignedIn, level: Level, least: Role): Shared {
  const { store, account } = request;
  if (level["draft-id"]) {
    const { draft, script, role } = draftFor(store, account.id, level["draft-id"], least);
    const title = draft.master ? script.title : (draft.description ?? script.title);
    return { level: { "draft-id": draft.id }, title, role };
  }
  if (level["script-id"]) {
    const { script, role } = scriptFor(store, account.id, level["script-id"], least);
    return { level: { "script-id": script.id }, title: script.title, role };
  }
  const project = projectFor(request, account.id, level["project-id"] ?? "", least);
  const own = store
    .find(":collaborators", "project-id", project.id)
    .find((record) => record["account-id"] === account.id && !record["revoked-at"]);
  return { level: { "project-id": project.id }, title: project.name, role: own?.role ?? least };
}

const levelOf = (fields: Fields): Level => ({
  "project-id": optionalId(fields, "project-id"),
  "script-id": optionalId(fields, "script-id"),
  "draft-id": optionalId(fields, "draft-id"),
});

/** The records that an invitation or a grant belongs to, as the account sees them now. */
function entriesAt(request: SignedIn, level: Level): Entry[] {
  const { store, account } = request;
  if (level["project-id"])
    return projectEntries(
      request,
      account.id,
      projectFor(request, account.id, level["project-id"], "readonly"),
    );
  const scriptId = level["script-id"] ?? store.get(":drafts", level["draft-id"])?.["script-id"] ?? "";
  return scriptEntries(request, account.id, scriptFor(store, account.id, scriptId, "readonly").script);
}

/** Roles that can be handed out; nobody gives more than they have. */
function grantable(value: unknown, own: Role): Role {
  const role = value ?? "author";
  if (!isRole(role) || role === "owner" || !implies(own, role)) throw refused("This role can't be given.");
  return role;
}

function inviteesOf(request: SignedIn, fields: Fields): { readonly email: string; readonly id?: string }[] {
  const invitees = fields["invitees"];
  const list = Array.isArray(invitees) ? invitees : invitees ? Array.from(invitees as Iterable<unknown>) : [];
  if (list.length === 0 || list.length > 100) throw refused("Please choose whom to invite.");
  return list.map((value) => {
    const invitee = fieldsOf(value);
    const account = request.store.get(":accounts", optionalId(invitee, "account-id"));
    const email = account?.email ?? emailOf(optionalText(invitee, "email"));
    if (!email) throw refused("Please enter a valid email address.");
    return { email, ...(account && { id: account.id }) };
  });
}

serveAction(":invitations/create", async (request, params) => {
  const { store, account, url } = request;
  const fields = fieldsOf(params);
  if (fields["copy?"] || fields["guests?"]) throw refused("This kind of invitation isn't available yet.");
  if (!account["confirmed-at"]) throw refused("Please confirm your email address first.");
  const { level, title, role: own } = sharedBy(request, levelOf(fields), "admin");
  const common = {
    role: grantable(fields["role"], own),
    title,
    inviter: account.name ?? account.email,
    ...(fields["board?"] === true && { "board?": true }),
  };
  const create = (more: Partial<Invitation>, info: Partial<Invitation["info"]>): Invitation => {
    const id = newId();
    return store.put(":invitations", id, {
      ...level,
      ...more,
      id,
      token: randomToken(18),
      "created-by": account.id,
      "inserted-at": new Date(),
      info: { ...common, ...info },
    });
  };
  if (fields["link?"] === true) {
    const invitation = create({}, { "link-description": optionalText(fields, "link-description", 500) });
    return { updates: dict(entriesAt(request, level)), then: { "invitation-id": invitation.id } };
  }
  const invitations = store.transaction(() =>
    inviteesOf(request, fields).map(({ email, id }) =>
      create({ email }, { invitee: email, ...(id && { "invitee-id": id }) }),
    ),
  );
  for (const invitation of invitations) {
    await request
      .mail({
        to: invitation.email!,
        subject: `${common.inviter} has invited you to write together`,
        text: `${common.inviter} has invited you to "${title || "Untitled"}".\n\nOpen this link to accept:\n${url}/collaborate/${invitation.token}`,
      })
      .catch((error: unknown) => log.error("A mail could not be sent", error));
  }
  return { updates: dict(entriesAt(request, level)) };
});

const isOpen = (invitation: Invitation | undefined): invitation is Invitation =>
  invitation !== undefined && !invitation["revoked-at"];

servePublicQuery(":invitations/by-token", async ({ store, address }, given) => {
  const token = isText(given) && given.length < 100 ? given : "";
  const found = await attempt(
    `invitation ${address}`,
    async () => store.find(":invitations", "token", token)[0],
  );
  // Without an info the client says that the invitation is no longer valid.
  const shown = isOpen(found) ? found : {};
  return dict([[[":invitations/by-token", token], shown]]);
});

/** The invitation, if it is meant for whoever asks: a link for its holder, a mail for its address. */
function invitationFor({ store, account }: SignedIn, fields: Fields): Invitation {
  const token = optionalText(fields, "token", 100);
  const invitation = token
    ? store.find(":invitations", "token", token)[0]
    : store.get(":invitations", requiredId(fields, "id"));
  const isMine =
    token !== "" || (account["confirmed-at"] !== undefined && invitation?.email === account.email);
  if (!isOpen(invitation) || !isMine) throw notFound();
  if (invitation.email && invitation["accepted-at"])
    throw refused("This invitation has already been accepted.");
  return invitation;
}

function grant({ store, account }: SignedIn, invitation: Invitation): Collaborator {
  const { "project-id": projectId, "script-id": scriptId, "draft-id": draftId } = invitation;
  const level: Level = draftId
    ? { "draft-id": draftId }
    : scriptId
      ? { "script-id": scriptId }
      : { "project-id": projectId };
  const existing = store
    .find(":collaborators", "account-id", account.id)
    .find(
      (record) =>
        !record["revoked-at"] &&
        record["draft-id"] === level["draft-id"] &&
        record["script-id"] === level["script-id"] &&
        record["project-id"] === level["project-id"],
    );
  // An old link never takes rights away.
  if (existing && implies(existing.role, invitation.info.role)) return existing;
  const id = existing?.id ?? newId();
  return store.put(":collaborators", id, {
    ...level,
    id,
    "account-id": account.id,
    role: invitation.info.role,
    "inserted-at": new Date(),
    info: existing?.info ?? {},
  });
}

/** Everybody with the script open fetches again who may see it. */
function tellWriters({ store, presence }: Service, level: Level): void {
  const scripts = level["project-id"]
    ? store.find(":scripts", "project-id", level["project-id"]).map(({ id }) => id)
    : [level["script-id"] ?? store.get(":drafts", level["draft-id"])?.["script-id"]];
  for (const scriptId of scripts) {
    for (const draft of store.find(":drafts", "script-id", scriptId)) {
      for (const connection of presence.watchers(draft.id))
        connection.send(":backend/draft-updated", { "script-id": scriptId, "draft-id": draft.id });
    }
  }
}

serveAction(":invitations/accept", (request, params): ActionReply => {
  const { store } = request;
  const invitation = invitationFor(request, fieldsOf(params));
  const accepted = store.transaction(() => {
    grant(request, invitation);
    return invitation.email
      ? store.put(":invitations", invitation.id, { ...invitation, "accepted-at": new Date() })
      : invitation;
  });
  tellWriters(request, invitation);
  return {
    updates: dict([...entriesAt(request, invitation), [[":invitations", invitation.id], accepted]]),
    then: { id: invitation.id },
  };
});

serveAction(":invitations/reject", (request, params) => {
  const invitation = invitationFor(request, fieldsOf(params));
  if (!invitation.email) return {};
  const rejected = { ...invitation, "revoked-at": new Date() };
  request.store.put(":invitations", invitation.id, rejected);
  return { updates: dict([[[":invitations", invitation.id], null]]) };
});

serveAction(":invitations/revoke", (request, params) => {
  const { store } = request;
  const invitation = store.get(":invitations", requiredId(fieldsOf(params), "id"));
  if (!invitation) throw notFound();
  sharedBy(request, invitation, "admin");
  store.put(":invitations", invitation.id, { ...invitation, "revoked-at": new Date() });
  return { updates: dict([...entriesAt(request, invitation), [[":invitations", invitation.id], null]]) };
});

serveQuery(":projects/collabs", (request, id) => {
  const { store, account } = request;
  const project = projectFor(request, account.id, String(id), "readonly");
  const records = store
    .find(":collaborators", "project-id", project.id)
    .filter((record) => !record["revoked-at"]);
  return dict<Path, unknown>([
    [[":projects/collabs", project.id], { "collab-ids": records.map((record) => record.id) }],
    ...records.map((record) => [[":collaborators", record.id], record] as const),
  ]);
});

/** Windows of drafts that their account may no longer see are closed at once. */
function closeLostDrafts(service: Service, accountId: string): void {
  const { store, presence, connections } = service;
  for (const connection of connections.ofAccount(accountId)) {
    for (const draftId of presence.draftsOf(connection)) {
      const draft = store.get(":drafts", draftId);
      const script = store.get(":scripts", draft?.["script-id"]);
      if (draft && script && draftRole(store, accountId, draft, script)) continue;
      unsubscribe(service, draftId, connection);
      connection.send(":transition", { topic: [":desk"] });
    }
  }
}

function collaboratorFor(
  request: SignedIn,
  fields: Fields,
): { readonly record: Collaborator; readonly own: Role } {
  const record = request.store.get(":collaborators", requiredId(fields, "collaborator-id"));
  if (!record || record["revoked-at"]) throw notFound();
  return { record, own: sharedBy(request, record, "admin").role };
}

function changeGrant(request: SignedIn, record: Collaborator, change: Partial<Collaborator>): ActionReply {
  const changed = request.store.put(":collaborators", record.id, { ...record, ...change });
  tellWriters(request, record);
  closeLostDrafts(request, record["account-id"]);
  const isOwn = record["account-id"] === request.account.id && changed["revoked-at"];
  return {
    updates: dict([...(isOwn ? [] : entriesAt(request, record)), [[":collaborators", record.id], changed]]),
  };
}

serveAction(":collaborators/set-role", (request, params) => {
  const fields = fieldsOf(params);
  const { record, own } = collaboratorFor(request, fields);
  if (record.role === "owner" || !implies(own, record.role)) throw refused("This role can't be changed.");
  return changeGrant(request, record, { role: grantable(fields["role"], own) });
});

serveAction(":collaborators/set-color", (request, params) => {
  const fields = fieldsOf(params);
  const { record } = collaboratorFor(request, fields);
  return changeGrant(request, record, {
    info: { ...record.info, color: optionalText(fields, "color", 100) },
  });
});

serveAction(":collaborators/remove", (request, params) => {
  const { record, own } = collaboratorFor(request, fieldsOf(params));
  if (record.role === "owner" || !implies(own, record.role)) throw refused("This role can't be changed.");
  return changeGrant(request, record, { "revoked-at": new Date() });
});

serveAction(":collaborators/leave", (request, params) => {
  const record = request.store.get(":collaborators", requiredId(fieldsOf(params), "collaborator-id"));
  if (record?.["account-id"] !== request.account.id) throw notFound();
  if (record.role === "owner")
    throw new Refusal(422, { "backend.mutations/error": "The owner can't leave." });
  return changeGrant(request, record, { "revoked-at": new Date() });
});
