import type { AppEvent } from "./events";

/** Of these events all that a condition hasn't left out. */
export const eventList = (...events: readonly (AppEvent | false | null | undefined)[]): readonly AppEvent[] =>
  events.filter((each) => each !== false && each != null);
