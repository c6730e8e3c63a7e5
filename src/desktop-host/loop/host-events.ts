import { component } from "@desktop-host/start/components";
import type { Keyword } from "@model/data";
import { type WindowEvent, windowEvent } from "./window-events";

/** Something for the loop to handle, from a window or, without a `windowId`, from the host itself. */
export type HostEvent = {
  readonly windowId?: number;
  readonly payload: readonly [topic: Keyword, payload?: unknown];
};

export interface HostEvents {
  /** Waits in its order; nothing of it runs before the current event has ended. */
  put(event: HostEvent): void;
  /** Hands every event on from now, those that have waited first. */
  handOn(listener: (event: HostEvent) => void): void;
}

/** Sends events to every window. */
type Broadcast = (events: readonly WindowEvent[]) => void;

declare module "@desktop-host/start/components" {
  interface Components {
    readonly ":app.system/events": HostEvents;
    readonly ":app.system/broadcast": Broadcast;
  }
}

function hostEvents(): HostEvents {
  const waiting: HostEvent[] = [];
  let listener: ((event: HostEvent) => void) | undefined;
  let isDraining = false;
  const drain = () => {
    if (!listener || isDraining) return;
    isDraining = true;
    queueMicrotask(() => {
      isDraining = false;
      for (let event = waiting.shift(); event; event = waiting.shift()) listener!(event);
    });
  };
  return {
    put(event) {
      waiting.push(event);
      drain();
    },
    handOn(next) {
      listener = next;
      drain();
    },
  };
}

component(":app.system/events", { start: hostEvents });

component(":app.system/broadcast", {
  uses: [":app.system/events"],
  start: (parts) => (events) => parts[":app.system/events"].put({ payload: [":windows/broadcast", events] }),
});

/** An error as a window can report it. */
export const errorEvent = (error: unknown, failed: unknown): WindowEvent =>
  windowEvent(":app/error", {
    error:
      error instanceof Error ? { message: error.message, stack: error.stack } : { message: String(error) },
    event: failed,
  });
