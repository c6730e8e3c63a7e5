// A desktop application keeps copies of drafts on its writer's disk. A copy that is wanted back becomes a script of
// the writer's own, and the draft stays as it is.
import { entries, lookup } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { allRichTextKeys } from "@model/document/paragraph-parts";
import type { FlavourId } from "@model/product/build";
import { withKnownVersions } from "@model/schedule/document";
import { implies } from "@model/sharing/roles";
import { copySheets } from "@service/call-sheets/copied-sheets";
import { storedForm } from "@service/drafts/documents";
import { foreignDocument, soundInSteps } from "@service/imports/imported-document";
import { finishInTurns } from "@service/in-turns";
import { type SignedIn, serveAction, takesLong } from "@service/requests/registry";
import {
  fieldsOf,
  optionalId,
  optionalText,
  receiveInTurns,
  refused,
} from "@service/requests/request-checks";
import { copiedFields, copiedInfo, createScript } from "@service/scripts/new-script";
import { draftFor, projectRole } from "@service/sharing/access";
import { takeStatusesAlong } from "@service/statuses/moved-statuses";

/** The document as it was written, and as it comes into a new script. */
async function readDocument(text: unknown, accountId: string, flavour: FlavourId) {
  try {
    const written = foreignDocument(await receiveInTurns(String(text), accountId), flavour, [":scripts"]);
    return { written, document: withKnownVersions(await finishInTurns(soundInSteps(written))) };
  } catch {
    throw refused("This backup is damaged. Please try an earlier one.");
  }
}

/** Whether it has words where the draft has others or none. */
const hasOtherWords = (backup: Document, draft: Document): boolean =>
  [...entries(backup.paragraphs)].some(([id, paragraph]) => {
    const present = lookup(draft.paragraphs, id);
    return allRichTextKeys.some((field) => paragraph[field]?.t && paragraph[field].t !== present?.[field]?.t);
  });

/** The draft that was backed up, as far as the account may still see it. */
function originOf({ store, account }: SignedIn, draftId: string | undefined) {
  try {
    return draftId ? draftFor(store, account.id, draftId, "readonly") : undefined;
  } catch {
    return undefined;
  }
}

takesLong(":backups/recover");
serveAction(":backups/recover", async (request, params) => {
  const { account, documents, settings } = request;
  const fields = fieldsOf(params);
  const { written, document } = await readDocument(fields["data"], account.id, settings.flavour);
  const stored = await storedForm(document);
  const origin = originOf(request, optionalId(fields, "draft-id"));
  const isSame = origin && !hasOtherWords(written, documents.head(origin.draft.id).document);
  if (fields["only-if-different?"] && isSame) return {};
  const copied = origin && implies(origin.role, "admin") ? origin.script : undefined;
  // A schedule's cast and props belong to categories of its project.
  const projectId = document.schedule && origin?.script["project-id"];
  const mayReturn = implies(projectRole(request.store, account.id, projectId), "author");
  // A script that has no room for its call sheets would come once more with each try.
  return request.store.transaction(() => {
    const script = createScript(request, account.id, {
      document,
      stored,
      fields: {
        ...(copied && copiedFields(copied)),
        info: copied ? copiedInfo(copied) : document.schedule ? { "schedule?": true } : {},
        title: optionalText(fields, "title", 2000),
        ...(projectId && mayReturn && { "project-id": projectId }),
      },
    });
    const from = origin?.script["project-id"];
    takeStatusesAlong(request, { scriptId: script.id, from, to: script["project-id"] });
    if (origin) copySheets(request, account.id, origin.script, script.id);
    return { then: { "script-id": script.id, "draft-id": script["master-id"] } };
  });
});
