import type { Level, Role } from "@model/sharing/roles";
import type { Account } from "@service/accounts/records";
import { recordKind } from "@service/storage/store";

export const isGuest = (account: Account): boolean => account.info["guest?"] === true;

export type Collaborator = Level & {
  readonly id: string;
  readonly "account-id": string;
  readonly role: Role;
  readonly "revoked-at"?: Date;
  /** When somebody else last lowered or revoked it, but for the end of its project. */
  readonly "reduced-at"?: Date | undefined;
  /** The project that the script has left, where the account had it. Missing once somebody has chosen the role. */
  readonly "kept-from"?: string | undefined;
  readonly "inserted-at": Date;
  readonly info: Readonly<Record<string, unknown>>;
};

export type Invitation = Level & {
  readonly id: string;
  /** Of a link, which admins copy again and again. Of a mailed token only the hash is kept. */
  readonly token?: string;
  /** Missing on a link, which anybody who has it may accept. */
  readonly email?: string;
  readonly "accepted-at"?: Date;
  /** The guest who has come by it. The token stays their key for as long as they have access. */
  readonly "guest-id"?: string;
  readonly "revoked-at"?: Date;
  readonly "inserted-at": Date;
  readonly "created-by": string;
  readonly info: {
    readonly role: Role;
    readonly title?: string;
    readonly inviter?: string;
    readonly invitee?: string;
    readonly "link-description"?: string;
    readonly "invitee-id"?: string;
    readonly "board?"?: boolean;
    readonly "guest?"?: boolean;
    /** Gives a copy of the draft in place of access to it. */
    readonly "copy?"?: boolean;
    readonly "kest-month?"?: boolean;
  };
};

/** A link that works, or a mail that hasn't been answered. */
export const isPending = (invitation: Invitation): boolean =>
  !invitation["revoked-at"] && !invitation["accepted-at"] && !invitation["guest-id"];

declare module "@service/storage/store" {
  interface Records {
    ":collaborators": Collaborator;
    ":invitations": Invitation;
    /** By the hash of the token. */
    ":mailed-invitations": { readonly "invitation-id": string };
  }
}

const levels = ["project-id", "script-id", "draft-id"] as const;
recordKind(":collaborators", ["account-id", ...levels], ["account-id", ...levels, "role", "revoked-at"]);
recordKind(":invitations", ["token", "email", "created-by", "project-id", "script-id", "draft-id"]);
recordKind(":mailed-invitations", ["invitation-id"]);
