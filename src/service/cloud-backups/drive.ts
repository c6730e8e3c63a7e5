// Google Drive, as far as the backups need it. Our grant reaches only the files that we have made there.

import type { BackupFormat } from "@model/cloud-backups/backups";
import { type Fields, fieldsIn } from "@service/outside/foreign-json";
import { randomToken } from "@service/storage/secrets";

export type DriveSettings = {
  readonly clientId: string;
  readonly clientSecret: string;
  /** Where the writer allows it. */
  readonly consentUrl: string;
  readonly tokenUrl: string;
  readonly apiUrl: string;
};

type Environment = Readonly<Record<string, string | undefined>>;

export function driveFrom(env: Environment): DriveSettings | undefined {
  const { GDRIVE_CLIENT_ID: clientId, GDRIVE_CLIENT_SECRET: clientSecret } = env;
  if (!clientId || !clientSecret) return undefined;
  return {
    clientId,
    clientSecret,
    consentUrl: env["GDRIVE_CONSENT_URL"] || "https://accounts.google.com/o/oauth2/v2/auth",
    tokenUrl: env["GDRIVE_TOKEN_URL"] || "https://oauth2.googleapis.com/token",
    apiUrl: env["GDRIVE_API_URL"]?.replace(/\/+$/, "") || "https://www.googleapis.com",
  };
}

/** Says nothing of the request, which held a token. */
export class DriveFailure extends Error {
  constructor(readonly reason: "refused" | "full" | "unavailable") {
    super(`Google Drive is ${reason}`);
  }
}

const SCOPE = "https://www.googleapis.com/auth/drive.file";
const FOLDER_TYPE = "application/vnd.google-apps.folder";
const REQUEST_MS = 30_000;
const UPLOAD_MS = 120_000;

const TYPES: Readonly<Record<BackupFormat, string>> = {
  ":fountain": "text/plain; charset=utf-8",
  ":fdx": "application/xml",
};

const jsonOf = async (answer: Response) => fieldsIn(await answer.json().catch(() => undefined));

/** The tokens must not travel on to another host. */
async function ask(address: string, milliseconds: number, options: RequestInit, stop?: AbortSignal) {
  const limit = AbortSignal.timeout(milliseconds);
  return fetch(address, {
    ...options,
    redirect: "error",
    signal: stop ? AbortSignal.any([limit, stop]) : limit,
  }).catch(() => {
    throw new DriveFailure("unavailable");
  });
}

async function tokens(drive: DriveSettings, fields: Readonly<Record<string, string>>, stop?: AbortSignal) {
  const { clientId, clientSecret, tokenUrl } = drive;
  const body = new URLSearchParams({ ...fields, client_id: clientId, client_secret: clientSecret });
  const answer = await ask(tokenUrl, REQUEST_MS, { method: "POST", body }, stop);
  const found = await jsonOf(answer);
  if (found["error"] === "invalid_grant") throw new DriveFailure("refused");
  if (!answer.ok || typeof found["access_token"] !== "string") throw new DriveFailure("unavailable");
  return { ...found, access: found["access_token"] };
}

export const consentAddress = ({ consentUrl, clientId }: DriveSettings, state: string, returnTo: string) =>
  `${consentUrl}?${new URLSearchParams({
    response_type: "code",
    client_id: clientId,
    redirect_uri: returnTo,
    scope: SCOPE,
    access_type: "offline",
    // Otherwise only the very first consent brings a lasting token.
    prompt: "consent",
    state,
  })}`;

/** The lasting token for the code with which the browser came back. */
export async function grantOf(drive: DriveSettings, code: string, returnTo: string): Promise<string> {
  const fields = { grant_type: "authorization_code", code, redirect_uri: returnTo };
  const granted: Fields = await tokens(drive, fields);
  const { refresh_token: grant, scope } = granted;
  // The writer may leave out the one thing that was asked for.
  const isAllowed = typeof scope !== "string" || scope.split(" ").includes(SCOPE);
  if (typeof grant !== "string" || !isAllowed) throw new DriveFailure("refused");
  return grant;
}

type DriveFile = { readonly name: string; readonly format: BackupFormat; readonly text: string };

function failureOf(status: number, body: Fields): DriveFailure {
  const isFull = status === 403 && JSON.stringify(body).includes("storageQuotaExceeded");
  return new DriveFailure(isFull ? "full" : "unavailable");
}

/** One account's drive for the next hour; `stop` ends what is under way. */
export async function openDrive(drive: DriveSettings, grant: string, stop: AbortSignal) {
  const { access } = await tokens(drive, { grant_type: "refresh_token", refresh_token: grant }, stop);

  /** Gives nothing for a file that isn't there any more, or lies in the trash. */
  async function request(
    path: string,
    method: "GET" | "POST" | "PATCH",
    body?: { readonly type: string; readonly content: string },
  ): Promise<string | undefined> {
    const separator = path.includes("?") ? "&" : "?";
    const headers = {
      authorization: `Bearer ${access}`,
      ...(body && { "content-type": body.type }),
    };
    const options = { method, headers, ...(body && { body: body.content }) };
    const milliseconds = path.startsWith("/upload/") ? UPLOAD_MS : REQUEST_MS;
    const address = `${drive.apiUrl}${path}${separator}fields=id,trashed`;
    const answer = await ask(address, milliseconds, options, stop);
    const found = await jsonOf(answer);
    if (answer.status === 404 && method !== "POST") return undefined;
    if (!answer.ok || typeof found["id"] !== "string") throw failureOf(answer.status, found);
    return found["trashed"] === true ? undefined : found["id"];
  }

  const created = async (made: Promise<string | undefined>): Promise<string> => {
    const id = await made;
    if (!id) throw new DriveFailure("unavailable");
    return id;
  };

  async function folder(name: string, parent: string | undefined): Promise<string> {
    const content = JSON.stringify({ name, mimeType: FOLDER_TYPE, ...(parent && { parents: [parent] }) });
    return created(request("/drive/v3/files", "POST", { type: "application/json", content }));
  }

  function upload(
    { name, format, text }: DriveFile,
    place: object,
    id?: string,
  ): Promise<string | undefined> {
    const boundary = randomToken();
    const part = (type: string, content: string) =>
      `--${boundary}\r\ncontent-type: ${type}\r\n\r\n${content}\r\n`;
    const facts = JSON.stringify({ name, ...place });
    const content = `${part("application/json; charset=utf-8", facts)}${part(TYPES[format], text)}--${boundary}--`;
    const path = `/upload/drive/v3/files${id ? `/${encodeURIComponent(id)}` : ""}?uploadType=multipart`;
    return request(path, id ? "PATCH" : "POST", { type: `multipart/related; boundary=${boundary}`, content });
  }

  return {
    isThere: async (id: string): Promise<boolean> =>
      (await request(`/drive/v3/files/${encodeURIComponent(id)}`, "GET")) !== undefined,

    /** Makes the folders, each in the one before it, and gives the last. */
    async makeFolders(names: readonly string[]): Promise<string> {
      let last: string | undefined;
      for (const name of names) last = await folder(name, last);
      return last ?? "root";
    },

    /** Replaces the file with this id, or makes a new one when that has gone. Gives the id. */
    put: async (file: DriveFile, folderId: string, id: string | undefined): Promise<string> =>
      (id && (await upload(file, {}, id))) || created(upload(file, { parents: [folderId] })),
  };
}

export type Drive = Awaited<ReturnType<typeof openDrive>>;
