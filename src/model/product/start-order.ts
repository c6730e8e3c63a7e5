import { InvariantError } from "@model/data";

/**
 * An order in which every key comes after those it refers to. It is built from the end: of the keys that no
 * unplaced one refers to, the last by its text takes the last free place, so that the order never depends on
 * which file was loaded first.
 */
export function startOrder(links: ReadonlyMap<string, readonly string[]>): readonly string[] {
  const waiting = new Map(links);
  const order: string[] = [];
  while (waiting.size > 0) {
    const needed = new Set([...waiting.values()].flat());
    const free = [...waiting.keys()].filter((key) => !needed.has(key)).sort();
    const last = free.at(-1);
    if (last === undefined)
      throw new InvariantError("Components refer to each other in a circle", { keys: [...waiting.keys()] });
    waiting.delete(last);
    order.push(last);
  }
  return order.reverse();
}
