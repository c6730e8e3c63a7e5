declare module "../core/events" {
  interface Events {
    /** A soft stop keeps the place where reading stood. */
    ":table-read/stop": { readonly "soft?"?: boolean };
  }
}

export {};
