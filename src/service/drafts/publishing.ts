// Adds changes to a draft and tells everybody who has it open.

import { finishAtOnce } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { documentHash, hashInSteps } from "@model/operations/applying/document-hash";
import { isDelete } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import { isTyping } from "@model/operations/undoing/squash";
import { finishInTurns, longerSteps } from "@service/in-turns";
import { type Connection, messageToMany } from "@service/requests/connections";
import type { Service } from "@service/start";
import { type LoggedChange, packedSize } from "./documents";
import { applied, appliedInSteps, writtenIn, writtenInParts } from "./rebase";
import { takeSnapshot } from "./snapshots";
import { MOST_BYTES_OF_EDIT, TooMuch, weigh } from "./weight";

type Operations = readonly DocumentOperation[];

/** One list of operations for each change, as messages carry them. */
export const listsOf = (changes: readonly LoggedChange[]): readonly Operations[] =>
  changes.map(({ ops }) => ops).filter((ops) => ops.length > 0);

export const listOf = (operations: Operations): readonly Operations[] =>
  operations.length > 0 ? [operations] : [];

export const operationsOf = (changes: readonly LoggedChange[]): Operations =>
  changes.flatMap(({ ops }) => ops);

/** Where the draft stands; with the hash a client can tell whether it has the same text. */
export const headOf = ({ documents }: Service, draftId: string) => ({
  "change-id": documents.head(draftId)["change-id"],
  "doc-hash": documents.hashOfHead(draftId),
});

export const changesAfter = ({ documents }: Service, draftId: string, baseId: number): number =>
  documents.head(draftId)["change-id"] - baseId;

const QUIET_MS = 30 * 60_000;

/** Half a page, more than one sees go without noticing. */
const PASSAGE_LETTERS = 1000;

function removesPassage(operations: Operations): boolean {
  let letters = 0;
  for (const [kind, params] of operations) {
    if (kind === ":remove-paragraphs-after")
      for (const { content } of params.paragraphs) letters += content?.t.length ?? 0;
    // A word that is replaced in many places isn't one.
    if (kind === ":change-content")
      for (const edit of params.change)
        if (isDelete(edit) && edit.d.length >= PASSAGE_LETTERS) letters += edit.d.length;
  }
  return letters >= PASSAGE_LETTERS;
}

/** Keeps the state before a new spell of work, one within long spells, and the one before a passage goes. */
function keepNowAndThen(service: Service, draftId: string, headId: number, operations: Operations): void {
  const last = service.store.changes.last(draftId);
  const isAfterQuiet = last !== undefined && Date.now() - last["inserted-at"].getTime() > QUIET_MS;
  if (!isAfterQuiet && headId % 1000 !== 0 && !removesPassage(operations)) return;
  const draft = service.store.get(":drafts", draftId);
  if (draft) takeSnapshot(service, draft, { accountId: draft["created-by"], changeId: headId });
}

type PublishListener = (
  service: Service,
  draftId: string,
  before: Document,
  operations: Operations,
  accountId: string,
) => void;

const publishListeners: PublishListener[] = [];

/** Runs after every change of a draft, in its transaction: the writer's acknowledgement waits for it. */
export const afterPublish = (listener: PublishListener): void => void publishListeners.push(listener);

type NewChange = {
  readonly ops: Operations;
  readonly account: string;
  readonly "envelope-id": string | null;
};

/** A co-writer's page takes in so many between two keys. */
const TEXTS_AT_ONCE = 500;
/** To try and store operations of this weight, some thousand paragraphs, takes some 20 ms. */
const WEIGHT_AT_ONCE = 512 * 1024;

const isLongEdit = (operations: Operations): boolean => weigh(operations, WEIGHT_AT_ONCE) > WEIGHT_AT_ONCE;

export const areManyTexts = (operations: Operations): boolean =>
  operations.length > TEXTS_AT_ONCE && isTyping(operations);

/**
 * A word that is replaced everywhere comes to co-writers in parts; all other edits come whole. If the service ends in
 * between, it goes on behind the parts that are stored, and must then find the same ones: so the edit is parted as its
 * writer has sent it, and not as others have changed it meanwhile.
 */
export function partsOf(operations: Operations): readonly Operations[] {
  if (!areManyTexts(operations)) return [operations];
  const count = Math.ceil(operations.length / TEXTS_AT_ONCE);
  const parts = Array.from({ length: count }, (_, part) =>
    operations.slice(part * TEXTS_AT_ONCE, (part + 1) * TEXTS_AT_ONCE),
  );
  return parts.some(isLongEdit) ? [operations] : parts;
}

const tried = new WeakMap<Operations, ReadonlyMap<Document, Document>>();

/**
 * Tries a long edit while others are answered, and makes it first if these are the steps to it; only who writes in its
 * draft waits. `publish` then takes less time. What writes there without a window doesn't wait, and the edit may no
 * longer fit.
 */
export function editAhead(
  service: Service,
  draftId: string,
  edit: Operations | Generator<undefined, Operations>,
): Promise<Operations> {
  const { documents } = service;
  const { document } = documents.head(draftId);
  function* steps() {
    const ops = "next" in edit ? yield* edit : edit;
    if (documents.head(draftId).document === document)
      tried.set(ops, yield* documentsAhead(service, draftId, partsOf(ops)));
    return ops;
  }
  return finishInTurns(documents.writeLongEdit(draftId, "", steps()));
}

/** The document with the operations, found at once if they have been tried. */
export function withEdit(document: Document, ops: Operations): Document {
  const next = tried.get(ops);
  // An edit in parts leads from each document to the next.
  return (next?.has(document) ? [...next.values()].at(-1) : undefined) ?? applied(document, ops);
}

/** Adds operations after the head and tells everybody who has the draft open, but not their writer. */
export function publish(service: Service, draftId: string, change: NewChange): LoggedChange {
  const parts = partsOf(change.ops);
  // Either all of them fit or none is written.
  const known = tried.get(change.ops);
  const next = known?.has(service.documents.head(draftId).document)
    ? known
    : finishAtOnce(documentsAhead(service, draftId, parts));
  return service.store.transaction(
    () =>
      parts
        .map((ops, part) => publishPart(service, draftId, { ...change, ops }, { next, part, parts }))
        .at(-1)!,
  );
}

type Part = {
  /** For a document the one with this part, as far as that is known. */
  readonly next: ReadonlyMap<Document, Document>;
  readonly part: number;
  readonly parts: readonly Operations[];
  readonly writer?: Connection | undefined;
};

export function publishPart(
  service: Service,
  draftId: string,
  { ops, account, "envelope-id": id }: NewChange,
  { next, part, parts, writer }: Part,
): LoggedChange {
  const { documents, presence } = service;
  const { "change-id": baseId, document } = documents.head(draftId);
  const isLast = part === parts.length - 1;
  keepNowAndThen(service, draftId, baseId, ops);
  const logged = documents.append(draftId, {
    ops,
    account,
    "envelope-id": id && !isLast ? `${id} ${part}` : id,
    document: next.get(document) ?? (parts.length > 1 ? writtenIn : applied)(document, ops),
  });
  const others = [...presence.watchers(draftId)].filter((other) => other !== writer);
  if (others.length > 0) {
    // Whoever joins before this is on disk gets it with the answer.
    const text = messageToMany(":backend/remote-ops", {
      topic: [":drafts", draftId],
      opss: listOf(logged.ops),
      "base-id": baseId,
      // To read so many texts anew for each part would take longer than all the rest.
      ...(isLast ? headOf(service, draftId) : { "change-id": logged["change-id"] }),
      account,
      ...(!writer && { "no-cursor?": true }),
    });
    for (const other of others) other.sendText(text);
  }
  for (const listener of publishListeners) listener(service, draftId, document, logged.ops, account);
  return logged;
}

/** Tries a long edit in steps before any of it is written. */
export function* documentsAhead(
  { documents }: Service,
  draftId: string,
  parts: readonly Operations[],
): Generator<undefined, ReadonlyMap<Document, Document>> {
  const { document } = documents.head(draftId);
  if (parts.length > 1) return yield* writtenInParts(document, parts);
  const [operations = []] = parts;
  if (!isLongEdit(operations)) return new Map();
  yield;
  const next = yield* longerSteps(appliedInSteps(document, operations));
  // The answer tells it, and finds most of it done.
  yield* longerSteps(hashInSteps(next));
  documentHash(next);
  yield;
  if ((yield* longerSteps(packedSize(operations))) > MOST_BYTES_OF_EDIT) throw new TooMuch();
  return new Map([[document, next]]);
}
