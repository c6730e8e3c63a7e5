import { forgetWith } from "@service/accounts/forgetting";
import { recordKind } from "@service/storage/store";
import type { SignedIn } from "./registry";

/** A request that a closing page has sent without waiting for the answer; its next page sends it again. */
type Done = { readonly "account-id": string };

declare module "@service/storage/store" {
  interface Records {
    ":done-requests": Done;
  }
}

recordKind(":done-requests", ["account-id"]);
forgetWith(":accounts", ":done-requests", "account-id");

/** Does the work unless the account has had it done under this id. Whatever fails, or ends the service, may come again. */
export async function doOnce<Result>(
  { store, account }: Pick<SignedIn, "store" | "account">,
  id: string,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  const key = `${account.id} ${id}`;
  if (store.get(":done-requests", key)) return undefined;
  const result = await work();
  store.put(":done-requests", key, { "account-id": account.id });
  return result;
}
