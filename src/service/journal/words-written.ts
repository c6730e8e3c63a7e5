import { changesText } from "@model/journal/changes-text";
import { wordsIn } from "@model/journal/word-count";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { LoggedChange } from "@service/drafts/documents";
import type { Draft } from "@service/drafts/records";
import type { Script } from "@service/scripts/records";
import { draftRole, scriptsOf } from "@service/sharing/access";
import type { Service } from "@service/start";

export type Span = { readonly from: Date; readonly to: Date };

/** What came from a window of the account. A merged copy brings words that were counted in the copy. */
const isWriting = ({ account, ops, "envelope-id": envelopeId }: LoggedChange, accountId: string): boolean =>
  account === accountId && envelopeId !== null && ops.some(changesText);

/** Nothing when the account has written nothing there. */
async function wordsInDraft(
  { store, documents }: Service,
  accountId: string,
  draftId: string,
  { from, to }: Span,
): Promise<number | undefined> {
  const start = store.changes.lastIdBefore(draftId, from) ?? store.changes.firstId(draftId);
  const last = store.changes.lastIdBefore(draftId, to);
  if (start === undefined || last === undefined || last <= start) return undefined;
  let document = await documents.atInTurns(draftId, start, accountId);
  if (!document) return undefined;
  let sum: number | undefined;
  /** The count at which the account's own changes began, while they follow each other. */
  let before: number | undefined;
  for await (const change of documents.inTurns(draftId, start, last)) {
    if (isWriting(change, accountId)) before ??= wordsIn(document);
    else if (before !== undefined) {
      sum = (sum ?? 0) + wordsIn(document) - before;
      before = undefined;
    }
    document = applyDocumentOperations({ document }, change.ops).document;
  }
  return before === undefined ? sum : (sum ?? 0) + wordsIn(document) - before;
}

/** The words that the account has added to each script, less those it took out again. */
export async function wordsWritten(
  service: Service,
  accountId: string,
  span: Span,
): Promise<readonly { readonly script: Script; readonly words: number }[]> {
  const { store } = service;
  const found: { script: Script; words: number }[] = [];
  for (const script of scriptsOf(store, accountId)) {
    const drafts: readonly Draft[] = store
      .find(":drafts", "script-id", script.id)
      .filter((draft) => draftRole(store, accountId, draft, script) !== undefined);
    let words: number | undefined;
    for (const { id } of drafts) {
      const written = await wordsInDraft(service, accountId, id, span);
      if (store.isClosed()) return [];
      if (written !== undefined) words = (words ?? 0) + Math.max(0, written);
    }
    if (words !== undefined) found.push({ script, words });
  }
  return found.sort((a, b) => b.words - a.words);
}
