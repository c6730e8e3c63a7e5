/*
 * Works out what changed between two versions in either of two ways: by folding the stored
 * analyses of snapshots, or by comparing the documents themselves. Folding walks from the newest
 * snapshot to the oldest and joins each older set of changes to the newer ones gathered so far.
 * The comparison trusts only the documents and takes colours and likely moves from what is already
 * known. Both share the rules for the kind of a change and for what counts as a different text.
 */
import { dict, entries, filterIntoSet, has, keys, lookup, put, setOf } from "@model/data";
import { type Document, orderIds, type Paragraph } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import type { ParagraphId } from "@model/document/rich-text";
import {
  type ChangeKind,
  type ChangeSummary,
  type DiffInfo,
  emptyDiffInfo,
  emptySummary,
  hunkKind,
  type ParagraphChanges,
  type RevisionsInfo,
  type Touch,
} from "./diff-info";
import { movesKnowing, orderDiff } from "./order-diff";
import { withFields } from "./summary";

/** What folding reads of a snapshot. */
type AnalysedSnapshot = {
  readonly "change-id"?: number;
  readonly "revision-color"?: string | null;
  readonly "taken-at"?: Date;
  readonly info?: { readonly "revision-id"?: string | null } | null;
  readonly analysis?: {
    readonly paragraphs: Partial<ParagraphChanges>;
    readonly "changed-containers"?: ChangeSummary["changed-containers"];
  } | null;
};

type ComparedDocuments = {
  readonly "base-doc"?: Document | null;
  readonly "current-doc"?: Document | null;
};

/**
 * An id may be in several lists, but the map keeps it once, and `hunkKind` picks the kind by its
 * own precedence. It finds one for each id here, since the ids come from the very sets it looks
 * into.
 */
function paragraphChangeKinds(changes: Partial<ParagraphChanges>): ReadonlyMap<ParagraphId, ChangeKind> {
  const { edited = [], removed = [], inserted = [], moved = [] } = changes;
  const ids = [...edited, ...keys(changes["edited-fields"]), ...removed, ...inserted, ...moved];
  return new Map(ids.map((id) => [id, hunkKind(changes, id)!]));
}

/**
 * Puts the snapshot at the front of the lists. As the walk goes back in time, they end up with the
 * oldest first.
 */
function withOlderRevision(info: RevisionsInfo, snapshot: AnalysedSnapshot): RevisionsInfo {
  const [color, id] = [snapshot["revision-color"], snapshot.info?.["revision-id"]];
  const revision = { "revision-color": color, "taken-at": snapshot["taken-at"] };
  const byColor = color ? put(info.revisions, color, revision) : info.revisions;
  return {
    "revision-order": color ? [color, ...info["revision-order"]] : info["revision-order"],
    "revision-ids": id ? [id, ...info["revision-ids"]] : info["revision-ids"],
    revisions: id ? put(byColor, id, { ...revision, "revision-id": id }) : byColor,
  };
}

function withOlderChanges(newer: ChangeSummary, { analysis }: AnalysedSnapshot): ChangeSummary {
  const older = { ...emptySummary, ...analysis?.paragraphs };
  // Removed earlier and inserted later means the paragraph came back. It leaves both sets and
  // counts as moved, and as edited, since its text may have changed meanwhile.
  const back = [...older.removed].filter((id) => newer.inserted.has(id));
  // Inserted earlier and removed later means it was there only in between, so it also leaves both
  // sets.
  const passing = [...older.inserted].filter((id) => newer.removed.has(id));
  const joined = (key: "set-keys" | "edited-fields") =>
    [...entries(older[key])].reduce((sets, [id, fields]) => withFields(sets, id, fields), newer[key]);
  return {
    inserted: newer.inserted.with(older.inserted).without(back).without(passing),
    removed: newer.removed.with(older.removed).without(back).without(passing),
    moved: newer.moved.with(older.moved).with(back),
    // What was typed into a paragraph that came back was taken for part of its insertion.
    edited: newer.edited.with(older.edited).with(back),
    "edited-fields": joined("edited-fields"),
    "set-keys": joined("set-keys"),
    pairs: [...older.pairs, ...newer.pairs],
    "changed-containers": newer["changed-containers"].with(analysis?.["changed-containers"] ?? []),
  };
}

/** Whether a comparison would mark something in the paragraph's text. */
function readsDifferently(base: Paragraph | undefined, current: Paragraph | undefined): boolean {
  // A paragraph missing on both sides is no difference. That drops one from `edited` that came and
  // went within the range.
  if (!base || !current) return base !== current;
  // Text marked as revised by hand gets marks in the diff document even where the letters are the
  // same.
  if (current.content?.ms?.some(({ marks }) => marks.forcemark)) return true;
  // Only letters count here, so a change of formatting alone is no difference. A missing field
  // equals an empty one.
  return richTextKeys(current).some((key) => (base[key]?.t ?? "") !== (current[key]?.t ?? ""));
}

/** The changes of several snapshots, given newest first, as one. With both documents, what came to nothing goes. */
export function foldSnapshotAnalyses(
  snapshots: readonly AnalysedSnapshot[],
  { "base-doc": base, "current-doc": current }: ComparedDocuments = {},
): DiffInfo {
  let summary = emptySummary;
  let revisions = emptyDiffInfo["revisions-info"];
  const touched = new Map<ParagraphId, Touch>();
  // Holds the nearest newer snapshot that has a colour. Until one is met, the changes get the
  // colour null.
  let filed: AnalysedSnapshot = {};
  for (const snapshot of snapshots) {
    revisions = withOlderRevision(revisions, snapshot);
    // An autosave belongs to the revision that was filed after it.
    if (snapshot["revision-color"]) filed = snapshot;
    const revisionId = filed.info?.["revision-id"];
    const touch = {
      "change-id": snapshot["change-id"],
      "revision-color": filed["revision-color"] ?? null,
      ...(revisionId && { "revision-id": revisionId }),
    };
    // The newest snapshot comes first, so the first touch found for an id is its newest and must
    // not be overwritten.
    for (const [id, kind] of paragraphChangeKinds(snapshot.analysis?.paragraphs ?? {}))
      if (!touched.has(id)) touched.set(id, { ...touch, kind });
    summary = withOlderChanges(summary, snapshot);
  }
  let { edited, removed } = summary;
  // This can only run after the loop, because an older snapshot may still undo what a newer one
  // did. Without both documents the folded sets stay as they are.
  if (base && current) {
    const differs = (id: ParagraphId) =>
      readsDifferently(lookup(base.paragraphs, id), lookup(current.paragraphs, id));
    edited = filterIntoSet(edited, differs);
    // A merge that was undone in a later snapshot brings its paragraph back as "edited".
    removed = filterIntoSet(removed, (id) => !has(current.paragraphs, id));
  }
  // `moved` gives way to the other two sets, so a paragraph isn't both moved and inserted or
  // removed. The ids of `edited-fields` join after the filter and aren't checked against the texts
  // here.
  return {
    ...summary,
    removed,
    moved: summary.moved.without(summary.inserted).without(removed),
    edited: edited.with(keys(summary["edited-fields"])),
    touched: dict(touched),
    "revisions-info": revisions,
  };
}

/**
 * What the two documents themselves say, so that `buildDiffDoc` marks every change and never fails, however stale
 * the known summary is. That only tells the colours, and which of two paragraphs that changed places was moved.
 * The second half of a split is "inserted" here.
 */
export function diffInfoBetween(
  base: Document,
  current: Document,
  known: Partial<DiffInfo> | null = null,
): DiffInfo {
  // Insertion and removal go by whether the document has the paragraph at all, not by its place in
  // an order. One that went to another container is therefore neither.
  const inserted = [...keys(current.paragraphs)].filter((id) => !has(base.paragraphs, id));
  const removed = [...keys(base.paragraphs)].filter((id) => !has(current.paragraphs, id));
  const edited = [...entries(current.paragraphs)].flatMap(([id, paragraph]) => {
    const before = lookup(base.paragraphs, id);
    return before && readsDifferently(before, paragraph) ? [id] : [];
  });
  const changes = {
    inserted: setOf(inserted),
    removed: setOf(removed),
    edited: setOf(edited),
    "edited-fields": emptySummary["edited-fields"],
    moved: setOf(movesBetween(base, current, known?.moved)),
  };
  // Only paragraphs that differ now get a touch. Colour and revision id come from the known one if
  // there is any, but the kind is set anew, as a stale summary may have another.
  const touched = [...paragraphChangeKinds(changes)].map(
    ([id, kind]) => [id, { ...lookup(known?.touched, id), kind }] as const,
  );
  // The order of the spreads matters: computed changes replace the known ones, while `pairs`,
  // `set-keys` and the revisions come through from `known`.
  return { ...emptyDiffInfo, ...known, ...changes, touched: dict(touched) };
}

function movesBetween(base: Document, current: Document, known: Iterable<ParagraphId> = []) {
  const [oldOrder, newOrder] = [orderIds({ document: base }), orderIds({ document: current })];
  const { inserted, removed } = orderDiff(oldOrder, newOrder);
  // An id that entered or left the compared order while both documents have the paragraph has
  // changed its container, which counts as a move.
  const across = [...inserted, ...removed].filter(
    (id) => has(base.paragraphs, id) && has(current.paragraphs, id),
  );
  return [...movesKnowing(oldOrder, newOrder, known), ...across];
}
