declare module "@client/core/loop/events" {
  interface Events {
    ":comments/highlight-on": null;
    ":comments/highlight-off": null;
    ":chat/open-active": null;
  }
}

export {};
