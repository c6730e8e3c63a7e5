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
  newId: () => newUuid(window.crypto),
});

/** `randomUUID` is missing where the page came over plain HTTP from another machine. */
function newUuid(crypto: Crypto): string {
  if (typeof crypto.randomUUID === "function") return crypto.randomUUID();
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}
