/**
 * Declares one event, which carries no payload, and runs nothing.
 */
declare module "@client/core/loop/events" {
  interface Events {
    ":outline.templates/start": null;
  }
}

/**
 * Makes the file a module, so that the declaration above extends the events module instead of
 * replacing it.
 */
export {};
