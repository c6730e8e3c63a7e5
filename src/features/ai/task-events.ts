/**
 * Types the event that opens the tasks sidebar, without handling it.
 */
declare module "@client/core/loop/events" {
  interface Events {
    ":ai.tasks/open-sidebar": null;
  }
}

export {};
