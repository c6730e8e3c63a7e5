import type { Account } from "@service/accounts/records";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import type { Membership, Organization, Team } from "./records";

export const isActive = (membership: Membership): boolean => !membership["revoked-at"];

/** Removed ones too, in the order in which they were added. */
export const membersOf = ({ store }: Service, groupId: string): Membership[] =>
  store.find(":memberships", "group-id", groupId).toSorted((a, b) => a.position - b.position);

/** A tied member goes by the address that the account has now. */
export const addressOf = ({ store }: Service, membership: Membership): string =>
  store.get(":accounts", membership["account-id"])?.email ?? membership.email;

/**
 * Ties what waits under the account's address to it. Anybody can sign up with any address, so it must be confirmed; and
 * only the account's own visit does it, since a tie tells the group's admins who has the address.
 */
function tieMemberships({ store }: Service, account: Account): void {
  if (!account["confirmed-at"]) return;
  for (const waiting of store.find(":memberships", "email", account.email)) {
    if (waiting["account-id"] || !isActive(waiting)) continue;
    const earlier = store
      .find(":memberships", "account-id", account.id)
      .find((other) => other["group-id"] === waiting["group-id"]);
    store.transaction(() => {
      // The account was in the group under its former address.
      if (earlier) store.remove(":memberships", earlier.id);
      const admin = waiting.admin || Boolean(earlier?.admin && isActive(earlier));
      const tied = { ...waiting, admin, "account-id": account.id, "confirmed-at": new Date() };
      store.put(":memberships", tied.id, tied);
    });
  }
}

function membershipsOf(service: Service, account: Account): Membership[] {
  tieMemberships(service, account);
  return service.store.find(":memberships", "account-id", account.id).filter(isActive);
}

export type Added = { readonly added: readonly string[]; readonly duplicates: readonly string[] };

/** Who was removed before gets the same record back. A plain member can become an admin. */
export function addMembers(
  service: Service,
  groupId: string,
  emails: readonly string[],
  admin: boolean,
): Added {
  const { store } = service;
  const members = membersOf(service, groupId);
  // Of two records with one address, the active one counts.
  const ranked = members.toSorted((a, b) => Number(isActive(a)) - Number(isActive(b)));
  const known = new Map(ranked.map((member) => [addressOf(service, member), member]));
  const isMember = (email: string) => {
    const member = known.get(email);
    return member !== undefined && isActive(member) && (member.admin || !admin);
  };
  const unique = [...new Set(emails)];
  const added = unique.filter((email) => !isMember(email));
  const firstFree = (members.at(-1)?.position ?? 0) + 1;
  store.transaction(() => {
    for (const [index, email] of added.entries()) {
      const first = {
        id: newId(),
        "group-id": groupId,
        "inserted-at": new Date(),
        position: firstFree + index,
      };
      const membership = { ...(known.get(email) ?? first), email, admin, "revoked-at": undefined };
      store.put(":memberships", membership.id, membership);
    }
  });
  return { added, duplicates: unique.filter(isMember) };
}

type Managed = { readonly organizations: readonly Organization[]; readonly teams: readonly Team[] };

/** The groups that the account is an admin of, and the teams of its organisations. */
export function managedBy(service: Service, account: Account): Managed {
  const { store } = service;
  const ids = membershipsOf(service, account).flatMap((each) => (each.admin ? [each["group-id"]] : []));
  const organizations = ids.flatMap((id) => store.get(":organizations", id) ?? []);
  const teams = [
    ...ids.flatMap((id) => store.get(":teams", id) ?? []),
    ...organizations.flatMap(({ id }) => store.find(":teams", "organization-id", id)),
  ];
  return { organizations, teams: [...new Map(teams.map((team) => [team.id, team])).values()] };
}

export function teamFlags(service: Service, account: Account) {
  const { organizations, teams } = managedBy(service, account);
  return {
    "teacher?": organizations.some((each) => each["school?"]) || teams.some((each) => each["student-team?"]),
    "organization-admin?": organizations.length > 0,
    "team-admin?": teams.length > 0,
  };
}

/** The templates that the account's teams share with their members. */
export function sharedTemplateIds({ store }: Service, accountId: string): string[] {
  const teams = store
    .find(":memberships", "account-id", accountId)
    .filter(isActive)
    .flatMap((membership) => store.get(":teams", membership["group-id"]) ?? []);
  return [...new Set(teams.flatMap((team) => team.templates.map((shared) => shared["template-id"])))];
}
