import type { EditState, State } from "./state";

const carried = new Set<string>();

/**
 * Keys of the edit state that outlast what the window shows, since they belong to the window or to whoever writes.
 * Every draft, snapshot and review starts with these alone.
 */
export const carryOver = (...keys: readonly (keyof EditState)[]): void => {
  for (const key of keys) carried.add(key);
};

export const carriedEditState = (state: State): EditState =>
  Object.fromEntries(Object.entries(state.edit ?? {}).filter(([key]) => carried.has(key)));
