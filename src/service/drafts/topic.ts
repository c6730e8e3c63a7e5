import type { Account } from "@service/accounts/records";
import type { Connection } from "@service/requests/connections";
import { notFound, Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";

/** The draft that a message is about; its topic says which, never whether the account may. */
export function draftIdOf(topic: unknown): string {
  const [kind, id] = Array.isArray(topic) ? topic : [];
  if (kind !== ":drafts" || typeof id !== "string" || id.length > 100) throw notFound();
  return id;
}

export function signedInAccount(service: Service, connection: Connection): Account {
  const account = service.connections.accountOf(connection);
  if (!account) throw new Refusal(401);
  return account;
}
