import { isMap, isTruthy, merge } from "@model/data";
import type { Effects } from "./effects";

type Values = Record<string, unknown>;

const mergeValues = (a: unknown, b: unknown): unknown => {
  if (!isMap(a) || !isMap(b)) return b;
  const first = a as Values;
  const second = b as Values;
  if (Object.getPrototypeOf(a) !== Object.prototype || Object.getPrototypeOf(b) !== Object.prototype)
    return merge(first as never, second as never);
  const merged: Values = { ...first };
  for (const name in second)
    merged[name] = name in first ? mergeValues(first[name], second[name]) : second[name];
  return merged;
};

/** Joins lists, the earlier ones first, and merges maps; for anything else the later value holds. */
// biome-ignore lint/suspicious/noConfusingVoidType: a handler without effects returns void
export function mergeEffects(...maps: readonly (Effects | undefined | null | void)[]): Effects {
  const merged: Values = {};
  for (const map of maps) {
    for (const [key, value] of Object.entries(map ?? {})) {
      const before = merged[key];
      if (!isTruthy(value)) merged[key] ??= value;
      else
        merged[key] =
          Array.isArray(before) && Array.isArray(value) ? [...before, ...value] : mergeValues(before, value);
    }
  }
  return merged as Effects;
}
