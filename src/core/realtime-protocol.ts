/** Where the service answers the realtime channel. */
export const socketPath = "/socket";

/**
 * What a client presents when it connects: the `auth` of the socket's handshake. It never stands in the
 * address, since addresses are logged. Afterwards both sides `send` each message as Transit JSON of
 * `[event-id, payload]`.
 */
export type Handshake = {
  readonly "app-version": string;
  readonly "csrf-token"?: string;
  readonly "auth-token"?: string;
};
