import { query } from "@client/core/views/queries";
import type { Dict } from "@model/data";

/** An account's share in a project, a script or a draft. */
type CollaboratorRecord = {
  readonly id: string;
  readonly "account-id": string;
  readonly "project-id"?: string;
  readonly "script-id"?: string;
  readonly "draft-id"?: string;
  readonly info?: { readonly color?: string };
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":collaborators/all": () => Dict<string, CollaboratorRecord> | undefined;
    /** The record that holds for the account in the edited draft. */
    ":collab/account": (accountId: string) => CollaboratorRecord | undefined;
  }
}

query(":collaborators/all", () => [":collaborators"]);

query(":collab/account", (accountId) => [":edit", ":collabs", ":by-account", accountId]);
