// A built file waits for an hour under a random address, which needs no login: the desktop host fetches it bare.
import { mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { log } from "@service/log";
import { fileOnDisk } from "@service/requests/media";
import { type HttpAnswer, serveRoute } from "@service/requests/registry";
import { notFound, refused } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { hasRoomOnDisk } from "@service/storage/allowance";
import { hashToken, randomToken } from "@service/storage/secrets";
import type { BuiltFile } from "./build-export";

const KEPT_MS = 60 * 60_000;

const mediaTypes = new Map([
  ["pdf", "application/pdf"],
  ["docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"],
  ["epub", "application/epub+zip"],
]);

const folderOf = ({ settings }: Service): string => join(settings.dataDir, "exports");

/** The name is part of the key, so that nobody can fetch the file as another type. */
const pathOf = (service: Service, token: string, name: string): string =>
  join(folderOf(service), hashToken(`${token}/${name}`));

const encodedName = (name: string): string =>
  encodeURIComponent(name.replace(/[\p{Cs}\p{Cc}/\\]/gu, "_")).replace(
    /['()*!]/g,
    (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`,
  );

const isFresh = async (path: string): Promise<boolean> =>
  Date.now() - ((await stat(path).catch(() => undefined))?.mtimeMs ?? 0) < KEPT_MS;

async function deleteOldFiles(service: Service): Promise<void> {
  for (const name of await readdir(folderOf(service)).catch(() => [])) {
    const path = join(folderOf(service), name);
    if (!(await isFresh(path))) await rm(path, { force: true });
  }
}

/** Of one account. Whoever builds more has fetched the earlier ones. */
const MOST_KEPT_BYTES = 100 * 1024 * 1024;

type Kept = {
  readonly accountId: string;
  readonly path: string;
  readonly bytes: number;
  readonly at: number;
};

/** The newest first. What was built before the last start only goes by its age. */
let kept: readonly Kept[] = [];

async function keepPath(newest: Kept): Promise<void> {
  let bytes = 0;
  const all = [newest, ...kept.filter(({ at }) => newest.at - at < KEPT_MS)];
  const beyond = all.filter((each) => {
    if (each.accountId === newest.accountId) bytes += each.bytes;
    return each.accountId === newest.accountId && each !== newest && bytes > MOST_KEPT_BYTES;
  });
  kept = all.filter((each) => !beyond.includes(each));
  for (const { path } of beyond) await rm(path, { force: true });
}

/** Gives the address of the file. */
export async function keepExport(
  service: Service,
  accountId: string,
  { title, ext, bytes }: BuiltFile,
): Promise<string> {
  if (!hasRoomOnDisk(service, bytes.length))
    throw refused("The service has no room left for files. Please tell whoever runs it.");
  const [token, name] = [randomToken(), encodedName(`${title.slice(0, 200)}.${ext}`)];
  await mkdir(folderOf(service), { recursive: true, mode: 0o700 });
  const path = pathOf(service, token, name);
  await writeFile(path, bytes, { mode: 0o600 });
  await keepPath({ accountId, path, bytes: bytes.length, at: Date.now() });
  const tidy = () =>
    void deleteOldFiles(service).catch((error: unknown) => log.error("Old exports stay", error));
  tidy();
  setTimeout(tidy, KEPT_MS + 1000).unref();
  return `${service.url}/exports/${token}/${name}`;
}

/** A PDF opens in the browser, anything else is saved. */
export async function fileAnswer(path: string, filename: string): Promise<HttpAnswer> {
  const found = await fileOnDisk(path);
  if (!found) throw notFound();
  const extension = filename.slice(filename.lastIndexOf(".") + 1);
  const disposition = extension === "pdf" ? "inline" : "attachment";
  return {
    ...found,
    headers: {
      "content-type": mediaTypes.get(extension) ?? "application/octet-stream",
      "content-disposition": `${disposition}; filename*=UTF-8''${encodedName(filename)}`,
      "referrer-policy": "no-referrer",
    },
  };
}

serveRoute("GET /exports/:token/:name", async (request) => {
  const { token = "", name = "" } = request.named;
  const path = pathOf(request, token, name);
  if (!(await isFresh(path))) throw notFound();
  return fileAnswer(path, decodeURIComponent(name));
});
