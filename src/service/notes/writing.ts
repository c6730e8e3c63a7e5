// The service writes into notes as a co-writer would, always against the newest document.
import type { Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { noteById } from "@model/notes/note-ops";
import type { HoldsOutline, Operations } from "@model/outline/beat-ops";
import { changeOutline, outlineOf, writableDraft } from "@service/outline/drafts";
import { Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";

/** In whose name, and in which draft. */
export type Author = { readonly service: Service; readonly accountId: string; readonly draftId: string };

/** Refuses an account that may not write there. */
export function authorIn(service: Service, accountId: string, draftId: string): Author {
  writableDraft(service, accountId, draftId);
  return { service, accountId, draftId };
}

export const headOf = ({ service, draftId }: Author): HoldsOutline => outlineOf(service, draftId);

export function write(author: Author, build: (state: HoldsOutline) => Operations): void {
  const { service, accountId, draftId } = author;
  service.store.transaction(() => changeOutline(service, accountId, draftId, build(headOf(author))));
}

/** Long work asks again and again: the note may be deleted meanwhile, or the right taken away. */
export function mayWriteIn(author: Author, noteId: ParagraphId): boolean {
  const { service, accountId, draftId } = author;
  if (service.store.isClosed()) return false;
  try {
    writableDraft(service, accountId, draftId);
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
  return noteById(headOf(author), noteId) !== undefined;
}

/** Tells the windows of the account that have the draft open. */
export function tell({ service, accountId, draftId }: Author, event: Keyword, payload: object): void {
  for (const connection of service.presence.watchers(draftId))
    if (connection.accountId === accountId) connection.send(event, payload);
}
