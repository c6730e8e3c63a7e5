// Zotero's Web API, version 3, as far as a mirror of one user's library needs it.
import { plainWork } from "@model/notes/footnotes";
import type { ZoteroCollection, ZoteroItem } from "@model/notes/types";
import { fieldsIn, itemsIn } from "@service/outside/foreign-json";
import { fetchPublic } from "@service/outside/public-web";
import type { Settings } from "@service/settings";

export type Credentials = { readonly userId: string; readonly key: string };

/** Says nothing of the request, which held the key. */
export class ZoteroFailure extends Error {
  constructor(readonly reason: "refused" | "unavailable") {
    super(reason === "refused" ? "Zotero has refused the key" : "Zotero is not available");
  }
}

export interface Library {
  /** Whether the key is this user's and may read the library. */
  isReadable(): Promise<boolean>;
  /** The version of every item that has changed, and that of the library. */
  changedSince(version: number): Promise<{ versions: ReadonlyMap<string, number>; libraryVersion: number }>;
  /** Of at most `KEYS_AT_ONCE` keys. One in the trash counts as deleted. */
  items(keys: readonly string[]): Promise<readonly (ZoteroItem & { readonly "trashed?": boolean })[]>;
  deletedSince(version: number): Promise<readonly string[]>;
  collections(): Promise<readonly ZoteroCollection[]>;
  file(key: string): Promise<Buffer>;
}

export const KEYS_AT_ONCE = 50;
const PAGE = 100;
const MOST_COLLECTIONS = 5000;
const REQUEST_MS = 30_000;
const DOWNLOAD_MS = 120_000;

const isItemKey = (key: unknown): key is string => typeof key === "string" && /^\w{1,32}$/.test(key);

const dataNames = {
  title: "title",
  contentType: "contentType",
  filename: "filename",
  parentItem: "parent-item",
};

function readItem(value: unknown) {
  const { key, version, data, csljson } = fieldsIn(value);
  if (!isItemKey(key)) return [];
  const fields = fieldsIn(data);
  const texts = Object.entries(dataNames).flatMap(([theirs, ours]) =>
    typeof fields[theirs] === "string" ? [[ours, plainWork(fields[theirs])]] : [],
  );
  const item: ZoteroItem = {
    key,
    version: Number(version) || 0,
    data: Object.fromEntries(texts),
    csljson: plainWork(fieldsIn(csljson)),
  };
  return [{ ...item, "trashed?": Boolean(fields["deleted"]) }];
}

function readCollection(value: unknown): ZoteroCollection[] {
  const { key, data, meta } = fieldsIn(value);
  const name = String(fieldsIn(data)["name"] ?? "").slice(0, 500);
  return isItemKey(key) ? [{ key, name, "item-count": Number(fieldsIn(meta)["numItems"]) || 0 }] : [];
}

async function bodyWithin(answer: Response, mostBytes: number): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  let bytes = 0;
  for await (const chunk of answer.body ?? []) {
    bytes += chunk.length;
    if (bytes > mostBytes) throw new ZoteroFailure("unavailable");
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/** By key: until when Zotero has asked to be left alone. */
const pauses = new Map<string, number>();

export function openLibrary(settings: Settings, { userId, key }: Credentials): Library {
  const user = `/users/${encodeURIComponent(userId)}`;

  async function ask(path: string, milliseconds = REQUEST_MS): Promise<Response> {
    if (Date.now() < (pauses.get(key) ?? 0)) throw new ZoteroFailure("unavailable");
    pauses.delete(key);
    const answer = await fetch(settings.zotero.url + path, {
      headers: { "zotero-api-version": "3", "zotero-api-key": key },
      // The key must not travel on to another host.
      redirect: "manual",
      signal: AbortSignal.timeout(milliseconds),
    }).catch(() => {
      throw new ZoteroFailure("unavailable");
    });
    const seconds = Number(answer.headers.get("retry-after") ?? answer.headers.get("backoff"));
    if (seconds > 0) pauses.set(key, Date.now() + seconds * 1000);
    if (answer.status < 400) return answer;
    await answer.body?.cancel();
    throw new ZoteroFailure(answer.status === 403 ? "refused" : "unavailable");
  }

  const jsonOf = (answer: Response): Promise<unknown> =>
    answer.json().catch(() => {
      throw new ZoteroFailure("unavailable");
    });
  const get = async (path: string) => jsonOf(await ask(path));

  return {
    async isReadable() {
      const { userID, access } = fieldsIn(await get("/keys/current"));
      return String(userID) === userId && Boolean(fieldsIn(fieldsIn(access)["user"])["library"]);
    },
    async changedSince(version) {
      const answer = await ask(`${user}/items?format=versions&includeTrashed=1&since=${version}`);
      const listed = Object.entries(fieldsIn(await jsonOf(answer))).filter(([itemKey]) => isItemKey(itemKey));
      return {
        versions: new Map(listed.map(([itemKey, itemVersion]) => [itemKey, Number(itemVersion)])),
        libraryVersion: Number(answer.headers.get("last-modified-version")) || version,
      };
    },
    async items(keys) {
      const query = `format=json&include=data,csljson&includeTrashed=1&limit=${KEYS_AT_ONCE}`;
      return itemsIn(await get(`${user}/items?${query}&itemKey=${keys.join(",")}`)).flatMap(readItem);
    },
    async deletedSince(version) {
      return itemsIn(fieldsIn(await get(`${user}/deleted?since=${version}`))["items"]).filter(isItemKey);
    },
    async collections() {
      const all: ZoteroCollection[] = [];
      for (let start = 0; start < MOST_COLLECTIONS; start += PAGE) {
        const page = itemsIn(await get(`${user}/collections?limit=${PAGE}&start=${start}`));
        all.push(...page.flatMap(readCollection));
        if (page.length < PAGE) break;
      }
      return all;
    },
    async file(itemKey) {
      const answer = await ask(`${user}/items/${itemKey}/file`, DOWNLOAD_MS);
      const location = answer.headers.get("location");
      if (answer.ok || !location) return bodyWithin(answer, settings.maxUploadBytes);
      await answer.body?.cancel();
      return fetchPublic(new URL(location, settings.zotero.url).href, {
        mostBytes: settings.maxUploadBytes,
        signal: AbortSignal.timeout(DOWNLOAD_MS),
        exceptions: settings.reachablePrivateAddresses,
      });
    },
  };
}
