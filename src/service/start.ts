import { mkdirSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { csrfTokens, loadKey, randomToken } from "./secrets";
import { defaultSettings, type Settings } from "./settings";
import { applicationPage, sendStaticFile } from "./static-files";

export type Service = {
  /** The address to open, without a slash at the end. */
  readonly url: string;
  readonly settings: Settings;
  close(): Promise<void>;
};

/** Starts the whole service. Tests pass port 0 and a temporary folder. */
export async function startService(given: Partial<Settings> = {}): Promise<Service> {
  const settings: Settings = { ...defaultSettings(), ...given };
  mkdirSync(settings.dataDir, { recursive: true, mode: 0o700 });
  const csrf = csrfTokens(loadKey(settings.dataDir));

  const answer = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { pathname } = new URL(request.url ?? "/", "http://service");
    if (request.method !== "GET" && request.method !== "HEAD") {
      response.writeHead(404).end();
      return;
    }
    if (await sendStaticFile(settings.clientDir, pathname, request, response)) return;
    const browserId = /(?:^|;\s*)browser=([\w-]+)/.exec(request.headers.cookie ?? "")?.[1] ?? randomToken(18);
    response.writeHead(200, {
      "content-type": "text/html; charset=utf-8",
      "cache-control": "no-store",
      "set-cookie": `browser=${browserId}; Path=/; HttpOnly; SameSite=Lax; Max-Age=31536000`,
    });
    response.end(await applicationPage(settings.clientDir, csrf.tokenFor(browserId)));
  };
  const server = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      console.error("Request failed", request.method, error);
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });

  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(settings.port, settings.host, resolve);
  });
  const { port } = server.address() as AddressInfo;
  const host = settings.host === "127.0.0.1" ? "localhost" : settings.host;
  return {
    url: settings.publicUrl ?? `http://${host.includes(":") ? `[${host}]` : host}:${port}`,
    settings,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
