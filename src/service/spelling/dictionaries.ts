// The dictionaries stay plain files in their packages, each with its licence: several are under the GPL.
import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { gzip } from "node:zlib";
import { dictionaryPackages, languageTag } from "@model/spelling/dictionaries";
import { serveRoute } from "@service/requests/registry";
import { Refusal } from "@service/requests/request-checks";

type Packed = { readonly content: Buffer; readonly etag: string };

const packed = new Map<string, Promise<Packed>>();

async function pack(packageName: string, name: string): Promise<Packed> {
  const folder = dirname(createRequire(import.meta.url).resolve(packageName));
  const content = await promisify(gzip)(await readFile(join(folder, name)));
  return { content, etag: `"${createHash("sha256").update(content).digest("base64url").slice(0, 16)}"` };
}

serveRoute(
  "GET /dictionaries/:locale/:name",
  async ({ named }) => {
    // Both are taken from our own lists, so nothing of the address becomes a path.
    const packageName = [...dictionaryPackages].find(
      ([locale]) => languageTag(locale) === named["locale"],
    )?.[1];
    const name = ["index.aff", "index.dic", "license"].find((each) => each === named["name"]);
    if (!packageName || !name) throw new Refusal(404, { error: "Not found" });
    const key = `${packageName}/${name}`;
    const file = packed.get(key) ?? pack(packageName, name);
    packed.set(key, file);
    const { content, etag } = await file;
    const headers = {
      "content-type": "text/plain",
      "content-encoding": "gzip",
      "cache-control": "no-cache",
      etag,
    };
    return { file: content, headers };
  },
  { "any-session?": true },
);
