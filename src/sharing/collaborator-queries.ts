import { query, question } from "../core/queries";
import { type Dict, getIn, lookup } from "../data";

/** An account's share in a project, a script or a draft. */
export type CollaboratorRecord = {
  readonly id: string;
  readonly "account-id": string;
  readonly "project-id"?: string;
  readonly "script-id"?: string;
  readonly "draft-id"?: string;
  readonly info?: { readonly color?: string };
};

declare module "../core/queries" {
  interface Queries {
    ":collaborators/all": () => Dict<string, CollaboratorRecord> | undefined;
    /** The record that holds for the account in the edited draft. */
    ":collab/account": (accountId: string) => CollaboratorRecord | undefined;
  }
}

query(":collaborators/all", () => [":collaborators"]);

query(":collab/account", (accountId) => ({
  inputs: [question(":collaborators/all"), question(":edited-draft")],
  derive(all: Dict<string, CollaboratorRecord> | undefined, draft: unknown) {
    // Safe: the service lists the ids of a draft's records there.
    const ids = (getIn(draft, [":collab-ids"]) ?? []) as readonly string[];
    const own = ids.map((id) => lookup(all, id)).filter((record) => record?.["account-id"] === accountId);
    return (
      own.find((record) => record?.["draft-id"]) ?? own.find((record) => record?.["script-id"]) ?? own[0]
    );
  },
}));
