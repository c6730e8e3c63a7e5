declare module "@client/core/loop/events" {
  interface Events {
    ":research-mode/open": null;
    ":research-mode/exit": null;
    ":bible/refresh-index": null;
  }
}

export {};
