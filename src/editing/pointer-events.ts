declare module "../core/events" {
  interface Events {
    /** Ends a press or a drag over the page. */
    ":selection/pointer-up": null;
  }
}

export {};
