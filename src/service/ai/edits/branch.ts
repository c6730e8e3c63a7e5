import type { ParagraphId } from "@model/document/rich-text";
import type { Model } from "../model";
import { type Asker, Declined, headOf, mayGoOn, reasonOf, tell, write } from "../writing";
import { asUnfinished, closeCopy, openCopy } from "./copies";
import { type Editor, editOps, labelOf, openEditing, outcomeText, passagesOf } from "./editor";

const SIDE_BY_SIDE = 3;

type Tally = { done: number; changed: number; failed: number };

async function editCopy(
  copy: Asker,
  editors: readonly Editor[],
  ids: readonly ParagraphId[],
  tally: Tally,
  model: Model,
  signal: AbortSignal,
) {
  const edit = openEditing(model, signal, editors, headOf(copy));
  const passages = passagesOf(headOf(copy), ids);
  const percent = () => Math.floor((100 * tally.done) / passages.length);
  const waiting = passages.values();
  const work = async () => {
    for (const passage of waiting) {
      const edited = await edit(passage);
      if (edited === undefined) tally.failed++;
      else if (edited !== passage.text) {
        write(copy, (state) => editOps(state, passage, edited));
        tally.changed++;
      }
      const before = percent();
      tally.done++;
      if (percent() > before)
        tell(copy, ":ai.edits/progress", { "draft-id": copy.draftId, "percent-done": percent() });
    }
  };
  await Promise.all(Array.from({ length: SIDE_BY_SIDE }, work));
}

const isArchived = ({ service, draftId }: Asker): boolean =>
  service.store.isClosed() || Boolean(service.store.get(":drafts", draftId)?.["archived?"]);

function finish(copy: Asker, { changed, failed }: Tally, error?: string): void {
  const { service, draftId } = copy;
  if (isArchived(copy)) return void closeCopy(service, draftId);
  // A copy without an edit would only be in the way.
  const isUntouched =
    service.documents.head(draftId)["change-id"] === service.store.get(":drafts", draftId)?.["forked-from"];
  closeCopy(service, draftId, {
    ...(error && asUnfinished(service, draftId)),
    ...(isUntouched && { "archived?": true }),
  });
  tell(copy, ":ai.edits/finished", {
    "draft-id": isUntouched ? null : draftId,
    message: [error, outcomeText(changed, failed)].filter(Boolean).join(" "),
    "failed?": Boolean(error) || failed > 0,
  });
}

/** Gives the id of the copy as soon as it is made; the edits go on. Archiving the copy cancels them. */
export function startBranchEdits(
  asker: Asker,
  editors: readonly Editor[],
  ids: readonly ParagraphId[],
): Promise<string> {
  if (passagesOf(headOf(asker), ids).length === 0) throw new Declined("There is no text to edit.");
  const tally = { done: 0, changed: 0, failed: 0 };
  let copy: Asker | undefined;
  const isWanted = () => mayGoOn(asker) && (!copy || (!isArchived(copy) && mayGoOn(copy)));
  return new Promise((resolve, reject) => {
    const run = asker.service.ai.run(
      { account: asker.account, isBulk: true, isWanted },
      async (model, signal) => {
        copy = openCopy(asker, labelOf(editors), ":ai.edits.mode/branch");
        resolve(copy.draftId);
        await editCopy(copy, editors, ids, tally, model, signal);
        return copy;
      },
    );
    run
      .then(
        (edited) => finish(edited, tally),
        (error: unknown) => (copy ? finish(copy, tally, reasonOf(error)) : reject(error)),
      )
      .catch(reasonOf);
  });
}
