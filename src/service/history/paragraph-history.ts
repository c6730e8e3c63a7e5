/*
 * Answers with the history of one paragraph's wording. An async generator yields the changes that
 * touched it, beginning with how it first stood and, for some forks, with its past in the main
 * draft. These run through joinTyping, so that the client gets entries rather than single letters.
 */
import { dict, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { scope } from "@model/operations/scope";
import type { DocumentOperation } from "@model/operations/types";
import type { LoggedChange } from "@service/drafts/documents";
import type { Draft } from "@service/drafts/records";
import { snapshotsOf } from "@service/drafts/snapshots";
import { changesByWriter } from "@service/merge/writers";
import { serveQuery } from "@service/requests/registry";
import { requiredUuid } from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { joinTyping } from "./join-typing";

/** Where a paragraph stands, and whether it was gone for a while, is no part of its wording. */
function isOfWording([kind, params]: DocumentOperation): boolean {
  // An insertion that carries only references brings no wording with it.
  if (kind === ":insert-paragraphs-after") return !params["only-refs?"];
  return [":change-content", ":set-fields", ":split", ":merge", ":cards/add"].includes(kind);
}

/** The paragraph as it stood when the log began, as if somebody had inserted it then. */
async function beginning(service: Service, draft: Draft, id: ParagraphId): Promise<readonly LoggedChange[]> {
  const first = snapshotsOf(service, draft.id).at(-1);
  const document = first && (await service.documents.atInTurns(draft.id, first["change-id"], draft.id));
  const paragraph = lookup(document?.paragraphs, id);
  // A paragraph that wasn't there yet needs no beginning, since its insertion is in the log.
  if (!first || !paragraph) return [];
  return [
    {
      "change-id": first["change-id"],
      "envelope-id": null,
      account: draft["created-by"],
      "inserted-at": draft["inserted-at"],
      ops: [[":insert-paragraphs-after", { paragraphs: [paragraph] }]],
    },
  ];
}

/**
 * The default for the last change is taken when this is called, so changes made during the reading
 * stay out.
 */
async function* wordingChanges(
  service: Service,
  draft: Draft,
  id: ParagraphId,
  last = service.documents.head(draft.id)["change-id"],
): AsyncGenerator<LoggedChange> {
  const { store } = service;
  const start = await beginning(service, draft, id);
  const main = store.get(":drafts", store.get(":scripts", draft["script-id"])?.["master-id"]);
  // A fork that keeps its history gets the past of the main draft up to the fork in place of its
  // own beginning. This is done only if the paragraph was there at the start: one that was added
  // later has no past elsewhere.
  if (start.length > 0 && main && !draft.master && draft.info["keep-history?"])
    yield* wordingChanges(service, main, id, draft["forked-from"] ?? 0);
  else yield* start;
  // Reading starts one below the first id so that the first change is included.
  const first = store.changes.firstId(draft.id) ?? 0;
  for await (const change of changesByWriter(service, draft.id, first - 1, last, id)) {
    const ops = change.ops.filter(isOfWording).flatMap((operation) => {
      const scoped = scope([id], operation);
      return scoped ? [scoped] : [];
    });
    // A change may be left without ops here. It is yielded all the same, and joinTyping passes
    // over it.
    yield { ...change, ops };
  }
}

serveQuery(":history/paragraphs", async (request, draftId, paragraphId) => {
  const { draft } = draftFor(request.store, request.account.id, String(draftId), "readonly");
  const id = requiredUuid({ id: paragraphId }, "id");
  const entries = await joinTyping(wordingChanges(request, draft, id));
  const changes = entries.map(({ "log-id": changeId, ...entry }) => ({ ...entry, id: changeId }));
  // The result is filed under the query itself, with the ids that were checked.
  return dict([[[":history/paragraphs", draft.id, id], { changes }]]);
});
