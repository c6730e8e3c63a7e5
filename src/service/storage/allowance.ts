// What an account keeps on the disk is counted, so that none of them fills it for all.
import { statfsSync } from "node:fs";
import { asker } from "@service/in-turns";
import { log } from "@service/log";
import { Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { recordKind } from "./store";

type Kept = { readonly "account-id": string; readonly bytes: number };

declare module "./store" {
  interface Records {
    /** By the file's id, which stands nowhere in the record: what names a file keeps it. */
    ":kept-files": Kept;
    /** What an account has brought into the log of a draft, by both ids. */
    ":kept-logs": Kept & { readonly "draft-id": string };
    /** By the account. */
    ":kept-records": Kept;
  }
}

recordKind(":kept-files", ["account-id"]);
recordKind(":kept-logs", ["account-id", "draft-id"]);
recordKind(":kept-records", ["account-id"]);

/** The account or the disk has no room for this. */
export class NoRoom extends Refusal {
  constructor(readonly reason: string) {
    super(422, { "backend.mutations/error": reason, error: reason });
  }
}

type Place = Pick<Service, "settings" | "store">;

/** Words are worth more than pictures, which therefore never take the last room of a disk. */
const ROOM_FOR_WORDS = 256 * 1024 * 1024;

function freeBytes({ settings }: Pick<Place, "settings">): number {
  const { bavail, bsize } = statfsSync(settings.dataDir);
  return bavail * bsize;
}

export const hasRoomOnDisk = (place: Pick<Place, "settings">, bytes = 0): boolean =>
  freeBytes(place) - bytes >= ROOM_FOR_WORDS;

/** Nobody types more at once. */
const TYPED_BYTES = 64 * 1024;
const SMALL_BYTES = 1024;

/** Typed words still come when pictures, copies and imports have taken everything else, and letters after those. */
const shareFor = (bytes: number): number => (bytes >= TYPED_BYTES ? 1 : bytes >= SMALL_BYTES ? 1.25 : 1.5);

/** What each account has taken of the room for words, since nothing else has any. */
const lastRoom = new Map<string, number>();
/** The log says once that the room is getting short. */
let isTold = false;
/** Of what is left, so that one account never takes it from the others. */
const SHARE_OF_LAST_ROOM = 1 / 4;

function requireDisk(place: Place, accountId: string, bytes: number, atOnce: number): void {
  const free = freeBytes(place);
  if (free - bytes >= ROOM_FOR_WORDS) {
    lastRoom.clear();
    isTold = false;
    return;
  }
  if (!isTold) log.error("Less than 256 MB are free on the disk. Until there is more, only words are stored");
  isTold = true;
  const before = lastRoom.get(accountId) ?? 0;
  const typed = Math.min(bytes, TYPED_BYTES);
  if (before + typed > SHARE_OF_LAST_ROOM * (free - typed))
    throw new NoRoom("The service has no room left. Please tell whoever runs it.");
  if (atOnce >= TYPED_BYTES)
    throw new NoRoom("The service has room left for typed words only. Please tell whoever runs it.");
  lastRoom.set(accountId, before + bytes);
}

/** Throws when the account or the disk has no room. The less came `atOnce`, the longer it is taken. */
function requireRoom(place: Place, accountId: string, bytes: number, atOnce: number): void {
  const { store, settings } = place;
  requireDisk(place, accountId, bytes, atOnce);
  const kept = [
    ...store.find(":kept-files", "account-id", accountId),
    ...store.find(":kept-logs", "account-id", accountId),
    ...store.find(":kept-records", "account-id", accountId),
  ];
  const most = shareFor(atOnce) * settings.maxAccountFileBytes;
  if (kept.reduce((sum, each) => sum + each.bytes, bytes) > most)
    throw new NoRoom(
      "Your scripts, pictures and files take all the room that an account has here. Whoever runs the service can give it more.",
    );
}

/** Counts a file that is about to be written; throws when it has no room. */
export function countFile(service: Service, accountId: string, id: string, bytes: number): void {
  requireRoom(service, accountId, bytes, Number.POSITIVE_INFINITY);
  service.store.put(":kept-files", id, { "account-id": accountId, bytes });
}

const MOST_UNCOUNTED = 10_000;

/** Gathers what an account adds in many places until it is worth a record of its own for each of them. */
function gatherer(place: Place, keep: (accountId: string, key: string, bytes: number) => void) {
  const gathered = new Map<string, Map<string, number>>();
  return (accountId: string, key: string, atOnce: number): void => {
    const own = gathered.get(accountId) ?? new Map<string, number>();
    const bytes = [...own.values()].reduce((sum, each) => sum + each, atOnce);
    if (bytes >= TYPED_BYTES) requireRoom(place, accountId, bytes, atOnce);
    own.set(key, (own.get(key) ?? 0) + atOnce);
    if (gathered.size > MOST_UNCOUNTED) gathered.clear();
    gathered.set(accountId, own);
    if (Math.abs(bytes) < TYPED_BYTES) return;
    gathered.delete(accountId);
    for (const [each, sum] of own) keep(accountId, each, sum);
  };
}

/** Counts what goes into the logs of drafts. */
export function openLogAllowance(place: Place) {
  const { store } = place;
  const add = gatherer(place, (accountId, draftId, bytes) => {
    const id = `${draftId} ${accountId}`;
    const before = store.get(":kept-logs", id)?.bytes ?? 0;
    store.put(":kept-logs", id, { "account-id": accountId, "draft-id": draftId, bytes: before + bytes });
  });
  return (draftId: string, accountId: string | null, bytes: number): void => {
    if (accountId) add(accountId, draftId, bytes);
  };
}

/** Counts every record for whoever has it stored. What somebody removes makes room for them. */
export function countRecords(place: Place): void {
  const { store } = place;
  const add = gatherer(place, (accountId, _, added) => {
    const bytes = Math.max(0, (store.get(":kept-records", accountId)?.bytes ?? 0) + added);
    store.put(":kept-records", accountId, { "account-id": accountId, bytes });
  });
  store.onGrowth((bytes) => {
    const account = store.get(":accounts", asker());
    if (account) add(account.id, "", bytes);
  });
}
