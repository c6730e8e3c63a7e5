// A draft's snapshots as clients list them, each with what led to it.
import { dict, dictById, lookup, type Path } from "@model/data";
import { type Change, snapshotAnalysis } from "@model/diff/snapshot-analysis";
import type { Document } from "@model/document/paragraph";
import { applyInSteps } from "@model/operations/applying/document-operations";
import {
  currentRevision,
  type ProductionRevisions,
  productionRevision,
  type Snapshot,
} from "@model/snapshots/snapshots";
import { forgetWith } from "@service/accounts/forgetting";
import type { Draft } from "@service/drafts/records";
import { snapshotsOf } from "@service/drafts/snapshots";
import { finishInTurns, othersTurn } from "@service/in-turns";
import { log } from "@service/log";
import { changesByWriter, type WrittenChange } from "@service/merge/writers";
import { type SignedIn, type StateUpdates, serveQuery } from "@service/requests/registry";
import { fieldsOf, notFound, requiredId } from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { NoRoom } from "@service/storage/allowance";
import { recordKind } from "@service/storage/store";
import { storageTrouble } from "@service/storage/trouble";

type Analysis = NonNullable<Snapshot["analysis"]>;

declare module "@service/storage/store" {
  interface Records {
    /** By snapshot. It is out of date once another snapshot has been put before that one. */
    ":snapshot-analyses": {
      readonly "draft-id": string;
      readonly since: number;
      readonly analysis: Analysis;
    };
  }
}

recordKind(":snapshot-analyses", ["draft-id"]);
forgetWith(":drafts", ":snapshot-analyses", "draft-id");

/** Older versions didn't tell who of several editors wrote in a paragraph. */
const tellsWriters = ({ editors, writers }: Analysis): boolean => editors.size < 2 || writers !== undefined;

export const changeOf = ({ ops, account, "inserted-at": time, others }: WrittenChange): Change => ({
  ops,
  others,
  "created-by": account,
  "inserted-at": time,
});

/**
 * Given newest first, the last of them coming after the change `before`. Those that are missing are made from the log,
 * one in each turn, so that typing is answered in between.
 */
async function analysed(
  service: Service,
  snapshots: readonly Snapshot[],
  before?: number,
): Promise<readonly Snapshot[]> {
  const { store, documents } = service;
  const result: Snapshot[] = [];
  let replayed: { readonly at: number; readonly document: Document } | undefined;
  for (const snapshot of snapshots.toReversed()) {
    const { id, "draft-id": draftId, "change-id": at } = snapshot;
    const since = result.at(-1)?.["change-id"] ?? before ?? at;
    let stored = store.get(":snapshot-analyses", id);
    if (stored?.since !== since || !tellsWriters(stored.analysis)) {
      const older =
        replayed?.at === since ? replayed.document : await documents.atInTurns(draftId, since, draftId);
      if (!older) throw notFound();
      const changes: WrittenChange[] = [];
      for await (const change of changesByWriter(service, draftId, since, at))
        if (change.ops.length > 0) changes.push(change);
      const ops = changes.flatMap((change) => change.ops);
      const { document } = await finishInTurns(applyInSteps({ document: older }, ops));
      const steps = snapshotAnalysis(older, document, changes.map(changeOf));
      const { edits: _, ...analysis } = await finishInTurns(steps);
      // It may have been removed meanwhile.
      if (!store.get(":snapshots", id)) continue;
      stored = { "draft-id": draftId, since, analysis };
      try {
        store.put(":snapshot-analyses", id, stored);
      } catch (error) {
        // Whoever only reads needs no room.
        if (!(error instanceof NoRoom) && !storageTrouble(error)) throw error;
      }
      replayed = { at, document };
      await othersTurn();
    }
    result.push({ ...snapshot, analysis: stored.analysis });
  }
  return result.reverse();
}

/** Safe: the settings of the revision order write it. */
export const productionOf = (script: Script | undefined) =>
  (script?.info["production"] ?? undefined) as ProductionRevisions | undefined;

/** Newest first, in the colours that their revisions have now. */
export function coloredSnapshots(service: Service, draft: Draft): readonly Snapshot[] {
  const production = productionOf(service.store.get(":scripts", draft["script-id"]));
  return snapshotsOf(service, draft.id).map((snapshot) => {
    const color = productionRevision(production, snapshot.info["revision-id"])?.color;
    return color && snapshot["revision-color"] ? { ...snapshot, "revision-color": color } : snapshot;
  });
}

/** Newest first, with the colours that work went on in. */
function snapshotIndex(service: Service, draft: Draft): readonly Snapshot[] {
  const snapshots = coloredSnapshots(service, draft);
  const production = productionOf(service.store.get(":scripts", draft["script-id"]));
  let color: string = currentRevision(production, snapshots).color;
  return snapshots.map((snapshot) => {
    const indexed = { ...snapshot, "next-color": color };
    color = snapshot["revision-color"] ?? color;
    return indexed;
  });
}

/** The same with what led to each. */
export async function analysedIndex(service: Service, draft: Draft): Promise<readonly Snapshot[]> {
  const analyses = dictById(await analysed(service, snapshotsOf(service, draft.id)));
  // Names may have changed meanwhile.
  return snapshotIndex(service, draft).map((snapshot) => ({
    ...snapshot,
    analysis: lookup(analyses, snapshot.id)?.analysis,
  }));
}

const indexEntry = (draft: Draft, index: readonly Snapshot[]): readonly [Path, unknown] => [
  [":snapshots", ":drafts", draft.id],
  { "script-id": draft["script-id"], "by-id": dictById(index) },
];

/** Every window fetches this with each new snapshot, and a year of writing has thousands. */
export const indexUpdates = (service: Service, draft: Draft): StateUpdates =>
  dict([indexEntry(draft, snapshotIndex(service, draft))]);

/** What led to the snapshots comes apart from them, for lists and comparisons. */
export async function analysedUpdates(service: Service, draft: Draft): Promise<StateUpdates> {
  const index = await analysedIndex(service, draft);
  const analyses = index.flatMap(({ id, "revision-color": color, analysis }) => {
    if (!analysis) return [];
    const { paragraphs, "changed-containers": containers, editors, writers, stats, characters } = analysis;
    // Only the list of revisions offers who speaks.
    const shown = { paragraphs, "changed-containers": containers, editors, writers, stats };
    return [[id, color ? { ...shown, characters } : shown] as const];
  });
  const records = index.map(({ analysis: _, ...snapshot }) => snapshot);
  return dict([indexEntry(draft, records), [[":snapshot-analyses", draft.id], { "by-id": dict(analyses) }]]);
}

const LATELY = 10;

/** Right after they were taken it costs little. Who first looks at the history of a year shouldn't wait for all. */
async function analyseNewest(service: Service, draftId: string): Promise<void> {
  const newest = snapshotsOf(service, draftId).slice(0, LATELY + 1);
  const older = newest.length > LATELY ? newest.pop() : undefined;
  await analysed(service, newest, older?.["change-id"]);
}

/** A snapshot's content at its place in a client's state. */
export async function snapshotDataEntry(
  { documents, account }: SignedIn,
  draft: Draft,
  snapshot: Snapshot,
): Promise<readonly [Path, unknown]> {
  const document = await documents.atInTurns(draft.id, snapshot["change-id"], account.id);
  return [
    [":snapshot-data", snapshot.id],
    { id: snapshot.id, "draft-id": draft.id, "script-id": draft["script-id"], document },
  ];
}

/** The snapshot, if it is one of this draft. */
export function snapshotIn({ store }: Service, draft: Draft, id: string): Snapshot {
  const snapshot = store.get(":snapshots", id);
  if (snapshot?.["draft-id"] !== draft.id) throw notFound();
  return snapshot;
}

serveQuery(":snapshots/for-draft", (request, draftId) => {
  const { draft } = draftFor(request.store, request.account.id, String(draftId), "readonly");
  analyseNewest(request, draft.id).catch((error: unknown) => {
    if (!request.store.isClosed()) log.error("What led to a snapshot could not be looked up", error);
  });
  return indexUpdates(request, draft);
});

serveQuery(":snapshots/analyses", (request, draftId) =>
  analysedUpdates(request, draftFor(request.store, request.account.id, String(draftId), "readonly").draft),
);

serveQuery(":snapshot-data", async (request, params) => {
  const snapshot = request.store.get(":snapshots", requiredId(fieldsOf(params), "snapshot-id"));
  if (!snapshot) throw notFound();
  const { draft } = draftFor(request.store, request.account.id, snapshot["draft-id"], "readonly");
  return dict([await snapshotDataEntry(request, draft, snapshot)]);
});
