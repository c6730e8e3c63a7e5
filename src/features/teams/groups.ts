import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import type { Text } from "@client/core/views/translation";
import { compareNames, type Dict, getIn, isRecord, values } from "@model/data";

export type Member = {
  readonly email: string;
  readonly name?: string | null;
  readonly "account-id"?: string | null;
  readonly admin?: boolean;
  readonly "confirmed-at"?: Date | null;
  /** A removed member is counted, but not listed. */
  readonly "revoked-at"?: Date | null;
};

export type Team = {
  readonly id: string;
  readonly name: string;
  /** A classroom. */
  readonly "student-team?"?: boolean;
  readonly members: readonly Member[];
  readonly info: { readonly "template-ids": readonly string[]; readonly capacity?: number | null };
  /** Those that it shares, by name. */
  readonly templates?: readonly { readonly id: string; readonly description: string }[];
};

export type Organization = {
  readonly id: string;
  readonly name: string;
  readonly "team-ids": readonly string[];
  /** Its admins. */
  readonly members: readonly Member[];
  readonly info: { readonly "school?"?: boolean };
};

export type TeamStats = {
  readonly [Count in `${"admin" | "non-admin" | "onboarded" | "active-recently"}-members`]?: number;
} & { readonly "remote/fetched-at"?: number; readonly "remote/error"?: boolean };

/** All that the account manages. */
export type Groups = {
  readonly organizations: readonly Organization[];
  readonly teams: readonly Team[];
  /** The teams that are in none of the organisations. */
  readonly standalone: readonly Team[];
  /** Nothing has come yet. A later refresh leaves the views as they are. */
  readonly isFirstLoad: boolean;
};

/** Records by their ids, beside the fetch's own keys. */
type Fetched = Dict<string, unknown> | undefined;

declare module "@client/core/state/account" {
  interface Account {
    /** An admin of a classroom or a school. */
    readonly "teacher?"?: boolean;
    readonly "team-admin?"?: boolean;
    readonly "organization-admin?"?: boolean;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":teams": () => Fetched;
    ":organizations": () => Fetched;
    ":teams/groups": () => Groups;
    ":teams/stats": (id: string) => TeamStats | undefined;
  }
}

for (const id of [":teams", ":organizations"] as const)
  query(id, () => ({ remote: question(id), path: [id], "max-age": minutes(1) }));

query(":teams/stats", (id) => ({
  remote: question(":teams/stats", id),
  path: [":teams/stats", id],
  "max-age": 2000,
}));

function recordsIn<Group extends Team | Organization>(fetched: Fetched): Group[] {
  // Safe: the service puts nothing else with an id there.
  const groups = [...values(fetched)].filter((value) => isRecord(value) && "id" in value) as Group[];
  return groups.sort((a, b) => compareNames(a.name, b.name));
}

const isAwaited = (fetched: Fetched): boolean =>
  !fetched || Boolean(getIn(fetched, [":remote/loading?"]) || getIn(fetched, [":cache/loading?"]));

query(":teams/groups", () => ({
  inputs: [question(":teams"), question(":organizations")],
  derive(fetchedTeams: Fetched, fetchedOrganizations: Fetched): Groups {
    const teams = recordsIn<Team>(fetchedTeams);
    const organizations = recordsIn<Organization>(fetchedOrganizations);
    const organized = new Set(organizations.flatMap((each) => each["team-ids"]));
    return {
      teams,
      organizations,
      standalone: teams.filter(({ id }) => !organized.has(id)),
      isFirstLoad:
        teams.length + organizations.length === 0 && [fetchedTeams, fetchedOrganizations].some(isAwaited),
    };
  },
}));

/** The title of the dialog, and its entry in the account menu. */
export function teamAdminMenuLabel(text: Text, { organizations, standalone }: Groups): string {
  const [only, ...others] = organizations.length > 0 ? organizations : standalone;
  if (only && others.length === 0) return text("named-management", "%1 management", [only.name]);
  if (organizations.length > 0) {
    return organizations.every(({ info }) => info["school?"])
      ? text("school-management", "School management")
      : text("organization-management", "Organization management");
  }
  return standalone.some((team) => team["student-team?"])
    ? text("classroom-management", "Classroom management")
    : text("team-management", "Team management");
}
