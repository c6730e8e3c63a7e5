// In a document a block and its heading have one name, whoever has changed them at the same time, and with whatever
// version of the application.
import type { HoldsDocument } from "@model/document/paragraph";
import { hasBlockColumns } from "@model/outline/beat-ops";
import { blocksTouched, headingName, isTypedAlone, nameOps } from "@model/outline/namesakes";
import { afterPublish } from "@service/drafts/publishing";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { changeOutline, outlineOf } from "./drafts";

/** Who is typing a name may still be sending the rest of it for both places. */
const QUIET_MS = 1500;

type Waiting = {
  /** When the two still had one name. */
  readonly before: HoldsDocument;
  readonly isTitleTyped: boolean;
  readonly timer: NodeJS.Timeout;
};

const waiting = new WeakMap<Service["store"], Map<string, Waiting>>();

afterPublish((service, draftId, document, operations, accountId) => {
  const state = outlineOf(service, draftId);
  if (!hasBlockColumns(state)) return;
  const all = waiting.get(service.store) ?? new Map<string, Waiting>();
  waiting.set(service.store, all);
  for (const beatId of blocksTouched(state, operations)) {
    const key = `${draftId} ${beatId}`;
    const known = all.get(key);
    const before = known?.before ?? { document };
    const isTitleTyped = known?.isTitleTyped || isTypedAlone(state, operations, beatId);
    if (nameOps(before, state, beatId, isTitleTyped).length === 0) continue;
    clearTimeout(known?.timer);
    // A heading that has gone may be back at once.
    const wait = headingName(state, beatId) === undefined ? 0 : QUIET_MS;
    const timer = setTimeout(() => {
      all.delete(key);
      if (service.store.isClosed() || !service.store.get(":drafts", draftId)) return;
      try {
        const names = nameOps(before, outlineOf(service, draftId), beatId, isTitleTyped);
        changeOutline(service, accountId, draftId, names);
      } catch (error) {
        log.error(`Draft ${draftId}: a block and its heading keep two names`, error);
      }
    }, wait);
    all.set(key, { before, isTitleTyped, timer: timer.unref() });
  }
});
