import { exactOperations } from "@model/operations/making/exact-operations";
import type { HoldsOutline, Operations } from "@model/outline/beat-ops";
import { publish } from "@service/drafts/publishing";
import { Refusal } from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";

/** The newest document of a draft, as the outline's functions take it. */
export const outlineOf = ({ documents, settings }: Service, draftId: string): HoldsOutline => ({
  document: documents.head(draftId).document,
  "env-info": { app: settings.flavour },
});

/** The draft and its script, if the account may write there. */
export function writableDraft({ store }: Service, accountId: string, draftId: string) {
  const found = draftFor(store, accountId, draftId, "author");
  if (found.draft["merged-at"]) throw new Refusal(422);
  return found;
}

/** One change by the service, which everybody who has the draft open gets. */
export function changeOutline(
  service: Service,
  accountId: string,
  draftId: string,
  operations: Operations,
): void {
  if (operations.length === 0) return;
  const ops = exactOperations(outlineOf(service, draftId), operations);
  publish(service, draftId, { ops, account: accountId, "envelope-id": null });
}
