import { withLaterCuts } from "@model/diff/later-cuts";
import { resetInSteps, resetToDocumentOps } from "@model/diff/reset";
import { addsProblems } from "@model/diff/revert";
import { opsParagraphIds } from "@model/operations/applying/document-operations";
import { flagged } from "@model/operations/making/flagged";
import type { DocumentOperation } from "@model/operations/types";
import { writeAuditLog } from "@service/audit-log/write";
import { checkOperationLists } from "@service/drafts/check-operations";
import { writtenDraft } from "@service/drafts/head-edits";
import { tellWriters } from "@service/drafts/moved-text";
import { editAhead, publish, withEdit } from "@service/drafts/publishing";
import { Conflict, rebase } from "@service/drafts/rebase";
import { takeSnapshot } from "@service/drafts/snapshots";
import { takeTagsAlong } from "@service/production/moved-tags";
import { serveAction, serveMessage, takesLong } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  optionalText,
  Refusal,
  refused,
  requiredId,
  wholeNumber,
} from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { snapshotIn } from "./index";

type Operations = readonly DocumentOperation[];

function publishRevert(
  service: Service,
  draftId: string,
  account: string,
  ops: Operations,
  description: string,
) {
  const { document } = service.documents.head(draftId);
  if (addsProblems(document, withEdit(document, ops)))
    throw new Conflict("The revert would damage the document");
  const change = publish(service, draftId, { ops: flagged(ops, "reverts?"), account, "envelope-id": null });
  writeAuditLog(service, { action: "revert", "account-id": account, "draft-id": draftId, description });
  return change;
}

/** `crossed?` says that others have written since the comparison was made. */
function revert(service: Service, draftId: string, account: string, fields: Fields) {
  const ops = checkOperationLists(fields["opss"]);
  const since = service.documents
    .since(draftId, wholeNumber(fields, "base-id"))
    ?.flatMap((change) => change.ops);
  const reverted = opsParagraphIds(ops);
  // The comparison may be hours old, and nobody takes back words that they haven't seen.
  if (!since || [...opsParagraphIds(since)].some((id) => reverted.has(id)))
    throw new Conflict("The paragraphs have changed since");
  const change = publishRevert(service, draftId, account, rebase(since, ops).late, "Single changes");
  return { "change-id": change["change-id"], "crossed?": since.length > 0 };
}

takesLong(":revert-mode/revert!");
serveMessage(":revert-mode/revert!", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const { topic } = fields;
  try {
    const draft = writtenDraft(service, connection, topic);
    connection.send(":revert-mode/reverted", {
      topic,
      ...revert(service, draft.id, connection.accountId, fields),
    });
  } catch (error) {
    if (!(error instanceof Conflict) && !(error instanceof Refusal)) throw error;
    connection.send(":revert-mode/refused", { topic });
  }
});

// One transaction, so that no word comes between the snapshot that keeps the text and the reset.
serveAction(":revert-mode/reset", async (request, params, { draft, script }) => {
  const { store, documents, account } = request;
  const fields = fieldsOf(params);
  const target = snapshotIn(request, draft, requiredId(fields, "snapshot-id"));
  const description = optionalText(fields, "description", 2100);
  const wanted = documents.at(draft.id, target["change-id"]);
  if (!wanted) throw refused("This draft can't be reset.");
  try {
    const { document } = documents.head(draft.id);
    const first = await editAhead(request, draft.id, resetInSteps(document, withLaterCuts(wanted, document)));
    // Others had their turn meanwhile.
    const now = draftFor(store, account.id, draft.id, "author").draft;
    if (now["merged-at"]) throw refused("This draft can't be reset.");
    store.transaction(() => {
      const head = documents.head(draft.id).document;
      const ops = head === document ? first : resetToDocumentOps(head, withLaterCuts(wanted, head));
      const kept = takeSnapshot(request, draft, { accountId: account.id, description });
      tellWriters(request, draft.id, {
        accountId: account.id,
        "now-in": { "draft-id": draft.id, "snapshot-id": kept.id, name: kept.description },
      });
      publishRevert(request, draft.id, account.id, ops, `Reset to ${target.description ?? "an autosave"}`);
      // By then the script may have come from another project, whose categories the snapshot names.
      const place = { scriptId: script.id, draftId: draft.id, to: script["project-id"] };
      takeTagsAlong(request, { ...place, accountId: account.id });
    });
  } catch (error) {
    throw error instanceof Conflict ? refused("An error occurred while trying to reset.") : error;
  }
  return {};
});
