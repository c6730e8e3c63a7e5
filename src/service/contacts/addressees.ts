import { type Fields, optionalId } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { recordFor } from "./address-book";

export type Addressee = { readonly name: string; readonly email: string };

/**
 * The people that a chosen contact or group stands for now; nothing for an entry that names neither. Their addresses
 * are as they were typed. Refuses one of a project in which the account has no role.
 */
export function addresseesOf(
  service: Service,
  accountId: string,
  entry: Fields,
): readonly Addressee[] | undefined {
  const [contactId, groupId] = [optionalId(entry, "contact-id"), optionalId(entry, "group-id")];
  const people = groupId
    ? recordFor(service, accountId, ":contact-groups", groupId).members
    : contactId && [recordFor(service, accountId, ":contacts", contactId)];
  return people ? people.map(({ name = "", email = "" }) => ({ name, email })) : undefined;
}
