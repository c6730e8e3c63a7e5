import { InvariantError } from "@model/data";

/** Ids that come after another one (in front of all without one), or the id that goes, wherever it stands. */
export type OrderStep =
  | { readonly after: string | null | undefined; readonly "insert-v": readonly unknown[] }
  | { readonly "remove-v": string };

/** Beyond this, damaged orders, in which ids stand many times, would grow without end. */
export const MOST_COPIES = 1_000_000;

/**
 * The order after the steps, the same as one by one. It is chained for them: each of a thousand new lines would
 * otherwise copy the order of a long document.
 */
export function afterOrderSteps(order: readonly unknown[], steps: readonly OrderStep[]): readonly unknown[] {
  if (steps.every((step) => "remove-v" in step)) {
    const removed = new Set<unknown>(steps.map((step) => step["remove-v"]));
    const rest = order.filter((id) => !removed.has(id));
    return rest.length === order.length ? order : rest;
  }
  // The first is neither an element nor removed: the chain begins and ends with it.
  const elements: unknown[] = [undefined];
  const next = [0];
  const previous = [0];
  const places = new Map<unknown, number | number[]>();
  let copies = 0;
  let isChanged = false;
  const insertAfter = (place: number, element: unknown): number => {
    const own = elements.push(element) - 1;
    const following = next[place]!;
    next[place] = own;
    previous[own] = place;
    next[own] = following;
    previous[following] = own;
    const others = places.get(element);
    if (others === undefined) places.set(element, own);
    else if (typeof others === "number") places.set(element, [others, own]);
    else others.push(own);
    return own;
  };
  const placesOf = (id: unknown): readonly number[] => {
    const found = places.get(id) ?? [];
    return typeof found === "number" ? [found] : found;
  };
  order.reduce<number>(insertAfter, 0);
  for (const step of steps) {
    if ("remove-v" in step) {
      for (const place of placesOf(step["remove-v"])) {
        next[previous[place]!] = next[place]!;
        previous[next[place]!] = previous[place]!;
        isChanged = true;
      }
      places.delete(step["remove-v"]);
      continue;
    }
    const { after, "insert-v": items } = step;
    const anchors = after === null || after === undefined ? [0] : [...placesOf(after)];
    if (anchors.length === 0)
      throw new InvariantError("Insert target element not found", {
        element: after,
        collection: order,
        insertion: items,
      });
    copies += (anchors.length - 1) * items.length;
    if (copies > MOST_COPIES) throw new InvariantError("Too many copies in an order", { element: after });
    for (const anchor of anchors) items.reduce<number>(insertAfter, anchor);
    isChanged = true;
  }
  if (!isChanged) return order;
  const result: unknown[] = [];
  for (let place = next[0]!; place !== 0; place = next[place]!) result.push(elements[place]);
  return result;
}
