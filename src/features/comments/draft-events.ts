declare module "@client/core/loop/events" {
  interface Events {
    ":comments/reload-for-draft": null;
  }
}

export {};
