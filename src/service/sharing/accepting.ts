import { dict, type Path } from "@model/data";
import { implies, type Level, type Role } from "@model/sharing/roles";
import { colorOfWriter, writerColors } from "@model/sharing/writer-colors";
import { createAccount, endSessions } from "@service/accounts/accounts";
import type { Account } from "@service/accounts/records";
import { isConfirmed } from "@service/accounts/unconfirmed";
import { writeAuditLog } from "@service/audit-log/write";
import { signedInAccount } from "@service/drafts/topic";
import { markAnswered } from "@service/notifications/marks";
import { notify } from "@service/notifications/notify";
import { takeTagsAlong } from "@service/production/moved-tags";
import {
  type Request,
  type SignedIn,
  serveAction,
  serveMessage,
  servePublicQuery,
} from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  isText,
  notFound,
  optionalText,
  refused,
  requiredId,
  requiredText,
} from "@service/requests/request-checks";
import { copiedFields, copiedInfo, createScript } from "@service/scripts/new-script";
import type { Script } from "@service/scripts/records";
import { scriptEntries } from "@service/scripts/views";
import type { Service } from "@service/start";
import { takeStatusesAlong } from "@service/statuses/moved-statuses";
import { hashToken } from "@service/storage/secrets";
import type { Store } from "@service/storage/store";
import { addGrant, collaboratorsOf, grants } from "./access";
import { changeAccess } from "./change-access";
import { shareGuestScripts, takeGuestsPlace } from "./guest-heir";
import {
  draftsAround,
  entriesAt,
  firstDraftId,
  isSameLevel,
  levelOf,
  roleAt,
  scriptAt,
  titleAt,
} from "./levels";
import { type Collaborator, type Invitation, isGuest } from "./records";

const invitationByToken = (store: Store, token: string): Invitation | undefined =>
  store.find(":invitations", "token", token)[0] ??
  store.get(":invitations", store.get(":mailed-invitations", hashToken(token))?.["invitation-id"]);

const grantsOf = (store: Store, accountId: string, level: Level): Collaborator[] =>
  store.find(":collaborators", "account-id", accountId).filter((grant) => isSameLevel(grant, level));

const MOMENT_MS = 1000;

/**
 * What an admin took from somebody doesn't come back by a link that they already had, nor by one to a part of it. A mail
 * was meant for them.
 */
function wasTakenSince(store: Store, accountId: string, invitation: Invitation): boolean {
  const script = invitation.email ? undefined : scriptAt(store, invitation);
  const project = store.get(":projects", script?.["project-id"]);
  const places = [
    invitation,
    ...(script ? [{ "script-id": script.id }] : []),
    ...(project ? [{ "project-id": project.id }] : []),
  ];
  // Older versions noted the end of a project as if all its members had been sent away just then.
  const wasByEnd = (grant: Collaborator) =>
    grant["project-id"] && Number(project?.["deleted-at"]) - Number(grant["reduced-at"]) < MOMENT_MS;
  return places
    .flatMap((level) => grantsOf(store, accountId, level))
    .some(
      (grant) => grant["reduced-at"] && grant["reduced-at"] >= invitation["inserted-at"] && !wasByEnd(grant),
    );
}

/** Whoever has sent a branch copy away without themselves lets others in by their role in the main draft. */
function roleOfInviter(store: Store, invitation: Invitation): Role | undefined {
  const { "created-by": inviterId, "draft-id": draftId } = invitation;
  const draft = store.get(":drafts", draftId);
  const isOutside = draft?.["created-by"] === inviterId && Boolean(draft["hidden-collab-ids"]?.length);
  const mainId = isOutside ? scriptAt(store, invitation)?.["master-id"] : undefined;
  return roleAt(store, inviterId, invitation) ?? roleAt(store, inviterId, { "draft-id": mainId });
}

function isValid(store: Store, invitation: Invitation, accountId: string | undefined): boolean {
  if (invitation["revoked-at"] || titleAt(store, invitation) === undefined) return false;
  const guestId = invitation["guest-id"];
  // It holds only while its maker could make it again. A guest who is in already stays until they are removed.
  const hasLetIn = guestId !== undefined || invitation["accepted-at"] !== undefined;
  if (!hasLetIn && !implies(roleOfInviter(store, invitation), "admin")) return false;
  if (guestId && !invitation["accepted-at"] && !roleAt(store, guestId, invitation)) return false;
  return (
    !accountId ||
    !wasTakenSince(store, accountId, invitation) ||
    Boolean(roleAt(store, accountId, invitation))
  );
}

/** What an account finds on its desk. */
export const invitationsFor = (store: Store, { id, email, "confirmed-at": confirmedAt }: Account) =>
  confirmedAt
    ? store
        .find(":invitations", "email", email)
        .filter((invitation) => !invitation["accepted-at"] && isValid(store, invitation, id))
    : [];

/** What the holder of the token may know. */
function shownInvitation(store: Store, invitation: Invitation) {
  const { role, inviter, "guest?": guest, "copy?": copy, "board?": board } = invitation.info;
  return {
    ...levelOf(invitation),
    id: invitation.id,
    token: invitation.token,
    "accepted-at": invitation["accepted-at"],
    "first-draft-id": firstDraftId(store, invitation),
    info: {
      role,
      inviter,
      title: titleAt(store, invitation),
      subtitle: store.get(":scripts", invitation["script-id"])?.subtitle,
      "guest?": guest,
      "copy?": copy,
      "board?": board,
    },
  };
}

// Nobody can guess a token, so wrong ones needn't be slowed down: a whole class may open a link that was copied badly.
servePublicQuery(":invitations/by-token", ({ store, account }, given) => {
  const token = isText(given) && given.length < 100 ? given : "";
  const found = invitationByToken(store, token);
  // Without an info the client says that the invitation is no longer valid.
  const shown = found && isValid(store, found, account?.id) ? shownInvitation(store, found) : {};
  return dict([[[":invitations/by-token", token], shown]]);
});

/** The invitation, if it is meant for whoever asks: for the holder of its token, or for its address. */
function invitationFor({ store, account }: SignedIn, fields: Fields): Invitation {
  const token = optionalText(fields, "token", 100);
  const invitation = token
    ? invitationByToken(store, token)
    : store.get(":invitations", requiredId(fields, "id"));
  const isMine =
    token !== "" || (account["confirmed-at"] !== undefined && invitation?.email === account.email);
  if (!invitation || !isMine || !isValid(store, invitation, account.id))
    throw refused("This invitation is no longer valid.");
  if (invitation["accepted-at"]) throw refused("This invitation has already been accepted.");
  return invitation;
}

function grantsAround(store: Store, level: Level): readonly Collaborator[] {
  const script = scriptAt(store, level);
  return script
    ? collaboratorsOf(store, script, store.find(":drafts", "script-id", script.id))
    : grants(store, "project-id", level["project-id"]);
}

/** The one that the account has there already, else its usual one; if a co-writer has that, one that the fewest have. */
function colorFor(store: Store, accountId: string, level: Level): string {
  // Those who share only one of a project's scripts write there side by side with its members.
  const ofScripts = store
    .find(":scripts", "project-id", level["project-id"])
    .flatMap((script) => grantsAround(store, { "script-id": script.id }));
  const all = [...grantsAround(store, level), ...ofScripts];
  const own = writerColors.find((color) =>
    all.some((grant) => grant["account-id"] === accountId && grant.info["color"] === color),
  );
  const colorOf = (grant: Collaborator) => grant.info["color"] ?? colorOfWriter(grant["account-id"]);
  const uses = (color: string) =>
    new Set(all.flatMap((grant) => (colorOf(grant) === color ? grant["account-id"] : []))).size;
  const choices = [colorOfWriter(accountId), ...writerColors];
  return own ?? choices.reduce((best, color) => (uses(color) < uses(best) ? color : best));
}

function notifyOfNewcomer(service: Service, account: Account, invitation: Invitation): void {
  const { store } = service;
  const level = levelOf(invitation);
  const told = grantsAround(store, level)
    .map((other) => other["account-id"])
    .filter((id) =>
      implies(roleAt(store, id, level), id === invitation["created-by"] ? "readonly" : "admin"),
    );
  notify(service, { ...level, kind: "collab-joined", "performer-id": account.id }, told);
}

/**
 * Older and weaker grants further in would hold back what was given for the whole. They are raised as far as the
 * inviter could give them, but for those that an admin has lowered. A branch copy has people and roles of its own.
 */
function raiseNearer(store: Store, accountId: string, invitation: Invitation): void {
  const { role } = invitation.info;
  const level = levelOf(invitation);
  const mains = level["draft-id"] ? [] : draftsAround(store, level).filter(({ master }) => master);
  const nearer = mains.flatMap(({ id, "script-id": scriptId }) => [
    { "draft-id": id },
    { "script-id": scriptId },
  ]);
  for (const place of nearer)
    for (const own of grantsOf(store, accountId, place)) {
      const isHeldBack = !own["revoked-at"] && !own["reduced-at"] && !implies(own.role, role);
      if (isHeldBack && implies(roleAt(store, invitation["created-by"], place), "admin"))
        store.put(":collaborators", own.id, { ...own, role });
    }
}

/** Runs in `changeAccess`. */
function grant(service: Service, account: Account, invitation: Invitation): void {
  const { store } = service;
  const level = levelOf(invitation);
  const { role } = invitation.info;
  // The nearest grant counts, so a weaker one would take rights away.
  if (implies(roleAt(store, account.id, level), role) || wasTakenSince(store, account.id, invitation)) return;
  const existing = grantsOf(store, account.id, level).find((own) => !own["revoked-at"]);
  if (existing) store.put(":collaborators", existing.id, { ...existing, role, "kept-from": undefined });
  else addGrant(store, level, account.id, role, { color: colorFor(store, account.id, level) });
  raiseNearer(store, account.id, invitation);
  const script = scriptAt(store, invitation);
  const others = script?.["archived-by"]?.filter((id) => id !== account.id);
  if (script && others) store.put(":scripts", script.id, { ...script, "archived-by": others });
  if (!existing) notifyOfNewcomer(service, account, invitation);
  writeAuditLog(
    { store },
    { ...level, action: "access", "account-id": account.id, description: `Joined as ${role}` },
  );
}

function copyFor(request: SignedIn, invitation: Invitation): Script {
  const { store, documents, account } = request;
  const script = scriptAt(store, invitation);
  if (!script) throw notFound();
  const draftId = invitation["draft-id"] ?? script["master-id"];
  const { document } = documents.head(draftId);
  writeAuditLog(request, {
    action: "copy",
    "account-id": account.id,
    "draft-id": draftId,
    description: "By invitation",
  });
  // Whose work it was is the teacher's to know.
  const { "assigned-to": _, ...info } = copiedInfo(script);
  const { id } = createScript(request, account.id, {
    document,
    copiedFrom: draftId,
    fields: { ...copiedFields(script), info },
    // What the challenge teaches is offered in its drafts alone.
    draftInfo: invitation.info["kest-month?"] ? { "kest-month?": true } : {},
  });
  const move = { scriptId: id, from: script["project-id"], to: null, accountId: account.id };
  takeTagsAlong(request, move);
  takeStatusesAlong(request, move);
  return store.get(":scripts", id)!;
}

serveAction(":invitations/accept", (request, params) => {
  const { store, account, session } = request;
  // Whoever gets hold of a guest's link can sign in as that guest, who therefore never gets a second thing.
  if (isGuest(account)) throw refused("Please sign in to accept this invitation.");
  const found = invitationFor(request, fieldsOf(params));
  // Where mails are only kept on the machine, whoever sent one is likely to try its link, which works once.
  if (found.email && found["created-by"] === account.id)
    throw refused("You sent this invitation yourself. It stays open for whoever gets it.");
  const invitation = found.email ? { ...found, "accepted-at": new Date() } : found;
  const copy = changeAccess(request, account.id, () => {
    store.put(":invitations", invitation.id, invitation);
    markAnswered(request, invitation.id);
    // Anybody may have signed up with this address before its owner did, and would get in with them.
    if (!isConfirmed(account)) endSessions(request, account.id, session.id);
    if (invitation.info["copy?"]) return copyFor(request, invitation);
    const guestId = invitation["guest-id"];
    // What an admin has taken from the guest doesn't come back either.
    const role = (guestId && roleAt(store, guestId, invitation)) || invitation.info.role;
    grant(request, account, { ...invitation, info: { ...invitation.info, role } });
    if (guestId) takeGuestsPlace(request, guestId, account);
    return undefined;
  });
  return {
    updates: dict<Path, unknown>([
      [[":invitations", invitation.id], shownInvitation(store, invitation)],
      ...(copy ? scriptEntries(request, account.id, copy) : entriesAt(request, invitation)),
    ]),
    then: { id: invitation.id, "draft-id": copy?.["master-id"] ?? firstDraftId(store, invitation) },
  };
});

serveAction(":invitations/reject", (request, params) => {
  const invitation = invitationFor(request, fieldsOf(params));
  if (!invitation.email) return {};
  request.store.put(":invitations", invitation.id, { ...invitation, "revoked-at": new Date() });
  markAnswered(request, invitation.id);
  return { updates: dict([[[":invitations", invitation.id], null]]) };
});

/**
 * In whose name the work of a former guest is written: the guest's, also when they have lost access since, and that of
 * whoever brings it once an account has accepted the invitation.
 */
export function writerOfGuestWork({ store }: Service, token: string, bringer: Account): Account | undefined {
  const invitation = invitationByToken(store, token);
  if (!invitation?.["guest-id"]) return undefined;
  return invitation["accepted-at"] ? bringer : store.get(":accounts", invitation["guest-id"]);
}

// A guest who was removed has nothing left to accept, and once they have an account nobody signs in as the guest.
serveMessage(":sharing/bring-guest", (service, connection, payload) => {
  const account = signedInAccount(service, connection);
  const token = requiredText(fieldsOf(payload), "guest-token", 100);
  const guestId = invitationByToken(service.store, token)?.["guest-id"];
  if (!guestId || isGuest(account)) return;
  changeAccess(service, account.id, () => {
    const isNew = shareGuestScripts(service, guestId, account.id);
    if (isNew && !isConfirmed(account)) endSessions(service, account.id, connection.sessionId);
  });
});

/** The account that a guest's token stands for. It is made at the first visit, and has no address or password. */
export function guestByToken(request: Request, token: string): Account | undefined {
  const { store } = request;
  const invitation = invitationByToken(store, token);
  if (!invitation?.info["guest?"] || invitation["accepted-at"] || !isValid(store, invitation, undefined))
    return undefined;
  if (invitation["guest-id"]) return store.get(":accounts", invitation["guest-id"]);
  return changeAccess(request, "", () => {
    const name =
      invitation.info.invitee ??
      store.get(":accounts", invitation.info["invitee-id"])?.name ??
      invitation.email?.split("@")[0];
    const guest = { ...createAccount(request, ""), name, info: { "guest?": true } };
    store.put(":accounts", guest.id, guest);
    store.put(":invitations", invitation.id, { ...invitation, "guest-id": guest.id });
    grant(request, guest, invitation);
    return guest;
  });
}
