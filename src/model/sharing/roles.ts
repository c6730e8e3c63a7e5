/** Strongest first; each role implies the weaker ones. */
export const roles = ["owner", "admin", "author", "comment", "readonly"] as const;
export type Role = (typeof roles)[number];

export const isRole = (value: unknown): value is Role => roles.includes(value as Role);

export const implies = (role: string | null | undefined, least: Role): boolean =>
  isRole(role) && roles.indexOf(role) <= roles.indexOf(least);

/** What is shared: exactly one of the three is named. */
export type Level = {
  readonly "project-id"?: string | undefined;
  readonly "script-id"?: string | undefined;
  readonly "draft-id"?: string | undefined;
};

const levels = ["draft-id", "script-id", "project-id"] as const;

/** Of one account's grants around a draft the one that counts: the nearest, also when one further out is stronger. */
export function nearestGrant<Grant extends Level & { readonly role: Role }>(
  grants: readonly Grant[],
): Grant | undefined {
  const nearest = levels.find((level) => grants.some((grant) => grant[level]));
  const own = nearest ? grants.filter((grant) => grant[nearest]) : [];
  return own.toSorted((a, b) => roles.indexOf(a.role) - roles.indexOf(b.role))[0];
}
