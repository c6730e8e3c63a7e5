declare module "@client/core/loop/events" {
  interface Events {
    /** Starts a sprint of 25 minutes. */
    ":target-mode/quick": null;
    /** The pointer has come onto the page, or left it. */
    ":target-mode/toggle-counter": { readonly "show?": boolean };
    ":target-mode/hide-counter": null;
  }
}

export {};
