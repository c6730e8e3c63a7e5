import { type Dict, keys, setOf, update, type ValueSet } from "@model/data";
import { mainOrder, type OrderPath } from "@model/document/paragraph";
import { isSameField } from "@model/document/paragraph-text";
import type { Field, MarkKey, ParagraphId } from "@model/document/rich-text";
import { opOrderPath } from "@model/operations/applying/document-operations";
import { isDelete, isInsert } from "@model/operations/text/text-change";
import type { DocumentOperation, OperationParams, TextChange, TextEdit } from "@model/operations/types";
import { type ChangeSummary, emptySummary } from "./diff-info";

/** Taking note of who wrote, commented or tagged something changes nothing that a reader sees. */
export const bookkeepingMarks: ReadonlySet<string> = new Set<MarkKey>([
  "by",
  "pasted-by",
  "comment",
  "production-tagging",
  "fact-id",
]);

function isEdit(edit: TextEdit): boolean {
  if (isInsert(edit)) return edit.i !== "";
  if (isDelete(edit)) return edit.d !== "";
  const marks = Object.keys(edit.m);
  return marks.length === 0 || marks.some((key) => !bookkeepingMarks.has(key));
}

const countsAsEdit = (change: TextChange | undefined): boolean => Boolean(change?.some(isEdit));

type FieldSets = Dict<ParagraphId, ValueSet<Field>>;

export const withFields = (sets: FieldSets, id: ParagraphId, fields: Iterable<Field>): FieldSets =>
  update(sets, id, (known) => (known ?? setOf()).with(fields));

const inContainers = (
  summary: ChangeSummary,
  ...paths: readonly (OrderPath | undefined)[]
): ChangeSummary => ({
  ...summary,
  "changed-containers": summary["changed-containers"].with(
    paths.map((path) => (path?.length ? path : mainOrder)),
  ),
});

function withInserted(summary: ChangeSummary, ids: readonly ParagraphId[]): ChangeSummary {
  const back = ids.filter((id) => summary.removed.has(id));
  return {
    ...summary,
    inserted: summary.inserted.with(ids.filter((id) => !summary.removed.has(id))),
    removed: summary.removed.without(back),
    moved: summary.moved.with(back),
  };
}

const withRemoved = (summary: ChangeSummary, ids: readonly ParagraphId[]): ChangeSummary => ({
  ...summary,
  inserted: summary.inserted.without(ids),
  removed: summary.removed.with(ids.filter((id) => !summary.inserted.has(id))),
});

function withEdit(summary: ChangeSummary, id: ParagraphId, field?: Field): ChangeSummary {
  if (summary.inserted.has(id)) return summary;
  if (!isSameField(field, ":content"))
    return { ...summary, "edited-fields": withFields(summary["edited-fields"], id, [field!]) };
  return summary.edited.has(id) ? summary : { ...summary, edited: summary.edited.add(id) };
}

function withSplit(summary: ChangeSummary, params: OperationParams[":split"]): ChangeSummary {
  const [first, second] = [params["paragraph-id"], params.paragraph.id];
  // Enter at the end moves no text. As a pair, it would make a whole new page one change.
  if (!countsAsEdit(params.deletion)) return withInserted(summary, [second]);
  const paired = { ...summary, pairs: [...summary.pairs, [first, second] as const] };
  if (summary.inserted.has(first) && !summary.removed.has(second)) return withInserted(paired, [second]);
  const apart = {
    ...paired,
    inserted: summary.inserted.delete(second),
    removed: summary.removed.delete(second),
  };
  return withEdit(withEdit(apart, first), second);
}

function withMerge(summary: ChangeSummary, params: OperationParams[":merge"]): ChangeSummary {
  const [first, second] = [params["base-id"], params.paragraph.id];
  const removed = { ...withRemoved(summary, [second]), edited: summary.edited.delete(second) };
  if (!countsAsEdit(params.insertion)) return removed;
  return withEdit({ ...removed, pairs: [...summary.pairs, [first, second]] }, first);
}

/** The summary with one more operation. */
function summariseOpChanges(summary: ChangeSummary, [kind, params]: DocumentOperation): ChangeSummary {
  switch (kind) {
    case ":insert-paragraphs-after":
    case ":remove-paragraphs-after": {
      const ids = params.paragraphs.map(({ id }) => id);
      const placed = inContainers(summary, opOrderPath(params));
      if (params["only-refs?"]) return { ...placed, moved: placed.moved.with(ids) };
      if (kind === ":remove-paragraphs-after") return withRemoved(placed, ids);
      // A dual dialogue and the speeches that it replaces, or that replace it, hold the same words.
      const exchanged = new Map(
        params["dual-texts"]?.map((text) => [text["paragraph-id"], text["dual-id"]] as const),
      );
      return { ...withInserted(placed, ids), pairs: [...summary.pairs, ...exchanged] };
    }
    case ":change-content": {
      if (!countsAsEdit(params.change)) return summary;
      const { "paragraph-id": id, "other-id": other } = params;
      const paired = other ? { ...summary, pairs: [...summary.pairs, [id, other] as const] } : summary;
      return withEdit(paired, id, params.field);
    }
    case ":set-fields": {
      const id = params["paragraph-id"];
      const fields = [...keys(params.to), ...(params.unset ?? [])];
      return id ? { ...summary, "set-keys": withFields(summary["set-keys"], id, fields) } : summary;
    }
    case ":split":
      return withSplit(inContainers(summary, params["order-path"]), params);
    case ":merge":
      return withMerge(inContainers(summary, params["order-path"]), params);
    case ":no-op": {
      const { "first-id": first, "second-id": second } = params;
      return first && second ? { ...summary, pairs: [...summary.pairs, [first, second]] } : summary;
    }
    case ":paragraphs/move":
      return {
        ...inContainers(summary, params["from-path"], params["to-path"]),
        moved: summary.moved.with(params["paragraph-ids"]),
      };
    default:
      return summary;
  }
}

export const summariseOperations = (
  operations: readonly DocumentOperation[],
  summary: ChangeSummary = emptySummary,
): ChangeSummary => operations.reduce(summariseOpChanges, summary);
