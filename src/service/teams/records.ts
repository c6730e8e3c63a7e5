import { recordKind } from "@service/storage/store";

export type SharedTemplate = { readonly "template-id": string };

/** The addresses that the operator's file named at the last start. Who had one may have another by now. */
type Named = { readonly "named-admins"?: readonly string[] };

export type Team = Named & {
  readonly id: string;
  readonly name: string;
  readonly "organization-id"?: string;
  /** A classroom: its admins are teachers, the others students. */
  readonly "student-team?": boolean;
  readonly capacity?: number;
  readonly templates: readonly SharedTemplate[];
};

export type Organization = Named & {
  readonly id: string;
  readonly name: string;
  readonly "school?": boolean;
  /** Of each team that is made in it. */
  readonly capacity?: number;
};

/** Of a team, or of an organisation, which has only admins. It belongs to an address until an account is tied. */
export type Membership = {
  readonly id: string;
  readonly "group-id": string;
  readonly email: string;
  readonly "account-id"?: string;
  readonly admin: boolean;
  readonly "inserted-at": Date;
  /** Its place in the group's list. */
  readonly position: number;
  readonly "confirmed-at"?: Date;
  readonly "revoked-at"?: Date;
};

declare module "@service/storage/store" {
  interface Records {
    ":teams": Team;
    ":organizations": Organization;
    ":memberships": Membership;
  }
}

recordKind(":teams", ["organization-id"]);
recordKind(":organizations");
recordKind(":memberships", ["group-id", "email", "account-id"]);
