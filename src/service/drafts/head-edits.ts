// Messages of views that keep no outbox. Their operations name no base, so they apply to the newest document.

import { noteWriting } from "@service/journal/journal";
import type { Connection } from "@service/requests/connections";
import { serveMessage } from "@service/requests/registry";
import { fieldsOf, Refusal, requiredUuid } from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { checkOperationLists } from "./check-operations";
import { publish } from "./editing";
import { Conflict } from "./rebase";
import { draftIdOf, signedInAccount } from "./topic";

export function writtenDraft(service: Service, connection: Connection, topic: unknown) {
  const account = signedInAccount(service, connection);
  const { draft } = draftFor(service.store, account.id, draftIdOf(topic), "author");
  if (draft["merged-at"]) throw new Refusal(422);
  return draft;
}

/** Everybody who has the draft open gets the change, its writer too. */
function applyAtHead(service: Service, connection: Connection, topic: unknown, opss: unknown) {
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

serveMessage(":merge.ops/change-content", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const paragraphId = requiredUuid(fields, "merge.ops/paragraph-id");
  const change = applyAtHead(service, connection, fields["topic"], fields["opss"]);
  if (!change) return;
  noteWriting(service.store, connection.accountId, change.ops);
  connection.send(":backend/merge-paragraph-changed", {
    "change-id": change["change-id"],
    "paragraph-id": paragraphId,
  });
});
