import type { HostEvent } from "@desktop-host/loop/host-events";
import { decode, isKeyword } from "@model/data";

/** The topic and payload that a page has sent; nothing when the text is no such message. */
export function receivedMessage(text: string): HostEvent["payload"] | undefined {
  let message: unknown;
  try {
    message = decode(text);
  } catch {
    return undefined;
  }
  return Array.isArray(message) && isKeyword(message[0]) ? [message[0], message[1]] : undefined;
}
