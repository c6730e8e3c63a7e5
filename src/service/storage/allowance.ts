// What an account keeps in files is counted, so that none of them fills the disk for all.
import { statfs } from "node:fs/promises";
import { refused } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { recordKind } from "./store";

declare module "./store" {
  interface Records {
    /** By the file's id, which stands nowhere in the record: what names a file keeps it. */
    ":kept-files": { readonly "account-id": string; readonly bytes: number };
  }
}

recordKind(":kept-files", ["account-id"]);

/** Words are worth more than pictures, which therefore never take the last room of a disk. */
const ROOM_FOR_WORDS = 256 * 1024 * 1024;

export async function hasRoomOnDisk({ settings }: Service, bytes = 0): Promise<boolean> {
  const { bavail, bsize } = await statfs(settings.dataDir);
  return bavail * bsize - bytes >= ROOM_FOR_WORDS;
}

/** Counts a file that is about to be written; throws when it has no room. */
export async function countFile(
  service: Service,
  accountId: string,
  id: string,
  bytes: number,
): Promise<void> {
  const { store, settings } = service;
  if (!(await hasRoomOnDisk(service, bytes)))
    throw refused("The service has no room left for pictures and files. Please tell whoever runs it.");
  const kept = store.find(":kept-files", "account-id", accountId);
  if (kept.reduce((sum, file) => sum + file.bytes, bytes) > settings.maxAccountFileBytes)
    throw refused(
      "Your pictures and files take all the room that an account has here. Whoever runs the service can give it more.",
    );
  store.put(":kept-files", id, { "account-id": accountId, bytes });
}
