import { dict } from "@model/data";
import { accountView } from "@service/accounts/view";
import { serveAction } from "@service/requests/registry";

// Where the operator has left the production features off, each writer can turn them on.
serveAction(":production/activate", (request) => {
  const { store, account } = request;
  const current = store.get(":accounts", account.id) ?? account;
  const flags = [...new Set([...(current["own-flags"] ?? []), ":breakdown-mode" as const])];
  const changed = store.put(":accounts", account.id, { ...current, "own-flags": flags });
  return { updates: dict([[[":current-account"], accountView(request, changed)]]) };
});
