// The assistant writes as a co-writer would, always against the newest document.
import { exactOperations } from "@model/operations/making/exact-operations";
import type { HoldsOutline, Operations } from "@model/outline/beat-ops";
import { assistantAccountId } from "@model/product/assistant";
import type { Account } from "@service/accounts/records";
import { publish } from "@service/drafts/publishing";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { log } from "@service/log";
import { outlineOf, writableDraft } from "@service/outline/drafts";
import type { Connection } from "@service/requests/connections";
import { Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { ModelFailure } from "./model";

/** For whom the assistant works, and in which draft. */
export type Asker = { readonly service: Service; readonly account: Account; readonly draftId: string };

/** Refuses a window that may not write there. */
export function askerOf(service: Service, connection: Connection, topic: unknown): Asker {
  const account = signedInAccount(service, connection);
  return { service, account, draftId: writableDraft(service, account.id, draftIdOf(topic)).draft.id };
}

/** Long work asks again and again: the right may be lost meanwhile, or AI turned off. */
export function mayGoOn({ service, account, draftId }: Asker): boolean {
  if (service.store.isClosed()) return false;
  try {
    writableDraft(service, account.id, draftId);
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
  return Boolean(service.store.get(":accounts", account.id)?.settings?.["ai-features?"]);
}

export const headOf = ({ service, draftId }: Asker): HoldsOutline => outlineOf(service, draftId);

type Build = (state: HoldsOutline) => Operations;

/** For recording how its own work has ended, which needs no right of the asker's. */
export function writeAnyway(service: Service, draftId: string, build: Build): void {
  if (service.store.isClosed() || !service.store.get(":drafts", draftId)) return;
  service.store.transaction(() => {
    const state = outlineOf(service, draftId);
    const ops = exactOperations(state, build(state));
    if (ops.length > 0) publish(service, draftId, { ops, account: assistantAccountId, "envelope-id": null });
  });
}

export function write(asker: Asker, build: Build): void {
  if (!mayGoOn(asker)) throw new ModelFailure("cancelled");
  writeAnyway(asker.service, asker.draftId, build);
}

/** A failure of our own whose message is for the writer. */
export class Declined extends Error {}

export function reasonOf(error: unknown): string {
  if (error instanceof ModelFailure || error instanceof Declined) return error.message;
  if (error instanceof Refusal) return "You can't ask for this in this draft.";
  log.error("The assistant failed", error);
  return "Something went wrong. Your text was not changed.";
}

/** Tells all the account's windows. */
export function tell({ service, account }: Asker, id: `:${string}`, payload: object): void {
  if (service.store.isClosed()) return;
  for (const connection of service.connections.ofAccount(account.id)) connection.send(id, payload);
}
