import type { Contact, ContactGroup, GroupMember } from "@model/contacts/contacts";
import { forgetWith } from "@service/accounts/forgetting";
import { recordKind } from "@service/storage/store";

type InProject = { readonly "project-id": string; readonly "inserted-at": Date };

export type StoredContact = Contact & InProject;
export type StoredGroup = ContactGroup & InProject & { readonly members: readonly GroupMember[] };

declare module "@service/storage/store" {
  interface Records {
    ":contacts": StoredContact;
    ":contact-groups": StoredGroup;
  }
}

for (const kind of [":contacts", ":contact-groups"] as const) {
  recordKind(kind, ["project-id"]);
  forgetWith(":projects", kind, "project-id");
}
