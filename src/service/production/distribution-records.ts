import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { Distribution } from "@model/production/distribution";
import { forgetWith, onForget } from "@service/accounts/forgetting";
import { log } from "@service/log";
import type { SignedIn } from "@service/requests/registry";
import type { Service } from "@service/start";
import { writeCounted } from "@service/storage/files";
import { newId } from "@service/storage/ids";
import { recordKind } from "@service/storage/store";

export type StoredDistribution = Distribution & {
  /** Of a script: the version that was sent, against which the next one marks its changes. */
  readonly "snapshot-id"?: string;
};

type DistributedFile = {
  readonly id: string;
  readonly "script-id": string;
  readonly filename: string;
};

/** Its id is the hash of the token that only the recipient's mail holds. */
type StoredLink = {
  readonly id: string;
  readonly "script-id": string;
  readonly "distro-id": string;
  readonly "file-id": string;
  readonly email: string;
  readonly "downloaded-at"?: Date;
  /** Until its mail has gone. Earlier builds kept only those that had. */
  readonly "waiting?"?: boolean;
};

declare module "@service/storage/store" {
  interface Records {
    ":distros": StoredDistribution;
    ":distro-files": DistributedFile;
    ":distro-links": StoredLink;
  }
}

recordKind(":distros", ["script-id"]);
recordKind(":distro-files", ["script-id"]);
recordKind(":distro-links", ["script-id", "distro-id"]);

/** Those whose mails are going out, by id. */
export const beingSent = new Map<string, Promise<void>>();

/** Apart from the pictures, which anybody who knows their id may fetch. */
const folder = ({ settings }: Service): string => join(settings.dataDir, "distributions");

export async function keepPdf(
  service: SignedIn,
  scriptId: string,
  title: string,
  bytes: Uint8Array,
): Promise<string> {
  const id = newId();
  await writeCounted(service, service.account.id, join(folder(service), id), bytes);
  service.store.put(":distro-files", id, {
    id,
    "script-id": scriptId,
    filename: `${title.replace(/\.pdf$/i, "")}.pdf`,
  });
  return id;
}

export const pdfPath = (service: Service, file: DistributedFile): string => join(folder(service), file.id);

export function removePdf(service: Service, id: string): void {
  service.store.remove(":distro-files", id);
  service.store.remove(":kept-files", id);
  service.store.afterCommit(() => {
    rm(join(folder(service), id), { force: true }).catch((error: unknown) =>
      log.error("A distributed file could not be removed", error),
    );
  });
}

onForget(":scripts", (service, scriptId) => {
  for (const { id } of service.store.find(":distro-files", "script-id", scriptId)) removePdf(service, id);
});
forgetWith(":scripts", ":distros", "script-id");
forgetWith(":scripts", ":distro-links", "script-id");
