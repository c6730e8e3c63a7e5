import { effect } from "./effects";
import { asAnswer } from "./event-loop";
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
    const later = asAnswer(entry.event, system[":dispatcher"].waitingScreen);
    platform.window.setTimeout(() => dispatch(later), entry["delay-ms"] ?? 0);
  }
});
