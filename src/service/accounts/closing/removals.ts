// Removing scripts for good. There may be hundreds, and drafts with a million changes, so everybody's edits get their
// turn in between.

import { encode } from "@model/data";
import { othersTurn } from "@service/in-turns";
import { log } from "@service/log";
import { onStart } from "@service/requests/registry";
import type { Script } from "@service/scripts/records";
import { collaboratorsOf, grants } from "@service/sharing/access";
import { changeAccess } from "@service/sharing/change-access";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";
import { releaseFilesIn, removeUnusedFiles } from "@service/storage/unused-files";
import { forgetRecordsOf } from "../forgetting";

declare module "@service/storage/store" {
  interface Records {
    /** By script, or by draft when only its log is left. The one list outlives a restart. */
    ":removals": {
      readonly "script-id"?: string;
      readonly "draft-id"?: string;
      readonly list: "waiting";
      /** Not before then. */
      readonly due?: Date;
    };
  }
}

recordKind(":removals", ["list"]);

/** All but its log, which `removeWaiting` takes away. Runs in `changeAccess`, like all that removes. */
function removeDraft(service: Service, draftId: string, due?: Date): void {
  forgetRecordsOf(service, ":drafts", draftId);
  service.store.remove(":drafts", draftId);
  service.store.put(":removals", draftId, { "draft-id": draftId, list: "waiting", ...(due && { due }) });
}

/** Copies that only their writer could see, who has no more access to the script. */
export function removePrivateCopies(
  service: Service,
  scriptId: string,
  accountId: string,
  { due, except }: { readonly due?: Date; readonly except?: ReadonlySet<string> },
): void {
  const { store } = service;
  for (const draft of store.find(":drafts", "script-id", scriptId)) {
    const isOwn = !draft.master && draft["created-by"] === accountId;
    const isShared =
      draft["published?"] || draft["merged-at"] || grants(store, "draft-id", draft.id).length > 0;
    if (isOwn && !isShared && !except?.has(draft.id)) removeDraft(service, draft.id, due);
  }
}

async function removeLog({ store, documents }: Service, draftId: string): Promise<void> {
  const released = new Set<string>();
  for (let isDone = false; !isDone && !store.isClosed(); await othersTurn()) {
    store.transaction(() => {
      const texts = documents.removeSome(draftId);
      for (const id of releaseFilesIn(store, texts)) released.add(id);
      isDone = texts.length === 0;
      if (!isDone) return;
      // A search that ran meanwhile has found them named by what was still there.
      releaseFilesIn(store, released);
      store.remove(":removals", draftId);
    });
  }
}

export function removeProject(service: Service, projectId: string): void {
  forgetRecordsOf(service, ":projects", projectId);
  service.store.remove(":projects", projectId);
}

/** With all that belongs to it, but for the logs of its drafts, which `removeWaiting` takes away. */
export function removeScript(service: Service, scriptId: string): void {
  const { store } = service;
  changeAccess(service, "", () => {
    // Another account that was closed meanwhile may have been quicker.
    if (!store.get(":scripts", scriptId)) return;
    for (const draft of store.find(":drafts", "script-id", scriptId)) removeDraft(service, draft.id);
    forgetRecordsOf(service, ":scripts", scriptId);
    releaseFilesIn(store, [encode(store.get(":scripts", scriptId))]);
    store.remove(":scripts", scriptId);
    store.remove(":removals", scriptId);
  });
}

/** A guest's window still brings what it hasn't sent, which is told from the rest by the draft as it was. */
const GUESTS_TIME_MS = 10 * 60_000;

/** From now on nobody can open it; `removeWaiting` does the rest. */
export function queueRemoval(service: Service, script: Script): void {
  const { store } = service;
  const hasGuests = collaboratorsOf(store, script, store.find(":drafts", "script-id", script.id)).length > 0;
  store.put(":scripts", script.id, { ...script, "deleted-at": new Date() });
  store.put(":removals", script.id, {
    "script-id": script.id,
    list: "waiting",
    ...(hasGuests && { due: new Date(Date.now() + GUESTS_TIME_MS) }),
  });
}

/** The words of a script that was deleted by mistake are still in the data folder for so long. */
const KEPT_MS = 180 * 24 * 60 * 60_000;

export const endOfRegret = (): Date => new Date(Date.now() + KEPT_MS);

export const removeLater = ({ store }: Service, scriptId: string): void =>
  void store.put(":removals", scriptId, { "script-id": scriptId, list: "waiting", due: endOfRegret() });

async function removeAll(
  service: Service,
  each: "script-id" | "draft-id",
  remove: typeof removeScript | typeof removeLog,
) {
  const { store } = service;
  for (const { [each]: id, due } of store.find(":removals", "list", "waiting")) {
    if (!id || (due && due.getTime() > Date.now())) continue;
    await othersTurn();
    if (store.isClosed()) return;
    try {
      await remove(service, id);
    } catch (error) {
      log.error("A script could not be removed; the next round tries again", error);
    }
  }
}

export async function removeWaiting(service: Service): Promise<void> {
  for (const step of [
    () => removeAll(service, "script-id", removeScript),
    () => removeAll(service, "draft-id", removeLog),
    () => removeUnusedFiles(service),
  ])
    if (!service.store.isClosed())
      await step().catch((error: unknown) => log.error("What was removed could not be looked up", error));
}

const ROUND_EVERY_MS = 60 * 60_000;

onStart((service) => {
  void removeWaiting(service);
  const timer = setInterval(() => {
    if (service.store.isClosed()) clearInterval(timer);
    else void removeWaiting(service);
  }, ROUND_EVERY_MS).unref();
});
