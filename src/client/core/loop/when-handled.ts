import type { AppEvent } from "./events";
import { willBeHandled } from "./late-code";

/** Of events that only keep another feature in step, those whose feature is part of this build. */
export const whenHandled = (
  ...events: readonly (AppEvent | false | null | undefined)[]
): readonly AppEvent[] => events.flatMap((each) => (each && willBeHandled(each[0]) ? [each] : []));
