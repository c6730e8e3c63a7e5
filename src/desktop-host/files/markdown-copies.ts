// Copies that people can read, in a folder that the writer has chosen.
import { constants, existsSync } from "node:fs";
import { access, mkdir } from "node:fs/promises";
import { join } from "node:path";
import { textOf } from "@desktop-host/loop/topics";
import type { Host } from "@desktop-host/start/host";
import { folderNameOf, minuteName } from "@model/backups/names";
import { replaceFileSlowly } from "./replace-file";

const PATH = "backups.path";

export function backupPath({ store }: Host): string | undefined {
  const path = store.get(PATH);
  return typeof path === "string" ? path : undefined;
}

const folderIn = (host: Host, chosen: string): string => join(chosen, `${host.appName} Backups`);

/** Fails when nothing can be written there. */
export async function setBackupPath(host: Host, chosen: string): Promise<void> {
  const folder = folderIn(host, chosen);
  await mkdir(folder, { recursive: true });
  await access(folder, constants.W_OK);
  host.store.set(PATH, chosen);
}

/** Which draft each copy of this run is of. */
const written = new Map<string, string | undefined>();

/** Titles may share a folder. Only a draft's own copy of the same minute is replaced. */
function freePath(folder: string, draftId: string | undefined, now: Date): string {
  const name = minuteName(now);
  for (let count = 1; ; count++) {
    const path = join(folder, `${name}${count > 1 ? ` ${count}` : ""}.md`);
    const isOwn = written.has(path) && written.get(path) === draftId;
    if (isOwn || !(existsSync(path) || written.has(path))) return path;
  }
}

/**
 * The last copy for each folder. One that hangs with its drive keeps a thread of this process, which has four: without
 * any left no snapshot is written, and no window can close.
 */
const lastCopies = new Map<string, Promise<void>>();

/** Does nothing without a chosen folder. */
export async function writeMarkdownCopy(host: Host, payload: unknown): Promise<void> {
  const chosen = backupPath(host);
  const [title, markdown] = [textOf(payload, "title"), textOf(payload, "markdown")];
  if (!chosen || title === undefined || markdown === undefined) return;
  const write = async () => {
    const folder = join(folderIn(host, chosen), folderNameOf(title));
    await mkdir(folder, { recursive: true });
    const draftId = textOf(payload, "draft-id");
    const path = freePath(folder, draftId, new Date());
    written.set(path, draftId);
    await replaceFileSlowly(path, (file) => file.writeFile(markdown));
  };
  const copy = (lastCopies.get(chosen) ?? Promise.resolve()).then(write);
  lastCopies.set(
    chosen,
    copy.catch(() => {}),
  );
  await copy;
}
