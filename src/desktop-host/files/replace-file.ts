import { randomUUID } from "node:crypto";
import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { type FileHandle, open, realpath, rename, rm, stat } from "node:fs/promises";

const besideOf = (path: string): string => `${path}.${randomUUID().slice(0, 8)}.part`;

/** Writes beside the file and renames at the end, so that a full disk or a crash leaves the older file whole. */
export function replaceFile(path: string, content: string | Uint8Array): void {
  const beside = besideOf(path);
  try {
    const file = openSync(beside, "wx");
    try {
      writeFileSync(file, content);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(beside, path);
  } catch (error) {
    rmSync(beside, { force: true });
    throw error;
  }
}

/** The same for what is large, comes bit by bit or goes to a slow drive: the windows are served meanwhile. */
export async function replaceFileSlowly(
  path: string,
  write: (file: FileHandle) => Promise<unknown>,
  newMode = 0o666,
): Promise<void> {
  // What a link leads to is replaced, and the link stays.
  const target = await realpath(path).catch(() => path);
  const mode = await stat(target).then(
    (old) => old.mode & 0o777,
    () => newMode,
  );
  const beside = besideOf(target);
  try {
    const file = await open(beside, "wx", mode);
    try {
      await write(file);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(beside, target);
  } catch (error) {
    await rm(beside, { force: true });
    throw error;
  }
}
