import { paragraphById } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import { isBeat } from "@model/outline/cards";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { notify } from "@service/notifications/notify";
import { serveMessage } from "@service/requests/registry";
import { fieldsOf, requiredId } from "@service/requests/request-checks";
import { draftRole } from "@service/sharing/access";
import { outlineOf, writableDraft } from "./drafts";

// The assignment itself is an edit, and may still be on its way; so may a beat that is new.
serveMessage(":drafts/add-beat-assignee", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const account = signedInAccount(service, connection);
  const { draft, script } = writableDraft(service, account.id, draftIdOf(fields["topic"]));
  const assigneeId = requiredId(fields, "assignee-id");
  const beatId = requiredId(fields, "beat-id");
  if (assigneeId === account.id || !draftRole(service.store, assigneeId, draft, script)) return;
  const beat = paragraphById(outlineOf(service, draft.id), beatId);
  const info = { "beat-id": beatId, "beat-title": isBeat(beat) ? nameOfBeat(beat).slice(0, 200) : undefined };
  notify(service, { kind: "draft-beat-assigned", "performer-id": account.id, "draft-id": draft.id, info }, [
    assigneeId,
  ]);
});
