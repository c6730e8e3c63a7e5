// The assistant never edits the draft that the writer is in, only a private copy of it.
import type { AiEditsMode } from "@model/ai/edit-prompts";
import { writeAuditLog } from "@service/audit-log/write";
import { createCopy } from "@service/drafts/copies";
import type { Draft } from "@service/drafts/records";
import { writableDraft } from "@service/outline/drafts";
import { notFound } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { afterRestart, begin, end } from "../unfinished";
import { type Asker, Declined } from "../writing";

export function mainDraftOf({ service, account, draftId }: Asker) {
  const found = writableDraft(service, account.id, draftId);
  if (!found.draft.master) throw new Declined("AI edits start from the main draft.");
  return found;
}

const workOn = (copyId: string) => ({ kind: "edits", "draft-id": copyId, target: copyId }) as const;

/** The asker in the new copy. */
export function openCopy(asker: Asker, description: string, mode: AiEditsMode): Asker {
  const { service, account } = asker;
  const { draft } = mainDraftOf(asker);
  return service.store.transaction(() => {
    const info = { "ai.edits/mode": mode, "ai.edits/status": ":running" };
    const copy = createCopy(service, draft, { accountId: account.id, description, info });
    if (!copy) throw notFound();
    writeAuditLog(service, { action: "copy", "account-id": account.id, "draft-id": draft.id, description });
    begin(service, workOn(copy.id));
    return { ...asker, draftId: copy.id };
  });
}

export function closeCopy(service: Service, id: string, change: Partial<Draft> = {}): void {
  const { store } = service;
  if (store.isClosed()) return;
  store.transaction(() => {
    end(service, workOn(id));
    const copy = store.get(":drafts", id);
    const script = store.get(":scripts", copy?.["script-id"]);
    if (!copy || !script) return;
    const closed = { ...copy, ...change, info: { ...copy.info, "ai.edits/status": ":done" } };
    store.put(":drafts", id, closed);
  });
}

/** Its name says that the rest of the text wasn't looked at. */
export const asUnfinished = ({ store }: Service, id: string): Partial<Draft> =>
  store.isClosed() ? {} : { description: `${store.get(":drafts", id)?.description ?? ""} (unfinished)` };

afterRestart("edits", (service, { target }) => closeCopy(service, target, asUnfinished(service, target)));
