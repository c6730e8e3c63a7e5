import { dict, getIn, type Path, ValueSet } from "@model/data";
import { hidesOutline, hidesScript } from "@model/merge/shown-part";
import type { Level } from "@model/sharing/roles";
import { accountByEmail, emailOf, mayWriteTo } from "@service/accounts/accounts";
import { textFor } from "@service/accounts/language";
import type { Account } from "@service/accounts/records";
import { type Addressee, addresseesOf } from "@service/contacts/addressees";
import { log } from "@service/log";
import { notify } from "@service/notifications/notify";
import { hourlyLimit } from "@service/requests/limits";
import { type SignedIn, serveAction, serveQuery, serveSubject } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  isText,
  notFound,
  optionalId,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import { publicAccount } from "@service/scripts/views";
import { newId } from "@service/storage/ids";
import { hashToken, randomToken } from "@service/storage/secrets";
import { collaboratorsOf, grants, scriptsOf } from "./access";
import { entriesAt, grantable, isSameLevel, levelOf, requireAdmin, requireManager, titleAt } from "./levels";
import { type Invitation, isPending } from "./records";

const MOST_INVITEES = 100;
const mayInviteMore = hourlyLimit(300);
export const mayInvite = (account: Account, email: string): boolean =>
  mayInviteMore(account.id) && mayWriteTo(account, email);
/** Who manages a team was named by the operator, or by somebody who was. */
export const mayInviteToTeam = (account: Account, email: string): boolean =>
  mayInviteMore(account.id) && mayWriteTo(account, email, true);

/** Those with an account of their own whom this one shares something with. */
export function coWriters({ store, account }: SignedIn) {
  const shared = [
    ...store
      .find(":collaborators", "account-id", account.id)
      .flatMap((own) => (own["revoked-at"] ? [] : grants(store, "project-id", own["project-id"]))),
    ...scriptsOf(store, account.id).flatMap((script) => collaboratorsOf(store, script, [])),
  ];
  return [...new Set(shared.map((grant) => grant["account-id"]))].flatMap((id) => {
    const other = store.get(":accounts", id);
    return other?.email && id !== account.id ? [other] : [];
  });
}

serveQuery(":current-account/contacts", (request) => {
  const accounts = coWriters(request);
  return dict<Path, unknown>([
    [[":current-account/contacts"], { "contact-ids": accounts.map(({ id }) => id) }],
    ...accounts.map((other) => [[":account-info", other.id], publicAccount(other, true)] as const),
  ]);
});

type Invitee = { readonly email: string; readonly info: Partial<Invitation["info"]> };

function addressBookInvitee({ name, email: typed }: Addressee): Invitee {
  const email = emailOf(typed);
  if (!email) throw refused(`${name || "A contact"} has no valid email address.`);
  return { email, info: name ? { invitee: name.slice(0, 200) } : {} };
}

/** One for each address. Who stands behind a typed address isn't told. */
export function inviteesOf(request: SignedIn, fields: Fields): Invitee[] {
  const given = fields["invitees"];
  const list = Array.isArray(given) || given instanceof ValueSet ? [...given] : [];
  if (list.length === 0) throw refused("Please choose whom to invite.");
  const tooMany = refused(`Please invite at most ${MOST_INVITEES} people at a time.`);
  if (list.length > MOST_INVITEES) throw tooMany;
  const known = coWriters(request);
  const invitees = list.map(fieldsOf).flatMap((invitee): Invitee | Invitee[] => {
    const addressees = addresseesOf(request, request.account.id, invitee);
    if (addressees) return addressees.map(addressBookInvitee);
    const account = known.find(({ id }) => id === optionalId(invitee, "account-id"));
    if (account) return { email: account.email, info: { "invitee-id": account.id } };
    const typed = optionalText(invitee, "email");
    const email = emailOf(typed);
    if (!email) throw refused("Please enter a valid email address.");
    const name = getIn(fields["guest-names"], [typed]);
    return { email, info: isText(name) && name.trim() ? { invitee: name.trim().slice(0, 200) } : {} };
  });
  if (invitees.length === 0) throw refused("Please choose whom to invite.");
  if (invitees.length > MOST_INVITEES) throw tooMany;
  return [...new Map(invitees.map((invitee) => [invitee.email, invitee])).values()];
}

const newInvitation = ({ account }: SignedIn, level: Level, info: Invitation["info"]): Invitation => ({
  ...level,
  id: newId(),
  "created-by": account.id,
  "inserted-at": new Date(),
  info,
});

/** Whoever is invited twice to the same has one invitation, which both mails lead to. Gives it with a new token. */
function invite(request: SignedIn, level: Level, email: string, info: Invitation["info"]): Invitation {
  const { store } = request;
  const earlier = store
    .find(":invitations", "email", email)
    .find(
      (other) => isPending(other) && isSameLevel(other, level) && !other.info["copy?"] === !info["copy?"],
    );
  const invitation = {
    ...newInvitation(request, level, info),
    email,
    ...(earlier && { id: earlier.id }),
  };
  const token = randomToken(18);
  store.transaction(() => {
    store.put(":invitations", invitation.id, invitation);
    store.put(":mailed-invitations", hashToken(token), { "invitation-id": invitation.id });
  });
  return { ...invitation, token };
}

/** Mails it, and tells those who have an account already. Gives whether the mail went out. */
export async function inviteByMail(
  request: SignedIn,
  level: Level,
  email: string,
  info: Invitation["info"],
  welcome?: string,
): Promise<boolean> {
  const invited = accountByEmail(request, email);
  const invitation = request.store.transaction(() => {
    const made = invite(request, level, email, info);
    const cause = { ...level, "performer-id": request.account.id, info: { "invitation-id": made.id } };
    if (invited?.["confirmed-at"])
      notify(request, { ...cause, kind: "invitation-received" }, [invited.id], { hasOwnMail: true });
    return made;
  });
  return wasMailed(request, email, invitation, welcome);
}

async function wasMailed(
  request: SignedIn,
  to: string,
  { info, token }: Invitation,
  welcome = "",
): Promise<boolean> {
  const { account, mail, url } = request;
  const text = textFor(accountByEmail(request, to) ?? account);
  const who = [info.inviter, info.title || text("untitled", "Untitled")];
  const subject = info["copy?"]
    ? text("mails/invited-to-copy", '%1 has invited you to copy "%2"', who)
    : text("mails/invited", '%1 has invited you to collaborate on "%2"', who);
  const way = info["guest?"]
    ? text("mails/guest-link", "You need no account. This link opens it, now and later:")
    : text("mails/accept-link", "Open this link to accept:");
  try {
    await mail({
      to,
      replyTo: account.email,
      subject,
      text: `${subject}.\n\n${welcome && `${welcome}\n\n`}${way}\n${url}/collaborate/${token}`,
    });
    return true;
  } catch (error) {
    log.error("An invitation could not be mailed", error);
    return false;
  }
}

declare module "@service/requests/registry" {
  interface Subjects {
    ":shared": { readonly level: Level };
    ":invitation": { readonly invitation: Invitation };
  }
}

serveSubject(":shared", (request, fields) => {
  const level = levelOf({
    "project-id": optionalId(fields, "project-id"),
    "script-id": optionalId(fields, "script-id"),
    "draft-id": optionalId(fields, "draft-id"),
  });
  requireAdmin(request, level);
  return { level, role: "admin" };
});

serveSubject(":invitation", (request, fields) => {
  const invitation = request.store.get(":invitations", requiredId(fields, "id"));
  if (!invitation) throw notFound();
  requireManager(request, invitation);
  return { invitation, role: "admin" };
});

serveAction(":invitations/create", async (request, params, { level }) => {
  const { store, account } = request;
  const fields = fieldsOf(params);
  if (!account["confirmed-at"]) throw refused("Please confirm your email address first.");
  const isLink = fields["link?"] === true;
  const isCopy = fields["copy?"] === true;
  const isGuest = fields["guests?"] === true && !isLink && !isCopy;
  if (level["project-id"] && (isGuest || isCopy))
    throw refused(isCopy ? "A project can't be copied by invitation." : "A project can't have guests.");
  const parts = store.get(":drafts", level["draft-id"])?.info["excerpt-config"];
  if (isCopy && (hidesScript(parts) || hidesOutline(parts)))
    throw refused("A branch copy that hides a part can't be copied by invitation.");
  const info = {
    role: grantable(fields["role"] ?? "author", isGuest),
    title: titleAt(store, level),
    inviter: account.name ?? account.email,
    ...(fields["board?"] === true && { "board?": true }),
    ...(isGuest && { "guest?": true }),
    ...(isCopy && { "copy?": true, "kest-month?": fields["kest-month?"] === true }),
  };
  if (isLink) {
    const description = optionalText(fields, "link-description", 500);
    const link = {
      ...newInvitation(request, level, { ...info, "link-description": description }),
      token: randomToken(18),
    };
    store.put(":invitations", link.id, link);
    return { updates: dict(entriesAt(request, level)), then: { "invitation-id": link.id } };
  }
  const invitees = inviteesOf(request, fields).filter(({ email }) => email !== account.email);
  if (invitees.length === 0) throw refused("You have access already.");
  if (!invitees.every(({ email }) => mayInvite(account, email)))
    throw refused("You have sent very many invitations. Please try again in an hour.");
  const notMailed: string[] = [];
  for (const { email, info: own } of invitees) {
    if (!(await inviteByMail(request, level, email, { ...info, ...own }))) notMailed.push(email);
  }
  return { updates: dict(entriesAt(request, level)), then: { "not-mailed": notMailed } };
});

serveAction(":invitations/revoke", (request, _, { invitation }) => {
  const { store } = request;
  store.put(":invitations", invitation.id, { ...invitation, "revoked-at": new Date() });
  return { updates: dict([...entriesAt(request, invitation), [[":invitations", invitation.id], null]]) };
});
