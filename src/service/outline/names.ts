// In a document a block and its heading have one name, whoever has changed them at the same time, and with whatever
// version of the application.
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { partedName, partedNames, renamingOps } from "@model/outline/namesakes";
import { afterPublish } from "@service/drafts/editing";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { changeOutline, outlineOf } from "./drafts";

/** Who is typing a name may still be sending the rest of it for both places. */
const QUIET_MS = 1500;

type Waiting = {
  /** When the two still had one name. */
  readonly before: Document;
  readonly timer: NodeJS.Timeout;
};

const waiting = new WeakMap<Service["store"], Map<string, Waiting>>();

function unite(service: Service, draftId: string, accountId: string, beatId: ParagraphId, before: Document) {
  if (service.store.isClosed() || !service.store.get(":drafts", draftId)) return;
  const parted = partedName({ document: before }, outlineOf(service, draftId), beatId);
  if (parted) changeOutline(service, accountId, draftId, renamingOps(parted));
}

afterPublish((service, draftId, before, operations, accountId) => {
  const parted = partedNames({ document: before }, outlineOf(service, draftId), operations);
  if (parted.length === 0) return;
  const all = waiting.get(service.store) ?? new Map<string, Waiting>();
  waiting.set(service.store, all);
  for (const { beat } of parted) {
    const key = `${draftId} ${beat.id}`;
    const known = all.get(key);
    clearTimeout(known?.timer);
    const since = known?.before ?? before;
    const timer = setTimeout(() => {
      all.delete(key);
      try {
        unite(service, draftId, accountId, beat.id, since);
      } catch (error) {
        log.error(`Draft ${draftId}: a block and its heading keep two names`, error);
      }
    }, QUIET_MS);
    all.set(key, { before: since, timer: timer.unref() });
  }
});
