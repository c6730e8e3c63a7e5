import { putAll } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type ExcerptConfig, filterBranchDocument } from "@model/merge/excerpt";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import type { Draft } from "./records";
import { snapshotsOf, takeSnapshot } from "./snapshots";

export type NewCopy = Pick<Draft, "fork-key" | "published?"> & {
  readonly accountId: string;
  /** The state of the source that is copied; without it the newest. */
  readonly changeId?: number;
  readonly description: string;
  readonly info?: Draft["info"];
  /** For a copy of the main draft that holds only a part of it. */
  readonly excerpt?: ExcerptConfig;
  /** A message to its writers. It becomes a note of the copy. */
  readonly brief?: string;
  /** Changes are marked from the start. */
  readonly isTracking?: boolean;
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

/**
 * A further draft of the same script, as the given one was after a change; nothing when its log lacks that change.
 * Its numbers go on from there. A copy of a copy takes over the log, so that it too can be merged into the main
 * draft. Rights are the caller's to check.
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
    ...fields
  } = copy;
  const start = source.master
    ? changeId
    : (snapshotsOf(service, source.id).at(-1)?.["change-id"] ?? changeId);
  const document = documents.at(source.id, start);
  if (!document) return undefined;
  const id = newId();
  return store.transaction(() => {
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
    documents.create(id, briefed?.document ?? own, accountId, start);
    for (const change of store.changes.between(source.id, start, changeId))
      store.changes.append(id, { ...change, "envelope-id": null });
    const first = takeSnapshot(service, draft, { accountId, changeId: start });
    const ids = { "fork-snapshot-id": first.id, "tracking-base-id": isTracking ? first.id : null };
    return store.put(":drafts", id, { ...draft, ...ids });
  });
}
