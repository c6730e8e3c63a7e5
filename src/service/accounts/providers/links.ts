/*
 * Ties what a provider says about a person to an account, so that later sign-ins find it by issuer
 * and subject even if the email address has changed since. `accountOfIdentity` tries that link
 * first, then the address, and passes an account found or made by address through `confirmed`.
 */
import type { Request } from "@service/requests/registry";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";
import { accountByEmail, createAccount, emailOf, endSessions } from "../accounts";
import { forgetWith } from "../forgetting";
import type { Account } from "../records";
import { spendTokensOf } from "../sessions";
import type { Identity } from "./open-id";

declare module "@service/storage/store" {
  interface Records {
    /** By issuer and subject. */
    ":provider-links": { readonly "account-id": string };
  }
}

recordKind(":provider-links", ["account-id"]);
forgetWith(":accounts", ":provider-links", "account-id");

function confirmed(service: Service, account: Account, name: string | undefined): Account {
  if (account["confirmed-at"]) return account;
  // Anybody may have signed up with this address before its owner did.
  endSessions(service, account.id);
  // A confirmation mail that is still under way must not work any more once the provider has
  // vouched for the address.
  spendTokensOf(service.store, account.id, ":confirm-email");
  // A missing or blank name leaves the account's own in place.
  const named = name?.trim() ? { name: name.trim().slice(0, 200) } : {};
  return service.store.put(":accounts", account.id, { ...account, ...named, "confirmed-at": new Date() });
}

/** The account that was linked before, else that of the verified address, else a new one. */
export function accountOfIdentity(request: Request, identity: Identity): Account | undefined {
  const { store } = request;
  const key = `${identity.issuer} ${identity.subject}`;
  const linked = store.get(":accounts", store.get(":provider-links", key)?.["account-id"]);
  const email = emailOf(identity.email ?? "");
  // Without a link and a usable address there is nothing to go by, and the result is undefined.
  if (linked || !email) return linked;
  // The account, its link and its confirmation are stored together or not at all.
  return store.transaction(() => {
    const account = accountByEmail(request, email) ?? createAccount(request, email);
    store.put(":provider-links", key, { "account-id": account.id });
    return confirmed(request, account, identity.name);
  });
}
