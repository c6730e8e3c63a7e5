declare module "../core/events" {
  interface Events {
    ":ai.import-url/started": null;
  }
}

export {};
