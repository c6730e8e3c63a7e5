import { readFile, realpath, stat } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import { pagePolicy } from "@engines/client-files/page-policy";
import { fileTypes } from "@engines/client-files/types";

export type ServedFile = {
  readonly content: Buffer;
  readonly headers: Readonly<Record<string, string>>;
};

/** What the application's address answers; nothing means that there is no such file. */
export type ClientFiles = (address: string) => Promise<ServedFile | undefined>;

const START_PAGE = "index.html";

/**
 * The built client as windows get it, at an origin of their own. A path without a file leads to the start page,
 * as an address of the client does; one that leaves the folder leads nowhere.
 */
export function clientFiles(origin: string, directory: string | undefined): ClientFiles {
  if (!directory) throw new Error("The `directory` option is required");
  const root = realpath(directory);

  const fileAt = async (path: string): Promise<string | undefined> => {
    const folder = await root;
    const file = resolve(folder, `.${path}`);
    if (file !== folder && !file.startsWith(folder + sep)) return undefined;
    const info = await stat(file).catch(() => undefined);
    if (info?.isFile()) return file;
    return ["", ".html", ".htm"].includes(extname(path)) ? join(folder, START_PAGE) : undefined;
  };

  return async (address) => {
    try {
      const url = new URL(address);
      if (url.origin !== origin) return undefined;
      const file = await fileAt(decodeURIComponent(url.pathname));
      if (!file) return undefined;
      const content = await readFile(file);
      const type = fileTypes[extname(file)] ?? "application/octet-stream";
      const policy: Record<string, string> = type.startsWith("text/html")
        ? { "content-security-policy": pagePolicy(content.toString("utf8")) }
        : {};
      return { content, headers: { "content-type": type, "x-content-type-options": "nosniff", ...policy } };
    } catch {
      return undefined; // Whatever is wrong with an address, there is no file at it.
    }
  };
}
