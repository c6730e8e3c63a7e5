import { createReadStream } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, join, normalize, sep } from "node:path";

const TYPES: Readonly<Record<string, string>> = {
  ".css": "text/css; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".mp3": "audio/mpeg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".webmanifest": "application/manifest+json",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
};

/** Sends a file of the built client; false when there is none of that name. */
export async function sendStaticFile(
  clientDir: string,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<boolean> {
  const file = normalize(join(clientDir, path));
  const type = TYPES[extname(file)];
  if (!type || path.includes("\0") || !file.startsWith(clientDir + sep) || path === "/index.html")
    return false;
  const info = await stat(file).catch(() => undefined);
  if (!info?.isFile()) return false;
  // Names under "assets" carry a hash of their content, so a browser never has to ask again.
  const isHashed = path.startsWith("/assets/");
  const etag = `"${info.size.toString(36)}-${Math.floor(info.mtimeMs).toString(36)}"`;
  const headers = {
    "content-type": type,
    "cache-control": isHashed ? "public, max-age=31536000, immutable" : "no-cache",
    "x-content-type-options": "nosniff",
    etag,
  };
  if (request.headers["if-none-match"] === etag) {
    response.writeHead(304, headers).end();
    return true;
  }
  response.writeHead(200, { ...headers, "content-length": info.size });
  if (request.method === "HEAD") response.end();
  else
    createReadStream(file)
      .on("error", () => response.destroy())
      .pipe(response);
  return true;
}

const MISSING =
  "<!doctype html><title>Not built yet</title><p>The client has not been built. Run <code>npm run build</code> and reload this page.";

/** The application page with this browser's token in it. */
export async function applicationPage(clientDir: string, csrfToken: string): Promise<string> {
  const page = await readFile(join(clientDir, "index.html"), "utf8").catch(() => undefined);
  if (page === undefined) return MISSING;
  const meta = `<meta name="csrf-token" content="${csrfToken}">`;
  const existing = /<meta\s[^>]*name="csrf-token"[^>]*>/;
  return existing.test(page)
    ? page.replace(existing, meta)
    : page.replace(/<head[^>]*>/, (head) => head + meta);
}
