declare module "../core/events" {
  interface Events {
    ":footnotes/request": null;
  }
}

export {};
