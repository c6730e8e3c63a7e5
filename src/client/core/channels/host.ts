import { encode, type Keyword } from "@model/data";
import { effect } from "../loop/effects";

/** What the desktop host puts into each of its windows before the page runs. */
interface HostBridge {
  sendEvent(text: string): void;
  receive(channel: HostChannel, listener: (channel: HostChannel, content: unknown) => void): void;
}

type HostChannel = "focused" | "blured" | "will-quit" | "app-dispatch";

/** A message to the desktop host or the iOS app around the page. */
export type HostMessage = readonly [topic: Keyword, payload?: unknown];

declare global {
  interface Window {
    desktopHost?: HostBridge;
    /** The iOS app's side of its web view. */
    webkit?: { messageHandlers?: { iosListener?: { postMessage(text: string): void } } };
  }
}

declare module "../loop/effects" {
  interface Effects {
    /** Messages to the shell around the page; in a plain browser nobody gets them. */
    readonly "host/events"?: readonly HostMessage[] | null | false;
  }
}

export function sendToHost({ desktopHost, webkit }: Window, message: HostMessage): void {
  const text = encode(message);
  if (desktopHost) desktopHost.sendEvent(text);
  else webkit?.messageHandlers?.iosListener?.postMessage(text);
}

effect("host/events", (messages, { platform }) => {
  for (const message of messages) sendToHost(platform.window, message);
});
