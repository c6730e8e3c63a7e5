/*
 * Shapes the teams and organizations an account manages into what its clients receive, and answers
 * three queries. Both list queries run groupUpdates, so asking for either one brings teams and
 * organizations together. managedTeam and managedOrganization search only what managedBy returns
 * for the request's account, which makes the lookup the permission check as well. The stats query
 * goes through managedTeam before it counts anything.
 */
import { compareNames, dict, getIn, type Path } from "@model/data";
import { type SignedIn, type StateUpdates, serveQuery } from "@service/requests/registry";
import { notFound } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { addressOf, isActive, managedBy, membersOf } from "./membership";
import type { Membership, Organization, Team } from "./records";

/**
 * In milliseconds, to match getTime(): 30 days come to 2,592,000,000.
 */
const RECENTLY = 30 * 24 * 60 * 60_000;

/**
 * Without an account, be it because isActive fails or because the store has none, the address kept
 * on the membership is shown, and name and account-id stay undefined.
 */
function memberView(service: Service, membership: Membership) {
  // Whoever has been removed is still counted, but no longer followed.
  const account = isActive(membership) ? service.store.get(":accounts", membership["account-id"]) : undefined;
  return {
    email: account ? addressOf(service, membership) : membership.email,
    name: account?.name,
    "account-id": account?.id,
    admin: membership.admin,
    "confirmed-at": membership["confirmed-at"],
    "revoked-at": membership["revoked-at"],
  };
}

const teamView = (service: Service, team: Team) => ({
  id: team.id,
  name: team.name,
  "student-team?": team["student-team?"],
  members: membersOf(service, team.id).map((member) => memberView(service, member)),
  info: { capacity: team.capacity, "template-ids": team.templates.map((shared) => shared["template-id"]) },
  // Who manages it without being a member has none of them.
  templates: team.templates.flatMap(({ "template-id": templateId }) => {
    // flatMap swallows the empty array, so an id without a stored template is missing here but
    // still listed in info. With three ids and one template gone, info names three and this list
    // holds two.
    const template = service.store.get(":templates", templateId);
    return template ? { id: templateId, description: template.description } : [];
  }),
});

/**
 * Unlike teamView, this leaves out members for whom isActive fails. The teams are given by id
 * alone, so sorting has to come before the names are dropped.
 */
const organizationView = (service: Service, organization: Organization) => ({
  id: organization.id,
  name: organization.name,
  info: { "school?": organization["school?"] },
  "team-ids": service.store
    .find(":teams", "organization-id", organization.id)
    .toSorted((a, b) => compareNames(a.name, b.name))
    .map(({ id }) => id),
  members: membersOf(service, organization.id)
    .filter(isActive)
    .map((member) => memberView(service, member)),
});

/** All that the account manages. */
export function groupUpdates(request: SignedIn): StateUpdates {
  const { teams, organizations } = managedBy(request, request.account);
  return dict<Path, unknown>([
    [[":teams"], dict(teams.map((team) => [team.id, teamView(request, team)]))],
    [[":organizations"], dict(organizations.map((each) => [each.id, organizationView(request, each)]))],
  ]);
}

export function managedTeam(request: SignedIn, id: string): Team {
  const team = managedBy(request, request.account).teams.find((each) => each.id === id);
  // An unknown id and one that somebody else manages end alike, so the reply doesn't tell them
  // apart.
  if (!team) throw notFound();
  return team;
}

export function managedOrganization(request: SignedIn, id: string): Organization {
  const organization = managedBy(request, request.account).organizations.find((each) => each.id === id);
  if (!organization) throw notFound();
  return organization;
}

serveQuery(":teams", groupUpdates);
serveQuery(":organizations", groupUpdates);

serveQuery(":teams/stats", (request, id) => {
  const { store } = request;
  const team = managedTeam(request, String(id));
  const members = membersOf(request, team.id).filter(isActive);
  // Members whose account isn't in the store drop out here, so the last two counts may cover fewer
  // people than the first two: of five active members with one account missing, at most four can
  // be onboarded.
  const accounts = members.flatMap((member) => store.get(":accounts", member["account-id"]) ?? []);
  const since = Date.now() - RECENTLY;
  // One session used within the period is enough, and one used exactly 30 days ago no longer
  // counts.
  const wasThere = (accountId: string) =>
    store.find(":sessions", "account-id", accountId).some((login) => login["last-used-at"].getTime() > since);
  const stats = {
    "admin-members": members.filter(({ admin }) => admin).length,
    "non-admin-members": members.filter(({ admin }) => !admin).length,
    "onboarded-members": accounts.filter(({ settings }) => getIn(settings, [":onboarding", ":completed?"]))
      .length,
    "active-recently-members": accounts.filter((account) => wasThere(account.id)).length,
  };
  return dict([[[":teams/stats", team.id], stats]]);
});
