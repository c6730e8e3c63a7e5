import { type AppEvent, event } from "../loop/events";

/**
 * Tells the writer what went wrong, until they close it; the same once more takes its place. A message that isn't
 * translated yet has its key.
 */
export const errorNotice = (message: string, key?: string): AppEvent =>
  event(":notifications/show", {
    kind: ":error",
    message,
    "notification-id": message,
    ...(key && { "text-key": key }),
  });
