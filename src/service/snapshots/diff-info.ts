import { dict } from "@model/data";
import type { DiffInfo } from "@model/diff/diff-info";
import { foldSnapshotAnalyses } from "@model/diff/fold";
import { settled } from "@model/diff/snapshot-analysis";
import { summariseOperations } from "@model/diff/summary";
import { snapshotsBetween } from "@model/snapshots/snapshots";
import type { Draft } from "@service/drafts/records";
import { serveQuery } from "@service/requests/registry";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { analysedIndex } from "./index";

/** What happened after the base up to a snapshot, or up to now. `diffInfoBetween` makes it fit two documents. */
export async function diffInfoOfRange(
  service: Service,
  draft: Draft,
  baseId: string,
  shownId?: string,
): Promise<DiffInfo> {
  const index = await analysedIndex(service, draft);
  if (shownId) return foldSnapshotAnalyses(snapshotsBetween(index, shownId, baseId));
  const [newest] = index;
  const { documents } = service;
  if (newest) await documents.loadAt(draft.id, newest["change-id"], draft.id);
  const changes = (newest && documents.since(draft.id, newest["change-id"])) ?? [];
  const summary = summariseOperations(changes.flatMap(({ ops }) => ops));
  const { document, "change-id": head } = documents.head(draft.id);
  const before = changes.length > 0 ? documents.at(draft.id, newest!["change-id"]) : undefined;
  const since = {
    "change-id": head,
    analysis: {
      paragraphs: before ? settled(summary, before, document) : summary,
      "changed-containers": summary["changed-containers"],
    },
  };
  return foldSnapshotAnalyses([since, ...snapshotsBetween(index, newest?.id, baseId)]);
}

/** Null while the draft's changes aren't marked. */
async function trackedDiffInfo(service: Service, draft: Draft): Promise<DiffInfo | null> {
  const baseId = draft["tracking-base-id"];
  return baseId ? diffInfoOfRange(service, draft, baseId) : null;
}

// A window finds the changes by itself. It can't know their colours, or which of two paragraphs was moved.
serveQuery(":drafts/diff-info", async (request, draftId) => {
  const { draft } = draftFor(request.store, request.account.id, String(draftId), "readonly");
  const { touched, moved, "revisions-info": revisions } = (await trackedDiffInfo(request, draft)) ?? {};
  const info = { touched, moved, "revisions-info": revisions };
  return dict([[[":diff-infos", draft.id], { "base-id": draft["tracking-base-id"] ?? null, info }]]);
});
