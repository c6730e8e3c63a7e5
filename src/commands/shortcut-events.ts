declare module "../core/events" {
  interface Events {
    /** Builds the table in which pressed keys are looked up. */
    ":keyboard/compile-shortcut-table": null;
  }
}

export {};
