// While the writer types, each paragraph that they leave is edited on the side. Finishing puts the results into a copy.
import { orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import { afterPublish } from "@service/drafts/publishing";
import { type Model, ModelFailure } from "../model";
import { type Asker, headOf, mayGoOn, reasonOf, tell, write } from "../writing";
import { closeCopy, mainDraftOf, openCopy } from "./copies";
import { type Editor, editOps, labelOf, openEditing, outcomeText, type Passage, passagesOf } from "./editor";
import { type Finishing, hasLiveEdits, liveKey, liveSessions } from "./live-sessions";

const QUIET_MS = 3000;
/** A session whose writer has gone finishes by itself. */
const IDLE_MS = 60 * 60_000;

/** Each with the text that it was made from; nothing where the model failed. */
type Results = Map<string, { readonly passage: Passage; readonly edited: string | undefined }>;

/** Ends when it is finished and every changed paragraph has its result. */
function follow(
  asker: Asker,
  editors: readonly Editor[],
  results: Results,
  model: Model,
  signal: AbortSignal,
) {
  const key = liveKey(asker.account.id, asker.draftId);
  const edit = openEditing(model, signal, editors, headOf(asker));
  const timers = new Map<ParagraphId, NodeJS.Timeout>();
  let queue = Promise.resolve();
  let idle: NodeJS.Timeout | undefined;

  async function editParagraph(id: ParagraphId): Promise<void> {
    if (signal.aborted || !orderIds(headOf(asker)).includes(id)) return;
    for (const passage of passagesOf(headOf(asker), [id])) {
      const place = id + passage.field;
      if (results.get(place)?.passage.text !== passage.text)
        results.set(place, { passage, edited: await edit(passage) });
    }
  }

  return new Promise<Finishing>((resolve, reject) => {
    const ask = (id: ParagraphId) => {
      clearTimeout(timers.get(id));
      timers.delete(id);
      queue = queue.then(() => editParagraph(id)).catch(reject);
    };
    const finish = (how: Finishing) => {
      for (const id of [...timers.keys()]) ask(id);
      void queue.then(() => resolve(how));
    };
    const changed = (id: ParagraphId) => {
      clearTimeout(timers.get(id));
      timers.set(id, setTimeout(ask, QUIET_MS, id));
      idle?.refresh();
    };
    idle = setTimeout(() => finish({}), IDLE_MS);
    signal.addEventListener("abort", () => reject(new ModelFailure("cancelled")));
    liveSessions(asker.service).set(key, { changed, finish });
  }).finally(() => {
    for (const timer of [idle, ...timers.values()]) clearTimeout(timer);
    liveSessions(asker.service).delete(key);
  });
}

function review(asker: Asker, description: string, results: Results) {
  const opsIn = (state: ReturnType<typeof headOf>) =>
    [...results.values()].flatMap(({ passage, edited }) => (edited ? editOps(state, passage, edited) : []));
  const count = opsIn(headOf(asker)).length;
  const failed = [...results.values()].filter(({ edited }) => edited === undefined).length;
  const outcome = { message: outcomeText(count, failed), "failed?": failed > 0 };
  if (count === 0) return outcome;
  return asker.service.store.transaction(() => {
    const copy = openCopy(asker, description, ":ai.edits.mode/live");
    write(copy, opsIn);
    closeCopy(asker.service, copy.draftId);
    return { ...outcome, "draft-id": copy.draftId };
  });
}

export async function runLiveEdits(asker: Asker, editors: readonly Editor[]): Promise<void> {
  const { service, account, draftId } = asker;
  const topic = [":drafts", draftId];
  mainDraftOf(asker);
  const showActive = () => tell(asker, ":ai.edits/live-status", { topic, status: ":active" });
  if (hasLiveEdits(service, account.id, draftId)) return showActive();
  const results: Results = new Map();
  let how: Finishing = {};
  let error: string | undefined;
  try {
    how = await service.ai.run(
      { account, isBulk: true, isWanted: () => mayGoOn(asker) },
      async (model, signal) => {
        if (hasLiveEdits(service, account.id, draftId)) throw new ModelFailure("cancelled");
        showActive();
        return follow(asker, editors, results, model, signal);
      },
    );
  } catch (failure) {
    error = reasonOf(failure);
  }
  if (service.store.isClosed() || hasLiveEdits(service, account.id, draftId)) return;
  tell(asker, ":ai.edits/live-status", { topic, status: null });
  // What was edited before a failure is still worth a review.
  const outcome =
    mayGoOn(asker) && (!error || results.size > 0)
      ? review(asker, how.description || `Live: ${labelOf(editors)}`, results)
      : undefined;
  const told = {
    ...outcome,
    ...(error && { "failed?": true, message: `${error} ${outcome?.message ?? ""}`.trim() }),
  };
  for (const window of service.connections.ofAccount(account.id))
    window.send(":ai.edits/finished", { ...told, topic, "open-merge?": window.id === how.by });
}

function changedIds(operation: DocumentOperation): readonly ParagraphId[] {
  const [kind, params] = operation;
  if (kind === ":change-content") return [params["paragraph-id"]];
  if (kind === ":split") return [params["paragraph-id"], params.paragraph.id];
  if (kind === ":merge") return [params["base-id"]];
  return kind === ":insert-paragraphs-after" ? params.paragraphs.map(({ id }) => id) : [];
}

afterPublish((service, draftId, _, operations, accountId) => {
  const session = liveSessions(service).get(liveKey(accountId, draftId));
  if (session) for (const id of operations.flatMap(changedIds)) session.changed(id);
});
