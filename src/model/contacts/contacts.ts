/**
 * Describes contacts and groups of them, and picks the text that names a contact. The list of
 * fields gives the type of their names, which gives the optional attributes, so a field added here
 * reaches `Contact` too.
 */
export const contactFields = ["name", "email", "description", "phone-number"] as const;

export type ContactField = (typeof contactFields)[number];
export type ContactAttributes = { readonly [Field in ContactField]?: string };

/** An entry of a project's address book. */
export type Contact = ContactAttributes & { readonly id: string; readonly "project-id"?: string };

export type GroupMember = { readonly id: string; readonly name?: string; readonly email?: string };

/** People who get the same mails. */
export type ContactGroup = {
  readonly id: string;
  readonly "project-id"?: string;
  readonly name?: string;
  readonly members?: readonly GroupMember[];
};

/**
 * Blank texts trim to an empty one, which `||` passes over: a name of spaces gives way to the
 * email.
 */
export const contactName = (contact: Contact | null | undefined): string | undefined =>
  contact?.name?.trim() || contact?.email?.trim() || undefined;
