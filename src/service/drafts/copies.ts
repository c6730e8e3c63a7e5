import { type ExcerptConfig, filterBranchDocument } from "@model/merge/excerpt";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import type { Draft } from "./records";
import { snapshotsOf, takeSnapshot } from "./snapshots";

export type NewCopy = Pick<Draft, "fork-key" | "published?"> & {
  readonly accountId: string;
  /** The state of the source that is copied; without it the newest. */
  readonly changeId?: number;
  readonly description: string;
  readonly info?: Draft["info"];
  /** For a copy of the main draft that holds only a part of it. */
  readonly excerpt?: ExcerptConfig;
  /** Changes are marked from the start. */
  readonly isTracking?: boolean;
};

/**
 * A further draft of the same script, as the given one was after a change; nothing when its log lacks that change.
 * Its numbers go on from there. A copy of a copy takes over the log, so that it too can be merged into the main
 * draft. Rights are the caller's to check.
 */
export function createCopy(service: Service, source: Draft, copy: NewCopy): Draft | undefined {
  const { store, documents } = service;
  const {
    accountId,
    changeId = documents.head(source.id)["change-id"],
    excerpt,
    isTracking,
    info,
    ...fields
  } = copy;
  const start = source.master
    ? changeId
    : (snapshotsOf(service, source.id).at(-1)?.["change-id"] ?? changeId);
  const document = documents.at(source.id, start);
  if (!document) return undefined;
  const id = newId();
  return store.transaction(() => {
    takeSnapshot(service, source, { accountId, changeId });
    const config = excerpt ?? source.info["excerpt-config"];
    const draft = store.put(":drafts", id, {
      ...fields,
      id,
      "script-id": source["script-id"],
      "forked-from": source.master ? changeId : (source["forked-from"] ?? changeId),
      "created-by": accountId,
      "inserted-at": new Date(),
      info: { ...info, ...(config && { "excerpt-config": config }) },
    });
    documents.create(id, excerpt ? filterBranchDocument(document, excerpt) : document, accountId, start);
    for (const change of store.changes.between(source.id, start, changeId))
      store.changes.append(id, { ...change, "envelope-id": null });
    const first = takeSnapshot(service, draft, { accountId, changeId: start });
    const ids = { "fork-snapshot-id": first.id, "tracking-base-id": isTracking ? first.id : null };
    return store.put(":drafts", id, { ...draft, ...ids });
  });
}
