import { type AppEvent, event } from "../loop/events";

/** Tells the writer what went wrong, until they close it. A message that isn't translated yet has its key. */
export const errorNotice = (message: string, key?: string): AppEvent =>
  event(":notifications/show", { kind: ":error", message, ...(key && { "text-key": key }) });
