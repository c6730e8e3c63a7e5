import { read } from "@model/data";
import { isIosApp } from "../start/page-inputs";
import { component, kept } from "./components";
import { type AppEvent, receivedEvent } from "./events";

declare global {
  interface Window {
    /** How the iOS app hands the page an event, in printed form. */
    putOnQ?: (text: string) => void;
  }
}

/** Events in the order in which they came. Putting one never waits. */
interface EventQueue {
  put(event: AppEvent): void;
  take(): AppEvent | undefined;
  /** Called after each put; the event loop listens here. */
  onPut: (() => void) | undefined;
}

declare module "./components" {
  interface Components {
    /** What the client itself brings about: views, listeners, timers, workers. */
    readonly ":main-events": EventQueue;
    /** What the web service sends. */
    readonly ":server-events": EventQueue;
  }
}

export function eventQueue(): EventQueue {
  let events: AppEvent[] = [];
  let next = 0;
  const queue: EventQueue = {
    onPut: undefined,
    put(event) {
      events.push(event);
      queue.onPut?.();
    },
    take() {
      const event = events[next];
      if (event === undefined) return undefined;
      next += 1;
      if (next === events.length) {
        events = [];
        next = 0;
      }
      return event;
    },
  };
  return queue;
}

component(":main-events", {
  start(_, { window }) {
    const queue = eventQueue();
    if (isIosApp(window.navigator.userAgent)) {
      window.putOnQ = (text) => {
        const received = receivedEvent(read(text));
        if (received) queue.put(received);
      };
    }
    return queue;
  },
  resume: kept,
});
component(":server-events", { start: eventQueue, resume: kept });
