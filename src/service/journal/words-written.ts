import { setImmediate as nextTurn } from "node:timers/promises";
import type { Document } from "@model/document/paragraph";
import { changesText } from "@model/journal/changes-text";
import { wordsIn } from "@model/journal/word-count";
import { applyDocumentOperations } from "@model/operations/document-operations";
import type { LoggedChange } from "@service/drafts/documents";
import type { Draft } from "@service/drafts/records";
import type { Script } from "@service/scripts/records";
import { draftRole, scriptsOf } from "@service/sharing/access";
import type { Service } from "@service/start";

export type Span = { readonly from: Date; readonly to: Date };

const CHANGES_AT_ONCE = 200;
/** After so long, others' typing is answered first. */
const TURN_MS = 5;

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
  let document: Document | undefined = documents.at(draftId, start);
  let sum: number | undefined;
  /** The count at which the account's own changes began, while they follow each other. */
  let before: number | undefined;
  let since = performance.now();
  for (let id = start; document && id < last; id += CHANGES_AT_ONCE) {
    for (const change of documents.between(draftId, id, Math.min(last, id + CHANGES_AT_ONCE))) {
      if (isWriting(change, accountId)) before ??= wordsIn(document);
      else if (before !== undefined) {
        sum = (sum ?? 0) + wordsIn(document) - before;
        before = undefined;
      }
      document = applyDocumentOperations({ document }, change.ops).document;
      if (performance.now() - since < TURN_MS) continue;
      await nextTurn();
      if (store.isClosed()) return undefined;
      since = performance.now();
    }
  }
  return document && before !== undefined ? (sum ?? 0) + wordsIn(document) - before : sum;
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
