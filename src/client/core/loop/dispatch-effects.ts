import { effect } from "./effects";
import type { AppEvent } from "./events";

/** An event is a vector that starts with its id; with a delay it comes in a map. */
const isEvent = (entry: unknown): entry is AppEvent => Array.isArray(entry);

effect("dispatch", (entries, { dispatch, platform }) => {
  for (const entry of entries) {
    if (isEvent(entry)) dispatch(entry);
    else platform.window.setTimeout(() => dispatch(entry.event), entry["delay-ms"] ?? 0);
  }
});
