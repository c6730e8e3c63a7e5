import { recordKind } from "../store";

/** Strongest first; each role implies the weaker ones. */
export const roles = ["owner", "admin", "author", "comment", "readonly"] as const;
export type Role = (typeof roles)[number];

export const isRole = (value: unknown): value is Role => roles.includes(value as Role);

export const implies = (role: Role | undefined, least: Role): boolean =>
  role !== undefined && roles.indexOf(role) <= roles.indexOf(least);

/** What is shared: exactly one of the three is named. */
export type Level = {
  readonly "project-id"?: string;
  readonly "script-id"?: string;
  readonly "draft-id"?: string;
};

export type Collaborator = Level & {
  readonly id: string;
  readonly "account-id": string;
  readonly role: Role;
  readonly "revoked-at"?: Date;
  readonly "inserted-at": Date;
  readonly info: Readonly<Record<string, unknown>>;
};

export type Invitation = Level & {
  readonly id: string;
  readonly token: string;
  /** Missing on a link, which anybody who has it may accept. */
  readonly email?: string;
  readonly "accepted-at"?: Date;
  readonly "revoked-at"?: Date;
  readonly "inserted-at": Date;
  readonly "created-by": string;
  readonly info: {
    readonly role: Role;
    readonly title?: string;
    readonly inviter?: string;
    readonly invitee?: string;
    readonly "link-description"?: string;
    readonly "board?"?: boolean;
  };
};

declare module "../store" {
  interface Records {
    ":collaborators": Collaborator;
    ":invitations": Invitation;
  }
}

recordKind(":collaborators", ["account-id", "project-id", "script-id", "draft-id"]);
recordKind(":invitations", ["token", "email", "project-id", "script-id", "draft-id"]);
