import { effect } from "./effects";
import { onErrand } from "./event-loop";
import type { AppEvent } from "./events";

/** An event is a vector that starts with its id; with a delay it comes in a map. */
const isEvent = (entry: unknown): entry is AppEvent => Array.isArray(entry);

effect("dispatch", (entries, system) => {
  const { dispatch, platform } = system;
  for (const entry of entries) {
    if (isEvent(entry)) {
      dispatch(entry);
      continue;
    }
    const later = onErrand(entry.event, system[":dispatcher"].errand);
    platform.window.setTimeout(() => dispatch(later), entry["delay-ms"] ?? 0);
  }
});
