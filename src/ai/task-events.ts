declare module "../core/events" {
  interface Events {
    ":ai.tasks/open-sidebar": null;
  }
}

export {};
