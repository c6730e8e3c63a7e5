import { type AppEvent, event } from "../loop/events";

/** Tells the writer what went wrong, until they close it. */
export const errorNotice = (message: string): AppEvent =>
  event(":notifications/show", { kind: ":error", message });
