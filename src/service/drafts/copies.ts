import { putAll } from "@model/data";
import { resetToDocumentOps } from "@model/diff/reset";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type ExcerptConfig, filterBranchDocument } from "@model/merge/excerpt";
import { lateBase } from "@model/merge/late-base";
import { implies } from "@model/sharing/roles";
import { addGrant, draftRole } from "@service/sharing/access";
import { changeAccess } from "@service/sharing/change-access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { applied } from "./rebase";
import type { Draft } from "./records";
import { snapshotsOf, takeSnapshot } from "./snapshots";

type NewCopy = Pick<Draft, "fork-key" | "published?"> & {
  readonly accountId: string;
  /** The state of the source that is copied; without it the newest. */
  readonly changeId?: number;
  /** The main draft at that change, when it is at hand. */
  readonly document?: Document;
  readonly description: string;
  readonly info?: Draft["info"];
  /** For a copy of the main draft that holds only a part of it. */
  readonly excerpt?: ExcerptConfig;
  /** A message to its writers. It becomes a note of the copy. */
  readonly brief?: string;
  /** Changes are marked from the start. */
  readonly isTracking?: boolean;
  /** For a copy of a merged copy: the paragraphs that its late edits are about. */
  readonly lateIds?: ReadonlySet<ParagraphId>;
};

function withBrief(
  document: Document,
  message: string,
): { readonly document: Document; readonly noteId: ParagraphId } {
  const lines = message.split(/\n+/).map((t) => newParagraph(":general", { content: { t } }));
  const note = newParagraph(":document/note", {
    title: { t: "Brief" },
    "paragraph-order": lines.map(({ id }) => id),
  });
  const paragraphs = putAll(
    document.paragraphs,
    [note, ...lines].map((each) => [each.id, each]),
  );
  return {
    noteId: note.id,
    document: { ...document, paragraphs, notes: [note.id, ...(document.notes ?? [])] },
  };
}

/** The change from which a copy of the draft at that change goes on: one of a copy begins with that one's log. */
export const beginOfCopy = (service: Service, source: Draft, changeId: number): number =>
  source.master ? changeId : (snapshotsOf(service, source.id).at(-1)?.["change-id"] ?? changeId);

/** Where a copy begins, and with it the base of its merge. `revival` leads from there to the copied state. */
function startOf(
  service: Service,
  source: Draft,
  changeId: number,
  { lateIds = new Set(), document: known }: NewCopy,
) {
  const { store, documents } = service;
  if (source.master && known) return { start: changeId, document: known, revival: [] };
  const first = beginOfCopy(service, source, changeId);
  if (!source["merged-at"]) return { start: first, document: documents.at(source.id, first), revival: [] };
  // All that a merged copy held has been decided. Merged once more, it would bring back what was discarded.
  const copied = documents.at(source.id, changeId);
  const main = documents.head(store.get(":scripts", source["script-id"])!["master-id"]).document;
  const document = copied && lateBase(copied, main, lateIds);
  return { start: changeId, document, revival: document ? resetToDocumentOps(document, copied) : [] };
}

/**
 * A further draft of the same script, as the given one was after a change; nothing when its log lacks that change.
 * Its numbers go on from there. A copy of a copy takes over the log, so that it too can be merged into the main
 * draft. Whoever may write in the source may write in the copy. Rights are the caller's to check.
 */
export function createCopy(service: Service, source: Draft, copy: NewCopy): Draft | undefined {
  const { store, documents } = service;
  const {
    accountId,
    changeId = documents.head(source.id)["change-id"],
    excerpt,
    isTracking,
    brief,
    info,
    lateIds: _lateIds,
    document: _document,
    ...fields
  } = copy;
  const { start, document, revival } = startOf(service, source, changeId, copy);
  if (!document) return undefined;
  const id = newId();
  return changeAccess(service, accountId, () => {
    takeSnapshot(service, source, { accountId, changeId });
    const own = excerpt ? filterBranchDocument(document, excerpt) : document;
    const briefed = brief ? withBrief(own, brief) : undefined;
    const ofContent = {
      ...(excerpt && { "excerpt-config": excerpt }),
      ...(briefed && { "brief-note-id": briefed.noteId }),
    };
    const draft = store.put(":drafts", id, {
      ...fields,
      id,
      "script-id": source["script-id"],
      "forked-from": source.master ? changeId : (source["forked-from"] ?? changeId),
      "created-by": accountId,
      "inserted-at": new Date(),
      info: { ...(!source.master && source.info), ...info, ...ofContent },
    });
    const script = store.get(":scripts", source["script-id"])!;
    const role = draftRole(store, accountId, source, script);
    if (role && !implies(draftRole(store, accountId, draft, script), role))
      addGrant(store, { "draft-id": id }, accountId, role, { "auto?": true });
    documents.create(id, briefed?.document ?? own, accountId, { changeId: start });
    documents.copyChanges(id, source.id, { after: start, last: changeId, account: accountId });
    const first = takeSnapshot(service, draft, { accountId, changeId: start });
    if (revival.length > 0)
      documents.append(id, {
        ops: revival,
        account: accountId,
        "envelope-id": null,
        document: applied(document, revival),
      });
    const ids = { "fork-snapshot-id": first.id, "tracking-base-id": isTracking ? first.id : null };
    return store.put(":drafts", id, { ...draft, ...ids });
  });
}
