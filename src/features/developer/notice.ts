/*
 * Wraps a message as a `dispatch` effect; when spread beside another `dispatch` key, the later one
 * replaces it.
 */
import type { Effects } from "@client/core/loop/effects";
import { event } from "@client/core/loop/events";

export const tell = (message: string, kind: ":info" | ":warn" = ":info"): Effects => ({
  dispatch: [event(":notifications/show", { kind, message })],
});

export const warn = (message: string): Effects => tell(message, ":warn");
