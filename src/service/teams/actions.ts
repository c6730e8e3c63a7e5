import type { ActionOn } from "@model/sharing/rights";
import { emailOf } from "@service/accounts/accounts";
import { forgetWith } from "@service/accounts/forgetting";
import { mailPasswordReset } from "@service/accounts/password-reset";
import { type News, tellAbout } from "@service/requests/news";
import { type ActionReply, type SignedIn, serveAction, serveSubject } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalText,
  refused,
  requiredId,
  requiredText,
} from "@service/requests/request-checks";
import { atDesk } from "@service/sharing/news";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { shareTemplatesBy } from "@service/templates/lists";
import { addressesIn } from "./addresses";
import { mailInvitations } from "./invitation-mails";
import { addMembers, addressOf, isActive, managedBy, membersOf, sharedTemplateIds } from "./membership";
import type { Membership, Organization, SharedTemplate, Team } from "./records";
import { groupUpdates, managedOrganization, managedTeam } from "./views";

type Group = Team | Organization;
type Outcome = ActionReply["then"] | undefined;
type Run<Of> = (request: SignedIn, group: Of, fields: Fields) => Outcome | Promise<Outcome>;

declare module "@service/requests/registry" {
  interface Subjects {
    ":team": { readonly team: Team };
    ":organization": { readonly organization: Organization };
  }
}

serveSubject(":team", (request, fields) => ({
  team: managedTeam(request, requiredId(fields, "team-id")),
  role: "admin",
}));

serveSubject(":organization", (request, fields) => ({
  organization: managedOrganization(request, requiredId(fields, "organization-id")),
  role: "admin",
}));

const serveTeamAction = (id: ActionOn<":team">, run: Run<Team>): void =>
  serveAction(id, async (request, params, { team }) => {
    const then = await run(request, team, fieldsOf(params));
    return { updates: groupUpdates(request), then };
  });

const serveOrganizationAction = (id: ActionOn<":organization">, run: Run<Organization>): void =>
  serveAction(id, async (request, params, { organization }) => {
    const then = await run(request, organization, fieldsOf(params));
    return { updates: groupUpdates(request), then };
  });

/** What the account may manage, and which templates it has, may have changed. */
function newsFor(service: Service, accountIds: readonly (string | undefined)[]): readonly News[] {
  const windows = accountIds.flatMap((id) => (id ? service.connections.ofAccount(id) : []));
  return [{ windows, id: ":desk/refresh-current-account" }, atDesk(service, accountIds)];
}

/** Whoever shows a group to manage it; `formerId` may have done so until now. */
function toManagers(service: Service, groupId: string, formerId?: string): News {
  const above = service.store.get(":teams", groupId)?.["organization-id"] ?? "";
  const managers = [groupId, above].flatMap((id) => membersOf(service, id).filter(({ admin }) => admin));
  const ids = new Set([formerId, ...managers.map((member) => member["account-id"])]);
  const windows = [...ids].flatMap((id) => (id ? service.connections.ofAccount(id) : []));
  return { windows, id: ":teams/changed", "not-to-asker?": true };
}

tellAbout(":memberships", (service, { before, now }) => {
  const member = now ?? before;
  if (!member) return [];
  const accountId = member["account-id"];
  return [...newsFor(service, [accountId]), toManagers(service, member["group-id"], accountId)];
});
tellAbout(":teams", (service, { now }) => {
  if (!now) return [];
  const members = [now.id, now["organization-id"] ?? ""].flatMap((id) => membersOf(service, id));
  const accountIds = members.map((member) => member["account-id"]);
  return [...newsFor(service, accountIds), toManagers(service, now.id)];
});

function namedMember(service: Service, group: Group, fields: Fields): Membership {
  const email = emailOf(requiredText(fields, "email"));
  const member = membersOf(service, group.id).find(
    (each) => isActive(each) && addressOf(service, each) === email,
  );
  if (!member) throw notFound();
  return member;
}

function nameIn(fields: Fields): string {
  const name = optionalText(fields, "name", 200).trim();
  if (name === "") throw refused("Please enter a name.");
  return name;
}

async function addAndInvite(request: SignedIn, group: Group, fields: Fields, admin: boolean) {
  const { valid, invalid } = addressesIn(fields);
  const { added, duplicates } = addMembers(request, group.id, valid, admin);
  return {
    "valid-emails": added,
    "invalid-emails": invalid,
    "duplicate-emails": duplicates,
    "not-mailed": await mailInvitations(request, group.name, added),
  };
}

/** An admin who has no account yet may never come. Those of a team's organisation can always step in. */
function refuseLastAdmin(service: Service, group: Group, leaving: Membership): void {
  const organizationId = "organization-id" in group ? group["organization-id"] : undefined;
  const remains = (groupId: string) =>
    membersOf(service, groupId).some(
      (other) => other.id !== leaving.id && other.admin && other["account-id"] && isActive(other),
    );
  if (leaving.admin && !remains(group.id) && !(organizationId && remains(organizationId)))
    throw refused("At least one admin has to remain.");
}

function setTemplates(service: Service, team: Team, templates: readonly SharedTemplate[]): void {
  service.store.put(":teams", team.id, { ...team, templates });
}

function removeMember(request: SignedIn, group: Group, fields: Fields): undefined {
  const { store } = request;
  const member = namedMember(request, group, fields);
  if (member["account-id"] === request.account.id) throw refused("You can't remove yourself.");
  refuseLastAdmin(request, group, member);
  store.put(":memberships", member.id, {
    ...member,
    email: addressOf(request, member),
    "revoked-at": new Date(),
  });
}

serveTeamAction(":team/add-member", async (request, team, fields) => {
  const outcome = await addAndInvite(request, team, fields, false);
  const seatsTaken = membersOf(request, team.id).filter(({ admin }) => !admin).length;
  return {
    ...outcome,
    "student-team?": team["student-team?"],
    "over-capacity?": seatsTaken > (team.capacity ?? Number.POSITIVE_INFINITY),
  };
});

serveTeamAction(":team/remove-member", removeMember);

serveTeamAction(":team/set-admin", (request, team, fields) => {
  const { store, account } = request;
  const member = namedMember(request, team, fields);
  const admin = fields["admin?"] === true;
  const managesAbove = managedBy(request, account).organizations.some(
    ({ id }) => id === team["organization-id"],
  );
  if (member["account-id"] === account.id && !managesAbove) throw refused("You can't change your own role.");
  if (!admin) refuseLastAdmin(request, team, member);
  store.put(":memberships", member.id, { ...member, admin });
  return undefined;
});

async function reinvite(request: SignedIn, team: Team, members: readonly Membership[]) {
  const emails = members.filter((each) => isActive(each) && !each["confirmed-at"]).map(({ email }) => email);
  const notMailed = await mailInvitations(request, team.name, emails);
  return { "mailed-count": emails.length - notMailed.length, "not-mailed": notMailed };
}

serveTeamAction(":team/reinvite-members", (request, team) =>
  reinvite(request, team, membersOf(request, team.id)),
);

serveTeamAction(":team/reinvite-member", (request, team, fields) =>
  reinvite(request, team, [namedMember(request, team, fields)]),
);

serveTeamAction(":team/reset-member-password", async (request, team, fields) => {
  const student = request.store.get(":accounts", namedMember(request, team, fields)["account-id"]);
  if (!team["student-team?"] || !student)
    throw refused("Only a student with an account can be sent this mail.");
  if (!(await mailPasswordReset(request, student)))
    throw refused("The mail could not be sent. Try again later.");
  return undefined;
});

serveTeamAction(":teams/rename", ({ store }, team, fields) => {
  store.put(":teams", team.id, { ...team, name: nameIn(fields) });
  return undefined;
});

const without = (team: Team, templateId: string) =>
  team.templates.filter((shared) => shared["template-id"] !== templateId);

serveTeamAction(":team/add-template", (request, team, fields) => {
  const { store, account } = request;
  const id = requiredId(fields, "template-id");
  if (store.get(":templates", id)?.["account-id"] !== account.id)
    throw refused("Only your own templates can be shared.");
  setTemplates(request, team, [...without(team, id), { "template-id": id }]);
  return undefined;
});

serveTeamAction(":team/remove-template", (request, team, fields) => {
  setTemplates(request, team, without(team, requiredId(fields, "template-id")));
  return undefined;
});

serveOrganizationAction(":organization/create-team", (request, organization, fields) => {
  const id = newId();
  request.store.put(":teams", id, {
    id,
    name: nameIn(fields),
    "organization-id": organization.id,
    "student-team?": organization["school?"],
    capacity: organization.capacity,
    templates: [],
  });
  return { "team-id": id };
});

serveOrganizationAction(":organization/add-admin", (request, organization, fields) =>
  addAndInvite(request, organization, fields, true),
);

serveOrganizationAction(":organization/remove-admin", removeMember);

forgetWith(":accounts", ":memberships", "account-id");

shareTemplatesBy(sharedTemplateIds);
