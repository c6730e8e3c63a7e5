// Keeps comments on their words: every edit of a draft passes here, in its transaction.

import { copiesOf } from "@model/comments/records";
import type { AnchorCopy, TextMove } from "@model/comments/renew";
import { copiesAfter, movesOfAll, renewInSteps } from "@model/comments/renew";
import { has } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { opsParagraphIds } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { MOST_CHANGES_TO_REBASE } from "@service/drafts/editing";
import { afterPublish, operationsOf } from "@service/drafts/publishing";
import type { Draft } from "@service/drafts/records";
import { log } from "@service/log";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";
import type { NewComment } from "./add-comment";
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

/** Its copies as they would be had they been in the draft since the change at which they were made. */
export function* renewedSince(
  { documents }: Service,
  comment: NewComment,
): Generator<undefined, readonly AnchorCopy[]> {
  const { "change-id": changeId, draft } = comment;
  let copies: readonly AnchorCopy[] = copiesOf(comment);
  // From further back the windows find the words by their difference alone.
  const oldest = documents.head(draft.id)["change-id"] - MOST_CHANGES_TO_REBASE;
  if (copies.length === 0 || changeId === undefined || changeId < oldest) return copies;
  let document: Document | undefined;
  for (let done = changeId; ; ) {
    const changes = (yield* documents.sinceInSteps(draft.id, done)) ?? [];
    const last = changes.at(-1);
    // While it was at work, others may have gone on.
    if (!last) return copies;
    const operations = operationsOf(changes);
    const touched = opsParagraphIds(operations);
    if (!document && copies.some(({ id }) => touched.has(id)))
      document = (yield* documents.atAll(draft.id, [done])).get(done);
    if (document) ({ copies, document } = yield* renewInSteps(copies, document, operations));
    done = last["change-id"];
  }
}

/** `copies` tells where the words stand by now in the comment's own draft. */
export function addAnchors(
  { store }: Service,
  comment: StoredComment,
  copies: readonly AnchorCopy[] = copiesOf(comment),
): void {
  if (copies.length === 0) return;
  for (const { id } of draftsShowing(store, comment))
    saveAnchor(store, {
      "draft-id": id,
      "comment-id": comment.id,
      copies: id === comment["draft-id"] ? copies : copiesOf(comment),
      mark: 0,
    });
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
