// Every hour what has changed goes to the drives of its owners.

import { heavyJob } from "@engines/jobs/heavy-job";
import { BACKUP_FOLDERS, backupFormats } from "@model/cloud-backups/backups";
import { getIn, ValueSet } from "@model/data";
import { appName } from "@model/product/build";
import { textFor } from "@service/accounts/language";
import type { Account } from "@service/accounts/records";
import { encodeInTurns } from "@service/in-turns";
import { log } from "@service/log";
import type { Mail } from "@service/outside/mail";
import { onStart, onStop } from "@service/requests/registry";
import type { Script } from "@service/scripts/records";
import { scriptRole, scriptsOf } from "@service/sharing/access";
import type { Service } from "@service/start";
import { unsealed } from "@service/storage/secrets";
import type { Store } from "@service/storage/store";
import { type CloudConnection, cloudFileId, connectionOf, endConnection } from "./connections";
import { type Drive, DriveFailure, type DriveSettings, openDrive } from "./drive";
import type filesJob from "./files.job";
import type { BackupSource } from "./files.job";

const makeFiles = heavyJob<typeof filesJob>("service/cloud-backups/files", { seconds: 120, megabytes: 1024 });

function formatsFor({ store }: Service, accountId: string) {
  const excluded = getIn(store.get(":accounts", accountId)?.settings, [":excluded-backup-formats"]);
  return backupFormats.filter((format) => !(excluded instanceof ValueSet && excluded.has(format)));
}

/** What of a script isn't in the drive yet. */
function waitingOf(service: Service, accountId: string, script: Script) {
  const { store } = service;
  const changeId = store.changes.last(script["master-id"])?.["change-id"];
  if (changeId === undefined) return undefined;
  const name = script.title || "Untitled";
  const content = `${changeId} ${name}`;
  const formats = formatsFor(service, accountId).filter(
    (format) => store.get(":cloud-files", cloudFileId(accountId, script.id, format))?.content !== content,
  );
  return formats.length > 0 ? { script, name, formats } : undefined;
}

type Waiting = NonNullable<ReturnType<typeof waitingOf>>;

const isKept = ({ store }: Service, accountId: string): boolean =>
  !store.isClosed() && store.get(":cloud-connections", accountId)?.state === "connected";

async function backUp(service: Service, accountId: string, drive: Drive, folderId: string, waiting: Waiting) {
  const { store, documents, url } = service;
  const { script, name, formats } = waiting;
  await documents.load(script["master-id"], accountId);
  if (!isKept(service, accountId)) return;
  const { "change-id": changeId, document } = documents.head(script["master-id"]);
  const source = await encodeInTurns({ document, script } satisfies BackupSource);
  const texts = await makeFiles({ source, formats, "image-folder": `${url}/scripts/${script.id}` });
  for (const [index, format] of formats.entries()) {
    if (!isKept(service, accountId)) return;
    const id = cloudFileId(accountId, script.id, format);
    const file = { name: `${name}.${format.slice(1)}`, format, text: texts[index] ?? "" };
    const fileId = await drive.put(file, folderId, store.get(":cloud-files", id)?.["file-id"]);
    if (!isKept(service, accountId) || !store.get(":scripts", script.id)) return;
    const owner = { "account-id": accountId, "script-id": script.id };
    store.put(":cloud-files", id, { ...owner, "file-id": fileId, content: `${changeId} ${name}` });
  }
}

async function folderOf(service: Service, drive: Drive, connection: CloudConnection): Promise<string> {
  const accountId = connection["account-id"];
  const known = connection["folder-id"];
  if (known && (await drive.isThere(known))) return known;
  const id = await drive.makeFolders(BACKUP_FOLDERS);
  const current = connectionOf(service, accountId);
  if (current && isKept(service, accountId))
    service.store.put(":cloud-connections", accountId, { ...current, "folder-id": id });
  return id;
}

async function backUpAccount(
  service: Service,
  settings: DriveSettings,
  connection: CloudConnection,
  stop: AbortSignal,
): Promise<void> {
  const { store } = service;
  const accountId = connection["account-id"];
  const own = scriptsOf(store, accountId).filter(
    (script) => scriptRole(store, accountId, script) === "owner",
  );
  const waiting = own.flatMap((script) => waitingOf(service, accountId, script) ?? []);
  if (waiting.length === 0) return;
  const grant = unsealed(service.settings.dataDir, connection["sealed-grant"]);
  const drive = await openDrive(settings, grant, stop);
  const folderId = await folderOf(service, drive, connection);
  for (const each of waiting) {
    if (!isKept(service, accountId)) return;
    try {
      await backUp(service, accountId, drive, folderId, each);
    } catch (error) {
      if (error instanceof DriveFailure) throw error;
      // The other scripts don't wait for this one.
      log.error(`Script ${each.script.id} could not be written for its cloud backup`, error);
    }
  }
  const current = connectionOf(service, accountId);
  if (current?.["full?"]) store.put(":cloud-connections", accountId, { ...current, "full?": false });
}

function stoppedMail(service: Service, account: Account): Mail {
  const text = textFor(account);
  const reason = text(
    "mails/drive-refuses",
    "Google Drive no longer lets %1 place backups of your scripts there.",
    [appName],
  );
  const way = text(
    "mails/drive-reconnect",
    'To go on, connect it again in your settings, under "Profile": %1',
    [`${service.url}/desk`],
  );
  return {
    to: account.email,
    subject: text("mails/drive-stopped", "Your %1 backups to Google Drive have stopped", [appName]),
    text: `${reason}\n\n${way}`,
  };
}

function fullMail(account: Account): Mail {
  const text = textFor(account);
  const reason = text(
    "mails/drive-is-full",
    "Your scripts could not be copied to your Google Drive, since it is full.",
  );
  const hope = text("mails/drive-hope", "The backups go on by themselves once there is room again.");
  return {
    to: account.email,
    subject: text("mails/drive-full", "Your Google Drive has no room for %1 backups", [appName]),
    text: `${reason}\n\n${hope}`,
  };
}

async function failed(service: Service, connection: CloudConnection, error: unknown): Promise<void> {
  const { store } = service;
  if (store.isClosed()) return;
  const accountId = connection["account-id"];
  const account = store.get(":accounts", accountId);
  const reason = error instanceof DriveFailure ? error.reason : undefined;
  if (!reason) throw error;
  log.info(`The cloud backup of account ${accountId} has to wait: ${reason}`);
  const current = connectionOf(service, accountId);
  if (reason === "refused") {
    endConnection(service, connection);
    if (account?.email && !isKept(service, accountId)) await service.mail(stoppedMail(service, account));
  }
  if (reason === "full" && current && !current["full?"]) {
    store.put(":cloud-connections", accountId, { ...current, "full?": true });
    if (account?.email) await service.mail(fullMail(account));
  }
}

async function backUpAll(service: Service, stop: AbortSignal): Promise<void> {
  const { store, settings } = service;
  if (!settings.drive) return;
  for (const connection of store.find(":cloud-connections", "state", "connected")) {
    if (store.isClosed() || stop.aborted) return;
    await backUpAccount(service, settings.drive, connection, stop)
      .catch((error: unknown) => failed(service, connection, error))
      .catch((error: unknown) => log.error("A cloud backup failed; the next one tries again", error));
  }
}

type Rounds = { readonly start: () => void; readonly end: () => Promise<void> | undefined };
const roundsOf = new WeakMap<Store, Rounds>();

function openRounds(service: Service): Rounds {
  const stop = new AbortController();
  let running: Promise<void> | undefined;
  let isWanted = false;
  const start = (): void => {
    isWanted = running !== undefined;
    running ??= backUpAll(service, stop.signal)
      .catch((error: unknown) => log.error("The cloud backups could not be started", error))
      .finally(() => {
        running = undefined;
        if (isWanted && !stop.signal.aborted) start();
      });
  };
  const timer = setInterval(start, service.settings.cloudBackupSeconds * 1000).unref();
  return {
    start,
    end() {
      clearInterval(timer);
      stop.abort();
      return running;
    },
  };
}

/** Right away, or after the round that is under way. */
export const backUpNow = ({ store }: Service): void => roundsOf.get(store)?.start();

onStart((service) => {
  if (service.settings.drive) roundsOf.set(service.store, openRounds(service));
});

onStop((service) => roundsOf.get(service.store)?.end());
