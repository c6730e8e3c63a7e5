// Messages of views that keep no outbox. Their operations name no base, so they apply to the newest document.

import type { Connection } from "@service/requests/connections";
import { Refusal } from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { checkOperationLists } from "./check-operations";
import { publish } from "./publishing";
import { Conflict } from "./rebase";
import { draftIdOf, signedInAccount } from "./topic";

export function writtenDraft(service: Service, connection: Connection, topic: unknown) {
  const account = signedInAccount(service, connection);
  const { draft } = draftFor(service.store, account.id, draftIdOf(topic), "author");
  if (draft["merged-at"]) throw new Refusal(422);
  return draft;
}

/** Everybody who has the draft open gets the change, its writer too. */
export function applyAtHead(service: Service, connection: Connection, topic: unknown, opss: unknown) {
  const { id } = writtenDraft(service, connection, topic);
  const change = { ops: checkOperationLists(opss), account: connection.accountId, "envelope-id": null };
  try {
    return publish(service, id, change);
  } catch (error) {
    if (!(error instanceof Conflict)) throw error;
    const told = { kind: ":error", message: "The draft has changed meanwhile. Please reload and try again." };
    connection.send(":notifications/show", told);
    return undefined;
  }
}
