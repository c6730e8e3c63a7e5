declare module "@client/core/loop/events" {
  interface Events {
    /** Starts a sprint of 25 minutes. */
    ":target-mode/quick": null;
  }
}

export {};
