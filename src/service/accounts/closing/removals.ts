// Removing scripts for good. There may be hundreds, so each takes its own turn between everybody's edits.
import { encode } from "@model/data";
import { refuseAccess } from "@service/drafts/editing";
import { log } from "@service/log";
import { onStart } from "@service/requests/registry";
import type { Script } from "@service/scripts/records";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";
import { releaseFilesIn, removeUnusedFiles } from "@service/storage/unused-files";
import { forgetRecordsOf } from "../forgetting";

declare module "@service/storage/store" {
  interface Records {
    /** By script. The one list outlives a restart. */
    ":removals": { readonly "script-id": string; readonly list: "waiting" };
  }
}

recordKind(":removals", ["list"]);

export function removeDraft(service: Service, draftId: string): void {
  forgetRecordsOf(service, ":drafts", draftId);
  releaseFilesIn(service.store, service.documents.texts(draftId));
  service.documents.remove(draftId);
  service.store.remove(":drafts", draftId);
}

export function removeProject(service: Service, projectId: string): void {
  forgetRecordsOf(service, ":projects", projectId);
  service.store.remove(":projects", projectId);
}

function removeScript(service: Service, scriptId: string): void {
  const { store } = service;
  store.transaction(() => {
    for (const draft of store.find(":drafts", "script-id", scriptId)) removeDraft(service, draft.id);
    forgetRecordsOf(service, ":scripts", scriptId);
    releaseFilesIn(store, [encode(store.get(":scripts", scriptId))]);
    store.remove(":scripts", scriptId);
    store.remove(":removals", scriptId);
  });
}

/** From now on nobody can open it; `removeWaitingScripts` does the rest. */
export function queueRemoval(service: Service, script: Script): void {
  const { store, presence } = service;
  store.put(":scripts", script.id, { ...script, "deleted-at": new Date() });
  store.put(":removals", script.id, { "script-id": script.id, list: "waiting" });
  for (const draft of store.find(":drafts", "script-id", script.id)) {
    // A guest may have it open. The windows of the closing account have no login any more.
    const guests = [...presence.watchers(draft.id)].filter((each) => service.connections.accountOf(each));
    for (const connection of guests) refuseAccess(service, connection, draft.id);
  }
}

export function removeWaitingScripts(service: Service): void {
  const waiting = service.store.find(":removals", "list", "waiting");
  const next = () => {
    const removal = waiting.pop();
    if (!removal) void removeUnusedFiles(service);
    if (!removal || service.store.isClosed()) return;
    try {
      removeScript(service, removal["script-id"]);
    } catch (error) {
      log.error("A script could not be removed; the next start tries again", error);
    }
    setImmediate(next);
  };
  setImmediate(next);
}

onStart(removeWaitingScripts);
