import { useApp, useQuery } from "@client/core/views/view";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { useAnswers } from "@client/ui/use-answers";
import { type Contact, contactName } from "@model/contacts/contacts";

/** The project's contacts as the entries of a menu. */
export function useContactChoices(pick: (contact: Contact) => void): readonly MenuItem[] {
  const { text } = useApp();
  const projectId = useQuery(":project/current-id");
  const [index] = useAnswers(":contacts/index", projectId ? [projectId] : []);
  const contacts = useAnswers(":contacts/info", index?.["contact-ids"] ?? []).flatMap((each) =>
    each?.id ? [each] : [],
  );
  if (contacts.length === 0) return [{ label: text("contacts/none", "No contacts"), "disabled?": true }];
  return contacts.map((contact) => ({
    key: contact.id,
    label: contactName(contact) ?? text("contacts/unnamed", "Unnamed contact"),
    description: [contact.email, contact["phone-number"]].filter((part) => part?.trim()).join(" - "),
    "on-click": () => pick(contact),
  }));
}

export const useContact = (id: string | null | undefined): Contact | undefined =>
  useAnswers(":contacts/info", id ? [id] : []).find((contact) => contact?.id);

export function NoContactsNote() {
  const { text } = useApp();
  return (
    <p className="muted f7 mt1">
      {text("schedule/contacts-of-project", "Contacts belong to the project. Only its writers can add them.")}
    </p>
  );
}
