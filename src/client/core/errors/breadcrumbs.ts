import { component } from "../loop/components";
import type { AppEvent } from "../loop/events";
import { keptForm, recordedForm } from "../loop/recorded-events";

const CAPACITY = 100;

/** The last events that the client handled, without what must not leave it. */
export interface Breadcrumbs {
  add(event: AppEvent): void;
  /** Oldest first. */
  events(): readonly AppEvent[];
  /** What somebody has done isn't for the next one who signs in here. */
  clear(): void;
}

declare module "../loop/components" {
  interface Components {
    readonly ":editor.system/!breadcrumbs": Breadcrumbs;
  }
}

export function breadcrumbRing(capacity = CAPACITY): Breadcrumbs {
  const ring: AppEvent[] = [];
  let oldest = 0;
  return {
    add(event) {
      if (ring.length < capacity) ring.push(keptForm(event));
      else {
        ring[oldest] = keptForm(event);
        oldest = (oldest + 1) % capacity;
      }
    },
    // Payloads are searched for secrets only here, since almost no event is ever reported.
    events: () => [...ring.slice(oldest), ...ring.slice(0, oldest)].map(recordedForm),
    clear() {
      ring.length = 0;
      oldest = 0;
    },
  };
}

component(":editor.system/!breadcrumbs", { start: () => breadcrumbRing() });
