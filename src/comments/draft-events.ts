declare module "../core/events" {
  interface Events {
    ":comments/reload-for-draft": null;
  }
}

export {};
