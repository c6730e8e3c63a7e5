// What a window needs while it reviews a merge.
import { type Dict, dict, entries, isUuid, lookup, type Path, putAll } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { differingTexts } from "@model/merge/changes";
import { type Decision, type DecisionKey, type Decisions, mergeActions } from "@model/merge/decisions";
import type { Role } from "@model/sharing/roles";
import { forgetWith } from "@service/accounts/forgetting";
import { applyAtHead } from "@service/drafts/head-edits";
import { allowedDraft } from "@service/drafts/joining";
import { afterPublish } from "@service/drafts/publishing";
import { snapshotsOf, takeSnapshot } from "@service/drafts/snapshots";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { longerSteps } from "@service/in-turns";
import { noteWriting } from "@service/journal/journal";
import type { Connection } from "@service/requests/connections";
import { onDisconnect, serveMessage, serveQuery, takesLong } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  Refusal,
  refused,
  requiredId,
  requiredUuid,
  wholeNumber,
} from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import { afterAccessChange } from "@service/sharing/change-access";
import { analysedUpdates, snapshotDataEntry } from "@service/snapshots/index";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";
import { copyIdOf, type MergePair, mergePair } from "./pair";

type StoredDecision = Decision & {
  /** The state of the main draft that its maker saw. */
  readonly "main-change-id": number;
  /** That of the copy. */
  readonly "copy-change-id"?: number | undefined;
};

type Review = {
  readonly "draft-id": string;
  readonly decisions: Dict<DecisionKey, StoredDecision>;
  readonly seen: Dict<ParagraphId, number>;
};

declare module "@service/storage/store" {
  interface Records {
    /** By copy. All who review its merge share it. */
    ":merge-reviews": Review;
  }
}

recordKind(":merge-reviews", ["draft-id"]);
forgetWith(":drafts", ":merge-reviews", "draft-id");

const reviewOf = ({ store }: Service, copyId: string): Review =>
  store.get(":merge-reviews", copyId) ?? { "draft-id": copyId, decisions: dict(), seen: dict() };

const pairFor = (service: Service, connection: Connection, fields: Fields, role: Role): MergePair =>
  mergePair(service, signedInAccount(service, connection).id, copyIdOf(fields["topic"]), role, "readonly");

// Safe: `entries` takes any map or nothing, and each entry is looked at.
const entriesIn = (map: unknown) => [...(entries(map as never) as Iterable<[unknown, unknown]>)];

const changeKinds: readonly unknown[] = [":change", ":insert", ":remove", ":move"];

const isDecisionKey = (key: unknown): key is DecisionKey =>
  Array.isArray(key) && key.length === 2 && isUuid(key[0]) && changeKinds.includes(key[1]);

export function readDecisions(value: unknown): Decisions {
  const read = entriesIn(value).flatMap(([key, decision]) => {
    const { action: asked = null, "change-id": changeId } = fieldsOf(decision);
    const action = mergeActions.find((known) => known === asked) ?? null;
    if (action !== asked) throw refused("There is no such decision.");
    return isDecisionKey(key) ? [[key, { action, "change-id": Number(changeId) || null }] as const] : [];
  });
  return dict(read);
}

for (const id of [":drafts/start-merge", ":drafts/prepare-merge"] as const)
  serveMessage(id, (service, connection, payload) => {
    const { topic } = fieldsOf(payload);
    const account = signedInAccount(service, connection);
    try {
      const { draft } = draftFor(service.store, account.id, draftIdOf(topic), "readonly");
      const snapshot = takeSnapshot(service, draft, { accountId: account.id });
      const added = { "snapshot-id": snapshot.id, "draft-id": draft.id, "snapshot-record": snapshot };
      connection.send(":snapshots/added", { topic, ...added });
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      connection.send(":merge/load-error", { "refused?": true });
    }
  });

serveQuery(":snapshots/for-merge", async (request, params) => {
  const fields = fieldsOf(params);
  const { copy, main } = mergePair(request, request.account.id, requiredId(fields, "draft-id"), "readonly");
  const heads = fieldsOf(fields["change-ids"] ?? {});
  const [ofCopy, ofMain] = [snapshotsOf(request, copy.id), snapshotsOf(request, main.id)];
  const compared = [
    [copy, ofCopy.at(-1)],
    [copy, ofCopy.find((snapshot) => snapshot["change-id"] === heads["branch"])],
    [main, ofMain.find((snapshot) => snapshot["change-id"] === heads["master"])],
  ] as const;
  const data: (readonly [Path, unknown])[] = [];
  for (const [draft, snapshot] of compared)
    if (snapshot) data.push(await snapshotDataEntry(request, draft, snapshot));
  return dict<Path, unknown>([
    ...data,
    ...entries(await analysedUpdates(request, copy)),
    ...entries(await analysedUpdates(request, main)),
  ]);
});

/** Nobody has decided on words that the main draft got afterwards, nor discarded those that the copy did. */
export function* standingDecisions(
  service: Service,
  { copy, main }: MergePair,
): Generator<undefined, Decisions> {
  const { documents } = service;
  const all = [...entries(reviewOf(service, copy.id).decisions)];
  const statesOf = (draftId: string, key: "main-change-id" | "copy-change-id") =>
    longerSteps(documents.atAll(draftId, new Set(all.flatMap(([, decision]) => decision[key] ?? []))));
  const seenMain = yield* statesOf(main.id, "main-change-id");
  const seenCopy = yield* statesOf(copy.id, "copy-change-id");
  const mainNow = documents.head(main.id).document;
  const copyNow = documents.head(copy.id).document;
  const isRewritten = (id: ParagraphId, then: Document | undefined, now: Document) =>
    differingTexts(lookup(then?.paragraphs, id), lookup(now.paragraphs, id)).length > 0;
  const standing = all.filter(([[id, kind], decision]) => {
    // A new line can't come without the scene that was discarded with it.
    const isDiscarded = decision.action === ":drop" && kind === ":change";
    const left = isDiscarded ? seenCopy.get(decision["copy-change-id"] ?? 0) : undefined;
    if (left && isRewritten(id, left, copyNow)) return false;
    return decision.action && !isRewritten(id, seenMain.get(decision["main-change-id"]), mainNow);
  });
  return dict(standing);
}

serveMessage(":merge/load-review", function* (service, connection, payload) {
  const fields = fieldsOf(payload);
  const { copy, main } = pairFor(service, connection, fields, "readonly");
  const decisions = yield* standingDecisions(service, { copy, main });
  const mayMerge = [copy, main].every(({ id }) => allowedDraft(service, connection.accountId, id, "author"));
  connection.send(":backend/merge-review", {
    topic: fields["topic"],
    decisions,
    seen: reviewOf(service, copy.id).seen,
    "may-merge?": mayMerge,
  });
});

takesLong(":merge/decide");
serveMessage(":merge/decide", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const review = reviewOf(service, pairFor(service, connection, fields, "author").copy.id);
  const seen = {
    "main-change-id": wholeNumber(fields, "main-change-id"),
    // The review ends as soon as somebody else writes there.
    "copy-change-id": service.store.changes.last(review["draft-id"])?.["change-id"],
  };
  const decisions = readDecisions(fields["decisions"]);
  const made = [...entries(decisions)].map(([key, decision]) => [key, { ...decision, ...seen }] as const);
  service.store.put(":merge-reviews", review["draft-id"], {
    ...review,
    decisions: putAll(review.decisions, made),
  });
  for (const window of reviewersOf(review["draft-id"]))
    if (window !== connection)
      window.send(":backend/merge-decided", { topic: [":merge", review["draft-id"]], decisions });
});

takesLong(":merge/mark-seen");
serveMessage(":merge/mark-seen", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const review = reviewOf(service, pairFor(service, connection, fields, "author").copy.id);
  const marks = entriesIn(fields["seen"]).flatMap(([id, at]) =>
    isUuid(id) && typeof at === "number" ? [[id, at] as const] : [],
  );
  service.store.put(":merge-reviews", review["draft-id"], { ...review, seen: putAll(review.seen, marks) });
});

/** The copy that each window reviews. */
const reviewers = new Map<Connection, string>();
/** The window whose own edit is being published. */
let typist: Connection | undefined;

export const reviewersOf = (copyId: string): readonly Connection[] =>
  [...reviewers].flatMap(([connection, id]) => (id === copyId ? [connection] : []));

function tellAccess(service: Service, window: Connection, copyId: string): void {
  const mayRead = allowedDraft(service, window.accountId, copyId, "readonly") !== undefined;
  window.send(":backend/merge-access-changed", { topic: [":merge", copyId], "may-read?": mayRead });
}

serveMessage(":merge/join", (service, connection, payload) => {
  const { topic } = fieldsOf(payload);
  const copyId = copyIdOf(topic);
  // What was typed there without a line has to go elsewhere.
  if (!allowedDraft(service, signedInAccount(service, connection).id, copyId, "readonly"))
    return tellAccess(service, connection, copyId);
  reviewers.set(connection, pairFor(service, connection, { topic }, "readonly").copy.id);
});
afterAccessChange((service, accountId, { id, master, "script-id": scriptId }) => {
  for (const [window, copyId] of reviewers) {
    const isShown =
      id === copyId || (master && service.store.get(":drafts", copyId)?.["script-id"] === scriptId);
    if (isShown && window.accountId === accountId) tellAccess(service, window, copyId);
  }
});
serveMessage(":merge/leave", (_, connection) => void reviewers.delete(connection));
onDisconnect((_, connection) => void reviewers.delete(connection));

afterPublish(({ store }, draftId, _, operations) => {
  for (const window of operations.length > 0 ? reviewersOf(draftId) : []) {
    if (window === typist) continue;
    reviewers.delete(window);
    store.afterCommit(() => window.send(":backend/merge-someone-writing", { topic: [":merge", draftId] }));
  }
});

takesLong(":merge.ops/change-content");
serveMessage(":merge.ops/change-content", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const paragraphId = requiredUuid(fields, "merge.ops/paragraph-id");
  typist = connection;
  try {
    const change = applyAtHead(service, connection, fields["topic"], fields["opss"]);
    if (!change) return;
    noteWriting(service.store, connection.accountId, change.ops);
    connection.send(":backend/merge-paragraph-changed", {
      "change-id": change["change-id"],
      "paragraph-id": paragraphId,
    });
  } finally {
    typist = undefined;
  }
});
