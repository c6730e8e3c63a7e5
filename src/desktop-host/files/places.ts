import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { Host } from "@desktop-host/start/host";

/** A name that a page gave may be part of a path when it is one plain segment. */
export function plainSegment(name: unknown): string {
  if (typeof name === "string" && /^\w[\w.-]{0,99}$/.test(name)) return name;
  throw new Error("Invalid backup path");
}

/** Where the system keeps documents; people rename that folder, and Linux translates its name. */
export function documentsFolder({ environment }: Pick<Host, "environment">): string {
  const home = environment["HOME"] || homedir();
  const config = environment["XDG_CONFIG_HOME"] || join(home, ".config");
  const file = join(config, "user-dirs.dirs");
  const listed = existsSync(file) ? readFileSync(file, "utf8") : "";
  const named = /^XDG_DOCUMENTS_DIR="(.+)"$/m.exec(listed)?.[1]?.replace(/^\$HOME\b/, home);
  return [named, join(home, "Documents")].find((folder) => folder && existsSync(folder)) ?? home;
}
