// Keeps comments on their words: every edit of a draft passes here, in its transaction.

import { copiesOf } from "@model/comments/records";
import type { TextMove } from "@model/comments/renew";
import { copiesAfter, movesOfAll, renewCopies } from "@model/comments/renew";
import { has } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { opsParagraphIds } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { afterPublish, MOST_CHANGES_TO_REBASE } from "@service/drafts/editing";
import type { Draft } from "@service/drafts/records";
import { log } from "@service/log";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";
import { pushInDraft } from "./push";
import type { Anchor, StoredComment } from "./records";
import { nextMark, pairKey } from "./records";
import { draftsShowing, sourceDraftIds } from "./visibility";

/** The anchors of a draft, arranged so that an edit finds those that it concerns without the store. */
class DraftAnchors {
  private readonly byComment = new Map<string, Anchor>();
  private readonly byParagraph = new Map<ParagraphId, Set<string>>();
  /** The comments whose words were deleted. */
  private readonly waiting = new Set<string>();

  get isEmpty(): boolean {
    return this.byComment.size === 0;
  }

  get(commentId: string): Anchor | undefined {
    return this.byComment.get(commentId);
  }

  set(anchor: Anchor): void {
    const commentId = anchor["comment-id"];
    this.delete(commentId);
    this.byComment.set(commentId, anchor);
    for (const { id, taken } of anchor.copies) {
      if (taken) this.waiting.add(commentId);
      else this.byParagraph.set(id, (this.byParagraph.get(id) ?? new Set<string>()).add(commentId));
    }
  }

  delete(commentId: string): void {
    for (const { id } of this.get(commentId)?.copies ?? []) this.byParagraph.get(id)?.delete(commentId);
    this.waiting.delete(commentId);
    this.byComment.delete(commentId);
  }

  concernedBy(move: TextMove): readonly Anchor[] {
    const on = (...paragraphs: readonly ParagraphId[]) =>
      paragraphs.flatMap((id) => [...(this.byParagraph.get(id) ?? [])]);
    const ids =
      move.kind === "insert"
        ? this.waiting
        : move.kind === "exchange"
          ? on(...move.pieces.map(({ from }) => from.id))
          : move.kind === "merge"
            ? on(move.id, move.mergedId)
            : on(move.id);
    return Array.from(new Set(ids), (id) => this.byComment.get(id)!);
  }
}

const DRAFTS_IN_MEMORY = 500;

const loaded = new WeakMap<Store, Map<string, DraftAnchors>>();

function loadedOf(store: Store): Map<string, DraftAnchors> {
  const known = loaded.get(store);
  if (known) return known;
  const drafts = new Map<string, DraftAnchors>();
  loaded.set(store, drafts);
  store.onRollback(() => drafts.clear());
  return drafts;
}

export function saveAnchor(store: Store, anchor: Anchor): void {
  store.put(":comment-anchors", pairKey(anchor["draft-id"], anchor["comment-id"]), anchor);
  loadedOf(store).get(anchor["draft-id"])?.set(anchor);
}

/** Gives a branch copy anchors of its own for the main draft's comments, which from then on follow its edits. */
function adoptAnchors({ store, documents }: Service, draft: Draft, anchors: DraftAnchors): void {
  for (const mainId of sourceDraftIds(store, draft).slice(1)) {
    const { paragraphs } = documents.head(draft.id).document;
    for (const anchor of store.find(":comment-anchors", "draft-id", mainId)) {
      const comment = anchors.get(anchor["comment-id"])
        ? undefined
        : store.get(":comments", anchor["comment-id"]);
      if (!comment) continue;
      const isHeld = anchor.copies.every(({ id, taken }) => !taken && has(paragraphs, id));
      saveAnchor(store, {
        ...anchor,
        "draft-id": draft.id,
        copies: isHeld ? anchor.copies : copiesOf(comment),
      });
    }
  }
}

export function loadAnchors(service: Service, draftId: string): DraftAnchors {
  const { store } = service;
  const drafts = loadedOf(store);
  const known = drafts.get(draftId);
  if (known) return known;
  if (drafts.size >= DRAFTS_IN_MEMORY) drafts.clear();
  const anchors = new DraftAnchors();
  for (const anchor of store.find(":comment-anchors", "draft-id", draftId)) anchors.set(anchor);
  drafts.set(draftId, anchors);
  const draft = store.get(":drafts", draftId);
  if (draft && !draft.master) store.transaction(() => adoptAnchors(service, draft, anchors));
  return anchors;
}

/** The copies as they would be had they been there since that change. */
function caughtUp({ documents }: Service, comment: StoredComment, changeId: number | undefined) {
  const copies = copiesOf(comment);
  // From further back the windows find the words by their difference alone.
  const oldest = documents.head(comment["draft-id"])["change-id"] - MOST_CHANGES_TO_REBASE;
  if (changeId === undefined || changeId < oldest) return copies;
  const operations = documents.since(comment["draft-id"], changeId)?.flatMap(({ ops }) => ops) ?? [];
  const touched = opsParagraphIds(operations);
  const before = copies.some(({ id }) => touched.has(id)) && documents.at(comment["draft-id"], changeId);
  return before ? renewCopies(copies, before, operations) : copies;
}

/** Anchors a new comment, whose copies were made when the draft stood at that change. */
export function addAnchors(service: Service, comment: StoredComment, changeId: number | undefined): void {
  if (copiesOf(comment).length === 0) return;
  for (const { id } of draftsShowing(service.store, comment)) {
    const copies = id === comment["draft-id"] ? caughtUp(service, comment, changeId) : copiesOf(comment);
    saveAnchor(service.store, { "draft-id": id, "comment-id": comment.id, copies, mark: 0 });
  }
}

export function removeAnchors(store: Store, comment: StoredComment): void {
  for (const { id } of draftsShowing(store, comment)) {
    store.remove(":comment-anchors", pairKey(id, comment.id));
    loadedOf(store).get(id)?.delete(comment.id);
  }
}

function followEdit(
  service: Service,
  draftId: string,
  before: Document,
  operations: readonly DocumentOperation[],
) {
  const { store } = service;
  const anchors = loadAnchors(service, draftId);
  if (anchors.isEmpty) return;
  const changed = new Set<string>();
  for (const move of movesOfAll(before, operations)) {
    for (const anchor of anchors.concernedBy(move)) {
      const copies = copiesAfter(anchor.copies, move);
      if (copies === anchor.copies) continue;
      anchors.set({ ...anchor, copies });
      changed.add(anchor["comment-id"]);
    }
  }
  const draft = changed.size > 0 && store.get(":drafts", draftId);
  if (!draft) return;
  const mark = nextMark(store, draft["script-id"]);
  for (const id of changed) saveAnchor(store, { ...anchors.get(id)!, mark });
  const comments = [...changed].flatMap((id) => store.get(":comments", id) ?? []);
  pushInDraft(service, draft, comments, mark - 1);
}

afterPublish((service, draftId, before, operations) => {
  try {
    followEdit(service, draftId, before, operations);
  } catch (error) {
    // The edit counts for more than the marks on it.
    loadedOf(service.store).delete(draftId);
    log.error(`Draft ${draftId}: its comments could not follow an edit`, error);
  }
});
