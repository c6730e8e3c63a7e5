import { lookup, putAny, removeAny } from "./maps";
import { isRecord, PersistentMap } from "./values";

/** A keyword names a key of a record, any other segment a key of a dictionary or an index of a vector. */
export type PathSegment = string | number | readonly unknown[];
export type Path = readonly PathSegment[];

const step = (value: unknown, segment: PathSegment): unknown =>
  Array.isArray(value)
    ? typeof segment === "number"
      ? value[segment]
      : undefined
    : lookup(value as PersistentMap as never, segment as never);

const namesField = (segment: PathSegment): boolean =>
  typeof segment === "string" && segment.charCodeAt(0) === 58;

/** The value at the path, `undefined` when something on the way is missing. */
export function getIn(value: unknown, path: Path): unknown {
  let current = value;
  for (const segment of path) {
    if (current === undefined || current === null) return undefined;
    current = step(current, segment);
  }
  return current;
}

/** The value with one place changed; what is missing on the way is made as the path asks. */
export function updateIn<T>(value: T, path: Path, change: (current: unknown) => unknown): T {
  return updateFrom(value, path, 0, change) as T;
}

function updateFrom(
  value: unknown,
  path: Path,
  from: number,
  change: (current: unknown) => unknown,
): unknown {
  if (from === path.length) return change(value);
  const segment = path[from]!;
  const before = step(value, segment);
  const after = updateFrom(before, path, from + 1, change);
  if (after === before) return value;
  if (Array.isArray(value)) return value.with(segment as number, after);
  return putAny(value ?? (namesField(segment) ? {} : PersistentMap.empty), segment, after);
}

export const setIn = <T>(value: T, path: Path, newValue: unknown): T => updateIn(value, path, () => newValue);

/** Removes the last key of the path; nothing is made on the way. */
export function removeIn<T>(value: T, path: Path): T {
  const parent = path.slice(0, -1);
  const last = path.at(-1);
  if (last === undefined || getIn(value, parent) === undefined) return value;
  return updateIn(value, parent, (map) => removeAny(map, last));
}

/** Sets one value after the other, or removes it for nothing. A map that many of them change is copied only once. */
export function changeAll<T>(value: T, changes: Iterable<readonly [path: Path, value: unknown]>): T {
  const copies = new Set<unknown>();
  const change = (map: unknown, [segment, ...rest]: Path, item: unknown): unknown => {
    if (segment === undefined) return item;
    const before = step(map, segment);
    if (item === undefined && (before === undefined || Array.isArray(map))) return map;
    const after = change(before, rest, item);
    if (after === before) return map;
    const isKey = Array.isArray(map)
      ? typeof segment === "number" && segment in map
      : isRecord(map) && namesField(segment) && segment !== ":__proto__";
    if (copies.has(map) && isKey) {
      const key = typeof segment === "number" ? segment : String(segment).slice(1);
      // Safe: it was copied here, and nobody else has seen it.
      const own = map as Record<string | number, unknown>;
      if (after === undefined) delete own[key];
      else own[key] = after;
      return map;
    }
    const own = map instanceof PersistentMap && !copies.has(map) ? map.loose() : map;
    const copy = updateIn(own, [segment], () => after);
    if (Array.isArray(copy) || isRecord(copy) || copy === own) copies.add(copy);
    return copy;
  };
  let changed: unknown = value;
  for (const [path, item] of changes) changed = change(changed, path, item ?? undefined);
  for (const copy of copies) if (copy instanceof PersistentMap) copy.settle();
  return changed as T;
}
