import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { promisify } from "node:util";
import { gzip } from "node:zlib";
import { packagedFile } from "@engines/spelling/packaged-files";
import { madeOnce } from "@service/requests/made-once";
import { serveRoute } from "@service/requests/registry";
import { Refusal } from "@service/requests/request-checks";

type Packed = { readonly content: Buffer; readonly etag: string };

const packed = madeOnce<Packed>();

async function pack(path: string): Promise<Packed> {
  const content = await promisify(gzip)(await readFile(path));
  return { content, etag: `"${createHash("sha256").update(content).digest("base64url").slice(0, 16)}"` };
}

serveRoute(
  "GET /dictionaries/:locale/:name",
  async ({ named }) => {
    const path = packagedFile(`${named["locale"]}/${named["name"]}`);
    if (!path) throw new Refusal(404, { error: "Not found" });
    const { content, etag } = await packed(path, () => pack(path));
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
