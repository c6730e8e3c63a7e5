import { dict, entries, entriesOf, equal, getIn, has, type Keyword, lookup, print } from "@model/data";
import { allOrderPaths, childOrderFields } from "@model/document/orders";
import { type Document, type OrderPath, orderIds, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { exactOperations } from "@model/operations/exact-operations";
import type { DocumentOperation } from "@model/operations/types";
import { fewestMoves, runsAfter } from "./order-diff";
import { textDiffOps } from "./text-diff";

type Operations = readonly DocumentOperation[];

const idsIn = (document: Document, path: OrderPath) => orderIds({ document }, path);

const containerOf = (path: OrderPath): ParagraphId | undefined =>
  path[1] === ":paragraphs" ? String(path[2]) : undefined;

/** A document's orders, each after the one that holds its container. */
export function ordersFromOutside(document: Document): readonly OrderPath[] {
  const inner = new Map<ParagraphId | undefined, OrderPath[]>();
  for (const path of allOrderPaths(document))
    inner.set(containerOf(path), [...(inner.get(containerOf(path)) ?? []), path]);
  const paths = inner.get(undefined) ?? [];
  const open = (id: ParagraphId | undefined) => {
    paths.push(...(id ? (inner.get(id) ?? []) : []));
    inner.delete(id);
  };
  inner.delete(undefined);
  for (const id of document.cards ?? []) open(id);
  for (const path of paths) for (const id of idsIn(document, path)) open(id);
  return paths;
}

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

function otherFieldOps(from: Paragraph, to: Paragraph): Operations {
  const differing = [...entriesOf({ ...from, ...to })]
    .filter(([key, value]) => !keptFields.includes(key) && !isRichText(value))
    // Safe: the keys of a paragraph are keywords.
    .map(([key]) => [key as Keyword, getIn(to, [key as Keyword])] as const)
    .filter(([field, value]) => !equal(getIn(from, [field]) ?? null, value ?? null));
  if (differing.length === 0) return [];
  const values = dict<Field, unknown>(differing.filter(([, value]) => value !== undefined));
  const unset = differing.filter(([, value]) => value === undefined).map(([field]) => field);
  return [[":set-fields", { "paragraph-id": from.id, to: values, unset }]];
}

/** Which orders hold each paragraph; there are several only where one refers to it. */
export function homesIn(document: Document): Map<ParagraphId, OrderPath[]> {
  const homes = new Map<ParagraphId, OrderPath[]>();
  for (const path of allOrderPaths(document))
    for (const id of idsIn(document, path)) homes.set(id, [...(homes.get(id) ?? []), path]);
  return homes;
}

/** Puts everything where the target has it, and then takes out what is left over, from the inside. */
function orderOps(current: Document, target: Document): Operations {
  const [homes, wanted] = [homesIn(current), homesIn(target)];
  const isWantedIn = (id: ParagraphId, path: OrderPath) => wanted.get(id)?.some((each) => equal(each, path));
  const made = new Set<ParagraphId>(target.cards);
  const movedOut = new Set<string>();
  const operations: DocumentOperation[] = [];

  /** The last operation, which the next paragraph joins if it follows: one by one, each would copy the whole order. */
  let last: { readonly key: string; end: ParagraphId; readonly items: unknown[] } | undefined;
  const joinLast = <Item>(key: string, id: ParagraphId, after: ParagraphId | null, item: Item) => {
    if (last?.key === key && last.end === after) {
      last.items.push(item);
      last.end = id;
      return undefined;
    }
    const items = [item];
    last = { key, end: id, items };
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
      movedOut.add(print([id, from]));
      const ids = joinLast(print([from, path]), id, after, id);
      return ids
        ? [[":paragraphs/move", { "paragraph-ids": ids, "from-path": from, "to-path": path, "to-id": after }]]
        : [];
    }
    const exists = has(current.paragraphs, id) || made.has(id);
    made.add(id);
    const paragraph = withoutChildren(lookup(target.paragraphs, id)!);
    const paragraphs = joinLast(print([exists, path]), id, after, paragraph);
    const place = { path, "after-paragraph-id": after, ...(exists && { "only-refs?": true }) };
    return paragraphs ? [[":insert-paragraphs-after", { ...place, paragraphs }]] : [];
  };
  for (const path of ordersFromOutside(target)) {
    const [before, order] = [
      idsIn(current, path),
      idsIn(target, path).filter((id) => has(target.paragraphs, id)),
    ];
    const moving = fewestMoves(before, order);
    const staying = new Set(before.filter((id) => !moving.has(id)));
    for (const [k, id] of order.entries())
      if (!staying.has(id)) operations.push(...place(id, path, order[k - 1] ?? null));
  }

  for (const path of ordersFromOutside(current).toReversed()) {
    const isLeft = (id: ParagraphId) => !isWantedIn(id, path) && !movedOut.has(print([id, path]));
    for (const isReference of [true, false]) {
      const goes = { has: (id: ParagraphId) => isLeft(id) && has(target.paragraphs, id) === isReference };
      const ids = runsAfter(goes, idsIn(current, path)).flatMap((run) => run.ids);
      const paragraphs = ids.flatMap((id) => lookup(current.paragraphs, id) ?? []);
      if (paragraphs.length > 0)
        operations.push([
          ":remove-paragraphs-after",
          { path, paragraphs, ...(isReference && { "only-refs?": true }) },
        ]);
    }
  }
  return operations;
}

function cardOps(kind: ":cards/add" | ":cards/remove", holder: Document, other: Document): Operations {
  const cards = [...(holder.cards ?? [])].filter((id) => !other.cards?.has(id));
  return cards.flatMap((id): Operations => {
    const paragraph = lookup(holder.paragraphs, id);
    return paragraph ? [[kind, { paragraph: withoutChildren(paragraph) }]] : [];
  });
}

/** Exact operations that give a document the paragraphs and orders of another. Its format and acts stay. */
export function resetToDocumentOps(current: Document, target: Document): Operations {
  const fieldOps = [...entries(target.paragraphs)].flatMap(([id, to]) => {
    const from = lookup(current.paragraphs, id);
    return from?.id && to?.id && from !== to ? [...otherFieldOps(from, to), ...fieldTextOps(from, to)] : [];
  });
  return exactOperations({ document: current }, [
    ...cardOps(":cards/add", target, current),
    ...orderOps(current, target),
    ...cardOps(":cards/remove", current, target),
    ...fieldOps,
  ]);
}
