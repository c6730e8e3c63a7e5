/*
 * Finds out whether a list of operations would leave a paragraph in the document twice or inside
 * itself. Each operation is first reduced to the order it places ids in and to the paragraphs it
 * brings or takes away. The document before the operations then tells whether a newcomer is there
 * already, and the document after them is searched for loops and for ids repeated in the orders
 * that were written to. The first hit ends the search, and neither document is changed.
 */
import { getIn, indexOfId, lookup, print } from "@model/data";
import { childIds, childOrderFields } from "@model/document/orders";
import { type Document, mainOrder, type OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isArranging, rearrangementOf } from "@model/operations/pairs/arrange-paragraphs";
import type { DocumentOperation } from "@model/operations/types";

type Operations = readonly DocumentOperation[];
type Ids = readonly ParagraphId[];

/** Where an operation puts paragraphs. */
function placing(operation: DocumentOperation): { readonly path: OrderPath; readonly ids: Ids } | undefined {
  if (operation[0] === ":split") {
    const path = operation[1]["order-path"];
    // A split without a path, or with an empty one, puts its new paragraph into the main order.
    return { path: path?.length ? path : mainOrder, ids: [operation[1].paragraph.id] };
  }
  const { ids, to } = isArranging(operation) ? rearrangementOf(operation) : {};
  return ids && to && { path: to.path, ids };
}

/**
 * With "only-refs?" just the ids in an order change, so no paragraph comes or goes. Kinds not
 * listed give an empty object, for which callers fall back to empty lists.
 */
function stateOfParagraphs(operation: DocumentOperation): { readonly come?: Ids; readonly go?: Ids } {
  const [kind, params] = operation;
  switch (kind) {
    case ":insert-paragraphs-after":
      return params["only-refs?"] ? {} : { come: params.paragraphs.map(({ id }) => id) };
    case ":remove-paragraphs-after":
      return params["only-refs?"] ? {} : { go: params.paragraphs.map(({ id }) => id) };
    case ":split":
    case ":cards/add":
      return { come: [params.paragraph.id] };
    case ":merge":
    case ":cards/remove":
      return { go: [params.paragraph.id] };
    default:
      return {};
  }
}

/** Whether a paragraph comes that is there already: what was typed in it since would be replaced. */
function replacesParagraph({ paragraphs }: Document, operations: Operations): boolean {
  const isThere = new Map<ParagraphId, boolean>();
  return operations.some((operation) => {
    const { come = [], go = [] } = stateOfParagraphs(operation);
    // What earlier operations did outweighs the document: after a removal the map holds false,
    // which ?? keeps, so taking a paragraph out and putting it back is no replacement. Inserting
    // it twice in a row is one.
    if (come.some((id) => isThere.get(id) ?? lookup(paragraphs, id)?.id !== undefined)) return true;
    for (const id of come) isThere.set(id, true);
    for (const id of go) isThere.set(id, false);
    return false;
  });
}

function standsTwice(order: unknown, ids: Ids): boolean {
  if (!Array.isArray(order)) return false;
  // For a few ids, two searches each do without building sets; for more, one pass over the order
  // is enough.
  if (ids.length < 8)
    return ids.some((id) => {
      const first = indexOfId(order, id);
      return first >= 0 && indexOfId(order, id, first + 1) >= 0;
    });
  const counted = new Set(ids);
  const seen = new Set<unknown>();
  // The size on the left is read before the id is added, so the two are equal only for an id seen
  // before. With A counted, the order A, B, A compares 0 with 1, skips B, then compares 1 with 1
  // and reports A.
  return order.some((id) => counted.has(id) && seen.size === seen.add(id).size);
}

/** No text is nested as deep. */
const MOST_LEVELS = 50;

/** Whether what they hold leads back to themselves, level by level. */
function holdThemselves({ paragraphs }: Document, ids: Iterable<ParagraphId>): boolean {
  const heldBy = (id: ParagraphId) =>
    childOrderFields.flatMap((field) => childIds(lookup(paragraphs, id), field) ?? []);
  let level = new Set(ids);
  // Without a loop the levels run out of ids. If A holds B and B holds A, the level alternates
  // between them and is still filled after 50 rounds. The set keeps an id held by several from
  // being followed more than once per level.
  for (let depth = 0; level.size > 0 && depth < MOST_LEVELS; depth++)
    level = new Set(Array.from(level, heldBy).flat());
  return level.size > 0;
}

/**
 * Whether the operations give the document a paragraph a second time, if only within itself. Its text would show twice,
 * and whoever deleted one of the two would lose both.
 */
export function doublesParagraph(before: Document, after: Document, operations: Operations): boolean {
  if (replacesParagraph(before, operations)) return true;
  const placedIn = new Map<string, { readonly path: OrderPath; readonly ids: ParagraphId[] }>();
  for (const operation of operations) {
    const { path, ids = [] } = placing(operation) ?? {};
    if (!path) continue;
    // A Map compares arrays by identity, so equal paths from different operations meet only under
    // their printed form.
    const key = print(path);
    const placed = placedIn.get(key) ?? { path, ids: [] };
    // Pushed one by one, because spreading a very long list into a call can exceed the stack.
    for (const id of ids) placed.ids.push(id);
    placedIn.set(key, placed);
  }
  // A path through ":paragraphs" leads to an order inside a paragraph. That paragraph may now hold
  // itself, so the search for loops starts from it as well as from the newcomers.
  const holders = [...placedIn.values()].flatMap(({ path }) =>
    path[1] === ":paragraphs" ? [String(path[2])] : [],
  );
  const come = operations.flatMap((operation) => stateOfParagraphs(operation).come ?? []);
  if (holdThemselves(after, [...holders, ...come])) return true;
  return [...placedIn.values()].some(({ path, ids }) => standsTwice(getIn({ document: after }, path), ids));
}
