import { isNamed } from "@model/snapshots/snapshots";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import type { Draft, Snapshot } from "./records";

type Wanted = {
  readonly accountId: string;
  /** An earlier state, which is dated by its change until it is filed. Without it the draft is kept as it is now. */
  readonly changeId?: number;
  /** Replaces none that it has already. */
  readonly description?: string;
  readonly color?: string;
  /** Of a new one. */
  readonly id?: string;
};

/** Newest first. */
export const snapshotsOf = ({ store }: Service, draftId: string): Snapshot[] =>
  store.find(":snapshots", "draft-id", draftId).toSorted((a, b) => b["change-id"] - a["change-id"]);

/** One without a name may have been kept by the service, or to look at the changes. It is by whoever names it. */
export const namedBy = (
  accountId: string,
  snapshot: Snapshot | undefined,
  description: string | undefined,
) => (description && !snapshot?.description ? { description, "created-by": accountId } : {});

/** Keeps the draft as it is after a change. The same change gives the same snapshot. */
export function takeSnapshot(service: Service, draft: Draft, wanted: Wanted): Snapshot {
  const { store, documents } = service;
  const changeId = wanted.changeId ?? documents.head(draft.id)["change-id"];
  const all = snapshotsOf(service, draft.id);
  const existing = all.find((snapshot) => snapshot["change-id"] === changeId);
  const named = {
    ...namedBy(wanted.accountId, existing, wanted.description),
    ...(wanted.color && { "revision-color": wanted.color }),
  };
  const isFiled = wanted.description || wanted.color;
  if (existing) {
    // The service may have kept it days ago, or somebody to look at the changes.
    const dated = !isNamed(existing) && isFiled ? { "taken-at": new Date() } : {};
    return store.put(":snapshots", existing.id, { ...existing, ...named, ...dated });
  }
  const { id = newId() } = wanted;
  const isOfNow = wanted.changeId === undefined || isFiled;
  const [change] = isOfNow ? [] : store.changes.between(draft.id, changeId - 1, changeId);
  const next = all.findLast((snapshot) => snapshot["change-id"] > changeId);
  return store.transaction(() => {
    if (next) store.put(":snapshots", next.id, { ...next, "prev-id": id });
    return store.put(":snapshots", id, {
      id,
      "draft-id": draft.id,
      "change-id": changeId,
      "prev-id": all.find((snapshot) => snapshot["change-id"] < changeId)?.id ?? null,
      "taken-at": change?.["inserted-at"] ?? new Date(),
      "created-by": wanted.accountId,
      info: {},
      ...named,
    });
  });
}
