// Copies that a window can read back. Each account has a folder, and in it each draft.
import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, realpath } from "node:fs/promises";
import { join } from "node:path";
import { textOf } from "@desktop-host/loop/topics";
import type { Host } from "@desktop-host/start/host";
import { isSnapshotName, newestSnapshotsFirst, snapshotName } from "@model/backups/names";
import { type Dict, dict } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { plainSegment } from "./places";
import { replaceFileSlowly } from "./replace-file";

const folderOfAccount = (host: Host, payload: unknown): string =>
  join(host.userFolder, "snapshots", plainSegment(textOf(payload, "account-id") ?? "nobody"));

const namesIn = async (folder: string): Promise<readonly string[]> =>
  (await readdir(folder).catch((): string[] => [])).filter(isSnapshotName);

export async function snapshotList(host: Host, payload: unknown): Promise<Dict<DraftId, readonly string[]>> {
  const root = folderOfAccount(host, payload);
  const drafts = await readdir(root).catch((): string[] => []);
  const lists = await Promise.all(
    drafts.map(async (id) => [id as DraftId, await namesIn(join(root, id))] as const),
  );
  return dict(lists.filter(([, names]) => names.length > 0));
}

/** Fails for a folder that a link leads out of its place. */
async function checkPlace(root: string, ...segments: readonly string[]): Promise<string> {
  const path = join(root, ...segments);
  if ((await realpath(path)) !== join(await realpath(root), ...segments))
    throw new Error("Invalid backup path");
  return path;
}

/** Gives the path of the new file. */
export async function writeSnapshot(host: Host, payload: unknown, data: string): Promise<string> {
  const root = folderOfAccount(host, payload);
  const id = plainSegment(textOf(payload, "draft-id"));
  await mkdir(join(root, id), { recursive: true, mode: 0o700 });
  const folder = await checkPlace(root, id);
  let time = Date.now();
  while (existsSync(join(folder, snapshotName(time)))) time++;
  const path = join(folder, snapshotName(time));
  await replaceFileSlowly(path, (file) => file.writeFile(data), 0o600);
  return path;
}

export async function readSnapshot(host: Host, payload: unknown, name: string): Promise<string> {
  const root = folderOfAccount(host, payload);
  const path = await checkPlace(root, plainSegment(textOf(payload, "draft-id")), plainSegment(name));
  return readFile(path, "utf8");
}

export async function newestSnapshot(host: Host, payload: unknown): Promise<string | undefined> {
  const id = plainSegment(textOf(payload, "draft-id"));
  return newestSnapshotsFirst(await namesIn(join(folderOfAccount(host, payload), id)))[0];
}
