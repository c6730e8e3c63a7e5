import { dict } from "@model/data";
import type { Connection } from "@service/requests/connections";
import { serveMessage, serveQuery } from "@service/requests/registry";
import { fieldsOf, notFound, optionalText, requiredId, wholeNumber } from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import type { Draft, Snapshot } from "./records";
import { draftIdOf, signedInAccount } from "./topic";

type Wanted = {
  readonly accountId: string;
  readonly changeId?: number;
  readonly description?: string;
  readonly color?: string;
};

/** Newest first. */
const snapshotsOf = ({ store }: Service, draftId: string): Snapshot[] =>
  store.find(":snapshots", "draft-id", draftId).sort((a, b) => b["change-id"] - a["change-id"]);

/** Keeps the draft as it is after a change, the last one by default. The same change gives the same snapshot. */
export function takeSnapshot(service: Service, draft: Draft, wanted: Wanted): Snapshot {
  const { store, documents } = service;
  const changeId = wanted.changeId ?? documents.head(draft.id)["change-id"];
  const before = snapshotsOf(service, draft.id);
  const existing = before.find((snapshot) => snapshot["change-id"] === changeId);
  const named = {
    ...(wanted.description && { description: wanted.description }),
    ...(wanted.color && { "revision-color": wanted.color }),
  };
  if (existing) return store.put(":snapshots", existing.id, { ...existing, ...named });
  const id = newId();
  return store.put(":snapshots", id, {
    id,
    "draft-id": draft.id,
    "change-id": changeId,
    "prev-id": before.find((snapshot) => snapshot["change-id"] < changeId)?.id ?? null,
    "taken-at": new Date(),
    "created-by": wanted.accountId,
    info: {},
    ...named,
  });
}

const announce = (connection: Connection, snapshot: Snapshot, topic: unknown): void =>
  connection.send(":snapshots/added", {
    topic,
    "snapshot-id": snapshot.id,
    "draft-id": snapshot["draft-id"],
    "snapshot-record": snapshot,
  });

serveMessage(":snapshots/create", (service, connection, payload) => {
  const { store } = service;
  const fields = fieldsOf(payload);
  const account = signedInAccount(service, connection);
  const { draft } = draftFor(store, account.id, draftIdOf(fields["topic"]), "author");
  const snapshot = store.transaction(() => {
    const taken = takeSnapshot(service, draft, {
      accountId: account.id,
      description: optionalText(fields, "description", 2000),
      color: optionalText(fields, "revision-color", 100),
    });
    if (fields["tracking-base?"] === true)
      store.put(":drafts", draft.id, { ...draft, "tracking-base-id": taken.id });
    return taken;
  });
  announce(connection, snapshot, fields["topic"]);
});

serveMessage(":snapshots/save-change", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const account = signedInAccount(service, connection);
  const { draft } = draftFor(service.store, account.id, draftIdOf(fields["topic"]), "author");
  const changeId = wholeNumber(fields, "log-id");
  if (!service.documents.at(draft.id, changeId)) throw notFound();
  const snapshot = takeSnapshot(service, draft, { accountId: account.id, changeId });
  connection.send(":snapshots/change-saved", {
    "snapshot-id": snapshot.id,
    "draft-id": draft.id,
    "snapshot-record": snapshot,
  });
});

serveQuery(":snapshots/for-draft", (request, draftId) => {
  const { draft } = draftFor(request.store, request.account.id, String(draftId), "readonly");
  const byId = dict(snapshotsOf(request, draft.id).map((snapshot) => [snapshot.id, snapshot] as const));
  return dict([[[":snapshots", ":drafts", draft.id], { "by-id": byId }]]);
});

serveQuery(":snapshot-data", ({ store, documents, account }, params) => {
  const snapshot = store.get(":snapshots", requiredId(fieldsOf(params), "snapshot-id"));
  if (!snapshot) throw notFound();
  const { draft, script } = draftFor(store, account.id, snapshot["draft-id"], "readonly");
  return dict([
    [
      [":snapshot-data", snapshot.id],
      { id: snapshot.id, "script-id": script.id, document: documents.at(draft.id, snapshot["change-id"]) },
    ],
  ]);
});
