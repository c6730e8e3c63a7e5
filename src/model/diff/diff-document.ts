/*
 * Merges the paragraph orders of two versions into one and lays marks over the paragraphs.
 * `buildDiffDoc` first settles the order, then lets `paragraphMarks` collect the fields to add for
 * each id, and last writes both into a copy of the current document. Text marks are remembered at
 * module level for each base paragraph object, so a paragraph must not be changed in place.
 */
import { entries, equal, has, keys, lookup, put, putAll, setIn } from "@model/data";
import {
  type Document,
  type HoldsDocument,
  mainOrder,
  orderIds,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import type { MarkChange } from "@model/operations/types";
import { type DiffOptions, emptyDiffInfo, type RevisionsInfo } from "./diff-info";
import { mergedOrder, type OrderDiff, orderDiff, removedRunsByParagraph } from "./order-diff";
import { fieldChangeMarks, insertionMarks, type MarkingOptions } from "./text-diff";

const BEATS = [":document", ":outline", ":beats"] as const;

/**
 * The colour of the paragraph's own newest change goes before the general one, which fills in
 * where that is null or absent. The revision id has no such fallback.
 */
function markingOf(options: DiffOptions, id: ParagraphId): MarkingOptions {
  const touch = lookup(options.touched, id);
  return {
    ...options,
    "revision-color": touch?.["revision-color"] ?? options["revision-color"],
    "revision-id": touch?.["revision-id"],
  };
}

const insertionMarksOf = (marking: MarkingOptions) =>
  insertionMarks(marking["revision-color"], marking["revision-id"]);

/** Text that was marked as revised by hand counts as inserted. */
const forcedMarks = ({ content }: Paragraph, marking: MarkingOptions): readonly MarkChange[] =>
  (marking["unmark-ins?"] ? [] : (content?.ms ?? []))
    .filter(({ marks }) => marks.forcemark)
    .map(({ start, end }) => ({ p: start, l: end - start, m: insertionMarksOf(marking) }));

/** The fields that differ, with their marks; nothing for a paragraph that reads the same. */
function editedFields(
  base: Paragraph,
  current: Paragraph,
  marking: MarkingOptions,
): Partial<Paragraph> | null {
  // The marks are applied to the current text. Marks set by hand exist for `content` alone and are
  // given as a position and a length, so one from 4 to 7 becomes `p` 4 and `l` 3.
  const marked = richTextKeys(current).flatMap((key) => {
    const forced = key === "content" ? forcedMarks(current, marking) : [];
    const change = [...forced, ...fieldChangeMarks(`:${key}`, base, current, marking)];
    return change.length > 0 ? [[key, applyTextChange(current[key] ?? emptyRichText, change)] as const] : [];
  });
  // Content can differ although no mark came out. Such a paragraph still gets `edited?`.
  if (marked.length === 0 && base.content?.t === current.content?.t) return null;
  return { ...Object.fromEntries(marked), "edited?": true };
}

type Marked = { readonly current: Paragraph; readonly fields: Partial<Paragraph> | null };

// A comparison is built again after every pause in typing and every step, with nearly all paragraphs as before.
const markedBefore = new WeakMap<Paragraph, Map<string, Marked>>();

function knownEditedFields(base: Paragraph, current: Paragraph, marking: MarkingOptions) {
  // `hidden-marks` is not part of the key below, so a result that may depend on it is neither read
  // from the cache nor stored there.
  if (marking["hidden-marks"]) return editedFields(base, current, marking);
  // An option that starts to influence `editedFields` has to be added here, or fields made under
  // another setting would come back.
  const key = [
    marking["hide-del?"],
    marking["unmark-ins?"],
    marking["revision-color"],
    marking["revision-id"],
  ].join();
  const byOptions = markedBefore.get(base) ?? new Map<string, Marked>();
  const known = byOptions.get(key);
  // The test is on `known` and not on its fields, because null is a valid remembered result: the
  // paragraph was compared and reads the same.
  const fields = known && equal(known.current, current) ? known.fields : editedFields(base, current, marking);
  // Only the latest current paragraph is kept for each base and key, so typing replaces the entry
  // instead of adding one per keystroke.
  markedBefore.set(base, byOptions.set(key, { current, fields }));
  return fields;
}

/** What each changed paragraph gets. */
function paragraphMarks(base: HoldsDocument, current: HoldsDocument, diff: OrderDiff, options: DiffOptions) {
  const path = options["order-path"] ?? mainOrder;
  const marks = new Map<ParagraphId, Partial<Paragraph>>();
  // Fields gathered for one id add up over the calls, so a moved paragraph can also be marked as
  // edited. A null id is skipped.
  const mark = (ids: Iterable<ParagraphId | null>, fields: Partial<Paragraph>) => {
    for (const id of ids) if (id) marks.set(id, { ...marks.get(id), ...fields });
  };
  // The beats are compared apart from the main path and without the options, and only their
  // insertions and removals are read.
  const beats = orderDiff(orderIds(base, BEATS), orderIds(current, BEATS));
  mark(beats.removed, { del: true });
  if (!options["unmark-ins?"]) {
    mark(beats.inserted, { ins: true });
    for (const id of diff.inserted)
      if (!has(options["hidden-marks"], id)) mark([id], insertionMarksOf(markingOf(options, id)));
  }
  mark(diff["removed-global"], { del: true });
  mark(diff.moved, { mov: true });
  mark(diff["moved-out"], { "mov-out": path });
  mark(diff["moved-in"], { "mov-in": path });
  // An omitted scene has a heading in its place, which is marked itself.
  const omitted = new Set([...diff.inserted].map((id) => paragraphById(current, id)?.["omitted-scene-id"]));
  // The paragraph ahead of a removed run carries the mark. From A B C to A C, B is the run and A
  // gets `del-after?`. A run that opens the order has no paragraph ahead of it.
  for (const [id, run] of removedRunsByParagraph(orderIds(base, path), (each) => diff.removed.has(each)))
    if (!omitted.has(run[0])) mark([id], { "del-after?": true });
  // Only ids the options name are compared, so a changed text that `edited` and `edited-fields`
  // leave out stays unmarked.
  for (const id of new Set([...(options.edited ?? []), ...keys(options["edited-fields"])])) {
    const [before, now] = [paragraphById(base, id), paragraphById(current, id)];
    // Text marks need both versions of a paragraph. One that was inserted or removed is marked as
    // a whole instead.
    if (!before || !now || diff.inserted.has(id) || diff.removed.has(id)) continue;
    const fields = knownEditedFields(before, now, markingOf(options, id));
    if (fields) mark([id], fields);
  }
  return marks;
}

function revisionsWith({ "revisions-info": given, "revision-color": color }: DiffOptions): RevisionsInfo {
  const info = given ?? emptyDiffInfo["revisions-info"];
  // The colour in use must stand last, as the newest. With an order of blue and the colour pink,
  // the result is blue, pink; if pink is last already, nothing changes.
  if (!color || info["revision-order"].at(-1) === color) return info;
  return {
    ...info,
    "revision-order": [...info["revision-order"], color],
    revisions: put(info.revisions, color, { "revision-color": color }),
  };
}

/**
 * The current document with what was deleted since the base put back and every change marked, or ":error" when
 * the options lack a move. With `hide-del?` and `hide-omitted?` it has exactly the paragraphs and texts of the
 * current one.
 */
export function buildDiffDoc(
  base: HoldsDocument,
  current: { readonly document: Document },
  options: DiffOptions,
): { readonly document: Document } | ":error" {
  const path = options["order-path"] ?? mainOrder;
  const [oldOrder, newOrder] = [orderIds(base, path), orderIds(current, path)];
  const diff = orderDiff(oldOrder, newOrder, options);
  const merged = mergedOrder(oldOrder, newOrder, diff);
  // No merged order can be made when a paragraph changed places and the options don't say so, as
  // from A B C D to A C D B without B in `moved`.
  if (!merged) return ":error";

  const hidesAll = Boolean(options["hide-del?"] && options["hide-omitted?"]);
  // Decides on removed paragraphs alone. The kind is read from the base, and with `hide-del?` only
  // scene headings remain, until `hide-omitted?` takes them out too.
  const isShown = (id: ParagraphId): boolean => {
    if (!diff.removed.has(id)) return true;
    if (hidesAll || has(options["hidden-marks"], id)) return false;
    return !options["hide-del?"] || paragraphById(base, id)?.kind === ":scene";
  };
  const own = current.document.paragraphs;
  // The merged order names ids that only the base knows, so their paragraphs must be added for
  // those ids to resolve. An id that both versions have keeps its current paragraph.
  const gone = hidesAll ? [] : [...entries(base.document?.paragraphs)].filter(([id]) => !has(own, id));
  const all = putAll(own, gone);
  // Marks for an id without a paragraph are dropped, such as those of removed beats when
  // everything deleted is hidden.
  const marked = [...paragraphMarks(base, current, diff, options)].flatMap(([id, fields]) => {
    const paragraph = lookup(all, id);
    return paragraph ? [[id, { ...paragraph, ...fields }] as const] : [];
  });
  const document: Document = {
    ...current.document,
    paragraphs: putAll(all, marked),
    "revisions-info": revisionsWith(options),
    "revision-color": options["revision-color"] ?? null,
  };
  // When everything deleted is hidden, the current order already fits and is left untouched.
  return hidesAll ? { document } : setIn({ document }, path, merged.filter(isShown));
}
