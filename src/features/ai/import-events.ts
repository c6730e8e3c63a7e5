/**
 * Types one more event without a payload, `:ai.import-url/started`, for the shared event loop.
 */
declare module "@client/core/loop/events" {
  interface Events {
    ":ai.import-url/started": null;
  }
}

export {};
