import { writeAuditLog } from "@service/audit-log/write";
import { storedForm } from "@service/drafts/documents";
import type { SignedIn } from "@service/requests/registry";
import { copiedInfo, createScript, textFieldsOf } from "@service/scripts/new-script";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { passUserSettings } from "@service/templates/script-from-template";
import type { Project } from "./records";

/** Gives the new id of each folder by its old one. */
function copyFolders({ store }: Service, source: Project, target: Project): ReadonlyMap<unknown, string> {
  const folders = store.find(":folders", "project-id", source.id);
  const ids = new Map<unknown, string>(folders.map(({ id }) => [id, newId()]));
  for (const { id: old, label, "parent-id": parentId } of folders) {
    const id = ids.get(old)!;
    store.put(":folders", id, { id, label, "project-id": target.id, "parent-id": ids.get(parentId) ?? null });
  }
  return ids;
}

/** Without what the account has put away, for all or on its own desk. */
const copiedScripts = ({ store }: Service, source: Project, accountId: string) =>
  store
    .find(":scripts", "project-id", source.id)
    .filter((script) => !script["archived?"] && !script["archived-by"]?.includes(accountId))
    .filter((script) => !script["deleted-at"] && !script.info["schedule?"]);

/** Makes the texts of a project ready, while others are answered. */
export async function prepareCopies(service: SignedIn, source: Project): Promise<void> {
  const { documents, account } = service;
  for (const { "master-id": draftId } of copiedScripts(service, source, account.id)) {
    await documents.load(draftId, account.id);
    await storedForm(documents.head(draftId).document);
  }
}

/**
 * Fills a new project with the folders, settings and main drafts of another; people, talk, history and the
 * schedule stay behind. Call it in a transaction.
 */
export function copyProjectInto(service: Service, source: Project, target: Project): Project {
  const { store, documents } = service;
  const folderIds = copyFolders(service, source, target);
  const accountId = target["created-by"];
  const originals = copiedScripts(service, source, accountId);
  const copies = originals.map((script) => {
    const { episode } = script.info;
    return createScript(service, accountId, {
      document: documents.head(script["master-id"]).document,
      copiedFrom: script["master-id"],
      fields: {
        ...textFieldsOf(script),
        info: { ...copiedInfo(script), ...(episode !== undefined && { episode }) },
        "project-id": target.id,
        "folder-id": folderIds.get(script["folder-id"]) ?? null,
      },
    });
  });
  passUserSettings(
    service,
    accountId,
    originals.map((script, index) => [script, copies[index]!]),
  );
  writeAuditLog(service, {
    action: "copy",
    "account-id": accountId,
    "project-id": source.id,
    description: target.name,
  });
  const bible = copies[originals.findIndex(({ id }) => id === source["bible-id"])];
  return store.put(":projects", target.id, {
    ...target,
    info: source.info,
    ...(bible && { "bible-id": bible.id }),
  });
}
