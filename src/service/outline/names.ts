// In a document a block and its heading have one name, whoever has changed them at the same time, and with whatever
// version of the application.
import { setImmediate as othersTurn } from "node:timers/promises";
import { paragraphById } from "@model/document/paragraph";
import { type Parted, partedNames, renamingOps } from "@model/outline/namesakes";
import { afterPublish } from "@service/drafts/editing";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { changeOutline, outlineOf } from "./drafts";

function unite(service: Service, draftId: string, accountId: string, { beat, heading, name }: Parted): void {
  if (service.store.isClosed() || !service.store.get(":drafts", draftId)) return;
  const state = outlineOf(service, draftId);
  const [beatNow, headingNow] = [beat, heading].map(({ id }) => paragraphById(state, id));
  // Whatever was changed since has been looked at anew.
  if (beatNow?.title?.t !== beat.title?.t || headingNow?.content?.t !== heading.content?.t) return;
  if (!beatNow || !headingNow) return;
  changeOutline(service, accountId, draftId, renamingOps({ beat: beatNow, heading: headingNow, name }));
}

afterPublish((service, draftId, before, operations, accountId) => {
  const parted = partedNames({ document: before }, outlineOf(service, draftId), operations);
  // The writer's acknowledgement goes first.
  for (const each of parted)
    othersTurn()
      .then(() => unite(service, draftId, accountId, each))
      .catch((error: unknown) => log.error(`Draft ${draftId}: a name stands in two forms`, error));
});
