import { createReadStream } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http";
import { extname, join, normalize, sep } from "node:path";
import { pipeline } from "node:stream/promises";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import { fileTypes } from "@engines/client-files/types";
import { encode } from "@model/data";
import type { Settings } from "@service/settings";
import { madeOnce } from "./made-once";

const isCompressible = (type: string): boolean => /^text|json|javascript|svg|ttf|wasm/.test(type);

const compressors = {
  // At its best quality the first visitor would wait seconds for it.
  br: (content: Buffer) =>
    promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } }),
  gzip: (content: Buffer) => promisify(gzip)(content, { level: 9 }),
};
const compressed = madeOnce<Buffer>();

/** Between programs on one machine compressing costs more than it saves. */
function encodingFor(request: IncomingMessage): keyof typeof compressors | undefined {
  const isNear = /^(::1|(::ffff:)?127\..*)$/.test(request.socket.remoteAddress ?? "");
  const accepted = String(request.headers["accept-encoding"] ?? "");
  if (isNear && !request.headers["x-forwarded-for"]) return undefined;
  return /\bbr\b/.test(accepted) ? "br" : /\bgzip\b/.test(accepted) ? "gzip" : undefined;
}

/** Sends a file of the built client; false when the path is none of a file. */
export async function sendStaticFile(
  clientDir: string,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<boolean> {
  const type = fileTypes[extname(path)];
  if (!type || path === "/index.html") return false;
  const file = normalize(join(clientDir, path));
  const info = file.startsWith(clientDir + sep) ? await stat(file).catch(() => undefined) : undefined;
  if (!info?.isFile()) {
    response.writeHead(404).end();
    return true;
  }
  // An address with a hash of the content is never asked for again. Offline, icons would otherwise be missing.
  const isHashed = path.startsWith("/assets/") || /\?[\da-f]{8}$/.test(request.url ?? "");
  const etag = `"${info.size.toString(36)}-${Math.floor(info.mtimeMs).toString(36)}"`;
  const headers: OutgoingHttpHeaders = {
    "content-type": type,
    "cache-control": isHashed ? "public, max-age=31536000, immutable" : "no-cache",
    "x-content-type-options": "nosniff",
    vary: "accept-encoding",
    etag,
  };
  const encoding = isCompressible(type) ? encodingFor(request) : undefined;
  if (request.headers["if-none-match"] === etag) response.writeHead(304, headers).end();
  else if (request.method === "HEAD") response.writeHead(200, headers).end();
  else if (encoding) {
    const key = `${encoding} ${file} ${etag}`;
    const body = await compressed(key, () => readFile(file).then(compressors[encoding]));
    response.writeHead(200, { ...headers, "content-encoding": encoding, "content-length": body.length });
    response.end(body);
  } else {
    response.writeHead(200, { ...headers, "content-length": info.size });
    // Unlike a plain pipe this closes the file, too, when the browser has gone.
    await pipeline(createReadStream(file), response).catch(() => response.destroy());
  }
  return true;
}

const MISSING =
  "<!doctype html><title>Not built yet</title><p>The client has not been built. Run <code>npm run build</code> and reload this page.";

const builtPage = (clientDir: string): Promise<string | undefined> =>
  readFile(join(clientDir, "index.html"), "utf8").catch(() => undefined);

/** The client's styles, for the pages that the service writes itself. */
export const styleSheetLinks = async (clientDir: string): Promise<string> =>
  (await builtPage(clientDir))?.match(/<link rel="stylesheet"[^>]*>/g)?.join("") ?? "";

/** The application page with this browser's token in it, and what the client has to know before it asks. */
export async function applicationPage(
  { clientDir, supportEmail }: Settings,
  csrfToken: string,
  extraData: object,
): Promise<string> {
  const built = await builtPage(clientDir);
  if (built === undefined) return MISSING;
  const literal = JSON.stringify(encode(extraData)).replaceAll("<", "\\u003c");
  const page = built
    .replace(/window\.extraData = .*;/, () => `window.extraData = ${literal};`)
    .replace(/<p id="load-support">.*<\/p>/, (line) =>
      supportEmail ? line.replaceAll(/[\w.-]+@[\w.-]+/g, () => supportEmail) : "",
    );
  const meta = `<meta name="csrf-token" content="${csrfToken}">`;
  const existing = /<meta\s[^>]*name="csrf-token"[^>]*>/;
  return existing.test(page)
    ? page.replace(existing, meta)
    : page.replace(/<head[^>]*>/, (head) => head + meta);
}
