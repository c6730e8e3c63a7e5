import { whenLineIsBack } from "@client/core/channels/line-back";
import { event } from "@client/core/loop/events";
import { sharedProjectId } from "@client/core/records/script-records";
import { query, question } from "@client/core/views/queries";
import type { Contact, ContactGroup } from "@model/contacts/contacts";
import { type Dict, keys, lookup } from "@model/data";

type ContactIds = { readonly "contact-ids"?: readonly string[] };
type GroupIds = { readonly "group-ids"?: readonly string[] };

declare module "@client/core/state/state" {
  interface State {
    /** By project. */
    readonly "contacts/index"?: Dict<string, ContactIds>;
    readonly "contact-groups/index"?: Dict<string, GroupIds>;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    /** The accounts of those whom the writer has worked with. */
    ":current-account/contacts": () => ContactIds | undefined;
    ":contacts/index": (projectId: string) => ContactIds | undefined;
    ":contacts/info": (id: string) => Contact | undefined;
    ":contact-groups/index": (projectId: string) => GroupIds | undefined;
    ":contact-groups/info": (id: string) => ContactGroup | undefined;
    /** The project of the current script, for whoever may ask for its contacts. */
    ":project/current-id": () => string | undefined;
  }
}

const MAX_AGE = 10 * 60_000;

query(":current-account/contacts", () => ({
  remote: question(":current-account/contacts"),
  path: [":current-account/contacts"],
  "max-age": MAX_AGE,
}));

for (const id of [
  ":contacts/index",
  ":contacts/info",
  ":contact-groups/index",
  ":contact-groups/info",
] as const) {
  query(id, (subject) => ({ remote: question(id, subject), path: [id, subject], "max-age": MAX_AGE }));
}

// The index brings all contacts along. Call sheets print them.
whenLineIsBack((state) =>
  (["contacts/index", "contact-groups/index"] as const).flatMap((root) =>
    Array.from(keys(state[root]), (id) => {
      const at = question(`:${root}`, id);
      return event(":remote/fetch", { path: [`:${root}`, id], remote: at, "force?": true });
    }),
  ),
);

query(":project/current-id", () => ({
  inputs: [question(":scripts/all"), question(":current-script-id")],
  derive: (scripts, id) => (id ? sharedProjectId(lookup(scripts, id)) : undefined),
}));
