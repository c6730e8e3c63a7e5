const NO_ROOM = "There is no room left on the disk";
const NOT_WRITABLE = "The data folder can't be written";
const TOO_MANY_FILES = "Too many files are open";

const reasons: Readonly<Record<string, string>> = {
  ENOSPC: NO_ROOM,
  EDQUOT: NO_ROOM,
  SQLITE_FULL: NO_ROOM,
  EROFS: NOT_WRITABLE,
  SQLITE_READONLY: NOT_WRITABLE,
  EMFILE: TOO_MANY_FILES,
  ENFILE: TOO_MANY_FILES,
  SQLITE_IOERR: "The disk doesn't answer as it should",
};

/** Why the machine can't store anything now, as a sentence without its end; nothing for any other error. */
export function storageTrouble(error: unknown): string | undefined {
  if (!(error instanceof Error)) return undefined;
  const code = String((error as { code?: unknown }).code);
  // The database adds details behind the second word, as in "SQLITE_IOERR_WRITE".
  return reasons[code] ?? reasons[code.split("_", 2).join("_")] ?? storageTrouble(error.cause);
}
