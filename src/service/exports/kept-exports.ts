// A built file waits for a week under a random address, which needs no login: the desktop host fetches it bare, and its
// tab is reloaded the next day.
import { mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { onForget } from "@service/accounts/forgetting";
import { log } from "@service/log";
import { fileOnDisk } from "@service/requests/media";
import { type HttpAnswer, onStart, serveRoute } from "@service/requests/registry";
import { notFound, refused } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { hasRoomOnDisk } from "@service/storage/allowance";
import { hashToken, randomToken } from "@service/storage/secrets";
import type { BuiltFile } from "./build-export";

const HOUR = 60 * 60_000;
const KEPT_MS = 7 * 24 * HOUR;
/** Of one account. Whoever builds more has fetched the earlier ones. */
const MOST_KEPT_BYTES = 100 * 1024 * 1024;

const mediaTypes = new Map([
  ["pdf", "application/pdf"],
  ["docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"],
  ["epub", "application/epub+zip"],
]);

const folderOf = ({ settings }: Pick<Service, "settings">): string => join(settings.dataDir, "exports");

/** Each account has a folder, whose name stands in the address. */
const accountFolder = (service: Pick<Service, "settings">, accountId: string): string =>
  join(folderOf(service), hashToken(accountId));

/** The name is part of the key, so that nobody can fetch the file as another type. */
const fileName = (token: string, name: string): string => hashToken(`${token}/${name}`);

/** For the header by which a file gets its name. */
export const encodedName = (name: string): string =>
  encodeURIComponent(name.replace(/[\p{Cs}\p{Cc}/\\]/gu, "_")).replace(
    /['()*!]/g,
    (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`,
  );

type Kept = { readonly path: string; readonly bytes: number; readonly at: number };

/** The newest first. */
async function filesIn(folder: string): Promise<readonly Kept[]> {
  const names = await readdir(folder).catch(() => []);
  const files = names.map(async (name): Promise<Kept | undefined> => {
    const path = join(folder, name);
    const found = await stat(path).catch(() => undefined);
    return found && { path, bytes: found.size, at: found.mtimeMs };
  });
  const found = (await Promise.all(files)).filter((each) => each !== undefined);
  return found.sort((one, other) => other.at - one.at);
}

async function removeBeyond(folder: string): Promise<void> {
  let bytes = 0;
  for (const [index, file] of (await filesIn(folder)).entries()) {
    bytes += file.bytes;
    const isBeyond = index > 0 && bytes > MOST_KEPT_BYTES;
    if (isBeyond || Date.now() - file.at > KEPT_MS) await rm(file.path, { force: true });
  }
}

async function removeOld(service: Service): Promise<void> {
  const found = await readdir(folderOf(service), { withFileTypes: true }).catch(() => []);
  for (const entry of found) {
    const path = join(folderOf(service), entry.name);
    // Earlier builds had no folders, and their addresses lead nowhere now.
    if (entry.isDirectory()) await removeBeyond(path);
    else await rm(path, { force: true });
  }
}

onStart((service) => {
  const tidy = () => void removeOld(service).catch((error: unknown) => log.error("Old exports stay", error));
  tidy();
  const timer = setInterval(() => (service.store.isClosed() ? clearInterval(timer) : tidy()), HOUR).unref();
});

onForget(":accounts", (service, accountId) => {
  service.store.afterCommit(() => {
    rm(accountFolder(service, accountId), { recursive: true, force: true }).catch((error: unknown) =>
      log.error("The exports of a closed account could not be removed", error),
    );
  });
});

/** Gives the address of the file. */
export async function keepExport(
  service: Service,
  accountId: string,
  { title, ext, bytes }: BuiltFile,
): Promise<string> {
  if (!hasRoomOnDisk(service, bytes.length))
    throw refused("The service has no room left for files. Please tell whoever runs it.");
  const [token, name] = [randomToken(), encodedName(`${title.slice(0, 200)}.${ext}`)];
  const folder = accountFolder(service, accountId);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(join(folder, fileName(token, name)), bytes, { mode: 0o600 });
  await removeBeyond(folder);
  return `${service.url}/exports/${hashToken(accountId)}.${token}/${name}`;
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
  const { token: named = "", name = "" } = request.named;
  const [, folder, token] = /^([\w-]{43})\.([\w-]{43})$/.exec(named) ?? [];
  if (!folder || !token) throw notFound();
  const path = join(folderOf(request), folder, fileName(token, name));
  // Only a name that we have written can surely be decoded.
  if (!(await fileOnDisk(path))) throw notFound();
  return fileAnswer(path, decodeURIComponent(name));
});
