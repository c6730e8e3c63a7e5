import { equal } from "@model/data";

/** The item just before the first such one; the last item when there is none. */
export function itemBefore<T>(item: T, items: readonly T[]): T | undefined {
  const index = items.findIndex((each) => equal(each, item));
  return index < 0 ? items.at(-1) : items[index - 1];
}

export function itemAfter<T>(item: T, items: readonly T[]): T | undefined {
  const index = items.findIndex((each) => equal(each, item));
  return index < 0 ? undefined : items[index + 1];
}
