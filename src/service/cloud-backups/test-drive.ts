import { once } from "node:events";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import type { DriveSettings } from "./drive";

export const TEST_GRANT = "lasting-grant-of-a-drive";

type TestFile = { name: string; parents: readonly string[]; text: string; trashed: boolean };

async function textOf(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return Buffer.concat(chunks).toString("utf8");
}

/** One writer's drive, served on loopback as Google's is. */
export async function testDrive() {
  const state = { grant: TEST_GRANT, isFull: false, files: new Map<string, TestFile>() };
  let last = 0;
  const server = createServer(async (request, response) => {
    const { pathname: path, searchParams: query } = new URL(request.url ?? "", "http://drive");
    const text = await textOf(request);
    const json = (value: object, status = 200) => response.writeHead(status).end(JSON.stringify(value));
    if (path === "/token") {
      const fields = new URLSearchParams(text);
      const isKnown =
        fields.get("client_secret") === "secret" &&
        (fields.get("code") === "allowed" || fields.get("refresh_token") === state.grant);
      if (!isKnown) return json({ error: "invalid_grant" }, 400);
      return json({ access_token: "access", ...(fields.has("code") && { refresh_token: state.grant }) });
    }
    if (path === "/consent") {
      const location = `${query.get("redirect_uri")}?state=${query.get("state")}&code=allowed`;
      return response.writeHead(302, { location }).end();
    }
    if (request.headers.authorization !== "Bearer access") return json({}, 401);
    const [, upload, id] = /^(\/upload)?\/drive\/v3\/files(?:\/(.+))?$/.exec(path) ?? [];
    const known = state.files.get(id ?? "");
    if (id && !known) return json({}, 404);
    if (request.method === "GET") return json({ id, trashed: known?.trashed });
    if (upload && state.isFull) return json({ error: { errors: [{ reason: "storageQuotaExceeded" }] } }, 403);
    const boundary = /boundary=(.+)/.exec(request.headers["content-type"] ?? "")?.[1];
    const parts = boundary ? text.split(`--${boundary}`).slice(1, -1) : [`\r\n\r\n${text}\r\n`];
    const [facts = "{}", content = ""] = parts.map((part) =>
      part.slice(part.indexOf("\r\n\r\n") + 4, -"\r\n".length),
    );
    const fileId = id ?? `f${++last}`;
    const file = { parents: [], trashed: false, ...known, ...JSON.parse(facts), text: content };
    state.files.set(fileId, file);
    json({ id: fileId, trashed: file.trashed });
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const settings: DriveSettings = {
    clientId: "ours",
    clientSecret: "secret",
    consentUrl: `${url}/consent`,
    tokenUrl: `${url}/token`,
    apiUrl: url,
  };
  return {
    state,
    settings,
    /** The names of the folders and the file, and what it holds. */
    listed: () =>
      Array.from(state.files.values())
        .filter(({ name, trashed }) => name.includes(".") && !trashed)
        .map(({ name, parents, text }) => {
          const inner = state.files.get(parents[0] ?? "");
          const outer = state.files.get(inner?.parents[0] ?? "");
          return { path: [outer?.name, inner?.name, name].join("/"), text };
        }),
    close(): void {
      server.closeAllConnections();
      server.close();
    },
  };
}
