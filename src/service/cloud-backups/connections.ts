// Whose scripts are copied to which drive, and what lies there already.
import type { BackupFormat } from "@model/cloud-backups/backups";
import { forgetWith } from "@service/accounts/forgetting";
import type { Service } from "@service/start";
import { sealed } from "@service/storage/secrets";
import { recordKind } from "@service/storage/store";

export type CloudConnection = {
  readonly "account-id": string;
  /** The files of an ended one are found again when the writer connects anew. */
  readonly state: "connected" | "ended";
  readonly "sealed-grant": string;
  readonly "folder-id"?: string;
  /** The writer knows that there is no room left. */
  readonly "full?"?: boolean;
};

/** One script in one format. */
type CloudFile = {
  readonly "account-id": string;
  readonly "script-id": string;
  readonly "file-id": string;
  /** Tells what the file holds: the last change of the text, and its name. */
  readonly content: string;
};

declare module "@service/storage/store" {
  interface Records {
    /** By account. */
    ":cloud-connections": CloudConnection;
    ":cloud-files": CloudFile;
  }
}

recordKind(":cloud-connections", ["account-id", "state"]);
recordKind(":cloud-files", ["account-id", "script-id"]);
forgetWith(":accounts", ":cloud-connections", "account-id");
forgetWith(":accounts", ":cloud-files", "account-id");
forgetWith(":scripts", ":cloud-files", "script-id");

export const cloudFileId = (accountId: string, scriptId: string, format: BackupFormat): string =>
  `${accountId} ${scriptId} ${format}`;

export const connectionOf = ({ store }: Service, accountId: string): CloudConnection | undefined =>
  store.get(":cloud-connections", accountId);

function setFlag({ store }: Service, accountId: string, isConnected: boolean): void {
  const account = store.get(":accounts", accountId);
  if (!account) return;
  store.put(":accounts", accountId, { ...account, "gdrive-connected?": isConnected });
}

export function connect(service: Service, accountId: string, grant: string): void {
  const { store, settings } = service;
  if (!store.get(":accounts", accountId)) return;
  store.transaction(() => {
    store.put(":cloud-connections", accountId, {
      ...connectionOf(service, accountId),
      "account-id": accountId,
      state: "connected",
      "sealed-grant": sealed(settings.dataDir, grant),
      "full?": false,
    });
    setFlag(service, accountId, true);
  });
}

/** Unless the writer has connected anew meanwhile. */
export function endConnection(service: Service, connection: CloudConnection): void {
  const accountId = connection["account-id"];
  if (connectionOf(service, accountId)?.["sealed-grant"] !== connection["sealed-grant"]) return;
  service.store.transaction(() => {
    service.store.put(":cloud-connections", accountId, { ...connection, state: "ended", "sealed-grant": "" });
    setFlag(service, accountId, false);
  });
}
