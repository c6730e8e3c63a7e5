declare module "../core/events" {
  interface Events {
    ":comments/highlight-on": null;
    ":comments/highlight-off": null;
    ":chat/open-active": null;
  }
}

export {};
