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
  /** Stands in the header `X-Tab` of the window's other requests, too. */
  readonly "tab-id"?: string;
  /** The client joins long messages that come in pieces, and confirms each, as the service does; older ones don't. */
  readonly "confirms-pieces?"?: boolean;
  /** Those pieces may come compressed. */
  readonly "unpacks-pieces?"?: boolean;
};

/**
 * A client's message that is longer than this goes in pieces: each but the last as the socket event "piece", which
 * the service acknowledges, the last as the message itself. So no frame is too large, and a slow line stays free
 * for the signs of life that keep it open. The service's long messages come in pieces, too, a few at a time, and nobody
 * waits until a whole document is written to somebody else's line.
 */
export const PIECE_LENGTH = 128 * 1024;

export function piecesOf(text: string): string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; ) {
    let end = start + PIECE_LENGTH;
    // A character of two code units stays whole.
    if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end--;
    pieces.push(text.slice(start, end));
    start = end;
  }
  return pieces;
}
