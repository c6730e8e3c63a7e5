import { equal } from "@model/data";
import { foldSnapshotAnalyses } from "@model/diff/fold";
import { addsProblems } from "@model/diff/revert";
import type { Document } from "@model/document/paragraph";
import { copyTraits, type Hints } from "@model/merge/changes";
import { mergeActions, type Strategy } from "@model/merge/decisions";
import { mergeOps } from "@model/merge/merge";
import { exactOperations } from "@model/operations/exact-operations";
import { documentFixOps } from "@model/operations/validation";
import type { Operations } from "@model/outline/beat-ops";
import { writeAuditLog } from "@service/audit-log/write";
import { passComments } from "@service/comments/passing";
import { checkOperationLists } from "@service/drafts/check-operations";
import { publish } from "@service/drafts/editing";
import { applied, Conflict } from "@service/drafts/rebase";
import { snapshotsOf, takeSnapshot } from "@service/drafts/snapshots";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { log } from "@service/log";
import type { Connection } from "@service/requests/connections";
import { serveMessage } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  Refusal,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import { snapshotIndex } from "@service/snapshots/index";
import type { Service } from "@service/start";
import { type MergePair, mergePair } from "./pair";
import { readDecisions, reviewersOf } from "./review";

function readStrategy(value: unknown): Strategy {
  const { conflicts: asked, changes } = fieldsOf(value);
  const conflicts = mergeActions.find((action) => action === asked);
  if (!conflicts || (changes !== ":accept" && changes !== ":drop"))
    throw refused("There is no such strategy.");
  return { conflicts, changes };
}

/** What a merge would leave damaged is repaired by the same change. */
function soundOps(main: Document, ops: Operations): Operations {
  const merged = applied(main, ops);
  if (!addsProblems(main, merged)) return ops;
  const state = { document: merged };
  const repaired = [...ops, ...exactOperations(state, documentFixOps(state))];
  if (addsProblems(main, applied(main, repaired))) throw new Conflict("The merge would damage the document");
  return repaired;
}

/** All or nothing: the main draft's change, the copy's end and its comments. */
function merge(
  service: Service,
  { copy, main }: MergePair,
  accountId: string,
  hints: Hints,
  fields: Fields,
): void {
  const { store, documents } = service;
  const first = snapshotsOf(service, copy.id).at(-1);
  const base = first && documents.at(copy.id, first["change-id"]);
  if (!base) throw new Conflict("The copy has no first snapshot");
  const versions = {
    base,
    main: documents.head(main.id).document,
    branch: documents.head(copy.id).document,
    "branch-hints": hints,
    ...copyTraits(copy.info),
  };
  const ops = checkOperationLists([
    mergeOps(versions, readDecisions(fields["decisions"]), readStrategy(fields["strategy"])),
  ]);
  const { description } = copy;
  const before = `Pre-merge of ${description ? `“${description}”` : "a copy"}`;
  store.transaction(() => {
    takeSnapshot(service, main, { accountId, description: before });
    publish(service, main.id, { ops: soundOps(versions.main, ops), account: accountId, "envelope-id": null });
    takeSnapshot(service, main, { accountId });
    store.put(":drafts", copy.id, { ...copy, "merged-at": new Date(), "fork-snapshot-id": first.id });
    store.remove(":merge-reviews", copy.id);
    passComments(service, copy, main, fields["resolve-comments?"] === true);
    writeAuditLog(service, { action: "merge", "account-id": accountId, "draft-id": main.id, description });
  });
}

async function run(service: Service, connection: Connection, fields: Fields): Promise<void> {
  const { documents, presence } = service;
  const accountId = signedInAccount(service, connection).id;
  const pairNow = () => mergePair(service, accountId, requiredId(fields, "branch-id"), "author");
  const { copy, main } = pairNow();
  if (main.id !== draftIdOf(fields["topic"])) throw notFound();
  takeSnapshot(service, copy, { accountId });
  const analysed = documents.head(copy.id)["change-id"];
  const hints = foldSnapshotAnalyses((await snapshotIndex(service, copy)).slice(0, -1));

  // Others had their turn meanwhile.
  const pair = pairNow();
  const done = { "draft-id": copy.id };
  if (pair.copy["merged-at"]) return connection.send(":backend/merge-done", done);
  const heads = {
    master: documents.head(main.id)["change-id"],
    branch: documents.head(copy.id)["change-id"],
  };
  if (!equal(heads, fields["change-ids"]) || heads.branch !== analysed)
    return connection.send(":backend/merge-blocked", { "change-ids": heads });
  merge(service, pair, accountId, hints, fields);
  for (const window of new Set([connection, ...presence.watchers(copy.id), ...reviewersOf(copy.id)]))
    window.send(":backend/merge-done", done);
}

serveMessage(":merge/run", (service, connection, payload) => {
  run(service, connection, fieldsOf(payload)).catch((error: unknown) => {
    if (!(error instanceof Refusal)) log.error("A merge has failed", error);
    connection.send(":backend/merge-failed", {});
  });
});
