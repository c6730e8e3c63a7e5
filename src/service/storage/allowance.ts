// What an account keeps on the disk is counted, so that none of them fills it for all.
import { statfsSync } from "node:fs";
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
  }
}

recordKind(":kept-files", ["account-id"]);
recordKind(":kept-logs", ["account-id", "draft-id"]);

/** The account or the disk has no room for this. */
export class NoRoom extends Refusal {
  constructor(readonly reason: string) {
    super(422, { "backend.mutations/error": reason, error: reason });
  }
}

type Place = Pick<Service, "settings" | "store">;

/** Words are worth more than pictures, which therefore never take the last room of a disk. */
const ROOM_FOR_WORDS = 256 * 1024 * 1024;

export function hasRoomOnDisk({ settings }: Pick<Place, "settings">, bytes = 0): boolean {
  const { bavail, bsize } = statfsSync(settings.dataDir);
  return bavail * bsize - bytes >= ROOM_FOR_WORDS;
}

/** Throws when nothing more than typed words may come. */
function requireRoom(place: Place, accountId: string, bytes: number, share = 1): void {
  const { store, settings } = place;
  if (share === 1 && !hasRoomOnDisk(place, bytes))
    throw new NoRoom("The service has room left for typed words only. Please tell whoever runs it.");
  const kept = [
    ...store.find(":kept-files", "account-id", accountId),
    ...store.find(":kept-logs", "account-id", accountId),
  ];
  if (kept.reduce((sum, each) => sum + each.bytes, bytes) > share * settings.maxAccountFileBytes)
    throw new NoRoom(
      "Your scripts, pictures and files take all the room that an account has here. Whoever runs the service can give it more.",
    );
}

/** Counts a file that is about to be written; throws when it has no room. */
export function countFile(service: Service, accountId: string, id: string, bytes: number): void {
  requireRoom(service, accountId, bytes);
  service.store.put(":kept-files", id, { "account-id": accountId, bytes });
}

/** Nobody types more at once. */
const TYPED_BYTES = 64 * 1024;
/** Typed words still come when pictures, copies and imports have taken everything else. */
const SHARE_WITH_WORDS = 1.25;
const MOST_UNCOUNTED = 10_000;

/** Counts what goes into the logs of drafts. Letters are gathered first: a record for each would cost more than they do. */
export function openLogAllowance(place: Place) {
  const gathered = new Map<string, number>();
  return (draftId: string, accountId: string | null, added: number): void => {
    if (!accountId) return;
    const id = `${draftId} ${accountId}`;
    const bytes = (gathered.get(id) ?? 0) + added;
    if (bytes < TYPED_BYTES) {
      if (gathered.size > MOST_UNCOUNTED) gathered.clear();
      gathered.set(id, bytes);
      return;
    }
    requireRoom(place, accountId, bytes, added < TYPED_BYTES ? SHARE_WITH_WORDS : 1);
    gathered.delete(id);
    const before = place.store.get(":kept-logs", id)?.bytes ?? 0;
    place.store.put(":kept-logs", id, {
      "account-id": accountId,
      "draft-id": draftId,
      bytes: before + bytes,
    });
  };
}
