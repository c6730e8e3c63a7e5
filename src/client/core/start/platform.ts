import { newId } from "@model/data/new-id";

/**
 * What the page offers. Components take storage, database, workers and channels from `window` here and never
 * from the globals, so that a test can start the system with its own.
 */
export interface Platform {
  readonly window: Window & typeof globalThis;
  /** Milliseconds since 1970. It never goes back, whatever is done to the device's clock. */
  now(): number;
  /** A new random UUID. */
  newId(): string;
}

/**
 * When the device's clock is set back, time goes on from where it was. Otherwise edits would look unanswered, and
 * what waits for some seconds to pass would wait for an hour.
 */
export function steadyClock(device: Pick<typeof globalThis, "Date" | "performance">): () => number {
  let startedAt = Number.NEGATIVE_INFINITY;
  return () => {
    const passed = device.performance.now();
    // The device's clock also counts the time that it slept.
    startedAt = Math.max(startedAt, device.Date.now() - passed);
    return Math.floor(startedAt + passed);
  };
}

export const browserPlatform = (window: Window & typeof globalThis): Platform => ({
  window,
  now: steadyClock(window),
  newId: () => newId(window),
});
