// What a window gets when it opens a draft.

import { type Dict, dict, type Path } from "@model/data";
import { type StateUpdates, serveMessage, serveQuery } from "@service/requests/registry";
import { fieldsOf, optionalId, Refusal } from "@service/requests/request-checks";
import { draftInfo, scriptEntries, scriptView, updatesOf } from "@service/scripts/views";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { draftIdOf, signedInAccount } from "./topic";

/** The draft's record with its document, and everything that its screen asks for next. */
function draftEntries(service: Service, accountId: string, draftId: string): StateUpdates {
  const { draft, script } = draftFor(service.store, accountId, draftId, "readonly");
  const { collaborators } = scriptView(service, accountId, script);
  const { "change-id": changeId, document } = service.documents.head(draft.id);
  const record = { ...draftInfo(service, accountId, draft, collaborators), "change-id": changeId, document };
  return updatesOf([...scriptEntries(service, accountId, script), [[":drafts", draft.id], record]]);
}

serveQuery(":drafts", (request, draftId) => draftEntries(request, request.account.id, String(draftId)));

serveQuery(":draft-infos", (request, draftId) => {
  const { draft, script } = draftFor(request.store, request.account.id, String(draftId), "readonly");
  const { collaborators } = scriptView(request, request.account.id, script);
  return dict([[[":draft-infos", draft.id], draftInfo(request, request.account.id, draft, collaborators)]]);
});

serveMessage(":editor/open", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const { topic } = fields;
  const openId = optionalId(fields, "open-id");
  let data: Dict<Path, unknown> = dict();
  let changeId: number | null = null;
  try {
    const draftId = draftIdOf(topic);
    data = draftEntries(service, signedInAccount(service, connection).id, draftId);
    changeId = service.documents.head(draftId)["change-id"];
  } catch (error) {
    // Told at once, the client needn't wait for an answer that never comes.
    if (!(error instanceof Refusal)) throw error;
  }
  connection.send(":backend/opened", { topic, "open-id": openId, "change-id": changeId, data });
});
