import { dict, entries, putAll } from "@model/data";
import { addsProblems } from "@model/diff/revert";
import { writersBetween } from "@model/diff/writers";
import type { Document } from "@model/document/paragraph";
import { copyTraits, logHints } from "@model/merge/changes";
import { mergeActions, type Strategy } from "@model/merge/decisions";
import { mergeInSteps } from "@model/merge/merge";
import { opsParagraphIds } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { touchedBy } from "@model/operations/touched-by";
import { documentFixOps } from "@model/operations/validation";
import type { Operations } from "@model/outline/beat-ops";
import { assistantAccountId } from "@model/product/assistant";
import { textFor } from "@service/accounts/language";
import { writeAuditLog } from "@service/audit-log/write";
import { passComments } from "@service/comments/passing";
import { checkOperationLists } from "@service/drafts/check-operations";
import type { LoggedChange } from "@service/drafts/documents";
import { editAhead, publish, withEdit } from "@service/drafts/publishing";
import { applied, Conflict } from "@service/drafts/rebase";
import type { Draft, Snapshot } from "@service/drafts/records";
import { snapshotsOf, takeSnapshot } from "@service/drafts/snapshots";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { finishInTurns } from "@service/in-turns";
import { log } from "@service/log";
import type { Connection } from "@service/requests/connections";
import { serveMessage, takesLong } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  Refusal,
  refused,
  requiredId,
  wholeNumber,
} from "@service/requests/request-checks";
import { analysedIndex } from "@service/snapshots/index";
import type { Service } from "@service/start";
import { type MergePair, mergePair } from "./pair";
import { readDecisions, reviewersOf, standingDecisions } from "./review";

/** The snapshot from which the copy began. */
function firstOf(service: Service, copy: Draft): Snapshot {
  const first = snapshotsOf(service, copy.id).at(-1);
  if (!first) throw new Conflict("The copy has no first snapshot");
  return first;
}

function readStrategy(value: unknown): Strategy {
  const { conflicts: asked, changes } = fieldsOf(value);
  const conflicts = mergeActions.find((action) => action === asked);
  if (!conflicts || (changes !== ":accept" && changes !== ":drop"))
    throw refused("There is no such strategy.");
  return { conflicts, changes };
}

/** What a merge would leave damaged is repaired by the same change. */
function soundOps(main: Document, ops: Operations): Operations {
  const merged = withEdit(main, ops);
  if (!addsProblems(main, merged)) return ops;
  const state = { document: merged };
  const repaired = [...ops, ...exactOperations(state, documentFixOps(state))];
  if (addsProblems(main, applied(main, repaired))) throw new Conflict("The merge would damage the document");
  return repaired;
}

/** The merge of the main draft as it was reviewed, while others go on writing there. */
async function reviewedOps(
  service: Service,
  { copy, main }: MergePair,
  { master, ...hints }: ReturnType<typeof logHints> & { readonly master: number },
  fields: Fields,
): Promise<Operations> {
  const { documents } = service;
  const base = documents.at(copy.id, firstOf(service, copy)["change-id"]);
  const reviewed = documents.at(main.id, master);
  if (!base || !reviewed) throw new Conflict("A version of the merge is missing");
  const versions = {
    base,
    main: reviewed,
    branch: documents.head(copy.id).document,
    ...hints,
    ...copyTraits(copy.info),
  };
  const shown = readDecisions(fields["decisions"]);
  const strategy = readStrategy(fields["strategy"]);
  function* making() {
    // Another reviewer may have decided after the window had asked.
    const decisions = putAll(shown, entries(yield* standingDecisions(service, { copy, main })));
    return checkOperationLists([yield* mergeInSteps(versions, decisions, strategy)]);
  }
  return finishInTurns(making());
}

/**
 * Who has written most of what the merge takes from the copy, and whose the rest is. What the assistant files beside the
 * text doesn't count. For a text that it has edited nobody answers but whoever merges it.
 */
function writersOf({ info }: Draft, snapshots: readonly Snapshot[], ops: Operations) {
  if (info["ai.edits/mode"]) return undefined;
  const editors = new Set(snapshots.flatMap(({ analysis }) => [...(analysis?.editors ?? [])]));
  editors.delete(assistantAccountId);
  const merged = opsParagraphIds(ops);
  const lines = [...entries(writersBetween(snapshots))].filter(
    ([id, by]) => merged.has(id) && editors.has(by),
  );
  const count = (id: string) => lines.filter(([, by]) => by === id).length;
  const known = editors.size === 1 ? editors : new Set(lines.map(([, by]) => by));
  const [writer] = [...known].sort((a, b) => count(b) - count(a));
  return writer && { writer, others: dict(lines.filter(([, by]) => by !== writer)) };
}

/** All or nothing: the main draft's change, the copy's end and its comments. */
function merge(
  service: Service,
  { copy, main }: MergePair,
  { accountId, writers }: { readonly accountId: string; readonly writers: ReturnType<typeof writersOf> },
  ops: Operations,
  fields: Fields,
): void {
  const { store, documents } = service;
  const { description } = copy;
  const before = `Pre-merge of ${description ? `“${description}”` : "a copy"}`;
  store.transaction(() => {
    takeSnapshot(service, main, { accountId, description: before });
    const after = documents.head(main.id)["change-id"];
    // In the name of whoever merges, whose room it takes.
    const { "change-id": last } = publish(service, main.id, {
      ops,
      account: accountId,
      "envelope-id": null,
    });
    takeSnapshot(service, main, { accountId });
    store.put(":drafts", copy.id, {
      ...copy,
      "merged-at": new Date(),
      ...(writers && { "merged-words": { ...writers, after, last } }),
      "fork-snapshot-id": firstOf(service, copy).id,
    });
    store.remove(":merge-reviews", copy.id);
    const resolver = fields["resolve-comments?"] === true ? accountId : undefined;
    passComments(service, copy, main, { resolver });
    writeAuditLog(service, { action: "merge", "account-id": accountId, "draft-id": main.id, description });
  });
}

/** Pages change under the eyes of those who have the main draft open, and they may not know of the copy. */
function tellReaders({ store, connections, presence }: Service, mainId: string, accountId: string): void {
  const name = store.get(":accounts", accountId)?.name;
  for (const window of presence.watchers(mainId)) {
    if (window.accountId === accountId) continue;
    const text = textFor(connections.accountOf(window));
    const merger = name || text("notifications/somebody", "Somebody");
    window.send(":notifications/show", {
      message: text("merge/done-by", "%1 has merged a branch copy into this draft.", [merger]),
    });
  }
}

async function run(service: Service, connection: Connection, fields: Fields): Promise<void> {
  const { documents, presence } = service;
  const accountId = signedInAccount(service, connection).id;
  const pairNow = () => mergePair(service, accountId, requiredId(fields, "branch-id"), "author");
  const { copy, main } = pairNow();
  if (main.id !== draftIdOf(fields["topic"])) throw notFound();
  const reviewed = fieldsOf(fields["change-ids"]);
  const master = wholeNumber(reviewed, "master");
  for (const draft of [copy, main]) takeSnapshot(service, draft, { accountId });
  const analysed = documents.head(copy.id)["change-id"];
  const ofCopy = await analysedIndex(service, copy);
  const ofMain = (await analysedIndex(service, main)).filter((each) => each["change-id"] <= master);
  const hints = logHints(ofCopy, ofMain, copy["forked-from"]);

  /** What the main draft's changes name since it was reviewed. */
  const named = new Set<string>();
  let last = master;
  const follow = ({ ops, "change-id": id }: LoggedChange): void => {
    for (const operation of ops) for (const name of touchedBy(operation)) named.add(name);
    last = id;
  };
  for await (const change of documents.inTurns(main.id, master, documents.head(main.id)["change-id"]))
    follow(change);

  const done = { "draft-id": copy.id };
  /** The pair, if it can be merged still. Others have their turn meanwhile, and may have written where the merge does. */
  const stillOpen = (ops: Operations = []): MergePair | undefined => {
    const pair = pairNow();
    const heads = {
      master: documents.head(main.id)["change-id"],
      branch: documents.head(copy.id)["change-id"],
    };
    const latest = documents.since(main.id, last);
    latest?.forEach(follow);
    const isAsReviewed = latest && heads.branch === reviewed["branch"] && heads.branch === analysed;
    // Operations that name no paragraph in common pass each other unchanged.
    const isFree = !ops.some((operation) => touchedBy(operation).some((name) => named.has(name)));
    if (pair.copy["merged-at"]) connection.send(":backend/merge-done", done);
    else if (isAsReviewed && isFree) return pair;
    else connection.send(":backend/merge-blocked", { "change-ids": heads });
    return undefined;
  };
  const open = stillOpen();
  if (!open) return;
  await documents.loadAt(copy.id, firstOf(service, copy)["change-id"], accountId);
  await documents.loadAt(main.id, master, accountId);
  const ops = await reviewedOps(service, open, { ...hints, master }, fields);
  if (!stillOpen(ops)) return;
  // Only meanwhile does who writes in the main draft wait.
  await editAhead(service, main.id, ops);
  const pair = stillOpen(ops);
  if (!pair) return;
  const sound = soundOps(documents.head(main.id).document, ops);
  merge(service, pair, { accountId, writers: writersOf(pair.copy, ofCopy, ops) }, sound, fields);
  for (const window of new Set([connection, ...presence.watchers(copy.id), ...reviewersOf(copy.id)]))
    window.send(":backend/merge-done", done);
  tellReaders(service, main.id, accountId);
}

// It brings all decisions.
takesLong(":merge/run");
serveMessage(":merge/run", (service, connection, payload) => {
  run(service, connection, fieldsOf(payload)).catch((error: unknown) => {
    if (!(error instanceof Refusal)) log.error("A merge has failed", error);
    connection.send(":backend/merge-failed", {});
  });
});
