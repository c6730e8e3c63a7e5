declare module "../core/events" {
  interface Events {
    ":outline.templates/start": null;
  }
}

export {};
