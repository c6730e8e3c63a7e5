declare module "../core/events" {
  interface Events {
    /** Starts a sprint of 25 minutes. */
    ":target-mode/quick": null;
  }
}

export {};
