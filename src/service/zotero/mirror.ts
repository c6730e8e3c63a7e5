// The service's copy of each account's library. Many items share one version at Zotero, so the mirror numbers its
// own changes, and a window asks for those after the last that it has.
import { UnreadableFile } from "@model/files/import/read-file";
import type { ZoteroBatch, ZoteroCollection, ZoteroConnection, ZoteroItem } from "@model/notes/types";
import { forgetWith } from "@service/accounts/forgetting";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { sealed, unsealed } from "@service/storage/secrets";
import { recordKind } from "@service/storage/store";
import { type Credentials, KEYS_AT_ONCE, type Library, openLibrary, ZoteroFailure } from "./web-api";

type StoredConnection = ZoteroConnection & {
  readonly "account-id": string;
  readonly "user-id": string;
  readonly "sealed-key": string;
  /** Zotero's own version, up to which the mirror is whole. */
  readonly "library-version": number;
  readonly collections: readonly ZoteroCollection[];
};

type ItemChange = {
  readonly key: string;
  readonly version: number;
  /** Nothing once it is deleted. */
  readonly item: ZoteroItem | null;
};

declare module "@service/storage/store" {
  interface Records {
    /** By account. */
    ":zotero-connections": StoredConnection;
    /** By account and key. `batch` names the account and the run of numbers that this change lies in. */
    ":zotero-items": ItemChange & {
      readonly "account-id": string;
      readonly number: number;
      readonly batch: string;
    };
  }
}

recordKind(":zotero-connections", ["account-id"]);
recordKind(":zotero-items", ["account-id", "batch"]);
forgetWith(":accounts", ":zotero-connections", "account-id");
forgetWith(":accounts", ":zotero-items", "account-id");

const BATCH = 500;

const batchOf = (accountId: string, number: number): string => `${accountId} ${Math.ceil(number / BATCH)}`;
const stored = ({ store }: Service, accountId: string) => store.get(":zotero-connections", accountId);

export const mirroredItem = ({ store }: Service, accountId: string, key: string | undefined) =>
  store.get(":zotero-items", `${accountId} ${key}`)?.item ?? undefined;

/** What a window may know of it. */
export function connectionOf(service: Service, accountId: string): ZoteroConnection | null {
  const connection = stored(service, accountId);
  if (!connection) return null;
  const { id, status, "last-version": version, "last-fetched-at": fetchedAt } = connection;
  return { id, status, "last-version": version, ...(fetchedAt && { "last-fetched-at": fetchedAt }) };
}

export function disconnect({ store }: Service, accountId: string): void {
  store.transaction(() => {
    store.remove(":zotero-connections", accountId);
    store.removeAll(":zotero-items", "account-id", accountId);
  });
}

export function connect(service: Service, accountId: string, { userId, key }: Credentials): void {
  const { store, settings } = service;
  if (!store.get(":accounts", accountId)) return;
  store.transaction(() => {
    disconnect(service, accountId);
    store.put(":zotero-connections", accountId, {
      id: newId(),
      "account-id": accountId,
      "user-id": userId,
      "sealed-key": sealed(settings.dataDir, key),
      status: "syncing",
      "last-version": 0,
      "library-version": 0,
      collections: [],
    });
  });
}

const libraryOf = ({ settings }: Service, connection: StoredConnection): Library =>
  openLibrary(settings, {
    userId: connection["user-id"],
    key: unsealed(settings.dataDir, connection["sealed-key"]),
  });

export async function attachmentOf(service: Service, accountId: string, key: string): Promise<Buffer> {
  const connection = stored(service, accountId);
  if (!connection) throw new UnreadableFile("Zotero is not connected");
  return libraryOf(service, connection)
    .file(key)
    .catch(() => {
      throw new UnreadableFile("Zotero did not hand out the file");
    });
}

/** Nothing is kept for a connection that was removed or replaced while Zotero was being asked. */
function keep(
  service: Service,
  asked: StoredConnection,
  changes: readonly ItemChange[],
  more?: Partial<StoredConnection>,
) {
  const { store } = service;
  const accountId = asked["account-id"];
  const connection = stored(service, accountId);
  if (connection?.id !== asked.id) return;
  store.transaction(() => {
    let number = connection["last-version"];
    for (const change of changes) {
      number++;
      const record = { ...change, "account-id": accountId, number, batch: batchOf(accountId, number) };
      store.put(":zotero-items", `${accountId} ${change.key}`, record);
    }
    store.put(":zotero-connections", accountId, { ...connection, ...more, "last-version": number });
  });
}

/** Takes up to a batch of changes from Zotero. True when further ones wait there. */
async function fetchChanges(service: Service, connection: StoredConnection): Promise<boolean> {
  const { "account-id": accountId, "library-version": since } = connection;
  const library = libraryOf(service, connection);
  const { versions, libraryVersion } = await library.changedSince(since);
  const missing = [...versions.keys()].filter(
    (key) => service.store.get(":zotero-items", `${accountId} ${key}`)?.version !== versions.get(key),
  );
  for (let start = 0; start < Math.min(missing.length, BATCH); start += KEYS_AT_ONCE) {
    const keys = missing.slice(start, start + KEYS_AT_ONCE);
    const found = new Map((await library.items(keys)).map((item) => [item.key, item]));
    const changes = keys.map((key): ItemChange => {
      const { "trashed?": isTrashed, ...item } = found.get(key) ?? { "trashed?": true };
      return { key, version: versions.get(key) ?? 0, item: !isTrashed && "key" in item ? item : null };
    });
    keep(service, connection, changes);
  }
  if (missing.length > BATCH) return true;
  const hasChanged = libraryVersion !== since || connection.status !== "synced";
  const deleted = hasChanged && since > 0 ? await library.deletedSince(since) : [];
  const collections = hasChanged ? await library.collections() : connection.collections;
  keep(
    service,
    connection,
    deleted.map((key) => ({ key, version: libraryVersion, item: null })),
    { status: "synced", "library-version": libraryVersion, "last-fetched-at": new Date(), collections },
  );
  return false;
}

/** By connection: windows that ask at the same time share one talk with Zotero. */
const fetching = new Map<string, Promise<boolean>>();

function fetchOnce(service: Service, connection: StoredConnection): Promise<boolean> {
  const running =
    fetching.get(connection.id) ??
    fetchChanges(service, connection)
      .catch((error: unknown) => {
        if (!(error instanceof ZoteroFailure) || error.reason !== "refused") throw error;
        keep(service, connection, [], { status: "revoked" });
        return false;
      })
      .finally(() => fetching.delete(connection.id));
  fetching.set(connection.id, running);
  return running;
}

/** The changes after a version, from the mirror while the window is behind it, else fresh from Zotero. */
export async function syncBatch(
  service: Service,
  accountId: string,
  known: { id?: string; version: number },
) {
  const before = stored(service, accountId);
  const isBehind = before && (before.id === known.id ? known.version : 0) < before["last-version"];
  const asksZotero = before && before.status !== "revoked" && !isBehind;
  const hasMoreThere = asksZotero ? await fetchOnce(service, before) : before?.status !== "revoked";
  const connection = stored(service, accountId);
  const last = connection?.["last-version"] ?? 0;
  const since = connection?.id === known.id ? Math.min(known.version, last) : 0;
  const changes = service.store
    .find(":zotero-items", "batch", batchOf(accountId, since + 1))
    .filter(({ number }) => number > since);
  const version = Math.min(last, Math.ceil((since + 1) / BATCH) * BATCH);
  return {
    connection: connectionOf(service, accountId),
    items: changes.flatMap(({ item }) => item ?? []),
    "deleted-keys": changes.filter(({ item }) => !item).map(({ key }) => key),
    collections: connection?.collections ?? [],
    version,
    "more?": connection !== undefined && (version < last || hasMoreThere),
  } satisfies ZoteroBatch;
}
