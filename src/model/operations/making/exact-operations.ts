import { dict, entries, equal, finishAtOnce, getIn, indexOfId, type Path } from "@model/data";
import { mainOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import { fieldPath, inOneLine } from "@model/document/paragraph-text";
import { emptyRichText, type Field, type ParagraphId, type RichText } from "@model/document/rich-text";
import { applyDocumentOperation, applyInSteps, paragraphPath } from "../applying/document-operations";
import { rearrangementOf } from "../pairs/arrange-paragraphs";
import { applyTextOp, deletionOf, exactMarkChange, isDelete, isInsert } from "../text/text-change";
import type { DocumentOperation, OperationParams, TextChange, TextEdit } from "../types";

type Operations = readonly DocumentOperation[];

const idsAt = (state: unknown, path: OrderPath): readonly ParagraphId[] => {
  const ids = getIn(state, path as Path);
  return Array.isArray(ids) ? ids : [];
};

const currentParagraph = (state: unknown, id: ParagraphId): Paragraph | undefined =>
  getIn(state, paragraphPath(id)) as Paragraph | undefined;

const textAt = (state: unknown, id: ParagraphId, field?: Field): RichText =>
  (getIn(state, [...paragraphPath(id), ...fieldPath(field)]) as RichText | undefined) ?? emptyRichText;

type Run = { readonly after: ParagraphId | null; readonly ids: readonly ParagraphId[] };

/** Where the ids stand. A few are looked up one by one, since this runs on a key press. */
function placesOf(
  order: readonly ParagraphId[],
  ids: readonly ParagraphId[],
): ReadonlyMap<ParagraphId, number> {
  if (ids.length < 8) return new Map(ids.map((id) => [id, indexOfId(order, id)]));
  const places = new Map<ParagraphId, number>(ids.map((id) => [id, -1]));
  order.forEach((id, k) => {
    if (places.has(id)) places.set(id, k);
  });
  return places;
}

/** The ids in stretches of neighbours, each with what stands before it; undefined when one isn't there. */
function runsOf(order: readonly ParagraphId[], ids: readonly ParagraphId[]): readonly Run[] | undefined {
  const runs: { after: ParagraphId | null; ids: ParagraphId[] }[] = [];
  const places = placesOf(order, ids);
  let last = Number.NaN;
  for (const id of ids) {
    const place = places.get(id)!;
    if (place < 0) return undefined;
    if (place === last + 1) runs.at(-1)!.ids.push(id);
    else runs.push({ after: order[place - 1] ?? null, ids: [id] });
    last = place;
  }
  return runs;
}

/** The edits with the marks that deleted text had and marked text loses. */
function exactTextChange(value: RichText, change: TextChange): TextChange {
  const isPlain = (edit: TextEdit) =>
    isInsert(edit) ? change.length === 1 || !edit.m : isDelete(edit) && !edit.m && !value.ms?.length;
  if (change.every(isPlain)) return change;
  let current = value;
  return change.flatMap((edit): TextChange => {
    const before = current;
    current = applyTextOp(current, edit);
    if (isInsert(edit)) return [edit];
    return isDelete(edit)
      ? deletionOf(before, edit.p, edit.p + edit.d.length)
      : exactMarkChange(before, edit);
  });
}

/** A paragraph of the text with a line break in it could not come back. */
const returnable = (path: OrderPath, paragraph: Paragraph): Paragraph =>
  equal(path, mainOrder) ? inOneLine(paragraph) : paragraph;

function exactRemoval(
  state: unknown,
  params: OperationParams[":remove-paragraphs-after"],
): Operations | undefined {
  const { from } = rearrangementOf([":remove-paragraphs-after", params]);
  const order = idsAt(state, from!.path);
  const places = placesOf(
    order,
    params.paragraphs.map(({ id }) => id),
  );
  const standing = Array.from(places.keys()).sort((a, b) => places.get(a)! - places.get(b)!);
  const runs = runsOf(order, standing);
  if (!runs) return undefined;
  const given = new Map(params.paragraphs.map((paragraph) => [paragraph.id, paragraph]));
  const whole = (id: ParagraphId) =>
    returnable(
      from!.path,
      (params["only-refs?"] ? undefined : currentParagraph(state, id)) ?? given.get(id)!,
    );
  const isExact =
    runs.length === 1 &&
    runs[0]!.after === (params["after-paragraph-id"] ?? null) &&
    params.paragraphs.every((paragraph, k) => paragraph === whole(runs[0]!.ids[k]!));
  if (isExact) return undefined;
  return runs.map(({ after, ids }) => [
    ":remove-paragraphs-after",
    { ...params, "after-paragraph-id": after, paragraphs: ids.map(whole) },
  ]);
}

function exactMove(state: unknown, params: OperationParams[":paragraphs/move"]): Operations | undefined {
  const { ids, from, to } = rearrangementOf([":paragraphs/move", params]);
  if (to!.after !== null && ids.includes(to!.after)) return undefined;
  const runs = runsOf(idsAt(state, from!.path), ids);
  if (!runs || (runs.length === 1 && runs[0]!.after === from!.after)) return undefined;
  const operations: DocumentOperation[] = [];
  let current = state;
  let target = to!.after;
  for (const run of runs) {
    const [{ after } = run] = runsOf(idsAt(current, from!.path), run.ids) ?? [];
    const operation: DocumentOperation = [
      ":paragraphs/move",
      { ...params, "paragraph-ids": run.ids, "from-id": after, "to-id": target },
    ];
    operations.push(operation);
    current = applyDocumentOperation(current, operation);
    target = run.ids.at(-1)!;
  }
  return operations;
}

function exactFields(state: unknown, params: OperationParams[":set-fields"]): Operations | undefined {
  const base: Path = params["paragraph-id"] ? paragraphPath(params["paragraph-id"]) : [":document"];
  const fields = [...Array.from(entries(params.to), ([field]) => field), ...(params.unset ?? [])];
  const old = (field: Field) => getIn(state, [...base, ...fieldPath(field)]) ?? null;
  const from = dict<Field, unknown>(fields.map((field) => [field, old(field)]));
  return equal(params.from, from) ? undefined : [[":set-fields", { ...params, from }]];
}

function exactSplit(state: unknown, params: OperationParams[":split"]): Operations | undefined {
  const { "paragraph-id": id, paragraph, deletion } = params;
  const content = textAt(state, id);
  const deletes = deletion.filter(({ p }) => p < content.t.length);
  const at = deletes.length > 0 ? Math.min(...deletes.map(({ p }) => p)) : content.t.length;
  const tail = content.t.slice(at);
  const isWhole = tail === (paragraph.content?.t ?? "") && deletion.every(isDelete);
  // A merge that is taken back names its seam even with nothing after it: what others typed there returns.
  const cut = params["keeps-seam?"] && !tail ? [{ p: at, d: "" }] : deletionOf(content, at);
  if (isWhole) return [[":split", { ...params, deletion: cut }]];
  return [
    [
      ":insert-paragraphs-after",
      { paragraphs: [paragraph], path: params["order-path"] ?? mainOrder, "after-paragraph-id": id },
    ],
    [":change-content", { "paragraph-id": id, change: exactTextChange(content, deletion) }],
  ];
}

function exactMerge(state: unknown, params: OperationParams[":merge"]): Operations | undefined {
  const { "base-id": id, paragraph, insertion = [] } = params;
  const path = params["order-path"]?.length ? params["order-path"] : mainOrder;
  const order = idsAt(state, path);
  // Undoing reaches into containers that a co-writer has removed; their order can't be looked at.
  if (order.length === 0) return undefined;
  const current = currentParagraph(state, paragraph.id);
  const content = textAt(state, id);
  const at = content.t.length;
  const merged = insertion.reduce(applyTextOp, content);
  const isNext = order[indexOfId(order, paragraph.id) - 1] === id;
  if (current && isNext && merged.t === content.t + (current.content?.t ?? "")) {
    const exact = insertion.length > 0 ? insertion : [{ p: at, i: "" }];
    return [[":merge", { ...params, paragraph: returnable(path, current), insertion: exact }]];
  }
  return [
    ...(insertion.length > 0
      ? [[":change-content", { "paragraph-id": id, change: insertion }] as const]
      : []),
    ...exactOperations(state, [[":remove-paragraphs-after", { path, paragraphs: [paragraph] }]]),
  ];
}

function exactOperation(state: unknown, operation: DocumentOperation): Operations {
  const [kind, params] = operation;
  const exact = (): Operations | undefined => {
    switch (kind) {
      case ":change-content": {
        const change = exactTextChange(textAt(state, params["paragraph-id"], params.field), params.change);
        const parent = currentParagraph(state, params["paragraph-id"])?.["parent-id"];
        if (parent) return [[kind, { ...params, "parent-id": parent, change }]];
        return change === params.change ? undefined : [[kind, { ...params, change }]];
      }
      case ":set-fields":
        return exactFields(state, params);
      case ":remove-paragraphs-after":
        return exactRemoval(state, params);
      case ":paragraphs/move":
        return exactMove(state, params);
      case ":split":
        return exactSplit(state, params);
      case ":merge":
        return exactMerge(state, params);
      case ":cards/remove": {
        const paragraph = currentParagraph(state, params.paragraph.id) ?? params.paragraph;
        return paragraph === params.paragraph ? undefined : [[kind, { ...params, paragraph }]];
      }
      default:
        return undefined;
    }
  };
  return exact() ?? [operation];
}

/**
 * The operations as they act on this state, with all that undo and co-writers need of them: what stood before,
 * old values, whole paragraphs. Blocks that don't stand together become several operations. Every local edit
 * passes through here before it is applied, recorded and sent.
 */
export function exactOperations(state: unknown, operations: Operations): Operations {
  if (operations.length === 1) return exactOperation(state, operations[0]!);
  return finishAtOnce(exactInSteps(state, operations));
}

/** The same in steps, between which other work can go on. */
export function* exactInSteps(state: unknown, operations: Operations): Generator<undefined, Operations> {
  const result: DocumentOperation[] = [];
  let current = state;
  let applied = 0;
  for (const operation of operations) {
    // Insertions are exact as they are. Applied together, they copy their order once.
    if (operation[0] !== ":insert-paragraphs-after" && applied < result.length) {
      current = yield* applyInSteps(current, result.slice(applied));
      applied = result.length;
    }
    for (const exact of exactOperation(current, operation)) result.push(exact);
    yield;
  }
  return result;
}
