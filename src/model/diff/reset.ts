import {
  dict,
  entries,
  entriesOf,
  equal,
  finishAtOnce,
  getIn,
  type Keyword,
  lookup,
  type Path,
  type PathSegment,
  remembered,
} from "@model/data";
import { allOrderPaths, childOrderFields } from "@model/document/orders";
import {
  type Document,
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
} from "@model/document/paragraph";
import { inOneLine } from "@model/document/paragraph-text";
import { emptyRichText, type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactInSteps } from "@model/operations/making/exact-operations";
import type { DocumentOperation } from "@model/operations/types";
import { fewestMoves, removedRunsByParagraph } from "./order-diff";
import { textDiffOps } from "./text-diff";

type Operations = readonly DocumentOperation[];

const isThere = ({ paragraphs }: Document, id: ParagraphId) => lookup(paragraphs, id)?.id !== undefined;

/** The paragraphs of an order that are there. Late edits may have left ids of others, or remnants without an id. */
export const idsIn = (document: Document, path: OrderPath): readonly ParagraphId[] =>
  orderIds({ document }, path).filter((id) => isThere(document, id));

const containerOf = (path: OrderPath): ParagraphId | undefined =>
  path[1] === ":paragraphs" ? String(path[2]) : undefined;

/** A document's orders, each after the one that holds its container. */
export const ordersFromOutside = remembered((document: Document): readonly OrderPath[] => {
  const inner = new Map<ParagraphId | undefined, OrderPath[]>();
  for (const path of allOrderPaths(document))
    inner.set(containerOf(path), [...(inner.get(containerOf(path)) ?? []), path]);
  const paths = inner.get(undefined) ?? [];
  const open = (id: ParagraphId) => {
    const own = inner.get(id);
    if (!own) return;
    paths.push(...own);
    inner.delete(id);
  };
  inner.delete(undefined);
  for (const id of document.cards ?? []) open(id);
  for (const path of paths) for (const id of idsIn(document, path)) open(id);
  return paths;
});

/** What a paragraph holds comes into it by operations of its own. */
export const withoutChildren = (paragraph: Paragraph): Paragraph => ({
  ...paragraph,
  ...Object.fromEntries(
    childOrderFields.filter((field) => getIn(paragraph, [field])).map((field) => [field.slice(1), []]),
  ),
});

/** Operations for every text field that differs. */
export function fieldTextOps(from: Paragraph, to: Paragraph): Operations {
  return [...entriesOf({ ...from, ...to })].flatMap(([key, value]): Operations => {
    // Safe: the keys of a paragraph are keywords.
    const field = key as Keyword;
    const [a, b] = [from, to].map((paragraph) => getIn(paragraph, [field]) ?? emptyRichText);
    const change = isRichText(value) && isRichText(a) && isRichText(b) && textDiffOps(a, b);
    return change ? [[":change-content", { "paragraph-id": from.id, field, change }]] : [];
  });
}

/** Pages stay locked as they are. */
const keptFields: readonly unknown[] = [":id", ":locked-page", ...childOrderFields];

/** Sets fields of a paragraph or the document, and takes away those without a value. */
function settingFields(fields: readonly (readonly [Field, unknown])[], id?: ParagraphId): Operations {
  if (fields.length === 0) return [];
  const to = dict<Field, unknown>(fields.filter(([, value]) => value !== undefined));
  const unset = fields.filter(([, value]) => value === undefined).map(([field]) => field);
  return [[":set-fields", { ...(id && { "paragraph-id": id }), to, unset }]];
}

/** Operations for every other field, or for some of them. */
export function otherFieldOps(from: Paragraph, to: Paragraph, wanted?: readonly unknown[]): Operations {
  const differing = [...entriesOf({ ...from, ...to })]
    .filter(([key, value]) => !keptFields.includes(key) && !isRichText(value))
    .filter(([key]) => wanted?.includes(key) ?? true)
    // Safe: the keys of a paragraph are keywords.
    .map(([key]) => [key as Keyword, getIn(to, [key as Keyword])] as const)
    .filter(([field, value]) => !equal(getIn(from, [field]) ?? null, value ?? null));
  return settingFields(differing, from.id);
}

/** Which orders hold each paragraph; there are several only where one refers to it. */
export function homesIn(document: Document): Map<ParagraphId, OrderPath[]> {
  const homes = new Map<ParagraphId, OrderPath[]>();
  for (const path of allOrderPaths(document))
    for (const id of idsIn(document, path)) {
      const own = homes.get(id);
      if (own) own.push(path);
      else homes.set(id, [path]);
    }
  return homes;
}

/**
 * Puts everything where the target has it, and then takes out what is left over, from the inside. Until then that stays
 * behind its line, where a co-writer's late word brings it back.
 */
function* orderOps(current: Document, target: Document): Generator<undefined, Operations> {
  const homes = homesIn(current);
  yield;
  const wanted = homesIn(target);
  yield;
  const isWantedIn = (id: ParagraphId, path: OrderPath) =>
    wanted.get(id)?.some((each) => each === path || equal(each, path));
  const made = new Set<ParagraphId>(target.cards);
  /** By the order that they left. A document's paths are always the same objects. */
  const movedOut = new Map<OrderPath, Set<ParagraphId>>();
  const operations: DocumentOperation[] = [];

  /** The last operation, which the next paragraph joins if it follows: one by one, each would copy the whole order. */
  let last: { readonly from: unknown; readonly to: OrderPath; end: ParagraphId; readonly items: unknown[] };
  const joinLast = <Item>(
    from: unknown,
    to: OrderPath,
    after: ParagraphId | null,
    id: ParagraphId,
    item: Item,
  ) => {
    if (last?.from === from && last.to === to && last.end === after) {
      last.items.push(item);
      last.end = id;
      return undefined;
    }
    const items = [item];
    last = { from, to, end: id, items };
    return items;
  };

  const place = (id: ParagraphId, path: OrderPath, after: ParagraphId | null): Operations => {
    const own = homes.get(id) ?? [];
    const from = own.find((each) => equal(each, path)) ?? own.find((each) => !isWantedIn(id, each));
    if (from) {
      homes.set(
        id,
        own.filter((each) => each !== from),
      );
      if (!equal(from, path)) movedOut.set(from, (movedOut.get(from) ?? new Set()).add(id));
      const ids = joinLast(from, path, after, id, id);
      return ids
        ? [[":paragraphs/move", { "paragraph-ids": ids, "from-path": from, "to-path": path, "to-id": after }]]
        : [];
    }
    const exists = isThere(current, id) || made.has(id);
    made.add(id);
    const whole = withoutChildren(lookup(target.paragraphs, id)!);
    const paragraph = equal(path, mainOrder) ? inOneLine(whole) : whole;
    const paragraphs = joinLast(exists, path, after, id, paragraph);
    const place = { path, "after-paragraph-id": after, ...(exists && { "only-refs?": true }) };
    return paragraphs ? [[":insert-paragraphs-after", { ...place, paragraphs }]] : [];
  };
  for (const path of ordersFromOutside(target)) {
    const [before, after] = [idsIn(current, path), idsIn(target, path)];
    yield;
    if (equal(before, after)) continue;
    const kept = new Set(after);
    const runs = removedRunsByParagraph(before, (id) => !kept.has(id));
    const order = [null, ...after].flatMap((id) => [
      ...(id ? [id] : []),
      ...(runs.get(id) ?? []).filter((each) => !wanted.has(each)),
    ]);
    const moving = fewestMoves(before, order);
    const staying = new Set(before.filter((id) => !moving.has(id)));
    yield;
    for (const [k, id] of order.entries())
      if (!staying.has(id)) {
        operations.push(...place(id, path, order[k - 1] ?? null));
        yield;
      }
  }

  // What stood nowhere may have come back with all that it held.
  const known = new Set(ordersFromOutside(current));
  const anew = allOrderPaths(current).filter(
    (path) => !known.has(path) && wanted.has(containerOf(path) ?? ""),
  );
  for (const path of [...known, ...anew].toReversed()) {
    const gone = movedOut.get(path);
    const left = idsIn(current, path).filter((id) => !isWantedIn(id, path) && !gone?.has(id));
    for (const isReference of [true, false]) {
      const ids = left.filter((id) => isThere(target, id) === isReference);
      const paragraphs = ids.flatMap((id) => lookup(current.paragraphs, id) ?? []);
      if (paragraphs.length > 0)
        operations.push([
          ":remove-paragraphs-after",
          { path, paragraphs, ...(isReference && { "only-refs?": true }) },
        ]);
      yield;
    }
  }
  return operations;
}

function cardOps(kind: ":cards/add" | ":cards/remove", holder: Document, other: Document): Operations {
  return [...(holder.cards ?? [])].flatMap((id): Operations => {
    const paragraph = lookup(holder.paragraphs, id);
    return paragraph?.id && !isThere(other, id) ? [[kind, { paragraph: withoutChildren(paragraph) }]] : [];
  });
}

function strayOps(document: Document): Operations {
  return allOrderPaths(document).flatMap((path): Operations => {
    const strays = orderIds({ document }, path).filter((id) => !isThere(document, id));
    // Safe: a removal looks at nothing but the id, and there is no more.
    const paragraphs = strays.map((id) => ({ id }) as Paragraph);
    return strays.length > 0 ? [[":remove-paragraphs-after", { path, paragraphs, "only-refs?": true }]] : [];
  });
}

/** The layout, and the element kinds and translations of the target; what was made since stays, as locked pages do. */
function settingOps(now: Document, target: Document): Operations {
  const namesIn = (document: Document, key: "format" | "custom-elements" | "translations") =>
    // Safe: the keys of a stored map are segments of a path.
    [...entriesOf(document[key] ?? {})].map(([name]): Path => [`:${key}`, name as PathSegment]);
  // Locked pages would break elsewhere.
  const keepsLayout = Boolean(now.production?.["page-lock-level"]);
  const fields = [
    ...namesIn(now, "format"),
    ...(["format", "custom-elements", "translations"] as const).flatMap((key) => namesIn(target, key)),
  ]
    // Each window sets the short breaks for itself.
    .filter(([, name]) => name !== ":short-breaks?")
    .filter(
      (path) => !keepsLayout || path[0] === ":translations" || (path[0] !== ":format" && !getIn(now, path)),
    )
    .filter((path) => !equal(getIn(now, path) ?? null, getIn(target, path) ?? null))
    // Safe: a field's path may name what the document defines.
    .map((path) => [path as unknown as Field, getIn(target, path)] as const);
  return settingFields(fields);
}

/** Exact operations that give a document the paragraphs, orders and layout of another. */
export const resetToDocumentOps = (current: Document, target: Document): Operations =>
  finishAtOnce(resetInSteps(current, target));

export function* resetInSteps(now: Document, target: Document): Generator<undefined, Operations> {
  const strays = strayOps(now);
  const current = strays.length > 0 ? applyDocumentOperations({ document: now }, strays).document : now;
  const fieldOps: DocumentOperation[] = [];
  for (const [id, to] of entries(target.paragraphs)) {
    const from = lookup(current.paragraphs, id);
    if (from?.id && to?.id && from !== to)
      fieldOps.push(...otherFieldOps(from, to), ...fieldTextOps(from, to));
    yield;
  }
  return yield* exactInSteps({ document: now }, [
    ...strays,
    ...settingOps(now, target),
    ...cardOps(":cards/add", target, current),
    ...(yield* orderOps(current, target)),
    ...cardOps(":cards/remove", current, target),
    ...fieldOps,
  ]);
}
