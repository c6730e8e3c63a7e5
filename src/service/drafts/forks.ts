import { createHash } from "node:crypto";
import { encode, isRecord } from "@model/data";
import { opsParagraphIds } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { textFor } from "@service/accounts/language";
import type { Account } from "@service/accounts/records";
import { mayGoOn } from "@service/hung-work";
import { longerSteps } from "@service/in-turns";
import { log } from "@service/log";
import { serveMessage, takesLong } from "@service/requests/registry";
import { type Fields, fieldsOf, Refusal, wholeNumber } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { countFile } from "@service/storage/allowance";
import { hashToken } from "@service/storage/secrets";
import { recordKind } from "@service/storage/store";
import { tryToKeepReport } from "@service/support/reports";
import { checkOperationLists } from "./check-operations";
import { beginOfCopy, createCopy } from "./copies";
import { allowedDraft, refuseAccess } from "./joining";
import { applied, Conflict } from "./rebase";
import type { Draft } from "./records";
import { draftIdOf, signedInAccount } from "./topic";
import { TooMuch } from "./weight";

declare module "@service/storage/store" {
  interface Records {
    /** By copy: the outbox that it holds only in part, when the reports had no room for it. */
    ":forked-outboxes": { readonly account: string; readonly outbox: Fields };
  }
}

recordKind(":forked-outboxes");

function listsOf(outbox: Fields): unknown[] {
  const inFlight = outbox["in-flight"];
  return [isRecord(inFlight) ? inFlight["opss"] : [], outbox["buffer"]].flatMap((opss) =>
    Array.isArray(opss) ? (opss as unknown[]) : [],
  );
}

/** What the service has hung over is left out of a copy, too, so that the rest gets there. */
const isHarmless = (list: unknown): boolean => mayGoOn(() => hashToken(encode(list)));

/** The lists of an outbox as they came, with their operations when these can be read. Nobody wrote what is too much. */
function readLists(outbox: Fields): { readonly list: unknown; readonly ops?: DocumentOperation[] }[] {
  return listsOf(outbox).flatMap((list) => {
    if (!isHarmless(list)) return [{ list }];
    try {
      return [{ list, ops: checkOperationLists([list]) }];
    } catch (error) {
      if (error instanceof TooMuch) return [];
      if (error instanceof Refusal) return [{ list }];
      throw error;
    }
  });
}

export const readableLists = (outbox: Fields): DocumentOperation[][] =>
  readLists(outbox).flatMap(({ ops }) => (ops ? [ops] : []));

/** Adds the operations to the copy. False when they don't fit, and are still to be kept. */
function fits({ documents }: Service, fork: Draft, account: Account, ops: DocumentOperation[]): boolean {
  try {
    const document = applied(documents.head(fork.id).document, ops);
    documents.append(fork.id, { ops, account: account.id, "envelope-id": null, document });
    return true;
  } catch (error) {
    if (error instanceof TooMuch) return true;
    if (!(error instanceof Conflict)) throw error;
    log.info(`Draft ${fork.id}: a list of operations of its outbox doesn't fit`);
    return false;
  }
}

/** Edits that fit nowhere else become a copy of the draft, so that nobody's words are lost. */
export function* forkOutbox(
  service: Service,
  draft: Draft,
  account: Account,
  outbox: Fields,
): Generator<undefined, Draft> {
  const { store, documents } = service;
  const topic = [":drafts", draft.id];
  // A lost answer makes the client ask again; it gets the copy that is there already.
  const { "in-flight": inFlight, buffer, "base-id": baseId } = outbox;
  const key = createHash("sha256")
    .update(
      encode([draft.id, account.id, isRecord(inFlight) ? inFlight["envelope-id"] : null, baseId, buffer]),
    )
    .digest("base64url");
  const find = () => store.find(":drafts", "fork-key", key)[0];
  const known = find();
  if (known) return known;

  const head = documents.head(draft.id);
  const wanted = wholeNumber(outbox, "base-id");
  yield* longerSteps(documents.prepareCopy(draft.id, beginOfCopy(service, draft, wanted)));
  // It may have been asked for on another line, too.
  const made = find();
  if (made) return made;
  const lists = readLists(outbox);
  return store.transaction(() => {
    const fork = createCopy(service, draft, {
      accountId: account.id,
      changeId: documents.at(draft.id, wanted) ? wanted : head["change-id"],
      description: textFor(account)("drafts/unmerged-changes", "Unmerged changes"),
      "fork-key": key,
      lateIds: opsParagraphIds(lists.flatMap(({ ops = [] }) => ops)),
    });
    if (!fork) throw new Error(`Draft ${draft.id} could not be copied`);
    const missing = lists.flatMap(({ list, ops }) =>
      ops && isHarmless(list) && fits(service, fork, account, ops) ? [] : [list],
    );
    // The window waits for its copy and then forgets the edits, so none of them may be nowhere.
    if (missing.length > 0) {
      const left = { account: account.id, outbox: { "base-id": wanted, buffer: missing } };
      if (!tryToKeepReport(service, "fork", { ...left, topic })) {
        countFile(service, account.id, fork.id, encode(left).length);
        store.put(":forked-outboxes", fork.id, left);
        log.error(`Draft ${fork.id} lacks edits; they are in the database, among the :forked-outboxes`);
      }
    }
    return fork;
  });
}

takesLong(":editor/fork");
serveMessage(":editor/fork", function* (service, connection, payload) {
  const { topic, outbox } = fieldsOf(payload);
  const account = signedInAccount(service, connection);
  const draft = allowedDraft(service, account.id, draftIdOf(topic), "author");
  if (!draft) return refuseAccess(service, connection, draftIdOf(topic));
  const copy = yield* forkOutbox(service, draft, account, fieldsOf(outbox));
  connection.send(":backend/forked", { topic, "draft-id": copy.id });
});
