import { newId } from "@model/data/new-id";

/**
 * What the page offers. Components take storage, database, workers and channels from `window` here and never
 * from the globals, so that a test can start the system with its own.
 */
export interface Platform {
  readonly window: Window & typeof globalThis;
  /** Milliseconds since 1970. */
  now(): number;
  /** A new random UUID. */
  newId(): string;
}

export const browserPlatform = (window: Window & typeof globalThis): Platform => ({
  window,
  now: () => Date.now(),
  newId: () => newId(window),
});
